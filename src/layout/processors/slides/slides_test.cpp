/*
 * Runs the slide step on small trees built from drawn pages and checks what the caller is told.
 * The trees are made by hand, from figures or from table cells, so no earlier layout step takes
 * part. Slides must be reported and slide mode kept for a handout, while a page with other content
 * or in a jumbled order must end the mode and leave no slide in the tree.
 */
#include <gtest/gtest.h>

#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/slides/slide_processor.h"
#include "testing/test_page.h"

namespace layout {
namespace {

using test::TestPage;
using Element = CJXQDFLR_StructureElement;

// Starts in slide mode, without which the step returns at once. The count stays 0 if nothing is
// reported.
struct SlideHost final : IJXQDFLR_CallBack {
  SlideHost() { slide_mode = true; }
  void ReportSlideRects(std::span<const CJXQDFLR_Rect> slides) override {
    count = static_cast<int>(slides.size());
  }

  int count = 0;
};

// Left, right, bottom, top. The four boxes are 230 by 170, listed row by row from the top, with
// gaps of 30 across and 130 down.
constexpr CJXQDFLR_Rect kSlides[] = {
    {50, 280, 500, 670}, {310, 540, 500, 670}, {50, 280, 200, 370}, {310, 540, 200, 370}};

// Runs the step on figures that a page of pictures became; their order is that of the boxes.
class Handout {
 public:
  Handout(std::span<const CJXQDFLR_Rect> boxes, bool with_text) : page_(595, 842) {
    for (const CJXQDFLR_Rect& box : boxes) page_.Image(box, 0x3366CC);
    // The block measures 520 by 140, which is 72800, more than the 12% of the page (about 60100)
    // that other blocks may take.
    if (with_text) page_.Box({40, 560, 690, 830}, {.fill = 0x888888});
    CJXQDFLR_RecognizeContext& context = page_.context();
    StructureList blocks;
    for (CJXQDFLR_ContentElement* element : page_.Elements())
      blocks.push_back(&NewLeaf(
          context, element->IsImage() ? StructureType::kFigure : StructureType::kSection, {element}));
    context.result_root = &NewGroup(context, StructureType::kRoot, blocks);
    CJXQDFLR_SlideProcessor step;
    step.Start(ContextRef(&context));
    EXPECT_EQ(step.Continue(&host), kFinished);
  }

  size_t CountSlides() {
    return CollectDescendants(*page_.context().result_root, StructureType::kSlide).size();
  }

  SlideHost host;

 private:
  TestPage page_;
};

TEST(Slides, HandoutsAreSetApart) {
  Handout handout(kSlides, /*with_text=*/false);
  EXPECT_EQ(handout.host.count, 4);
  EXPECT_EQ(handout.CountSlides(), 4);
  EXPECT_TRUE(handout.host.slide_mode);
}

TEST(Slides, CellsOfARuledTableAreSlides) {
  TestPage page(595, 842);
  // The outlines are drawn first, so that elements 0 to 3 are the rulings and 4 to 7 the pictures.
  // The lower left picture, in row 1 and column 0, is then element 6.
  for (const CJXQDFLR_Rect& box : kSlides) page.Box(box, {.fill = std::nullopt, .stroke = 0});
  for (const CJXQDFLR_Rect& box : kSlides) page.Box(box, {.fill = 0x3366CC});
  CJXQDFLR_RecognizeContext& context = page.context();
  const ElementList elements = page.Elements();
  ASSERT_EQ(elements.size(), 8);
  StructureList rows;
  for (int row = 0; row < 2; ++row) {
    StructureList cells;
    for (int column = 0; column < 2; ++column) {
      Element& picture = NewLeaf(context, StructureType::kFigure, {elements[4 + 2 * row + column]});
      cells.push_back(&NewGroup(context, StructureType::kTableCell, {&picture}));
      cells.back()->SetAttr(attr::kRowColSpan, {.rows = {row, row + 1}, .columns = {column, column + 1}});
    }
    rows.push_back(&NewGroup(context, StructureType::kTableRow, cells));
  }
  rows.push_back(&NewLeaf(context, StructureType::kRulings, {elements.begin(), elements.begin() + 4}));
  context.result_root =
      &NewGroup(context, StructureType::kRoot, {&NewGroup(context, StructureType::kTable, rows)});
  SlideHost host;
  CJXQDFLR_SlideProcessor step;
  step.Start(ContextRef(&context));
  EXPECT_EQ(step.Continue(&host), kFinished);
  EXPECT_EQ(host.count, 4);
}

TEST(Slides, OtherPagesEndTheMode) {
  // Lower right, upper left, lower left, upper right: neither by rows nor by columns. This list is
  // run without the text block, so that the order alone is at fault.
  const CJXQDFLR_Rect out_of_order[] = {kSlides[3], kSlides[0], kSlides[2], kSlides[1]};
  for (const bool with_text : {true, false}) {
    Handout handout(with_text ? std::span<const CJXQDFLR_Rect>(kSlides) : out_of_order, with_text);
    EXPECT_EQ(handout.host.count, 0);
    EXPECT_EQ(handout.CountSlides(), 0);
    EXPECT_FALSE(handout.host.slide_mode);
  }
}

}  // namespace
}  // namespace layout
