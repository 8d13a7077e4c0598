/*
 * Tests the step that divides a page, from its parts to the whole. Small trees check how floating
 * objects are inlined and restored, and hand-made recipes check what BuildSection makes of them.
 * Pages with drawn content then run through the real steps. Most results are compared as shape
 * strings, in which the number behind a leaf is the count of its content elements, so Div3 is a
 * group with three.
 */
#include "layout/processors/separate/separate_processor.h"

#include <gtest/gtest.h>

#include "layout/elements/region_elements.h"
#include "layout/elements/tree/check_tree.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/separate/detected_blocks.h"
#include "layout/processors/separate/floating_objects.h"
#include "layout/processors/separate/section_building.h"
#include "testing/test_page.h"
#include "testing/test_tree.h"

namespace layout {
namespace {

// Returns the element it was given, so that the call can stand inside the building of a tree.
CJXQDFLR_StructureElement& Named(CJXQDFLR_StructureElement& element, Decoration kind) {
  element.SetAttr(attr::kDecoration, kind);
  return element;
}

// ---- Objects that a detection step has named

TEST(FloatingObjects, JoinTheOnlyTextBlockBesideThemAndComeBack) {
  for (const Edition edition : kEditions) {
    CJXQDFLR_RecognizeOptions options;
    options.version = edition;
    test::TestTree tree(options);
    auto& text = tree.Leaf(StructureType::kGroup, {&tree.Box(), &tree.Box()});
    auto& chart = Named(tree.Leaf(StructureType::kFigure, {&tree.Box()}), Decoration::kPieChart);
    auto& part = tree.Group(StructureType::kPart, {&text, &chart});
    auto& root = tree.Root({&part});
    InlineFloatingObjects(root);
    // The two boxes of the text and the one of the chart now share a leaf.
    EXPECT_EQ(test::ShapeOf(root), "Page(Part(Div3))");
    RestoreDetectedObjects(root);
    // The joined leaf splits again into two boxes and one, and the chart comes last with its kind
    // and its detected mark.
    EXPECT_EQ(test::ShapeOf(root), "Page(Part(Figure2 Figure1))");
    EXPECT_TRUE(HasCode(*Children(part)[1], attr::kDecoration, Decoration::kPieChart));
    EXPECT_TRUE(Children(part)[1]->marks.detected);
    EXPECT_EQ(CheckTree(root), std::nullopt);
  }
}

TEST(FloatingObjects, StayWhereTheyAreBesideTwoTextBlocks) {
  test::TestTree tree;
  auto& chart = Named(tree.Leaf(StructureType::kFigure, {&tree.Box()}), Decoration::kPieChart);
  auto& root = tree.Root({&tree.Leaf(StructureType::kGroup, {&tree.Box()}), &chart,
                          &tree.Leaf(StructureType::kGroup, {&tree.Box()})});
  // With a text block on either side there is no single one to join, so neither call may change
  // the shape.
  const std::string before = test::ShapeOf(root);
  InlineFloatingObjects(root);
  GroupRootFormulas(root);
  EXPECT_EQ(test::ShapeOf(root), before);
}

TEST(FloatingObjects, FormulasOfAPageWithoutTextMakeABlock) {
  test::TestTree tree;
  auto& root =
      tree.Root({&Named(tree.Leaf(StructureType::kFigure, {&tree.Box()}), Decoration::kFormula),
                 &tree.Leaf(StructureType::kFigure, {&tree.Box()}),
                 &Named(tree.Leaf(StructureType::kFigure, {&tree.Box()}), Decoration::kChemFormula)});
  GroupRootFormulas(root);
  // The two formulas, one box each, join in a group of two. The plain figure that stood between
  // them stays outside and comes first.
  EXPECT_EQ(test::ShapeOf(root), "Page(Figure1 Div2)");
  EXPECT_EQ(CheckTree(root), std::nullopt);
}

TEST(FloatingObjects, AChainOfGroupsCollapsesIntoTheRoot) {
  test::TestTree tree;
  auto& leaf = tree.Leaf(StructureType::kGroup, {&tree.Box()});
  auto& root = tree.Root({&tree.Group(StructureType::kGroup, {&tree.Group(StructureType::kGroup, {&leaf})})});
  InlineFloatingObjects(root);
  // Both groups and the leaf are gone, and the page holds the box itself.
  EXPECT_EQ(test::ShapeOf(root), "Page1");
}

// ---- Layers into elements

struct Layers {
  // Keeps a reference to the block, which must outlive this helper.
  explicit Layers(CJXQDFLR_StructureElement& block)
      : block(block), recipe(MakeCounted<CJXQDFLR_SectRecipe>()) {}

  // The indices count within the present content of the block, so layers have to be added before
  // Build moves that content away. The reference returned stays good while the recipe holds the
  // layer, and the tests use it to set attributes or the kind.
  CJXQDFLR_SectRecipeLayer& Add(StructureType type, std::initializer_list<int> indices) {
    LayerRef layer = MakeCounted<CJXQDFLR_SectRecipeLayer>(recipe.Get());
    ElementList members;
    for (const int index : indices) members.push_back(Content(block)[index]);
    layer->CollectIndexRanges(members);
    layer->SetSketch({}, {0, 0, 1, 1});
    layer->type = type;
    recipe->layers.push_back(layer);
    return *layer;
  }
  // Expects success, so it does not suit a block without content.
  StructureList Build() {
    StructureList output;
    EXPECT_TRUE(BuildSection(block, *recipe, output));
    return output;
  }

  CJXQDFLR_StructureElement& block;
  RecipeRef recipe;
};

TEST(SectionBuilding, RunningHeadsMoveUpToThePage) {
  test::TestTree tree;
  auto& block = tree.Leaf(StructureType::kGroup, {&tree.Box(), &tree.Box(), &tree.Box(), &tree.Box()});
  auto& root = tree.Root({&tree.Leaf(StructureType::kFigure, {&tree.Box()}), &block});
  Layers layers(block);
  // One box for each layer, with the header first and the footer last, as they are expected on the
  // page.
  layers.Add(StructureType::kDecoration, {0}).attributes.SetAttr(attr::kDecoration, Decoration::kHeader);
  layers.Add(StructureType::kGroup, {1});
  layers.Add(StructureType::kGroup, {2});
  layers.Add(StructureType::kDecoration, {3}).attributes.SetAttr(attr::kDecoration, Decoration::kFooter);
  // No layer holds the whole content, so all four are put out for another look.
  EXPECT_EQ(layers.Build().size(), 4u);
  // The block gives way to the header and the two groups in its old place behind the figure, and
  // the footer closes the page.
  EXPECT_EQ(test::ShapeOf(root), "Page(Figure1 Decoration1 Div1 Div1 Decoration1)");
  EXPECT_EQ(block.GetContents().Count(), 0);
  EXPECT_EQ(CheckTree(root), std::nullopt);
}

TEST(SectionBuilding, AnOnlyTextSectionTakesThePlaceOfItsBlock) {
  for (const bool with_figure : {false, true}) {
    test::TestTree tree;
    auto& block = tree.Leaf(StructureType::kGroup, {&tree.Box(), &tree.Box(), &tree.Box()});
    auto& root = tree.Root({&block});
    Layers layers(block);
    // The section layer has no content of its own; the two spans after it become its children.
    layers.Add(StructureType::kSection, {}).sub_type = ContentsKind::kFlow;
    layers.Add(StructureType::kSpan, {0});
    layers.Add(StructureType::kSpan, {1});
    // Without the figure the third box belongs to no layer. It then ends up as Div1 inside the
    // section, and the block itself becomes that section. With the figure, a loose element stands
    // beside the section and the block stays a group.
    if (with_figure) layers.Add(StructureType::kFigure, {2});
    layers.Build();
    EXPECT_EQ(test::ShapeOf(root),
              with_figure ? "Page(Div(Sect(Span1 Span1) Figure1))" : "Page(Sect(Span1 Span1 Div1))");
    EXPECT_EQ(CheckTree(root), std::nullopt);
  }
}

TEST(SectionBuilding, ATableInACellGetsAnElementOfItsOwnAndKnowsItsGround) {
  test::TestTree tree;
  auto& cell = tree.Leaf(StructureType::kTableCell, {&tree.Box(), &tree.Box()});
  auto& root = tree.Root({&cell});
  Layers layers(cell);
  // A cell cannot turn into a table, so the builder has to make a new element inside it.
  layers.recipe->type = StructureType::kTable;
  // The empty reference only says that the cell lies on a ground. The figure that serves as ground
  // is added later, which checks that links are made after all layers.
  layers.Add(StructureType::kTableCell, {1}).attributes.SetAttr(attr::kBackgroundRef, {});
  layers.Add(StructureType::kFigure, {0}).attributes.SetAttr(attr::kPlacement, Placement::kBackground);
  const StructureList output = layers.Build();
  EXPECT_EQ(test::ShapeOf(root), "Page(TD(Table(TD1 Figure1)))");
  const CJXQDFLR_StructureElement* table = Children(cell)[0];
  EXPECT_EQ(Children(*table)[0]->GetAttr(attr::kBackgroundRef).Get(), Children(*table)[1]);
  // Counted because the table should be handed on exactly once.
  EXPECT_EQ(std::ranges::count(output, table), 1);
}

// ---- The whole step

TEST(SeparateProcessor, APageFallsIntoItsPartsAndNothingIsLost) {
  for (const Edition edition : kEditions) {
    test::TestPage page(400, 400, edition);
    page.Typewriter({"text above the picture", "in two lines"}, {.x = 40, .y = 350});
    page.Image({40, 200, 120, 250}, {"rrgg", "bb##"});
    page.Typewriter({"text below the picture"}, {.x = 40, .y = 40});
    const test::TestPage::Result result = page.Recognize();
    EXPECT_GE(result.root->GetContents().Count(), 2) << test::ShapeOf(*result.root);
    // Three lines of text and one image make four indices, wherever in the tree they ended up.
    EXPECT_EQ(CollectContentIndexRangesDeep(*result.root).TotalLength(), 4);
  }
}

// ---- Text inside such objects

TEST(DetectedBlocks, HaveLinesInTheirText) {
  // One row of the table: how the block is labelled, whether text lies on the box, and the shape
  // that must come out.
  struct Case {
    const char* what;
    Decoration kind;
    LRMode mode;
    bool has_text;
    const char* shape;
  };
  // Between the first and the third row only the mode differs: the detected figure is split into
  // figure and text, the other keeps its three elements in one leaf. A flow chart is split in
  // spite of its mode, and footnotes have their text ahead of the figure.
  const Case cases[] = {
      {"a figure", Decoration::kFigure, LRMode::kDetected, true,
       "Page(Decoration(Figure1 Sect(Line(Span1) Line(Span1))))"},
      {"one without text", Decoration::kFigure, LRMode::kDetected, false, "Page(Decoration(Figure1))"},
      {"one that was found by other means", Decoration::kFigure, LRMode::kFigure, true, "Page(Figure3)"},
      {"a flow chart, however found", Decoration::kFlowChart, LRMode::kDiagram, true,
       "Page(Decoration(Figure1 Sect(Line(Span1) Line(Span1))))"},
      {"footnotes", Decoration::kFootNote, LRMode::kDetected, true,
       "Page(Decoration(Sect(Line(Span1) Line(Span1)) Figure1))"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    test::TestPage page(300, 300);
    // The box is there in all cases, so the block has content even without text.
    page.Box({50, 250, 100, 200}, {.fill = 0x3366CC});
    if (c.has_text) {
      page.Text("North and south", {.x = 60, .y = 230});
      page.Text("East and west", {.x = 60, .y = 216});
    }
    // Footnotes start out as a decoration, the other kinds as a figure.
    const bool is_note = c.kind == Decoration::kFootNote;
    auto& block = Named(NewLeaf(page.context(), is_note ? StructureType::kDecoration : StructureType::kFigure,
                                page.Elements()),
                        c.kind);
    block.SetAttr(attr::kLRMode, c.mode);
    auto& root = NewGroup(page.context(), StructureType::kRoot, {&block});
    // The step is given nothing but the context, so the tree has to hang there before it starts.
    page.context().result_root = &root;
    CJXQDFLR_Separate2Processor step;
    step.Start(ContextRef(&page.context()));
    EXPECT_EQ(step.Continue(nullptr), kFinished);
    EXPECT_EQ(test::ShapeOf(root), c.shape);
    EXPECT_EQ(CheckTree(root), std::nullopt);
    // The box and the two lines of text must all survive the rebuilding.
    EXPECT_EQ(GetContentElementsDeep(root).size(), c.has_text ? 3 : 1);
  }
}

}  // namespace
}  // namespace layout
