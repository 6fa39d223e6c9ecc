#pragma once
#include "tChannelExpert.h"
#include "tDeviceIdentity.h"
#include <map>

namespace nKVOVX100 {
// A counter of the chassis whose signals run on the lines of a digital module. The chassis's channel does all the work; this one stands
// in front of it with terminal attributes of its own, whose defaults are the module's lines. The module's device expert makes and drives it.
class tBRXCartridgeParallelCtrChannelExpert : public tChannelExpert {
 public:
  // After `initialize`; module and terminals outlive the channel. No such counter: -200170. The slot has no lines to the counters: -201106.
  void place(const tDeviceIdentity& newModule, nKVDUZ220::iTerminalUtilities& newTerminals, const tCIWString& physicalName, tStatus2& status);
  void pushTerminalsToParent(tStatus2& status);    // before the chassis analyzes
  void pullTerminalsFromParent(tStatus2& status);  // after it has compiled

  using tChannelExpert::queryChannelAttributePtr;
  iAttribute* queryChannelAttributePtr(u32 id, tStatus2& status) override;
  void exportChannelAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const override;
  tObject* queryExpertInterface(const nKVVUX100::tClass&, tStatus2&) override { return nullptr; }

 private:
  struct tTerminal {
    tAttribute<tCIWString> own;
    tAttribute<tCIWString>* ofParent = nullptr;
  };
  struct tMeasurement {
    i32 channelType, usage, method;
  };

  void checkSlot(const tCIWString& physicalName, tStatus2& status) const;
  void updateTerminals(tStatus2& status);
  void checkUsage(tStatus2& status);
  void addTerminal(u32 id, u32 list, i32 type, tStatus2& status);

  const tDeviceIdentity* module = nullptr;
  nKVDUZ220::iTerminalUtilities* terminals = nullptr;
  std::size_t position = 0;  // among the module's counters

  // The parent's; each is known once somebody has asked for it, which the host does right before it sets one.
  tAttribute<i32>*channelType = nullptr, *inputUsage = nullptr, *outputUsage = nullptr, *method = nullptr;
  std::optional<tMeasurement> built;  // for which the terminals stand; none: they aren't built yet
  std::map<u32, tTerminal> terminalsByID;
};
}
