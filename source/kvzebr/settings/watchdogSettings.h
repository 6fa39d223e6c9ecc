#pragma once
#include "settingsRecords.h"

namespace nKVOVR100 {
// Sets the watchdog timer of a chassis; the supervisor tells whether it has expired. The watchdog's device expert fills it.
struct tBRXChassisWatchdogSettings : tSettings<tBRXChassisWatchdogSettings> {
  static auto fields(auto& s) { return tieFields(s.timeout, s.watchdog12381, s.counterStates, s.identifier); }
  u32 timeout = 0;  // ticks of the watchdog's timebase; 0: none
  u32 watchdog12381 = 0;
  tVector<u8> counterStates;  // for each counter of the chassis what it does at the expiration: 0, 1, or 2 for no change
  tGeneralIdentifier identifier;
};

// The states that outputs and lines take at the expiration. The watchdog's device expert fills it; the supervisor, in this process, writes them by
// hidden tasks.
struct tBRXChassisWatchdogTaskCreationSettings : tSettings<tBRXChassisWatchdogTaskCreationSettings> {
  static auto fields(auto& s) {
    return tieFields(s.currentChannels, s.currents, s.voltageChannels, s.voltages, s.tristateLines, s.lines, s.lineStates, s.watchdogID);
  }
  tVector<tWString> currentChannels;
  tVector<f64> currents;
  tVector<tWString> voltageChannels;
  tVector<f64> voltages;
  tVector<tWString> tristateLines, lines;
  tVector<u32> lineStates;
  u32 watchdogID = kAllOnes;
};

// The codes that a delta-sigma module puts out at the expiration. `tBRXCartridgeAO_DSAWatchdogDeviceSubExpert` fills it.
struct tBRXCartridgeAO_DSAWatchdogSettings : tSettings<tBRXCartridgeAO_DSAWatchdogSettings> {
  static auto fields(auto& s) { return tieFields(s.calibrationWords, s.expirationCodes, s.identifier, s.managerPool, s.module, s.batchID); }
  tVector<i32> calibrationWords;
  tVector<u32> expirationCodes;  // of the converter, for each channel
  tGeneralIdentifier identifier, managerPool;
  tModulePrimitivesRecord module;
  u32 batchID = kAllOnes;
};

// For the supervisor that has a chassis keep messages for the expiration of its watchdog. `tWatchdogTaskInteractionSubExpert` fills it.
struct tBrindleMessagePersistenceSettings : tSettings<tBrindleMessagePersistenceSettings> {
  static auto fields(auto& s) { return tieFields(s.device); }
  tGUID device;
};
}
