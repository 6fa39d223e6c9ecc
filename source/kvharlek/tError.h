#pragma once
#include "statusDescriptions.h"

namespace nKVHARLEK_1_0 {
class tError {  // an error with its report items; an earlier error in the status stays
 public:
  explicit tError(i32 code, std::source_location where = std::source_location::current()) : code(code), where(where) {}
  tError& at(const char* newSourceFile, i32 newLine) {  // where callers rely on a fixed location
    sourceFile = newSourceFile;
    line = newLine;
    return *this;
  }
  tError& property(u32 attributeID, u32 usage = kUsageProperty) {
    description.addPropertyReportItem(usage, attributeID);
    return *this;
  }
  // A number, a text, a GUID or a list of them; of GUIDs one item each.
  template <class T>
  tError& value(const T& value, u32 usage = kUsageValue) {
    if constexpr (std::is_same_v<T, tGUID>)
      description.addReportItem(usage, nKVJOXT100::tGUIDReportable(value), itemStatus);
    else if constexpr (std::is_convertible_v<const T&, std::string_view>)
      addValue(usage, toWide(value));
    else if constexpr (requires { typename T::value_type; } && !std::is_convertible_v<const T&, std::u16string_view>) {
      if constexpr (std::is_same_v<typename T::value_type, tGUID>)
        for (const tGUID& guid : value) this->value(guid, usage);
      else
        addValue(usage, tVector<tReported<typename T::value_type>>(value.begin(), value.end()));
    } else
      addValue(usage, tReported<T>(value));
    return *this;
  }
  tError& enumeration(u32 attributeID, i32 value, u32 usage = kUsageValue) {  // by its name; a negative one has none
    nKVOVX100::nKVHARLEK_1_0::addEnumValueOrNumberReportItem(usage, attributeID, value, description, itemStatus);
    return *this;
  }
  template <class T>
  tError& attribute(const tAttribute<T>& attribute, u32 propertyUsage = kUsageListedProperty, u32 valueUsage = kUsageValue) {  // requested value
    return pair(attribute.getID(), attribute.getRequestedValue(), propertyUsage, valueUsage);
  }
  template <class T>
  tError& conflicting(const tAttribute<T>& attribute, u32 valueUsage = kUsageConflictingValue) {  // coerced value
    return pair(attribute.getID(), attribute.getCoercedValue(), kUsageProperty, valueUsage);
  }
  template <class T>
  tError& allowed(u32 attributeID, const std::type_identity_t<T>& requested, const tVector<T>& values) {  // the value is not among these
    nKVOVX100::nKVHARLEK_1_0::tDiscreteRangeErrorDescription<T>::addPropertyIDItem(requested, attributeID, values, description, itemStatus);
    return *this;
  }
  template <class T>
  tError& outside(u32 attributeID, const T& requested, const std::type_identity_t<T>& minimum, const std::type_identity_t<T>& maximum) {
    return property(attributeID).value(requested, kUsageRequestedValue).value(maximum, kUsageMaximum).value(minimum, kUsageMinimum);
  }
  tError& header(u32 usage = kUsageHeader) {
    description.addHeader(usage, itemStatus);
    return *this;
  }
  tError& newline() {
    description.addNewline(itemStatus);
    return *this;
  }
  void raise(tStatus2& status) const;

 private:
  template <class T>
  using tNumber = std::conditional_t<std::is_floating_point_v<T>, f64,
                                     std::conditional_t<sizeof(T) == 8, u64, std::conditional_t<std::is_signed_v<T>, i32, u32>>>;
  template <class T>
  using tReported = typename std::conditional_t<std::is_arithmetic_v<T>, std::type_identity<tNumber<T>>, std::type_identity<tWString>>::type;

  template <class T>
  void addValue(u32 usage, const T& value) {
    nKVOVX100::nKVHARLEK_1_0::addValueReportItem(usage, value, description, itemStatus);
  }
  template <class T>
  tError& pair(u32 attributeID, const T& value, u32 propertyUsage, u32 valueUsage) {
    property(attributeID, propertyUsage);
    if constexpr (std::is_same_v<T, i32>)
      return enumeration(attributeID, value, valueUsage);
    else
      return this->value(value, valueUsage);
  }

  i32 code;
  std::source_location where;
  const char* sourceFile = nullptr;
  i32 line = 0;
  nKVOVX100::nKVHARLEK_1_0::tGenericStatusDescription description;
  i32 itemStatus = 0;  // an item without memory is left out
};

void addNameToError(u32 usage, const nKVJOXT100::iReportable& name, tStatus2& status);  // unless it names a channel or device already

// T: tCIWString, a channel's name, or tGUID, a device, or none yet. Errors raised while it exists tell the name.
template <class T>
class tNamingScope {
 public:
  tNamingScope(const T& channelOrDevice, tStatus2& status) : name(channelOrDevice), status(status), hadError(status.isFatal()) {}
  tNamingScope(const T&& temporary, tStatus2& status) = delete;  // the name is borrowed
  ~tNamingScope() {
    if (hadError || !status.isFatal()) return;
    i32 own = 0;  // without memory the error stays as it is
    if constexpr (std::is_same_v<T, tGUID>) {
      if (!name.isNull()) addNameToError(kUsageDevice, nKVJOXT100::tGUIDReportable(name), status);
    } else
      addNameToError(kUsageChannelName, nKVJOXT100::tIntrinsicTypeReportable<tWString>(name, own), status);
  }
  tNamingScope(const tNamingScope&) = delete;
  tNamingScope& operator=(const tNamingScope&) = delete;

 private:
  const T& name;
  tStatus2& status;
  bool hadError;
};
}
