#pragma once
#include <array>
#include "channelOptions.h"

namespace nKVOVX100 {
// Tells a user which pins of a module's connector a channel's wires go to. The channel's expert makes it when somebody first asks, and has the
// names built once: they don't follow later changes of the channel.
class tAIWiringSubExpert {
 public:
  struct tChannel {  // what the names depend on, besides the channel's attributes
    tMultiplexerCodes codes;
    tMeasurement measurement;
    tScaledDecimalRange range;
  };

  static bool isWiringAttribute(u32 id);
  void initialize(nKVVIQ200::iAttributeOwner* owner, const tProductDescriptor& newProduct, tStatus2& status);
  void createWiringTerminalNames(const tChannel& channel, iAttributeProvider& channelAttributes, tStatus2& status);
  bool areNamesBuilt() const { return isBuilt; }
  iAttribute* queryAttributePtr(u32 id, tStatus2& status);  // null: the module has no such terminal

 private:
  const tProductDescriptor* product = nullptr;
  tZEBAttributeMap attributes;
  std::array<tAttribute<tCIWString>, 12> names;  // one for each key of the map
  bool isBuilt = false;
};
}
