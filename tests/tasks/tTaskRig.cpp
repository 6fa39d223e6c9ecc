/*
 * Builds the simulated hardware for one kind of task and works out which attribute IDs matter to
 * it. The constructor adds a chassis for each device of the kind, names it and its banks, and
 * gives the lines and inputs fixed data. Then it fills attributeIDs scope by scope from two
 * sources: the default tables, applied to a provider that only records what it is asked for, and
 * the choices of the kind itself.
 */
#include "tTaskRig.h"
#include <set>
#include "counterDefaults.h"
#include "kvwaj/distinctIDs.h"

namespace nHostTest {
namespace {
using tTable = std::span<const tDefault> tAttributeDefaults::*;
struct tTablesOfType {
  i32 channelType;
  // Indexed by tScope, so the tables of a row stand in the order channel, timing, device.
  tTable byScope[kOnDevice + 1];
};
using D = tAttributeDefaults;
constexpr tTablesOfType kTables[] = {{kAnalogInput, {&D::channelAI, &D::timingAI, &D::deviceAI}},
                                     {kAnalogOutput, {&D::channelAO, &D::timingAO, &D::deviceAO}},
                                     {kCounterInput, {&D::channelCI, &D::timingCI, &D::deviceCI}},
                                     {kDigitalInput, {&D::channelCDIO, &D::inputTimingCDIO, &D::deviceCDIO}},
                                     {kDigitalOutput, {&D::channelCDIO, &D::outputTimingCDIO, &D::deviceCDIO}}};

struct tIDCollector : iAttributeProvider {  // has no attribute, and remembers what it was asked for
  iAttribute* getAttributePtr(u32 id, const tCIWString&, tStatus2& status) override { return getAttributePtr(id, status); }
  iAttribute* getAttributePtr(u32 id, tStatus2&) override { return ids.insert(id), nullptr; }
  std::set<u32> ids;
};

std::vector<u32> listAttributeIDs(const tTaskKind& kind, tScope scope) {
  // A channel type without a row in kTables, such as the watchdog, gets its IDs from its choices
  // alone.
  tIDCollector collector;
  tStatus2 status;
  for (const tTablesOfType& tables : kTables)
    for (const tTaskKind::tDevice& device : kind.devices) {
      if (tables.channelType != kind.channelType) continue;
      applyDefaults(findDefaults(device.product)->*tables.byScope[scope], collector, status);
      for (const u32 module : device.modules) applyDefaults(findDefaults(module)->*tables.byScope[scope], collector, status);
    }
  // The usual values form one more topic, so their IDs are listed even if no other topic has them.
  std::vector<tTopic> topics = kind.topics;
  topics.push_back(kind.usual);
  for (const tTopic& topic : topics)
    for (const tChoice& choice : topic)
      if (choice.scope == scope) collector.ids.insert(choice.id);
  // The set has sorted the IDs and dropped repeats, so an ID in several tables or topics is listed
  // once.
  return {collector.ids.begin(), collector.ids.end()};
}
}

tTaskRig::tTaskRig(const tTaskKind& kind) : bank(kind.bank), kind(kind) {
  skipRuntimePrimitiveIDs(kFirstID);
  constexpr u32 kInputsOfABank = 8, kPorts = 10;
  f64 level = 0;
  for (const tTaskKind::tDevice& device : kind.devices) {
    // Taken before the device is added, so the first one is Dev1. Channel names in the kinds rely
    // on this numbering.
    const std::string name = "Dev" + std::to_string(devices.size() + 1);
    devices.push_back(hardware.addChassis(toWide(name.c_str()), device.product, device.modules));
    guids[name] = devices.back().device;
    // A pattern for each port: even the tenth multiple, 3054198970, fits 32 bits, so no two are
    // alike.
    for (u32 port = 0; port < kPorts; ++port) hardware.getChassis(devices.back().device).lines[port] = 0x12345679 * (port + 1);
    for (u32 slot = 0; const tGUID& guid : devices.back().banks) {
      guids[name + "Bank" + std::to_string(++slot)] = guid;
      tSimulatedModule& module = hardware.getModule(guid);
      setStoredValue(guid, nKVZODCF100::kPropertyEEPROMImage, module.eeprom);
      // The level goes up by 1e-4 with each input and is never set back, so the first signal
      // starts at 1e-4 and the first one of the second bank at 9e-4. Samples from a wrong input or
      // bank therefore show.
      for (u32 input = 0; input < kInputsOfABank; ++input)
        module.inputs[input].signal = [start = level += 1e-4](f64 seconds) { return start + 1e-3 * seconds; };
    }
  }
  for (const tScope scope : {kOnChannel, kOnTiming, kOnDevice}) attributeIDs[scope] = listAttributeIDs(kind, scope);
}
}
