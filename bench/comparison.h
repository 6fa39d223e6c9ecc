#pragma once
#include <benchmark/benchmark.h>
#include <optional>
#include <string>

// One row of the table: two ways to the same result, timed in turn. Define it in the subject's file, outside functions:
//   const tComparison sum("Sum of 1000 numbers", [] { return ourSum(numbers); }, [] { return std::reduce(numbers.begin(), numbers.end()); });
// A step that must prepare or clean up outside the timing takes the benchmark::State, and loops over it by itself.
struct tComparison {
  static constexpr const char* kLimit = "limit";  // the counter that takes it to the table

  template <class tOurs, class tPeer>
  tComparison(const std::string& what, tOurs ours, tPeer peer, std::optional<double> highestRatio = {}) {
    add(what + "/ours", ours, highestRatio);
    add(what + "/peer", peer, highestRatio);
  }

 private:
  template <class tStep>
  static void add(const std::string& name, tStep step, std::optional<double> highestRatio) {
    benchmark::RegisterBenchmark(name.c_str(), [=](benchmark::State& state) {
      if constexpr (requires { step(state); }) {
        step(state);
      } else {
        for ([[maybe_unused]] auto round : state) {
          auto result = step();
          benchmark::DoNotOptimize(result);
        }
      }
      if (highestRatio) state.counters[kLimit] = *highestRatio;
    });
  }
};
