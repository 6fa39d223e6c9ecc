#pragma once
#include "kvjwx/iDigControlProviderExpert.h"
#include "tModuleProcessor.h"
#include "tRouteSet.h"

namespace nKVOVX100 {
inline constexpr char kLineModuleFile[] = "source/kvzebx/korrim/dio/tBRXCartridgeDIODeviceExpert";  // as the errors of all its parts name it

// What the device expert of a module with lines lends to its parts. Their control operations go into the list that the chassis keeps.
struct tLineModule {
  using tStep = std::pair<const tPrimitiveRegistration&, u32>;

  const tDigitalRecord& getRecord() const { return *identity.product->digital; }
  const tChassisRecord& getChassis() const { return *identity.carrier->chassis; }
  bool isSerial() const { return getRecord().ports[0].kind == tPortKind::kSerial; }
  tCIWString nameSlotTerminal(const char* signal, tStatus2& status) const;
  tCIWString nameChassisTerminal(std::u16string_view localName, tStatus2& status) const;

  // The steps run in the order given: before all that is listed so far at commit, behind it at uncommit.
  void atCommit(std::initializer_list<tStep> steps, tStatus2& status) const;
  void atUncommit(std::initializer_list<tStep> steps, tStatus2& status) const;

  iTaskFacade& task;
  const tDeviceIdentity& identity;
  nKVDUZ220::iTerminalUtilities& terminals;
  tModuleProcessor& processor;
  nKVJWX100::iDigControlProviderExpert& operations;
};

struct tLineMasks {  // of all channels of a module; bit n is its line n
  u32 input = 0, output = 0, tristate = 0;
  u32 isUnbuffered = 0;  // 1: the last channel may not be buffered
};
}
