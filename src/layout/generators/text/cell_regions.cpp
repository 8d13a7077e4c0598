/*
 * Sorts the painted cells of one strip of the thumbnail into plain lines and tangles that need a
 * closer look. Each region of painted pixels is first classed by its shape, then tangles swallow
 * one another and the rows and columns they cover. What is left is turned into lines of cells, and
 * regions in the same row end up in one line. Merging has to come before the conversion, since a
 * line no longer knows its region.
 */
#include "layout/generators/text/cell_regions.h"

#include <list>

namespace layout {
namespace {

enum class RegionKind : uint8_t { kRow, kColumn, kComplex };

// Looks at bits 16 to 23, the red channel of an ARGB value, and passes from 0x80 up.
constexpr bool IsPaintedTwice(Argb pixel) { return (pixel >> 16 & 0xFF) > 0x7F; }

RegionKind KindOf(const PixelRegion& region, const KeyBitmap& picture) {
  const auto [x, y, width, height] = region.box;
  // The first test holds when both sides are longer than 1 or neither is: 3 by 2 is complex, and
  // so is a single cell, which shows no direction. A region of 5 by 1 is a row unless one of its
  // cells was painted twice.
  if ((width > 1) == (height > 1) || picture.Any<IsPaintedTwice>(region.box)) return RegionKind::kComplex;
  return height == 1 ? RegionKind::kRow : RegionKind::kColumn;
}

void Absorb(PixelRegion& region, const PixelRegion& other) {
  region.box.Union(other.box);
  // Runs are appended as they come, out of order; LinesOf sorts them by row later.
  region.runs.insert(region.runs.end(), other.runs.begin(), other.runs.end());
}

// Regions that share rows or touch in them become one; so does what lies in the box of one.
void MergeComplexRegions(std::list<PixelRegion>& complex, Axis line_axis) {
  const auto extent = [&](const PixelRegion& region) {
    const CJXQDFLR_IntRange rows = Across(region.box, line_axis);
    // One row is added at the end so that neighbours meet: rows 2 to 3 are the range 2 to 4,
    // extended to 5, which intersects a region that begins at row 4 but not one that begins at 5.
    return CJXQDFLR_IntRange{rows.begin, rows.end + 1};
  };
  for (auto region = complex.begin(); region != complex.end(); ++region) {
    for (auto other = std::next(region); other != complex.end();) {
      if (extent(*region).Intersects(extent(*other))) {
        Absorb(*region, *other);
        // `erase` returns the next region, so the loop must not step on here. In a list the other
        // iterators stay valid.
        other = complex.erase(other);
      } else {
        ++other;
      }
    }
  }
}

void AbsorbCovered(std::list<PixelRegion>& complex, std::list<PixelRegion>& others) {
  for (PixelRegion& region : complex) {
    others.remove_if([&](const PixelRegion& other) {
      const bool is_covered = !region.box.Intersection(other.box).IsEmpty();
      // Enlarges the box that the following candidates are tested against. The runs are copied
      // before the list drops the other region.
      if (is_covered) Absorb(region, other);
      return is_covered;
    });
  }
}

// One line for each row of the region, or for each column if lines are vertical.
std::vector<CJXQDFLR_TextLine> LinesOf(const PixelRegion& region, const ReadingFrame& frame) {
  // Keyed by row, or by column for vertical lines, so that the lines come out in ascending order.
  std::map<int, CJXQDFLR_TextLine> lines;
  const auto add = [&](const PixelRect& cells) {
    lines.try_emplace(Across(cells, frame.LineAxis()).begin, frame).first->second.AddCells(cells);
  };
  for (const PixelRect& run : region.runs) {
    if (frame.LineAxis() == Axis::X) {
      add(run);
    } else {
      for (int x = run.x; x < run.Columns().end; ++x) add({x, run.y, 1, 1});
    }
  }
  std::vector<CJXQDFLR_TextLine> in_order;
  for (auto& [row, line] : lines) in_order.push_back(std::move(line));
  return in_order;
}

}  // namespace

StripCells ExtractGroupSections(const TextThumbnail& thumbnail, const PixelRect& strip, Edition edition) {
  const KeyBitmap picture = thumbnail.picture();
  const Axis line_axis = thumbnail.frame().LineAxis();
  std::list<PixelRegion> rows, columns, complex;
  for (PixelRegion& region : picture.Regions<IsPaintedPixel>(strip)) {
    const RegionKind kind = KindOf(region, picture);
    (kind == RegionKind::kRow      ? rows
     : kind == RegionKind::kColumn ? columns
                                   : complex)
        .push_back(std::move(region));
  }
  // Several rows in one strip may still be one line of text.
  constexpr Editions kMistrustsSeveralRows = kFullOnly;
  if (kMistrustsSeveralRows[edition] && rows.size() > 1 && columns.empty() && complex.empty())
    complex.swap(rows);
  // Tangles are merged first, so that rows and columns are compared with the larger boxes.
  MergeComplexRegions(complex, line_axis);
  AbsorbCovered(complex, rows);
  AbsorbCovered(complex, columns);

  StripCells cells;
  std::map<int, size_t> line_of_row;
  for (const std::list<PixelRegion>* regions : {&rows, &columns, &complex}) {
    for (const PixelRegion& region : *regions) {
      std::vector<CJXQDFLR_TextLine> lines = LinesOf(region, thumbnail.frame());
      // A row or column that runs across the block's lines falls apart into several lines here,
      // and so counts as complex too.
      if (regions == &complex || lines.size() > 1) {
        cells.complex.push_back(std::move(lines));
        continue;
      }
      const auto [found, is_new] =
          line_of_row.try_emplace(Across(region.box, line_axis).begin, cells.lines.size());
      if (is_new) {
        cells.lines.push_back(std::move(lines.front()));
      } else {
        cells.lines[found->second].TakeCellsOf(lines.front());
      }
    }
  }
  return cells;
}

}  // namespace layout
