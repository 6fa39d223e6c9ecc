/*
 * Makes test products by copying a model's descriptor, records and defaults, then changing the
 * copies. The base constructor redirects the descriptor's pointers to those copies before the
 * derived constructors run, so their edits show through the descriptor. The finished variants are
 * statics, built together at the first `get` and shared by later callers.
 */
#include "testProducts.h"
#include "testKinds.h"

namespace nHostTest {
namespace {
constexpr u32 kModelChassis = 0x7945, kModelBank = 0x7944;

// The number must be one that the tables have, as the result is dereferenced at once and the
// status is dropped.
const tProductDescriptor& findModel(u32 productNumber) {
  i32 status = 0;
  return *findProductDescriptor(productNumber, status);
}

template <class tRecord>
void ownRecord(const tRecord*& record, tRecord& copy) {  // a record that the model lacks stays absent
  if (!record) return;
  // Copy first: once `record` points at `copy`, the model's values can't be reached through it.
  copy = *record;
  record = &copy;
}

struct tTestChassis : tProductVariant {
  tTestChassis() : tProductVariant(kModelChassis, tTestProducts::kChassis, "Test chassis") {
    static constexpr const char* kModules[] = {"Test module"};
    chassis.modules = kModules;
    addOutputsToChassis(*this);
    addCountersToChassis(*this);
    addLinesToChassis(*this);
  }
};

struct tBareModule : tProductVariant {  // a bank of the test chassis, without its analog inputs
  tBareModule(u32 productNumber, const char* name) : tProductVariant(kModelBank, productNumber, name) {
    product.analogInput = nullptr;
    // The right side is built before the assignment, so the registrar still comes from the model;
    // fields not named here return to their initial values.
    channels = {.routableRegistrar = channels.routableRegistrar};
    processor.chassisProduct = tTestProducts::kChassis;
    processor.chassisModel = "Test chassis";
    calibration.inputConstants = nullptr;
    // This drops the model's defaults, and with them the number that the base constructor set, so
    // it is given again.
    defaults = {.productNumber = productNumber};
  }
};
struct tTestModule : tBareModule {
  tTestModule() : tBareModule(tTestProducts::kModule, "Test module") {
    addOutputsToModule(*this);
    addCountersToModule(*this);
    addLinesToModule(*this);
  }
};
struct tDeltaSigmaModule : tBareModule {
  tDeltaSigmaModule() : tBareModule(tTestProducts::kDeltaSigmaModule, "Test delta-sigma module") { addDeltaSigmaOutputsToModule(*this); }
};
}

tProductVariant::tProductVariant(u32 modelNumber, u32 productNumber, const char* name)
    : tProductVariant(findModel(modelNumber), *findDefaults(modelNumber), productNumber, name) {}

tProductVariant::tProductVariant(const tProductDescriptor& model, const tAttributeDefaults& modelDefaults, u32 productNumber, const char* name)
    : product(model), defaults(modelDefaults) {
  product.productNumber = defaults.productNumber = productNumber;
  if (name) product.name = product.model = name;
  ownRecord(product.channels, channels);
  ownRecord(product.chassis, chassis);
  ownRecord(product.processor, processor);
  ownRecord(product.calibration, calibration);
}

const tProductVariant& tTestProducts::get(u32 productNumber) {
  static const tTestChassis chassis;
  static const tTestModule module;
  static const tDeltaSigmaModule deltaSigma;
  if (productNumber == kChassis) return chassis;
  if (productNumber == kModule) return module;
  // Any number other than the first two ends here.
  return deltaSigma;
}

// Made before any test can put a variant in front of their models.
[[maybe_unused]] static const tProductVariant& kMadeEarly = tTestProducts::get(tTestProducts::kChassis);
}
