/*
 * Makes and deletes the memberless objects that stand for stream flavors. Input and output streams
 * share one type, buffer input has its own, and the caller owns each object until it calls
 * destroyStreamFlavor.
 */
#include "kvqyel/tTerminal.h"

namespace nKVQYEL200 {
namespace {
struct tStreamFlavor : iStreamFlavor {};
struct tBufferInputStreamFlavor : iBufferInputStreamFlavor {};
}

iStreamFlavor* tStreamFlavorFactory::createInputStreamFlavor(tStatus2& status) { return newObject<tStreamFlavor>(status); }
iStreamFlavor* tStreamFlavorFactory::createBufferInputStreamFlavor(tStatus2& status) { return newObject<tBufferInputStreamFlavor>(status); }
iStreamFlavor* tStreamFlavorFactory::createOutputStreamFlavor(tStatus2& status) { return newObject<tStreamFlavor>(status); }
void tStreamFlavorFactory::destroyStreamFlavor(iStreamFlavor* flavor, tStatus2&) { delete flavor; }
}
