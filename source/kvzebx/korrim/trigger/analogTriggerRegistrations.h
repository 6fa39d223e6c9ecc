#pragma once
#include "expertInterfaces.h"

// What an analog trigger of a chassis tells the comparator of a module. The attributes stay the chassis's; the module reads them when it
// compiles, and writes back what its codes really stand for.
namespace nKVOVX100 {
struct tAnalogTriggerRegistration {  // an edge, a level or a window
  const iBRXChassisTriggerSubExpert* key;
  tAttribute<i32>* type;  // of the holder
  tAttribute<tCIWString>* source;
  tAttribute<f64>*limit, *secondLimit;  // level and hysteresis; of a window top and bottom
  tAttribute<i32>*when, *coupling;      // `when`: the slope of an edge, else the condition
};

struct tAnalogMultiEdgeRegistration {  // each list has an entry for each of the sources
  const iBRXChassisTriggerSubExpert* key;
  tAttribute<i32>* type;
  tAttribute<tCIWString>* sources;
  tAttribute<tVector<f64>>*levels, *hystereses;
  tAttribute<tVector<i32>>*slopes, *couplings;
};
}
