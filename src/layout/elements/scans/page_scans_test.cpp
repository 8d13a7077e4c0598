// From page objects, through their key-colour picture, to the verdict.

#include <gtest/gtest.h>

#include "layout/elements/layers/thumbnail_color.h"
#include "layout/elements/paths/rule_patterns.h"
#include "layout/elements/scans/element_grids.h"
#include "layout/elements/scans/ruled_edges.h"
#include "layout/elements/scans/ruled_table.h"
#include "layout/elements/scans/section_pretests.h"
#include "layout/elements/scans/striped_table.h"
#include "layout/elements/scans/table_pretests.h"
#include "layout/elements/text/font_size.h"
#include "testing/test_page.h"
#include "testing/test_picture.h"
#include "testing/test_tree.h"

namespace layout {
namespace {

using test::TestPage;

// Ends in a space, so pieces can be joined as they are: Op({0, 60}, "m") gives "0 60 m ".
std::string Op(std::initializer_list<int> operands, std::string_view operators) {
  std::string text;
  for (const int operand : operands) text += std::to_string(operand) + " ";
  return text + std::string(operators) + " ";
}

std::string Stroke(int x, int y, int to_x, int to_y) { return Op({x, y}, "m") + Op({to_x, to_y}, "l S"); }

// All drawings are 240 by 120 units: six rows of four cells.
std::string Words() {
  std::string content;
  // Baselines lie at 6, 26 and so on up to 106, and words start at 10, 70, 130 and 190. Rulings at
  // multiples of 20 and 60 therefore pass between them.
  for (int y = 6; y < 120; y += 20) {
    for (int x = 10; x < 240; x += 60) content += "BT /F 10 Tf " + Op({x, y}, "Td (Words) Tj ET");
  }
  return content;
}

std::string Rulings(int row_pitch, int column_pitch, bool as_bars = false) {
  std::string content;
  // A pitch of 0 leaves out that direction; the test must come first in the condition, or the loop
  // would not end. Pitches of 20 and 60 give seven rows and five columns of rulings.
  for (int y = 0; row_pitch && y <= 120; y += row_pitch) {
    // One unit longer than a stroke, to reach across the bar that covers 240 to 241.
    content += as_bars ? Op({0, y, 241, 1}, "re f") : Stroke(0, y, 240, y);
  }
  for (int x = 0; column_pitch && x <= 240; x += column_pitch) {
    content += as_bars ? Op({x, 0, 1, 121}, "re f") : Stroke(x, 0, x, 120);
  }
  return content;
}

// Grey bands at 20 to 40, 60 to 80 and 100 to 120. The saved graphics state is restored at the
// end, so that words drawn afterwards are not grey.
std::string Stripes() { return "q 0.8 g 0 100 240 20 re f 0 60 240 20 re f 0 20 240 20 re f Q "; }

class Drawing {
 public:
  // The drawing is moved by 30 and 90 units on a page of 300 by 300, which centres its 240 by 120
  // units and leaves room for them at every quarter turn. The shift follows the zoom in the matrix
  // and so is scaled with it.
  Drawing(const std::string& content, Edition edition, float scale = 1, int quarter_turns = 0)
      : page(300 * scale, 300 * scale, edition) {
    const std::string zoom = std::to_string(scale);
    page.AddFont("F", "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
    page.page_entries = "/Rotate " + std::to_string(90 * quarter_turns);
    page.Draw(zoom + " 0 0 " + zoom + " 0 0 cm 1 0 0 1 30 90 cm 0.5 w " + content);
    elements = page.Elements();
    // Two pixels to the size of the text, as in the code under test; a drawing without text is
    // taken to have size 10 before scaling.
    const CJXQDFLR_PixelGrid grid{BoxOf(elements), MeanFontSize(elements).value_or(10 * scale) / 2};
    bitmap_ = CJXQDFLR_ThumbnailColourOrigin(grid, {.detail = true}).RenderTrimmed(elements).bitmap;
    // A view of bitmap_, which must live as long as the picture is used. If nothing was painted,
    // the picture stays empty and the histogram is that of an empty picture.
    if (bitmap_) picture = *bitmap_;
    histogram = BuildColorHistogram(picture);
  }

  ElementList Those(bool (CJXQDFLR_ContentElement::*is_kind)() const) const {
    ElementList found;
    std::ranges::copy_if(elements, std::back_inserter(found), is_kind);
    return found;
  }
  // Builds a new leaf in the page's context on each call, holding all elements of the drawing.
  CJXQDFLR_StructureElement& Section() { return NewLeaf(page.context(), StructureType::kGroup, elements); }

  TestPage page;
  ElementList elements;
  KeyBitmap picture;
  ColorHistogram histogram;

 private:
  LayerBitmap bitmap_;
};

class PageScans : public testing::TestWithParam<Edition> {};
INSTANTIATE_TEST_SUITE_P(Editions, PageScans, testing::ValuesIn(kEditions));

TEST_P(PageScans, TablesFramesRulesAndTextAreToldApartAtAnyScaleAndTurn) {
  const std::string between_rows = Stroke(0, 60, 240, 60);
  // The verdicts are the words that the note calls below add, in their order, parted by single
  // spaces. A new check has to be put at the matching place in these strings.
  const struct {
    const char* what;
    std::string content;
    const char* verdicts;
  } cases[] = {
      {"a table", Rulings(20, 60), "grid cells frame"},
      {"a table of filled bars", Rulings(20, 60, true), "grid cells frame"},
      {"a table of dashed rules", "[8 3] 0 d " + Rulings(20, 60), "grid cells frame dashed"},
      {"a table without columns", Rulings(20, 0), "grid"},
      {"a framed box", "0 0 240 120 re S ", "grid frame"},
      {"a solid rule", between_rows, ""},
      {"a dashed rule", "[8 3] 0 d " + between_rows, "dashed"},
      {"a dotted rule", "[0.5 1] 0 d " + between_rows, "dotted"},
      {"plain text", "", ""},
      {"text on a background", "q 0.8 g 0 0 240 120 re f Q ", ""},
  };
  for (const auto& c : cases) {
    // Ten drawings at three scales and four turns make 120 pictures for each edition.
    for (const float scale : {0.6f, 1.0f, 2.5f}) {
      for (int turns = 0; turns < 4; ++turns) {
        // The content goes before the words, because the checks for dashes and dots look at the
        // first element.
        const Drawing drawing(c.content + Words(), GetParam(), scale, turns);
        std::string verdicts;
        const auto note = [&](bool holds, std::string word) {
          if (holds) verdicts += (verdicts.empty() ? "" : " ") + word;
        };
        note(BitmapShowsGrid(drawing.picture, false, GetParam()), "grid");
        note(SegmentGridTest(drawing.picture), "cells");
        note(IsBorderMostlyRuled(drawing.picture, false), "frame");
        note(IsDashedRule(*drawing.elements.front()), "dashed");
        note(IsDottedRule(*drawing.elements.front()), "dotted");
        SCOPED_TRACE(testing::Message() << c.what << ", scale " << scale << ", turns " << turns);
        EXPECT_EQ(verdicts, c.verdicts) << testing::PrintToString(test::RowsOf(drawing.picture));
        // Through the elements the answer is stricter than "grid": seven rows of rulings without
        // columns show a grid but are no table here.
        EXPECT_EQ(ElementsRenderAsTableBySize(drawing.elements), verdicts.find("frame") != verdicts.npos);
      }
    }
  }
}

TEST_P(PageScans, ASingleRuleCountsButNotThousandsOfShortOnes) {
  // The picture of a lone stroke is one pixel across and is accepted before rulings are counted.
  EXPECT_TRUE(ElementsRenderAsTable(Drawing(Stroke(0, 0, 0, 99), GetParam()).elements, kNaN));
  std::string content;
  // 3000 strokes, 25 on each of 120 places, so that neighbouring lines are all filled and count as
  // thick.
  for (int i = 0; i < 1500; ++i) {
    const int place = i % 60;
    content += Stroke(0, place, 60, place) + Stroke(place, 0, place, 60);
  }
  // The far stroke stretches the region to 190 units, which makes strokes of 60 shorter than half
  // the picture. It is also element 3001, one more than the density test lets pass.
  const Drawing hatched(content + Stroke(188, 190, 190, 190), GetParam());
  // Drops the first stroke, which 24 others repeat. The picture stays the same and just the number
  // of elements changes the verdict.
  EXPECT_TRUE(ElementsRenderAsTable(ElementSpan(hatched.elements).last(3000), 2));
  EXPECT_FALSE(ElementsRenderAsTable(hatched.elements, 2));
}

TEST_P(PageScans, TextInsideAGrid) {
  const auto inside = [&](const std::string& rulings) {
    const Drawing drawing(rulings + Words(), GetParam());
    return ElementsInsideRuledGrid(drawing.elements, drawing.Those(&CJXQDFLR_ContentElement::IsText));
  };
  // Seven columns pass the limit of five, though the seven rows do not pass theirs of ten.
  EXPECT_TRUE(inside(Rulings(20, 40)));
  EXPECT_FALSE(inside(Rulings(20, 60)));  // five columns are too few
  EXPECT_FALSE(inside(Rulings(20, 5)));   // all run together
  // The title stands at 130, above the top ruling at 120.
  EXPECT_FALSE(inside(Rulings(20, 40) + "BT /F 10 Tf 0 130 Td (Title) Tj ET "));
}

TEST_P(PageScans, StripesWithoutAFrame) {
  const auto in_cells = [&](const std::string& content) {
    Drawing drawing(content, GetParam());
    return SectionTextInRuledCells(drawing.Section(), drawing.histogram, drawing.picture);
  };
  EXPECT_TRUE(in_cells(Stripes() + Words()));
  // The letter starts at 57 and reaches over the lower edge of the stripe at 60.
  EXPECT_FALSE(in_cells(Stripes() + Words() + "BT /F 10 Tf 45 57 Td (I) Tj ET"));  // astride an edge

  const auto striped = [&](std::initializer_list<int> columns, int turns) {
    std::string content = Stripes() + Words();
    // Rulings at 62, 122 and 182 part all four columns of words, which start at 10, 70, 130 and
    // 190.
    for (const int x : columns) content += Stroke(x, 0, x, 120);
    Drawing drawing(content, GetParam(), 1, turns);
    return SectionLooksLikeStripedTable(drawing.Section(), drawing.histogram, drawing.picture);
  };
  for (int turns = 0; turns < 4; ++turns) {
    EXPECT_TRUE(striped({62, 122, 182}, turns)) << turns;
    EXPECT_FALSE(striped({122}, turns)) << turns;
  }
  // 222 lies beyond the last words, so nothing parts those at 130 from those at 190.
  EXPECT_FALSE(striped({62, 122, 222}, 0));
}

TEST(TreeScans, HeadersAreSoughtOnlyInWhatStandsForThePage) {
  // Text in the first and last rows with blank rows between, the same for all sections: the
  // verdicts differ by the tree alone.
  const LayerBitmap text = test::KeyPicture({"T", ".", ".", ".", "T"});
  const auto passes = [&](const CJXQDFLR_StructureElement& section) {
    return HeaderFooterPreTest(section, BuildColorHistogram(*text), *text);
  };
  test::TestTree tree;
  auto& body = tree.Leaf(StructureType::kGroup, {&tree.Box({10, 90, 10, 90})});
  auto& backdrop = tree.Box({0, 100, 0, 86});
  auto& other = tree.Leaf(StructureType::kGroup, {&backdrop});
  auto& both = tree.Group(StructureType::kGroup, {&body, &other});
  EXPECT_TRUE(passes(tree.Root({&both, &tree.Leaf(StructureType::kGroup, {&tree.Box({0, 100, 0, 100})})})));
  EXPECT_TRUE(passes(both));

  body.SetAttr(attr::kBackgroundRef, &other);
  // The backdrop is 86 units high but ends at 86, short of the body's edge at 90. Moved to 5 to 91
  // it covers the body and passes; from 6 to 90 it still covers it, but is 84 high and fails.
  EXPECT_FALSE(passes(body));
  backdrop.Resize({0, 100, 5, 91});
  EXPECT_TRUE(passes(body));
  backdrop.Resize({0, 100, 6, 90});
  EXPECT_FALSE(passes(body));
  // As a stamp the other section no longer holds back the body that refers to it, but fails
  // itself.
  other.SetAttr(attr::kDecoration, Decoration::kStamp);
  EXPECT_TRUE(passes(body));
  EXPECT_FALSE(passes(other));
  body.SetAttr(attr::kRowColSpan, {.rows = {0, 1}});
  EXPECT_FALSE(passes(body));
}

TEST(TreeScans, OddBoxesAndSizesDoNoHarm) {
  constexpr float kInfinity = std::numeric_limits<float>::infinity();
  const LayerBitmap stripes = test::KeyPicture({"GGGGGG", "GGGGGG", "GGGGGG", "T.....", "......", "......"});
  // An empty box, a point, an inverted box, NaN, a width that overflows float to infinity (3e38 +
  // 3e38), an infinite side and a huge but finite one.
  for (const CJXQDFLR_Rect& box : {CJXQDFLR_Rect{},
                                   {5, 5, 5, 5},
                                   {9, 1, 9, 1},
                                   {0, kNaN, 0, 9},
                                   {-3e38f, 3e38f, -3e38f, 3e38f},
                                   {0, kInfinity, 0, 9},
                                   {0, 1e9f, 0, 1e9f}}) {
    test::TestTree tree;
    const ElementList elements{&tree.Box(box), &tree.Box(box)};
    // NaN, 0 and -1 are replaced by a usable size, while 1e-30 and infinity are positive and may
    // reach the pixel grid as they are.
    for (const float size : {kNaN, 0.0f, -1.0f, 1e-30f, kInfinity}) {
      EXPECT_FALSE(ElementsRenderAsTable(elements, size));
    }
    EXPECT_FALSE(ElementsInsideRuledGrid(elements, elements));
    EXPECT_TRUE(TextInRuledCells(elements, BuildColorHistogram(*stripes), *stripes));
  }
  // Without elements there is no first one to ask, so the tests must return before they look for
  // it.
  EXPECT_FALSE(ElementsRenderAsTableBySize({}));
  EXPECT_FALSE(ElementsInsideRuledGrid({}, {}));
}

}  // namespace
}  // namespace layout
