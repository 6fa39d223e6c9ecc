#pragma once
#include "kvjoxt/reportables.h"
#include "names.h"

namespace nKVOVX100::nKVHARLEK_1_0 {
using nKVJOXT100::tStatus2Description;

// Report items for any description.
void addEnumPropertyReportItem(u32 usage, u32 propertyID, i32 value, tStatus2Description& description, i32& status);
void addEnumPropertyListReportItem(u32 propertyID, const tVector<i32>& values, tStatus2Description& description, i32& status);  // as allowed values
void addEnumValueOrNumberReportItem(u32 usage, u32 propertyID, i32 value, tStatus2Description& description, i32& status);  // negative: a plain u32
void addChannelNameToStatusDescription(tStatus2Description& description, const tWString& channelName, i32& status);        // unless it names one

// An item of one value or a list: f64, i32, u32, u64 or wide text.
template <class T>
void addValueReportItem(u32 usage, const T& value, tStatus2Description& description, i32& status) {
  description.addReportItem(usage, nKVJOXT100::tIntrinsicTypeReportable<T>(value, status), status);
}
template <class T>
void addValueReportItem(u32 usage, const tVector<T>& values, tStatus2Description& description, i32& status) {
  description.addReportItem(usage, nKVJOXT100::tIntrinsicTypeReportable<T>(values, status), status);
}
inline void addPropertyReportItem(u32 usage, u32 propertyID, tStatus2Description& description, i32& status) {
  description.addReportItem(usage, nKVJOXT100::tPropertyIDReportable(propertyID), status);
}

// Lack of memory for an item stays in the description: the status that carries it keeps its own code.
class tGenericStatusDescription : public tStatus2Description {
 public:
  void addF64ReportItem(u32 usage, f64 value) { addValueReportItem(usage, value, *this, status); }
  void addU32ReportItem(u32 usage, u32 value) { addValueReportItem(usage, value, *this, status); }
  void addStringReportItem(u32 usage, const tWString& value) { addValueReportItem(usage, value, *this, status); }
  void addPropertyReportItem(u32 usage, u32 propertyID) { nKVHARLEK_1_0::addPropertyReportItem(usage, propertyID, *this, status); }
  void addEnumPropertyReportItem(u32 usage, u32 propertyID, i32 value) {
    nKVHARLEK_1_0::addEnumPropertyReportItem(usage, propertyID, value, *this, status);
  }
  const tStatus2& getStatus() const { return status; }

 protected:
  tStatus2 status;
};

// Tells the user which value of a property was refused and which are allowed. T: i32 (an enumeration), f64, u32 or tCIWString.
template <class T>
class tDiscreteRangeErrorDescription : public tGenericStatusDescription {
 public:
  tDiscreteRangeErrorDescription(const T& requested, u32 propertyID, const tVector<T>& allowed, i32& status) {
    addPropertyIDItem(requested, propertyID, allowed, *this, status);
  }
  static void addPropertyIDItem(const T& requested, u32 propertyID, const tVector<T>& allowed, tStatus2Description& description, i32& status) {
    nKVHARLEK_1_0::addPropertyReportItem(kUsageProperty, propertyID, description, status);
    if constexpr (std::is_same_v<T, i32>) {
      nKVHARLEK_1_0::addEnumPropertyReportItem(kUsageRequestedValue, propertyID, requested, description, status);
      addEnumPropertyListReportItem(propertyID, allowed, description, status);
    } else if constexpr (std::is_same_v<T, tCIWString>) {
      addValueReportItem<tWString>(kUsageRequestedValue, requested, description, status);
      addValueReportItem(kUsageAllowedValues, tVector<tWString>(allowed.begin(), allowed.end()), description, status);
    } else {
      addValueReportItem(kUsageRequestedValue, requested, description, status);
      addValueReportItem(kUsageAllowedValues, allowed, description, status);
    }
  }
};

// Tells the user which value of a property was refused and between which limits it must lie. T: f64, u32 or u64.
template <class T>
class tContinuousRangeErrorDescription : public tGenericStatusDescription {
 public:
  tContinuousRangeErrorDescription(T requested, u32 propertyID, T minimum, T maximum, i32& status) {
    nKVHARLEK_1_0::addPropertyReportItem(kUsageProperty, propertyID, *this, status);
    addValueReportItem(kUsageRequestedValue, requested, *this, status);
    addValueReportItem(kUsageMaximum, maximum, *this, status);
    addValueReportItem(kUsageMinimum, minimum, *this, status);
  }
};

// Tells the user of two or more attributes whose values don't go together. A failure while adding one is kept for `getStatus`.
class tConflictingAttributesStatusDescription : public tStatus2Description {
 public:
  void addEnumAttribute(u32 propertyID, i32 value) {
    addPropertyReportItem(kUsageProperty, propertyID, *this, status);
    addEnumPropertyReportItem(kUsageConflictingValue, propertyID, value, *this, status);
  }
  void addU32Attribute(u32 propertyID, u32 value) { add(propertyID, value); }
  void addF64Attribute(u32 propertyID, f64 value) { add(propertyID, value); }
  void addU64Attribute(u32 propertyID, u64 value) { add(propertyID, value); }
  void addStringAttribute(u32 propertyID, const tWString& value) { add(propertyID, value); }
  const tStatus2& getStatus() const { return status; }

 private:
  template <class T>
  void add(u32 propertyID, const T& value) {
    addPropertyReportItem(kUsageProperty, propertyID, *this, status);
    addValueReportItem(kUsageConflictingValue, value, *this, status);
  }
  tStatus2 status;
};

// Sets the code with a description that names the attribute; 0 sets nothing.
void setStatusWithPropertyID(u32 attributeID, i32 code, const char* sourceFile, i32 line, tStatus2& status);
}
