/*
 * Turns polygons into rows of pixel coverage. Each edge is clipped to the box and broken into
 * cells, which record how much it changes the coverage of its own pixel and of all pixels to the
 * right. The cells of a row form a linked list, and sweeping a row sums them from left to right
 * into spans. The order of calls is SetClipBox, the vertices, RewindScanlines, then SweepScanline
 * until it answers false. The spans use shared buffers, so they last only until the next sweep.
 */
#include "graphics/raster/scan_converter.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <limits>
#include <utility>

#include "base/limits.h"

namespace {

// Coordinates count in 256ths of a pixel, areas in halves of their squares.
constexpr int kShift = 8;
constexpr int kOne = 1 << kShift;
constexpr int kAreaShift = kShift + 1;
// In 256ths of a pixel this is 1 << 30, which still fits an int.
constexpr int kLongestSide = 1 << 22;

// Shorter runs of one coverage are cheaper as part of their neighbours than as spans of their own.
constexpr int kShortestRun = 16;

constexpr int kFar = std::numeric_limits<int>::max();
// The first edge replaces all four sides. Until then the bottom is above the top, so loops over
// the touched rows do nothing.
constexpr CJXQ_IntRect kNothingTouched = {kFar, kFar, 0, 0};

int ToFixed(double coordinate) { return static_cast<int>(coordinate * kOne + 0.5); }

double Finite(float value) {
  constexpr double kBound = 1e12;
  if (std::abs(value) < kBound) [[likely]]
    return value;
  // NaN fails every comparison and ends up as 0. The bound keeps the products in AddClippedEdge
  // finite.
  return value > 0 ? kBound : value < 0 ? -kBound : 0;
}

}  // namespace

void CJXQ_ScanConverter::SetClipBox(const CJXQ_IntRect& box) {
  // Only touched rows can have a list, so only they are reset. This must happen before touched_ is
  // cleared.
  for (int row = touched_.top; row < touched_.bottom; ++row) last_cell_of_row_[row] = kNoCell;
  cells_.clear();
  edge_count_ = 0;
  is_full_ = false;
  touched_ = kNothingTouched;
  polygon_open_ = false;
  box_ = box;
  width_ = std::clamp(box.Width(), 0, kLongestSide);
  height_ = std::clamp(box.Height(), 0, kLongestSide);
  if (std::ssize(last_cell_of_row_) <= height_) last_cell_of_row_.resize(height_ + 1, kNoCell);
}

// AddEdge asks this once per edge, so the last edge may take the cells somewhat past the limit.
bool CJXQ_ScanConverter::IsFull() const { return is_full_ || cells_.size() > base::limits::kMaxPathCells; }

void CJXQ_ScanConverter::AddVertex(CJXQ_PointF point) {
  const Point next = {Finite(point.x) - box_.left, Finite(point.y) - box_.top};
  if (std::exchange(polygon_open_, true)) {
    AddEdge(last_, next);
  } else {
    start_ = next;
  }
  last_ = next;
}

void CJXQ_ScanConverter::ClosePolygon() {
  if (std::exchange(polygon_open_, false)) AddEdge(last_, start_);
}

void CJXQ_ScanConverter::AddEdge(Point from, Point to) {
  if (IsFull()) return;
  ++edge_count_;
  // A level edge changes no coverage. AddClippedEdge also relies on this, as it divides by the
  // difference in y.
  if (from.y == to.y) return;
  if (IsInside(from) && IsInside(to)) return RenderLine(from, to);
  if (std::max(from.y, to.y) > 0 && std::min(from.y, to.y) < height_) AddClippedEdge(from, to);
}

// What lies above or below the box is cut off. What lies beside it still decides what is inside the
// polygon, so it is laid onto the box's side.
void CJXQ_ScanConverter::AddClippedEdge(Point from, Point to) {
  const double dx = to.x - from.x, dy = to.y - from.y;
  const auto within_rows = [&](Point end) {
    const double y = std::clamp<double>(end.y, 0, height_);
    return Point{end.x + (y - end.y) * dx / dy, y};
  };
  const Point first = within_rows(from), last = within_rows(to);
  const auto within_columns = [&](Point end) {
    const double x = std::clamp<double>(end.x, 0, width_);
    if (x == end.x || dx == 0) return Point{x, end.y};
    // Moving along the edge to the box's side may lead out of the rows if the edge lies wholly
    // beside the box, so y is held between the two ends.
    return Point{
        x, std::clamp(end.y + (x - end.x) * dy / dx, std::min(first.y, last.y), std::max(first.y, last.y))};
  };
  const Point entry = within_columns(first), exit = within_columns(last);
  // Both ends are on one side, or the edge is vertical, and a single upright line will do.
  // Otherwise there are up to three pieces: in a box of 10 by 10 the edge from (-5, 0) to (5, 10)
  // becomes (0, 0) to (0, 5) along the side and then (0, 5) to (5, 10).
  if (entry.x == exit.x) return RenderLine({entry.x, first.y}, {entry.x, last.y});
  RenderLine({entry.x, first.y}, entry);
  RenderLine(entry, exit);
  RenderLine(exit, {exit.x, last.y});
}

void CJXQ_ScanConverter::RenderLine(Point from, Point to) {
  int x1 = ToFixed(from.x), y1 = ToFixed(from.y), x2 = ToFixed(to.x), y2 = ToFixed(to.y);
  if (y1 == y2) return;
  // Edges are walked from top to bottom, and the sign keeps the direction they had, which the
  // winding rule needs.
  const int sign = y1 < y2 ? 1 : -1;
  if (sign < 0) {
    std::swap(x1, x2);
    std::swap(y1, y2);
  }
  int row = y1 >> kShift;
  // An edge that ends exactly on the border of a row does not enter the next one: y2 = 512 gives
  // row 1, not 2.
  const int last_row = (y2 - 1) >> kShift;
  touched_ = {std::min(touched_.left, std::min(x1, x2) >> kShift), std::min(touched_.top, row),
              std::max(touched_.right, (std::max(x1, x2) >> kShift) + 1),
              std::max(touched_.bottom, last_row + 1)};

  int x = x1, y = y1;
  if (row < last_row) {
    const double slope = static_cast<double>(x2 - x1) / (y2 - y1);
    for (; row < last_row; ++row) {
      const int next_y = (row + 1) << kShift;
      // Measured from the start of the edge each time, so that rounding errors do not add up from
      // row to row.
      const int next_x = x1 + static_cast<int>((next_y - y1) * slope);
      RenderWithinRow(row, x, next_x, sign * (next_y - y));
      x = next_x;
      y = next_y;
    }
  }
  RenderWithinRow(row, x, x2, sign * (y2 - y));
}

// `height` is negative for an edge that runs upwards.
inline void CJXQ_ScanConverter::RenderWithinRow(int row, int x1, int x2, int height) {
  const int left = std::min(x1, x2), right = std::max(x1, x2);
  int column = left >> kShift;
  const int last_column = (right - 1) >> kShift;
  int x = left - (column << kShift);
  int done = 0;
  if (column < last_column) {
    const float slope = static_cast<float>(height) / static_cast<float>(right - left);
    for (; column < last_column; ++column, x = 0) {
      // Shares of the height are also measured from the start, and the last cell takes what is
      // left, so they add up to `height` exactly. From 128 to 384 with height 256, column 0 gets
      // 128 with x sum 128 + 256 = 384, and column 1 gets 128 with x sum 128.
      const int reached = static_cast<int>(static_cast<float>(((column + 1) << kShift) - left) * slope);
      if (reached != done) AddCell(row, column, reached - done, x + kOne);
      done = reached;
    }
  }
  AddCell(row, column, height - done, x + right - (column << kShift));
}

inline void CJXQ_ScanConverter::AddCell(int row, int x, int height, int twice_mean_x) {
  // This is the change for every pixel further right; the cell's own pixel gets only the part to
  // the right of the edge. An upright edge of height 256 through the middle of a pixel has cover
  // 131072 and puts 65536, or half, into its own pixel.
  const int cover = height * 2 * kOne;
  int& last_cell = last_cell_of_row_[row];
  cells_.push_back({x, cover - height * twice_mean_x, cover, last_cell});
  last_cell = static_cast<int>(cells_.size()) - 1;
}

bool CJXQ_ScanConverter::RewindScanlines(pdf::FillRule rule, pdf::EdgeMode edges) {
  // The closing edge adds cells, so it has to come before anything reads touched_. Sweeping leaves
  // the cells as they are, and they can be swept again after another rewind.
  ClosePolygon();
  even_odd_ = rule != pdf::FillRule::Winding;
  edges_ = edges;
  next_row_ = touched_.top;
  const size_t columns = width_ + 2;  // cells lie on the right side too, and reach one further
  if (changes_.size() < columns) {
    changes_.resize(columns);
    changed_.resize(columns / 64 + 1);
    // The extra bytes take in what AddRun's store of fixed length writes past the last pixel.
    covers_.resize(columns + kShortestRun);
  }
  return !bounds().IsEmpty();
}

CJXQ_IntRect CJXQ_ScanConverter::bounds() const {
  if (cells_.empty()) return {};
  CJXQ_IntRect bounds = touched_;
  bounds.right = std::min(bounds.right, width_);
  bounds.Offset(box_.left, box_.top);
  return bounds;
}

bool CJXQ_ScanConverter::SweepScanline(CJXQ_Scanline& scanline) {
  spans_.clear();
  while (spans_.empty() && next_row_ < touched_.bottom) SweepRow(next_row_++);
  if (spans_.empty()) return false;
  // next_row_ has already moved past the row that gave the spans.
  scanline = {box_.top + next_row_ - 1, spans_};
  return true;
}

inline uint8_t CJXQ_ScanConverter::CoverageOf(int64_t sum) const {
  int64_t cover = std::abs(sum) >> kAreaShift;
  // Folds the cover back and forth between 0 and 256: 256 stays 256, 300 becomes 212 and 512
  // becomes 0.
  if (even_odd_) cover = kOne - std::abs(cover % (2 * kOne) - kOne);
  if (edges_ == pdf::EdgeMode::Smooth) return std::min<int64_t>(cover, 255);
  return cover >= (edges_ == pdf::EdgeMode::Aliased ? kOne / 2 : 1) ? 255 : 0;
}

// Cells may come in any order, because each is added to changes_ at its column and the set bits
// then give the columns from left to right. Between two changed columns the coverage stays the
// same and makes one run. Both arrays are zeroed as they are read, ready for the next row.
void CJXQ_ScanConverter::SweepRow(int row) {
  int first_word = kFar, last_word = -1;
  for (int index = last_cell_of_row_[row]; index != kNoCell;) {
    const Cell cell = cells_[index];
    const auto x = static_cast<unsigned>(cell.x);
    changes_[x] += cell.here;
    changes_[x + 1] += cell.cover - cell.here;
    changed_[x / 64] |= uint64_t{1} << x % 64;
    changed_[(x + 1) / 64] |= uint64_t{1} << (x + 1) % 64;
    first_word = std::min(first_word, cell.x / 64);
    last_word = std::max(last_word, (cell.x + 1) / 64);
    index = cell.next;
  }

  int64_t sum = 0;
  int run_start = 0;
  uint8_t cover = 0;
  for (int word = first_word; word <= last_word; ++word) {
    for (uint64_t bits = std::exchange(changed_[word], 0); bits != 0; bits &= bits - 1) {
      const int x = word * 64 + std::countr_zero(bits);
      sum += std::exchange(changes_[x], 0);
      if (run_start < width_) AddRun(run_start, std::min(x, width_) - run_start, cover);
      run_start = x;
      cover = CoverageOf(sum);
    }
  }
}

inline void CJXQ_ScanConverter::AddRun(int x, int length, uint8_t cover) {
  if (length >= kShortestRun) {
    if (cover != 0) spans_.push_back({box_.left + x, length, nullptr, cover});
    return;
  }
  std::memset(&covers_[x], cover, kShortestRun);  // one store; later runs overwrite what is too much
  // Each run's bytes lie at its own column, so a neighbouring run already follows on in covers_
  // and the span only has to grow. A short gap is carried along as zeros, but does not start a
  // span.
  if (!spans_.empty() && spans_.back().covers && spans_.back().x + spans_.back().length == box_.left + x) {
    spans_.back().length += length;
  } else if (cover != 0) {
    spans_.push_back({box_.left + x, length, &covers_[x], 0});
  }
}
