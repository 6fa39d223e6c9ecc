#pragma once
#include "tUserTask.h"

// Asks a task which attributes it has, and what they can be.
namespace nHostTest {
tUserValue readRequested(iAttribute& attribute);
// An attribute with values from its range, the last of them outside it. The first is the present one. None: the task lacks it.
std::optional<tChoice> findChoice(const tUserTask& task, const tTaskKind& kind, tScope scope, u32 id);
constexpr u32 kLastAttributeID = 1 << 14;
}
