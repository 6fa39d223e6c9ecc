// The yearly calibration of a bank: a known voltage is measured, and if it reads right the bank keeps the date and the temperature.
// Only the bank of an OV-P4420 can be verified like this; those of the other devices refuse the opening with -200445.
#include <ctime>
#include "example.h"
#include "kvwez/calibrationData.h"
#include "kvwez/tCalibrationContext.h"
using namespace nExample;
using namespace nKVWEZ110;
using nKVVUX100::classOf, nKVVUX100::objectCast;

int main() {
  constexpr f64 kReference = 0.05, kRoomTemperature = 21;
  constexpr i32 kStore = 0, kDiscard = 1;
  constexpr u32 kLastExternal = 1;  // 0: the last self-calibration

  tHost host;
  tStatus2& status = host.status;
  const nKVVUX100::tGUID bank = host.network.addDevice(u"Oven", kOVP4420).banks[0];
  host.network.getModule(bank).inputs[0].signal = [](f64) { return kReference; };
  host.network.open(status);

  // A bank's calibration manager is reached through its open driver, which keeps it until `destroyCalibrationManager`.
  auto* client = objectCast<nKVWAJ120::iDriverClient>(nHostTest::openDriver(bank, status), status);
  if (!client) return host.finish(false);
  auto* broker =
      objectCast<nKVWEZ100::iCalibrationManagerBroker>(client->queryInterface(classOf<nKVWEZ100::iCalibrationManagerBroker>(), status), status);
  iCalibrationManager* manager = broker ? broker->createCalibrationManager(status) : nullptr;
  if (!manager) return host.finish(false);
  u32 session = 0;
  manager->openExternalCalibration(u"", session, status);  // the password; a new bank has none

  tUserTask task(status);
  task.add(u"OvenBank1/ai0", kAnalogInput, kVoltage);
  const std::vector<f64> volts = task.read(1);
  const bool hasPassed = !volts.empty() && std::abs(volts[0] - kReference) < 1e-6;
  if (!volts.empty())
    std::printf("A reference of %g mV reads %.4f mV: the bank has %s.\n", kReference * 1000, volts[0] * 1000, hasPassed ? "passed" : "failed");

  // The bank keeps the temperature with the date, which the close stores.
  tCalibrationContext entry;
  entry.setValue(kAcquisitionKind, kTemperatureEntry, status);
  entry.setValue(kReferenceValue, kRoomTemperature, status);
  auto* collector = objectCast<iCalibrationDataCollector>(manager->queryInterface(classOf<iCalibrationDataCollector>(), status), status);
  if (collector) collector->collectData(entry, status);
  manager->closeExternalCalibration(hasPassed && !status.isFatal() ? kStore : kDiscard, session, status);  // closes also after an error

  const std::time_t time = manager->getCalibrationDateAndTime(kLastExternal, status).seconds - kSecondsFrom1904To1970;
  const f64 temperature = manager->getCalibrationTemperature(kLastExternal, status);
  char date[32] = "";
  std::strftime(date, sizeof date, "%Y-%m-%d", std::gmtime(&time));
  std::printf("The bank now tells that it was calibrated on %s, at %g °C, and is due in %u months.\n", date, temperature,
              manager->getCalibrationInterval(status));
  broker->destroyCalibrationManager(status);
  return host.finish(hasPassed && temperature == kRoomTemperature && std::difftime(std::time(nullptr), time) < 600);
}
