#include "base/color_histogram.h"

#include <gtest/gtest.h>

namespace {

TEST(ColorHistogram, FrequentColorsGetEntriesAndRareOnesTheNearest) {
  base::Bytes row;
  for (int code = 0; code < 256; ++code) {  // 256 colours without red, twice each
    for (int i = 0; i < 2; ++i) row.insert(row.end(), {uint8_t(code << 4), uint8_t(code & 0xF0), 0});
  }
  row.insert(row.end(), {0x3F, 0x51, 0x0F});  // a third of one of them
  row.insert(row.end(), {0x30, 0x50, 0x10});  // a rare neighbour of it

  CJXQ_ColorHistogramPalette histogram;
  histogram.AddRow(row, 3);
  histogram.Build();
  EXPECT_EQ(histogram.GetPalette()[0], 0xFF005030);
  EXPECT_EQ(histogram.IndexOf(0x10, 0x50, 0x30), 0);
  EXPECT_EQ(histogram.GetPalette()[histogram.IndexOf(0, 0xFF, 0xFF)], 0xFF00F0F0);
}

}  // namespace
