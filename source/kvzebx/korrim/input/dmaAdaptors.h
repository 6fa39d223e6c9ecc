#pragma once
#include "controlOperations.h"
#include "outputSettings.h"
#include "slotTerminals.h"
#include "tDeviceIdentity.h"
#include "tSettingsManager.h"

// What the DMA transfers of analog outputs and of digital lines need of their chassis.
namespace nKVHARLEK_1_0 {
// The bytes that a stream to the chassis may have under way: the smallest buffer of its endpoints, and `deviceBytes` behind that one.
// More than 32 bits hold: -50175.
u32 getEndpointBufferSize(iSettingsHost& task, const tGUID& chassis, u32 deviceBytes, tStatus2& status);

// Bring the samples of a DMA transfer to or from its modules: one adaptor for each segment that has some. The transfer owns the list.
class tDMAAdaptorList {
 public:
  enum tDirection : u8 { kOutput, kInput };

  // Withdraws and drops those of the last compile, then makes new ones. No slots: none.
  void build(iSettingsHost* task, const tDeviceIdentity& chassis, u32 slotMask, u32 transferID, tDirection direction, tStatus2& status);
  void commit(tStatus2& status);
  void withdraw(tStatus2& status);  // runs whatever the status holds
  // They are ready before the rest of their stream, whose operations `addOthers()` adds, and stay so until it has ended.
  template <class tAddOthers>
  void addOperationsAround(u32 code, tControlOperationAdder& adder, tStatus2& status, const tAddOthers& addOthers) const {
    if (!isWayDown(code)) addOwnOperations(code, adder, status);
    addOthers();
    if (isWayDown(code)) addOwnOperations(code, adder, status);
  }
  u32 getFirstID() const { return adaptors.empty() ? kAllOnes : adaptors.front()->getPrimitiveID(); }

 private:
  void addOwnOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) const;

  using tAdaptor = tSettingsManager<nKVOVR100::tBRX_DMAAdaptorSettings>;
  tVector<std::unique_ptr<tAdaptor>> adaptors;  // in the order of their segments
};
}
