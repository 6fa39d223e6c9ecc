// Every attribute that a task has: however a value came to it, the task is like a new one that gets the final settings at once.
// `./test` tries a sample. KV_ATTRIBUTES=n in the environment tries n changes of each attribute of each kind of task, KV_FIRST_SEED=s begins
// with that seed, and KV_ONLY=4932 keeps to one attribute.
#include <gtest/gtest.h>
#include <random>
#include <set>
#include "attributeChoices.h"
#include "comparison.h"
#include "kvqyai/hostTest.h"
#include "kvtoq/iSynchronizationStrategy.h"
#include "savedAttributes.h"

namespace nHostTest {
namespace {
using nKVTOQ100::iTask;

// The order has to match kHistoryNames, which is indexed by these values. kHistoryCount stays
// last, as the limit for drawing one at random.
enum tHistory { kSetAfterVerify, kSetBack, kReset, kSaved, kSavedAfterVerify, kSetWhileRunning, kHistoryCount };
constexpr const char* kHistoryNames[] = {"verify, set",        "set, verify, set back",      "set, verify, reset",
                                         "set, save and load", "set, verify, save and load", "start, set"};

// Points to a choice that it doesn't own, either in the test's list or in the topics and usual
// settings of the rig's kind. These must stay in place as long as the setting is in use. The value
// is an index into choice->values.
struct tSetting {
  const tChoice* choice;
  std::size_t value, channel;  // kAllChannels: of the whole task
};
using tSettings = std::vector<tSetting>;

struct tTrial {
  tHistory history;
  tSetting changed;
  tSettings before, after;
};

// Keeps the order in which the task gets the settings, with the changed one between the two lists.
tSettings listAll(const tTrial& trial) {
  tSettings settings = trial.before;
  settings.push_back(trial.changed);
  settings.insert(settings.end(), trial.after.begin(), trial.after.end());
  return settings;
}

std::string describe(const tSettings& settings) {
  std::string text;
  for (const tSetting& one : settings) {
    const std::string channel = one.channel == tUserTask::kAllChannels ? "" : "[" + std::to_string(one.channel) + "]";
    // Attribute 4932 on channel 1 reads "4932[1]=" and its value; without brackets the setting is
    // for the whole task.
    text += std::to_string(one.choice->id) + channel + "=" + nHostTest::describe(one.choice->values[one.value]) + ", ";
  }
  return text;
}
std::string describe(const tTrial& trial) {
  return describe(trial.before) + "(" + kHistoryNames[trial.history] + ") " + describe(tSettings{trial.changed}) + describe(trial.after);
}

// A task together with what its user has been told.
class tTriedTask {
 public:
  enum tStart { kWithUsualValues, kWithoutValues };
  // setUp() may already have added channels, so the loop adds only those still lacking for this
  // kind. Both starts thus end with the same number of channels. A fatal status ends the loop, and
  // even a warning fails the expectation after it.
  explicit tTriedTask(tTaskRig& rig, tStart start = kWithUsualValues) : rig(rig), task(rig, status) {
    if (start == kWithUsualValues) task.setUp(status);
    while (task.getChannelCount() < rig.kind.channels.size() && !status.isFatal()) task.addChannel(status);
    EXPECT_EQ(status, 0);
  }

  void set(const tSetting& setting) {
    note([&](tStatus2& own) { task.set(*setting.choice, setting.value, setting.channel, own); });
  }
  void set(const tSettings& settings) {
    for (const tSetting& one : settings) set(one);
  }
  // Takes the first value of the choice, which suits the choices with a single value that
  // readEarlier() makes.
  void set(const tChoice& choice, std::size_t channel) {
    note([&](tStatus2& own) { task.set(choice, 0, channel, own); });
  }
  void reset(const tSetting& setting) {
    note([&](tStatus2& own) { task.reset(*setting.choice, setting.channel, own); });
  }
  // The step gets a status of its own, so an earlier error doesn't hold it back, and its code
  // isn't added to the answers. Otherwise a verify in one history would make the answers differ
  // from those of the new task.
  i32 run(void (iTask::*step)(tStatus2&)) {
    tStatus2 own;
    task.run(step, own);
    return own.getCode();
  }

  tTaskRig& rig;
  // Has to be declared before the task, whose constructor already writes to it: members are
  // initialized in the order of their declaration.
  tStatus2 status;
  tUserTask task;
  std::vector<i32> answers;  // to each setting

 private:
  template <class tStep>
  void note(const tStep& step) {
    tStatus2 own;
    step(own);
    // Warnings count as success: 50002 becomes 0, while a negative code stays as it is. Tasks are
    // therefore compared by their errors only.
    answers.push_back(std::min(own.getCode(), 0));
  }
};

// Reads the coerced value, not the requested one. NaN stands for an attribute that is absent or of
// another type.
f64 readTiming(const tUserTask& task, u32 id, std::size_t channel) {
  const tVector<iAttribute*> found = task.find(kOnTiming, id, channel);
  const auto* typed = found.empty() ? nullptr : dynamic_cast<const tAttribute<f64>*>(found[0]);
  return typed ? typed->getCoercedValue() : std::numeric_limits<f64>::quiet_NaN();
}

// Do the devices measure the same moment? Filters that take longer are made up for by leads, so devices of one kind that run alike need like ones.
std::string findMisalignment(const tTriedTask& tried, bool isRateCommon, bool isLeadCommon) {
  struct tPace {
    f64 rate, filter, lead;  // Hz, s, s
    u32 product;
  };
  // The tolerance is relative above 1 and absolute below it: 0.001 Hz at 1000 Hz, but 1e-6 s for
  // delays under a second.
  const auto differ = [](f64 a, f64 b) { return std::abs(a - b) > 1e-6 * std::max(1.0, std::abs(a)); };  // false where one has none
  std::vector<tPace> paces;
  std::string text;
  for (std::size_t i = 0; i < tried.rig.kind.channels.size(); ++i) {
    // std::size("Dev") is 4 with the terminating zero, so index 3 is the character behind "Dev".
    // For a name that starts with Dev2 it gives '2' - '1' = 1, the second device. This holds for
    // names with a single digit from 1 on.
    const auto device = static_cast<std::size_t>(tried.rig.kind.channels[i].name[std::size("Dev") - 1] - u'1');
    const auto read = [&](u32 id) { return readTiming(tried.task, id, i); };
    const tPace own{read(kSampleRate), read(kFilterDelay), read(kExtraSyncDelay), tried.rig.kind.devices[device].product};
    for (const tPace& other : paces) {
      // Different products only need the same sum of filter and lead: 3 ms + 1 ms matches 1 ms + 3
      // ms. Between devices of the same product and rate, these leads would count as a difference.
      const bool isLike = own.product == other.product && !differ(own.rate, other.rate);
      const bool hasOtherRate = isRateCommon && differ(own.rate, other.rate);
      const bool hasOtherLead =
          isLeadCommon && (differ(own.filter + own.lead, other.filter + other.lead) || (isLike && differ(own.lead, other.lead)));
      if (!hasOtherRate && !hasOtherLead) continue;
      // The first pair that disagrees is enough, and both its sides go into the text.
      for (const tPace* one : {&other, &own})
        text += std::to_string(one->rate) + " Hz, filter " + std::to_string(one->filter) + " s, lead " + std::to_string(one->lead) + " s; ";
      return text;
    }
    paces.push_back(own);
  }
  // Still empty here, which means that no pair disagreed.
  return text;
}

// Attributes that the host or experts use among themselves. A user who set them would only get what he has asked for.
constexpr u32 kOfExperts[] = {
    // Runtime primitives, by their IDs
    kSyncPulseGeneratorInUse, kOwnSyncPulseGenerator, kSubsystemInUse, kOwnSubsystem, kSyncPulseCoordinatorID, kStartTriggerCoordinatorID,
    kTimingControllerSettingsID, kSignalID, kSignalKind, kDACSettingsID, kSPIPrimitiveID,
    // The common time, which a strategy sets up
    kSyncRole, kSyncDomainStarted, kSyncDomainURI, kDeviceTimescaleURI, kSystemTimescaleURI, kNoSyncDomain, kResetCorrelator, kInputSyncLost.status,
    // What a channel or task was created for
    kWatchdogInteraction, kChannelType, kPhysicalLines, kSlotNumber, kCountsInScan,
    // Outputs stay in the order of their index, and their samples with them
    kOrderByIndex};
// What is seen of a task whose life has ended.
struct tLife {
  tFacts facts;
  std::vector<i32> answers;  // to the changed setting and those behind it
  std::string misalignment;
};

// Finishes both lives in the same way, the one with a history and the new one, so that their
// results can be compared. The later settings come first, because their answers belong to the life
// too.
tLife end(tTriedTask& tried, const tTrial& trial) {
  tSettings settings = listAll(trial);
  std::erase_if(settings, [](const tSetting& one) { return one.channel == tUserTask::kAllChannels; });  // what one device alone has got, it keeps
  // Looks at what is left after the erasure, so only a lead set on a single channel lifts the
  // demand for common leads. One set for the whole task does not.
  const bool isLeadCommon = std::ranges::none_of(settings, [](const tSetting& one) { return one.choice->id == kExtraSyncDelay; });
  tried.set(trial.after);
  tLife life{observeRun(tried.task), tried.answers, {}};
  const auto* strategy = getSyncStrategy(*tried.task.get());
  const bool isMixed =
      strategy && std::string_view(typeid(*strategy).name()).find("Mixed") != std::string_view::npos;  // all run at the master's rate
  // Alignment only means something for a run that succeeded on several devices. Equal rates are
  // demanded if no setting was for a single channel, or if the strategy is a mixed one.
  if (life.facts["result"] == "0" && tried.rig.devices.size() > 1)
    life.misalignment = findMisalignment(tried, settings.empty() || isMixed, isLeadCommon);
  return life;
}

// What a new task gets in place of the history.
struct tEquivalent {
  // With kSet, the new task gets the earlier value if there is one, else the changed value. kReset
  // takes precedence over an earlier value, and kNothing leaves the setting out.
  enum { kSet, kReset, kNothing } step = kSet;
  std::optional<tChoice> earlier;  // set to this in place of the changed value
};

tLife liveAsNew(tTaskRig& rig, const tTrial& trial, const tEquivalent& equivalent) {
  tTriedTask task(rig);
  task.set(trial.before);
  // The settings before the change are the same in both lives, so their answers are dropped here
  // as in live().
  task.answers.clear();
  if (equivalent.step == tEquivalent::kReset) task.reset(trial.changed);
  if (equivalent.step == tEquivalent::kSet && equivalent.earlier) task.set(*equivalent.earlier, trial.changed.channel);
  if (equivalent.step == tEquivalent::kSet && !equivalent.earlier) task.set(trial.changed);
  return end(task, trial);
}

// Gives a choice with the requested value as its only one, or none if the task lacks the attribute
// there.
std::optional<tChoice> readEarlier(const tTriedTask& tried, const tSetting& setting) {
  const tVector<iAttribute*> attributes = tried.task.find(setting.choice->scope, setting.choice->id, setting.channel);
  if (attributes.empty()) return std::nullopt;
  return tChoice(setting.choice->scope, setting.choice->id, {readRequested(*attributes.front())});
}

// Takes a task through the history and fills in both its life and what a new task has to do to
// match it. The returned facts are empty unless loading failed; in that case life isn't filled in.
tFacts live(tTaskRig& rig, const tTrial& trial, tLife& life, tEquivalent& equivalent) {
  tTriedTask task(rig);
  task.set(trial.before);
  task.answers.clear();
  const tSetting& changed = trial.changed;
  switch (trial.history) {
    case kSetAfterVerify:
      task.run(&iTask::verify);
      task.set(changed);
      break;
    case kSetBack:
    case kReset:
      // Has to be read before the change, which overwrites it.
      equivalent.earlier = readEarlier(task, changed);
      task.set(changed);
      // The new task never sees the changed value, so the answer to it must not be compared.
      task.answers.clear();
      task.run(&iTask::verify);
      if (trial.history == kSetBack && equivalent.earlier) task.set(*equivalent.earlier, changed.channel);
      // No answer means that nothing was set back: the history is a reset, or there was no earlier
      // value. A negative one means that the earlier value was refused. In each case the task is
      // reset instead, the new task is told to do the same, and both then begin with the answer to
      // that reset.
      if (task.answers.empty() || task.answers.back() < 0) {  // some defaults lie outside the range
        equivalent.step = tEquivalent::kReset;
        task.answers.clear();
        task.reset(changed);
      }
      break;
    case kSetWhileRunning: {
      tStatus2 status;
      task.run(&iTask::start);
      task.task.transfer(status);
      task.set(changed);
      // A setting refused while running must leave no trace, so the new task skips it and its
      // answer is removed on this side as well.
      if (task.answers.back() < 0) equivalent.step = tEquivalent::kNothing, task.answers.clear();
      task.task.transfer(status);
      // The later settings and the observed run should meet a task that is stopped and has given
      // up its reservation, as a new one has none.
      task.run(&iTask::stop);
      task.run(&iTask::unreserve);
      break;
    }
    // Both histories with saving end here. The original task makes the change, but the loaded copy
    // gets the later settings and is observed.
    default: {
      task.set(changed);
      if (trial.history == kSavedAfterVerify) task.run(&iTask::verify);
      tStatus2 status;
      // Starts without the usual values, so that a value lost in saving isn't covered up by a
      // default of the test.
      tTriedTask loaded(rig, tTriedTask::kWithoutValues);
      copySaved(rig, task.task, loaded.task, status);
      if (status.isFatal()) return {{"loading", std::to_string(status.getCode())}};
      // The changed setting was answered by the original task. The copy carries that answer on, so
      // the list begins like that of the new task.
      loaded.answers = task.answers;
      life = end(loaded, trial);
      return {};
    }
  }
  life = end(task, trial);
  return {};
}

struct tOutcome {
  tFacts differences;
  bool hasRun = false;
};

tOutcome compareWithNewTask(tTaskRig& rig, const tTrial& trial) {
  tLife used;
  tEquivalent equivalent;
  tFacts differences = live(rig, trial, used, equivalent);
  // After a failed load there is no life to compare with, so that difference stands alone.
  if (!differences.empty()) return {differences};
  const tLife fresh = liveAsNew(rig, trial, equivalent);
  if (used.answers != fresh.answers)
    differences["accepted"] = testing::PrintToString(used.answers) + " IN PLACE OF " + testing::PrintToString(fresh.answers);
  if (!used.misalignment.empty()) differences["alignment"] = used.misalignment;
  const std::string result = used.facts["result"], newResult = fresh.facts.at("result");
  // Of several faults, either may be found first.
  const bool areBothRefused = result.starts_with("-") && newResult.starts_with("-") && listAll(trial).size() > 1;
  // Even if the facts are skipped, a difference in answers or alignment found above remains.
  // merge() keeps entries that are already there.
  if (!areBothRefused) differences.merge(compare(rig.kind, used.facts, fresh.facts));
  return {differences, result == "0"};
}

// The fallback is for an unset variable only; text that doesn't start with a number gives 0.
u32 readNumber(const char* variable, u32 otherwise) {
  const char* text = std::getenv(variable);
  return text ? static_cast<u32>(std::strtoul(text, nullptr, 10)) : otherwise;
}

// Takes settings away without which that fact still differs.
tTrial shorten(tTaskRig& rig, tTrial trial, const std::string& fact) {
  // Goes from back to front, so an erasure doesn't shift the settings still to be tried: of three,
  // it tries 2, 1, then 0. The changed setting itself is never taken away. Each attempt runs both
  // lives again.
  for (tSettings tTrial::*part : {&tTrial::before, &tTrial::after})
    for (std::size_t i = (trial.*part).size(); i-- > 0;) {
      tTrial shorter = trial;
      (shorter.*part).erase((shorter.*part).begin() + static_cast<std::ptrdiff_t>(i));
      if (compareWithNewTask(rig, shorter).differences.contains(fact)) trial = shorter;
    }
  return trial;
}

class anAttribute : public testing::TestWithParam<tTaskKind> {
 protected:
  // The limit must not be 0.
  std::size_t below(std::size_t limit) { return random() % limit; }

  std::vector<tChoice> chooseAttributes() {
    constexpr std::size_t kQuickAttributes = 3;
    const tTriedTask task(rig);
    std::vector<tChoice> choices;
    const auto add = [&](tScope scope, u32 id) {
      // Skipped before the search, so in the quick sample such an ID doesn't use up one of the
      // three places.
      if (std::ranges::count(kOfExperts, id) > 0) return;
      if (auto choice = findChoice(task.task, rig.kind, scope, id)) choices.push_back(std::move(*choice));
    };
    // Counts only together with KV_ATTRIBUTES. The loop then covers this one ID in each scope,
    // instead of 1 to 16384.
    const u32 only = readNumber("KV_ONLY", 0);
    for (const tScope scope : {kOnChannel, kOnTiming, kOnDevice})
      for (u32 id = only ? only : 1; isWhole && id <= (only ? only : kLastAttributeID); ++id) add(scope, id);
    while (!isWhole && choices.size() < kQuickAttributes) add(static_cast<tScope>(below(kOnDevice + 1)), below(kLastAttributeID));
    return choices;
  }

  // One draw in four picks a single channel, where the choice allows it. Attributes of timing or
  // device need several devices for that, as with one device there is nothing to tell apart.
  std::size_t drawChannel(const tChoice& choice) {
    const bool canBeOfOne = choice.scope == kOnChannel ? !choice.isForAll : rig.devices.size() > 1;
    return canBeOfOne && below(4) == 0 ? below(rig.kind.channels.size()) : tUserTask::kAllChannels;
  }
  tSettings drawTopic() {
    tSettings settings;
    if (below(3) == 0) return settings;
    // One more than there are topics: with 4 topics, 0 to 3 pick a topic and 4 picks the usual
    // settings.
    const std::size_t topic = below(rig.kind.topics.size() + 1);
    for (const tChoice& choice : topic < rig.kind.topics.size() ? rig.kind.topics[topic] : rig.kind.usual)
      settings.push_back({&choice, below(choice.values.size()), drawChannel(choice)});
    return settings;
  }

  void check(const tTrial& trial) {
    const tOutcome outcome = compareWithNewTask(rig, trial);
    runs += outcome.hasRun;
    for (const auto& [fact, difference] : outcome.differences) {
      // Checked before shortening, which runs many more tasks.
      if (told.contains(fact + difference)) continue;
      const tTrial shortest = shorten(rig, trial, fact);
      const tFacts differences = compareWithNewTask(rig, shortest).differences;
      // Shortening can change the text of the difference, so the shortest trial may show one that
      // has been told already.
      const bool isNew = !told.contains(fact + differences.at(fact));
      if (isNew) ADD_FAILURE() << rig.kind.name << ": " << describe(shortest) << "\n" << nHostTest::describe(differences);
      // Marks the differences of the long and the short trial alike. The remaining facts of this
      // outcome thus count as told along with the one reported.
      for (const tFacts* all : {&differences, &outcome.differences})
        for (const auto& [name, text] : *all) told.insert(name + text);
      return;
    }
  }

  const bool isWhole = std::getenv("KV_ATTRIBUTES");
  tTaskRig rig{GetParam()};
  // With the same seed, the draws repeat from run to run, so a failure can be brought back.
  std::mt19937 random{readNumber("KV_FIRST_SEED", 1)};
  std::set<std::string> told;  // one history is enough for each difference
  u32 runs = 0;
};

TEST_P(anAttribute, doesNotShowHowItCameToItsValue) {
  const u32 count = isWhole ? readNumber("KV_ATTRIBUTES", 1) : 1;
  const std::vector<tChoice> choices = chooseAttributes();
  for (const tChoice& choice : choices)
    for (u32 i = 0; i < count; ++i) {
      // Braces evaluate from left to right, so the order of the draws is fixed, here and in the
      // next line. Changing it changes the trials that a seed stands for.
      const tSetting changed{&choice, below(choice.values.size()), drawChannel(choice)};
      const tTrial trial{static_cast<tHistory>(below(kHistoryCount)), changed, drawTopic(), drawTopic()};
      const bool isSaved = trial.history == kSaved || trial.history == kSavedAfterVerify;
      if (isSaved && rig.kind.channelType == tTaskKind::kWatchdog) continue;  // it saves nothing
      check(trial);
    }
  if (isWhole)
    std::printf("%s: %zu attributes, %zu histories, %u of them to the samples\n", rig.kind.name, choices.size(), choices.size() * count, runs);
}
// Each kind of task becomes a test of its own, with its own rig, random numbers and list of told
// differences.
INSTANTIATE_TEST_SUITE_P(ofEachKind, anAttribute, testing::ValuesIn(getTaskKinds()), testing::PrintToStringParamName());
}
}
