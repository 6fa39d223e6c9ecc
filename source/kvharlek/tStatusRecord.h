#pragma once
#include "kvgufu/tStatusRecord.h"
#include "names.h"

static_assert(offsetof(tStatusRecord, component) == 8 && offsetof(tStatusRecord, file) == 18 && offsetof(tStatusRecord, line) == 120 &&
              offsetof(tStatusRecord, extra) == 128 && sizeof(tStatusRecord) == 208);

namespace nKVHARLEK_1_0 {
// Both give true when the record changed. A long file name keeps its first and last 49 characters.
bool mergeStatusRecord(tStatusRecord& record, i32 code, std::string_view component, std::string_view file, u32 line);
bool mergeStatusRecordInto(tStatusRecord& target, const tStatusRecord& source);
void mergeStatusIntoRecord(const tStatus2& status, tStatusRecord& record);
void mergeRecordIntoStatus(const tStatusRecord& record, tStatus2& status);

// Runs an operation that reports through a record, for a caller with a status.
template <class tOperation>
void callWithRecord(tStatus2& status, const tOperation& operation) {
  tStatusRecord record;
  mergeStatusIntoRecord(status, record);
  operation(record);
  mergeRecordIntoStatus(record, status);
}
}
