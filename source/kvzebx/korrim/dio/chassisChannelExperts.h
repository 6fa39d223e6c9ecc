#pragma once
#include "tCDIOChannelExpert.h"

namespace nKVOVX100 {
// A chassis's share in a channel of lines. The module's expert below it sets slot and bus; the chassis's device expert reads them.
class tBRXChassisDIOChannelExpert : public tCDIOChannelExpert {
 public:
  void initialize(iTaskFacade* newTask, nKVJWX100::tDigDeviceCapabilities* newCapabilities, iChannelExpert* parent, nKVJWX100::tLineTree* newLineTree,
                  const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfigurationItr& place, nKVVIQ200::iDeviceExpert* deviceExpert,
                  nKVJWX100::iTristateHelper* tristateHelper, tStatus2& status) override;
  using tCDIOChannelExpert::getAttributePtr, tCDIOChannelExpert::queryChannelAttributePtr;
  iAttribute* queryChannelAttributePtr(u32 id, tStatus2& status) override;
  iAttribute* getAttributePtr(u32 id, tStatus2& status) override;
  void exportChannelAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const override;
  void beginAttributeTransaction(u32 id, tStatus2& status) override;  // both leave the filter width to the module
  void endAttributeTransaction(u32 id, tStatus2& status) override;

 private:
  iAttribute* findOwnAttribute(u32 id, tStatus2& status);

  tAttribute<u32> busID{kSPIPrimitiveID}, slotNumber{kSlotNumber};
  nKVVIQ200::tAttributeEnum<tSyncUnlockBehavior> syncUnlockBehavior{kSyncUnlockBehavior};
};

// Keeps the framework's tristate entries right when a line moves to another port.
class tTessikChassisTristateCommittal : public nKVJWX100::tTristateCommittal {
 public:
  using tTristateCommittal::tTristateCommittal;
  void moveLineEntry(const nKVJWX100::tLineNode& from, nKVJWX100::tLineNode& to, u32 tristate);  // they stay in the order of their ports
};

// The same channel on a chassis that clocks outputs from ports of its own, onto which its device expert moves the modules' lines.
class tTessikChassisDIOChannelExpert : public tBRXChassisDIOChannelExpert {
 public:
  // Nothing unless the channel has the line. The old node stays in the tree, for other channels may still have to leave it.
  void remapLine(nKVJWX100::tLineNode& from, nKVJWX100::tLineNode& to, tStatus2& status);

 protected:
  nKVJWX100::tTristateCommittal* _createTristateCommittal(iTaskFacade* forTask, nKVJWX100::tLineTree* tree, nKVJWX100::iTristateHelper* helper,
                                                          tStatus2& status) override {
    return newObject<tTessikChassisTristateCommittal>(status, forTask, tree, helper, status);
  }
};
}
