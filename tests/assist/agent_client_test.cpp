#include "assist/agent_client.h"

#include "test_registry.h"
