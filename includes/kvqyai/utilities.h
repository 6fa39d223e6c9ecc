#pragma once
#include "kvjoxt/tStatus2.h"
#include "kvrvts/tCaseInsensitiveBasicString.h"

namespace nKVQYAI100 {
// "Dev1/ai0:2, ai7" is four names, each with its device; a range may count down. Ends that differ in more than a number: -200461. Replaces the
// list.
void parseColonSyntaxStringToVectorW(const tWString& text, tVector<tCIWString>& names, nKVJOXT100::tStatus2& status);
// "Dev1/port0/line1" is "Dev1" and the rest. Without a slash the device is empty.
void parseNameToComponentsW(const tWString& name, tCIWString& device, tCIWString& channel, nKVJOXT100::tStatus2& status);
tWString cpVectorToStringWc(const tVector<tCIWString>& names, nKVJOXT100::tStatus2& status);  // joined by ", "
// Drops the fraction. What no u64 holds gives 0 and -50175.
void f64_convertToU64(f64 value, u64* result, nKVJOXT100::tStatus2& status);

class tTokenManager {  // handles of calibration managers; any thread
 public:
  static u32 addPointer(nKVVUX100::tObject* object, nKVJOXT100::tStatus2& status);  // never 0, except when the status holds an error
  static void deleteToken(u32 token, nKVJOXT100::tStatus2& status);                 // unknown: -50150
  static nKVVUX100::tObject* getPointer(u32 token, nKVJOXT100::tStatus2& status);   // unknown: null and -50150
};
}
