#pragma once
#include "digitalSettings.h"
#include "tCDIOImmedDigSettingsBuilder.h"

namespace nKVOVX100 {
// The immediate settings of a chassis's ports. Its own ports come first, two for each segment; then one for each slot's parallel module;
// then, slot by slot again, those of serial modules. A slot is also called a lane. The chassis's device expert fills the public members.
class tBRXChassisCDIOImmedDigSettingsBuilder : public tCDIOImmedDigSettingsBuilder {
 public:
  enum tClockedDirection : u32 { kNotClocked, kClockedInput, kClockedOutput };
  struct tSlotValues {
    u32 busID = kAllOnes, filterInterval = 0;
    tVector<u32> filterCounts = {};
  };

  explicit tBRXChassisCDIOImmedDigSettingsBuilder(IkojObjectEZPtr device) : storageObject(std::move(device)) {}
  void initialize(iTaskFacade* newTask, nKVJWX100::iDigControlProviderExpert* newHost, nKVJWX100::tDigDeviceCapabilities* newCapabilities,
                  nKVJWX100::tLineTree* newLineTree, nKVJWX100::tChannelGroup* newChannelGroup, const tNString& userModeSupervisorName,
                  tStatus2& status) override;

  // Both after `compile`.
  tVector<u32> collectSerialPrimitiveIDs(tStatus2& status) const;                // by lane; all ones: no serial module of the task
  tVector<nKVOVR100::tPortLineMask> collectLaneEntries(tStatus2& status) const;  // of all ports, in their order

  tVector<tSlotValues> slots;  // by lane
  bool isOnDemand = true;
  u32 primingValue = 0;  // kDigitalRegenerateOnboard of an output
  tClockedDirection direction = kNotClocked;

 protected:
  nKVJWR110::tImmedDigSettings* _createNewSettings(tStatus2& status) override;
  tNString _populateIDAndAdditionalSettings(nKVJWR110::tImmedDigSettings* settings, tSubdeviceNode* subdevice, tGUID device, tNString& name,
                                            u32& flag, tStatus2& status) override;
  void _setupControlProviderExpert(nKVJWX100::iDigControlProviderExpert* host, const tVector<u32>& subdeviceNumbers, const tVector<u32>& primitiveIDs,
                                   const tVector<u32>& userModePrimitiveIDs, tStatus2& status) override;

 private:
  u32 getFirstSerialPort() const { return chassis->firstModulePort + chassis->slotCount; }
  u32 getLaneOfSlotPort(u32 port) const { return (port - chassis->firstModulePort) % chassis->slotCount; }
  u32 needLane(u32 port, tStatus2& status) const;
  void listLanes(const tSubdeviceNode& port, tVector<nKVOVR100::tPortLineMask>& entries) const;
  void describeSerialModule(u32 port, nKVOVR100::tBRXChassisImmedDigSettings& settings, tStatus2& status) const;

  const IkojObjectEZPtr storageObject;
  tWString hostName;  // whose configuration has the device
  const tCDIODeviceCapabilities* device = nullptr;
  const tChassisRecord* chassis = nullptr;
};
}
