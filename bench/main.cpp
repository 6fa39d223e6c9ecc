/*
 * Runs the registered comparisons and prints them as a table. The two sides of a row arrive one
 * after the other: the reporter keeps the time of "/ours" until "/peer" comes, then prints both
 * and their ratio. A row beyond its limit is marked and makes the program return 2; unknown
 * arguments or an empty selection return 1.
 */
#include "comparison.h"

#include "kvgufu/types.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace {
std::string describe(f64 nanoseconds) {
  const char* units[] = {"ns", "us", "ms", "s"};
  std::size_t unit = 0;
  // 1500000 ns becomes 1500 us and then 1.5 ms; seconds are the last unit, however large the
  // number.
  for (; nanoseconds >= 1000.0 && unit < 3; ++unit) nanoseconds /= 1000.0;
  char text[32];
  std::snprintf(text, sizeof text, "%.3g %s", nanoseconds, units[unit]);
  return text;
}

class tTable : public benchmark::BenchmarkReporter {  // prints a row as soon as both sides are timed
 public:
  bool ReportContext(const Context&) override {
    std::printf("%-60s %10s %10s %7s %8s\n", "what", "ours", "peer", "ratio", "at most");
    return true;
  }
  void ReportRuns(const std::vector<Run>& runs) override {
    if (runs[0].run_type == Run::RT_Aggregate) return;
    const std::string name = runs[0].run_name.function_name;
    f64 best = HUGE_VAL;  // of all repetitions: the others were disturbed
    // The accumulated time is in seconds and covers all iterations of a run, so this gives
    // nanoseconds per iteration.
    for (const Run& run : runs) best = std::min(best, run.cpu_accumulated_time / static_cast<f64>(run.iterations) * 1e9);
    // The last slash splits off the side, so the description may contain slashes itself.
    const std::size_t side = name.rfind('/');
    if (name.substr(side) == "/ours") {
      ours = best;
      return;
    }
    std::printf("%-60s %10s %10s %7.2f", name.substr(0, side).c_str(), describe(ours).c_str(), describe(best).c_str(), ours / best);
    if (const auto limit = runs[0].counters.find(tComparison::kLimit); limit != runs[0].counters.end()) {
      // A ratio equal to the limit still passes.
      const bool isBeyond = ours / best > limit->second.value;
      std::printf(" %8g%s", limit->second.value, isBeyond ? "  too slow" : "");
      hasSlowRow |= isBeyond;
    }
    std::printf("\n");
    std::fflush(stdout);
  }

  bool hasSlowRow = false;

 private:
  f64 ours = 0.0;
};
}

int main(int argumentCount, char** arguments) {
  constexpr int kFailed = 1, kSlow = 2;
  benchmark::Initialize(&argumentCount, arguments);
  if (benchmark::ReportUnrecognizedArguments(argumentCount, arguments)) return kFailed;
  tTable table;
  if (benchmark::RunSpecifiedBenchmarks(&table) == 0) return kFailed;
  return table.hasSlowRow ? kSlow : 0;
}
