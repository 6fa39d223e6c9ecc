#include "tTestWorld.h"
#include "kvduz/tRouteSpecifier.h"
#include "kvnuhsapi/hostTest.h"
#include "kvqyai/hostTest.h"
#include <cstdio>
#include <cstdlib>
#include <ranges>

namespace nHostTest {
using nKVJOXT100::tLocalStatus, nKVVIQ200::iDeviceExpert, nKVVUX100::tGUID;

namespace {
struct tLentKind {
  const char* name;
  std::size_t (*count)();
};
constexpr tLentKind kLentKinds[] = {{"runtimes", [] { return std::size_t{getRuntimeCount()}; }},
                                    {"runtime primitive IDs", [] { return std::size_t{getRuntimePrimitiveIDCount()}; }},
                                    {"tasks", [] { return std::size_t{getTaskCount()}; }},
                                    {"routes", [] { return getConnections().size(); }},
                                    {"sync domains and correlators", [] { return std::size_t{getSyncServiceObjectCount()}; }}};
}

tLentObjects::tLentObjects() {
  for (const tLentKind& kind : kLentKinds) atStart.push_back(kind.count());
}
tLentObjects::~tLentObjects() {
  bool isAllBack = true;
  for (std::size_t i = 0; i < atStart.size(); ++i) {
    const std::size_t count = kLentKinds[i].count();
    if (count <= atStart[i]) continue;
    std::fprintf(stderr, "Not given back: %zu %s\n", count - atStart[i], kLentKinds[i].name);
    isAllBack = false;
  }
  if (!isAllBack) std::abort();
}

tTestWorld::tTestWorld(u32 chassisProduct, std::initializer_list<u32> moduleProducts) {
  const tConfiguredDevice configured = hardware.addChassis(u"Dev1", chassisProduct, moduleProducts);
  chassis = configured.device;
  modules = configured.banks;
  for (const tGUID& module : modules) setStoredValue(module, nKVZODCF100::kPropertyEEPROMImage, hardware.getModule(module).eeprom);
}

void tTestWorld::setEEPROM(const tGUID& module, const tVector<u8>& image) {
  hardware.getModule(module).eeprom = image;
  setStoredValue(module, nKVZODCF100::kPropertyEEPROMImage, image);
}

tTestWorld::~tTestWorld() {
  for (const tOpenExpert& one : experts | std::views::reverse) {
    tLocalStatus own(status);
    nKVVUX100::deleteObject(one.expert, own);
  }
}

iDeviceExpert* tTestWorld::open(const tNString& className, const tGUID& device) {
  auto* expert = nKVVUX100::newInstanceAs<iDeviceExpert>(className, status);
  if (!expert) return nullptr;
  experts.push_back({device, expert});
  expert->initialize(&task, openStorageObject(device), status);
  const auto parent = std::ranges::find(experts | std::views::reverse, chassis, &tOpenExpert::device);
  if (device == chassis || parent == experts.rend()) return expert;
  expert->setParentExpert(parent->expert, status);
  parent->expert->addChildExpert(expert, status);
  return expert;
}
}
