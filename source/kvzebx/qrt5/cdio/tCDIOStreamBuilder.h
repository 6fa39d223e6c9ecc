#pragma once
#include "kvjwx/builders.h"
#include "lineModel.h"
#include "owned.h"
#include "tSettingsManager.h"

namespace nKVOVX100 {
using tStreamFlavor = tHandle<&nKVQYEL200::tStreamFlavorFactory::destroyStreamFlavor>;
using tTerminalAdder = nKVVIQ200::iItemAdder<const nKVQYEL200::tTerminal*>;

struct tChangeMasks {  // the lines of one port that change detection watches
  u32 first = 0, second = 0;
  u32 outsideTask = 0;  // those of both that belong to no channel
};

// What the builders of all streams but the one on demand have in common. The device expert makes one by name whenever the kind of
// stream changes, initializes it once, compiles it at each verification, and asks it for its control operations.
class tCDIOStreamBuilder : public nKVJWX100::iDigStreamBuilder {
 public:
  void initialize(iTaskFacade* newTask, nKVJWX100::iDigControlProviderExpert* controlProviderHost, nKVJWX100::tDigDeviceCapabilities* newCapabilities,
                  nKVJWX100::tLineTree* newLineTree, nKVJWX100::tChannelGroup* newChannelGroup, tStatus2& status) final;
  void removeSubdevice(tSubdeviceNode*, tStatus2&) override {}
  virtual void addControlOperations(u32 /*code*/, tControlOperationAdder&, tStatus2&) {}  // for commit, start, stop or uncommit

  u32 timingPrimitiveID = kAllOnes;  // of the timing controller; set before `initialize`
  u32 segmentIndex = 0;              // of a chassis; set before each compile

 protected:
  virtual void setUp(tStatus2& status) = 0;  // the end of `initialize`
  const tDeviceIdentity& getDevice() const { return capabilities->getIdentity(); }
  tVector<tChangeMasks> collectChangeMasks(tStatus2& status) const;  // by port

  const nKVWAJ100::tEnvironmentID environment{kInKernel, 0};
  iTaskFacade* task = nullptr;  // nothing here is owned
  tCDIODeviceCapabilities* capabilities = nullptr;
  nKVJWX100::tLineTree* lineTree = nullptr;
  nKVJWX100::tChannelGroup* channelGroup = nullptr;
  tCDIODeviceNode* deviceNode = nullptr;
};

// Takes back the settings of each, whatever the status holds and whichever fails.
void withdrawAll(std::initializer_list<tPrimitiveRegistration*> managers, tStatus2& status);
// Gives a reader the lines of a port, and hands it to the task.
void commitReader(tSettingsManager<nKVJWR100::tImmedDigStreamSettings>& reader, const tSubdeviceNode& port, u32 width, tStatus2& status);
}
