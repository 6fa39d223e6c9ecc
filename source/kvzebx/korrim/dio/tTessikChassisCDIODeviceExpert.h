#pragma once
#include "chassisLinePlaces.h"
#include "tBRXChassisCDIOImmedDigSettingsBuilder.h"
#include "tBRXChassisStatusCollectorSubExpert.h"
#include "tChassisServices.h"
#include "tQRT5CDIODeviceExpert.h"
#include "tSyncWatch.h"
#include "tTessikChassisDOPrimingSubExpert.h"

namespace nKVOVX100 {
class tBRXCartridgeDIODeviceExpert;

// The digital lines of a chassis, which lie in its modules. The host makes it by name, as the parent of their experts. Beyond the lines
// of any device it knows slots and segments, moves the lines of clocked outputs onto its own ports, primes outputs, and has what every
// task on a chassis has.
class tTessikChassisCDIODeviceExpert : public tQRT5CDIODeviceExpert {
 public:
  void initialize(iTaskFacade* newTask, IkojObjectEZPtr storedDevice, tStatus2& status) override;
  void analyzeChannels(tStatus2& status) override;
  void compile(tStatus2& status) override;
  tObject* queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override;
  using tQRT5CDIODeviceExpert::queryDeviceAttributePtr;
  iAttribute* queryDeviceAttributePtr(u32 id, tStatus2& status) override;
  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) override;

 private:
  using tPortBuilder = tBRXChassisCDIOImmedDigSettingsBuilder;

  nKVJWX100::tImmedDigSettingsBuilder* _createImmedDigSettingsBuilder(tStatus2& status) override;
  nKVJWX100::tDigChannelExpert* _createChannelExpert(tStatus2& status) override;
  tCDIOStreamBuilder* _createInputStreamBuilder(tStatus2& status) override;
  tCDIOStreamBuilder* _createChangeDetectionStreamBuilder(tStatus2& status) override;
  tCDIOStreamBuilder* _createOutputStreamBuilder(tStatus2& status) override;
  void _prepareImmedDigSettingsBuilder(tStatus2& status) override;
  void _computeStreamByteOffsets(tStatus2& status) override;
  void addPrimingOperations(tControlOperationAdder& adder, tStatus2& status) override;

  const tChassisRecord& getChassis() const { return *getDevice().product->chassis; }
  bool isClockedOutput() const { return ports->direction == tPortBuilder::kClockedOutput; }
  tVector<tBRXCartridgeDIODeviceExpert*> getModules(tStatus2& status) const;  // those with channels

  void describeSlots(tStatus2& status);
  void chooseSegment(tStatus2& status);
  void judgePorts(tStatus2& status);
  void refuseOnboardMemory(tStatus2& status) const;
  void remapLines(tStatus2& status);
  void moveLine(tLinePlace from, tLinePlace to, tStatus2& status);
  void tellSerialModules(tStatus2& status);
  void compilePriming(tStatus2& status);

  tPortBuilder* ports = nullptr;  // the framework's builder of immediate settings
  u32 segment = 0;
  bool areLinesOnChassisPorts = false;  // since an earlier compile moved them
  tBRXChassisStatusCollectorSubExpert flaggedChannels{kOutputStatus10728}, moduleStatus{kModuleStatus};
  tTessikChassisDOPrimingSubExpert priming;
  tChassisServices services;
  tSyncWatch syncWatch{"source/kvzebx/korrim/dio/tTessikChassisCDIODeviceExpert"};
};
}
