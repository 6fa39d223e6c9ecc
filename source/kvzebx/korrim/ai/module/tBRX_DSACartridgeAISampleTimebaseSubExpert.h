#pragma once
#include "tModuleTiming.h"

namespace nKVOVX100 {
// The oversample clock of a delta-sigma module, from which its converters and its sample clock run. That clock owns it. It is the module's
// own oscillator unless the chassis names another, and passes the slot's export line either way.
class tBRX_DSACartridgeAISampleTimebaseSubExpert {
 public:
  tBRX_DSACartridgeAISampleTimebaseSubExpert(const tModuleTiming& timing, tStatus2& status);  // `timing` outlives it
  void prepare(tStatus2& status);                                                             // fills in what the chassis has left open
  f64 getRate(tStatus2& status) { return rate.getValue(status); }
  void compile(tStatus2& status);

 private:
  tAttribute<tCIWString>& getRoutedSource() { return timing.timebases.hasReferenceClock ? referenceSource : source; }
  void setDefaultSource(tAttribute<tCIWString>& attribute, std::u16string_view terminal, tStatus2& status) const;
  void validateOversampleSource(tCIWString& terminal, tCIWString& exportLine, tStatus2& status);
  bool isInternal(tStatus2& status);
  void compileExportRoute(const tCIWString& terminal, tStatus2& status);

  const tModuleTiming& timing;
  tAttribute<i32> edge{kSampleTimebaseEdge};
  tAttribute<f64> rate{kSampleTimebaseRate}, referenceRate{kReferenceTimebaseRate};
  tAttribute<tCIWString> source{kSampleTimebaseSource}, referenceSource{kReferenceTimebaseSource};
  tAttribute<tVector<tCIWString>> exports{kSampleTimebaseExports};
};
}
