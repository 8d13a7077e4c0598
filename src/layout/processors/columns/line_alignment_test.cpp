#include "layout/processors/columns/line_alignment.h"

#include <gtest/gtest.h>

#include "layout/framework/fonts/font_utils.h"
#include "testing/test_tree.h"

namespace layout {
namespace {

using enum StructureType;
using LineExtents = std::vector<CJXQDFLR_FloatRange>;

// Columns of lines 10 units high, from the top; their extents are given from the left edge of the column.
bool AreAligned(const std::vector<LineExtents>& columns, float column_width,
                bool is_painted_by_rows = false) {
  test::TestTree tree;
  std::vector<StructureList> lines(columns.size());
  const auto paint = [&](size_t column, size_t row) {
    if (row >= columns[column].size()) return;
    const CJXQDFLR_FloatRange extent = columns[column][row];
    const float left = static_cast<float>(column) * (column_width + 20);
    const float top = 500 - 12 * static_cast<float>(row);
    lines[column].push_back(
        &tree.Leaf(kLine, {&tree.Box({left + extent.lo, left + extent.hi, top - 10, top})}));
  };
  const size_t row_count = columns[0].size();
  for (size_t i = 0; i < columns.size() * row_count; ++i) {
    if (is_painted_by_rows) {
      paint(i % columns.size(), i / columns.size());
    } else {
      paint(i / row_count, i % row_count);
    }
  }

  StructureList set;
  for (size_t column = 0; column < columns.size(); ++column) {
    const float left = static_cast<float>(column) * (column_width + 20);
    set.push_back(&tree.Group(kSection, std::move(lines[column])));
    set.back()->SetRect({left, left + column_width, 0, 500});
  }
  auto& page = tree.Root({&tree.Group(kColumnSet, std::move(set))});
  page.SetRect({0, 600, 0, 800});
  return ColumnLinesAreAligned(*Children(page)[0], 10, &tree.context().PerJob<CJXQDFLR_FontUtils>());
}

TEST(ColumnLineAlignment, AsksForOneCommonEdge) {
  const LineExtents even(8, {0, 100});
  LineExtents one_out = even, two_indents, scattered;
  one_out[4] = {30, 70};
  for (const float line : {0, 1, 2, 3, 4, 5, 6, 7}) {
    two_indents.push_back({std::fmod(line, 4.0f) < 2 ? 0.0f : 30.0f, 60 + 5 * line});
    scattered.push_back({12 * std::fmod(line * line, 7.0f), 60 + 10 * std::fmod(line * line, 7.0f)});
  }

  EXPECT_TRUE(AreAligned({even, even}, 100));
  EXPECT_TRUE(AreAligned({{{0, 40}, {0, 90}, {0, 60}}, {{50, 100}, {10, 100}, {70, 100}}}, 100));
  // One line in eight may be out of line in a narrow column, but not in a wide one.
  EXPECT_TRUE(AreAligned({even, one_out}, 100));
  EXPECT_FALSE(AreAligned({one_out, one_out}, 200));
  EXPECT_FALSE(AreAligned({even, scattered}, 100));
  // Two indents are a list; yet of three columns none may need that second look.
  EXPECT_TRUE(AreAligned({even, two_indents}, 100));
  EXPECT_FALSE(AreAligned({even, even, two_indents}, 100));
}

TEST(ColumnLineAlignment, HeadingsMustFormTheHeadOfATable) {
  LineExtents heading(8, {0, 200});
  heading[0] = {20, 60};
  EXPECT_FALSE(AreAligned({heading, heading}, 200));
  EXPECT_TRUE(AreAligned({heading, heading}, 200, /*is_painted_by_rows=*/true));
}

}  // namespace
}  // namespace layout
