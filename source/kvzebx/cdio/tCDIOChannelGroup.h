#pragma once
#include "kvjwx/tChannelGroup.h"
#include "tCDIOChannelExpert.h"

namespace nKVOVX100 {
// The channels of a task on one device. At each compile it makes them agree on the transfer of their direction, and tells the device node.
class tCDIOChannelGroup : public nKVJWX100::tChannelGroup {
 public:
  void initialize(nKVJWX100::tDigDeviceCapabilities* newCapabilities, tVector<nKVJWX100::tDigChannelExpert*>* newChannels,
                  nKVJWX100::tLineTree* newLineTree, tStatus2& status) override;
  void compile(tStatus2& status) override;  // channels that differ: -200106, and the node stays as it was

 private:
  tAgreedTransfer getTransferWithoutChannels() const;
  void join(tCDIOChannelExpert& channel, bool isFirst, tAgreedTransfer& transfer, tStatus2& status) const;

  u32 defaultTransferCount = 0;  // of both directions
};
}
