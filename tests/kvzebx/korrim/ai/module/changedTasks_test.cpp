// A task that has been through other settings, refused ones among them, must come out like a new one.
#include <random>
#include <set>
#include <sstream>
#include "kvvux/typedStreams.h"
#include "tAcquisition.h"
#include "tBankTask.h"

using namespace nHostTest;
using testing::PrintToString;

namespace {
using enum tTestBank::tKind;

// The texts serve the history in a failure message; apply can be run on any number of tasks, which
// is how a new task gets the same settings.
struct tWish {  // one call of the user
  std::string subject, value;
  std::function<void(tAcquisition&)> apply;
};

class tWishMaker {  // makes the same ones in each run
 public:
  explicit tWishMaker(tTestBank::tKind kind) : kind(kind) {}

  tWish makeChannel() {
    const std::string input = isSlow() ? oneOf({"ai5", "ai0", "ai3", "_cjtemp1"}) : oneOf({"ai3", "ai0", "ai2"});
    // The whole of isSlow() || random() % 2 is the condition, so the slow kinds stay on the first
    // bank and draw no number for it.
    const std::string name = (isSlow() || random() % 2 ? "Dev1Bank1/" : "Dev1Bank2/") + input;
    const i32 usage = kind == kP4450 ? kVoltageWithExcitation : kVoltage;
    // The lambda holds copies, so the wish stays valid after this call and can be replayed later.
    return {name, "added", [=](tAcquisition& task) { task.add(toWide(name), usage); }};
  }

  // Of eight draws, two go to the sample rate and two, 6 and 7, to the default branch. That branch
  // sorts by kind: a multiplexed or reference clock bank gets its special settings half of the
  // time and the ADC timing mode otherwise. Among the kinds tested here, only kP4450 reaches the
  // last two lines.
  tWish makeAny() {
    switch (random() % 8) {
      case 0:
        return makeChannel();
      case 1:
      case 2:
        return ofTiming(kSampleRate, isSlow() ? oneOf({1.0, 5.0, 8.0, 100.0, 30000.0, 1e6}) : oneOf({10.0, 1000.0, 25600.0, 30000.0, 102400.0, 1e6}));
      case 3:
        return ofChannels(kInputMaximum, oneOf({0.01, 0.02, 0.05, 0.07, 0.15}));
      case 4:
        return random() % 2 ? ofTiming(kSampleMode, oneOf<i32>({kFinite, kContinuous})) : ofTiming(kSamplesPerChannel, oneOf({10, 2000}));
      case 5:
        if (isSlow()) return ofTiming(kSampleTimingType, oneOf<i32>({kOnDemand, kSampleClock}));
        return ofChannels(kInputDelayUnits, oneOf<i32>({kSamplePeriods, kSeconds}));
      default:
        if (kind == kMultiplexed && random() % 2) return ofChannels(kAutoZeroMode, oneOf<i32>({kNone, kOnce, kEverySample}));
        if (kind == kReferenceClock && random() % 2)
          return random() % 2 ? ofChannels(kFilterEnable, oneOf({0, 1})) : ofChannels(kFilterCutoff, oneOf({512, 2000}));
        if (isSlow() || kind == kReferenceClock) return ofChannels(kADCTimingMode, oneOf({16097, 14712, 14713, 10195}));
        if (kind == kP4410) return ofChannels(kInputRangeHigh, oneOf({5.0, 10.0}));
        if (random() % 2) return ofChannels(kExcitationValue, oneOf({3.0, 3.3, 5.0, 10.0, 2.0}));
        return ofChannels(kBridgeConfiguration, oneOf<i32>({kFullBridge, kHalfBridge, kQuarterBridge}));
    }
  }

 private:
  bool isSlow() const { return kind == kP4420 || kind == kMultiplexed; }
  template <class T>
  T oneOf(std::initializer_list<T> values) {
    // An initializer_list has no index operator, hence begin(). The list must not be empty, as the
    // remainder by 0 is undefined.
    return values.begin()[random() % values.size()];
  }
  template <class K>
  tWish ofTiming(tAttributeKey<K> key, std::type_identity_t<tValueOf<K>> value) {
    return {std::to_string(key.id), PrintToString(value), [=](tAcquisition& task) { task.setTiming(key, value); }};
  }
  template <class K>
  tWish ofChannels(tAttributeKey<K> key, std::type_identity_t<tValueOf<K>> value) {
    return {std::to_string(key.id), PrintToString(value), [=](tAcquisition& task) { task.set(key, value); }};
  }

  tTestBank::tKind kind;
  // The seed is fixed and the standard defines the sequence of mt19937, so a failure comes again
  // with the same history. Taking remainders avoids the distributions, whose results may differ
  // between libraries.
  std::mt19937 random{0};
};

// One record of each bank's settings, without the IDs around it.
template <class T, class tRecord>
std::string writeOut(const tAcquisition& task, tRecord T::*record) {
  std::multiset<std::string> texts;  // whichever bank came first
  for (std::size_t i = 0; const T* settings = task.findSettings<T>(i); ++i) {
    // Only the wanted record is copied into an otherwise fresh object, so IDs that differ between
    // two tasks do not get into the text.
    T bare;
    bare.*record = settings->*record;
    nKVVUX100::tTypedStream stream;
    i32 status = 0;
    bare.writeExternal(stream, status);
    std::string text;
    const auto append = [&]<class V>(const V& value) {
      // Values of other types, such as strings, add nothing to the text.
      if constexpr (std::is_arithmetic_v<V>) text += std::to_string(value) + " ";
    };
    for (const auto& value : stream.getValues()) std::visit(append, value);
    texts.insert(text);
  }
  return PrintToString(texts) + "\n";
}

// Verifies the task and, if that succeeds, also runs it once, so both the settings and the samples
// are compared. Two tasks are alike if their texts are equal.
std::string describe(tAcquisition& task, u32 channelCount) {  // its error, or what the banks get and the user reads
  if (task.verify() < 0) {
    const std::string error = task.takeError();
    return error.substr(0, error.find('\n'));  // of several channels with the same fault, it may name any
  }
  // Drops a warning from the verification, so that the errors added below come from running the
  // task.
  task.takeError();
  std::string text = writeOut(task, &tAIScanningFrontEndSettings::scan) + writeOut(task, &tInputTimingControllerSettings::timing) +
                     writeOut(task, &tBRXCartridgeFIFOSettings::bytesPerScan) + writeOut(task, &tKorrimAISubsystemSettings::subsystem);
  text += PrintToString(std::tuple(task.getTiming(kSampleRate), task.getTiming(kMaximumSampleRate)));
  task.start();
  std::multiset<std::string> routes;
  // The connections have to be listed while the task runs; the multiset makes their order
  // irrelevant.
  std::istringstream lines(listConnections());
  for (std::string line; std::getline(lines, line);) routes.insert(line);
  text += PrintToString(routes) + PrintToString(task.read(1, channelCount)) + task.takeError();
  task.stop();
  // Gives up the reservation, so that the other task of the comparison can use the device and this
  // one takes new settings.
  task.run(&iTask::unreserve);
  return text + task.takeError();
}
}

TEST(changedTask, comesOutLikeANewOne) {
  for (const tTestBank::tKind kind : {kP4410, kP4420, kP4450, kMultiplexed, kReferenceClock}) {
    const tManualClock clock;
    const tTestBank variant(kind);
    tSimulatedHardware hardware;
    const tConfiguredDevice device = hardware.addDevice(u"Dev1", variant.getChassis());
    // Each input gets its own constant voltage, 0.1 mV above the one before, so a mixed-up channel
    // shows in the samples.
    f64 volts = 0;
    for (const tGUID& bank : device.banks)
      for (const u32 input : {0, 2, 3, 5, 275}) hardware.getModule(bank).inputs[input].signal = makeSteady(volts += 1e-4);
    tAcquisition changed;
    hardware.open(changed.status);

    tWishMaker maker(kind);
    std::vector<tWish> wishes;
    std::string history;
    u32 channelCount = 0, readCount = 0;
    for (u32 step = 0; step < 24; ++step) {
      // Until a channel has been accepted, only channels are drawn, as the other settings need one
      // to work on.
      const tWish wish = wishes.empty() ? maker.makeChannel() : maker.makeAny();
      wish.apply(changed);
      // A refused wish has been applied to changed but never gets to fresh. If it left a trace,
      // the two descriptions would differ.
      if (changed.takeError() != "0") continue;  // a channel that it has, or a value outside the attribute's range
      wishes.push_back(wish);
      history += wish.subject + "=" + wish.value + " ";
      channelCount += wish.value == "added";

      tAcquisition fresh;
      // The new task gets just the accepted wishes, in their order, while changed was also
      // verified and run between them.
      for (const tWish& one : wishes) one.apply(fresh);
      const std::string expected = describe(fresh, channelCount);
      ASSERT_EQ(describe(changed, channelCount), expected) << kind << ": " << history;
      // A text that begins with a minus is an error code, so only the steps in which samples were
      // read are counted.
      readCount += !expected.starts_with('-');
    }
    // Without this the test could pass by comparing nothing but errors.
    EXPECT_GE(readCount, 5u) << kind << ": " << history;
  }
}
