#include <gtest/gtest.h>

#include "layout/elements/text/span_text.h"
#include "layout/elements/tree/check_tree.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/detection/step/detection_processor.h"
#include "layout/processors/detection/step/listed_detections.h"
#include "testing/test_page.h"

namespace layout {
namespace {

using test::TestPage;
using Element = CJXQDFLR_StructureElement;
using Box = CJXQDFLR_DetectedBox;

struct AlwaysPause final : IJXQDFLR_CallBack {
  bool NeedToPauseNow() override { return true; }
};

std::u16string SortedText(const Element& element) {
  std::u16string text(TextOf(element));
  std::ranges::sort(text);
  return text;
}

// Such as "Page(Div(Figure 'fige' Div))", once the step has run on a page that was one group.
std::string TreeWith(TestPage& page, std::vector<Box> boxes) {
  ListedDetections service(std::move(boxes));
  const ModelModules models{.detection = &service};
  page.options.models = &models;
  CJXQDFLR_RecognizeContext& context = page.context();
  Element& group = NewLeaf(context, StructureType::kSection, page.Elements());
  Element& root = NewGroup(context, StructureType::kRoot, {&group});
  context.result_root = &root;
  const std::u16string before = SortedText(root);

  CJXQDFLR_DetectionProcessor step;
  step.Start(ContextRef(&context));
  AlwaysPause pause;
  while (step.Continue(&pause) == kToBeContinued) {
  }
  EXPECT_EQ(CheckTree(root), std::nullopt);
  EXPECT_EQ(SortedText(root), before);
  const auto shape = [](auto& self, const Element& element) -> std::string {
    std::string all(TagOf(element.GetType()));
    const Decoration kind = element.GetAttr(attr::kDecoration);
    if (kind != Decoration::kNone) all += ' ' + LettersOf(static_cast<Code>(kind));
    if (Children(element).empty()) return all + ' ' + std::to_string(Content(element).size());
    std::string inner;
    for (const Element* child : Children(element)) inner += (inner.empty() ? "" : ", ") + self(self, *child);
    return all + '(' + inner + ')';
  };
  return shape(shape, root);
}

void DrawPage(TestPage& page) {
  for (int i = 0; i < 5; ++i) page.Text("A line of running text above all", {.x = 60, .y = 780.0f - 14 * i});
  page.Box({100, 300, 300, 420}, {.fill = 0x336699});
  page.Box({120, 280, 320, 400}, {.fill = 0xCC9966});
  page.Text("Beneath it", {.x = 60, .y = 200});
}

TEST(Detection, FiguresLeaveTheText) {
  const struct {
    const char* what;
    std::vector<Box> found;
    std::string_view tree;
  } cases[] = {
      {"nothing found", {}, "Page(Sect 8)"},
      {"a figure, a few units off",
       {{{96, 305, 295, 426}, 0.9f, Box::kFigure}},
       "Page(Sect(Figure fige 2, Div 6))"},
      {"not sure enough", {{{96, 305, 295, 426}, 0.5f, Box::kFigure}}, "Page(Sect 8)"},
      {"no box, and an unknown label",
       {{{kNaN, 305, 295, 426}, 0.9f, Box::kFigure}, {{96, 305, 295, 426}, 0.9f, 99}},
       "Page(Sect 8)"},
      {"nothing in it", {{{400, 500, 295, 426}, 0.9f, Box::kFigure}}, "Page(Sect 8)"},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.what);
    TestPage page(595, 842);
    DrawPage(page);
    EXPECT_EQ(TreeWith(page, each.found), each.tree);
  }
}

// Boxes come back within a unit, also from a picture whose blanks are closed up.
TEST(Detection, BoxesComeBackFromThePicture) {
  TestPage page(595, 842);
  DrawPage(page);
  for (const bool closes_blanks : {false, true}) {
    const std::optional<PagePicture> picture = PrepareModelInput(
        page.Elements(), {.longest_side = 1000, .keeps_scale = false, .closes_blanks = closes_blanks});
    ASSERT_TRUE(picture);
    EXPECT_EQ(picture->rescaler.has_value(), closes_blanks);
    for (const CJXQDFLR_Rect& box : {CJXQDFLR_Rect{100, 300, 300, 420}, CJXQDFLR_Rect{60, 200, 730, 785}}) {
      const CJXQDFLR_Rect back = picture->ToPage(picture->ToPicture(box));
      for (const Side side : base::kSides) EXPECT_NEAR(back.Edge(side), box.Edge(side), 1.01f);
    }
  }
}

}  // namespace
}  // namespace layout
