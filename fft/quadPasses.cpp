#include "passTemplates.h"

constinit const nKVHARLEK_1_0::tPassTables nKVHARLEK_1_0::kQuadPasses = makePassTables<tQuad>();
