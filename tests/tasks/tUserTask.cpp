/*
 * Drives one task through the host's calls as a user would, and turns what can be seen of it into
 * named texts that can be compared. Channels are added first, then values are set or reset, steps
 * run and samples transferred. After that tellState gathers settings, routes and samples, and
 * fills primitiveNames on the way; tellValues and tellRequests need those names to replace runtime
 * IDs, which differ from task to task. findDifferences finally sets two collections of facts side
 * by side.
 */
#include "tUserTask.h"
#include <charconv>
#include "kvduz/tRouteSpecifier.h"
#include "kvpuqdr/tDMATransferSettings.h"
#include "kvqyai/hostTest.h"
#include "kvqyai/watchdog.h"
#include "kvvux/typedStreams.h"

namespace nHostTest {
using namespace nKVQYAI100;
using nKVQYRL100::iScaler;

namespace {
// Per channel: with three channels the buffer has nine values.
constexpr u64 kSamplesToTransfer = 3;
constexpr i32 kScaledSamples = 1, kLineStates = 2;

const tWString kTaskName = u"task";  // else a number, which settings would tell

tTask* createTask(i32 channelType, tStatus2& status) {
  // Null from the start, so a creation call that fails before it stores a task leaves none.
  tTask* task = nullptr;
  if (channelType == tTaskKind::kWatchdog)
    MAPICreateWatchdogTask(task, kTaskName, u"Dev1", u"", status);
  else
    MAPICreateTask(task, kTaskName, u"", u"", nullptr, u"", status);
  return task;
}

// The order of the branches counts: a string is a range too, and has to be caught before the last
// branch, which takes a value apart element by element.
template <class T>
std::string toText(const T& value) {
  if constexpr (std::is_arithmetic_v<T>) {
    // Without a format, to_chars gives the shortest digits that read back as the same number, so
    // 0.1 stays 0.1 and different numbers never share a text. No 64-bit number needs more than 24
    // characters.
    char digits[32];
    return {digits, std::to_chars(digits, std::end(digits), value).ptr};
  } else if constexpr (std::is_same_v<T, tJZTimeAbsolute>) {
    return toText(value.seconds) + "+" + toText(value.fraction);
  } else if constexpr (std::is_base_of_v<tWString, T> || std::is_same_v<T, tNString>) {
    // Each character is cut to a single byte, so only plain ASCII comes through unchanged.
    const std::string text(value.begin(), value.end());
    // A GUID as text has 36 characters with a dash at index 8. The size is tested first, so that
    // index 36 exists.
    constexpr std::size_t kGUIDLength = 36;
    const bool isSyncDomain = text.size() > kGUIDLength && text[8] == '-' && text[kGUIDLength] == '_';  // each has a new name
    return isSyncDomain ? "<domain>" : '"' + text + '"';
  } else {
    // Two numbers become {1000 10}. A list with a single empty name becomes {}, the same as an
    // empty list.
    std::string text;
    for (const auto& element : value)
      if (toText(element) != "\"\"") text += (text.empty() ? "" : " ") + toText(element);  // an empty name is as good as none
    return "{" + text + "}";
  }
}

struct tTextWriter : nKVVUX100::tValueWriter {  // each value with a blank behind it
  void writeValue(const nKVVUX100::tTypedValue& value, i32&) override {
    const u32* word = std::get_if<u32>(&value);  // by far the most
    (text += word ? toText(*word) : std::visit([](const auto& typed) { return toText(typed); }, value)) += ' ';
  }
  std::string text;
};
std::string toStreamText(const auto& object) {
  tTextWriter writer;
  i32 status = 0;
  object.writeExternal(writer, status);
  return writer.text;
}

std::string describeSettings(const nKVWAJ100::iPrimitiveSettings& settings) {
  using namespace nKVPUQDR100;
  // Null for all other settings, which are written as they stand.
  const auto* stream = dynamic_cast<const tDMATransferSettings*>(&settings);
  if (!stream) return toStreamText(settings);
  // The host keeps each parameter that it was ever told, also when another has switched it off.
  constexpr i64 kWaitsWithTime = 3;
  // A copy, since the settings belong to the task. A parameter is dropped when the one that
  // governs it leaves it without effect: a wait time that was set in mode 3 vanishes as soon as
  // the mode is another. Two tasks with different histories but the same behavior then give the
  // same text.
  tDMATransferSettings inUse = *stream;
  if (inUse.get(kDMAWaitMode) != kWaitsWithTime) inUse.values.erase(kDMAWaitTime);
  if (inUse.get(kDMATimestampPrimitiveID) == kAllOnes) inUse.values.erase(kDMATimestampControlCode);
  if (inUse.get(kDMAOnboardRegeneration) != 0)
    for (const tDMAParameter parameter : {kDMATimingControllerID, kDMATimingControllerCode}) inUse.values.erase(parameter);
  return toStreamText(inUse);
}

void replaceAll(std::string& text, const std::string& old, const std::string& replacement) {
  // The search goes on behind the replacement, so a replacement that contains the old text is not
  // replaced again. The old text must not be empty, or the loop would never end.
  for (std::size_t place = 0; (place = text.find(old, place)) != text.npos;) text.replace(place, old.size(), replacement);
}

// Tries the types in turn and stops at the first that the attribute has; the comma in tryAs makes
// a match count as true whatever the text is. A null attribute or one of another type gives an
// empty text, and a fatal status gives the error code instead of the value.
template <class... T>
std::string readValue(iAttribute* attribute) {
  std::string text;
  tStatus2 status;
  const auto tryAs = [&]<class V>(tAttribute<V>* typed) { return typed && (text = toText(typed->getValue(status)), true); };
  (tryAs(dynamic_cast<tAttribute<T>*>(attribute)) || ...);
  return status.isFatal() ? "error " + toText(status.getCode()) : text;
}
}

tUserTask::tUserTask(tTaskRig& rig, tStatus2& status) : rig(rig), task(createTask(rig.kind.channelType, status)) {}

tUserTask::~tUserTask() {
  // A destructor has nobody to report to, so the status ends here. The task is closed before the
  // diaries are emptied, so that whatever closing adds to them goes as well.
  tStatus2 untold;
  destroy(untold);
  takeTaskCalls();  // the host's diaries would grow for as long as a test runs
  takeCompiledRoutes();
}

void tUserTask::addChannel(tStatus2& status) {
  // Once all channels of the kind are there, a further call does nothing and reports no error.
  if (channelCount == rig.kind.channels.size()) return;
  const tTaskKind::tChannel& channel = rig.kind.channels[channelCount];
  // For digital types a name with several lines, such as Dev1Bank1/port0/line0:3, makes one
  // channel and not four.
  const i32 type = rig.kind.channelType, isOneForAllLines = type == kDigitalInput || type == kDigitalOutput;
  tVector<tCIWString> names;
  if (!status.isFatal() && type != tTaskKind::kWatchdog)
    MAPICreateChannel(get(), u"", channel.name, channel.usage, type, isOneForAllLines, u"", names, status);
  // Counts a watchdog's entries too, although no channel is created for them here, so that find
  // and setUp can go through them like channels.
  if (!status.isFatal()) ++channelCount;
}

tVector<tCIWString> tUserTask::nameChannels(std::size_t channel) const {
  tVector<tCIWString> names;
  // Only channels added so far are named; an index beyond them gives an empty list.
  for (std::size_t i = 0; i < channelCount; ++i)
    if (i == channel || channel == kAllChannels) names.push_back(rig.kind.channels[i].name);
  return names;
}

tVector<iAttribute*> tUserTask::find(tScope scope, u32 id, std::size_t channel) const {
  // A failed lookup is no error for the caller: the status is dropped.
  tStatus2 lacking;
  tVector<iAttribute*> attributes;
  // For all channels, the channel scope gets every name, while timing and device get an empty
  // list, which names no channel in particular.
  const tVector<tCIWString> names = channel == kAllChannels && scope != kOnChannel ? tVector<tCIWString>() : nameChannels(channel);
  if (scope == kOnChannel) getChannelAttributeList(get(), id, names, attributes, lacking);
  if (scope == kOnTiming) getTimingAttributePtrList(get(), names, id, attributes, lacking);
  if (scope == kOnDevice) getDeviceAttributeList(get(), id, names, attributes, lacking);
  return attributes;
}

void tUserTask::set(const tChoice& choice, std::size_t value, std::size_t channel, tStatus2& status) {
  tVector<tCIWString> names;
  // The index counts the channels of the kind, added or not; at() throws if it is too high.
  if (channel != kAllChannels) names.push_back(rig.kind.channels.at(channel).name);
  // Reports a list that could not get its memory, before an incomplete one reaches the host.
  names.checkAllocation(status);
  if (status.isFatal()) return;
  // The type held by the chosen value decides which T the host is asked for, so a choice has to
  // list its values in the very type of the attribute.
  const auto setAs = [&]<class T>(const T& typed) {
    if (choice.scope == kOnChannel) setTaskChannelAttribute<T>(get(), names, choice.id, typed, status);
    if (choice.scope == kOnTiming) setTaskTimingAttribute<T>(get(), names, choice.id, typed, status);
    if (choice.scope == kOnDevice) setTaskDeviceAttribute<T>(get(), names, choice.id, typed, status);
  };
  std::visit(setAs, choice.values.at(value));
}

void tUserTask::reset(const tChoice& choice, std::size_t channel, tStatus2& status) {
  // Only the type of the first value is used, not the value, so the choice needs at least one.
  const auto resetAs = [&]<class T>(const T&) {
    for (iAttribute* attribute : find(choice.scope, choice.id, channel)) {
      auto* typed = nKVVIQ200::castToAttribute<T>(attribute, status);
      // Leaves before the pointer is used if the attribute is not of type T.
      if (status.isFatal()) return;
      typed->resetToDefaultAndCommit(status);
    }
  };
  std::visit(resetAs, choice.values.front());
  // The attributes were reset directly and not through the host's set calls, so the task is marked
  // here as not verified.
  setAttributeStateNotVerified(get(), status);
}

// Channels come first because channel values are set by name, one channel at a time; timing and
// device values are set once for all. Index 0 is the usual value: rates of 1000 and 30000 start
// the task at 1000.
void tUserTask::setUp(tStatus2& status) {
  while (channelCount < rig.kind.channels.size() && !status.isFatal()) addChannel(status);
  for (const tChoice& choice : rig.kind.usual)
    if (choice.scope != kOnChannel)
      set(choice, 0, kAllChannels, status);
    else
      for (std::size_t channel = 0; channel < channelCount; ++channel) set(choice, 0, channel, status);
}

void tUserTask::run(void (nKVTOQ100::iTask::*step)(tStatus2&), tStatus2& status) {
  if (!status.isFatal()) (get()->*step)(status);
}

template <class T>
void tUserTask::transferAs(iScaler::tScaledDataFormat format, i32 mode, tStatus2& status) {
  std::vector<T> values(kSamplesToTransfer * channelCount);
  u64 count = 0;
  // The null of a missing writer leads on to the reader. With neither, the count of 0 is all that
  // is recorded.
  if (tWriter* writer = task->getWriter(status)) {
    // Neighbors differ, so swapped channels show: integers run 85, 170, 255, 84, the fourth being
    // 340 modulo 256, and other values run 0, 0.1, 0.2.
    for (std::size_t i = 0; i < values.size(); ++i)
      values[i] = std::is_integral_v<T> ? static_cast<T>(0x55 * (i + 1) % 256) : static_cast<T>(0.1 * i);
    nKVQYRL100::tInterleavedOutputScalingStrategy<T> strategy(format, values.data());
    // Throws away the codes of earlier writes, so that the next call returns those of this
    // transfer alone.
    rig.hardware.takeWrittenCodes();
    writer->write(mode, kSamplesToTransfer, strategy, &count, nullptr, status);
    for (const u16 code : rig.hardware.takeWrittenCodes()) samples.push_back(code);
    // Digital output shows on the lines themselves, so their state in the first device is recorded
    // as well.
    if (std::is_integral_v<T>)
      for (const auto& [port, lines] : rig.hardware.getChassis(rig.devices[0].device).lines) samples.push_back(lines);
  } else if (tReader* reader = task->getReader(status)) {
    nKVQYRL100::tInterleavedInputScalingStrategy<T> strategy(format, values.data());
    reader->read(kScaledSamples, kSamplesToTransfer, strategy, &count, nullptr, status);
    samples.assign(values.begin(), values.end());
  }
  // The count goes last, so a short transfer differs from a full one even where the missing
  // samples would be zero.
  samples.push_back(static_cast<f64>(count));
}

void tUserTask::transfer(tStatus2& status) {
  // Cleared before the status is looked at, so after an error no samples of an earlier transfer
  // are left to be told.
  samples.clear();
  if (status.isFatal()) return;
  if (rig.kind.channelType == kDigitalInput || rig.kind.channelType == kDigitalOutput)
    transferAs<u32>(iScaler::kLineStatesU32, kLineStates, status);
  else
    transferAs<f64>(iScaler::kScaledF64, kScaledSamples, status);
}

// Works in two passes, since the settings of one primitive may hold the ID of another that comes
// later: the first names every primitive, the second replaces the IDs. Needs a task that exists.
tFacts tUserTask::tellState() {
  struct tPrimitive {
    std::string name, settings;
  };
  std::vector<tPrimitive> primitives;
  std::vector<std::pair<std::string, std::string>> devices;
  // A GUID is sought in the form in which the settings write it, with the blank at its end, and
  // becomes a word such as @Dev1Bank1.
  for (const auto& [name, guid] : rig.guids) devices.emplace_back(toStreamText(guid), "@" + name + " ");
  for (const auto& one : getTaskObject(*get()).getTaskSettings()) {
    std::string text = describeSettings(*one->settings);
    for (const auto& [words, name] : devices) replaceAll(text, words, name);
    const std::string_view supervisor = one->supervisorClassName.view();
    const std::size_t device = text.find('@');
    // Keeps what follows the last colon of the class name. Without a colon, rfind gives npos, and
    // npos + 1 wraps to 0, which keeps it whole.
    std::string& name = primitiveNames[one->runtimePrimitiveID] = supervisor.substr(supervisor.rfind(':') + 1);
    // Adds the first device or bank in the settings, which tells apart primitives of the same
    // supervisor on different hardware.
    if (device != text.npos) name += text.substr(device, text.find(' ', device) - device);
    primitives.push_back({name, text});
  }
  std::map<std::string, std::vector<std::string>> lists;
  // Primitives of the same name share one list, and so one fact.
  for (const tPrimitive& one : primitives) lists["settings " + one.name].push_back(nameIDs(one.settings));
  for (const nKVDUZ220::tRoute& route : getConnections()) {
    // The exclamation mark stands for a route with signal modifiers.
    std::string text = toText(route.source) + (route.signalModifiers ? " !> " : " > ") + toText(route.destinations);
    for (const std::string_view engine : {"/Timestamp", "/TimeTrigger"})  // the device numbers them as it is asked
      if (const std::size_t place = text.find(engine); place != text.npos && std::isdigit(text[place + engine.size()]))
        text[place + engine.size()] = 'N';
    lists["connections"].push_back(text + route.passthroughTerminalGroupName.c_str());
  }

  tFacts facts{{"samples", toText(samples)}};
  for (auto& [name, texts] : lists) {
    // Sorted, so that the order in which the host lists primitives and routes makes no difference.
    std::ranges::sort(texts);
    for (const std::string& text : texts) facts[name] += text + "; ";
  }
  return facts;
}

std::string tUserTask::nameIDs(std::string text) const {
  constexpr char kDigits[] = "0123456789";
  // Runtime IDs start at 0x6B000000, which is 1795162112 and has ten digits, so shorter numbers
  // are passed over without being parsed.
  constexpr std::size_t kLeastDigits = 9;
  for (std::size_t start = 0, end = 0; (start = text.find_first_of(kDigits, end)) != text.npos;) {
    // At the end of the text the search gives npos, which min turns into the size.
    end = std::min(text.find_first_not_of(kDigits, start), text.size());
    if (end - start < kLeastDigits) continue;
    const u64 number = std::strtoull(&text[start], nullptr, 10);
    // Other long numbers stay as they are; one in the range of the IDs but without a name is
    // marked as such.
    if (!primitiveNames.contains(number) && !tTaskRig::isID(number)) continue;
    const std::string name = primitiveNames.contains(number) ? primitiveNames.at(number) : "<ID without settings>";
    text.replace(start, end - start, name);
    // Goes on behind the name, so that digits in it, as in Dev1, are not taken for a number.
    end = start + name.size();
  }
  return text;
}

void tUserTask::tellValues(tFacts& facts) const {
  // Appends the values of all attributes under one name, so the facts passed in should not hold
  // these values yet.
  const auto tell = [&](const std::string& name, const tVector<iAttribute*>& attributes) {
    for (iAttribute* attribute : attributes)
      facts[name] += nameIDs(readValue<u32, i32, f64, tCIWString, u64, tJZTimeAbsolute, tVector<tCIWString>, tVector<f64>>(attribute)) + " ";
  };
  for (const tScope scope : {kOnChannel, kOnTiming, kOnDevice})
    for (const u32 id : rig.attributeIDs[scope]) tell("value " + toText(id), find(scope, id, kAllChannels));  // one that the task lacks has no fact
}

void tUserTask::tellRequests(const tRecorder& recorder, tFacts& facts) const {
  constexpr u32 kQuestions[] = {440, 450, 1000, 1100};  // for the engines and the sync pulse in use: they change nothing
  // Only requests without a device count here. Their codes are kept in the order of the calls, and
  // primitives of the same name share a fact.
  for (const tRecordedRequest& request : recorder.getRequests())
    if (request.device.isNull() && std::ranges::count(kQuestions, request.code) == 0)
      facts["requests " + nameIDs(toText(request.runtimePrimitiveID))] += toText(request.code) + " ";
}

std::string describe(const tUserValue& value) {
  return std::visit([](const auto& typed) { return toText(typed); }, value);
}

tFacts findDifferences(const tFacts& facts, const tFacts& expected) {
  // The union of both sets of names, so a fact that only one side has is found too and is compared
  // with the word "nothing".
  tFacts names = facts, differences;
  names.insert(expected.begin(), expected.end());
  for (const auto& [name, unused] : names) {
    const auto find = [&name](const tFacts& all) { return all.contains(name) ? all.at(name) : "nothing"; };
    const std::string is = find(facts), wanted = find(expected);
    if (is == wanted) continue;
    constexpr std::size_t kBefore = 40, kShown = 150;  // characters around the place where they part
    // Stops at the end of the shorter text at the latest, so this is a valid start for substr in
    // both.
    const auto same = static_cast<std::size_t>(std::ranges::mismatch(is, wanted).in1 - is.begin());
    // Cannot fall below zero: a difference at 100 shows the text from 60 on, one at 10 shows it
    // from 0.
    const std::size_t start = same - std::min(same, kBefore);
    differences[name] = "at word " + toText(std::ranges::count(is.substr(0, same), ' ')) + ": " + is.substr(start, kShown) + " IN PLACE OF " +
                        wanted.substr(start, kShown);
  }
  return differences;
}

std::string describe(const tFacts& facts) {
  std::string text;
  for (const auto& [name, fact] : facts) text += name + ": " + fact + "\n";
  return text;
}
}
