/*
 * Describes DMA streams to a task as primitive settings for the kernel side. An expert takes a
 * task and a stream ID in initialize, gathers values through its setters, and in compile adds them
 * to the task or updates what it added before. Terminals and control operations are offered only
 * between a successful compile and release. Input and output share one template and differ in
 * their interface and in the supervisor class that is named to the task.
 */
#include "kvpuqdx/dmaExperts.h"

namespace nKVPUQDX100 {
namespace {
using namespace nKVWAJ100;
using nKVVIQ200::tControlOperationAdder;

constexpr char kComponent[] = "kvpuqu";
constexpr u32 kKernelSide = 2, kUpdateFlag = 1;

// Collects what it is told into the settings of one stream. The directions differ only in who takes these.
template <class tInterface>
class tDMAExpert : public tInterface {
 public:
  explicit tDMAExpert(const char* supervisor) : supervisor(supervisor) {}
  // The settings go before the ID they were added under. The status is cleared in between, so that
  // an error from the first step does not carry over into the second. The task must still be alive
  // here.
  ~tDMAExpert() override {
    tStatus2 dropped;  // nobody is left to hear of it
    tDMAExpert::release(dropped);
    if (streamID != kAllOnes) task->releaseRuntimePrimitiveID(streamID, dropped.clear());
  }

  void initialize(nKVVIQ200::iPrimitiveSettingsManager* newTask, tStatus2& status) override {
    if (!newTask) status.setCode(kStatusNullReference, kComponent);
    // A second initialize is refused, since it would overwrite the ID that the destructor has to
    // give back.
    if (task) status.setCode(kStatusWrongState, kComponent);
    if (status.isFatal()) return;
    task = newTask;
    streamID = task->createRuntimePrimitiveID(status);
    settings.setRuntimePrimitiveID(streamID, status);
  }
  void setDeviceGUID(const nKVVUX100::tGUID& device, tStatus2& status) override {
    if (!status.isFatal()) settings.device = device;
  }
  void setDMAConfiguration(const tDMAConfigParamBlock& block, tStatus2& status) override {
    tryAllocating(status, [&] { settings.configuration = block; });
  }
  void setSampleRate(f64 rate, tStatus2& status) override {
    if (!status.isFatal()) settings.sampleRate = rate;
  }
  void set(tDMAParameter parameter, i64 value, tStatus2& status) override {
    tryAllocating(status, [&] { settings.values[parameter] = value; });
  }

  void compile(tStatus2& status) override {
    // A stream needs its ID, a device and a sample size above zero; a missing sample rate is not
    // checked.
    if (streamID == kAllOnes || settings.device.isNull() || settings.get(kDMASampleSize) == 0) status.setCode(kStatusMissing, kComponent);
    const tNString className = supervisor;
    className.checkAllocation(status);
    terminal.setEnvironment(environment, status);
    if (status.isFatal()) return;
    terminal.setPrimitiveID(streamID);
    terminal.setRawDataWidth(static_cast<u32>(settings.get(kDMASampleSize)));
    // The task already knows this ID after the first compile, so later ones must update instead of
    // adding again.
    if (isAdded) return task->updatePrimitiveSettings(settings, environment, kUpdateFlag, status);
    task->addPrimitiveSettings(settings, className, environment, status);
    // After a failed add the flag stays false, so the next compile tries to add once more and
    // release has nothing to remove.
    isAdded = !status.isFatal();
  }
  void release(tStatus2& status) override {
    nKVJOXT100::tLocalStatus own(status);
    // The flag is cleared before the removal, so a second release, such as the destructor's, does
    // nothing.
    if (std::exchange(isAdded, false)) task->removePrimitiveSettings(streamID, environment, own);
  }

  u32 getStreamID(tStatus2&) override { return streamID; }
  u32 getSecondTransferIdentifier(tStatus2&) override { return 0; }
  u32 getTransferIdentifier(tStatus2&) override { return streamID; }

  void addTerminals(nKVVIQ200::iItemAdder<const nKVQYEL200::tTerminal*>& adder, u32& changed, tStatus2& status) override {
    if (!isAdded || status.isFatal()) return;
    adder.add(&terminal, status);
    // Set to 1 whenever the terminal is offered and never reset to 0, because other experts may
    // share the variable.
    changed = 1;
  }
  void addCommitControlOperations(tControlOperationAdder& adder, tStatus2& status) override { add(kControlCommit, adder, status); }
  void addStartControlOperations(tControlOperationAdder& adder, tStatus2& status) override { add(kControlStart, adder, status); }
  void addStopControlOperations(tControlOperationAdder& adder, tStatus2& status) override { add(kControlStop, adder, status); }
  void addUncommitControlOperations(tControlOperationAdder& adder, tStatus2& status) override { add(kControlUncommit, adder, status); }

 private:
  void add(u32 code, tControlOperationAdder& adder, tStatus2& status) const {
    // Without settings in the task there is nothing to control, so this is silently skipped.
    if (isAdded) adder.add({streamID, code}, status);
  }

  // Only the pointer is kept, so the name must outlive the expert; the factory passes string
  // literals.
  const char* const supervisor;
  const tEnvironmentID environment{kKernelSide, 0};
  nKVVIQ200::iPrimitiveSettingsManager* task = nullptr;
  u32 streamID = kAllOnes;
  bool isAdded = false;
  tDMATransferSettings settings;
  nKVQYEL200::tTerminal terminal;
};
}

iInputDMADataTransferExpert* tDMAExpertFactory::createInputExpert(tStatus2& status, u32) {
  return newObject<tDMAExpert<iInputDMADataTransferExpert>>(status, "nKVPUQDR100::tInputDMATransferSupervisor");
}
iOutputDMADataTransferExpert* tDMAExpertFactory::createOutputExpert(tStatus2& status, u32) {
  return newObject<tDMAExpert<iOutputDMADataTransferExpert>>(status, "nKVPUQDR100::tOutputDMATransferSupervisor");
}
// Deleting through the interface runs the expert's destructor, which withdraws its settings from
// the task.
void tDMAExpertFactory::destroyInputExpert(iInputDMADataTransferExpert* expert, tStatus2&) { delete expert; }
void tDMAExpertFactory::destroyOutputExpert(iOutputDMADataTransferExpert* expert, tStatus2&) { delete expert; }
}
