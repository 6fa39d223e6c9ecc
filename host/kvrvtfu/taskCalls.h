#pragma once
#include "kvgufu/text.h"

// What tests learn of the tasks: how many there are, and what was asked of them.
namespace nKVQYAI100 {
u32 noteNewTask();  // its number
void noteTaskEnd();
void noteTaskCall(u32 taskNumber, const tNString& call);
}
