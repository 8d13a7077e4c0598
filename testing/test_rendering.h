#pragma once

// Pages drawn on white at one pixel for each unit, and looked at in the page's coordinates:
//
//   const TestContent page("1 0 0 rg 0 0 10 10 re f");
//   EXPECT_TRUE(Shows(Render(*page), {5, 5, 0xFF0000}));

#include <gtest/gtest.h>

#include "graphics/bitmap/bitmap.h"
#include "pdf/render/page/render_options.h"
#include "testing/test_content.h"

namespace test {

struct Probe {
  int x, y;      // y upwards
  uint32_t rgb;  // 0xRRGGBB
  int tolerance = 3;
};

CJXQ_DIBitmap WhitePicture(const CJXQPDF_Page& page);
CJXQ_Matrix PageToPicture(const CJXQPDF_Page& page);
// Optional content is judged for viewing, unless the options bring a context.
CJXQ_DIBitmap Render(CJXQPDF_Page& page, CJXQPDF_RenderOptions options = {},
                     bool* has_lost_content = nullptr);

testing::AssertionResult Shows(const CJXQ_DIBitmap& picture, const Probe& probe);

}  // namespace test
