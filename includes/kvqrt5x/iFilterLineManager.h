#pragma once
#include "kvduz/iTerminalUtilities.h"
#include "kvviq/iDeviceExpert.h"

namespace nKVQRT5X100 {
using nKVJOXT100::tStatus2;

struct tTriggerFilterLineSpecification {  // a digital trigger or clock and the line that filters it; the attributes are not owned
  nKVVIQ200::iAttribute* source = nullptr;
  nKVVIQ200::iAttribute* enable = nullptr;
  nKVVIQ200::iAttribute* secondEnable = nullptr;
  nKVVIQ200::iAttribute* minimumPulseWidth = nullptr;
  nKVVIQ200::iAttribute* timebaseSource = nullptr;
  nKVVIQ200::iAttribute* timebaseRate = nullptr;
  u32 kind = 0;  // 0
  u32 flag = 0;  // 0 or 1
  nKVVUX100::tGUID sourceDevice = {};
  u32 sourceLine = kAllOnes;  // iTerminalUtilities::getLineKey
  nKVVUX100::tGUID destinationDevice = {};
  u32 destinationLine = kAllOnes;
  u32 filterLine = kAllOnes;
};
struct tTriggerFilterLineManagerParameter {
  const void* filterLines = nullptr;  // of the product descriptor
  nKVVUX100::tGUID device;
  nKVVIQ200::iTaskFacade* task = nullptr;
  nKVDUZ220::iTerminalUtilities* terminalUtilities = nullptr;
  u32 options[3] = {1, 0, 0};
  u32 segment = 0;
  tNString groupName;  // "FilterableInternalTrigger", "Segment1FilterableInternalTrigger" or "Segment2..."
};

// Shares the digital filters of a chassis among the triggers and clocks of a task. Each of these reserves a line once, and specifies or withdraws
// it at each compile.
class iFilterLineManager {
 public:
  virtual ~iFilterLineManager() = default;
  virtual void setTriggerSpecification(const tTriggerFilterLineSpecification& specification, tStatus2& status) = 0;
  virtual void withdrawTrigger(u32 filterLine, tStatus2& status) = 0;
  virtual u32 getTimingCode(u32 selector, tStatus2& status) = 0;  // selector 1
  virtual u32 reserveLine(tStatus2& status) = 0;
  virtual void compile(tStatus2& status) = 0;
  virtual void addCommitControlOperations(nKVVIQ200::tControlOperationAdder& adder, tStatus2& status) = 0;
  virtual void addUncommitControlOperations(nKVVIQ200::tControlOperationAdder& adder, tStatus2& status) = 0;
  virtual const tTriggerFilterLineSpecification* getTriggerSpecification(u32 filterLine) const = 0;  // for tests; null: none
};
// Gives a timing expert the manager of its device's filter lines, which it then owns.
class tFilterLineManagerFactory {
 public:
  static iFilterLineManager* createFilterLineManager(const tTriggerFilterLineManagerParameter& parameter, tStatus2& status);
  static void destroyFilterLineManager(iFilterLineManager* manager, tStatus2& status);  // null allowed
};
}
