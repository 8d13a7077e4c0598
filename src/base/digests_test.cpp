/*
 * Confirms that each digest size picks its algorithm, using the well-known digests of "abc".
 */
#include "base/digests.h"

#include <gmock/gmock.h>

namespace base {
namespace {

TEST(Digests, EachSizeIsTheRightAlgorithm) {
  // Eight leading bytes tell the five algorithms apart and fit one 64-bit number.
  const auto start_of = [](const auto& digest) { return BigEndian(std::span(digest).first(8)); };
  const ByteSpan text = AsBytes("abc");
  EXPECT_EQ(start_of(Md5Digest(text)), 0x900150983cd24fb0u);
  EXPECT_EQ(start_of(Sha1Digest(text)), 0xa9993e364706816au);
  EXPECT_EQ(start_of(Sha256Digest(text)), 0xba7816bf8f01cfeau);
  EXPECT_EQ(start_of(Sha384Digest(text)), 0xcb00753f45a35e8bu);
  EXPECT_EQ(start_of(Sha512Digest(text)), 0xddaf35a193617abau);
}

}  // namespace
}  // namespace base
