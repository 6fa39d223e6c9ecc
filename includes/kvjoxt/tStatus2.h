#pragma once
#include <memory>
#include <source_location>
#include "kvjoxt/tStatus2Description.h"

namespace nKVJOXT100 {
// The result of a sequence of calls: 0, a warning (positive) or an error (negative), with the place that raised it and a description. It comes
// last in every call. A call does nothing when it holds an error, and gives null, 0 or an empty value; exceptions say so. Codes are stored by the
// rule of `mergeStatus`; to replace an error, `clear` first. Through `i32&` only the code travels.
class tStatus2 {
 public:
  tStatus2() noexcept;
  tStatus2(const tStatus2& other);
  tStatus2(tStatus2&& other) noexcept;
  tStatus2& operator=(const tStatus2& other);
  tStatus2& operator=(tStatus2&& other) noexcept;
  ~tStatus2();

  operator i32&() noexcept { return code; }  // passes wherever `i32&` is taken; compares with a number
  operator i32() const noexcept { return code; }
  i32* getCodePointer() noexcept { return &code; }  // for the few calls that take a pointer
  i32 getCode() const noexcept { return code; }
  bool isFatal() const noexcept { return code < 0; }

  // All three keep to the merge rule and give true when the code was stored. The description is copied.
  bool setCode(i32 newCode, const char* component, const tStatus2Description* description = nullptr,
               std::source_location where = std::source_location::current());
  bool setCode(i32 newCode, const char* component, const char* sourceFile, i32 line, const tStatus2Description* description = nullptr);
  bool merge(const tStatus2& other);
  tStatus2& clear() noexcept;  // success; drops location and description

  bool hasImplementation() const;         // is there a location or description for the present code?
  const char* getComponent() const;       // "" without one
  const char* getSourceFile() const;      // "" without one
  i32 getLine() const;                    // 0 without one
  tStatus2Description* getDescription();  // null when there is none; items may be added
  const tStatus2Description* getDescription() const;
  void setDescription(const tStatus2Description& description);  // for a code that has none yet; replaces otherwise

  void writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const;
  void readExternal(nKVVUX100::iObjectReader& reader, i32& status);

 private:
  struct tImplementation;
  i32 code = 0;
  std::unique_ptr<tImplementation> implementation;
};

// A status of its own for a step that must run whatever the caller's status holds (release, clean-up, undo).
// At the end of its scope it is merged into the caller's.
class tLocalStatus : public tStatus2 {
 public:
  explicit tLocalStatus(tStatus2& caller) : caller(&caller) {}
  explicit tLocalStatus(i32& callerCode) : callerCode(&callerCode) {}
  ~tLocalStatus() {
    if (caller)
      caller->merge(*this);
    else
      mergeStatus(*callerCode, getCode());
  }
  tLocalStatus(const tLocalStatus&) = delete;
  tLocalStatus& operator=(const tLocalStatus&) = delete;

 private:
  tStatus2* caller = nullptr;
  i32* callerCode = nullptr;
};

const char* getStatusText(i32 code);  // a short English text for a code; "" for an unknown one
}
