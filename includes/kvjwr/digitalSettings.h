#pragma once
#include "kvwaj/identifiers.h"
#include "kvwaj/tPrimitiveSettings.h"

namespace nKVJWR100 {
// Supervisor class names. The first is the kind name of immediate primitives as well.
inline constexpr char kImmedDigPrimName[] = "nKVJWR100::tImmedDigPrim";
inline constexpr char kImmedDigReaderSupName[] = "nKVJWR100::tImmedDigReaderSup";
inline constexpr char kDigCombiningReaderSupName[] = "nKVJWR100::tDigCombiningReaderSup";
inline constexpr char kDigInputStreamSupName[] = "nKVJWR100::tDigInputStreamSup";

inline constexpr u32 kReaderOption = 4, kStreamOption = 1;  // the only values of `option` and `secondOption` below
}

namespace nKVJWR110 {
class tImmedDigSettings : public nKVWAJ100::tPrimitiveSettings {  // immediate access to one port
 public:
  void checkAllocation(i32& status) const { identifier.checkAllocation(status); }
  nKVVUX100::iCloneable* clone(i32& status) const override;
  void writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const override;
  void readExternal(nKVVUX100::iObjectReader& reader, i32& status) override;

  nKVWAJ100::tGeneralIdentifier identifier;  // device GUID, kind name, port
  u32 lineMask = 0;                          // bit n: line n takes part
  u32 reserved[2] = {};
  u32 accessKind = 0;  // 0 immediate, 6 or 7 beside a buffered stream
};
}

namespace nKVJWR100 {
class tImmedDigStreamSettings : public nKVWAJ100::tPrimitiveSettings {  // a reader over one immediate primitive
 public:
  nKVVUX100::iCloneable* clone(i32& status) const override;
  void writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const override;
  void readExternal(nKVVUX100::iObjectReader& reader, i32& status) override;

  u32 lineMask = 0;
  u32 immediatePrimitiveID = kAllOnes;
  u32 width = 0;   // bytes of a sample
  u32 option = 0;  // always 4
};

class tDigStreamSettings : public nKVWAJ100::tPrimitiveSettings {  // an input stream over a reader
 public:
  nKVVUX100::iCloneable* clone(i32& status) const override;
  void writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const override;
  void readExternal(nKVVUX100::iObjectReader& reader, i32& status) override;

  u32 readerPrimitiveID = kAllOnes;
  u32 width = 0;
  u32 option = 0;        // always 4
  u32 secondOption = 0;  // always 1
};

class tSplittingCombiningSettings : public nKVWAJ100::tPrimitiveSettings {  // one sample from the samples of several readers
 public:
  struct tStream {
    u32 primitiveID = kAllOnes;
    u32 byteCount = 0;
    friend bool operator==(const tStream&, const tStream&) = default;
  };
  void checkAllocation(i32& status) const { streams.checkAllocation(status); }
  nKVVUX100::iCloneable* clone(i32& status) const override;
  void writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const override;
  void readExternal(nKVVUX100::iObjectReader& reader, i32& status) override;

  tVector<tStream> streams;
  u32 option = 0;  // always 4
};
}
