/*
 * Draws small PDF pages and checks what the ink, colour and shape questions say about their
 * elements. Drawing registers fonts, graphics states and images, then draws a content stream, and
 * the tests fetch the resulting elements by index. Most tests are tables of content and expected
 * answers that run once for each edition. Rectangles are written as left, right, bottom, top.
 * Where kept answers are at stake the order of calls is part of the test, because a later question
 * must agree with an earlier one or reuse its picture.
 */
#include "layout/elements/ink/element_ink.h"

#include <gtest/gtest.h>

#include "layout/elements/ink/element_color.h"
#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/ink/kept_pictures.h"
#include "layout/elements/path_element.h"
#include "testing/test_page.h"

namespace layout {
namespace {

constexpr Argb kBlackInk = 0xFF000000, kRedInk = 0xFFFF0000, kBlueInk = 0xFF0000FF;

// A page of 200 by 200 units with some resources at hand.
struct Drawing : test::TestPage {
  Drawing(std::string_view content, Edition edition = Edition::Full) : TestPage(200, 200, edition) {
    AddFont("H", "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
    // The codes of W, d, o, r and s all draw the glyph of a space, while ToUnicode still maps them
    // to their letters. "Words" in this font therefore reads as text but leaves no ink.
    AddFont("Blank",
            "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding<</Differences[87/space 100/space "
            "111/space 114/space/space]>>/ToUnicode " +
                pdf.AddStream("", "1 beginbfrange <57> <73> <0057> endbfrange") + ">>");
    AddResource("ExtGState", "Clear", "<</ca 0/CA 0>>");
    // Alpha is about 9 of 255 here: enough to be visible, yet below what HasHardlyAnyInk starts to
    // count.
    AddResource("ExtGState", "Faint", "<</ca 0.035>>");
    // 0.6 times 255 is 153, or 0x99, the alpha expected of the red box drawn with it.
    AddResource("ExtGState", "Half", "<</ca 0.6>>");
    AddResource("ExtGState", "Multiply", "<</BM/Multiply>>");
    // The group paints nothing, so its luminosity is that of the black backdrop, and a mask made
    // from it hides everything.
    const std::string black =
        pdf.AddStream("/Subtype/Form/BBox[0 0 1 1]/Group<</S/Transparency/CS/DeviceGray>>", "");
    AddResource("ExtGState", "Masked", "<</SMask<</S/Luminosity/G " + black + ">>>>");
    AddResource("XObject", "Words",
                pdf.AddStream("/Subtype/Form/BBox[0 0 200 200]", "BT /H 20 Tf 50 50 Td (Words) Tj ET"));
    const std::string image = "/Subtype/Image/BitsPerComponent 8/Filter/ASCIIHexDecode";
    const std::string red = image + "/Width 1/Height 1/ColorSpace/DeviceRGB";
    AddResource("XObject", "Red", pdf.AddStream(red, "FF0000>"));
    // Each mask has two rows of two pixels, the upper row first. Quarter keeps only the upper left
    // pixel of the red image, Chequer the upper left and the lower right.
    for (const auto& [name, alphas] : {std::pair{"Quarter", "FF000000>"}, {"Chequer", "FF0000FF>"}}) {
      const std::string mask = pdf.AddStream(image + "/Width 2/Height 2/ColorSpace/DeviceGray", alphas);
      AddResource("XObject", name, pdf.AddStream(red + "/SMask " + mask, "FF0000>"));
    }
    // The content calls the resources by name, so they are registered before it is drawn.
    Draw(content);
  }
};

testing::AssertionResult IsNear(const std::optional<CJXQDFLR_Rect>& found, const CJXQDFLR_Rect& box) {
  if (!found) return testing::AssertionFailure() << "no box";
  // Each box must lie within the other one widened, so a box that is too large fails just like one
  // that is too small. The slack of 1.5 allows for edges that fall between pixels.
  if (found->Inflated(1.5f, 1.5f).Contains(box) && box.Inflated(1.5f, 1.5f).Contains(*found)) {
    return testing::AssertionSuccess();
  }
  return testing::AssertionFailure() << found->left << " " << found->right << " " << found->bottom << " "
                                     << found->top;
}

class ElementInk : public testing::TestWithParam<Edition> {};
// Every TEST_P below runs once for each entry of kEditions.
INSTANTIATE_TEST_SUITE_P(Editions, ElementInk, testing::ValuesIn(kEditions));

TEST_P(ElementInk, AgreesWithWhatThePageShows) {
  struct Case {
    const char* content;
    std::optional<Argb> color;
    bool visible, no_ink, sparse;
  };
  // Some rows need a reason. Multiply keeps its red but counts as no ink, since blended elements
  // do so whatever they paint. The two squares of 6 by 6 cover 72 of 146 by 146 units, about 0.3
  // %, so they are visible and yet next to nothing. The bar 1 high, filled red and stroked blue,
  // is thin and answers with its stroke. Text of size 0.9 is small enough to have its colour read
  // from its state, which is why it has one in both editions.
  const Case cases[] = {
      {"1 0 0 rg 10 10 100 80 re f", kRedInk, true, false, false},
      {"/Half gs 1 0 0 rg 10 10 100 80 re f", 0x99FF0000, true, false, true},
      {"/Faint gs 10 10 100 80 re f", kNoInk, true, true, true},
      {"/Clear gs 10 10 100 80 re f", kNoInk, false, true, true},
      {"/Multiply gs 1 0 0 rg 10 10 100 80 re f", kRedInk, true, true, false},
      {"0 0 1 RG 0.2 w 10 50 m 190 50 l S", kBlueInk, true, false, true},
      {"0 0 1 RG 1 0 0 rg 10 50 100 1 re B", kBlueInk, true, false, false},
      {"0 0 1 RG 4 w 10 10 180 180 re S", std::nullopt, true, false, true},
      {"10 10 6 6 re 150 150 6 6 re f", kNoInk, true, true, true},
      {"0 0 1 RG 1 0 0 rg 20 w 30 30 80 80 re B", std::nullopt, true, false, false},
      {"300 300 50 50 re f", std::nullopt, false, false, true},
      {"80 0 0 60 10 10 cm /Red Do", kRedInk, true, false, false},
      {"80 0 0 60 10 10 cm /Chequer Do", std::nullopt, true, false, true},
      {"/Clear gs 80 0 0 60 10 10 cm /Red Do", kNoInk, false, true, true},
      {"BT /H 20 Tf 10 10 Td (Words) Tj ET", std::nullopt, true, false, true},
      {"BT /H 20 Tf 3 Tr 10 10 Td (Words) Tj ET", kNoInk, false, true, true},
      {"60 0 140 200 re W n BT /H 20 Tf 10 10 Td (Words cut short) Tj ET", std::nullopt, true, false, true},
      {"BT /H 0.9 Tf 0 0 1 rg 10 10 Td (e) Tj ET", kBlueInk, true, false, true},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.content);
    Drawing page(c.content, GetParam());
    const CJXQDFLR_ContentElement& element = page.Element(0);
    EXPECT_EQ(InkOf(element).IsVisible(), c.visible);
    EXPECT_EQ(ElementShowsNoInk(element), c.no_ink);
    EXPECT_EQ(ElementInkIsSparse(element), c.sparse);
    EXPECT_EQ(InkOf(element).Color(), c.color);
    // The second answer comes from the element's memory. It must equal the first also where there
    // is no one colour, which is stored as a special value.
    EXPECT_EQ(InkOf(element).Color(), c.color) << "as it was kept";
  }
}

TEST_P(ElementInk, TextShowsNothingUnderAClipOrAMaskOrInBlankGlyphs) {
  const std::string words = "20 Tf 50 50 Td (Words) Tj ET";
  // The clip ends at y = 45 and the words stand on a baseline at 50 without descenders, so nothing
  // of them is left. The last two entries hide the same words inside a form.
  for (const std::string& hidden :
       {"50 0 60 45 re W n BT /H " + words, "/Masked gs BT /H " + words, "BT /Blank " + words,
        std::string("50 0 60 45 re W n /Words Do"), std::string("/Masked gs /Words Do")}) {
    SCOPED_TRACE(hidden);
    // The temporary page lives until the end of the full expression, so the reference to its
    // element holds for the call.
    EXPECT_FALSE(InkOf(Drawing(hidden, GetParam()).Element(0)).IsVisible());
  }
  // The same form without clip or mask must be visible, or the checks above would also pass for
  // forms that were never rendered.
  EXPECT_TRUE(InkOf(Drawing("/Words Do", GetParam()).Element(0)).IsVisible());
}

TEST_P(ElementInk, OnlyTheFullEditionLooksAtTheColorOfText) {
  Drawing page("BT /H 200 Tf 1 0 0 rg 10 10 Td (I) Tj ET", GetParam());
  // The clip lies inside the stem of the large I, so its picture is red throughout. The lite
  // edition has no colour because it does not render the text.
  const std::optional<Argb> color = GetElementColorInRect(page.Element(0), {32, 44, 30, 120});
  EXPECT_EQ(color, GetParam() == Edition::Full ? std::optional(kRedInk) : std::nullopt);
}

TEST_P(ElementInk, APartOfAnElementHasItsOwnAnswers) {
  Drawing page("20 20 30 10 re 130 20 30 10 re f 160 0 0 160 10 10 cm /Quarter Do", GetParam());
  // The bars are one path with ink from 20 to 50 and from 130 to 160 across. The image spans 10 to
  // 170 both ways, and only its upper left quarter is opaque.
  const CJXQDFLR_ContentElement &bars = page.Element(0), &image = page.Element(1);
  EXPECT_EQ(GetElementColor(bars), std::nullopt);
  EXPECT_EQ(GetElementColorInRect(bars, {22, 48, 0, 50}), kBlackInk);
  // This clip falls into the gap between the bars, so the answer is no ink, as opposed to no one
  // colour.
  EXPECT_EQ(GetElementColorInRect(bars, {60, 120, 0, 50}), kNoInk);
  // Asked again after the parts, the whole must not have taken over the answer of a clip.
  EXPECT_EQ(GetElementColor(bars), std::nullopt);
  EXPECT_TRUE(ElementShowsNoInk(bars, {60, 120, 0, 50}));
  // The clip lies in the opaque quarter, so it is dense although most of the image is bare.
  EXPECT_FALSE(ElementInkIsSparse(image, {20, 60, 120, 160}));

  const auto is_blank = [&](const CJXQDFLR_Rect& region) {
    // The matrix moves the object 100 to the right, so its first bar lies from 120 to 150. The
    // region from 10 to 60 held that bar before the move and is blank after it.
    return PageObjectRegionIsBlank(page.page(), *bars.GetPageObject(), {.e = 100}, region);
  };
  EXPECT_FALSE(is_blank({110, 160, 0, 50}));
  EXPECT_TRUE(is_blank({10, 60, 0, 50}));
  // The region of 10 by 11 has no ink either, but its area is under the square of
  // kDefaultFontSize, so the answer is no.
  EXPECT_FALSE(is_blank({10, 20, 0, 11})) << "too small to tell";
}

TEST_P(ElementInk, GroupsHaveTheColorThatIsLeftOnTop) {
  Drawing page("10 10 50 50 re f 1 0 0 rg 10 10 50 50 re f 60 10 50 50 re f 0 0 1 rg 110 10 50 50 re f",
               GetParam());
  const ElementList all = page.Elements();
  // Black and red cover the same square and are listed here in reverse. Red still wins, so the
  // order on the page decides what is on top, not the order of the list.
  EXPECT_EQ(InkColor(ElementList{all[2], all[1], all[0]}), kRedInk);
  EXPECT_EQ(InkColor(all), std::nullopt);
  // From 115 on only the blue square is left.
  EXPECT_EQ(InkColor(all, {115, 200, 0, 200}), kBlueInk);
  // The boxes end at 160 while the search goes on to 200. The result is right only if pixels are
  // mapped to the part that was rendered, not to the whole rectangle.
  EXPECT_TRUE(IsNear(InkBoxOfElements(all, {50, 200, 0, 200}), {50, 160, 10, 60}));
}

TEST_P(ElementInk, InkBoxesTrimWhatIsNotPainted) {
  // This is exactly where the images are placed, so only what is not painted can make a box
  // smaller.
  const CJXQDFLR_Rect within{20, 120, 20, 120};
  // The clip of 98 by 98 takes off 2 in each direction, less than the 3.5 that count, so there is
  // no box. The triangle gives the box around its corners. A quarter turn to the left brings the
  // opaque part of the image from the upper left to the lower left. Without ink the answer is the
  // single pixel in the lower right corner.
  const std::pair<const char*, std::optional<CJXQDFLR_Rect>> cases[] = {
      {"100 0 0 100 20 20 cm /Red Do", std::nullopt},
      {"21 21 98 98 re W n 100 0 0 100 20 20 cm /Red Do", std::nullopt},
      {"30 40 m 90 40 l 30 100 l W n 100 0 0 100 20 20 cm /Red Do", CJXQDFLR_Rect{30, 90, 40, 100}},
      {"100 0 0 100 20 20 cm /Quarter Do", CJXQDFLR_Rect{20, 70, 70, 120}},
      {"0 100 -100 0 120 20 cm /Quarter Do", CJXQDFLR_Rect{20, 70, 20, 70}},
      {"/Clear gs 100 0 0 100 20 20 cm /Red Do", CJXQDFLR_Rect{119, 120, 20, 21}},
  };
  for (const auto& [content, box] : cases) {
    SCOPED_TRACE(content);
    Drawing page(content, GetParam());
    const auto found = GetElementInkBoxWithin(page.Element(0), within);
    // Where no box is expected, one that merely equals the rectangle searched would be wrong too.
    EXPECT_TRUE(box ? IsNear(found, *box) : testing::AssertionResult(!found));
  }
}

TEST(ElementInkCost, AllQuestionsShareOneRendering) {
  for (const char* content : {"10 10 120 90 re f", "10 10 m 30 10 l 20 30 l f", "10 10 150 1 re f",
                              "BT /H 12 Tf 9 9 Td (a) Tj ET"}) {
    Drawing page(content);
    // The second round must not render anything, so the count is still 1 after it.
    for (int again = 0; again < 2; ++again) {
      const CJXQDFLR_ContentElement& element = page.Element(0);
      ColorCounts counts;
      ElementShowsNoInk(element);
      ElementRendersVisiblePixels(element);
      ElementInkIsSparse(element);
      // Asking for counts goes past the kept colour, so in the second round too the colour is
      // worked out anew and has to make do with the kept picture.
      GetElementColor(element, {.cluster_counts = &counts});
      EXPECT_EQ(KeptPictures::Of(element).render_count(), 1) << content;
    }
  }
}

TEST_P(ElementInk, PathsThatAreRules) {
  struct Case {
    const char* content;
    bool some, all;
  };
  // `some` is the answer when not strict, `all` when strict. A bar next to a block 60 high passes
  // only the first, and so do two straight lines joined by a rounded corner. A stroked rectangle
  // passes both while the same one filled passes neither. A slanted line is no rule, and neither
  // is a line that its state makes transparent.
  const Case cases[] = {
      {"0.5 w 10 10 m 110 10 l S", true, true},
      {"/Clear gs 0.5 w 10 10 m 110 10 l S", false, false},
      {"10 10 3 3 re f", true, true},
      {"10 10 m 14 12 l 10 14 l h f", false, false},  // an arrow head
      {"10 10 100 80 re f", false, false},
      {"10 10 100 80 re S", true, true},
      {"10 10 100 1 re 10 50 100 1 re f", true, true},
      {"10 10 100 1 re 10 50 100 60 re f", true, false},
      {"10 10 m 110 110 l S", false, false},
      {"10 10 m 60 100 110 100 160 10 c S", false, false},
      {"20 10 m 100 10 l 105 10 110 15 110 20 c 110 90 l S", true, false},  // a rounded corner
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.content);
    Drawing page(c.content, GetParam());
    EXPECT_EQ(PathElementIsRuleWithin(page.Element(0), /*strict=*/false), c.some);
    EXPECT_EQ(PathElementIsRuleWithin(page.Element(0), /*strict=*/true), c.all);
  }
}

TEST_P(ElementInk, CurvesThatOnlyRoundOffCorners) {
  struct Case {
    const char* content;
    bool is_marker;
    RoundedCorner corner;
  };
  // The corner is named by its place as seen on the page: the fourth row is the first curve turned
  // upside down by its matrix, so top left becomes bottom left. A curve over 10 units at the
  // corner of a box counts, one over 50 does not. The frame with a small notch counts only when
  // stroked, and then without a corner.
  const Case cases[] = {
      {"0 w 20 20 m 20 25.5 24.5 30 30 30 c S", true, kTopLeft},
      {"0 w 20 20 m 25.5 20 30 24.5 30 30 c S", true, kBottomRight},
      {"0 w 20 30 m 25.5 30 30 25.5 30 20 c S", true, kTopRight},
      {"1 0 0 -1 0 50 cm 0 w 20 20 m 20 25.5 24.5 30 30 30 c S", true, kBottomLeft},
      {"10 10 m 110 10 l 110 100 l 110 105 105 110 100 110 c 10 110 l f", true, kTopRight},
      {"10 10 m 110 10 l 110 60 l 110 90 90 110 60 110 c 10 110 l f", false, kNoCorner},
      {"10 10 m 110 10 l 110 110 l 70 110 l 65 105 55 105 50 110 c 10 110 l f", false, kNoCorner},
      {"10 10 100 100 re S", false, kNoCorner},
      {"0.5 w 10 10 m 190 10 l 190 50 l 180 50 l 178 48 177 48 175 50 c 10 50 l h S", true, kNoCorner},
      {"10 10 m 190 10 l 190 50 l 180 50 l 178 48 177 48 175 50 c 10 50 l h f", false, kNoCorner},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.content);
    Drawing page(c.content, GetParam());
    const CJXQDFLR_PathElement& path = *AsPathElement(&page.Element(0));
    EXPECT_EQ(FindRoundedCorners(path), c.is_marker);
    // FindRoundedCorners leaves the corner in the findings of the path, so this is read after the
    // call above.
    EXPECT_EQ(path.findings().rounded_corner, c.corner);
  }
}

TEST_P(ElementInk, TextThatIsARule) {
  // Underscores form a rule only while they join up: a character spacing of 20 pulls them apart. A
  // single plus may be the corner of a box, two may not. In the last row Tm replaces the position
  // and turns the line upright, which must not matter.
  const std::pair<const char*, RuleText> cases[] = {
      {"(________) Tj", RuleText::kRule},
      {"(-) Tj", RuleText::kRule},
      {"(.) Tj", RuleText::kRule},
      {"20 Tc (____) Tj", RuleText::kNone},
      {"(~~~~~~~~) Tj", RuleText::kNone},
      {"(Words) Tj", RuleText::kNone},
      {"(+) Tj", RuleText::kBoxCorner},
      {"(++) Tj", RuleText::kNone},
      {"0 1 -1 0 50 50 Tm (________) Tj", RuleText::kRule},
  };
  for (const auto& [shown, found] : cases) {
    Drawing page(std::string("BT /H 12 Tf 20 20 Td ") + shown + " ET", GetParam());
    EXPECT_EQ(ClassifyRuleText(page.TextElement(0), kDefaultFontSize), found) << shown;
  }
}

TEST(ElementCharacters, AreReadUpToTheFirstThatRunsLeft) {
  test::TestPage page;
  page.Ideographs(u"a1\u05D0b", {.x = 10, .y = 10});
  page.Text("plain, 12", {.x = 10, .y = 50});
  std::u32string read;
  EXPECT_TRUE(HasRightToLeftCharacter(page.Element(0), read));
  // The Hebrew letter that ends the reading is included, and the b after it is not.
  EXPECT_EQ(read, U"a1\u05D0");
  EXPECT_FALSE(HasRightToLeftCharacter(page.Element(1), read));
}

TEST(ElementCharacters, RecognisedOnesMakeAPathNoRule) {
  Drawing page("10 10 100 1 re f");
  CJXQDFLR_PathElement& path = *AsPathElement(&page.Element(0));
  // The bar itself has the shape of a rule; only the text of this added part can change the
  // answer.
  path.GetPartList().Add({BoxOf(path), BoxOf(path), CJXQ_WideString(u"....")});
  EXPECT_FALSE(PathElementIsRuleWithin(path, /*strict=*/false));
  EXPECT_TRUE(ElementPartsHaveMarks(path));
  // Dots are what a leader consists of, so they do not count when something other than a leader is
  // required.
  EXPECT_FALSE(ElementPartsHaveMarks(path, /*require_non_leader=*/true));
}

}  // namespace
}  // namespace layout
