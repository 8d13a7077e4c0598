#pragma once

// The lines of a table while missing ones are added: a working copy of the region's rulings, with what the
// region's picture shows of each line and where it lies on the page.
//
// As everywhere among the tables, what is per axis goes by the axis along which a line runs. Positions are
// pixels of the region's picture, which are about half as large as a letter: a row with one line of text is
// mostly 4 to 6 pixels high. The lines that are asked about most lie in `line_queries.h`.

#include <map>
#include <optional>
#include <unordered_map>

#include "layout/generators/tables/fill/measure/char_size.h"
#include "layout/generators/tables/table_region.h"

namespace layout {

// The lines between rows run along X, those between columns along Y.
inline constexpr Axis kRowLines = Axis::X, kColumnLines = Axis::Y;

// For maps from a stretch of pixel lines to what is known there.
struct ByPlace {
  bool operator()(const CJXQDFLR_IntRange& a, const CJXQDFLR_IntRange& b) const {
    return a.begin != b.begin ? a.begin < b.begin : a.end < b.end;
  }
};
template <class Value>
using SpanTable = std::map<CJXQDFLR_IntRange, Value, ByPlace>;

// Lines by their position, each with the stretches that are drawn of it.
using LineRuns = std::map<int, CJXQDFLR_IntRangeSet>;

// Text that was taken out of the table because it runs across the columns: the rows of pixels above and below
// it, and the same on the page.
struct LineCut {
  CJXQDFLR_IntRangeSet rows;
  CJXQDFLR_RangeList page_rows;
};

// What one pass over the table leaves for others.
struct CJXQDFLR_BorderFillShareData {
  // Pictures that count with the labels beside them. These boxes replace their own.
  std::unordered_map<const CJXQDFLR_ContentElement*, CJXQDFLR_Rect> element_boxes;
  SpanTable<std::vector<LineCut>> line_cuts;  // by the columns of pixels that the text crosses
};

class CJXQDFLR_BorderInfoData {
 public:
  explicit CJXQDFLR_BorderInfoData(TableRegion& region);

  TableRegion& region() const { return region_; }
  // The size of a pixel on the page: in the region's picture, and in that of the section, which is about the
  // size of the text.
  float region_pixel() const { return region_.pixel_size(); }
  float section_pixel() const { return region_.section_pixel_size(); }
  int LineCount(Axis axis) const { return layout::LineCount(region_.picture(), axis); }
  // Measures the characters of its text.
  const TextMetricsProbe& probe() const { return probe_; }
  // Reaches from the picture's corner to the last line each way.
  PixelRect TableBox() const;

  // ---- The lines

  const RulingGrid& rulings() const { return rulings_; }
  const std::vector<int>& Separators(Axis axis) const { return rulings_.positions[axis]; }
  const RunMap& Lengths(Axis axis) const { return rulings_.lengths[axis]; }  // only lines that were measured
  std::span<const RulingRecord> Records(Axis axis) const { return rulings_.records[axis]; }
  bool IsSeparator(Axis axis, int position) const { return rulings_.HasLine(axis, position); }
  // Returns whether there is a line at the position or right beside it.
  bool HasLineNear(Axis axis, int position) const;
  // Returns what is drawn of each measured line. Single pixels where another line crosses do not count.
  const LineRuns& GetLinePixelSet(Axis axis) const;
  // Returns the stretches that the line's record holds.
  const CJXQDFLR_IntRangeSet& RecordedRuns(Axis axis, int position) const;
  // Returns them with what is drawn of the line, and small gaps between them closed.
  const CJXQDFLR_IntRangeSet& JoinedRuns(Axis axis, int position) const;

  // Returns whether the position is a new separator. A known line goes on over `span` too, and keeps its
  // place on the page. Without a page position, the place follows from the pixel.
  bool AddRulingSegment(Axis axis, int position, std::optional<float> page_position, CJXQDFLR_IntRange span);
  // Takes stretches out of the added lines at these positions. A row line of which nothing is left is gone.
  void CutRecords(Axis axis, CJXQDFLR_IntRange positions, const CJXQDFLR_IntRangeSet& stretches);
  // Drops lines that lie outside the picture, or stick out of it.
  void PruneRulingRecords();
  void SortLines();
  // Gives the region its rulings back, with all that was added.
  void WriteBack();

  // ---- Where they lie on the page

  // Returns exact places, as the strokes tell them.
  const std::map<int, float>& GetLineCoordinateMap(Axis axis) const { return coordinates_[axis]; }
  void SetLineCoordinate(Axis axis, int position, float page_position);
  // The exact place, or that of the record. Nothing when neither is known.
  std::optional<float> PagePosition(Axis axis, int position) const;
  // The box on the page, with its edges on the lines that run there. Nothing for one that sticks out.
  std::optional<CJXQDFLR_Rect> GetCellEdgeValues(const PixelRect& box) const;

  // Grows with every change of the lines, so that answers can be kept until then.
  int edits() const { return edits_; }

  // ---- What tests have found out

  // Both stay once a pass has set them.
  bool has_caption = false;     // it stands in the first rows of the table
  bool is_turned_text = false;  // all text runs up, or down, the page

  CJXQDFLR_BorderFillShareData share;

 private:
  struct KeptRuns {
    CJXQDFLR_IntRangeSet recorded;
    std::optional<CJXQDFLR_IntRangeSet> joined;
  };
  KeptRuns& KeepRuns(Axis axis, int position) const;

  TableRegion& region_;
  TextMetricsProbe probe_;
  RulingGrid rulings_;
  mutable PerAxis<LineRuns> line_runs_;
  // Every cell of a long table asks for the same lines. Holds until the next edit.
  mutable PerAxis<std::unordered_map<int, KeptRuns>> kept_runs_;
  mutable int kept_runs_edits_ = 0;
  PerAxis<std::map<int, float>> coordinates_;
  int edits_ = 0;
};

}  // namespace layout
