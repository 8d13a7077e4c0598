/*
 * Runs small pages with inline images through the parser and checks that the content behind each
 * image is still understood. Each page ends in a filled rectangle, which appears as a path only if
 * the lexer has left the image at the right place.
 */
#include <gtest/gtest.h>

#include <string>

#include "pdf/core/filters/decode_stream.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/images/image_resource.h"
#include "testing/test_content.h"

namespace {

using namespace std::string_literals;

TEST(InlineImage, EndsWhereItsDataEnd) {
  const std::string trap = " EI ((";  // six samples that look like syntax
  const std::string deflated(base::AsText(FlateEncode(base::AsBytes(trap))));
  struct Case {
    std::string dictionary, data, samples;
  };
  // The unfiltered sizes all come to six bytes: 9 pixels of 1 bit take 2 bytes in each of 3 rows,
  // and 12 of 4 bits take 6. In the run-length data, 5 announces six literal bytes and 0x80 ends
  // them.
  const Case cases[] = {
      {"/W 6/H 1/BPC 8/CS/G", trap, trap},
      {"/W 2/H 1/BPC 8/CS/RGB", trap, trap},
      {"/W 9/H 3/IM true", trap, trap},
      {"/W 1/H 2/BPC 8/CS/Named", trap, trap},
      {"/W 12/H 1/BPC 4/CS[/I/RGB 0<000000>]", trap, trap},
      {"/W 6/H 1/BPC 8/CS/G/F/Fl", deflated, trap},
      {"/W 6/H 1/BPC 8/CS/G/F/RL", "\x05" + trap + "\x80", trap},
      {"/W 2/H 1/BPC 8/CS/G/F[/AHx/RL]", "01 41 42 80>", "AB"},
  };
  for (const Case& c : cases) {
    for (const bool decode : {false, true}) {
      SCOPED_TRACE(c.dictionary + (decode ? ", decoded" : ""));
      const test::TestContent page("BI " + c.dictionary + " ID " + c.data + "\nEI 0 0 1 1 re f",
                                   "/ColorSpace<</Named/DeviceRGB>>", {}, {.decode_inline_images = decode});
      ASSERT_EQ(page.size(), 2);
      EXPECT_EQ(CJXQPDF_StreamReader(page.Image(0).image->GetStream()).GetText(), c.samples);
    }
  }
}

TEST(InlineImage, FaxDataEndWithTheLastRow) {
  // The data contain a zero byte, at which a plain literal would end.
  const test::TestContent page(
      "BI /W 8/H 2/IM true/F/CCF/DP<</K -1/Columns 8>> ID \xC0\x04\x00\x40 EI 0 0 1 1 re f"s);
  ASSERT_EQ(page.size(), 2);
  EXPECT_TRUE(page.Image(0).image->is_mask());
  EXPECT_TRUE(page[0].color_state);
}

TEST(InlineImage, ABrokenOneCostsOnlyItself) {
  for (const std::string broken :
       {"BI /W 4 n", "BI /W 2000000000/H 9/BPC 8/CS/RGB ID ab EI", "BI /W -1/H 1 ID ab EI",
        "BI /W 1/H 1/F/Unknown ID ab EI", "BI /W 10/H 10/BPC 8/CS/G/F/CCF ID \x01\x02\x99 damaged EI"}) {
    const test::TestContent page(broken + " 0 0 1 1 re f");
    ASSERT_NE(page.size(), 0) << broken;
    // Looks at the last object, since a broken image may or may not leave one before it.
    EXPECT_TRUE(page[page.size() - 1].IsPath()) << broken;
  }
}

}  // namespace
