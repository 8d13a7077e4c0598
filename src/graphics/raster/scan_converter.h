#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "base/bytes.h"
#include "base/geometry.h"
#include "graphics/raster/fwd.h"

namespace pdf {

// What becomes of pixels that are covered in part.
enum class EdgeMode : uint8_t { Smooth, Aliased, FullCover };

struct Span {
  int x;
  int length;
  const uint8_t* covers;  // one for each pixel, some perhaps 0; or null, and all have `cover`
  uint8_t cover;
};

}  // namespace pdf

// One row of coverage, valid until the next is swept.
struct CJXQ_Scanline {
  int y = 0;
  std::span<const pdf::Span> spans;
};

// Turns polygons into the share of each pixel that they cover.
//
// An edge leaves a cell in each pixel that it crosses, saying by how much coverage changes there and in the
// pixel after. A row's cells are added into a row of such changes, whose running sum is the coverage: nothing
// is sorted, and a bit for each touched pixel lets the sweep leap over the rest.
class CJXQ_ScanConverter {
 public:
  // Drops all polygons but keeps their memory. Only what lies in the box is converted.
  void SetClipBox(const CJXQ_IntRect& box);
  // Returns whether the path crosses too many pixels to be converted at once; what is added from now on is
  // ignored.
  bool IsFull() const;
  // Is called by whoever cannot give it the whole path at once.
  void MarkFull() { is_full_ = true; }
  size_t edge_count() const { return edge_count_; }
  size_t cell_count() const { return cells_.size(); }

  // Any numbers will do. The first vertex, and the first after closing, starts a polygon.
  void AddVertex(CJXQ_PointF point);
  void ClosePolygon();

  // Returns false if nothing is covered. Afterwards, sweep until no row is left.
  bool RewindScanlines(pdf::FillRule rule, pdf::EdgeMode edges);
  bool SweepScanline(CJXQ_Scanline& scanline);
  // Returns the box around all covered pixels.
  CJXQ_IntRect bounds() const;

 private:
  struct Point {  // pixels from the corner of the clip box
    double x, y;
  };
  struct Cell {
    int x;
    int here;   // the change of coverage in this pixel
    int cover;  // and in this and the next together
    int next;   // the cell of the same row before it, or kNoCell
  };
  static constexpr int kNoCell = -1;

  bool IsInside(Point point) const {
    return point.x >= 0 && point.x <= width_ && point.y >= 0 && point.y <= height_;
  }
  void AddEdge(Point from, Point to);
  void AddClippedEdge(Point from, Point to);
  void RenderLine(Point from, Point to);
  void RenderWithinRow(int row, int x1, int x2, int height);
  void AddCell(int row, int x, int height, int twice_mean_x);

  uint8_t CoverageOf(int64_t sum) const;
  void SweepRow(int row);
  void AddRun(int x, int length, uint8_t cover);

  CJXQ_IntRect box_;
  int width_ = 0;
  int height_ = 0;
  bool polygon_open_ = false;
  Point start_{};
  Point last_{};
  size_t edge_count_ = 0;
  bool is_full_ = false;

  std::vector<Cell> cells_;
  std::vector<int> last_cell_of_row_;
  CJXQ_IntRect touched_;

  bool even_odd_ = false;
  pdf::EdgeMode edges_ = pdf::EdgeMode::Smooth;
  int next_row_ = 0;
  std::vector<int64_t> changes_;   // all zero between rows
  std::vector<uint64_t> changed_;  // likewise
  base::Bytes covers_;
  std::vector<pdf::Span> spans_;
};
