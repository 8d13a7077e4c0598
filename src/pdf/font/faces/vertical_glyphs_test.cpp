#include "pdf/font/faces/vertical_glyphs.h"

#include <gtest/gtest.h>

namespace {

TEST(VerticalGlyphs, AppliesFeaturesInOrderAndSurvivesTruncation) {
  // clang-format off
  const uint16_t words[] = {
      1, 0, 10, 12, 38,                         // header
      0,                                        // no scripts: all features count
      2, 0x7672, 0x7432, 14, 0x7665, 0x7274, 20,  // 'vrt2', 'vert'
      0, 1, 1,  0, 1, 0,                        // they name lookups 1 and 0
      2, 6, 30,
      1, 0, 1, 8,  1, 6, 0xFFFD,  2, 1, 100, 103, 0,  // 100 to 103: three less
      1, 0, 1, 8,  2, 8, 1, 555,  1, 2, 101, 102,     // 101: 555; 102: covered, but no substitute
  };
  // clang-format on
  base::Bytes bytes;
  for (const uint16_t word : words) bytes.insert(bytes.end(), {uint8_t(word >> 8), uint8_t(word)});

  CJXQ_CTTGSUBTable table;
  ASSERT_TRUE(table.LoadGSUBTable(bytes));
  EXPECT_EQ(table.GetVerticalGlyph(100), 97);
  EXPECT_EQ(table.GetVerticalGlyph(101), 555);
  EXPECT_EQ(table.GetVerticalGlyph(102), 99);
  for (; !bytes.empty(); bytes.pop_back()) {
    table.LoadGSUBTable(bytes);
    EXPECT_EQ(table.GetVerticalGlyph(104), std::nullopt);
  }
}

}  // namespace
