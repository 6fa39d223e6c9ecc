#pragma once
#include "dmaAdaptors.h"
#include "tChangeDetectionLanes.h"
#include "tQRT5CDIOInputStreamSettingsBuilder.h"
#include "tQRT5CDIOOutputStreamSettingsBuilder.h"
#include "tQRT5ProgIOChangeDetectionStreamSettingsBuilder.h"

// The three timed streams on a chassis, whose lines lie in the modules of its segments. Its device expert makes them by name.
namespace nKVOVX100 {
// Input lines by DMA: each segment's share of a sample comes through an adaptor. With change detection it has the lanes' settings too.
class tTessikChassisCDIOInputStreamSettingsBuilder : public tQRT5CDIOInputStreamSettingsBuilder {
 public:
  void compile(tStatus2& status) override;
  void removeAllSettingsFromRuntime(tStatus2& status) override;
  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) override;
  u32 getRawDataWidth(tStatus2& status) const override;

 private:
  void setUp(tStatus2& status) override;
  void compileChangeDetection(tVector<tChangeMasks> byPort, tStatus2& status) override { lanes.compile(std::move(byPort), segmentIndex, status); }

  tDMAAdaptorList adaptors;
  tChangeDetectionLanes lanes{"source/kvzebx/korrim/dio/tTessikChassisCDIOInputStreamSettingsBuilder", tChangeDetectionLanes::tOrder::kLastLaneFirst};
};

// Output lines by DMA: those of parallel modules through the chassis's own ports, those of serial modules through adaptors.
class tTessikChassisCDIOOutputStreamSettingsBuilder : public tQRT5CDIOOutputStreamSettingsBuilder {
 public:
  void compile(tStatus2& status) override;
  void removeAllSettingsFromRuntime(tStatus2& status) override;
  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) override;
  u32 getRawDataWidth(tStatus2& status) const override;
  u32 getFirstAdaptorID() const { return adaptors.getFirstID(); }  // all ones: none

 private:
  u32 getDeviceBufferSamples() const override;
  u32 getDeviceBufferBytes() const override;

  tDMAAdaptorList adaptors;
};

// Change detection without a buffer: the settings of all lanes together are the task's stream.
class tTessikChassisProgIOChangeDetectionStreamSettingsBuilder : public tQRT5ProgIOChangeDetectionStreamSettingsBuilder {
 public:
  void removeAllSettingsFromRuntime(tStatus2& status) override;
  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) override { lanes.addControlOperations(code, adder, status); }

 private:
  void setUp(tStatus2& status) override;
  void compileStreamSettings(tStatus2& status) override;
  void compileChangeDetection(tVector<tChangeMasks> byPort, tStatus2& status) override { lanes.compile(std::move(byPort), segmentIndex, status); }

  tChangeDetectionLanes lanes{"source/kvzebx/korrim/dio/tTessikChassisProgIOChangeDetectionStreamSettingsBuilder",
                              tChangeDetectionLanes::tOrder::kFirstLaneFirst};
};

// The samples that the chassis's memory holds for output lines: half as many when a segment needs its even port, beside the odd one.
u32 getOutputBufferSamples(const tCDIODeviceCapabilities& chassis, const nKVJWX100::tLineTree& lines);
}
