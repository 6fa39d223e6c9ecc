#pragma once
#include "kvgufu/text.h"
#include "kvjoxt/iReportable.h"

namespace nKVJOXT100 {
// Writes the items of a description as bare values with semicolons between them. Other translators change what they need.
class tPlainTranslator : public iReportableTranslator, public iReportableTranslatorForEmptyContainers {
 public:
  void getPrefix(tWString&, i32&) override {}
  void beginItem(i32&) override {}
  void getSeparator(tWString& text, i32&) override { text += u"; "; }
  void getEmptyContainerText(tWString& text, i32&) override { text += u"-"; }
  void format(f64 value, tWString& text, i32&) override { text += formatWide("%.15g", value); }
  void format(i32 value, tWString& text, i32&) override { text += formatWide("%d", value); }
  void format(u32 value, tWString& text, i32&) override { text += formatWide("%u", value); }
  void format(u64 value, tWString& text, i32&) override { text += formatWide("%llu", static_cast<unsigned long long>(value)); }
  void format(const tWString& value, tWString& text, i32&) override { ((text += u"\"") += value) += u"\""; }
  void format(const nKVVUX100::tGUID& value, tWString& text, i32&) override { text += toWide(value.toString()); }
  void formatProperty(u32 propertyID, tWString& text, i32&) override { text += formatWide("property %u", propertyID); }
  void formatEnumValue(u32, i32 value, tWString& text, i32& status) override { format(value, text, status); }
};
}
