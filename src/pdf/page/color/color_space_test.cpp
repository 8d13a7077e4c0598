/*
 * Checks loading and conversion of colour spaces from PDF source text. Each text is added to a
 * test document, loaded through its cache and compared as a word of the form 0xRRGGBB. Further
 * tests cover refused spaces, the choice between a profile and its fallback, and the rules by
 * which a colour value keeps or drops its state.
 */
#include "pdf/page/color/color_space.h"

#include <gmock/gmock.h>

#include "pdf/page/cache/document_resource_cache.h"
#include "pdf/page/color/color.h"
#include "pdf/page/color/icc_profile.h"
#include "testing/picture_files.h"
#include "testing/test_document.h"

namespace {

using testing::ElementsAre;

// Colour words run from 0 to 0xFFFFFF, so -1 cannot be mistaken for one.
constexpr int kNoColor = -1;

int RgbOf(pdf::ColorSpacePtr space, const std::vector<float>& components) {
  CJXQPDF_Color color(std::move(space));
  // SetComponents ignores a list that is too short, so an empty one leaves the initial colour in
  // place.
  color.SetComponents(components);
  return color.GetRGB() ? static_cast<int>(color.GetRGB()->AsRgbWord()) : kNoColor;
}

TEST(ColorSpace, ConvertsColors) {
  const std::string to_red = "<</FunctionType 2/Domain[0 1]/N 1/C0[1 1 1]/C1[1 0 0]>>";
  // The table has eight bytes where three entries need nine, so index 2 has no colour. Index 1.9
  // is cut to 1.
  const std::string indexed = "[/Indexed /DeviceRGB 2 <102030 405060 7080>]";
  // These are sRGB's own primaries and white, so pure green has to stay pure.
  const std::string cal_rgb =
      "[/CalRGB<</WhitePoint[.9505 1 1.089]/Gamma[2.2 2.2 2.2]"
      "/Matrix[.4124 .2126 .0193 .3576 .7152 .1192 .1805 .0722 .9505]>>]";
  // Expected words follow from the byte rounding: 0.2 is 51 or 0x33, 0.5 is 0x80, and the DeviceN
  // case squares 0.5 to 0.25, which is 0x40. The two-colorant DeviceN with a function of one input
  // does load, but has no colour.
  const struct {
    std::string space;
    std::vector<float> components;  // none: the initial colour
    int rgb;
  } cases[] = {
      {"/DeviceRGB", {2, 0.5, -1}, 0xFF8000},
      {"[/G]", {0.2}, 0x333333},
      {"/DeviceCMYK", {0, 0, 0, 0}, 0xFFFFFF},
      {"[/CalGray<</Gamma 2.2>>]", {0.2}, 0x333333},
      {cal_rgb, {0, 1, 0}, 0x00FF00},
      {cal_rgb, {0.5, 0.5, 0.5}, 0x808080},
      {"[/CalRGB<<>>]", {1, 1, 1}, 0x000000},
      {"[/Lab<<>>]", {100, 0, 0}, 0xFFFFFF},
      {"[/Lab<<>>]", {}, 0x000000},
      {indexed, {1.9}, 0x405060},
      {indexed, {2}, kNoColor},
      {indexed, {-1}, kNoColor},
      {"[/I /G 0 <1020>]", {1}, kNoColor},
      {"[/Indexed [/Lab<</Range[0 0 0 0]>>] 0 <FF1234>]", {0}, 0xFFFFFF},
      {"[/Separation /Red /DeviceRGB" + to_red + "]", {}, 0xFF0000},
      {"[/Separation /None /DeviceRGB" + to_red + "]", {1}, kNoColor},
      {"[/Separation /Red /DeviceRGB /Identity]", {0.2}, 0x333333},
      {"[/DeviceN [/A /B /C] /DeviceRGB <</FunctionType 2/Domain[0 1 0 1 0 1]/N 2>>]", {1, 0.5, 0}, 0xFF4000},
      {"[/DeviceN [/A /B] /DeviceRGB" + to_red + "]", {1, 1}, kNoColor},
      {"/Pattern", {}, kNoColor},
  };
  test::TestDocument document;
  for (const auto& c : cases) {
    const pdf::ColorSpacePtr space = document->LoadColorSpace(document.Add(c.space));
    ASSERT_TRUE(space) << c.space;
    EXPECT_EQ(RgbOf(space, c.components), c.rgb) << c.space;
  }
}

TEST(ColorSpace, RefusesMalformedSpacesAndCircles) {
  // The last three refer to object 3, which is the array itself, directly, as an alternate and
  // through an inner Indexed space.
  const char* const cases[] = {
      "[]",
      "[/CalRGB]",
      "[/DeviceRGB /X]",
      "[/Lab 1]",
      "[/ICCBased 1]",
      "[/Indexed /DeviceRGB 1]",
      "[/Indexed /Pattern 1 <00>]",
      "[/Pattern /Pattern]",
      "[/DeviceN [/A] /DeviceRGB <</FunctionType 2/Domain[0 1]>>]",
      "[3 0 R]",
      "[/Separation /A 3 0 R]",
      "[/Indexed [/Indexed 3 0 R 0 <00>] 0 <00>]",
  };
  for (const char* text : cases) {
    // A new document for each case gives the added object the number 3 again, which the circular
    // cases count on.
    test::TestDocument document;
    EXPECT_FALSE(document->LoadColorSpace(document.Add(text))) << text;
  }
}

TEST(ColorSpace, UsesProfilesOrTheirAlternates) {
  const struct {
    const char* what;
    const char* dictionary;
    std::string profile;
    bool is_srgb;
    // A linear 0.2 is encoded as 0x7C, so that value shows that the profile was used. 0x33 means
    // plain device colour: for the sRGB profile, and where the count disagrees or the data is
    // unusable. In the last case object 4 is the ICCBased array itself.
    int rgb;  // of components that are all 0.2
  } cases[] = {
      {"sRGB", "<</N 3>>", test::RgbProfile({}), true, 0x333333},
      {"linear", "<</N 3>>", test::RgbProfile(1), false, 0x7C7C7C},
      {"no count", "<<>>", test::RgbProfile(1), false, 0x7C7C7C},
      {"another count", "<</N 1>>", test::RgbProfile(1), false, 0x333333},
      {"cut short", "<</N 3>>", test::RgbProfile(1).substr(0, 140), false, 0x333333},
      {"alternate",
       "<</N 1/Alternate[/Separation/A/RGB<</FunctionType 2/Domain[0 1]/N 1/C0[0 0 0]/C1[1 0 0]>>]>>", "junk",
       false, 0x330000},
      {"its own alternate", "<</N 3/Alternate 4 0 R>>", "junk", false, 0x333333},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    test::TestDocument document;
    const CJXQPDF_Stream* stream = document.Add(test::ParseStream(c.dictionary, c.profile, document.get()));
    const pdf::ColorSpacePtr space = document->LoadColorSpace(document.Add("[/ICCBased 3 0 R]"));
    ASSERT_TRUE(space);
    EXPECT_EQ(document->GetDocPageData().GetIccProfile(stream)->is_srgb(), c.is_srgb);
    EXPECT_EQ(RgbOf(space, {0.2, 0.2, 0.2}), c.rgb);

    uint8_t bgr[3];
    // The byte 0x33 is 0.2 * 255, so the image line must agree with the single colour above.
    space->ConvertImageLine(bgr, base::Bytes(space->component_count(), 0x33), pdf::LinePurpose::Display);
    // Blue comes first in memory, so reading the bytes as little-endian gives 0xRRGGBB.
    EXPECT_EQ(base::LittleEndian(bgr), c.rgb);
  }
}

TEST(Color, KeepsItsValueUntilTheSpaceChanges) {
  test::TestDocument document;
  CJXQPDF_Color color(ColorSpaceFromName("RGB"));
  color.SetComponents(std::array{1.0f, 0.5f, 0.0f});
  const CJXQPDF_Color orange = color;
  // Both names lead to the same stock object, so this changes nothing. Nor do the next two calls:
  // two values are too few, and 17 are one more than a pattern may have.
  color.SetColorSpace(ColorSpaceFromName("DeviceRGB"));
  color.SetComponents(std::array{0.0f, 0.0f});
  color.SetPatternValue(nullptr, std::vector<float>(17));
  EXPECT_TRUE(color.IsEqual(orange));

  color.SetColorSpace(document->LoadColorSpace(document.Add("[/Pattern /DeviceRGB]")));
  // One value for a base of three: the result below is red because the others count as 0.
  color.SetPatternValue(nullptr, std::array{1.0f});
  EXPECT_THAT(color.components(), ElementsAre(1));
  EXPECT_EQ(color.GetRGB(), (pdf::Rgb8{255, 0, 0}));
  EXPECT_FALSE(color.IsEqual(orange));
}

}  // namespace
