/*
 * Prunes a table's net with a worklist: nodes where a border ends or turns lose all their links,
 * and their neighbours are then tested again, until no such node is left.
 */
#include "layout/basics/grid_links.h"

#include <vector>

namespace layout {

void PruneCellGridLinks(int rows, int columns, std::span<base::PerAxis<bool>> links) {
  struct Arm {
    bool& link;
    int neighbour;
  };
  // Holds references into `links`, so clearing an arm changes the net. Valid for inner nodes only:
  // on the frame the indices would leave the net or wrap to another row.
  const auto arms = [&](int node) {
    return std::array{Arm{links[node - columns].y, node - columns}, Arm{links[node].y, node + columns},
                      Arm{links[node - 1].x, node - 1}, Arm{links[node].x, node + 1}};
  };
  // An inner node in which a border ends or turns.
  const auto is_dangling = [&](int node) {
    const int row = node / columns, column = node % columns;
    if (row == 0 || row == rows - 1 || column == 0 || column == columns - 1) return false;
    const auto [up, down, left, right] = arms(node);
    const int vertical = up.link + down.link, horizontal = left.link + right.link;
    return vertical + horizontal == 1 || (vertical == 1 && horizontal == 1);
  };

  std::vector<int> suspects;
  for (int node = 0; node < rows * columns; ++node) {
    if (is_dangling(node)) suspects.push_back(node);
  }
  while (!suspects.empty()) {
    const int node = suspects.back();
    suspects.pop_back();
    // A node can be queued twice, or have lost its links since.
    if (!is_dangling(node)) continue;
    for (const Arm& arm : arms(node)) {
      if (!arm.link) continue;
      arm.link = false;
      suspects.push_back(arm.neighbour);
    }
  }
}

}  // namespace layout
