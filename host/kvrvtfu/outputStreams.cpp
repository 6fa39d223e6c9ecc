/*
 * Keeps a process-wide table of output streams by name and serializes the settings of a network
 * proxy primitive. One side offers a stream under a name, another finds it there, and a mutex
 * guards both. The registrations at the end make three classes known to the class registry.
 */
#include <map>
#include <mutex>
#include "kvqyrl/tOutputStreamProxySupervisor.h"
#include "kvqyts/tGenericStatusDescription.h"

namespace nKVQYRL100 {
namespace {
struct tOfferedStreams {
  std::mutex mutex;
  std::map<tNString, iOutputStream*> streams;
};
tOfferedStreams& getOfferedStreams() {
  static auto& offered = *new tOfferedStreams;  // dispatchers may go after static destructors
  return offered;
}
}

void offerOutputStream(const tNString& streamName, iOutputStream* stream, nKVJOXT100::tStatus2& status) {
  tOfferedStreams& offered = getOfferedStreams();
  const std::lock_guard lock(offered.mutex);
  // A null stream withdraws the name; a stream under a known name replaces the earlier one.
  if (stream)
    tryAllocating(status, [&] { offered.streams[streamName] = stream; });
  else
    offered.streams.erase(streamName);
}

iOutputStream* findOutputStream(const tNString& streamName) {
  tOfferedStreams& offered = getOfferedStreams();
  const std::lock_guard lock(offered.mutex);
  const auto place = offered.streams.find(streamName);
  // The table does not own the stream, and the lock ends here, so the offering side must keep it
  // alive while finders use it.
  return place == offered.streams.end() ? nullptr : place->second;
}

nKVVUX100::iCloneable* tNetworkProxyPrimitiveSettings::clone(i32& status) const {
  // A string whose earlier allocation failed is reported instead of passing for a good copy.
  hostName.checkAllocation(status);
  streamName.checkAllocation(status);
  return newObject<tNetworkProxyPrimitiveSettings>(status, *this);
}
void tNetworkProxyPrimitiveSettings::writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const {
  hostName.checkAllocation(status);
  streamName.checkAllocation(status);
  // The order of the fields is the format: readExternal takes them in the same order, with the
  // base class last.
  writer.writeU32(peerPrimitiveID, status);
  writer.writeU32(kind, status);
  writer.writeString(hostName, status);
  writer.writeString(streamName, status);
  tPrimitiveSettings::writeExternal(writer, status);
}
void tNetworkProxyPrimitiveSettings::readExternal(nKVVUX100::iObjectReader& reader, i32& status) {
  nKVVUX100::readInto(peerPrimitiveID, reader.readU32(status), status);
  nKVVUX100::readInto(kind, reader.readU32(status), status);
  nKVVUX100::readInto(hostName, reader.readString(status), status);
  nKVVUX100::readInto(streamName, reader.readString(status), status);
  tPrimitiveSettings::readExternal(reader, status);
}

using tOutputStreamNetworkProxyPrimitiveSupervisor = tOutputStreamProxySupervisor<tNetworkProxyPrimitiveSettings>;
}

KV_REGISTER_CLASS(nKVQYRL100::tNetworkProxyPrimitiveSettings);
KV_REGISTER_CLASS(nKVQYRL100::tOutputStreamNetworkProxyPrimitiveSupervisor);
KV_REGISTER_CLASS(nKVQYTS100::tGenericStatusDescription);
