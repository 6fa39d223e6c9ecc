/*
 * Keeps the added products in a linked list, newest first; an entry can be unlinked from any
 * position, so lifetimes needn't nest.
 */
#include <utility>
#include "tProductDescriptor.h"

namespace nKVHARLEK_1_0 {
namespace {
const tAddedProduct* latest = nullptr;
}

tAddedProduct::tAddedProduct(const tProductDescriptor& product, const tAttributeDefaults& defaults)
    : product(product), defaults(defaults), previous(std::exchange(latest, this)) {}
tAddedProduct::~tAddedProduct() {
  const tAddedProduct** link = &latest;
  while (*link != this) link = &(*link)->previous;
  *link = previous;
}
const tAddedProduct* tAddedProduct::getLatest() { return latest; }
}
