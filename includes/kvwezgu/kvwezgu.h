/*
 * Declares one C-linkage averaging function over an f64 array.
 */
#pragma once
#include "kvgufu/status.h"

// The symbol carries no parameter types, so mismatched declarations still link.
extern "C" f64 nKVWEZG100_doubleMean(const f64* values, u32 count, i32* status);  // arithmetic mean
