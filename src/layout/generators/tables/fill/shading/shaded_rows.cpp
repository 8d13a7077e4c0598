// The edges of shaded rows become lines: a pass of line_passes.h.

#include "layout/generators/tables/cuts/band_scans.h"
#include "layout/generators/tables/fill/add_separator.h"
#include "layout/generators/tables/fill/content/region_content.h"
#include "layout/generators/tables/fill/line_passes.h"
#include "layout/generators/tables/fill/shading/fill_boxes.h"
#include "layout/generators/tables/fill/shading/shading_mask.h"
#include "layout/generators/tables/grid_checks.h"

namespace layout {
namespace {

constexpr std::string_view kShadedRow = "the edge of a shaded row";

int PartOf(float share, int whole) { return static_cast<int>(share * static_cast<float>(whole)); }

bool IsFreeOfPaint(const Fill& fill, const PixelRect& box) {
  return box.IsEmpty() || PaintedAt(fill, box).IsEmpty();
}

// Boxes that may be shaded rows; none when the region is no table with such rows.
FillBoxes FindShadedRows(Fill& fill) {
  constexpr float kMost = 0.8f, kSome = 0.2f;
  constexpr size_t kManyRows = 5;
  const TableRegion& region = fill.region();
  const std::vector<int>& rows = fill.lines.Separators(kRowLines);
  // A striped table has such rows, however many lines are known.
  if (rows.empty() || fill.lines.Separators(kColumnLines).empty() ||
      (rows.size() >= kManyRows && region.kind != TableKind::kHalfShaded &&
       !HasWideRowGap(region.height(), rows))) {
    return {};
  }
  const LineSample sample = CountPixelsOnThreeLines(region.picture(), kColumnLines);
  const int most = PartOf(kMost, region.height());
  if (sample.painted < 3 || sample.blank < PartOf(kSome, region.height())) return {};
  fill.path_boxes = MergeFillElementRects(region, /*only_boxes=*/false);
  const FillBoxes& paths = *fill.path_boxes;
  if (sample.painted <= most) return paths;
  // A ground behind the whole table: its single shaded row lies on top of it.
  if (paths.pixels.size() != 1 || paths.pixels.front().height < most) return {};
  const FillBoxes& fills = GetFillBoxes(fill);
  return fills.pixels.size() == 1 && fills.pixels.front().height <= most ? fills : FillBoxes();
}

// From side to side, or low in its row and alone there.
bool IsShadedRow(const Fill& fill, const PixelRect& box) {
  constexpr float kNearlyAll = 0.9f, kMost = 0.75f;
  constexpr int kLow = 8;  // pixels
  const int width = fill.region().width();
  if (box.width > PartOf(kNearlyAll, width)) return true;
  if (box.width < PartOf(kMost, width)) return false;
  const auto row = FindEnclosingPositions(fill.lines.Separators(kRowLines), kRowLines, box);
  if (!row || (box.height > row->Length() / 2 && box.height > kLow)) return false;
  const std::vector<int>& columns = fill.lines.Separators(kColumnLines);
  return IsFreeOfPaint(fill, {columns.front(), row->begin, box.x - columns.front(), row->Length()}) &&
         IsFreeOfPaint(fill,
                       {box.Columns().end, row->begin, columns.back() - box.Columns().end, row->Length()});
}

// Draws the edges of one shaded row.
class ShadedRowEdges {
 public:
  ShadedRowEdges(Fill& fill, const PixelRect& box, const CJXQDFLR_Rect& page)
      : fill_(fill), lines_(fill.lines), box_(box), page_(page) {
    row_ = FindEnclosingPositions(lines_.Separators(kRowLines), kRowLines, box).value_or(box.Rows());
    span_ = FindSpan();
  }

  void Add() {
    const int bottom = box_.Rows().end, last_row = lines_.Separators(kRowLines).back();
    const bool needs_top = !IsGapARule(row_.begin, box_.y, row_.begin == 0);
    const bool needs_bottom = !IsGapARule(bottom, row_.end, row_.end == last_row);
    if (needs_top) AddTop();
    if (needs_bottom && bottom < fill_.region().height()) AddBottom(bottom, last_row);
  }

 private:
  // Nothing but blank rows lie between the line and the shading: the gap is the line itself.
  bool IsGapARule(int begin, int end, bool is_edge) const {
    int gap = end - begin, blank = 0;
    if (is_edge || gap <= 1) return false;
    for (int row = begin; row < end; ++row) {
      if (IsRowEmpty(fill_.region().picture(), row)) {
        ++blank;
      } else if (row == begin) {
        --gap;
      } else {
        break;
      }
    }
    return blank > 0 && blank == gap && blank < box_.height - 1;
  }

  // Between lines at the sides of the box, or all across the picture.
  CJXQDFLR_IntRange FindSpan() const {
    const std::vector<int>& columns = lines_.Separators(kColumnLines);
    const auto is_inner = [&](int x) {
      return lines_.IsSeparator(kColumnLines, x) && x - columns.front() >= 3 && columns.back() - x >= 3 &&
             LineCoversSpan(lines_.GetLinePixelSet(kColumnLines), x, row_);
    };
    CJXQDFLR_IntRange span{0, fill_.region().width()};
    const int left = box_.x, right = box_.Columns().end;
    for (const int x : {left + 1, left - 1, left}) {
      if (is_inner(x)) span.begin = x;
    }
    for (const int x : {right + 1, right - 1, right}) {
      if (is_inner(x)) span.end = x;
    }
    return span;
  }

  void AddTop() {
    if (lines_.HasLineNear(kRowLines, box_.y)) {
      Lengthen({box_.y, box_.y - 1, box_.y + 1}, page_.top);
      return;
    }
    const auto around = FindEnclosingPositions(lines_.Separators(kRowLines), kRowLines,
                                               {span_.begin, box_.y, span_.Length(), 2});
    if (!around || around->begin == 0 || !IsThinFreeStrip(around->begin, box_.y))
      AddRow(fill_, box_.y, page_.top, span_, kShadedRow);
  }

  void AddBottom(int bottom, int last_row) {
    constexpr float kLowRow = 0.6f;  // of the shaded one
    const bool is_known = lines_.IsSeparator(kRowLines, bottom) || lines_.IsSeparator(kRowLines, bottom - 1);
    const bool is_far_from_edge = fill_.region().height() - bottom == 2 &&
                                  page_.bottom - fill_.region().grid().rect.bottom >
                                      std::min(lines_.section_pixel(), kLowRow * page_.Height());
    if (is_known || (lines_.IsSeparator(kRowLines, bottom + 1) && !is_far_from_edge)) {
      Lengthen({bottom, bottom - 1, bottom + 1}, page_.bottom);
      return;
    }
    const auto around = FindEnclosingPositions(lines_.Separators(kRowLines), kRowLines,
                                               {span_.begin, bottom - 1, span_.Length(), 2});
    if (!around || around->end == last_row || !IsThinFreeStrip(bottom, around->end))
      AddRow(fill_, bottom, page_.bottom, span_, kShadedRow);
  }

  // Less than the shading, and empty: there is no row of the table in it.
  bool IsThinFreeStrip(int begin, int end) {
    return end - begin < box_.height &&
           IsFreeOfPaint(fill_, {span_.begin, begin, span_.Length(), end - begin});
  }

  // A known line goes on across the table.
  void Lengthen(std::initializer_list<int> rows, float place) {
    const int width = fill_.region().width();
    for (const int row : rows) {
      if (!lines_.IsSeparator(kRowLines, row) || RunOf(lines_.Lengths(kRowLines), row) >= width) continue;
      AddRow(fill_, row, place, {0, width}, kShadedRow);
      return;
    }
  }

  Fill& fill_;
  const CJXQDFLR_BorderInfoData& lines_;
  PixelRect box_;
  CJXQDFLR_Rect page_;
  CJXQDFLR_IntRange row_, span_;
};

// A frame of one cell, with shading inside whose sides are ruled.
bool IsRuledInSingleCell(const Fill& fill, const PixelRect& box) {
  const CJXQDFLR_BorderInfoData& lines = fill.lines;
  for (const Axis axis : base::kAxes) {
    if (lines.Separators(axis).size() != 2 || lines.Lengths(axis).size() != 2) return false;
  }
  const std::vector<int>& columns = lines.Separators(kColumnLines);
  const KeyBitmap picture = fill.region().pristine();
  return fill.region().kind == TableKind::kRuled && columns[0] < box.x && box.Columns().end < columns[1] &&
         picture.AllMatch<IsRulePixel>({box.x, box.y, 1, box.height}) &&
         picture.AllMatch<IsRulePixel>({box.Columns().end, box.y, 1, box.height});
}

}  // namespace

void CompleteBandRulings(Fill& fill) {
  const FillBoxes boxes = FindShadedRows(fill);
  std::vector<size_t> rows;
  for (size_t i = 0; i < boxes.pixels.size(); ++i) {
    if (IsShadedRow(fill, boxes.pixels[i])) rows.push_back(i);
  }
  for (const size_t i : rows) {
    if (!IsRuledInSingleCell(fill, boxes.pixels[i]))
      ShadedRowEdges(fill, boxes.pixels[i], boxes.page[i]).Add();
  }
}

}  // namespace layout
