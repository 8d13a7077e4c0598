/*
 * Works out how far to move each extent, in the order given, so that the gaps between neighbours
 * become equal.
 */
#include "editors/selection/spacing.h"

std::vector<float> editors::SpaceEvenly(std::span<const Extent> extents, const Extent* within) {
  std::vector<float> moves(extents.size());
  if (extents.empty() || (!within && extents.size() < 2)) return moves;
  double taken = 0;
  for (const Extent& extent : extents) taken += extent.Size();
  const auto count = static_cast<double>(extents.size());
  const Extent space = within ? *within : Extent{extents.front().begin, extents.back().end};
  // Three extents of size 10 in a space of 50 leave 20, making four gaps of 5 with `within`,
  // otherwise two of 10.
  const double gap = (space.Size() - taken) / (within ? count + 1 : count - 1);
  double begin = within ? space.begin + gap : space.begin;
  for (size_t i = 0; i < extents.size(); ++i) {
    moves[i] = static_cast<float>(begin - extents[i].begin);
    begin += extents[i].Size() + gap;
  }
  return moves;
}
