/*
 * Plans random tables, draws them on a test page in several ways, has the grid and its cells built
 * from the drawing, and compares the result with the plan. Planner decides on lines, looks and
 * merged cells; ListBorders turns the plan into border pieces, which DrawPlan paints as strokes,
 * fills, boxes or dots. ExpectCell then checks span, text, place and border looks of one cell. A
 * seed fixes the plan, so a failure can be repeated from the seed in the trace.
 */
#include <gmock/gmock.h>

#include <random>
#include <sstream>

#include "layout/generators/tables/cells/grid_cells.h"
#include "layout/generators/tables/cells/ruling_looks.h"
#include "layout/generators/tables/grid/ruled_grid.h"
#include "testing/test_table.h"

namespace layout {
namespace {

// ---- What is to be drawn

struct LineLook {
  uint32_t color;
  float width;
  BorderStyle style;
};

// Both ranges leave out their end, so `end` is also the index of the line that closes the cell.
struct PlannedCell {
  CJXQDFLR_IntRange rows, columns;
  std::string text;
};

struct PlannedTable {
  std::vector<float> rows, columns;  // where the lines run; rows from the top
  PerAxis<std::vector<LineLook>> looks;
  std::vector<PlannedCell> cells;
  // Holds indices into `cells`; a merged cell has its index in each square that it covers. While
  // the plan is being made, -1 marks a free square.
  std::vector<std::vector<int>> cell_at;  // by row and column

  CJXQDFLR_Rect BoxOf(const PlannedCell& cell) const {
    // The order is left, right, bottom, top. Rows run down the page, so the line at `rows.end` is
    // the lower one: with lines at 760 and 735, the first row has its bottom at 735.
    return {columns[cell.columns.begin], columns[cell.columns.end], rows[cell.rows.end],
            rows[cell.rows.begin]};
  }
};

enum class Drawn : uint8_t { kBorderByBorder, kAsThinFills, kLineByLine, kInOnePath, kCellByCell, kDotByDot };

class Planner {
 public:
  explicit Planner(int seed) : random_(seed) {}

  PlannedTable Plan(bool one_look) {
    PlannedTable table;
    // Two to seven rows of 18 to 37 points and two to five columns of 40 to 99. Even the largest
    // table ends at 535 across and 501 down, which keeps it on the page of 595 by 842.
    const int row_count = 2 + Pick(6), column_count = 2 + Pick(4);
    table.rows = {760};
    for (int i = 0; i < row_count; ++i) table.rows.push_back(table.rows.back() - 18 - Pick(20));
    table.columns = {40};
    for (int i = 0; i < column_count; ++i) table.columns.push_back(table.columns.back() + 40 + Pick(60));

    const LineLook look = PickLook();
    // There is one line more than there are rows or columns, and each line has one look over its
    // whole length.
    for (int i = 0; i <= row_count; ++i) table.looks.x.push_back(one_look ? look : PickLook());
    for (int i = 0; i <= column_count; ++i) table.looks.y.push_back(one_look ? look : PickLook());

    table.cell_at.assign(row_count, std::vector<int>(column_count, -1));
    // Going by row and then by column puts the cells in the order of their top left corners, and
    // the test compares them by index in that order.
    for (int row = 0; row < row_count; ++row) {
      for (int column = 0; column < column_count; ++column) {
        if (table.cell_at[row][column] < 0) AddCell(table, row, column);
      }
    }
    return table;
  }

 private:
  // The standard fixes the numbers of mt19937 but not those of its distributions, so the plain
  // remainder gives the same plan with each library.
  int Pick(int count) { return static_cast<int>(random_() % count); }

  LineLook PickLook() {
    constexpr uint32_t kColors[] = {0, 0xFF0000, 0x0000FF, 0x808080};
    constexpr BorderStyle kStyles[] = {BorderStyle::kSolid, BorderStyle::kSolid, BorderStyle::kDashed,
                                       BorderStyle::kDotted};
    // Braces evaluate from left to right, so colour, width and style draw their random numbers in
    // a fixed order. Widths are 0.5, 1, 1.5 or 2.
    return {kColors[Pick(4)], 0.5f * static_cast<float>(1 + Pick(4)), kStyles[Pick(4)]};
  }

  // The first row and the first column are whole, so that every line is drawn somewhere.
  void AddCell(PlannedTable& table, int row, int column) {
    const auto& cell_at = table.cell_at;
    const bool is_inner = row > 0 && column > 0;
    // The square below needs no test: only a cell that starts in this row could have taken it, and
    // that cell would have covered this square too.
    const bool is_high = is_inner && Pick(5) == 0 && row + 1 < std::ssize(cell_at);
    // The square to the right can already belong to a high cell of the row above, hence the last
    // condition.
    const bool is_wide =
        is_inner && Pick(4) == 0 && column + 1 < std::ssize(cell_at[row]) && cell_at[row][column + 1] < 0;
    const int index = static_cast<int>(table.cells.size());
    table.cells.push_back({{row, row + 1 + is_high},
                           {column, column + 1 + is_wide},
                           (is_wide ? "wide" : "c") + std::to_string(index)});
    for (int y = row; y <= row + is_high; ++y) {
      for (int x = column; x <= column + is_wide; ++x) table.cell_at[y][x] = index;
    }
  }

  std::mt19937 random_;
};

// ---- Drawing

struct DrawnBorder {
  CJXQ_PointF from, to;
  LineLook look;
};

// A border is wanted wherever the squares on its two sides belong to different cells. Pieces run
// from left to right and from top to bottom, which DrawDots relies on.
std::vector<DrawnBorder> ListBorders(const PlannedTable& table, Drawn how) {
  const auto& [rows, columns, looks, cells, cell_at] = table;
  const int row_count = static_cast<int>(cell_at.size()), column_count = static_cast<int>(cell_at[0].size());
  const auto cell = [&](int row, int column) {
    // Outside the table the answer is -1, which differs from all cells, so the outer edge is drawn
    // in full.
    return row < 0 || row >= row_count || column < 0 || column >= column_count ? -1 : cell_at[row][column];
  };
  std::vector<DrawnBorder> borders;
  bool continues = false;
  const auto add = [&](bool is_drawn, const DrawnBorder& border) {
    // Only a piece that directly follows a drawn one extends it. Where a high cell interrupts a
    // row line, the line comes out as two borders.
    if (is_drawn && continues && how == Drawn::kLineByLine) {
      borders.back().to = border.to;
    } else if (is_drawn) {
      borders.push_back(border);
    }
    continues = is_drawn;
  };
  for (int row = 0; row <= row_count; ++row) {
    for (int column = 0; column < column_count; ++column) {
      add(cell(row - 1, column) != cell(row, column),
          {{columns[column], rows[row]}, {columns[column + 1], rows[row]}, looks.x[row]});
    }
    // Without this the first piece of the next line would be joined to the end of this one.
    continues = false;
  }
  for (int column = 0; column <= column_count; ++column) {
    for (int row = 0; row < row_count; ++row) {
      add(cell(row, column - 1) != cell(row, column),
          {{columns[column], rows[row]}, {columns[column], rows[row + 1]}, looks.y[column]});
    }
    continues = false;
  }
  return borders;
}

void DrawStrokes(test::TestPage& page, std::span<const DrawnBorder> borders) {
  // The look of the first border serves for all, so several borders may be passed only if they
  // look alike.
  const LineLook& look = borders[0].look;
  std::ostringstream content;
  // Red, green and blue from 0 to 1: 0xFF0000 gives "1 0 0".
  for (const int shift : {16, 8, 0}) content << static_cast<float>(look.color >> shift & 0xFF) / 255 << " ";
  content << "RG " << look.width << " w ";
  if (look.style == BorderStyle::kDashed) content << "[4 2] 0 d ";
  if (look.style == BorderStyle::kDotted) content << "[1 1] 0 d ";
  for (const DrawnBorder& border : borders) {
    content << border.from.x << " " << border.from.y << " m " << border.to.x << " " << border.to.y << " l ";
  }
  page.Draw(content.str() + "S");
}

// Squares with as much room between them.
void DrawDots(test::TestPage& page, const DrawnBorder& border) {
  const auto& [from, to, look] = border;
  const float half = look.width / 2;
  // Only one coordinate moves, while the other stays equal to its limit. At a width of 0.5 the
  // centres are 1 point apart, so a border of 40 points gets 41 squares.
  for (float x = from.x, y = from.y; x <= to.x && y >= to.y;) {
    page.Box(CJXQDFLR_Rect{x, x, y, y}.Inflated(half, half), {.fill = look.color});
    (from.x == to.x ? y : x) += (from.x == to.x ? -2 : 2) * look.width;
  }
}

void DrawPlan(test::TestPage& page, const PlannedTable& table, Drawn how) {
  const std::vector<DrawnBorder> borders = ListBorders(table, how);
  if (how == Drawn::kInOnePath) {
    DrawStrokes(page, borders);
  } else if (how == Drawn::kCellByCell) {
    const LineLook& look = borders[0].look;
    for (const PlannedCell& cell : table.cells) {
      page.Box(table.BoxOf(cell), {.fill = std::nullopt, .stroke = look.color, .line_width = look.width});
    }
  } else {
    for (const DrawnBorder& border : borders) {
      const auto& [from, to, look] = border;
      if (how == Drawn::kAsThinFills) {
        const float half = look.width / 2;
        // The box has no thickness until it is inflated. This also lengthens it by half a width at
        // both ends, so that the corners close.
        page.Box(CJXQDFLR_Rect{from.x, to.x, to.y, from.y}.Inflated(half, half), {.fill = look.color});
      } else if (how == Drawn::kDotByDot) {
        DrawDots(page, border);
      } else {
        DrawStrokes(page, {&border, 1});
      }
    }
  }
  for (const PlannedCell& cell : table.cells) {
    // In a wide cell it stands where a line between the columns would be.
    const bool is_wide = cell.columns.Length() > 1;
    const float x =
        is_wide ? table.columns[cell.columns.begin + 1] - 14 : table.columns[cell.columns.begin] + 4;
    // Rows are at least 18 points high, so a baseline 12 below the upper line stays in the cell.
    page.Text(cell.text, {.x = x, .y = table.rows[cell.rows.begin] - 12});
  }
}

// ---- Comparing

void ExpectCell(const CJXQDFLR_SectRecipeLayer& layer, const PlannedCell& cell, const PlannedTable& table,
                std::optional<BorderStyle> style) {
  SCOPED_TRACE(cell.text);
  const CellSpan span = layer.attributes.GetAttr(attr::kRowColSpan);
  EXPECT_EQ(span.rows, cell.rows);
  EXPECT_EQ(span.columns, cell.columns);
  // Ends only this function when it fails, which protects the access to the first element; the
  // test goes on with the next cell.
  ASSERT_EQ(layer.elements.size(), 1u);
  EXPECT_EQ(layer.elements[0]->GetText().UTF8Encode(), cell.text);

  // In the order left, bottom, right, top.
  const PerSide<const LineLook*> looks{&table.looks.y[cell.columns.begin], &table.looks.x[cell.rows.end],
                                       &table.looks.y[cell.columns.end], &table.looks.x[cell.rows.begin]};
  const auto styles = layer.attributes.GetAttr(attr::kBorderStyle);
  const auto colors = layer.attributes.GetAttr(attr::kBorderColor);
  const auto widths = layer.attributes.GetAttr(attr::kBorderThickness);
  for (const Side side : base::kSides) {
    SCOPED_TRACE(static_cast<int>(side));
    EXPECT_EQ(styles[side], style.value_or(looks[side]->style));
    // Planned colours have no alpha, so it is added before they are compared.
    EXPECT_EQ(colors[side], kOpaqueBlack | looks[side]->color);
    EXPECT_NEAR(widths[side], looks[side]->width, 0.5f);
    EXPECT_NEAR(layer.aux_rect.Edge(side), table.BoxOf(cell).Edge(side), 1);
  }
}

TEST(DrawnTables, ComeOutAsTheyWerePlanned) {
  struct Case {
    const char* what;
    Drawn how;
    std::optional<BorderStyle> style;  // as planned, if not given
    bool has_many_looks;
  };
  const Case cases[] = {
      {"a stroke for each border", Drawn::kBorderByBorder, {}, true},
      {"a thin fill for each border", Drawn::kAsThinFills, BorderStyle::kSolid, true},
      {"a stroke for each line", Drawn::kLineByLine, {}, true},
      {"one path", Drawn::kInOnePath, BorderStyle::kSolid, false},
      {"a box for each cell", Drawn::kCellByCell, BorderStyle::kSolid, false},
      {"dots", Drawn::kDotByDot, BorderStyle::kDashed, false},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    for (int seed = 0; seed < 20; ++seed) {
      SCOPED_TRACE(seed);
      PlannedTable plan = Planner(seed).Plan(!c.has_many_looks);
      if (c.how == Drawn::kDotByDot) {  // a few large dots are not told from strokes
        for (std::vector<LineLook>* lines : {&plan.looks.x, &plan.looks.y}) {
          for (LineLook& look : *lines) look.width = 0.5f;
        }
      }
      // Odd seeds run the Lite edition and even ones the Full edition, so each way of drawing is
      // tried ten times with both.
      test::TestPage page(595, 842, seed % 2 ? Edition::Lite : Edition::Full);
      DrawPlan(page, plan, c.how);
      test::PageTable table(page);
      ASSERT_TRUE(BuildRuledGrid(table.region) && BuildGridCells(table.region));

      LayerList cells = table.region.recipe().layers;
      std::erase_if(cells, [](const LayerRef& layer) { return layer->type != StructureType::kTableCell; });
      // Has to stop the test, since the loop below uses one index for both lists.
      ASSERT_EQ(cells.size(), plan.cells.size());
      for (size_t i = 0; i < cells.size(); ++i) ExpectCell(*cells[i], plan.cells[i], plan, c.style);
    }
  }
}

}  // namespace
}  // namespace layout
