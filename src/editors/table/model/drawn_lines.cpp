/*
 * Tells how far a place on the page goes with the row or column in which it was drawn. The
 * constructor looks up where each drawn line is now, and the other methods compare the old edges
 * with that. sign_ lets the same code serve columns, whose edges rise, and rows, whose edges fall.
 * The drawn edges are held by reference, so their vector must outlive the object.
 */
#include "editors/table/model/drawn_lines.h"

#include <algorithm>
#include <cmath>
#include <ranges>

// Both lists need at least one edge: the size less one would wrap around at 0, and front() needs
// an element.
DrawnLines::DrawnLines(base::Axis axis, const std::vector<float>& edges, const TableBorderGrid& now)
    : edges_(edges), sign_(axis == base::Axis::X ? 1.0f : -1.0f), now_(edges.size() - 1) {
  const bool is_rows = axis == base::Axis::Y;
  const std::vector<float>& edges_now = is_rows ? now.ys : now.xs;
  for (int i = 0; i + 1 < std::ssize(edges_now); ++i) {
    const int drawn = is_rows ? now.At(i, 0).drawn_row : now.At(0, i).drawn_column;
    if (drawn >= 0 && drawn < std::ssize(now_)) now_[drawn] = {edges_now[i], edges_now[i + 1], false};
  }
  // What is gone has its place between its neighbours.
  float place = edges_now.front();
  for (Line& line : now_) {
    // A removed line shrinks to nothing at the end of the one before it, or at the front of the
    // table if it was the first.
    if (line.is_gone) line.begin = line.end = place;
    place = line.end;
  }
}

// What comes so close to an edge goes with it.
float DrawnLines::ReachOfEdge(size_t index) const {
  constexpr float kReach = 2.5f, kMostOfLine = 0.25f;
  // A column 6 wide gives 1.5; from a width of 10 on, the reach is 2.5.
  return std::min(kReach, kMostOfLine * std::abs(edges_[index] - edges_[index - 1]));
}

bool DrawnLines::CoversAny(float low, float high) const {
  for (size_t i = 1; i < edges_.size(); ++i) {
    const auto [begin, end] = std::minmax(edges_[i - 1], edges_[i]);
    const float reach = ReachOfEdge(i);
    if (low <= begin + reach && high >= end - reach) return true;
  }
  return false;
}

bool DrawnLines::IsGone(float low, float high) const {
  bool is_gone = false;
  for (size_t i = 1; i < edges_.size(); ++i) {
    const auto [begin, end] = std::minmax(edges_[i - 1], edges_[i]);
    const float reach = ReachOfEdge(i);
    // Merely reaching a little over an edge doesn't count as standing in that line.
    if (high <= begin + reach || low >= end - reach) continue;
    if (!now_[i - 1].is_gone) return false;
    is_gone = true;
  }
  return is_gone;
}

float DrawnLines::ShiftAt(float place, bool ends) const {
  const auto numbers = std::views::iota(size_t{1}, edges_.size());
  const auto next = std::ranges::partition_point(
      numbers, [&](size_t i) { return (edges_[i] - place) * sign_ <= ReachOfEdge(i); });
  const auto edge = static_cast<size_t>(next - numbers.begin());
  const bool is_end = edge > 0 && ends && std::abs(place - edges_[edge]) <= ReachOfEdge(edge);
  if (is_end || edge == now_.size()) return now_[edge - 1].end - edges_[edge];
  const float shift = now_[edge].begin - edges_[edge];
  const bool leaves = (place + shift - now_[edge].end) * sign_ > 0;
  return leaves ? now_[edge].end - place : shift;
}

std::optional<std::pair<float, float>> DrawnLines::ShiftsOfPadded(float low, float high) const {
  constexpr float kWidestPadding = 8;
  for (size_t i = 1; i < edges_.size(); ++i) {
    const auto [begin, end] = std::minmax(edges_[i - 1], edges_[i]);
    if (low < begin || high > end || std::max(low - begin, end - high) > kWidestPadding) continue;
    const auto [begin_now, end_now] = std::minmax(now_[i - 1].begin, now_[i - 1].end);
    const std::pair shifts = {begin_now - begin, end_now - end};
    // Where the line has become too small for its padding, the ground would turn inside out, so
    // these shifts aren't used.
    if (low + shifts.first < high + shifts.second) return shifts;
  }
  return {};
}
