#pragma once
#include "kvovru.h"
#include "tStatusRecord.h"

// How the exported functions bring their callers' status in and out.
namespace nKVHARLEK_1_0 {
template <class tStep>
void runWithRecord(tStatusRecord* record, const tStep& step) {  // null: nobody wants to know
  tStatus2 status;
  if (record) mergeRecordIntoStatus(*record, status);
  step(status);
  if (record) mergeStatusIntoRecord(status, *record);
}
template <class tStep>
void runWithCode(i32* code, const tStep& step) {
  tStatus2 status;
  if (code) status.setCode(*code, "kvovru");
  step(status);
  if (code) *code = status;
}
template <class tStep>
i32 runForCode(const tStep& step) {
  i32 code = 0;
  runWithCode(&code, step);
  return code;
}

template <class... T>
void refuseNull(tStatus2& status, const T*... pointers) {
  if ((!pointers || ...)) status.setCode(kStatusNullReference, "kvovru");
}
}
