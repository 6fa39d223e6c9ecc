/*
 * Makes a status into one line of text that tests can compare, from its code and, if it has one,
 * its description without quotation marks.
 */
#pragma once
#include <string>
#include "kvjoxt/tStatus2.h"

namespace nHostTest {
// The code and the report items in short: "-200265 166=5016, 83=Dev1Bank1/ai0".
inline std::string describe(const nKVJOXT100::tStatus2& status) {
  std::string text = std::to_string(status.getCode());
  if (status.getDescription()) text += std::string(" ") + status.getDescription()->toText().c_str();
  for (const std::string_view noise : {"\"", "property "})
    for (std::size_t place; (place = text.find(noise)) != text.npos;) text.erase(place, noise.size());
  return text;
}
}
