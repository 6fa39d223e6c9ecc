#pragma once
#include "kvqyel/expressions.h"
#include "names.h"

namespace nKVOVX100 {
// A link of a channel's chain of expressions: turns the resistance of a single gage into the ratio that a whole bridge would give.
class tSoftwareQuarterBridgeCompletionScaleExpression : public nKVQYEL200::iInputExpression {
 public:
  void setInputPtr(iInputExpression* value) { input = value; }  // not owned
  void setNominalResistance(f64 ohms) { nominalResistance = ohms; }

  nKVQYRL100::iScaler* createScaler(void* context, tStatus2& status) override {
    if (!input) status.setCode(kStatusNullReference, "kvovru");
    if (status.isFatal()) return nullptr;
    return nKVQYRL100::tScalerFactory::createSoftwareQuarterBridgeCompletionScaler(nominalResistance, input->createScaler(context, status), status);
  }

 private:
  iInputExpression* input = nullptr;
  f64 nominalResistance = 0.0;
};
}
