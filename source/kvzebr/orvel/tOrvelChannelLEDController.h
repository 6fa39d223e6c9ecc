#pragma once
#include "kvhuv/moduleClients.h"
#include "tDeviceIdentity.h"

namespace nKVOVR100 {
// The LEDs of a bank's channels. Each operation loads the bank's program into a runtime of its own and takes that down again.
class tOrvelChannelLEDController : public virtual nKVHUV100::iLEDController {
 public:
  void initialize(const tNString& newHostName, const tGUID& device, const tProductDescriptor& product, tStatus2& status);

  tObject* queryInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override;
  void getLEDState(tVector<nKVHUV100::tLEDState>& states, tStatus2& status) override;        // of all channels
  void setLEDState(const tVector<nKVHUV100::tLEDState>& states, tStatus2& status) override;  // the LEDs of other channels go off
  void resetChannelLEDs(tStatus2& status);

 private:
  template <class tWork>
  void runWithLEDs(bool isWritable, const tWork& work, tStatus2& status) const;

  tNString hostName;
  tDeviceIdentity bank;  // without a product until `initialize` has succeeded
};
}
