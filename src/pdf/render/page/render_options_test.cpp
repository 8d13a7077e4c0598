/*
 * Runs a table of colours through four of the colour schemes, each once as a plain colour and once
 * as text.
 */
#include "pdf/render/page/render_options.h"

#include <gtest/gtest.h>

namespace {

TEST(RenderOptions, ColorSchemes) {
  using enum CJXQPDF_ColorScheme;
  struct Case {
    CJXQPDF_ColorScheme scheme;
    // Rows without a fourth value expect text to look like everything else; only rows of the
    // inverted scheme give one.
    uint32_t color, shown, shown_as_text = shown;
  };
  const Case cases[] = {
      {Gray, 0x80000000, 0x80102030},
      {HighContrast, 0xFF202020, 0xFF102030},
      {HighContrast, 0xFFE0E0E0, 0xFFFFFFFF},
      {HighContrast, 0xFF808080, 0xFF808080},
      {HighContrast, 0xFF000040, 0xFF000040},
      {Inverted, 0xFF000000, 0xFF9C9A9C},
      {Inverted, 0xFFFFFFFF, 0xFF313131, 0xFF999999},
      {Inverted, 0xFFFF0000, 0xFF009999, 0xFF990000},
      {Inverted, 0xFF505050, 0xFF7A797A, 0xFF7C7C7C},
      {MirroredLightness, 0xFFFFFFFF, 0xFF000000},
      {MirroredLightness, 0xFF808080, 0xFF808080},
      {MirroredLightness, 0x80FF0000, 0x80FF5C5C},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(testing::Message() << static_cast<int>(c.scheme) << " " << std::hex << c.color);
    // Red is in the lowest byte here, so black shows as 0x102030; the background keeps its default
    // white.
    const CJXQPDF_RenderOptions options{.ColorScheme = c.scheme, .ForegroundColor = 0x302010};
    EXPECT_EQ(options.TranslateColor(c.color), c.shown);
    EXPECT_EQ(options.TranslateTextColor(c.color), c.shown_as_text);
  }
}

}  // namespace
