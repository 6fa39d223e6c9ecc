#pragma once
#include "kvgufu/types.h"

extern "C" {
// Error record of every call and text buffer of the library's JSON functions: ONE type for both.
struct tJsonTextBuffer {
  i32 code;                                               // negative: the call failed
  u32 size;                                               // bytes at `text`
  bool (*grow)(tJsonTextBuffer* buffer, u32 neededSize);  // 0 frees the text; false: no memory
  char* text;                                             // JSON text, zero bytes, in the last byte "J"; null while the size is 0
};
struct tSyncServiceTime {
  u64 seconds;      // since the epoch of the timescale
  u32 nanoseconds;  // within the second
  u32 reserved1;    // 0
  u8 reserved2;     // 0
};

// The service that keeps the clocks of devices together; any thread may call. Parameters are JSON texts of one line. A call does nothing when the
// record holds an error. Codes: -50150 a bad text or an unknown or repeated URI, -52031 busy, -52020 no such correlator.
void kvnuhsapi_getCurrentTimescale(const char* address, char* timescaleURI, u32 size, tJsonTextBuffer* error);
void kvnuhsapi_loadResources(const char* kind, const char* parameters, tJsonTextBuffer* error);    // kind "networkDeviceParams"
void kvnuhsapi_unloadResources(const char* kind, const char* parameters, tJsonTextBuffer* error);  // the same texts

// A domain's life: create, load the resources of each device and add it, start, stop, delete. It is coherent only between start and stop.
void kvnuhsapi_syncDomain_create(const char* kind, const char* parameters, tJsonTextBuffer* error);  // kind "syncDomainParams"
void kvnuhsapi_syncDomain_addSyncableDevice(const char* domainURI, const char* deviceURI, tJsonTextBuffer* error);
bool kvnuhsapi_syncDomain_start(const char* domainURI, u32 value, tJsonTextBuffer* error);  // value 10; started?
bool kvnuhsapi_syncDomain_isCoherent(const char* domainURI, tJsonTextBuffer* error);
void kvnuhsapi_syncDomain_stop(const char* domainURI, tJsonTextBuffer* error);
void kvnuhsapi_syncDomain_delete(const char* domainURI, tJsonTextBuffer* error);

// A correlator converts times between two timescales, both ways. Each creation of a pair needs its deletion.
void kvnuhsapi_timestampCorrelator_create(const char* kind, const char* parameters, tJsonTextBuffer* error);  // kind "cachingCorrelatorParams"
void kvnuhsapi_timestampCorrelator_correlate(const char* fromTimescaleURI, const char* toTimescaleURI, const tSyncServiceTime* in,
                                             tSyncServiceTime* out, tJsonTextBuffer* error);
void kvnuhsapi_timestampCorrelator_delete(const char* timescaleURI1, const char* timescaleURI2, tJsonTextBuffer* error);
void kvnuhsapi_timescale_getTime(const char* timescaleURI, tSyncServiceTime* out, tJsonTextBuffer* error);
}
