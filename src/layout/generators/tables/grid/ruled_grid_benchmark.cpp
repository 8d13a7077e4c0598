// How the time for a ruled table grows with its rows.

#include <benchmark/benchmark.h>

#include "host/own_host.h"
#include "layout/generators/tables/cells/grid_cells.h"
#include "layout/generators/tables/grid/ruled_grid.h"
#include "testing/test_table.h"

namespace layout {
namespace {

// Draws a table of three columns with the given number of rows, then times the building of its
// region, grid and cells together.
void RuledTable(benchmark::State& state) {
  host::InstallOwnHost();
  constexpr float kRowHeight = 20, kColumns[] = {50, 150, 250, 400};
  const auto rows = static_cast<int>(state.range(0));
  // For 10 rows the top rule lies at 250 and the page is 300 high, which leaves a margin of 50 at
  // both ends.
  const float top = 50 + kRowHeight * static_cast<float>(rows);
  test::TestPage page(450, top + 50);
  for (int row = 0; row <= rows; ++row) {
    const float y = top - kRowHeight * static_cast<float>(row);
    page.Line({kColumns[0], y}, {kColumns[3], y}, 0.5f);
    // The last pass of the outer loop draws the bottom rule alone, as there is no row of cells
    // below it.
    for (int column = 0; row < rows && column < 3; ++column) {
      page.Text("cell", {.x = kColumns[column] + 10, .y = y - 14});
    }
  }
  for (const float x : kColumns) page.Line({x, 50}, {x, top}, 0.5f);

  for (auto _ : state) {
    // Every round needs a new table, because building the grid changes the region.
    test::PageTable table(page);
    if (!BuildRuledGrid(table.region) || !BuildGridCells(table.region)) state.SkipWithError("no table");
  }
  state.SetComplexityN(rows);
}
BENCHMARK(RuledTable)->RangeMultiplier(2)->Range(10, 1280)->Complexity()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace layout
