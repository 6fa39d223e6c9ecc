/*
 * Provides the task on one simulated bank that the clock tests share. The world with its hardware
 * is set up first; adding channels then puts the bank's experts into the task. From there a test
 * sets values as the user, offers them to the bank's clocks alone, or runs the task and looks at
 * its compiled settings and routes.
 */
#pragma once
#include <gmock/gmock.h>
#include "attributeAccess.h"
#include "kvduz/tRouteSpecifier.h"
#include "tBRXCartridgeAIDeviceExpert.h"
#include "tInputTask.h"
#include "tTestBank.h"
#include "tTestWorld.h"

namespace nHostTest {
using namespace nKVOVR100;
using namespace nKVOVX100;
using nKVTOQ100::iTask, testing::Contains, testing::ElementsAre, testing::HasSubstr, testing::IsSupersetOf, testing::StartsWith;

// The world is built from the bank's chassis and number, so bank has to be declared before it. As
// the first base of tBankTask, this also outlives the task.
struct tBankWorld {  // one bank, "Dev1Bank1"
  explicit tBankWorld(tTestBank::tKind kind) : bank(kind) {}
  tTestBank bank;
  tTestWorld world{bank.getChassis(), {bank.getNumber()}};
};

// A task on a bank whose records may change until the first channel is added, and a view of the bank's experts in it.
struct tBankTask : tBankWorld, tInputTask {
  explicit tBankTask(tTestBank::tKind kind) : tBankWorld(kind) { world.hardware.open(status); }
  tBankTask(tTestBank::tKind kind, const tWString& channels, i32 usage = kVoltage) : tBankTask(kind) { add(channels, usage); }

  tBRXCartridgeAIDeviceExpert& getDevice() { return dynamic_cast<tBRXCartridgeAIDeviceExpert&>(*getDeviceExpert(*task.get(), world.modules[0])); }
  tBRXCartridgeAITimingExpert& getClocks() {
    // A status of its own keeps the lookup from disturbing the task's status, which tests compare.
    tStatus2 own;
    return dynamic_cast<tBRXCartridgeAITimingExpert&>(*queryInterface<iTimingExpert>(getDevice(), own));
  }
  template <class K>
  void setOnBank(tAttributeKey<K> key, const std::type_identity_t<tValueOf<K>>& value) {  // as the user
    // When setUserValue reports true, the task is marked as not verified, so that the next verify
    // takes the new value in.
    if (nKVQYAI100::setUserValue(needAttribute(getClocks(), key, status), value, status))
      nKVQYAI100::setAttributeStateNotVerified(task.get(), status);
  }
  template <class K>
  tValueOf<K> getOfBank(tAttributeKey<K> key) {
    return readValue(getClocks(), key, status);
  }

  // The bank's clocks alone, without the chassis's negotiation.
  template <class K>
  void push(tAttributeKey<K> key, const std::type_identity_t<tValueOf<K>>& value) {
    offerValue(getClocks(), key, value, status);
  }
  i32 analyzeBank() {
    // The timing depends on which channels the bank has, so they are analyzed first. Errors land
    // in the task's status, which is also the result.
    getDevice().analyzeChannels(status);
    getDevice().analyzeTiming(status);
    return status;
  }
  template <class K>
  tAttribute<tValueOf<K>>& ofChannel(const tCIWString& input, tAttributeKey<K> key) {
    tStatus2 own;
    return *needAttribute(*getTaskObject(*task.get()).getChannelExpert(u"Dev1Bank1/" + input, own), key, own);
  }

  // This and getScan dereference the settings found, so the task must have compiled them before.
  const tTimingControllerRecord& getRecord() const { return findSettings<tInputTimingControllerSettings>()->timing; }
  const tAIFrontEndChannelList& getScan() const { return findSettings<tAIScanningFrontEndSettings>()->scan; }
  std::vector<i32> listInputs() const {
    std::vector<i32> inputs;
    for (const tAIFrontEndChannelRecord& channel : getScan().channels) inputs.push_back(channel.positiveInput);
    return inputs;
  }
  // The outcome of the commit stays in status; a caller has to check it separately. A route with
  // several destinations yields one string for each.
  std::vector<std::string> commitRoutes() {  // "source > destination"; "!>": inverted
    run(&iTask::commit);
    std::vector<std::string> routes;
    for (const nKVDUZ220::tRoute& route : getConnections())
      for (const tCIWString& end : route.destinations)
        routes.push_back(std::string(toNarrow(route.source)) + (route.signalModifiers ? " !> " : " > ") + toNarrow(end).c_str());
    return routes;
  }
};
}
