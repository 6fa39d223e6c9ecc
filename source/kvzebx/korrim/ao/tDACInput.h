#pragma once
#include "codeTable.h"
#include "kvduz/iTerminalUtilities.h"
#include "tDeviceIdentity.h"

namespace nKVOVX100 {
inline constexpr f64 kVoltageTolerance = 1e-7;  // values nearer to each other are equal
inline constexpr i32 kGroundCode = 7;           // selects no voltage at all

struct tDACInputKind {  // all in which a converter's reference and its offset differ
  tAttributeKey<tCIWString> terminal;
  tAttributeKey<tSourceSelection> source;
  tAttributeKey<f64> value;
  std::span<const f64> tOutputRecord::*internalValues;
  tLimits tOutputRecord::*externalLimits;
  std::span<const char* const> tOutputRecord::*terminals;
  std::span<const tCodeRow<f64>> codes;  // of internal values
};
extern const tDACInputKind kDACReference, kDACOffset;

struct tOutputPlace {  // of a channel; module and terminals outlive it
  const tDeviceIdentity* module = nullptr;
  nKVDUZ220::iTerminalUtilities* terminals = nullptr;
  u32 index = 0;  // on the module
  const tOutputRecord& getRecord() const { return *module->product->analogOutput; }
};

// The reference or the offset of a channel's converter: one of the module's own voltages, or what the user connects to a terminal.
// The channel's range selector drives it.
class tDACInput {
 public:
  tDACInput(const tDACInputKind& kind, const tOutputPlace& place, i32 initialCode)
      : terminal(kind.terminal), source(kind.source), value(kind.value), code(initialCode), kind(kind), place(place) {}

  bool isExternal() const { return source.getCoercedValue() == kExternal; }
  std::span<const f64> getInternalValues() const { return place.getRecord().*kind.internalValues; }

  void resolveTerminal(tStatus2& status);   // of an external source: checks it, gives it its full name and takes its code
  f64 validateValue(tStatus2& status);      // the one that the user has set; gives what the converter gets
  void takeInternalCode(tStatus2& status);  // that of the coerced value; nothing for an external source
  void refuseAsNotInternal(tStatus2& status) const;

  tAttribute<tCIWString> terminal;
  nKVVIQ200::tAttributeEnum<tSourceSelection> source;
  tAttribute<f64> value;
  i32 code;  // what the converter is told

 private:
  struct tNames {
    tCIWString local, full;
  };
  std::optional<tNames> findOnModule(const tCIWString& name, tStatus2& status) const;
  void refuseTerminal(tStatus2& status) const;
  bool isOwnOutput(i32 terminalCode) const;

  const tDACInputKind& kind;
  const tOutputPlace& place;
};
}
