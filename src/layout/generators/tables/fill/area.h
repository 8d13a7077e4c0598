#pragma once

// A rectangle of a table, and all that may be asked about it: which lines run through it, where its content
// lies, what its lines of text are. It measures when it is first asked and keeps the answer until a line is
// added to the table; what it has handed out stays valid for as long as the area itself. (A temporary hands
// out copies.)
//
//   const std::vector<Area> columns = strip.Columns();
//   return columns.size() > 1 && columns.front().Text().size() == strip.Rows().size();

#include "layout/generators/tables/fill/content/row_content.h"
#include "layout/generators/tables/fill/line_queries.h"
#include "layout/generators/tables/fill/measure/grid_band.h"

namespace layout {

// How high a row may be, in pixels.
inline constexpr int kOneLine = 6;     // of text
inline constexpr int kLowHeader = 14;  // a header without lines of its own

using TextRows = std::vector<TableGridBand>;  // the top one first

struct CharSize {
  float width = 0, height = 0;
  // The width that separates columns: half as much again for tall characters.
  float Gap() const { return height > 1.35f * width ? 1.5f * width : width; }
};

// A stretch that is drawn of a line inside an area.
struct Stroke {
  int position;               // of the line, across it
  CJXQDFLR_IntRangeSet runs;  // along it, cut at the edges of the area
};

class Area {
 public:
  Area(const CJXQDFLR_BorderInfoData& lines, RowContent content, const PixelRect& box);

  const CJXQDFLR_BorderInfoData& lines() const { return *lines_; }
  const RowContent& content() const { return content_; }
  const PixelRect& box() const { return box_; }
  // Its pixels along an axis.
  CJXQDFLR_IntRange Span(Axis axis) const { return Along(box_, axis); }
  int Width() const { return box_.width; }
  int Height() const { return box_.height; }

  // ---- Lines

  // Returns the positions of the lines that run through the area, its own sides included.
  const std::vector<int>& Lines(Axis axis) const&;
  std::vector<int> Lines(Axis axis) && { return Lines(axis); }
  // Return the parts between these lines, from the top and from the left. Lines between rows run along X, so
  // Between(kRowLines) cuts where Part(Axis::Y, …) does.
  std::vector<Area> Rows() const { return Between(kRowLines); }
  std::vector<Area> Columns() const { return Between(kColumnLines); }
  std::vector<Area> Between(Axis axis) const;
  // Returns what is drawn inside the area, without its own sides and without lines that were added later.
  std::vector<Stroke> Strokes(Axis axis) const;

  // Returns the area on the page, with its edges on the lines there, or nothing when it sticks out of the
  // picture.
  std::optional<CJXQDFLR_Rect> PageBox() const { return lines_->GetCellEdgeValues(box_); }

  // ---- Other areas with the same content

  Area At(const PixelRect& box) const { return Area(*lines_, content_, box); }
  // Returns the part that has these pixels along an axis.
  Area Part(Axis axis, CJXQDFLR_IntRange span) const;
  // Return the parts on both sides of a line.
  Area Before(Axis line_axis, int position) const;
  Area After(Axis line_axis, int position) const;
  // Returns the same rectangle with only the content of its own rows.
  Area Alone() const { return Area(*lines_, content_.Within(Span(Axis::Y)), box_); }

  // ---- Content, all in page space

  // Returns whether nothing lies inside, except within a pixel of the sides.
  bool IsEmpty() const;
  // Returns what the content covers along an axis: for Axis::X these are the columns of text.
  const CJXQDFLR_RangeList& Content(Axis axis) const&;
  CJXQDFLR_RangeList Content(Axis axis) && { return Content(axis); }
  // Return the lines of text, and the lines of all content. The width of a character is measured in the
  // first, and that of a pixel of the section in the second.
  const TextRows& Text() const&;
  const TextRows& ContentRows() const&;
  TextRows Text() && { return Text(); }
  TextRows ContentRows() && { return ContentRows(); }
  // The typical size of its characters.
  std::optional<CharSize> Characters() const;

 private:
  struct Measured;
  struct Answers;
  Measured& Fresh() const;

  const CJXQDFLR_BorderInfoData* lines_;
  RowContent content_;
  PixelRect box_;
  std::shared_ptr<Answers> answers_;
};

// What an area asks when it has no answer yet; its callers ask the area.
TextRows MeasureTextRows(const Area& area);
TextRows MeasureContentRows(const Area& area);
CJXQDFLR_RangeList MeasureContent(const Area& area, Axis axis);
std::optional<CharSize> MeasureCharacters(const Area& area);
bool MeasureIsEmpty(const Area& area);

}  // namespace layout
