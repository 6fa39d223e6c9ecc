#pragma once
#include "kvvux/streams.h"
#include "kvvux/tGUID.h"

namespace nKVJOXT100 {
class iReportableTranslator {  // renders values as text; each `format` appends
 public:
  virtual ~iReportableTranslator() = default;
  virtual void getPrefix(tWString& text, i32& status) = 0;
  virtual void beginItem(i32& status) = 0;
  virtual void getSeparator(tWString& text, i32& status) = 0;
  virtual void format(f64 value, tWString& text, i32& status) = 0;
  virtual void format(i32 value, tWString& text, i32& status) = 0;
  virtual void format(u32 value, tWString& text, i32& status) = 0;
  virtual void format(u64 value, tWString& text, i32& status) = 0;
  virtual void format(const tWString& value, tWString& text, i32& status) = 0;
  virtual void format(const nKVVUX100::tGUID& value, tWString& text, i32& status) = 0;
  virtual void formatProperty(u32 propertyID, tWString& text, i32& status) = 0;
  virtual void formatEnumValue(u32 propertyID, i32 value, tWString& text, i32& status) = 0;
};
class iReportableTranslatorForEmptyContainers {  // a translator may offer this too
 public:
  virtual ~iReportableTranslatorForEmptyContainers() = default;
  virtual void getEmptyContainerText(tWString& text, i32& status) = 0;
};

// The value of one item of a description, which keeps a clone of it.
class iReportable : public virtual nKVVUX100::iCloneableExternalizable {
 public:
  virtual void toString(iReportableTranslator& translator, tWString& text, i32& status) const = 0;  // appends
  virtual bool equals(const iReportable& other, i32& status) const = 0;                             // another class: false and -89000
};

// The text of an item that is a list; `format(value)` appends one value.
template <class T, class tFormat>
void describeValues(const tVector<T>& values, iReportableTranslator& translator, tWString& text, i32& status, const tFormat& format) {
  if (status < 0) return;
  translator.getPrefix(text, status);
  translator.beginItem(status);
  if (values.empty())
    if (auto* forEmpty = dynamic_cast<iReportableTranslatorForEmptyContainers*>(&translator)) forEmpty->getEmptyContainerText(text, status);
  for (std::size_t i = 0; i < values.size(); ++i) {
    if (i > 0) translator.getSeparator(text, status);
    format(values[i]);
  }
  text.checkAllocation(status);
}
}
