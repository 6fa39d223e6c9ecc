#pragma once
#include "kvduz/iPrimitiveSettingsManager.h"
#include "kvrvts/tCaseInsensitiveBasicString.h"
#include "kvwaj/iPrimitiveSupervisor.h"

namespace nKVDUZ220 {
struct tRoute {  // all that is set; an attribute ID of -1 means none
  u32 runtimePrimitiveID = kAllOnes;
  nKVVUX100::tGUID defaultDevice;
  tCIWString source;
  tVector<tCIWString> destinations;
  u32 signalModifiers = 0;                // 0 none, 2 inverted
  tNString passthroughTerminalGroupName;  // "FilterableInternalTrigger", "Segment1FilterableInternalTrigger"; "" for any way
  tNString preferredTriggerGroupName;
  u32 bounceOffPreferredTriggerGroup = 0;
  u32 errorOnIdenticalTerminals = 0;
  i32 polarityAttribute = -1;
  i32 sourceAttribute = -1;
  i32 destinationAttribute = -1;
};

// Makes one signal route. The order of calls: `initialize`, the setters, `compile`, the control operations, `release`. It may be changed and
// compiled again. The destructor calls nobody, so the manager may be gone before it; release first.
class tRouteSpecifier {
 public:
  tRouteSpecifier() = default;
  explicit tRouteSpecifier(nKVJOXT100::tStatus2&) {}
  tRouteSpecifier(const tRouteSpecifier&) = delete;
  tRouteSpecifier& operator=(const tRouteSpecifier&) = delete;

  // Gives the route a primitive ID that never changes, and that nobody has to give back.
  void initialize(iPrimitiveSettingsManager* settingsManager, nKVJOXT100::tStatus2& status);
  // The device of names that have none.
  void setDefaultDevice(const nKVVUX100::tGUID& device, nKVJOXT100::tStatus2& status);
  void setSource(const tCIWString& terminal, nKVJOXT100::tStatus2& status);
  void setSource(const nKVVUX100::tGUID& device, const tNString& localName, nKVJOXT100::tStatus2& status);
  void setDestination(const tCIWString& terminal, nKVJOXT100::tStatus2& status);
  void setDestination(const nKVVUX100::tGUID& device, const tNString& localName, nKVJOXT100::tStatus2& status);
  void setDestinations(const tVector<tCIWString>& terminals, nKVJOXT100::tStatus2& status);
  void setSignalModifiers(u32 modifiers, nKVJOXT100::tStatus2& status);
  void setPassthroughTerminalGroupName(const tNString& name, nKVJOXT100::tStatus2& status);
  void setPreferredTriggerGroupName(const tNString& name, nKVJOXT100::tStatus2& status);
  void bounceOffPreferredTriggerGroup(u32 flag, nKVJOXT100::tStatus2& status);
  void setErrorOnIdenticalTerminals(u32 flag, nKVJOXT100::tStatus2& status);
  // The attributes that an error of the route names.
  void attachAttributeToPolarity(i32 attributeID, nKVJOXT100::tStatus2& status);
  void attachAttributeToSource(i32 attributeID, nKVJOXT100::tStatus2& status);
  void attachAttributeToDestination(i32 attributeID, nKVJOXT100::tStatus2& status);
  void detachAttributeFromPolarity(nKVJOXT100::tStatus2& status);
  void detachAttributeFromSource(nKVJOXT100::tStatus2& status);

  // Gives the route to the manager. An unknown device: -200220, terminal: -299003; an end missing: -50104; equal ends, if refused: -50150.
  void compile(nKVJOXT100::tStatus2& status);
  // Ends the connection at once and takes the settings back. Does nothing where there are none.
  void release(nKVJOXT100::tStatus2& status);
  // From `compile` until `release`: the commit operation makes the connection, the uncommit operation ends it. A PFI line takes one source.
  bool expectsCommitControlOperation(nKVJOXT100::tStatus2& status) const;
  nKVWAJ100::tControlOperation getCommitControlOperation(nKVJOXT100::tStatus2& status) const;  // {ID, 1}
  bool expectsUncommitControlOperation(nKVJOXT100::tStatus2& status) const;
  nKVWAJ100::tControlOperation getUncommitControlOperation(nKVJOXT100::tStatus2& status) const;  // {ID, 4}

 private:
  tRoute route;
  iPrimitiveSettingsManager* manager = nullptr;  // not owned
  bool isAdded = false;                          // the manager holds the route's settings
};
}
namespace nHostTest {
tVector<nKVDUZ220::tRoute> takeCompiledRoutes();  // since the last call; sources and destinations fully qualified
tVector<nKVDUZ220::tRoute> getConnections();      // the routes that are made in the hardware now, in the order of their making
}
