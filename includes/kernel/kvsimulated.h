#pragma once
// Simulated devices for tools that use kvovru.h, in C or C++. Link with -lkvsimulated.
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
struct tJZGUID;

// Puts a device on the simulated network and into the host's configuration, for as long as the process lives. Its banks are called
// `name` + "Bank1" and so on. Products: 0x7941 OV-P4420, 0x7943 OV-P4450, 0x7945 OV-P4410. `device` takes its GUID; it may be null.
// Gives a status code: -200220 for another product, -200003 for a name that a device or a bank has already, in any letter case. Call it before the
// first function of kvovru.h, and from one thread.
int32_t addSimulatedDevice(const char* name, uint32_t productNumber, struct tJZGUID* device);

#ifdef __cplusplus
}
#endif
