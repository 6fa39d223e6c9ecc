// packages: libicu-dev
// libraries: icuuc
#include "comparison.h"
#include "kvgufu/text.h"

#include <unicode/uchar.h>
#include <unicode/ustring.h>
#include <string_view>

namespace {
// kOther shares its first 21 characters with kTerminal, up to "Sample", so that a comparison has
// to go that far before it finds a difference.
constexpr std::u16string_view kTerminal = u"/Dev1Bank1/te0/SampleClockTimebase", kSame = u"/DEV1BANK1/TE0/SAMPLECLOCKTIMEBASE",
                              kOther = u"/Dev1Bank1/te0/SampleTimebase";

tComparison compareWith(std::u16string_view name, const char* what) {
  // The steps copy the view, not the text; this works because the names are constants that outlive
  // the registration.
  return {what, [name] { return compareCaseInsensitiveW(kTerminal.begin(), kTerminal.end(), name.begin(), name.end()); },
          [name] {
            // ICU functions return at once if they are handed a failure, so the status starts anew
            // in each round.
            UErrorCode status = U_ZERO_ERROR;
            return u_strCaseCompare(kTerminal.data(), static_cast<i32>(kTerminal.size()), name.data(), static_cast<i32>(name.size()),
                                    U_FOLD_CASE_DEFAULT, &status);
          }};
}
const tComparison compareEqualNames = compareWith(kSame, "Compare two terminal names that differ only in case");
const tComparison compareDifferentNames = compareWith(kOther, "Compare two different terminal names without regard to case");
}
