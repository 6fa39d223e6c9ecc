#pragma once
#include "counterCodes.h"
#include "counterInputSettings.h"
#include "kvduz/iTerminalUtilities.h"
#include "numbers.h"
#include "tZEBAttributeMap.h"

namespace nKVOVX100 {
using nKVOVR100::tCICounterRecord, nKVOVR100::tCounterTerminalRecord;

// A module's input filters count in steps of eight periods of the counter timebase (Hz). Widths are in s.
inline constexpr f64 kFilterStepTicks = 8;
inline u32 toFilterCount(f64 width, f64 timebaseRate) { return roundToU32(timebaseRate * width / kFilterStepTicks); }
inline f64 toFilterWidth(u32 count, f64 timebaseRate) { return kFilterStepTicks * count / timebaseRate; }

// The attributes of one input of a module's counter: where its signal comes from, and how it is conditioned.
struct tCounterInput {
  explicit tCounterInput(const tCounterInputKeys& keys);
  void addTo(tZEBAttributeMap& attributes, tStatus2& status) {
    attributes.add(std::tie(terminal, configuration, logicLevel, filterEnable, filterWidth), status);
  }

  tAttribute<tCIWString> terminal;
  nKVVIQ200::tAttributeEnum<tTerminalConfiguration> configuration;
  nKVVIQ200::tAttributeEnum<tLogicLvlBehavior> logicLevel;
  tAttribute<u32> filterEnable;
  tAttribute<f64> filterWidth;
  u32 reportedID;  // under which errors name the terminal
};

// Translates inputs into the codes of a counter's record. A measurement expert makes one for each compile.
// A terminal of another device, or one that the input can't take: -200077.
class tCounterSettingsBuilder {
 public:
  tCounterSettingsBuilder(const tGUID& module, nKVDUZ220::iTerminalUtilities& terminals, f64 timebaseRate)
      : module(module), terminals(terminals), timebaseRate(timebaseRate) {}

  void setInput(tCounterTerminalRecord& words, tCounterInput& input, tStatus2& status);  // all but `isInverted`
  void setResetInput(tCICounterRecord& record, tCounterInput& input, tStatus2& status);  // all but edge and value
  bool hasSingleEndedInput() const { return isAnySingleEnded; }                          // of those that were set

 private:
  using tFindCode = std::optional<i32> (*)(std::u16string_view localName);
  void fill(tCounterTerminalRecord& words, tCounterInput& input, tFindCode findCode, tStatus2& status);

  const tGUID& module;
  nKVDUZ220::iTerminalUtilities& terminals;
  f64 timebaseRate;
  bool isAnySingleEnded = false;
};

// -201298, as an error of the caller.
void refuseSharedLine(const tCounterInput& first, const tCounterInput& second, tStatus2& status,
                      std::source_location where = std::source_location::current());
}
