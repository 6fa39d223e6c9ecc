// packages: libicu-dev
// libraries: icuuc
#include "comparison.h"
#include "kvgufu/text.h"

#include <unicode/uchar.h>
#include <unicode/ustring.h>
#include <string_view>

namespace {
constexpr std::u16string_view kTerminal = u"/Dev1Bank1/te0/SampleClockTimebase", kSame = u"/DEV1BANK1/TE0/SAMPLECLOCKTIMEBASE";

const tComparison compareNames(
    "Compare two terminal names without regard to case",
    [] { return compareCaseInsensitiveW(kTerminal.begin(), kTerminal.end(), kSame.begin(), kSame.end()); },
    [] {
      UErrorCode status = U_ZERO_ERROR;
      return u_strCaseCompare(kTerminal.data(), static_cast<i32>(kTerminal.size()), kSame.data(), static_cast<i32>(kSame.size()), U_FOLD_CASE_DEFAULT,
                              &status);
    });
}
