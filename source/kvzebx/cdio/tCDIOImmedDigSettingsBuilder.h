#pragma once
#include "kvjwx/builders.h"
#include "lineModel.h"

namespace nKVOVX100 {
// Makes the immediate settings of each port fit the task's stream, and names their supervisor by the product's lanes.
// The device expert makes it, and the framework's builder calls the step below for each port.
class tCDIOImmedDigSettingsBuilder : public nKVJWX100::tImmedDigSettingsBuilder {
 protected:
  tNString _populateIDAndAdditionalSettings(nKVJWR110::tImmedDigSettings* settings, tSubdeviceNode* subdevice, tGUID device, tNString& name,
                                            u32& flag, tStatus2& status) override;
};
}
