// A task's history must not show: after any sequence of what a user does, it is like a new task that gets the final settings at once.
// KV_WALKS=n in the environment walks n sequences for each kind of task, KV_FIRST_SEED=s begins with that seed.
#include <gtest/gtest.h>
#include <random>
#include <set>
#include <sstream>
#include "comparison.h"
#include "kvtoq/iTask.h"

namespace nHostTest {
namespace {
using nKVTOQ100::iTask;

struct tCall {
  const char* name;
  void (iTask::*run)(tStatus2&);  // null: a read or write
};
constexpr tCall kVerify{"verify", &iTask::verify}, kUnreserve{"unreserve", &iTask::unreserve};
constexpr tCall kCalls[] = {
    kVerify, kVerify, kVerify, {"commit", &iTask::commit}, {"start", &iTask::start}, {"stop", &iTask::stop}, kUnreserve, {"transfer", nullptr}};

struct tStep {  // a call, a new value for an attribute, or else the next channel
  const tCall* call = nullptr;
  const tChoice* choice = nullptr;
  std::size_t value = 0, channel = tUserTask::kAllChannels;

  bool replaces(const tStep& earlier) const {
    if (choice && choice->id == kCounterReadingMode) return false;  // the status channel that one mode brings is meant to stay
    return choice && earlier.choice && choice->id == earlier.choice->id && channel == earlier.channel;
  }
};
using tSteps = std::vector<tStep>;

i32 take(const tStep& step, tUserTask& task) {
  tStatus2 status;
  if (step.choice)
    task.set(*step.choice, step.value, step.channel, status);
  else if (!step.call)
    task.run(&iTask::stop, status), task.addChannel(status);
  else if (step.call->run)
    task.run(step.call->run, status);
  else
    task.transfer(status);
  return status;
}

std::string describe(const tStep& step) {
  if (!step.choice) return step.call ? step.call->name : "add";
  const std::string channel = step.channel == tUserTask::kAllChannels ? "" : "[" + std::to_string(step.channel) + "]";
  return std::to_string(step.choice->id) + channel + "=" + nHostTest::describe(step.choice->values[step.value]);
}

// A walk keeps to a few topics, so that their attributes meet often. Like a user, it mostly takes back what a verify has refused.
tSteps makeWalk(tTaskRig& rig, u32 seed) {
  constexpr u32 kTopics = 2, kLength = 24;
  std::mt19937 random(seed);
  const auto below = [&](std::size_t count) { return random() % count; };
  const tTaskKind& kind = rig.kind;
  std::vector<const tChoice*> choices;
  for (const tChoice& choice : kind.usual) choices.push_back(&choice);
  for (u32 i = 0; i < kTopics; ++i)
    for (const tChoice& choice : kind.topics[below(kind.topics.size())]) choices.push_back(&choice);

  tStatus2 status;
  tUserTask task(rig, status);
  tSteps steps, unverified;
  const auto go = [&](const tStep& step) { return steps.push_back(step), take(step, task); };
  const auto set = [&](const tChoice* choice, std::size_t value) {
    const bool canBeOfOne = choice->scope == kOnChannel ? !choice->isForAll : rig.devices.size() > 1;
    const bool isForAll = below(4) > 0 || !canBeOfOne;
    const std::size_t one = below(task.getChannelCount());
    const bool isOfChannel = choice->scope == kOnChannel && !choice->isForAll;
    if (isForAll && !isOfChannel) go(unverified.emplace_back(nullptr, choice, value));
    for (std::size_t channel = 0; channel < task.getChannelCount(); ++channel)
      if (isForAll ? isOfChannel : channel == one) go(unverified.emplace_back(nullptr, choice, value, channel));
  };
  const auto call = [&](const tCall& one) {
    if (go({&one}) < 0 && below(8) > 0) {
      go({&kUnreserve});
      for (const tStep& step : unverified) go({nullptr, step.choice, 0, step.channel});
    }
    unverified.clear();
  };

  const auto addChannel = [&] {
    go({});
    if (below(4) > 0)
      for (const tChoice& choice : kind.usual) set(&choice, 0);
  };

  addChannel();
  for (u32 i = 0; i < kLength; ++i) {
    const std::size_t what = below(12);
    if (what >= 2 && what < 6) {
      call(kCalls[below(std::size(kCalls))]);
      continue;
    }
    if (below(8) > 0) go({&kUnreserve});  // most changes are refused while the task is reserved
    if (what < 2 && task.getChannelCount() < kind.channels.size()) {
      addChannel();
    } else {
      const tChoice* choice = choices[below(choices.size())];
      set(choice, below(choice->values.size()));
    }
  }
  if (below(4) > 0) call(kVerify);
  return steps;
}

struct tOutcome {
  std::string steps;
  tFacts differences;
  bool hasRun = false;
};

tOutcome compareWithNewTask(tTaskRig& rig, const tSteps& steps) {
  tOutcome outcome;
  tStatus2 status;
  tSteps lasting;
  tFacts facts;
  {
    tUserTask used(rig, status);
    for (const tStep& step : steps) {
      const i32 result = take(step, used);
      outcome.steps += describe(step) + (result < 0 ? " (" + std::to_string(result) + "), " : ", ");
      if (result < 0 || step.call) continue;
      std::erase_if(lasting, [&](const tStep& earlier) { return step.replaces(earlier); });
      lasting.push_back(step);
    }
    facts = observeRun(used);
  }
  tUserTask fresh(rig, status);
  for (const tStep& step : lasting) {
    constexpr i32 kNoSuchAttribute = -200452;  // those of a strategy come with the first verify, those of a usage go with it
    i32 result = take(step, fresh);
    if (result == kNoSuchAttribute && step.choice->scope != kOnChannel) take({&kVerify}, fresh), result = take(step, fresh);
    if (result < 0 && result != kNoSuchAttribute) facts["accepted " + describe(step)] = "what a new task refuses: " + std::to_string(result);
  }
  tFacts expected = observeRun(fresh);
  outcome.differences = compare(rig.kind, facts, expected);
  outcome.hasRun = expected["result"] == "0";
  return outcome;
}

// Leaves out all steps without which that fact still differs, many at a time first.
tOutcome shorten(tTaskRig& rig, tSteps steps, const std::string& fact) {
  for (const std::ptrdiff_t count : {12, 4, 1})
    for (std::ptrdiff_t end = std::ssize(steps); end > count; end -= count) {
      tSteps fewer = steps;
      fewer.erase(fewer.begin() + end - count, fewer.begin() + end);
      if (compareWithNewTask(rig, fewer).differences.contains(fact)) steps = fewer;
    }
  return compareWithNewTask(rig, steps);
}

u32 readNumber(const char* variable, u32 otherwise) {
  const char* text = std::getenv(variable);
  return text ? static_cast<u32>(std::strtoul(text, nullptr, 10)) : otherwise;
}

class aTask : public testing::TestWithParam<tTaskKind> {};

TEST_P(aTask, runsWithItsUsualSettings) {  // or the few walks of a quick run might compare nothing but errors
  tTaskRig rig(GetParam());
  tStatus2 status;
  tUserTask task(rig, status);
  task.setUp(status);
  task.run(&iTask::start, status);
  task.transfer(status);
  EXPECT_EQ(status, 0);
}

TEST_P(aTask, doesNotShowItsHistory) {
  constexpr u32 kQuickWalks = 2, kEnoughToRun = 10;
  const u32 first = readNumber("KV_FIRST_SEED", 1), count = readNumber("KV_WALKS", kQuickWalks);
  tTaskRig rig(GetParam());
  static std::set<std::string> told;  // one sequence is enough for each fact that differs
  u32 runs = 0;
  for (u32 seed = first; seed < first + count; ++seed) {
    const tSteps steps = makeWalk(rig, seed);
    const tOutcome outcome = compareWithNewTask(rig, steps);
    runs += outcome.hasRun;
    for (const auto& [fact, difference] : outcome.differences) {
      if (told.contains(fact)) continue;
      const tOutcome shortest = shorten(rig, steps, fact);
      ADD_FAILURE() << GetParam().name << ", seed " << seed << ": " << shortest.steps << "\n" << nHostTest::describe(shortest.differences);
      for (const auto& one : shortest.differences) told.insert(one.first);
      break;
    }
  }
  EXPECT_TRUE(runs > 0 || count < kEnoughToRun) << "only errors were compared";
  if (std::getenv("KV_WALKS")) std::printf("%s: %u sequences, %u of them to the samples\n", GetParam().name, count, runs);
}
INSTANTIATE_TEST_SUITE_P(ofEachKind, aTask, testing::ValuesIn(getTaskKinds()), testing::PrintToStringParamName());

tSteps parseSteps(const tTaskKind& kind, const std::string& text) {  // as a failure prints them, without the codes
  std::map<std::string, tStep> known{{describe(tStep()), tStep()}};
  for (const tCall& call : kCalls) known[call.name] = {&call};
  const auto learn = [&](const tTopic& topic) {
    for (const tChoice& choice : topic)
      for (tStep step{nullptr, &choice}; step.value < choice.values.size(); ++step.value) known[describe(step)] = step;
  };
  learn(kind.usual);
  std::ranges::for_each(kind.topics, learn);
  tSteps steps;
  std::istringstream words(text);
  for (std::string word; std::getline(words >> std::ws, word, ',');) steps.push_back(known.at(word));
  return steps;
}

TEST(aTaskWithAPast, forgetsWhatLongWalksOnceFoundItToKeep) {
  const std::pair<std::string_view, const char*> walks[] = {
      {"P4420", "add, 12365=3800001000+0, 5011=15996, verify, 5011=10150"},  // time triggers stayed claimed
      {"P4410", "add, 4932=1000, 12599=3800001000+0, 12598=15996, verify, 12598=10230"},
      {"counters", "add, 4935=10388, 12593=3800001000+0, 5140=15996, verify, 5140=10230"},
      {"engineCounters", "add, 12593=3800001000+0, 5140=15996, verify, 5140=10150"},
      {"P4420", "add, verify, 6344=10286"},                             // the start delay
      {"P4420", "add, 4932=10, verify, 4935=10390"},                    // the endpoint's buffer
      {"P4410", "add, 4932=1000, commit, add"},                         // the bank of a refused channel was asked for overloads
      {"outputs", "add, 4935=10388, verify, 4935=10390"},               // the wait mode
      {"lineInputs", "add, 4935=10388, verify, 4935=10390"},            // the clocked program, the buffer's size
      {"lineOutputs", "add, 4935=10388, verify, 6226=\"/Dev1/PFI0\""},  // the divisor
      {"lineOutputs", "add, 4935=10388, 12365=3800001000+0, 5011=15996, verify, 5011=10230"},
      {"referenceClockBank", "add, 4932=1000, 10745=10195, verify, 10745=14712"},  // the filter's delay
      {"lineInputs", "add, 4935=10388, start, 4932=1e+06"},                        // the next start ran at the old rate
      {"lineInputs", "add, 4935=10388, 4932=30000, verify, 6226=\"/Dev1/PFI0\""},  // the divisor
      {"outputs", "add, 8608=1, 6344=10286, 4932=30000, verify, 8608=0"},          // the rounded start delay
      {"slowAndFastBank", "add, commit, add"},                                     // the experts of a refused channel's bank
      {"twoFastDevices", "add, add, 4935=10388, 5011=10150, 12598=15996, 4932=1000, verify, 12599=3800001000+0"},  // a slave lacked the time
      {"twoSlowDevices", "add, add, 4935=10388, 5011=10150, verify, 5011=10230"},                       // the strategy that had refused them stayed
      {"twoSlowDevices", "add, add, 4935=10388, 12342=16127, 12365=3800001000+0, verify, 5011=15996"},  // the user's timescale got lost
      {"twoFastDevices", "add, 5011=10150, add, 4935=10388, 4932=1000, 12598=15996, verify, 12598=10150"},  // a slave still pulsed by time
      {"threeDevices", "add, 4935=10388, 4932=1000, 6226=\"OnboardClock\", add, 5011=10150, verify, add"},  // the third lacked the clock source
      {"fastAndSlowDevice", "add, add, 4932=1000, 4935=10388, 12598=10230, verify, 8767=0.1"}};             // no second verify
  for (const auto& [name, text] : walks) {
    tTaskRig rig(*std::ranges::find(getTaskKinds(), name, &tTaskKind::name));
    const tOutcome outcome = compareWithNewTask(rig, parseSteps(rig.kind, text));
    EXPECT_TRUE(outcome.hasRun) << name << ": " << outcome.steps;
    EXPECT_EQ(nHostTest::describe(outcome.differences), "") << name << ": " << outcome.steps;
  }
}
}
}
