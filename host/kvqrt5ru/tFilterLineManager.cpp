#include "kvqrt5x/iFilterLineManager.h"
#include <map>

namespace nKVQRT5X100 {
namespace {
class tFilterLineManager : public iFilterLineManager {  // numbers the lines and keeps what is said of them
 public:
  void setTriggerSpecification(const tTriggerFilterLineSpecification& specification, tStatus2& status) override {
    tryAllocating(status, [&] { specifications[specification.filterLine] = specification; });
  }
  void withdrawTrigger(u32 filterLine, tStatus2& status) override {
    if (!status.isFatal()) specifications.erase(filterLine);
  }
  u32 getTimingCode(u32, tStatus2&) override { return 0; }
  u32 reserveLine(tStatus2& status) override { return status.isFatal() ? kAllOnes : nextLine++; }
  void compile(tStatus2&) override {}
  void addCommitControlOperations(nKVVIQ200::tControlOperationAdder&, tStatus2&) override {}
  void addUncommitControlOperations(nKVVIQ200::tControlOperationAdder&, tStatus2&) override {}
  const tTriggerFilterLineSpecification* getTriggerSpecification(u32 filterLine) const override {
    const auto found = specifications.find(filterLine);
    return found == specifications.end() ? nullptr : &found->second;
  }

 private:
  u32 nextLine = 0;
  std::map<u32, tTriggerFilterLineSpecification> specifications;
};
}

iFilterLineManager* tFilterLineManagerFactory::createFilterLineManager(const tTriggerFilterLineManagerParameter&, tStatus2& status) {
  return newObject<tFilterLineManager>(status);
}
void tFilterLineManagerFactory::destroyFilterLineManager(iFilterLineManager* manager, tStatus2&) { delete manager; }
}
