#include "layout/processors/figures/figure_processor.h"

#include <gtest/gtest.h>

#include "graphics/bitmap/bitmap.h"
#include "layout/elements/tree/check_tree.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/detected_box.h"
#include "layout/framework/model_modules.h"
#include "layout/processors/figures/cell_graphics.h"
#include "testing/line_model.h"
#include "testing/test_page.h"

namespace layout {
namespace {

using enum StructureType;

// Such as "Page(Div(Figure) P)", without the content.
std::string ShapeOf(const CJXQDFLR_StructureElement& element) {
  std::string shape(TagOf(element.GetType()));
  if (Children(element).empty()) return shape;
  shape += '(';
  for (const CJXQDFLR_StructureElement* child : Children(element)) {
    // The last character is a bracket only before the first child, so the blank goes between
    // siblings.
    if (shape.back() != '(') shape += ' ';
    shape += ShapeOf(*child);
  }
  return shape + ')';
}

// Makes a processor stop wherever it can, so that anything it fails to keep between two calls
// shows up in the result.
struct AlwaysPause final : IJXQDFLR_CallBack {
  bool NeedToPauseNow() override { return true; }
};

class Figures : public ::testing::Test {
 protected:
  CJXQDFLR_StructureElement& Leaf(StructureType type, size_t object) {
    return NewLeaf(page.context(), type, {&page.Element(object)});
  }
  CJXQDFLR_StructureElement& TextBlock(size_t object) { return Group(kSection, {&Leaf(kLine, object)}); }
  CJXQDFLR_StructureElement& Group(StructureType type, StructureList children) {
    return NewGroup(page.context(), type, std::move(children));
  }

  // Besides returning the shape, this checks that the content elements are as many after the run
  // as before: a processor may move them, but not lose or double them.
  template <class Processor>
  std::string ShapeAfter(StructureList children) {
    CJXQDFLR_StructureElement& root = Group(kRoot, std::move(children));
    page.context().result_root = &root;
    const size_t content = GetContentElementsDeep(root).size();
    Processor processor;
    processor.Start(ContextRef(&page.context()));
    AlwaysPause pause;
    Status status;
    // The same callback is passed each time; the loop ends on the first status that does not ask
    // for more.
    while ((status = processor.Continue(&pause)) == kToBeContinued) {
    }
    EXPECT_EQ(status, kFinished);
    EXPECT_EQ(CheckTree(root), std::nullopt);
    EXPECT_EQ(GetContentElementsDeep(root).size(), content);
    return ShapeOf(root);
  }

  test::TestPage page{400, 400};
};

// The section climbs out of the column set and then out of the group, and takes the group's span
// of rows with it. The second group stays, since it holds two figures.
TEST_F(Figures, WrappersAroundOneThingGo) {
  for (float x : {10.0f, 110.0f, 210.0f}) page.Box({x, x + 50, 10, 60});
  CJXQDFLR_StructureElement& text = Leaf(kSection, 0);
  CJXQDFLR_StructureElement& wrapper = Group(kGroup, {&Group(kColumnSet, {&text})});
  wrapper.SetAttr(attr::kRowColSpan, {.rows = {2, 3}, .columns = {}});
  EXPECT_EQ(ShapeAfter<CJXQDFLR_AIFigureProcessor>(
                {&wrapper, &Group(kGroup, {&Leaf(kFigure, 1), &Leaf(kFigure, 2)})}),
            "Page(Sect Div(Figure Figure))");
  EXPECT_EQ(text.GetAttr(attr::kRowColSpan).rows, (CJXQDFLR_IntRange{2, 3}));
}

// The paragraph at a height of 350 lies above the region, which ends at 305. The drawings are 2
// points apart, less than the 9 allowed, and the label stands inside the lower one, so the three
// make one group.
TEST_F(Figures, WhatLiesInADetectedPlaceIsOneFigure) {
  struct Case {
    const char* what;
    CJXQDFLR_DetectedBox found;
    const char* shape;
  };
  // The low region is 119 - 95 = 24 points high, just under the least height of 25.
  const Case cases[] = {
      {"drawing and label",
       {{95, 305, 95, 305}, 1, 3},
       "Page(Sect(Line) Decoration(Figure Div(Sect(Line))))"},
      {"a chart, which has its own step",
       {{95, 305, 95, 305}, 1, 14},
       "Page(Sect(Line) Figure Figure Sect(Line))"},
      {"too low", {{95, 305, 95, 119}, 1, 3}, "Page(Sect(Line) Figure Figure Sect(Line))"},
  };
  page.Text("a paragraph above", {.x = 100, .y = 350});
  page.Box({100, 300, 100, 200});
  page.Box({100, 300, 202, 300});
  page.Text("label", {.x = 150, .y = 150});
  for (const Case& each : cases) {
    SCOPED_TRACE(each.what);
    // The objects on the page serve all cases; the detected box and the tree are new for each.
    GetDetectionItems(page.context()) = {each.found};
    EXPECT_EQ(ShapeAfter<CJXQDFLR_AIFigureProcessor>(
                  {&TextBlock(0), &Leaf(kFigure, 1), &Leaf(kFigure, 2), &TextBlock(3)}),
              each.shape);
  }
}

// Reads each bar of ink as a "1".
struct BarModel final : test::LineModel {
  bool Recognize(const CJXQ_DIBitmap& line, std::span<Guess> strips) override {
    for (size_t i = 0; i < strips.size(); ++i) {
      // Looks at the middle of the strip, halfway up the line: strip 2 is sampled at two and a
      // half strip widths.
      const int x = static_cast<int>(i) * kStripWidth + kStripWidth / 2;
      if ((line.GetPixel(x, line.height() / 2) & 0xFF) < 0x80) strips[i] = {u'1', confidence};
    }
    return true;
  }
  std::vector<Guess> Decode(std::span<const Guess> strips) override {
    return std::vector<Guess>(GetCharSpans(strips)->size(), {u'1', confidence});
  }

  float confidence = 0.9f;
};

// Reads nothing, so a text found in the test must come from the line model.
struct NoGlyphs final : CJXQDF_OCRV2_Module {
  std::optional<GlyphReading> Recognize(const CJXQ_DIBitmap&) override { return std::nullopt; }
};

// Three bars are drawn in the first of ten cells, and the other nine hold text or plain spans. The
// cases show both limits: eight cells of text are enough and seven are not, and a confidence of
// 0.9 is enough where 0.6 is not.
TEST_F(Figures, CellsAmongDrawnTextAreReadToo) {
  struct Case {
    float confidence;
    int cells_of_text;
    bool is_read;
  };
  const Case cases[] = {{0.9f, 8, true}, {0.6f, 8, false}, {0.9f, 7, false}};
  page.Path("100 100 10 20 re 120 100 10 20 re 140 100 10 20 re");
  for (int i = 0; i < 10; ++i) page.Box({10, 20, 10.0f * i, 10.0f * i + 5});
  for (const Case& each : cases) {
    BarModel lines;
    lines.confidence = each.confidence;
    NoGlyphs glyphs;
    ModelModules models{.glyph_ocr = &glyphs, .line_ocr = &lines};
    page.context().options.models = &models;
    StructureList cells{&Group(kTableCell, {&Leaf(kFigure, 0)})};
    for (int i = 1; i < 10; ++i) {
      cells.push_back(&Group(kTableCell, {&Leaf(i <= each.cells_of_text ? kActualText : kSpan, i)}));
    }
    // Taken before the list is moved away; the element itself stays where it is.
    CJXQDFLR_StructureElement& cell = *cells.front();
    ShapeAfter<CJXQDFLR_ActualTextPostProcessor>({&Group(kTable, {&Group(kTableRow, std::move(cells))})});
    // Has to stop the test on failure, as the code below takes the first text without asking
    // whether there is one.
    ASSERT_EQ(ShapeOf(cell), each.is_read ? "TD(Sect(Line(ActualText)))" : "TD(Figure)");
    if (each.is_read) {
      const CJXQDFLR_StructureElement& text = *CollectDescendants(cell, kActualText).front();
      EXPECT_EQ(text.FindPartList()->CollectEntryTexts(), u"111");
    }
  }
}

}  // namespace
}  // namespace layout
