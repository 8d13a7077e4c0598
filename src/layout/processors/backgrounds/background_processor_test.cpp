/*
 * Builds small pages with known boxes and words, runs single steps on them and checks the
 * attributes and boxes they leave behind. Two tests call the painting order and the raster
 * comparison directly; the others go through RunStep, which drives a step to its end while asking
 * it to pause at every chance. Page objects are addressed by the order in which they were drawn,
 * so moving a drawing call changes the indices used after it. The tree must be complete and set as
 * result_root before a step runs.
 */
#include "layout/processors/backgrounds/background_processor.h"

#include <gmock/gmock.h>

#include "layout/elements/tree/tree_edit.h"
#include "layout/framework/fonts/font_utils.h"
#include "layout/processors/backgrounds/character_vote_processor.h"
#include "layout/processors/backgrounds/coverage_agreement.h"
#include "layout/processors/backgrounds/ink_box_processor.h"
#include "testing/test_page.h"

namespace layout {
namespace {

// The attributes hold colours with alpha, while the pages are drawn with plain RGB, so the same
// yellow is needed in both forms.
constexpr Argb kYellow = 0xFFFFEE88;
constexpr uint32_t kYellowInk = 0xFFEE88;

// Asks for a pause whenever it is consulted, so that a step has to resume from its saved state.
class PauseAfterEachStage final : public IJXQDFLR_CallBack {
  bool NeedToPauseNow() override { return true; }
};

// The page object with that index as a painted ground.
CJXQDFLR_StructureElement& PanelOf(test::TestPage& page, size_t object) {
  auto& panel = NewLeaf(page.context(), StructureType::kFigure, {&page.Element(object)});
  // IsBackgroundSection rejects an element without this attribute, whatever its box.
  panel.SetAttr(attr::kPlacement, Placement::kBackground);
  return panel;
}

template <class Processor>
void RunStep(test::TestPage& page) {
  Processor step;
  PauseAfterEachStage pause;
  step.Start(ContextRef(&page.context()));
  Status status = kToBeContinued;
  // The limit of ten calls turns a step that never finishes into a failed expectation instead of
  // an endless test.
  for (int calls = 0; status == kToBeContinued && calls < 10; ++calls) status = step.Continue(&pause);
  EXPECT_EQ(status, kFinished);
}

// Covers the outcomes of ClassifyBackgroundLink: nothing hidden, all hidden by an opaque panel,
// all beneath a translucent one, and only some of the text hidden.
TEST(PaintingOrder, TellsWhetherAPanelLiesBehindTheText) {
  struct Case {
    const char* what;
    bool text_first;
    CJXQDFLR_Rect panel;
    float opacity;
    Placement placement;
  };
  // The sides are given as left, right, bottom, top. The lower edge at 95 lies between the lines
  // at 60 and 100, so kFirstLine covers only the upper one.
  constexpr CJXQDFLR_Rect kWholePage{10, 190, 10, 190}, kFirstLine{10, 190, 95, 190};
  const Case cases[] = {
      {"text on a panel", false, kWholePage, 1, Placement::kBackground},
      {"painted over", true, kWholePage, 1, Placement::kForeground},
      {"marked with a translucent pen", true, kWholePage, 0.5f, Placement::kBackground},
      {"one of two lines painted over", true, kFirstLine, 1, Placement::kNone},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    test::TestPage page;
    const auto draw_panel = [&] { page.Box(c.panel, {.fill = kYellowInk, .opacity = c.opacity}); };
    if (!c.text_first) draw_panel();
    page.Text("first line", {.x = 40, .y = 100});
    page.Text("second line", {.x = 40, .y = 60});
    if (c.text_first) draw_panel();
    // With the panel drawn first it is object 0 and the lines are 1 and 2; drawn last, it is
    // object 2 and the lines are 0 and 1.
    const size_t text = c.text_first ? 0 : 1;
    auto& section =
        NewLeaf(page.context(), StructureType::kSection, {&page.Element(text), &page.Element(text + 1)});
    auto& panel = PanelOf(page, c.text_first ? 2 : 0);
    EXPECT_EQ(ClassifyBackgroundLink(section, PanelPieces(panel)), c.placement);
  }
}

TEST(CoverageAgreement, ComparesWhatCellsAndPiecesCover) {
  using Boxes = std::vector<CJXQDFLR_Rect>;
  // left and top_right together cover three quarters of whole. The missing quarter exceeds the
  // limit of 0.15 for pixels of 10, but stays below the 0.35 allowed for pixels of 2, which is why
  // the same boxes give both answers.
  const CJXQDFLR_Rect whole{0, 100, 0, 100}, left{0, 50, 0, 100}, top_right{50, 100, 50, 100};
  struct Case {
    const char* what;
    Boxes cells, pieces;
    float pixel;
    bool agree;
  };
  const Case cases[] = {
      {"one panel behind two cells", {left, {50, 100, 0, 100}}, {whole}, 10, true},
      {"a cell is missing", {left, top_right}, {whole}, 10, false},
      {"the same, with tiny text", {left, top_right}, {whole}, 2, true},
      {"cells on half of the panel", {left}, {whole}, 10, false},
      {"no text size", {whole}, {whole}, 0, false},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(RasterCoverageAgrees(c.cells, c.pieces, {whole, c.pixel}), c.agree);
  }
}

// Two rows of two cells from (20, 20) to (180, 100), with a word in each, beside a panel.
struct ShadedTable {
  // The constructor draws, builds the tree and runs the step, so the tests only have to look at
  // the result.
  ShadedTable(const CJXQDFLR_Rect& ground, Edition edition) : page(200, 200, edition) {
    page.Box(ground, {.fill = kYellowInk});
    // The words become objects 1 to 4, row by row. For i = 3 the place is x = 30 + 80 = 110 and y
    // = 75 - 40 = 35, in the lower right cell.
    for (int i = 0; i < 4; ++i) page.Text("word", {.x = 30.f + 80 * (i % 2), .y = 75.f - 40 * (i / 2)});
    panel = &PanelOf(page, 0);
    StructureList rows;
    for (int row = 0; row < 2; ++row) {
      StructureList own;
      for (int column = 0; column < 2; ++column) {
        // Object 0 is the panel, hence the 1: row 1, column 0 gives 1 + 2 + 0 = 3, the first word
        // of the lower row.
        auto& line = NewLeaf(page.context(), StructureType::kLine, {&page.Element(1 + 2 * row + column)});
        auto& cell = NewGroup(page.context(), StructureType::kTableCell, {&line});
        // Row 1, column 1 gives left = 100 and top = 60, so the cell spans 100 to 180 and 20 to
        // 60.
        const float left = 20 + 80.f * column, top = 100 - 40.f * row;
        cell.SetRect({left, left + 80, top - 40, top});
        own.push_back(&cell);
        cells.push_back(&cell);
      }
      rows.push_back(&NewGroup(page.context(), StructureType::kTableRow, own));
    }
    table = &NewGroup(page.context(), StructureType::kTable, rows);
    page.context().result_root = &NewGroup(page.context(), StructureType::kRoot, {panel, table});
    RunStep<CJXQDFLR_BackgroundProcessor>(page);
  }

  // The pointers below refer to elements made in the context of this page, so they are of use only
  // as long as it lives.
  test::TestPage page;
  CJXQDFLR_StructureElement *panel, *table;
  StructureList cells;
};

// Tries a panel behind the whole table, one behind its upper row and one that does not touch it,
// in each edition.
TEST(BackgroundProcessor, ATableLiesOnItsPanelAsAWholeOrCellByCell) {
  for (const Edition edition : kEditions) {
    const ShadedTable whole({20, 180, 20, 100}, edition);
    EXPECT_EQ(whole.table->GetAttr(attr::kBackgroundRef).Get(), whole.panel);
    EXPECT_EQ(whole.table->GetAttr(attr::kBackgroundColor), kYellow);
    // A link of the whole table stands for its cells, which get no colour of their own, and the
    // panel is not marked.
    EXPECT_FALSE(whole.cells[0]->HasAttr(attr::kBackgroundColor));
    EXPECT_FALSE(whole.panel->HasAttr(attr::kBackgroundMark));

    // The panel ends at y = 60, where the lower row begins, so the two lower cells rule out a link
    // of the whole table and the upper two are linked singly.
    const ShadedTable first_row({20, 180, 60, 100}, edition);
    EXPECT_FALSE(first_row.table->HasAttr(attr::kBackgroundRef));
    EXPECT_EQ(first_row.panel->GetAttr(attr::kBackgroundMark), 1);
    for (int i = 0; i < 4; ++i) {
      EXPECT_EQ(first_row.cells[i]->GetAttr(attr::kBackgroundRef).Get(), i < 2 ? first_row.panel : nullptr);
      // For the lower cells the attribute is absent and reads as 0.
      EXPECT_EQ(first_row.cells[i]->GetAttr(attr::kBackgroundColor), i < 2 ? kYellow : 0);
    }

    // The panel starts at y = 120 and the table ends at 100, so it does not meet the table.
    const ShadedTable apart({20, 180, 120, 190}, edition);
    for (const CJXQDFLR_StructureElement* cell : apart.cells) {
      EXPECT_FALSE(cell->HasAttr(attr::kBackgroundRef));
      EXPECT_FALSE(cell->HasAttr(attr::kBackgroundColor));
    }
  }
}

// Two grounds lie under two texts: a small box next to its section in one group, and a large
// ground directly below the root.
TEST(BackgroundProcessor, SectionsAndPagesKnowTheirPanel) {
  test::TestPage page;
  page.Box({0, 200, 0, 200}, {.fill = 0x336699});
  page.Box({20, 120, 100, 130}, {.fill = kYellowInk});
  page.Text("on the box", {.x = 22, .y = 112, .size = 16});
  page.Text("on the page", {.x = 22, .y = 30});
  // Objects 0 and 1 are the grounds, 2 and 3 the texts, in the order of the drawing calls above.
  auto &ground = PanelOf(page, 0), &box = PanelOf(page, 1);
  const auto section = [&](size_t text) -> CJXQDFLR_StructureElement& {
    return NewGroup(page.context(), StructureType::kSection,
                    {&NewLeaf(page.context(), StructureType::kLine, {&page.Element(text)})});
  };
  auto &on_box = section(2), &on_page = section(3);
  auto& group = NewGroup(page.context(), StructureType::kGroup, {&box, &on_box});
  auto& root = NewGroup(page.context(), StructureType::kRoot, {&ground, &group, &on_page});
  page.context().result_root = &root;
  RunStep<CJXQDFLR_BackgroundProcessor>(page);

  EXPECT_EQ(root.GetAttr(attr::kBackgroundRef).Get(), &ground);
  // The fill 0x336699 comes back with full alpha in front.
  EXPECT_EQ(root.GetAttr(attr::kBackgroundColor), 0xFF336699);
  EXPECT_EQ(on_box.GetAttr(attr::kBackgroundRef).Get(), &box);
  EXPECT_FALSE(on_page.HasAttr(attr::kBackgroundRef));  // the page says it for all
}

TEST(BackgroundProcessor, ACellFindsThePanelInsideItsBorders) {
  // In the cell of 80 by 40, a gap of 3 leaves a panel of 74 by 34, which is accepted; a gap of 9
  // leaves 62 by 22, which is too small.
  for (const float gap : {3.f, 9.f}) {
    test::TestPage page;
    page.Box({20 + gap, 100 - gap, 20 + gap, 60 - gap}, {.fill = kYellowInk});
    page.Text("word", {.x = 40, .y = 36});
    auto& panel = PanelOf(page, 0);
    auto& line = NewLeaf(page.context(), StructureType::kLine, {&page.Element(1)});
    // The element is a frame below the root, so the link cannot come from the pass over table
    // rows.
    auto& cell = NewGroup(page.context(), StructureType::kFrame, {&panel, &line});
    cell.SetRect({20, 100, 20, 60});
    page.context().result_root = &NewGroup(page.context(), StructureType::kRoot, {&cell});
    RunStep<CJXQDFLR_BackgroundProcessor>(page);
    EXPECT_EQ(cell.GetAttr(attr::kBackgroundRef).Get(), gap == 3 ? &panel : nullptr);
    EXPECT_EQ(cell.GetAttr(attr::kBackgroundColor), gap == 3 ? kYellow : 0);
  }
}

TEST(InkBoxes, FiguresLoseTheirBlankMargins) {
  test::TestPage page;
  // The rectangle spans 50 to 90 across and 60 to 90 upwards. The subpaths without length at 0 and
  // 150 widen the box of the path but show nothing.
  page.Path("0 0 m 0 0 l h 50 60 40 30 re 150 150 m 150 150 l h");
  page.Text("word", {.x = 20, .y = 180});
  auto& figure = NewLeaf(page.context(), StructureType::kFigure, {&page.Element(0)});
  auto& line = NewLeaf(page.context(), StructureType::kLine, {&page.Element(1)});
  page.context().result_root = &NewGroup(page.context(), StructureType::kRoot, {&figure, &line});
  // Makes sure that there are margins to lose; otherwise the checks below could pass without the
  // step doing anything.
  ASSERT_GT(BoxOf(figure).Width(), 140);
  RunStep<CJXQDFLR_BBoxProcessor>(page);
  EXPECT_NEAR(BoxOf(figure).left, 50, 1);
  EXPECT_NEAR(BoxOf(figure).right, 90, 1);
  EXPECT_NEAR(BoxOf(figure).top, 90, 1);
  // The step replaces the boxes of figures and decorations only, so the line keeps no fixed box.
  EXPECT_TRUE(line.GetFixedRect().IsNull());
}

TEST(CharacterVotes, DecideWhatLaterStepsRead) {
  for (const bool reduced : {false, true}) {
    test::TestPage page;
    page.options.reduced_analysis = reduced;
    page.Text("l0", {.x = 20, .y = 20});
    const CJXQDFLR_TextElement& text = page.TextElement(0);
    ASSERT_EQ(text.GetCharCodePoint(0), 'l');
    // A single vote is the majority here, since no other is cast for this code.
    FontUtilsOf(page.context()).CountCharUse(text.GetFont(), text.GetCharCode(0), u'1');
    RunStep<CJXQDFLR_SemanticCorrectionProcessor>(page);
    // Under reduced analysis the step finishes without applying votes, so the letter stays.
    EXPECT_EQ(text.GetCharCodePoint(0), reduced ? 'l' : '1');
  }
}

}  // namespace
}  // namespace layout
