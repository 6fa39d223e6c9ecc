// A tour of one device: what the library does with it from bring-up to shutdown, and what reaches the device meanwhile.
#include "kernel/simulatedProducts.h"
#include "kernel/tSimulatedHardware.h"
#include "kvgufu/package.h"
#include "kvgufu/windows.h"
#include "kvhuv/deviceAttributes.h"
#include "kvhuv/moduleClients.h"
#include "kvrvta/enumerations.h"
#include "kvrvta/tAttributeID.h"
#include "kvvux/hostTest.h"
#include "kvwez/iCalibrationManager.h"
#include "kvyif/iEthernetBRXStateController.h"
#include "version.h"

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <ctime>
#include <map>
#include <span>
#include <string>

extern "C" i32 DllMain(tModule module, u32 reason, void* reserved);  // the library's entry

namespace {
using namespace nHostTest;
using namespace nKVRVTA100;
using nKVJOK100::tValue, nKVJOXT100::tStatus2, nKVVUX100::tGUID, nKVVUX100::objectCast;

// What the user asks for
constexpr char kHelp[] =
    "./run --tour [--product=NAME] [--simulated]\n./run --tour --classes\n\n"
    "Shows what the library does with one device, from bring-up to shutdown, and what reaches the device.\n"
    "You need no device: a stand-in answers.\n\n"
    "  --product=NAME  OV-P4410 (unless told otherwise), OV-P4420 or OV-P4450\n"
    "  --simulated     the device says that it is a simulated one, and is treated so\n"
    "  --classes       no tour: the names by which a host creates the library's classes\n"
    "  --help          this text\n";

struct tOptions {
  const tSimulatedProduct* product = kSimulatedProducts;
  bool isSimulated = false, wantsClasses = false, wantsHelp = false;
  const char* wrong = nullptr;  // the first argument that means nothing
};
tOptions readOptions(std::span<char*> arguments) {
  tOptions options;
  for (const char* argument : arguments) {
    const std::string text = argument;
    // The name must match a whole entry of the table. An unknown one, such as --product=other,
    // fits no branch below and ends up in `wrong`; of several good ones the last counts.
    const auto* product = std::ranges::find_if(kSimulatedProducts, [&](const auto& one) { return text == std::string("--product=") + one.name; });
    if (product != std::end(kSimulatedProducts))
      options.product = product;
    else if (text == "--simulated")
      options.isSimulated = true;
    else if (text == "--classes")
      options.wantsClasses = true;
    else if (text == "--help")
      options.wantsHelp = true;
    else if (!options.wrong)
      options.wrong = argument;
  }
  return options;
}

std::map<std::string, std::vector<std::string>> listClasses() {  // by kind, the last word of the name: "Settings" of "tAI_ADCSettings"
  std::map<std::string, std::vector<std::string>> kinds;
  for (const tNString& name : getClassNames()) {
    // An empty name fails these tests too, so `size() - 1` below can't wrap around.
    if (!name.starts_with("nKVOV") && !name.starts_with("nOrvel_") && !name.starts_with("nOvq_")) continue;  // the host's own
    // Walks back to the capital that begins the last word. A run of capitals counts as one word,
    // but its last capital belongs to the lower-case letters after it: "ADCSettings" gives
    // "Settings", while a name ending in "ChannelLED" gives "LED".
    std::size_t start = name.size() - 1;
    while (start > 0 && (!std::isupper(name[start]) || (std::isupper(name[start - 1]) && !std::islower(name[start + 1])))) --start;
    kinds[name.c_str() + start].push_back(name.c_str());
  }
  return kinds;
}
void printClasses() {
  for (const auto& [kind, names] : listClasses()) {
    std::printf("\n%s\n", kind.c_str());
    for (const std::string& name : names) std::printf("   %s\n", name.c_str());
  }
}

// What reaches the device, in words
enum tAnswer { kNothing, kYesNo, kNoYes, kHex, kByteCount };
// A row of the table that puts requests in words. `supervisor` is the class name without
// namespaces, `code` the request to it, and `answer` tells how `toText` reads the reply; with
// `kNothing` only a failure shows.
struct tWords {
  std::string supervisor;  // "": a request to the device or bank itself
  u32 code;
  std::string text;
  tAnswer answer = kNothing;
};
const tWords kWords[] = {{"", 3, "Connect"},
                         {"", 8, "Wake up"},
                         {"", 11, "Which product is it?", kHex},
                         {"", 16, "Go to sleep"},
                         {"", 19, "Is it simulated?", kYesNo},
                         {"", 32, "Are its slots searched for banks?", kNoYes},
                         {"", 58, "Is it connected?", kYesNo},
                         {"", 59, "Does it need a reset?", kYesNo},
                         {"tBRXCartridgeDetectionThreadBrokerDispatcher", 2, "Stop watching its slots"},
                         {"tBRXCartridgeDetectionThreadBrokerDispatcher", 4, "Search its slots for banks"},
                         {"tBRXCartridgeDetectionThreadBrokerDispatcher", 5, "Watch its slots"},
                         {"tBRXCartridgeProcessorSupervisor", 1, "Run a program on the bank's processor"},
                         {"tBRXCartridgeProcessorSupervisor", 4, "End that program"},
                         {"tBRXCartridgeEEPROMSupervisor", 266, "Read a byte of the EEPROM", kHex},
                         {"tBRXCartridgeEEPROMSupervisor", 267, "Read the whole EEPROM", kByteCount},
                         {"tOrvelChannelLEDControllerSupervisor", 1500, "Which LEDs are on?", kHex},
                         {"tOrvelChannelLEDControllerSupervisor", 1501, "Switch the LEDs"},
                         {"tOrvelChannelLEDControllerSupervisor", 1502, "Switch all LEDs off"}};

std::string toText(const tRecordedRequest& request, tAnswer answer) {
  if (request.result < 0) return nKVJOXT100::getStatusText(request.result);
  if (answer == kByteCount) return std::to_string(request.reply.size()) + " bytes";
  u32 value = 0;
  // The first byte is the lowest: 41 79 in hex becomes 0x7941. Bytes after the fourth are left
  // out, and an empty reply counts as 0.
  for (std::size_t i = 0; i < request.reply.size() && i < sizeof value; ++i) value |= u32{request.reply[i]} << 8 * i;
  char text[16] = "";
  if (answer == kHex) std::snprintf(text, sizeof text, "0x%X", value);
  // `kNoYes` turns the meaning round: a 0 gives "yes", because false == false.
  if (answer == kYesNo || answer == kNoYes) return (value != 0) == (answer == kYesNo) ? "yes" : "no";
  return text;
}

void printLine(const std::string& name, const std::string& value) {
  std::printf(value.empty() ? "   %s\n" : "   %-40s %s\n", name.c_str(), value.c_str());
}

// Its scope is the step: `recorder` begins with the object and is still alive in the destructor's
// body, so requests made in between get listed. The work must therefore be done while the object
// lives, and two steps must not overlap.
class tStep {  // of the tour; its end tells what has reached the device meanwhile
 public:
  tStep(const char* title, const char* text) {
    static int number = 0;
    std::printf("\n%d. %s\n%s\n", ++number, title, text);
  }
  ~tStep() {
    std::vector<std::pair<std::string, std::string>> lines;  // each once
    for (const tRecordedRequest& request : recorder.getRequests()) {
      const std::string supervisor = request.supervisorClassName.c_str();
      for (const tWords& words : kWords) {
        const std::pair line(words.text, toText(request, words.answer));
        // Without a colon `rfind` gives npos, and npos + 1 is 0, so the whole name is compared. An
        // empty name thus matches the rows for the device or bank itself.
        const bool fits = words.code == request.code && words.supervisor == supervisor.substr(supervisor.rfind(':') + 1);
        // Several banks can get the same request: the same text with the same answer is listed
        // once, but a different answer gets its own line.
        if (fits && std::ranges::find(lines, line) == lines.end()) lines.push_back(line);
      }
    }
    if (lines.empty()) return;
    // Counts all requests, also repeated ones and those without a row in `kWords`, so it can
    // exceed the lines shown. If none has a row, the step says nothing.
    const std::size_t count = recorder.getRequests().size();
    std::printf("Requests to the device: %zu%s\n", count, count > lines.size() ? ", among them" : "");
    for (const auto& [text, answer] : lines) printLine(text, answer);
  }

 private:
  const tRecorder recorder;
};

// What a device answers
std::string toText(u32 value) { return std::to_string(value); }
std::string toText(f64 value) {
  char text[32];
  std::snprintf(text, sizeof text, "%g", value);
  return text;
}
std::string toText(const tVector<f64>& ranges) {
  std::string text;
  // Low and high ends alternate: -10, 10, -5, 5 become "-10 to 10, -5 to 5". Writing `i + 1 <
  // size()` keeps an empty list from wrapping below zero, and drops an end without a partner.
  for (std::size_t i = 0; i + 1 < ranges.size(); i += 2) text += (i ? ", " : "") + toText(ranges[i]) + " to " + toText(ranges[i + 1]);
  return text;
}
std::string toText(const tVector<i32>& values) {
  constexpr std::pair<i32, const char*> kNames[] = {{kDifferential, "differential"}, {kAC, "AC"}, {kDC, "DC"}};
  std::string text;
  for (const i32 value : values) {
    const auto* name = std::ranges::find(kNames, value, &std::pair<i32, const char*>::first);
    text += (text.empty() ? "" : ", ") + (name == std::end(kNames) ? std::to_string(value) : name->second);
  }
  return text;
}
// `T` decides which `toText` is used. An overload for a plain type such as f64 must stand above
// this template, because argument-dependent lookup finds nothing for it later.
template <class T>
std::string ask(nKVHUV100::iDeviceAttributes& device, u32 attributeID, tStatus2& status) {
  tValue<T> value;
  device.getAttribute(attributeID, u"ai0", value, status);  // some answers depend on the channel
  return toText(value.get());
}
// Lets attributes of different types share one table: the key's type picks the instance of
// `::ask`, and what is kept is an ordinary function pointer. The `::` is needed since the member
// `ask` hides the function.
struct tQuestion {
  template <class K>
  tQuestion(tAttributeKey<K> key, const char* text, const char* unit = "")
      : attributeID(key.id), text(text), unit(unit), ask(&::ask<typename tAttributeKey<K>::tValue>) {}
  u32 attributeID;
  const char *text, *unit;
  std::string (*ask)(nKVHUV100::iDeviceAttributes& device, u32 attributeID, tStatus2& status);
};
const tQuestion kDeviceQuestions[] = {{kDeviceTimeTriggerCount, "Time triggers"},
                                      {kDeviceTimestampCount, "Timestamps"},
                                      {kDeviceTypicalCounterRate, "Usual rate of counters on demand", " Hz"}};
const tQuestion kBankQuestions[] = {{kDeviceInputSingleChannelRate, "Highest sample rate, one channel", " Hz"},
                                    {kDeviceInputMultiChannelRate, "Highest sample rate, all channels", " Hz"},
                                    {kDeviceInputMinimumRate, "Lowest sample rate", " Hz"},
                                    {kDeviceVoltageRanges, "Voltages", " V"},
                                    {kDeviceBridgeRanges, "Bridges", " V/V"},
                                    {kDeviceInputTerminalConfigurations, "Wiring of ai0"},
                                    {kDeviceInputCouplings, "Coupling"}};

// Runs the steps on one simulated device. `main` calls them in order, with `bringUp` first and
// `shutDown` last; errors gather in the caller's `status`, apart from those that `ask` and
// `replaceBank` expect.
class tTour {
 public:
  tTour(const tOptions& options, tStatus2& status)
      : product(*options.product),
        isSimulated(options.isSimulated),
        status(status),
        device(hardware.addDevice(u"Turbine", product.deviceNumber, isSimulated)) {}

  void bringUp() {
    {
      // The inner block ends this step, and prints its requests, before the banks' step begins.
      const tStep step("The device comes up", isSimulated
                                                  ? "The library asks what it is and connects."
                                                  : "The library asks what it is, takes it for this computer, connects, and looks for its banks.");
      openDriver(device.device, status);
    }
    const tStep step("Its banks come up", isSimulated ? "Simulated ones have no calibration to copy. The LEDs at their channels go off."
                                                      : "Each gives this computer a copy of its calibration. The LEDs at its channels go off.");
    for (const tGUID& bank : device.banks) openDriver(bank, status);
  }

  void askQuestions() {
    const tStep step("The host asks what it can do", "The library knows each product: the device itself isn't asked.");
    ask("The device", device.device, kDeviceQuestions);
    ask("Its first bank", device.banks[0], kBankQuestions);
  }

  void readCalibration() {
    // Leaves before a `tStep` exists, so that neither a title nor a number is used up.
    if (isSimulated) return;
    const tStep step("The calibration is at hand",
                     "It came with the first bank's EEPROM. Samples are scaled with these constants, shown here as stored.");
    constexpr std::size_t kExternalCalibration = 88;
    const auto& table = nKVZODCF100::tObjectTable::getInstance();
    const auto& image = std::get<tVector<u8>>(*table.findValue(device.banks[0], nKVZODCF100::kPropertyEEPROMImage));
    // Joins `size` bytes without a sign: 12 34 in hex gives 0x1234, or 4660. Addresses count from
    // the start of the external calibration, so address 15 is byte 88 + 15 = 103 of the image.
    const auto read = [&](std::size_t address, u32 size) {  // most significant byte first
      i64 value = 0;
      for (u32 i = 0; i < size; ++i) value = value << 8 | image[kExternalCalibration + address + i];
      return value;
    };
    auto* broker = query<nKVWEZ100::iCalibrationManagerBroker>(device.banks[0]);
    auto* manager = broker ? broker->createCalibrationManager(status) : nullptr;
    if (!manager) return;
    constexpr u32 kLastExternal = 1;
    const std::time_t time = manager->getCalibrationDateAndTime(kLastExternal, status).seconds - kSecondsFrom1904To1970;
    char date[32] = "";
    std::strftime(date, sizeof date, "%Y-%m-%d %H:%M UTC", std::gmtime(&time));
    printLine("Date", date);
    printLine("Temperature", std::to_string(static_cast<i32>(manager->getCalibrationTemperature(kLastExternal, status))) + " degrees Celsius");
    broker->destroyCalibrationManager(status);
    // From address 15 each input has its offset and then its gain, `size` bytes apiece. With 4
    // bytes, ai1 has its offset at 15 + 2 * 4 = 23 and its gain at 15 + 3 * 4 = 27.
    const u32 size = product.constantSize;
    for (u32 i = 0; i < product.inputCount; ++i)
      printLine("ai" + std::to_string(i),
                "offset " + std::to_string(read(15 + 2 * i * size, size)) + ", gain " + std::to_string(read(15 + (2 * i + 1) * size, size)));
  }

  void switchLEDs() {
    const tStep step("Two LEDs go on", "They show where ai0 and ai2 of the first bank are.");
    auto* leds = query<nKVHUV100::iLEDController>(device.banks[0]);
    // State 8 is what the code below shows as "on" and `findBank` counts. The states are then read
    // back, so the lines tell what the controller reports rather than what was asked for.
    if (leds) leds->setLEDState({{1, 0, 8}, {1, 2, 8}}, status);
    tVector<nKVHUV100::tLEDState> states;
    if (leds) leds->getLEDState(states, status);
    for (const auto& state : states) printLine("ai" + std::to_string(state.channelIndex), state.state == 8 ? "on" : "off");
  }

  void replaceBank() {
    if (isSimulated) return;
    const tStep step("Somebody pulls the first bank out and puts it back", "Each time the library looks for the banks again, then for the LEDs.");
    // A reference into the simulated chassis, so writing to it changes what the library finds
    // there. 0 stands for an empty slot, and `bank` keeps the number that has to go back.
    u32& slot = getNetworkChassis(device.device).slots[0];
    const u32 bank = std::exchange(slot, 0);
    // The failure with the empty slot is expected. In a status of its own it doesn't stop the
    // later steps or fail the tour; the second search uses `status`, where a failure counts.
    tStatus2 missing;
    printLine("Out", findBank(missing));
    slot = bank;
    printLine("Back", findBank(status));
  }

  void shutDown() {
    const tStep step("All goes down", isSimulated ? "The banks first."
                                                  : "The banks first. Each tells once more which product it is, so that a wrong one gets noticed.");
    hardware.close(status);
  }

 private:
  template <class T>
  T* query(const tGUID& object) {  // an interface of an open device or bank
    // Each step here can fail: a null client ends it at once, and callers must check the result
    // for null.
    auto* client = objectCast<nKVWAJ120::iDriverClient>(openDriver(object, status), status);
    return client ? objectCast<T>(client->queryInterface(nKVVUX100::classOf<T>(), status), status) : nullptr;
  }
  void ask(const char* name, const tGUID& object, std::span<const tQuestion> questions) {
    auto* attributes = query<nKVHUV100::iDeviceAttributes>(object);
    if (!attributes) return;
    std::printf("%s\n", name);
    for (const tQuestion& question : questions) {
      tStatus2 own;  // products don't answer for what they lack
      const std::string answer = question.ask(*attributes, question.attributeID, own);
      // Only a status of exactly 0 prints a line, so a warning hides the answer as an error does.
      if (own == 0) printLine(question.text, answer + question.unit);
    }
  }
  std::string findBank(tStatus2& found) {
    // Reconnecting makes the library search the slots. It reports to `status`, as `query` does;
    // only the LED request reports to `found`, and so tells whether the bank answers.
    if (auto* chassis = query<nKVYIF100::iEthernetBRXStateController>(device.device)) chassis->reconnect(status);
    tVector<nKVHUV100::tLEDState> states;
    if (auto* leds = query<nKVHUV100::iLEDController>(device.banks[0])) leds->getLEDState(states, found);
    const auto count = std::ranges::count(states, 8u, &nKVHUV100::tLEDState::state);
    return found.isFatal() ? nKVJOXT100::getStatusText(found) : "Found, with " + std::to_string(count) + " LEDs on";
  }

  const tSimulatedProduct& product;
  const bool isSimulated;
  tStatus2& status;
  // Must stay above `device`, whose initializer calls `addDevice` on it: members are built in the
  // order of declaration.
  tSimulatedHardware hardware;
  const tConfiguredDevice device;
};
}

int main(int count, char** arguments) {
  const tOptions options = readOptions({arguments + 1, arguments + count});
  // A wrong argument wins over --help and gives 2; both are settled before the library is loaded.
  if (options.wrong) {
    std::fprintf(stderr, "The tour doesn't know \"%s\"; ./run --tour --help tells what it knows.\n", options.wrong);
    return 2;
  }
  if (options.wantsHelp) {
    std::fputs(kHelp, stdout);
    return 0;
  }
  const tLoadedLibrary library(DllMain, "kvovru.dll");
  i32 versionStatus = 0;
  const tNString version = tJZVersion(nKVOVR100::getCurrentVersion(versionStatus)).toString();
  if (!library.isLoaded()) {
    std::fprintf(stderr, "The host can't load kvovru %s.\n", version.c_str());
    return 1;
  }
  std::printf("The host has loaded kvovru %s.\n", version.c_str());
  if (options.wantsClasses) {
    printClasses();
    return 0;
  }
  std::printf("Your network has %s %s, \"Turbine\". It measures %s.\n", options.isSimulated ? "a simulated" : "an", options.product->name,
              options.product->use);
  tStatus2 status;
  {
    // The block destroys the tour, with its simulated hardware, before the count below is taken;
    // `library` was made earlier and outlives it.
    tTour tour(options, status);
    tour.bringUp();
    tour.askQuestions();
    tour.readCalibration();
    tour.switchLEDs();
    tour.replaceBank();
    tour.shutDown();
  }
  const u32 leftCount = getRuntimeCount() + getRuntimePrimitiveIDCount();
  if (status.isFatal())
    std::fprintf(stderr, "\nThe tour failed with status %d: %s.\n", status.getCode(), nKVJOXT100::getStatusText(status));
  else if (leftCount > 0)
    std::fprintf(stderr, "\n%u things are still open.\n", leftCount);
  else
    std::printf("\nNothing is left open.\n");
  return status.isFatal() || leftCount > 0;
}
