// From page objects, through their key-colour picture, to the verdict.

#include <gtest/gtest.h>

#include "layout/elements/layers/thumbnail_color.h"
#include "layout/elements/paths/rule_patterns.h"
#include "layout/elements/scans/element_grids.h"
#include "layout/elements/scans/open_table.h"
#include "layout/elements/scans/ruled_edges.h"
#include "layout/elements/scans/ruled_rows.h"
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

std::string Op(std::initializer_list<int> operands, std::string_view operators) {
  std::string text;
  for (const int operand : operands) text += std::to_string(operand) + " ";
  return text + std::string(operators) + " ";
}

std::string Stroke(int x, int y, int to_x, int to_y) { return Op({x, y}, "m") + Op({to_x, to_y}, "l S"); }

// All drawings are 240 by 120 units: six rows of four cells.
std::string Words() {
  std::string content;
  for (int y = 6; y < 120; y += 20) {
    for (int x = 10; x < 240; x += 60) content += "BT /F 10 Tf " + Op({x, y}, "Td (Words) Tj ET");
  }
  return content;
}

std::string Rulings(int row_pitch, int column_pitch, bool as_bars = false) {
  std::string content;
  for (int y = 0; row_pitch && y <= 120; y += row_pitch) {
    content += as_bars ? Op({0, y, 241, 1}, "re f") : Stroke(0, y, 240, y);
  }
  for (int x = 0; column_pitch && x <= 240; x += column_pitch) {
    content += as_bars ? Op({x, 0, 1, 121}, "re f") : Stroke(x, 0, x, 120);
  }
  return content;
}

std::string Stripes() { return "q 0.8 g 0 100 240 20 re f 0 60 240 20 re f 0 20 240 20 re f Q "; }

class Drawing {
 public:
  Drawing(const std::string& content, Edition edition, float scale = 1, int quarter_turns = 0)
      : page(300 * scale, 300 * scale, edition) {
    const std::string zoom = std::to_string(scale);
    page.AddFont("F", "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
    page.page_entries = "/Rotate " + std::to_string(90 * quarter_turns);
    page.Draw(zoom + " 0 0 " + zoom + " 0 0 cm 1 0 0 1 30 90 cm 0.5 w " + content);
    elements = page.Elements();
    const CJXQDFLR_PixelGrid grid{BoxOf(elements), MeanFontSize(elements).value_or(10 * scale) / 2};
    bitmap_ = CJXQDFLR_ThumbnailColourOrigin(grid, {.detail = true}).RenderTrimmed(elements).bitmap;
    if (bitmap_) picture = *bitmap_;
    histogram = BuildColorHistogram(picture);
  }

  ElementList Those(bool (CJXQDFLR_ContentElement::*is_kind)() const) const {
    ElementList found;
    std::ranges::copy_if(elements, std::back_inserter(found), is_kind);
    return found;
  }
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
    for (const float scale : {0.6f, 1.0f, 2.5f}) {
      for (int turns = 0; turns < 4; ++turns) {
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
        EXPECT_EQ(ElementsRenderAsTableBySize(drawing.elements), verdicts.find("frame") != verdicts.npos);
      }
    }
  }
}

TEST_P(PageScans, ASingleRuleCountsButNotThousandsOfShortOnes) {
  EXPECT_TRUE(ElementsRenderAsTable(Drawing(Stroke(0, 0, 0, 99), GetParam()).elements, kNaN));
  std::string content;
  for (int i = 0; i < 1500; ++i) {
    const int place = i % 60;
    content += Stroke(0, place, 60, place) + Stroke(place, 0, place, 60);
  }
  const Drawing hatched(content + Stroke(188, 190, 190, 190), GetParam());
  EXPECT_TRUE(ElementsRenderAsTable(ElementSpan(hatched.elements).last(3000), 2));
  EXPECT_FALSE(ElementsRenderAsTable(hatched.elements, 2));
}

TEST_P(PageScans, TextInsideAGrid) {
  const auto inside = [&](const std::string& rulings) {
    const Drawing drawing(rulings + Words(), GetParam());
    return ElementsInsideRuledGrid(drawing.elements, drawing.Those(&CJXQDFLR_ContentElement::IsText));
  };
  EXPECT_TRUE(inside(Rulings(20, 40)));
  EXPECT_FALSE(inside(Rulings(20, 60)));  // five columns are too few
  EXPECT_FALSE(inside(Rulings(20, 5)));   // all run together
  EXPECT_FALSE(inside(Rulings(20, 40) + "BT /F 10 Tf 0 130 Td (Title) Tj ET "));
}

TEST_P(PageScans, StripesWithoutAFrame) {
  const auto in_cells = [&](const std::string& content) {
    Drawing drawing(content, GetParam());
    return SectionTextInRuledCells(drawing.Section(), drawing.histogram, drawing.picture);
  };
  EXPECT_TRUE(in_cells(Stripes() + Words()));
  EXPECT_FALSE(in_cells(Stripes() + Words() + "BT /F 10 Tf 45 57 Td (I) Tj ET"));  // astride an edge

  const auto striped = [&](std::initializer_list<int> columns, int turns) {
    std::string content = Stripes() + Words();
    for (const int x : columns) content += Stroke(x, 0, x, 120);
    Drawing drawing(content, GetParam(), 1, turns);
    return SectionLooksLikeStripedTable(drawing.Section(), drawing.histogram, drawing.picture);
  };
  for (int turns = 0; turns < 4; ++turns) {
    EXPECT_TRUE(striped({62, 122, 182}, turns)) << turns;
    EXPECT_FALSE(striped({122}, turns)) << turns;
  }
  EXPECT_FALSE(striped({62, 122, 222}, 0));
}

TEST(TreeScans, HeadersAreSoughtOnlyInWhatStandsForThePage) {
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
  EXPECT_FALSE(passes(body));
  backdrop.Resize({0, 100, 5, 91});
  EXPECT_TRUE(passes(body));
  backdrop.Resize({0, 100, 6, 90});
  EXPECT_FALSE(passes(body));
  other.SetAttr(attr::kDecoration, Decoration::kStamp);
  EXPECT_TRUE(passes(body));
  EXPECT_FALSE(passes(other));
  body.SetAttr(attr::kRowColSpan, {.rows = {0, 1}});
  EXPECT_FALSE(passes(body));
}

TEST(TreeScans, OddBoxesAndSizesDoNoHarm) {
  constexpr float kInfinity = std::numeric_limits<float>::infinity();
  const LayerBitmap stripes = test::KeyPicture({"GGGGGG", "GGGGGG", "GGGGGG", "T.....", "......", "......"});
  for (const CJXQDFLR_Rect& box : {CJXQDFLR_Rect{},
                                   {5, 5, 5, 5},
                                   {9, 1, 9, 1},
                                   {0, kNaN, 0, 9},
                                   {-3e38f, 3e38f, -3e38f, 3e38f},
                                   {0, kInfinity, 0, 9},
                                   {0, 1e9f, 0, 1e9f}}) {
    test::TestTree tree;
    const ElementList elements{&tree.Box(box), &tree.Box(box)};
    for (const float size : {kNaN, 0.0f, -1.0f, 1e-30f, kInfinity}) {
      EXPECT_FALSE(ElementsRenderAsTable(elements, size));
    }
    EXPECT_FALSE(ElementsInsideRuledGrid(elements, elements));
    EXPECT_TRUE(TextInRuledCells(elements, BuildColorHistogram(*stripes), *stripes));
  }
  EXPECT_FALSE(ElementsRenderAsTableBySize({}));
  EXPECT_FALSE(ElementsInsideRuledGrid({}, {}));
}

// Two tables, each with a rule below its titles and nothing else: what stands between the rules is no table,
// unless a row of the same type takes the heading's place.
TEST(PageScans, AHeadingBetweenTwoRulesPartsTwoTables) {
  for (const float size : {10.0f, 15.0f}) {
    TestPage page(400, 300);
    const auto row = [&](float y, std::initializer_list<const char*> texts) {
      float x = 20;
      for (const char* text : texts) page.Text(text, {.x = std::exchange(x, x + 120), .y = y, .size = 10});
    };
    row(270, {"Name", "Price", "Stock"});
    page.Line({20, 265}, {380, 265}, 1);
    row(250, {"Bolt", "12.5", "340"});
    row(234, {"Nut", "12.7", "344"});
    page.Text("Small", {.x = 20, .y = 216, .size = size});
    row(198, {"Name", "Price", "Stock"});
    page.Line({20, 193}, {380, 193}, 1);
    row(178, {"Pin", "12.9", "348"});
    EXPECT_EQ(FindRuledRows(page.Elements()).has_value(), size == 10) << size;
  }
}

// Longer ones stand below titles that name several columns, in tables with other rules, too.
TEST(OpenTable, HasRulesOverSingleColumns) {
  for (const float length : {60.0f, 120.0f}) {
    TestPage page(400, 400);
    float y = 300;
    for (const auto& row :
         {std::array{"Bolt", "12.5", "340"}, {"Nut", "12.7", "344"}, {"Nail", "3.1", "52"}}) {
      float x = 50;
      for (const char* text : row) page.Text(text, {.x = std::exchange(x, x + 100), .y = y, .size = 10});
      y -= 14;
    }
    for (const float height : {312.0f, 268.0f}) page.Line({150, height}, {150 + length, height});
    EXPECT_EQ(FindOpenTable(page.Elements()).has_value(), length == 60) << length;
  }
}

TEST(OpenTable, NeedsColumnsOfNumbers) {
  using Rows = std::vector<std::vector<std::string_view>>;
  struct Case {
    const char* what;
    Rows rows;
    bool is_table;
  };
  const Case cases[] = {
      {"prices", {{"Bolt", "12.5", "340"}, {"Nut", "12.7", "344"}, {"Nail", "3.1", "52"}}, true},
      {"two rows", {{"Bolt", "12.5", "340"}, {"Nut", "12.7", "344"}}, false},
      {"contents", {{"1", "Bolts", "3"}, {"2", "Nuts", "7"}, {"3", "Nails", "12"}}, false},
      {"a list in two columns",
       {{"1", "Bolts", "4", "Nails"}, {"2", "Nuts", "5", "Hooks"}, {"3", "Pins", "6", "Tin"}},
       false},
      {"equations", {{"x1", "=", "3 y"}, {"x2", "=", "5 y + 7"}, {"x3", "=", "12 y"}}, false},
      {"equations among numbers",
       {{"Bolt", "12.5", "340"}, {"Nut", "n = 12", "344"}, {"Nail", "3.1", "52"}, {"Pin", "3.3", "57"}},
       true},
      {"words", {{"Bolts", "York", "good"}, {"Nuts", "Hull", "bad"}, {"Nails", "Bath", "good"}}, false},
      {"items that go on from the line above",
       {{"2", "Cover"}, {"3", "Titles", "14 pt"}, {"4", "Names", "11 pt"}, {"5", "Text", "9 pt"}},
       false},
      {"labels of a form", {{"2", "Sum:", "9"}, {"3", "Mean:", "3"}, {"4", "Least:", "2"}}, false},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    TestPage page(400, 400);
    float y = 300;
    for (const std::vector<std::string_view>& row : c.rows) {
      float x = 50;
      for (const std::string_view text : row) {
        page.Text(text, {.x = x, .y = y, .size = 10, .font = "Helvetica"});
        x += 60;
      }
      y -= 14;
    }
    EXPECT_EQ(FindOpenTable(page.Elements()).has_value(), c.is_table);
  }
}

// Whether they are one table or several texts that stand beside each other, only the painting order tells.
TEST(OpenTable, IsPaintedRowByRow) {
  for (const int painted_at_once : {4, 2, 1}) {  // columns
    TestPage page(400, 400);
    for (int part = 0; part < 4 / painted_at_once; ++part) {
      for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 4; ++column) {
          if (column / painted_at_once != part) continue;
          const int place = 7 * row + 31 * column;
          page.Text(column % 2 == 0 ? "word" : std::to_string(place),
                    {.x = 50.0f + 60 * column, .y = 300.0f - 14 * row, .size = 10, .font = "Helvetica"});
        }
      }
    }
    EXPECT_EQ(FindOpenTable(page.Elements()).has_value(), painted_at_once == 4);
  }
}

}  // namespace
}  // namespace layout
