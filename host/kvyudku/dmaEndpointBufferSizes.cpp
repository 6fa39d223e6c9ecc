/*
 * Asks a device's driver client for its buffer size accessor and lets that fill the list; an empty
 * list counts as an error.
 */
#include "kvyudk/dmaEndpointBufferSizes.h"

void nKVYUDK100::tDMAEndpointBufferSizeAccessor::getDMAEndpointBufferSizes(const nKVVUX100::tGUID& device, const tNString& hostName,
                                                                           tVector<u32>& sizes, nKVJOXT100::tStatus2& status) {
  using nKVVUX100::objectCast, nKVWAJ120::tDriverBroker;
  nKVVUX100::tObject* client = tDriverBroker::createDriverClient(device, hostName, status);
  if (auto* driver = objectCast<nKVWAJ120::iDriverClient>(client, status)) {
    nKVVUX100::tObject* offered = driver->queryInterface(nKVVUX100::classOf<iDMAEndpointBufferSizeAccessor>(), status);
    if (auto* accessor = objectCast<iDMAEndpointBufferSizeAccessor>(offered, status)) accessor->getDMAEndpointBufferSizes(sizes, status);
    if (!status.isFatal() && sizes.empty()) status.setCode(kStatusUnexpected, "kvyudku");  // callers look for the smallest
  }
  // Reached whether or not the casts and the query worked, so a client doesn't outlive the call
  // that created it.
  tDriverBroker::destroyDriverClient(client, status);
}
