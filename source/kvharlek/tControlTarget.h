#pragma once
#include "names.h"
#include <variant>

namespace nKVHARLEK_1_0 {
class tControlTarget {  // whoever takes numbered requests; a null one answers -50150
 public:
  explicit tControlTarget(tDriverProxy* device) : target(device) {}
  explicit tControlTarget(nKVWAJ100::iPrimitiveSupervisor* supervisor) : target(supervisor) {}
  tControlTarget(iRuntime* runtime, u32 primitiveID) : target(runtime), primitiveID(primitiveID) {}
  tControlTarget(nKVVIQ200::iPrimitiveSettingsManager* task, u32 primitiveID) : target(task), primitiveID(primitiveID) {}

  // Fields: numbers of the wire's types, GUIDs, and lists of them, which go without a count.
  template <class... T>
  void send(u32 code, const std::tuple<T...>& fields, tStatus2& status) {
    ask(code, fields, std::span<u8>(), status);
  }
  template <class tAnswer, class... T>
  tAnswer ask(u32 code, const std::tuple<T...>& fields, tStatus2& status) {  // 0 on an error
    static_assert(std::is_arithmetic_v<tAnswer>);
    tAnswer answer = 0;
    ask(code, fields, std::span(reinterpret_cast<u8*>(&answer), sizeof(answer)), status);
    return answer;
  }
  template <class... T>
  void ask(u32 code, const std::tuple<T...>& fields, std::span<u8> answer, tStatus2& status) {
    if (status.isFatal()) return;
    tVector<u8> request;
    std::apply([&](const auto&... field) { (append(request, field), ...); }, fields);
    request.checkAllocation(status);
    control(code, request, answer, status);
  }

 private:
  template <class T>
  static void append(tVector<u8>& request, const T& field) {  // the wire's order is that of memory
    if constexpr (std::is_arithmetic_v<T> || std::is_same_v<T, tGUID>) {
      const u8* bytes = reinterpret_cast<const u8*>(&field);
      request.insert(request.end(), bytes, bytes + sizeof(field));
    } else if constexpr (std::is_convertible_v<const T&, std::span<const u8>>)
      request.insert(request.end(), std::begin(field), std::end(field));
    else
      for (const auto& item : field) append(request, item);
  }
  void control(u32 code, tVector<u8>& request, std::span<u8> answer, tStatus2& status);

  std::variant<tDriverProxy*, nKVWAJ100::iPrimitiveSupervisor*, iRuntime*, nKVVIQ200::iPrimitiveSettingsManager*> target;
  u32 primitiveID = kAllOnes;
};
}
