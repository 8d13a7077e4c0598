/*
 * Checks the diagram generators on small drawn pages, with each case repeated for the editions in
 * kEditions. A case draws a TestPage, wraps it in a PageTable and runs one generator on its
 * attempt. Two results must then agree: the returned bool, and the number of layers in the recipe,
 * which is zero after a refusal.
 */
#include "layout/generators/diagrams/drawn_kinds.h"

#include <gtest/gtest.h>

#include "testing/test_table.h"

namespace layout {
namespace {

using test::PageTable;
using test::TestPage;

// With 10 lines and a distance of 60 the staves lie at y 100 to 132 and 192 to 224, and an 11th
// line follows at 232. After the loop y is one gap past the last line, hence the subtraction for
// top; this needs a last line that is not the fifth.
void DrawStaves(TestPage& page, int lines, float distance) {
  constexpr float kGap = 8;
  float y = 100;
  for (int i = 0; i < lines; ++i) {
    page.Line({50, y}, {450, y}, 0.5f);
    y += i == 4 ? distance : kGap;
  }
  const float top = y - kGap;
  for (const float x : {50.5f, 250.0f, 449.5f}) page.Line({x, 100}, {x, top}, 0.5f);
}

TEST(DrawnKinds, SheetMusic) {
  const struct {
    const char* what;
    int lines;
    float distance;  // of the two staves
    bool is_music;
  } cases[] = {
      {"two staves", 10, 60, true}, {"ten even lines", 10, 8, false}, {"a ledger line", 11, 60, false}};
  for (const Edition edition : kEditions) {
    for (const auto& c : cases) {
      SCOPED_TRACE(c.what);
      TestPage page(500, 400, edition);
      DrawStaves(page, c.lines, c.distance);
      PageTable table(page);
      EXPECT_EQ(CJXQDFLR_SheetMusicGenerator::Run(table.attempt), c.is_music);
      // The bool counts as 1 or 0 here: one layer for music, none otherwise.
      EXPECT_EQ(table.recipe->layers.size(), c.is_music);
    }
  }
}

// Two boxes with text, 100 wide and `gap` apart, and what is drawn between them.
TEST(DrawnKinds, BoxesJoinedByLinesAreADiagram) {
  struct Case {
    const char* what;
    float gap;
    std::vector<std::array<float, 4>> lines;  // from x, y to x, y
    const char* label;
    size_t layers;  // 0: it is none
  };
  // With a gap of 40 the boxes span x 50 to 150 and 190 to 290. A line from 150 to 190 touches
  // both, while one to 170 ends 20 short. Three layers are the two boxes and what lies between
  // them.
  const Case cases[] = {
      {"a line", 40, {{150, 115, 190, 115}}, "", 3},
      {"a line with an elbow and a label",
       40,
       {{150, 120, 170, 120}, {170, 120, 170, 105}, {170, 105, 190, 105}},
       "no",
       3},
      {"nothing between them", 40, {}, "", 0},
      {"a line that ends early", 40, {{150, 115, 170, 115}}, "", 0},
      {"cells of a table", 1, {{150, 115, 151, 115}}, "", 0},
      {"a rule under both", 40, {{50, 100, 290, 100}}, "", 0},
      {"a rule through both", 40, {{50, 115, 290, 115}}, "", 0},
      {"a line apart from them", 40, {{150, 115, 190, 115}, {50, 60, 290, 60}}, "", 0},
  };
  for (const Edition edition : kEditions) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.what);
      TestPage page(500, 200, edition);
      for (const float x : {50.0f, 150 + c.gap}) {
        page.Box({x, x + 100, 100, 130}, {.fill = std::nullopt, .stroke = 0});
        page.Text("decide", {.x = x + 30, .y = 112});
      }
      for (const auto& [x0, y0, x1, y1] : c.lines) page.Line({x0, y0}, {x1, y1});
      if (*c.label) page.Text(c.label, {.x = 172, .y = 118, .size = 8});
      PageTable drawn(page, TableKind::kDiagram);
      EXPECT_EQ(CJXQDFLR_JoinedBoxesGenerator::Run(drawn.attempt), c.layers > 0);
      EXPECT_EQ(drawn.recipe->layers.size(), c.layers);
    }
  }
}

TEST(DrawnKinds, FlowDiagram) {
  const struct {
    const char* what;
    int boxes;
    bool with_text;
    // Four boxes and the frame around them make five.
    size_t layers;  // 0: it is none
  } cases[] = {{"four boxes", 4, true, 5}, {"three boxes", 3, true, 0}, {"empty boxes", 4, false, 0}};
  for (const Edition edition : kEditions) {
    for (const auto& c : cases) {
      SCOPED_TRACE(c.what);
      TestPage page(600, 500, edition);
      const test::PathStyle outline{.fill = std::nullopt, .stroke = 0};
      for (const float y : {50.5f, 350.5f}) page.Line({50, y}, {551, y});
      for (const float x : {50.5f, 550.5f}) page.Line({x, 50}, {x, 351});
      for (int i = 0; i < c.boxes; ++i) {
        // Two in a row: x is 80.5 or 320.5 and y is 80.5 or 230.5, so four boxes reach 500.5 and
        // 320.5 and stay inside the frame.
        const float x = 80.5f + 240 * (i % 2), y = 80.5f + 150 * (i / 2);
        page.Box({x, x + 180, y, y + 90}, outline);
        if (c.with_text) page.Text("decide", {.x = x + 60, .y = y + 40});
      }
      PageTable table(page, TableKind::kDiagram);
      EXPECT_EQ(CJXQDFLR_FlowDiagramGenerator::Run(table.attempt), c.layers > 0);
      EXPECT_EQ(table.recipe->layers.size(), c.layers);
    }
  }
}

}  // namespace
}  // namespace layout
