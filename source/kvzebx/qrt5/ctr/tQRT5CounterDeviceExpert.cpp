/*
 * Wraps the general counter expert with the watch over a chassis's synchronization. Initialization
 * identifies the device first, since the later choice of timing and channel experts rests on the
 * chassis found there. Analysis and compilation run the base's part and then give the watch the
 * timing expert and the channels' unlock behaviors. Attribute queries go to the watch or to this
 * layer's own map where these answer, and otherwise to the base.
 */
#include "attributeHashes.h"
#include "tError.h"
#include "tQRT5CounterTimingExpert.h"
#include "tSyncWatch.h"

namespace nKVOVX100 {
using nKVQRT5X100::tCounterChannelExpert, nKVQRT5X100::tCounterChannelParameters, nKVQRT5X100::tCounterTimingExpert;

namespace {
// A counter of a chassis that keeps time: it also tells whether a loss of synchronization stops its task.
class tQRT5CounterChannelExpert : public tCounterChannelExpert {
 public:
  using tCounterChannelExpert::tCounterChannelExpert;

  void initialize(tStatus2& status) override {
    iTaskFacade* task = parameters.device->task;
    // The additional attribute is registered before the base initializes, so it can already be
    // found through getAttributePtr while the base does its work.
    ownAttributes.initialize(task, kQRT5CounterChannelExpertAttributeHash, status);
    ownAttributes.addAttribute(syncUnlockBehavior, status);
    tCounterChannelExpert::initialize(status);
    if (task->isRemote(status)) syncUnlockBehavior.setCoercedValue(kIgnoreSync, status);  // only this host can watch the domain
  }

  using tCounterChannelExpert::getAttributePtr;
  iAttribute* getAttributePtr(u32 id, tStatus2& status) override {  // the base's queries end here
    // This map is asked first, and the base gets the IDs that it does not know.
    iAttribute* own = ownAttributes.getAttributePtr(id, status);
    return own ? own : tCounterChannelExpert::getAttributePtr(id, status);
  }

  void exportChannelAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const override {
    tCounterChannelExpert::exportChannelAttributes(writer, status);
    ownAttributes.exportAttributes(writer, status);
  }

 private:
  tZEBAttributeMap ownAttributes;
  nKVVIQ200::tAttributeEnum<tSyncUnlockBehavior> syncUnlockBehavior{kSyncUnlockBehavior};
};
}

// The counters of a chassis's timing engine in a task; the host makes it by name. Its base runs them. Where the chassis keeps time,
// this gives them a timing expert and channels that know of it, and watches the synchronization.
class tQRT5CounterDeviceExpert : public nKVQRT5X100::tCounterDeviceExpert {
 public:
  // Members of this class are destroyed before the base's destructor runs, so an expert left to
  // the base would outlive the identity it refers to. The exchange leaves null in the shared
  // pointer, so the base finds nothing to delete.
  ~tQRT5CounterDeviceExpert() override { delete std::exchange(timingExpert, nullptr); }  // it has borrowed the identity

  void initialize(iTaskFacade* task, IkojObjectEZPtr storageObject, tStatus2& status) override {
    if (!task) status.setCode(kStatusNoInterface, "kvovru");
    const tNamingScope errorsNameTheDevice(identity.device, status);
    identity = identifyDevice(storageObject, status);
    // keepsTime follows the chassis pointer without a test, so a product without a chassis has to
    // be turned away here.
    if (!status.isFatal() && !identity.product->chassis) status.setCode(kStatusNotSupported, "kvovru");
    ownAttributes.initialize(task, kQRT5CounterDeviceExpertAttributeHash, status);
    // The watch is given the attribute map, so the map has to be initialized first.
    watch.initialize(task, identity, {tSyncWatch::kInput, tSyncWatch::kOutput}, ownAttributes, status);
    // The storage object is moved away here, so anything that needs it, such as identifyDevice,
    // has to come earlier.
    tCounterDeviceExpert::initialize(task, std::move(storageObject), status);
  }

  tCounterTimingExpert* allocateTimingExpert(iTaskFacade* task, tStatus2& status) override {
    return keepsTime() ? newObject<tQRT5CounterTimingExpert>(status, device, identity) : tCounterDeviceExpert::allocateTimingExpert(task, status);
  }

  tCounterChannelExpert* allocateChannelExpert(const tCounterChannelParameters& parameters, tStatus2& status) override {
    return keepsTime() ? newObject<tQRT5CounterChannelExpert>(status, parameters) : tCounterDeviceExpert::allocateChannelExpert(parameters, status);
  }

  void analyzeTiming(tStatus2& status) override {
    const tNamingScope errorsNameTheDevice(identity.device, status);
    tCounterDeviceExpert::analyzeTiming(status);
    // The base analyzes first, so the watch sees timing that has been settled. The last argument
    // hands it the two timing types that have no sample clock.
    watch.analyze(*timingExpert, tSyncWatch::behaviorsOf(device.channels, status), status, {kOnDemand, kUnclocked});
  }

  void compile(tStatus2& status) override {
    const tNamingScope errorsNameTheDevice(identity.device, status);
    tCounterDeviceExpert::compile(status);
    // A chassis that does not keep time and a simulated device have no synchronization to watch,
    // so the watch is not compiled for them.
    if (!keepsTime() || identity.isSimulated) return;
    const tCounterChannelExpert* first = timingExpert->_findFirstChannel(status);
    // The watch needs the primitive ID of a counter, and the first one supplies it. A task with no
    // counter stops here, before the pointer is used.
    if (!first) status.setCode(kStatusUnexpected, "kvovru");
    if (status.isFatal()) return;
    watch.compile(*timingExpert, first->getPrimitiveID(status), tSyncWatch::behaviorsOf(device.channels, status), std::nullopt, status);
  }

  void addStartControlOperations(tControlOperationAdder& adder, tStatus2& status) override {
    tCounterDeviceExpert::addStartControlOperations(adder, status);
    // The watch starts after the counters' own operations and, in addStopControlOperations, stops
    // before them, so it is active only while they are set up to run.
    watch.addControlOperations(nKVWAJ100::kControlStart, adder, status);
  }

  void addStopControlOperations(tControlOperationAdder& adder, tStatus2& status) override {
    watch.addControlOperations(nKVWAJ100::kControlStop, adder, status);
    tCounterDeviceExpert::addStopControlOperations(adder, status);
  }

  using tCounterDeviceExpert::queryDeviceAttributePtr;
  iAttribute* queryDeviceAttributePtr(u32 id, tStatus2& status) override {
    // The watch needs a timing expert for its answer, so until one exists even its own IDs go to
    // the base.
    if (!tSyncWatch::answers(id) || !timingExpert) return tCounterDeviceExpert::queryDeviceAttributePtr(id, status);
    tVector<tCIWString> names;
    // The names are gathered anew at each query, so they match the channels that the task has at
    // that moment.
    for (const tCounterChannelExpert* channel : device.channels) names.push_back(channel->getChannelName());
    return watch.queryAttributePtr(id, *timingExpert, names, status);
  }

  tObject* queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override {
    // The timing expert is what implements waiting for timestamps, so that one interface is
    // answered with it and any other request goes to the base.
    if (wanted != nKVVUX100::classOf<nKVVIQ200::iWaitForValidTimestamp>()) return tCounterDeviceExpert::queryExpertInterface(wanted, status);
    return status.isFatal() ? nullptr : objectCast<nKVVIQ200::iWaitForValidTimestamp>(timingExpert);
  }

 private:
  // Valid only once initialize has accepted a product with a chassis, since neither pointer is
  // tested here.
  bool keepsTime() const { return identity.product->chassis->timeSync; }

  tDeviceIdentity identity;
  tZEBAttributeMap ownAttributes;
  tSyncWatch watch;
};
}

KV_REGISTER_CLASS(nKVOVX100::tQRT5CounterDeviceExpert);
