/*
 * Tests the pruning on nets drawn as text. A drawing is read into links, pruned and written back,
 * so that input and expected result can be compared by eye.
 */
#include "layout/basics/grid_links.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace layout {
namespace {

// Nodes are '+', links '-' and '|'.
using Drawing = std::vector<std::string>;

Drawing Pruned(Drawing net) {
  // Nodes sit at even positions and links at odd ones, so 7 lines of text make 4 rows of nodes.
  const int rows = static_cast<int>(net.size() + 1) / 2, columns = static_cast<int>(net[0].size() + 1) / 2;
  const auto sign = [&](int row, int column) -> char* {
    // The last row has no links down and the last column none to the right; those entries stay
    // false.
    return row < std::ssize(net) && column < std::ssize(net[0]) ? &net[row][column] : nullptr;
  };
  std::vector<base::PerAxis<bool>> links(rows * columns);
  const auto for_each_link = [&](auto visit) {
    for (int node = 0; node < rows * columns; ++node) {
      const int row = node / columns * 2, column = node % columns * 2;
      if (char* right = sign(row, column + 1)) visit(links[node].x, *right);
      if (char* down = sign(row + 1, column)) visit(links[node].y, *down);
    }
  };
  for_each_link([](bool& link, char sign) { link = sign != ' '; });
  PruneCellGridLinks(rows, columns, links);
  // Only blanks out signs: a link that stays keeps the character it was drawn with.
  for_each_link([](bool link, char& sign) { sign = link ? sign : ' '; });
  return net;
}

TEST(GridLinks, OnlyBordersOfCellsStay) {
  struct Case {
    const char* what;
    Drawing net, pruned;
  };
  // In the first net node 9 is a loose end; clearing it leaves node 5 as the next one, and the
  // frame stops the process. In the second, clearing the corner at node 9 leaves node 10 with a
  // single link, which goes too.
  const Case cases[] = {
      {"a stub goes back to the frame, node by node",
       {"+-+-+-+",  //
        "| |   |",  //
        "+ + + +",  //
        "| |   |",  //
        "+ + + +",  //
        "|     |",  //
        "+-+-+-+"},
       {"+-+-+-+",  //
        "|     |",  //
        "+ + + +",  //
        "|     |",  //
        "+ + + +",  //
        "|     |",  //
        "+-+-+-+"}},
      {"a corner inside goes, a line across the table stays",
       {"+-+-+-+",  //
        "|   | |",  //
        "+-+-+-+",  //
        "|     |",  //
        "+ +-+-+",  //
        "| |   |",  //
        "+-+-+-+"},
       {"+-+-+-+",  //
        "|   | |",  //
        "+-+-+-+",  //
        "|     |",  //
        "+ + + +",  //
        "|     |",  //
        "+-+-+-+"}},
      {"without inner nodes nothing is tested", {"+-+-+", "    |", "+ + +"}, {"+-+-+", "    |", "+ + +"}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(Pruned(c.net), c.pruned);
  }
}

}  // namespace
}  // namespace layout
