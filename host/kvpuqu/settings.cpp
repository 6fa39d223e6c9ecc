/*
 * Copies primitive settings and turns them into a flat stream and back. Reader and writer carry no
 * field names here, so each readExternal must take the fields in exactly the order and width in
 * which its writeExternal put them, with the base class part last. The registrations at the end
 * make the settings and the proxy supervisor known as classes.
 */
#include "kvpuqdr/tDMATransferSettings.h"
#include "kvpuqrl/tUserKernelProxyPrimitiveSettings.h"
#include "kvqyrl/tOutputStreamProxySupervisor.h"
#include "kvvux/tClass.h"

using nKVVUX100::iCloneable, nKVVUX100::iObjectReader, nKVVUX100::iObjectWriter;

namespace nKVPUQDR100 {
iCloneable* tDMATransferSettings::clone(i32& status) const { return newObject<tDMATransferSettings>(status, *this); }

void tDMATransferSettings::writeExternal(iObjectWriter& writer, i32& status) const {
  device.writeExternal(writer, status);
  writer.writeF64(sampleRate, status);
  // The count goes ahead of the pairs to tell the reader where the list ends. A single parameter 3
  // with value 7 is written as 1, 3 and then 7 in 64 bits.
  writer.writeU32(static_cast<u32>(values.size()), status);
  for (const auto& [parameter, value] : values) {
    writer.writeU32(parameter, status);
    writer.writeI64(value, status);
  }
  writer.writeU32(static_cast<u32>(configuration.getValues().size()), status);
  for (const auto& [attribute, value] : configuration.getValues()) {
    writer.writeU32(attribute, status);
    // Attribute values take 32 bits, unlike the 64 bits of the parameters above.
    writer.writeU32(value, status);
  }
  tPrimitiveSettings::writeExternal(writer, status);
}

void tDMATransferSettings::readExternal(iObjectReader& reader, i32& status) {
  tVector<std::pair<u32, i64>> pairs;
  device.readExternal(reader, status);
  nKVVUX100::readInto(sampleRate, reader.readF64(status), status);
  const auto readValue = [&reader](i32& own) {
    // Read in a statement of its own, because the order in which function arguments are evaluated
    // is not fixed and the value could otherwise be read first.
    const u32 parameter = reader.readU32(own);
    return std::pair(parameter, reader.readI64(own));
  };
  readList(reader, pairs, readValue, status);
  tryAllocating(status, [&] { values = std::map<u32, i64>(pairs.begin(), pairs.end()); });
  const auto readAttribute = [&reader](i32& own) {
    const u32 attribute = reader.readU32(own);
    // Widened so that both lists can share one vector of pairs; the cast back below loses nothing.
    return std::pair(attribute, i64{reader.readU32(own)});
  };
  readList(reader, pairs, readAttribute, status);
  // Leaves the old configuration alone when the reading failed.
  if (status < 0) return;
  nKVJOXT100::tStatus2 own;
  // Starts from an empty block, or attributes from before the read would survive among the new
  // ones.
  configuration = tDMAConfigParamBlock();
  for (const auto& [attribute, value] : pairs) configuration.set(attribute, static_cast<u32>(value), own);
  mergeStatus(status, own);
  tPrimitiveSettings::readExternal(reader, status);
}
}

namespace nKVPUQRL100 {
iCloneable* tUserKernelProxyPrimitiveSettings::clone(i32& status) const { return cloneObject(*this, status); }
void tUserKernelProxyPrimitiveSettings::writeExternal(iObjectWriter& writer, i32& status) const {
  streamName.checkAllocation(status);
  writer.writeU32(peerPrimitiveID, status);
  writer.writeString(streamName, status);
  tPrimitiveSettings::writeExternal(writer, status);
}
void tUserKernelProxyPrimitiveSettings::readExternal(iObjectReader& reader, i32& status) {
  nKVVUX100::readInto(peerPrimitiveID, reader.readU32(status), status);
  nKVVUX100::readInto(streamName, reader.readString(status), status);
  tPrimitiveSettings::readExternal(reader, status);
}

using tOutputStreamProxyPrimitiveSupervisor = nKVQYRL100::tOutputStreamProxySupervisor<tUserKernelProxyPrimitiveSettings>;
}
KV_REGISTER_CLASS(nKVPUQDR100::tDMATransferSettings);
KV_REGISTER_CLASS(nKVPUQRL100::tUserKernelProxyPrimitiveSettings);
KV_REGISTER_CLASS(nKVPUQRL100::tOutputStreamProxyPrimitiveSupervisor);
