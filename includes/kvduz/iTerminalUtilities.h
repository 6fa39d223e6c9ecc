#pragma once
#include "kvjoxt/tStatus2.h"
#include "kvrvts/tCaseInsensitiveBasicString.h"

namespace nKVDUZ220 {
// Knows how terminals are named. A full name is "/Dev1/te0/SampleClock"; a name without the first slash is local to the given device. An unknown
// device: -200220; a full name without a second slash: -200040. On an error the outputs stay as they are.
class iTerminalUtilities {
 public:
  virtual ~iTerminalUtilities() = default;
  // Device and local name to the full name.
  virtual void qualifyTerminal(const nKVVUX100::tGUID& device, const tNString& localName, tCIWString& qualified, nKVJOXT100::tStatus2& status) = 0;
  // Any name to the full name.
  virtual void expandTerminalName(const tCIWString& terminal, const nKVVUX100::tGUID& device, tCIWString& expanded, nKVJOXT100::tStatus2& status) = 0;
  // Any name to its device and local name.
  virtual void resolveTerminal(const tCIWString& terminal, const nKVVUX100::tGUID& device, nKVVUX100::tGUID& owner, tNString& localName,
                               nKVJOXT100::tStatus2& status) = 0;
  // A full name to its device and local name.
  virtual void resolveQualifiedTerminal(const tCIWString& qualified, nKVVUX100::tGUID& owner, tNString& localName, nKVJOXT100::tStatus2& status) = 0;
  // Compares the full names, without regard to case.
  virtual bool isSameTerminal(const tCIWString& a, const tCIWString& b, const nKVVUX100::tGUID& device, nKVJOXT100::tStatus2& status) = 0;
  // n for "PFI<n>", another number for any other terminal; never all ones.
  virtual u32 getLineKey(const nKVVUX100::tGUID& device, const tNString& localName, nKVJOXT100::tStatus2& status) = 0;
  virtual bool belongsToTerminalSet(const nKVVUX100::tGUID& device, u32 lineKey, const tNString& setName, nKVJOXT100::tStatus2& status) = 0;
};
// What it creates is the caller's, who gives it back here.
class tTerminalUtilitiesFactory {
 public:
  static iTerminalUtilities* createTerminalUtilities(u32 isRemote, const tWString& hostName, nKVJOXT100::tStatus2& status);
  static iTerminalUtilities* createTerminalUtilities(nKVJOXT100::tStatus2& status) { return createTerminalUtilities(0, u"", status); }
  static void destroyTerminalUtilities(iTerminalUtilities* utilities, nKVJOXT100::tStatus2& status);  // null allowed; whatever the status holds
};
// The full names of all terminals of a device, appended. Host name "": this machine.
void QueryTerminals2(const tNString& hostName, const tCIWString& deviceName, const nKVVUX100::tGUID& device, u32 selector, u32 a, u32 b,
                     tVector<tNString>& names, nKVJOXT100::tStatus2& status);
}
