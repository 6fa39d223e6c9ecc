#pragma once
#include "kvvux/streams.h"

namespace nKVDUZ210 {
struct tTerminalName {
  tNString name;
  u32 terminalID = 0;  // from 1 without gaps; several names may share one
};
struct tTopographyInformation {
  tVector<tTerminalName> names;  // ascending without regard to case
};
// What the host's routing creates by name; it then casts it to the interface below.
class iTopography : public virtual nKVVUX100::iCloneableExternalizable {};
}
namespace nKVDUZ230 {
// The terminals of a product. The host creates one by the name in the device's class, then acquires, reads and releases it.
class iReferenceCountingTopography : public virtual nKVDUZ210::iTopography {
 public:
  virtual const nKVDUZ210::tTopographyInformation* getTopographyInformation() = 0;  // null before the first acquire
  virtual void acquireTopography(i32& status) = 0;
  virtual void releaseTopography(i32& status) = 0;
};
// Unpacks the table of terminals that a topography carries; the topography calls it when the routing asks for the table.
class tDecompressor {
 public:
  // The caller gives the result and `buffer` back to the cleanup. Data that hold no table of that size: null, -50150, and nothing to clean up.
  static const nKVDUZ210::tTopographyInformation* decompressTopography(u32 version, u32 inflatedSize, const u8* compressed, u32 compressedSize,
                                                                       const u32* codeTable, u32 codeCount, const char* const* terminalSetNames,
                                                                       void*& buffer, i32& status);
  static void cleanupTopographyDecompression(const nKVDUZ210::tTopographyInformation*& topography, void*& buffer,
                                             i32& status);  // frees both, makes both null
};
// The tool that makes topography data: the inflated form of a name table, and its compressed stream.
tVector<u8> buildTopography(const tVector<nKVDUZ210::tTerminalName>& names, i32& status);
tVector<u8> compressTopography(const tVector<u8>& inflated, i32& status);
}
