#include <atomic>
#include <mutex>
#include "kernelSide.h"
#include "kvgufu/text.h"

namespace nHostTest {
namespace {
struct tRecorderList {
  std::mutex lock;
  std::vector<tRecorder*> recorders;
};
tRecorderList& getRecorderList() {
  static tRecorderList& list = *new tRecorderList;  // used until the process ends
  return list;
}
std::atomic<iKernelDriver*> kernelDriver = nullptr;
}

void setKernelDriver(iKernelDriver* driver) { kernelDriver = driver; }

iKernelDriver* getKernelDriver(nKVJOXT100::tStatus2& status) {
  iKernelDriver* driver = kernelDriver;
  constexpr i32 kNotPresent = -200324;
  if (!driver) status.setCode(kNotPresent, "kvtolvu");
  return driver;
}

tRecorder::tRecorder() {
  tRecorderList& list = getRecorderList();
  const std::lock_guard guard(list.lock);
  list.recorders.push_back(this);
}

tRecorder::~tRecorder() {
  tRecorderList& list = getRecorderList();
  const std::lock_guard guard(list.lock);
  std::erase(list.recorders, this);
}

void tRecorder::clear() {
  const std::lock_guard guard(getRecorderList().lock);
  settings.clear();
  requests.clear();
}

tNString tRecorder::listRequests() const {
  const std::lock_guard guard(getRecorderList().lock);
  tNString text;
  for (const tRecordedRequest& request : requests) {
    const std::string_view target = request.supervisorClassName.empty() ? "device" : request.supervisorClassName.view();
    if (!text.empty()) text += ", ";
    text += target.substr(target.rfind(':') + 1);
    text += formatText(" %u", request.code);
  }
  return text;
}

void recordSettings(const tRecordedSettings& settings) {
  tRecorderList& list = getRecorderList();
  const std::lock_guard guard(list.lock);
  for (tRecorder* recorder : list.recorders) recorder->settings.push_back(settings);
}

void recordRequest(const tRecordedRequest& request) {
  tRecorderList& list = getRecorderList();
  const std::lock_guard guard(list.lock);
  for (tRecorder* recorder : list.recorders) recorder->requests.push_back(request);
}
}
