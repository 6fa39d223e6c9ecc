#pragma once
#include "kvjwx/tDigDeviceCapabilities.h"
#include "tDeviceIdentity.h"

namespace nKVOVX100 {
// What the digital framework knows of a device's lines, and beyond that its product. The device expert makes it; all its parts ask it.
class tZEBDigDeviceCapabilities : public nKVJWX100::tDigDeviceCapabilities {
 public:
  void initialize(IkojObjectEZPtr device, tStatus2& status) override;

  const tProductDescriptor* getProductDescriptor(tStatus2& status) const;  // none: -50004
  const tDeviceIdentity& getIdentity() const { return identity; }

  // A lane is a port of the product, by its number. One beyond the table has no name, no lines and no flags.
  const tPortRecord& getLane(u32 number) const;
  tNString getLaneName(u32 number, tStatus2& status) const;  // of the supervisor of its immediate reads and writes

 private:
  tDeviceIdentity identity;
};
}
