#pragma once
#include <benchmark/benchmark.h>
#include <string>

// One row of the table: two ways to the same result, timed in turn. Define it in the subject's file, outside functions:
//   const tComparison sum("Sum of 1000 numbers", [] { return ourSum(numbers); }, [] { return std::reduce(numbers.begin(), numbers.end()); });
struct tComparison {
  template <class tOurs, class tPeer>
  tComparison(const std::string& what, tOurs ours, tPeer peer) {
    add(what + "/ours", ours);
    add(what + "/peer", peer);
  }

 private:
  template <class tStep>
  static void add(const std::string& name, tStep step) {
    benchmark::RegisterBenchmark(name.c_str(), [step](benchmark::State& state) {
      for ([[maybe_unused]] auto round : state) {
        auto result = step();
        benchmark::DoNotOptimize(result);
      }
    });
  }
};
