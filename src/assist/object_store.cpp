#include "assist/object_store.h"
