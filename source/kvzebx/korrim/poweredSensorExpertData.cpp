#include "capabilityLookups.h"
#include "codeTable.h"
#include "expertInterfaces.h"
#include "numbers.h"

namespace nKVOVX100 {
namespace {
enum tPowerKind : i32 { kDCPower = 3, kACAndDCPower, kACPower };
constexpr tCodeRow<i32> kPowerKinds[] = {{kDC, kDCPower}, {kACAndDC, kACAndDCPower}, {kAC, kACPower}};

bool isSameSupply(const tPoweredSensorEntry& a, const tPoweredSensorEntry& b, tStatus2& status) {
  return a.kind == b.kind && tScaledDecimalRange::areEqual(a.voltage, b.voltage, status);
}
}

// Reads a product's table of sensor supplies for the writable attributes of its device. Each model has its own codes for the voltages.
// Without a table every call gives -50004; what the table lacks -50003.
class tBasePoweredSensorExpertData : public virtual iPoweredSensorExpertData {
 public:
  void initialize(const tProductDescriptor* newProduct, tStatus2& status) override {
    if (!status.isFatal()) product = newProduct;
  }

  u32 getEntryIndex(const tPoweredSensorEntry& entry, tStatus2& status) override {
    const auto entries = getEntries(status);
    for (u32 i = 0; i < entries.size(); ++i)
      if (isSameSupply(entries[i], entry, status)) return i;
    status.setCode(kStatusNotSupportedValue, "kvovru");
    return 0;
  }

  tPoweredSensorEntry getEntry(u32 index, tStatus2& status) override {
    const auto entries = getEntries(status);
    if (index < entries.size()) return entries[index];
    status.setCode(kStatusNotSupportedValue, "kvovru");
    return {};
  }

  void selectEntry(f64& voltage, i32& powerType, tPoweredSensorEntry& entry, tStatus2& status) override {
    const auto entries = getEntries(status);
    if (status.isFatal()) return;
    const auto kind = static_cast<u32>(codeOf(kPowerKinds, powerType, kStatusNotSupportedValue, status));
    const tTolerantF64 wanted{voltage, getTolerance()};
    const auto found = std::ranges::find_if(entries, [&](const tPoweredSensorEntry& one) {
      return one.kind == kind && wanted >= one.voltage.minimum.toF64() && wanted <= one.voltage.maximum.toF64();
    });
    if (status.isFatal() || found == entries.end()) {
      entry = {};
      powerType = kDC;
      voltage = 0.0;
      return;
    }
    entry = *found;
    entry.code = getCode(std::clamp(voltage, entry.voltage.minimum.toF64(), entry.voltage.maximum.toF64()), entry, status);
    voltage = entry.value = getVoltage(entry.code, entry, status);
  }

 protected:
  virtual u32 getCode(f64 voltage, const tPoweredSensorEntry& entry, tStatus2& status) = 0;
  virtual f64 getTolerance() const { return kEqualityTolerance; }  // V beside an entry's limits

  std::span<const tPoweredSensorEntry> getEntries(tStatus2& status) const {
    return hasTable(status) ? product->poweredSensors->entries : std::span<const tPoweredSensorEntry>();
  }
  bool hasTable(tStatus2& status) const {
    if (!product || !product->poweredSensors) status.setCode(kStatusNullReference, "kvovru");
    return !status.isFatal();
  }

  const tProductDescriptor* product = nullptr;
};

// The codes of the OV-P4410 count down from the highest voltage; a sensor never gets more than was asked for.
class tOVP4410PoweredSensorExpertData : public tBasePoweredSensorExpertData {
 public:
  u32 getChannelIndex(const tChannelRecord& channel, tStatus2& status) override {
    if (!hasTable(status)) return 0;
    const tChannelRecord* found = product->channels ? findNamedRecord(product->channels->analogInputs, channel.name, status) : nullptr;
    if (found) return static_cast<u32>(found - product->channels->analogInputs.data());
    status.setCode(kStatusNotSupportedValue, "kvovru");
    return 0;
  }
  f64 getVoltage(u32 code, const tPoweredSensorEntry& entry, tStatus2& status) override {
    return isOwnSupply(entry, status) ? kHighest - code * kStep : 0.0;
  }

 private:
  static constexpr tPoweredSensorEntry kSupply{kDCPower, {{5}, {24}}};
  static constexpr f64 kHighest = kSupply.voltage.maximum.toF64(), kStep = 0.022536;  // V

  u32 getCode(f64 voltage, const tPoweredSensorEntry& entry, tStatus2& status) override {
    return isOwnSupply(entry, status) ? ceilToU32((kHighest - voltage) / kStep) : 0;
  }
  f64 getTolerance() const override { return kStep; }
  bool isOwnSupply(const tPoweredSensorEntry& entry, tStatus2& status) const {
    if (hasTable(status) && !isSameSupply(entry, kSupply, status)) status.setCode(kStatusNotSupportedValue, "kvovru");
    return !status.isFatal();
  }
};
}
KV_REGISTER_ABSTRACT_CLASS(nKVOVX100::tBasePoweredSensorExpertData);
KV_REGISTER_CLASS(nKVOVX100::tOVP4410PoweredSensorExpertData);
