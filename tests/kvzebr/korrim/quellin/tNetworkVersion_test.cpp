/*
 * Checks that the shared version object gives 291553280 for both protocol versions, replaces the
 * product name it is handed, and leaves its output alone when the status already holds an error.
 */
#include "tNetworkVersion.h"
#include <gtest/gtest.h>

TEST(aNetworkVersion, tellsProtocolAndProduct) {
  auto& version = nKVOVR100::tNetworkVersion::getInstance();
  i32 status = 0;
  u32 protocol = 0, minimum = 0;
  tNString product = "abc";
  version.getProtocolVersion(&protocol, status);
  version.getMinimumProtocolVersion(&minimum, status);
  version.getProductName(product, status);
  EXPECT_EQ(std::tuple(protocol, minimum, product, status), std::tuple(291553280u, 291553280u, tNString("Selvin"), 0));

  status = -1;
  protocol = 7;
  version.getProtocolVersion(&protocol, status);
  EXPECT_EQ(protocol, 7u);
}
