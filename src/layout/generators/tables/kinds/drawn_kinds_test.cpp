/*
 * Runs the sheet music and flow diagram generators on small drawn pages, with one case that each
 * must accept and two near misses. For each edition and case a fresh page is drawn and wrapped in
 * a PageTable; then both the generator's answer and the number of layers in the recipe are
 * checked.
 */
#include "layout/generators/tables/kinds/drawn_kinds.h"

#include <gtest/gtest.h>

#include "testing/test_table.h"

namespace layout {
namespace {

using test::PageTable;
using test::TestPage;

void DrawStaves(TestPage& page, int lines, float distance) {
  constexpr float kGap = 8;
  float y = 100;
  for (int i = 0; i < lines; ++i) {
    page.Line({50, y}, {450, y}, 0.5f);
    // Only the gap after the fifth line differs. Ten lines with a distance of 60 lie at 100 to 132
    // and at 192 to 224.
    y += i == 4 ? distance : kGap;
  }
  // Takes back the last step, which must have been kGap; so `lines` must not be 5.
  const float top = y - kGap;
  for (const float x : {50.5f, 250.0f, 449.5f}) page.Line({x, 100}, {x, top}, 0.5f);
}

TEST(DrawnKinds, SheetMusic) {
  // Each near miss differs from the first case in one value.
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
      // The bool counts as 0 or 1: one layer for music, otherwise none.
      EXPECT_EQ(table.recipe->layers.size(), c.is_music);
    }
  }
}

TEST(DrawnKinds, FlowDiagram) {
  const struct {
    const char* what;
    int boxes;
    bool with_text;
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
        // Fills two columns row by row: box 3 starts at 320.5, 230.5, still inside the outer
        // frame.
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
