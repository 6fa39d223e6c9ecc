#pragma once
#include "kvjoxt/iReportable.h"

namespace nKVJOXT100 {
// An item of an error report that names an attribute; the translator makes a text of its ID.
class tPropertyIDReportable : public iReportable {
 public:
  explicit tPropertyIDReportable(u32 propertyID = 0) : propertyID(propertyID) {}
  u32 getPropertyID() const { return propertyID; }
  void toString(iReportableTranslator& translator, tWString& text, i32& status) const override;
  bool equals(const iReportable& other, i32& status) const override;
  nKVVUX100::iCloneable* clone(i32& status) const override;
  void writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const override;
  void readExternal(nKVVUX100::iObjectReader& reader, i32& status) override;

 private:
  u32 propertyID;
};

class tEnumPropertyReportable : public iReportable {  // values of an enumerated property, printed by their names
 public:
  tEnumPropertyReportable() = default;
  tEnumPropertyReportable(u32 propertyID, i32 value, i32& status);
  tEnumPropertyReportable(u32 propertyID, const tVector<i32>& values, i32& status);
  u32 getPropertyID() const { return propertyID; }
  const tVector<i32>& getValues() const { return values; }
  void toString(iReportableTranslator& translator, tWString& text, i32& status) const override;
  bool equals(const iReportable& other, i32& status) const override;
  nKVVUX100::iCloneable* clone(i32& status) const override;
  void writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const override;
  void readExternal(nKVVUX100::iObjectReader& reader, i32& status) override;

 private:
  u32 propertyID = 0;
  tVector<i32> values;
};

// An item of an error report that names a device; the translator looks up its name.
class tGUIDReportable : public iReportable {
 public:
  explicit tGUIDReportable(const nKVVUX100::tGUID& guid = {}) : guid(guid) {}
  const nKVVUX100::tGUID& getGUID() const { return guid; }
  void toString(iReportableTranslator& translator, tWString& text, i32& status) const override;
  bool equals(const iReportable& other, i32& status) const override;
  nKVVUX100::iCloneable* clone(i32& status) const override;
  void writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const override;
  void readExternal(nKVVUX100::iObjectReader& reader, i32& status) override;

 private:
  nKVVUX100::tGUID guid;
};
}
