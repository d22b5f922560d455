#include "assist/relay_config.h"
