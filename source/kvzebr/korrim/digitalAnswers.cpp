#include "attributeAnswers.h"

namespace nKVHARLEK_1_0 {
constinit const std::span<const tAttributeAnswer> kDigitalAnswers{};
}
