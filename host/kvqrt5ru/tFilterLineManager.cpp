#include "kvqrt5x/iFilterLineManager.h"
#include <map>
#include "kvvux/tClass.h"

namespace nKVQRT5X100 {
class tFilterLineSettings : public nKVWAJ100::tPrimitiveSettings {  // of the primitive that takes the filter routes
 public:
  nKVVUX100::iCloneable* clone(i32& status) const override { return newObject<tFilterLineSettings>(status, *this); }
};

namespace {
constexpr const char* kFilterLineSupervisor = "nKVQRT5R100::tFilterLineSupervisor";
constexpr u32 kKernelSide = 2;

class tFilterLineManager : public iFilterLineManager {  // numbers the lines and keeps what is said of them
 public:
  explicit tFilterLineManager(nKVVIQ200::iTaskFacade* task) : task(task) {}
  ~tFilterLineManager() override {
    tStatus2 own;                                                                    // nobody is left to hear of an error
    if (primitiveID != kAllOnes) task->releaseRuntimePrimitiveID(primitiveID, own);  // its settings go with it
  }
  void setTriggerSpecification(const tTriggerFilterLineSpecification& specification, tStatus2& status) override {
    checkReserved(specification.filterLine, status);
    tryAllocating(status, [&] { specifications[specification.filterLine] = specification; });
  }
  void withdrawTrigger(u32 filterLine, tStatus2& status) override {
    checkReserved(filterLine, status);
    if (!status.isFatal()) specifications.erase(filterLine);
  }
  u32 getTimingCode(u32, tStatus2& status) override {
    if (!hasPrimitive) addPrimitive(status);
    return status.isFatal() ? kAllOnes : primitiveID;
  }
  u32 reserveLine(tStatus2& status) override { return status.isFatal() ? kAllOnes : nextLine++; }
  void compile(tStatus2&) override {}
  void addCommitControlOperations(nKVVIQ200::tControlOperationAdder&, tStatus2&) override {}
  void addUncommitControlOperations(nKVVIQ200::tControlOperationAdder&, tStatus2&) override {}
  const tTriggerFilterLineSpecification* getTriggerSpecification(u32 filterLine) const override {
    const auto found = specifications.find(filterLine);
    return found == specifications.end() ? nullptr : &found->second;
  }

 private:
  void checkReserved(u32 filterLine, tStatus2& status) const {
    if (filterLine >= nextLine) status.setCode(kStatusNotSupportedValue, "kvqrt5ru");
  }
  void addPrimitive(tStatus2& status) {
    if (!task) status.setCode(kStatusNullReference, "kvqrt5ru");
    if (status.isFatal()) return;
    if (primitiveID == kAllOnes) primitiveID = task->createRuntimePrimitiveID(status);
    tFilterLineSettings settings;
    settings.setRuntimePrimitiveID(primitiveID, status);
    const tNString supervisor(kFilterLineSupervisor);
    supervisor.checkAllocation(status);
    task->addPrimitiveSettings(settings, supervisor, {kKernelSide, 0}, status);
    hasPrimitive = !status.isFatal();
  }

  nKVVIQ200::iTaskFacade* task;
  u32 primitiveID = kAllOnes;
  bool hasPrimitive = false;
  u32 nextLine = 0;
  std::map<u32, tTriggerFilterLineSpecification> specifications;
};
}

iFilterLineManager* tFilterLineManagerFactory::createFilterLineManager(const tTriggerFilterLineManagerParameter& parameter, tStatus2& status) {
  return newObject<tFilterLineManager>(status, parameter.task);
}
void tFilterLineManagerFactory::destroyFilterLineManager(iFilterLineManager* manager, tStatus2&) { delete manager; }
}
KV_REGISTER_CLASS(nKVQRT5X100::tFilterLineSettings);
