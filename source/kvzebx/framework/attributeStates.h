/*
 * Tells from an attribute's state alone, without reading its value, who set it; what a user set is
 * never pushed, nor the reverse.
 */
#pragma once
#include "names.h"

namespace nKVHARLEK_1_0 {
inline bool isSet(const nKVVIQ200::tAttributeBase& attribute) { return attribute.getState() != nKVVIQ200::kStateDefault; }  // by anybody
inline bool isSetByUser(const nKVVIQ200::tAttributeBase& attribute) { return attribute.getState() == nKVVIQ200::kStateUser; }
inline bool isPushed(const nKVVIQ200::tAttributeBase& attribute) { return attribute.getState() == nKVVIQ200::kStateExpert; }  // by another expert
}
