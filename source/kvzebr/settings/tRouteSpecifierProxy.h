#pragma once
#include "kvduz/tRouteSpecifier.h"
#include "names.h"
#include "tSettings.h"
#include <memory>

namespace nKVOVR100 {
class tRouteSpecifierProxy;

// Takes the routes that only the runtime can settle, and shares them with whoever made them. `tDeferredRoutingSettings` is one.
class iDeferredRouteSpecifierCollector {
 public:
  virtual ~iDeferredRouteSpecifierCollector() = default;
  virtual void addRouteSpecifier(const std::shared_ptr<tRouteSpecifierProxy>& route, tStatus2& status) = 0;  // once
  virtual void removeRouteSpecifier(const std::shared_ptr<tRouteSpecifierProxy>& route, tStatus2& status) = 0;
  virtual void clearRouteSpecifiers(tStatus2& status) = 0;
};

template <class T>
struct tTrackedValue {
  void assign(const T& value) {
    initial = current = value;
    isSet = 1;
  }
  bool allocationFailed() const noexcept requires tHasAllocationFlag<T> { return initial.allocationFailed() || current.allocationFailed(); }
  void writeExternal(iObjectWriter& writer, i32& status) const;  // the current value and whether it is set
  void readExternal(iObjectReader& reader, i32& status);
  T initial{}, current{};  // as set, and as the device fills it in
  u8 isSet = 0;
};

struct tRouteOperations {
  std::optional<tControlOperation> commit, uncommit;
};

// Stands in for a route specifier while terminals hold "?" for what only the device knows: keeps the settings, travels with them, and
// replays them on a real one. Owned by shared pointers.
class tRouteSpecifierProxy : public virtual nKVVUX100::iExternalizable, public std::enable_shared_from_this<tRouteSpecifierProxy> {
 public:
  static auto fields(auto& r) {
    return tieFields(r.destinations, r.defaultDevice, r.source, r.signalModifiers, r.preferredTriggerGroupName, r.bouncesOffPreferredTriggerGroup,
                     r.polarityAttribute, r.sourceAttribute, r.destinationAttribute, r.passthroughTerminalGroupName, r.errorOnIdenticalTerminals);
  }
  static constexpr char16_t kPlaceholder = u'?';
  static bool containsPlaceholder(const tCIWString& terminal) { return terminal.find(kPlaceholder) != tCIWString::npos; }

  void setPrimitiveSettingsManager(iSettingsHost* newManager) { manager = newManager; }  // neither is owned
  void attachCollector(iDeferredRouteSpecifierCollector* newCollector) { collector = newCollector; }

  // A realized proxy passes all calls on to its route specifier, another one keeps them in mind.
  void setDefaultDevice(const tGUID& device, tStatus2& status);
  void setSource(const tCIWString& terminal, tStatus2& status);
  void setDestination(const tCIWString& terminal, tStatus2& status);
  void setDestinations(const tVector<tCIWString>& terminals, tStatus2& status);
  void setSignalModifiers(u32 modifiers, tStatus2& status);
  void setPassthroughTerminalGroupName(const tNString& name, tStatus2& status);
  void setErrorOnIdenticalTerminals(u32 flag, tStatus2& status);
  void attachAttributeToPolarity(i32 attributeID, tStatus2& status);
  void attachAttributeToSource(i32 attributeID, tStatus2& status);
  void attachAttributeToDestination(i32 attributeID, tStatus2& status);
  void detachAttributeFromPolarity(tStatus2& status);
  void detachAttributeFromSource(tStatus2& status);
  void compile(tStatus2& status);
  void release(tStatus2& status);

  void createRouteSpecifier(tStatus2& status);  // realizes it
  bool isRealized() const { return realized && route; }
  nKVDUZ220::tRouteSpecifier* getRouteSpecifier() const { return route.get(); }  // null: none yet

  // For supervisors, which leave it unrealized: later settings are kept and replayed at the next time.
  void resolvePlaceholders(const tWString& sourceText, const tWString& destinationText, tStatus2& status);  // the first "?" of each terminal
  void restorePlaceholders(tStatus2& status);
  bool isSourceOpen() const { return containsPlaceholder(source.initial); }
  bool isDestinationOpen() const;
  tRouteOperations materializeAndCompile(iSettingsHost* newManager, tStatus2& status);
  void dropRouteSpecifier();  // before the manager behind it goes; the route is pending again

  void writeExternal(iObjectWriter& writer, i32& status) const override;
  void readExternal(iObjectReader& reader, i32& status) override;

  bool isPending = false, isReleased = false;  // what to do with the route at run time

 private:
  template <class T, class A>
  void set(tTrackedValue<T>& value, std::type_identity_t<A> newValue, void (nKVDUZ220::tRouteSpecifier::*apply)(A, tStatus2&), tStatus2& status);
  void makeRouteSpecifier(iSettingsHost* newManager, tStatus2& status);
  void applyTrackedSettings(tStatus2& status);
  void collect(bool isCompiled, tStatus2& status);
  void checkStatus(i32& status) const;

  std::unique_ptr<nKVDUZ220::tRouteSpecifier> route;
  bool realized = false;
  iSettingsHost* manager = nullptr;
  iDeferredRouteSpecifierCollector* collector = nullptr;
  tVector<tTrackedValue<tCIWString>> destinations;
  tTrackedValue<tGUID> defaultDevice;
  tTrackedValue<tCIWString> source;
  tTrackedValue<u32> signalModifiers;
  tTrackedValue<tNString> preferredTriggerGroupName, passthroughTerminalGroupName;
  tTrackedValue<u8> bouncesOffPreferredTriggerGroup, errorOnIdenticalTerminals;
  tTrackedValue<i32> polarityAttribute, sourceAttribute, destinationAttribute;  // IDs; -1: none
};
}
