#pragma once
#include "kvqrt5x/iFilterLineManager.h"
#include "tRouteExpert.h"

namespace nKVHARLEK_1_0 {
// The filter lines of a chassis segment. The family's chassis have none.
using tFilterLines = tHandle<&nKVQRT5X100::tFilterLineManagerFactory::destroyFilterLineManager>;
tFilterLines openFilterLines(iTaskFacade* task, const tDeviceIdentity& chassis, iTerminalUtilities& terminals, u32 segment, tStatus2& status);

class tSignalFilter {  // the digital filter of a clock or trigger that comes in on a line
 public:
  explicit tSignalFilter(const tFilterKeys& keys);
  void initialize(tZEBAttributeMap& attributes, tStatus2& status) {
    attributes.add(std::tie(enable, minimumPulseWidth, timebaseSource, timebaseRate, secondEnable), status);
  }
  void reserveLine(const tFilterLines& lines, tStatus2& status);  // of new filter lines; none: nothing
  // The group of terminals that the signal's route must pass, once its ends are set. Notes the lines at both.
  const char* locate(tInputRouteExpert& route, const tDeviceIdentity& chassis, iTerminalUtilities& terminals, u32 segment, tStatus2& status);
  void configure(const tFilterLines& lines, iAttribute& source, tStatus2& status);  // none: nothing

  tAttribute<u32> enable;
  tAttribute<f64> minimumPulseWidth;
  tAttribute<tCIWString> timebaseSource;
  tAttribute<f64> timebaseRate;
  tAttribute<u32> secondEnable;

 private:
  struct tLine {
    tGUID device;
    u32 key = kAllOnes;  // all ones: the onboard clock
  };
  tLine source, destination;
  u32 filterLine = kAllOnes;
};
}
