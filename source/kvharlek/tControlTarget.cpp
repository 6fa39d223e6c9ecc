#include "tControlTarget.h"

namespace nKVHARLEK_1_0 {
using tBlock = nKVWAJ100::tFixedSizeControlParameterBlock;

void tControlTarget::control(u32 code, tVector<u8>& request, std::span<u8> answer, tStatus2& status) {
  tBlock requestBlock(request.data(), static_cast<u32>(request.size()));
  tBlock replyBlock(static_cast<u32>(answer.size()), status);
  tBlock* sent = request.empty() ? nullptr : &requestBlock;
  tBlock* reply = answer.empty() ? nullptr : &replyBlock;
  if (status.isFatal()) return;
  std::visit(
      [&](auto* taker) {
        if (!taker)
          status.setCode(kStatusUnexpected, "kvovru");
        else if constexpr (requires { taker->control(code, sent, reply, status); })
          taker->control(code, sent, reply, status);
        else
          taker->performControlOperation({primitiveID, code}, sent, reply, status);
      },
      target);
  if (reply) reply->readBytes(answer.data(), static_cast<u32>(answer.size()), status);
}
}
