/*
 * Checks both byte orders with five bytes, exceeding 32 bits, some with the top bit set.
 */
#include "base/bytes.h"

#include <gtest/gtest.h>

namespace base {
namespace {

TEST(Bytes, ReadsNumbersInBothByteOrders) {
  EXPECT_EQ(BigEndian(AsBytes("\x81\x02\x03\x04\xF5")), 0x81020304F5u);
  EXPECT_EQ(LittleEndian(AsBytes("\x81\x02\x03\x04\xF5")), 0xF504030281u);
}

}  // namespace
}  // namespace base
