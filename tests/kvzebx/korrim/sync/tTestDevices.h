/*
 * Gives a synchronization strategy everything it asks of a task, without a task. Three devices
 * hold plain attributes in a map, and the object around them plays the task facade, the channel
 * manager and the accessor of the target. A test changes attributes first, then calls verify()
 * with a class name, which makes the strategy, initializes it with this object and runs its steps,
 * and then reads from the devices what the strategy has set. The strategy keeps pointers into the
 * devices, so it has to go before them.
 */
#pragma once
#include <gmock/gmock.h>
#include "attributeAccess.h"
#include "expertInterfaces.h"
#include "kvnuhsapi/hostTest.h"
#include "kvtoq/iSynchronizationStrategy.h"
#include "tTestWorld.h"

namespace nHostTest {
// Stands for the experts of a device. It only has attributes, and a test may take some away.
class tTestDevice : public iTimingExpert, public nKVVIQ200::iDeviceExpertAccessor, public nKVOVX100::iSyncStrategyTaskInfoProvider {
 public:
  // Every attribute begins with a neutral value here, so a test sets just what it is about. The
  // type of the first argument decides the type of the attribute: 0u makes one of u32, 0.0 one of
  // f64. It must be the type that the key names, because attribute() casts without a check.
  tTestDevice(const tConfiguredDevice& place, const tCIWString& channel, u32 number, tTaskObject& task) : place(place), channel(channel), task(task) {
    add(kNone, kStartTriggerType, kReferenceTriggerType, kPauseTriggerType, kSyncPulseType);
    add(kRising, kStartTriggerEdge, kReferenceTriggerEdge);
    add(kHostTimescale, kStartTriggerTimescale, kSyncPulseTimescale);
    add(kSampleClock, kSampleTimingType);
    add(kNotSynchronized, kSyncRole);
    add(kSeconds, kStartDelayUnits);
    add(kPolled, kInputTransferMechanism, kOutputTransferMechanism, kDigitalInputTransferMechanism, kDigitalOutputTransferMechanism);
    add(kAnalogInput, kChannelType);
    add(kAllOnes, kRequestedTimingEngine, kSubsystemInUse, kSyncPulseGeneratorInUse, kStartTriggerCoordinatorID, kSyncPulseCoordinatorID);
    // Different for each device, so that mixed-up IDs show: "Dev2" has subsystem 102 and sync
    // pulse generator 202.
    add(100 + number, kOwnSubsystem);
    add(200 + number, kOwnSyncPulseGenerator);
    add(0u, kSegment, kSyncDomainStarted, kNoSyncDomain, kPretriggerSamples, kInputSyncLost.status);
    add(1u, kResetCorrelator);
    add(1000.0, kSampleRate);
    add(0.0, kStartDelay, kSampleTimebaseRate, kSyncPulseMinimumDelay, kSyncPulseDelay, kFilterDelay, kExtraSyncDelay);
    add(tJZTimeAbsolute(), kStartTriggerTime, kSyncPulseTime);
    add(tCIWString(), kStartTriggerTerminal, kReferenceTriggerTerminal);
    add(tCIWString(), kSampleClockSource, kSampleTimebaseSource, kSyncPulseSource, kStartTriggerSource, kReferenceTriggerSource, kStartAnalogSource,
        kReferenceAnalogSource, kSyncDomainURI, kDeviceTimescaleURI, kSystemTimescaleURI);
    add(tVector<tCIWString>(), kStartTriggerExports, kReferenceTriggerExports, kSampleClockExports, kSampleTimebaseExports, kSyncPulseExports,
        kTiming5767);
  }
  // Destroys the attribute, and queries for it give null from then on. It belongs before the
  // strategy is made, which could otherwise be left with a pointer to it.
  void remove(u32 id) { attributes.erase(id); }
  std::vector<u32> listIDs() const {
    std::vector<u32> ids;
    for (const auto& [id, attribute] : attributes) ids.push_back(id);
    return ids;
  }

  // Throws std::out_of_range for an attribute that was removed or never added.
  template <class K>
  tAttribute<tValueOf<K>>& attribute(tAttributeKey<K> key) {
    return static_cast<tAttribute<tValueOf<K>>&>(*attributes.at(key));
  }
  template <class K>
  auto operator[](tAttributeKey<K> key) {  // texts as they print
    if constexpr (std::is_same_v<K, tCIWString>)
      return std::string(toNarrow(attribute(key).getCoercedValue()).view());
    else
      return attribute(key).getCoercedValue();
  }
  template <class K>
  void set(tAttributeKey<K> key, const std::type_identity_t<tValueOf<K>>& value) {  // as the user
    tStatus2 status;
    attribute(key).setValue(nKVVIQ200::kStateUser, value, status);
  }

  // The other three queries end here as well. They ignore the channel name, because the device has
  // a single channel.
  iAttribute* queryTimingAttributePtr(u32 id, tStatus2&) override { return attributes.contains(id) ? attributes[id].get() : nullptr; }
  iAttribute* queryTimingAttributePtr(u32 id, const tCIWString&, tStatus2& status) override { return queryTimingAttributePtr(id, status); }
  iAttribute* queryDeviceAttributePtr(u32 id, tStatus2& status) override { return queryTimingAttributePtr(id, status); }
  iAttribute* queryDeviceAttributePtr(u32 id, const tCIWString&, tStatus2& status) override { return queryTimingAttributePtr(id, status); }
  void exportTimingAttributes(nKVVUX100::iObjectWriter&, tStatus2&) const override {}
  // Gives the whole device whatever class is asked for; the caller casts it to the interface it
  // wants.
  tObject* queryExpertInterface(const nKVVUX100::tClass&, tStatus2&) override { return this; }
  iTaskFacade* getPrimitiveSettingsManager(tStatus2&) override { return &task; }
  const tProductDescriptor* getProductDescriptor(tStatus2&) override { return product; }

  const tConfiguredDevice place;
  const tCIWString channel;  // its only one
  const tProductDescriptor* product = &tTestProducts::getChassis();

 private:
  template <class T, class... K>
  void add(const T& value, K... keys) {
    // Each ID gets an attribute of its own with the same first value. Adding an ID again would
    // replace the earlier attribute.
    for (const u32 id : {keys.id...}) {
      tStatus2 status;
      auto made = std::make_unique<tAttribute<T>>(id);
      made->setAllValues(value, status);
      attributes[id] = std::move(made);
    }
  }
  tTaskObject& task;
  std::map<u32, std::unique_ptr<nKVVIQ200::tAttributeBase>> attributes;
};

// A task over "Dev1", "Dev2" and "Dev3" as a strategy sees it. The first bank of "Dev1" has a sync cable.
class tTestDevices : public nKVTOQ100::iSyncStrategyTaskFacade, public nKVTOQ100::iChannelManager, public nKVTOQ100::iRemoteTargetAccessor {
  // Declared first and so destroyed last, after the strategy, the devices and the hardware.
  const tLentObjects lent;

 public:
  explicit tTestDevices(i32 channelType = kAnalogInput) {
    constexpr u32 kDevice = 0x7945, kBank = 0x7944;
    for (u32 number = 1; number <= 3; ++number) {
      const tConfiguredDevice place = hardware.addDevice(formatWide("Dev%u", number), kDevice);
      devices.push_back(std::make_unique<tTestDevice>(place, formatWide("Dev%uBank1/ai0", number), number, taskObject));
      devices.back()->set(kChannelType, channelType);
      guids.push_back(place.device);
    }
    // Two stored values make the cable: the class of the bank names its kind of synchronization
    // source, and the bank of "Dev1" lists its connections. Just the third entry names a partner,
    // on "Dev2"; "Dev3" isn't named at all.
    setStoredValue(getDeviceClass(kBank), nKVZODCF100::kClassSynchronizationSource, i64{1});
    setStoredValue(devices[0]->place.banks[0], nKVZODCF100::kSyncConnections, tVector<tWString>{u"None", u"none", u"Dev2Bank1/port0"});
  }
  // The strategy is released before the counts are taken, so whatever is left then was leaked: an
  // object of the sync service or an ID of the task.
  ~tTestDevices() override {
    strategy.reset();
    EXPECT_EQ(getSyncServiceObjectCount(), 0u);
    EXPECT_EQ(taskObject.getUsedIDCount(), 0u);
  }

  tTestDevice& operator[](std::size_t index) { return *devices.at(index); }
  template <class K>
  void set(tAttributeKey<K> key, const std::type_identity_t<tValueOf<K>>& value) {  // as a user does before there is a strategy
    for (const auto& device : devices) device->set(key, value);
  }
  template <class K>
  auto all(tAttributeKey<K> key) {
    return std::vector{(*devices[0])[key], (*devices[1])[key], (*devices[2])[key]};
  }
  // Asks the strategy and not a device, for the attributes that a strategy keeps for the task as a
  // whole. There must be a strategy, since the pointer isn't checked.
  template <class K>
  tAttribute<tValueOf<K>>& taskAttribute(tAttributeKey<K> key) {
    tStatus2 status;
    return *needAttribute(*objectCast<iAttributeProvider>(strategy->queryInterface(nKVVUX100::classOf<iAttributeProvider>(), status)), key, status);
  }

  // Takes the class name without its namespace. After a fatal error no strategy is left, so a
  // verify() without a name mustn't follow.
  void make(const char* className, tStatus2& status) {
    strategy.reset(nKVVUX100::newInstanceAs<nKVTOQ100::iSynchronizationStrategy>(tNString("nKVOVX100::") + className, status));
    if (strategy) strategy->initialize(this, status);
    if (status.isFatal()) strategy.reset();
  }
  // Positive, and so distinct from the negative error codes.
  static constexpr i32 kDeclined = 1;
  // Runs the steps in their order: accepts(), analyzeTiming(), compile(). A fatal status after
  // making or accepting ends it early with that code, and a strategy that doesn't accept is never
  // analyzed.
  i32 verify(const char* className = nullptr) {  // gives the status, or that; no name: the same strategy again
    tStatus2 status;
    if (className) make(className, status);
    if (status.isFatal() || !strategy->accepts(status)) return status.isFatal() ? status.getCode() : kDeclined;
    strategy->analyzeTiming(status);
    strategy->compile(status);
    return status;
  }

  tObject* queryInterface(const nKVVUX100::tClass&, tStatus2&) override { return this; }
  nKVQY100::iStorageSession* getStorageSession(tStatus2&) override { return &session; }
  const tVector<tGUID>& getDevices(tStatus2&) override { return guids; }
  void getDeviceExperts(tVector<nKVVIQ200::iDeviceExpertAccessor*>& experts, tStatus2&) override {
    for (const auto& device : devices) experts.push_back(device.get());
  }
  void getTimingExperts(tVector<iTimingExpert*>& experts, tStatus2&) override {
    for (const auto& device : devices) experts.push_back(device.get());
  }
  u32 getTargetKind(tStatus2&) override { return 0; }
  void getTargetName(tWString&, tStatus2&) override {}
  void getChannelNames(tVector<tCIWString>& names, tStatus2&) override {
    for (const auto& device : devices)
      if (hasChannels) names.push_back(device->channel);
  }
  void getChannelsWithAttribute(u32, tVector<tCIWString>& names, tStatus2& status) override { getChannelNames(names, status); }
  // The list has an entry for each device, which is null where a test has removed the attribute.
  void getChannelAttributes(const tVector<tCIWString>&, u32 id, tVector<iAttribute*>& attributes, tStatus2& status) override {
    for (const auto& device : devices) attributes.push_back(device->queryTimingAttributePtr(id, status));
  }
  // Looks at the first name alone, so the list mustn't be empty. A name that belongs to no device
  // adds nothing.
  void getPhysicalChannelConfigurations(const tVector<tCIWString>& names, tVector<nKVVIQ200::tPhysicalChannelConfiguration>& places,
                                        tStatus2&) override {
    for (const auto& device : devices)
      if (device->channel == names.front()) places.emplace_back(device->place.banks[0], tVector<tCIWString>());
  }

  tSimulatedHardware hardware;
  // The devices refer to this object, so it is declared before them and destroyed after them.
  tTaskObject taskObject;
  std::vector<std::unique_ptr<tTestDevice>> devices;
  tVector<tGUID> guids;
  bool hasChannels = true;
  std::unique_ptr<nKVTOQ100::iSynchronizationStrategy> strategy;

 private:
  // As the last member it is destroyed first, but by then the destructor above has already
  // released the strategy that may use it.
  struct tSession : nKVQY100::iStorageSession {
    const nKVQY100::tURL& getURL() const override { return url; }
    nKVQY100::tURL url;
  } session;
};

// "syncDomain_create, loadResources": the functions of the service that were called since the last look.
inline std::string takeServiceFunctions() {
  std::string functions;
  for (const tSyncServiceCall& call : takeSyncServiceCalls()) functions += (functions.empty() ? "" : ", ") + std::string(call.function.view());
  return functions;
}
}
