#pragma once
// What kvovru does without a task. Compiles as C, too, which has no use for the functions that take strings of the host.
#include "kvgufu/tStatusRecord.h"

#ifdef __cplusplus
#include "kvgufu/tJZGUID.h"
#include "kvgufu/tString.h"

// Takes the names that `queryDUZTerminals` finds, one at a time, during that call. It stays the caller's.
class iTerminalCallback {
 public:
  virtual ~iTerminalCallback() = default;
  virtual void takeTerminal(const tNString& name, tStatusRecord& status) = 0;  // an error ends the list and reaches the caller
};

extern "C" {
#else
typedef struct tJZGUID {
  uint32_t data1;
  uint16_t data2, data3;
  uint8_t data4[8];
} tJZGUID;
#endif

// No function keeps a pointer or gives memory that the caller must free; only a routing session needs to be ended.
// A status record goes in and out: with an error in it a function does nothing, a warning gives way to an error. It may be null.
// So after an error a session is ended with a fresh record, or with null.
// A code below 0 is an error, one above 0 a warning. The common ones:
//   -200220  the host's configuration has no device or module of that name or GUID
//   -201190  the device can't be reached; from the two functions for resets -201250
//   -200152  a device's name, "Dev1", is given for a module's
//   -229852  no such session; -229851 no such route in it; -224623 it has no routes; -224626 its routes are committed
//    -50004  a pointer is null; -50352 no memory

// Devices, by their GUID in the host's configuration. The host hands that to the tools that it starts; `addSimulatedDevice`
// (kvsimulated.h) tells that of a simulated device.
void doesDeviceNeedReset(const tJZGUID* device, uint32_t* answer, tStatusRecord* status);  // a device that can't tell: 0
void deviceReset(const tJZGUID* device, tStatusRecord* status);
void getDeviceNameSize(const tJZGUID* device, uint32_t* size, tStatusRecord* status);  // characters without the NUL

// Routes between terminals. A session keeps its routes, makes them at `commit` and takes them down at `uncommit` or with its end.
uint32_t createRoutingSession(tStatusRecord* status);  // 0: none
void destroyRoutingSession(uint32_t session, tStatusRecord* status);
void removeRoute(uint32_t session, uint32_t route, tStatusRecord* status);  // not while they are committed
void commit(uint32_t session, tStatusRecord* status);
void uncommit(uint32_t session, tStatusRecord* status);

// The EEPROM of a module, by the module's name, "Dev1Bank1". The result is the status code. A module of the family has 1024 bytes; a range that
// goes beyond them gives -50013. Two writers at once must take turns: a call sees nothing of what another one writes meanwhile.
// `writeEEPROM` only writes its byte. `writeEEPROM_MultiByte` and `setEEPROM` also renew the checksum of each calibration section in which they
// have written; if a write fails, they put the old bytes back. Elsewhere a wrong checksum stays, and goes on to tell of damage: a warning, 200045 to
// 200047. With a count of 0 `writeEEPROM_MultiByte` renews them all, over whatever stands there, and so seals what `writeEEPROM` wrote.
// After a write that was cut off, write again: one checksum byte can't notice every mixture of old and new bytes.
// Bring-up and calibration refuse a module whose header is damaged. These functions still reach it and can put the old bytes back; there they
// renew no checksum, and that of the header itself never.
// Tasks use the copy that the host made when the module came up: calibration constants written here reach them after the next bring-up.
int32_t writeEEPROM(const char* module, uint32_t address, uint8_t value);
int32_t writeEEPROM_MultiByte(const char* module, uint32_t start, const uint8_t* bytes, uint32_t count);
int32_t readEEPROM(const char* module, uint32_t address, uint8_t* value);
int32_t readEEPROM_MultiByte(const char* module, uint32_t address, uint8_t* buffer, uint32_t count);
int32_t setEEPROM(const char* module, uint32_t address, const uint8_t* value);  // one byte

// Firmware and messages, by the device's name. The status code goes in and out like a record; it may be null.
void downloadFlash(const char* device, int32_t region, const uint8_t* data, uint32_t size, int32_t* status);
void forceBootstrapUpdate(const char* device, int32_t* status);
void forceFirmwareUpdate(const char* device, int32_t* status);
void sendBrindleMessage(const char* device, uint8_t header, uint16_t word1, uint16_t word2, uint16_t word3, uint16_t payloadLength,
                        uint16_t replyLength, const uint8_t* payload, uint8_t* reply, int32_t* status);  // reply: may be null

#ifdef __cplusplus
// Into the room that `name` has reserved, as `getDeviceNameSize` tells; too little: -229862.
void getDeviceNameByGUID(const tJZGUID* device, tWString* name, tStatusRecord* status);
// Terminals by full names, "/Dev1/PFI0", or by device and local name, "PFI0". Not while the session is committed. Only `commit` finds out
// whether they exist.
// `modifiers`: 0, or 2 to invert the signal. `route` takes the number for `removeRoute`; it may be null.
void addRoute(uint32_t session, const tWString& source, const tWString& destination, uint32_t modifiers, uint32_t* route, tStatusRecord* status);
void addRouteWithGUID(uint32_t session, const tJZGUID* sourceDevice, const tNString& source, const tJZGUID* destinationDevice,
                      const tNString& destination, uint32_t modifiers, uint32_t* route, tStatusRecord* status);
// The full names of the terminals of all devices for which the host has a list. `selector` goes to the host as it is; the stand-in ignores it.
void queryDUZTerminals(uint32_t selector, iTerminalCallback* callback, tStatusRecord* status);
}
#endif
