#include "tNetworkVersion.h"
#include "version.h"

KV_REGISTER_CLASS(nKVOVR100::tNetworkVersion);

namespace nKVOVR100 {
tNetworkVersion& tNetworkVersion::getInstance() {
  static tNetworkVersion instance;
  return instance;
}

void tNetworkVersion::getProtocolVersion(u32* version, i32& status) {
  if (status >= 0) *version = kCurrentVersion;
}

void tNetworkVersion::getProductName(tNString& name, i32& status) {
  name.checkAllocation(status);
  if (status >= 0) name = "Selvin";
  name.checkAllocation(status);
}
}
