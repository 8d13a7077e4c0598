/*
 * Draws into a region's picture the lines that its other lines, fills and texts imply. Each entry
 * point first reads the marks into a Drawing, which holds lists of boxes in page space, where y
 * grows upwards; it then tests these and draws through DrawLine. The lists are not updated by
 * that, so a line drawn here is not seen by the tests of the same call.
 */
#include "layout/generators/tables/grid/implied_lines.h"

#include "layout/basics/box_grid.h"
#include "layout/elements/paths/ruling_pieces.h"
#include "layout/generators/tables/mark_checks.h"

namespace layout {
namespace {

constexpr float kTouching = 1.5f;  // points

struct Drawing {
  PerAxis<std::vector<CJXQDFLR_Rect>> lines;  // by the axis along which they run
  std::vector<CJXQDFLR_Rect> fills, texts;
};

Drawing ReadDrawing(const TableRegion& region) {
  Drawing drawing;
  const auto add_line = [&](const CJXQDFLR_Rect& line) {
    if (!line.IsDotLike()) drawing.lines[LongAxis(line)].push_back(line);
  };
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    for (const ElementMark& mark : entry.marks) {
      // The order of the cases matters: a mark with segments counts by these alone, and only what
      // is neither rule nor text can be a fill. Dot-like pieces have no long axis and are dropped.
      if (mark.HasSegments()) {
        for (const GridPlace& segment : mark.segments) add_line(segment.rect);
      } else if (mark.IsRule()) {
        add_line(mark.place.rect);
      } else if (mark.ink == InkClass::kText) {
        drawing.texts.push_back(mark.place.rect);
      } else if (entry.element->IsPath() && !IsRuleOrDot(mark.place.rect)) {
        drawing.fills.push_back(mark.place.rect);
      }
    }
  }
  return drawing;
}

bool AreClose(float a, float b) { return std::fabs(a - b) <= kTouching; }

void DrawLine(const TableRegion& region, const CJXQDFLR_Rect& line) {
  if (const std::optional<PixelRect> pixels = region.PixelBox(line))
    MarkRectRuling(region.picture(), *pixels);
}

// Returns whether both hold a text, and no text reaches out of them: a merged cell may be shaded in pieces.
bool AreCells(const BoxGrid& texts, const CJXQDFLR_Rect& left, const CJXQDFLR_Rect& right) {
  constexpr float kBlank = 0.7f;  // between texts, in heights of a text
  const CJXQDFLR_FloatRange rows = left.Vertical();
  CJXQDFLR_RangeList phrases;
  float height = 0;
  // The search reaches out sideways by the height of a cell, to find texts that enter from beside
  // the two. Only the rows of `left` are used, so both must share them, which the caller checks.
  for (const int index : texts.Meeting(left.United(right).Inflated(left.Height(), 0))) {
    const CJXQDFLR_Rect& text = texts[index];
    if (!rows.ContainsValue(text.Center().y)) continue;
    phrases.InsertRange(text.Horizontal());
    height = std::max(height, text.Height());
  }
  // At a text height of 10, gaps under 7 close. Texts at 110 to 146 and 152 to 190 so become one
  // phrase, which reaches out of a left cell that ends at 150, and the pair is refused.
  phrases.MergeCloserThan(kBlank * height);
  const auto holds_text = [&](const CJXQDFLR_Rect& cell) {
    const CJXQDFLR_FloatRange sides = cell.Inflated(kTouching, 0).Horizontal();
    bool has_text = false;
    for (const CJXQDFLR_FloatRange& phrase : phrases) {
      if (!phrase.Intersects(cell.Horizontal())) continue;
      if (!sides.Contains(phrase)) return false;
      has_text = true;
    }
    return has_text;
  };
  return holds_text(left) && holds_text(right);
}

// Whether another column line goes on where this one ends. Word processors draw one for each row.
bool GoesOn(const BoxGrid& lines, const CJXQDFLR_Rect& line, bool upwards) {
  // The strip searched begins one tolerance away from the end, so that the line does not find
  // itself: below an end at 200 it is 197 to 198.5.
  const float x = line.Center().x, beyond = upwards ? line.top + kTouching : line.bottom - 2 * kTouching;
  return !lines.Meeting({x - kTouching, x + kTouching, beyond, beyond + kTouching}).empty();
}

// Two such cells that meet where a column line ends: what they take beyond its end.
std::optional<CJXQDFLR_FloatRange> FindCellsBeyond(const BoxGrid& fills, const BoxGrid& texts,
                                                   const CJXQDFLR_Rect& line, bool upwards) {
  constexpr size_t kMostAtCorner = 8;  // cells; more fills are a drawing
  const float x = line.Center().x, end = upwards ? line.top : line.bottom;
  const std::vector<int> near_end =
      fills.Meeting({x - kTouching, x + kTouching, end - kTouching, end + kTouching});
  if (near_end.size() > kMostAtCorner) return std::nullopt;
  for (const int left : near_end) {
    const CJXQDFLR_Rect& one = fills[left];
    // A cell higher than twice the tolerance moves the end by more than kTouching, so the caller's
    // loop comes to a stop. With an end at 200 and a cell from 201.4 down to 198.3, the line goes
    // on to 198.3.
    if (!AreClose(one.right, x) || !AreClose(upwards ? one.bottom : one.top, end) ||
        one.Height() <= 2 * kTouching) {
      continue;
    }
    for (const int right : near_end) {
      const CJXQDFLR_Rect& other = fills[right];
      if (AreClose(other.left, x) && AreClose(one.bottom, other.bottom) && AreClose(one.top, other.top) &&
          AreCells(texts, one, other)) {
        return one.Vertical();
      }
    }
  }
  return std::nullopt;
}

}  // namespace

void ContinueColumnsBetweenFills(TableRegion& region) {
  const Drawing drawing = ReadDrawing(region);
  if (drawing.fills.size() < 2) return;
  const BoxGrid fills(drawing.fills), texts(drawing.texts), lines(drawing.lines[Axis::Y]);
  for (const CJXQDFLR_Rect& line : drawing.lines[Axis::Y]) {
    for (const bool upwards : {false, true}) {
      CJXQDFLR_Rect last = line;
      // Each round starts from the end of the piece just drawn, and the loop stops at a column
      // line of the drawing or where no such pair of cells follows.
      while (!GoesOn(lines, last, upwards)) {
        const std::optional<CJXQDFLR_FloatRange> rows = FindCellsBeyond(fills, texts, last, upwards);
        if (!rows) break;
        last = {line.left, line.right, rows->lo, rows->hi};
        DrawLine(region, last);
      }
    }
  }
}

void DrawLineBelowTitle(TableRegion& region) {
  const Drawing drawing = ReadDrawing(region);
  const CJXQDFLR_Rect& table = region.content_rect;
  std::vector<CJXQDFLR_Rect> columns;
  float top = table.bottom;
  for (const CJXQDFLR_Rect& line : drawing.lines[Axis::Y]) {
    if (AreClose(line.Center().x, table.left) || AreClose(line.Center().x, table.right)) continue;
    columns.push_back(line);
    top = std::max(top, line.top);
  }
  // The first rule below the place where they begin.
  float foot = table.bottom;
  for (const CJXQDFLR_Rect& line : drawing.lines[Axis::X]) {
    if (line.Center().y > top - kTouching) {
      // A rule this high must be the table's upper edge; another one may already part the title
      // from the columns.
      if (!AreClose(line.Center().y, table.top)) return;
    } else {
      foot = std::max(foot, line.Center().y);
    }
  }
  std::vector<float> places;
  for (const CJXQDFLR_Rect& line : columns) {
    // Column lines of lower rows are passed over; those of the first row must begin at `top` and
    // end at its foot. With columns from 680 to 660 and a rule at 660, `top` is 680 and `foot`
    // 660.
    if (line.top < foot + kTouching) continue;
    if (!AreClose(line.top, top) || line.bottom > foot + kTouching) return;
    places.push_back(line.Center().x);
  }
  if (places.empty() || AreClose(top, table.top)) return;
  std::ranges::sort(places);

  bool has_title = false;
  std::vector<bool> has_text(places.size() + 1);
  for (const CJXQDFLR_Rect& text : drawing.texts) {
    if (text.Center().y < foot) continue;
    if (text.bottom > top - kTouching) {
      has_title = true;
    } else if (text.top < top + kTouching) {
      // With lines at 100 and 200, a text centred on 150 gets index 1, the middle column. This
      // needs `places` sorted.
      has_text[std::ranges::upper_bound(places, text.Center().x) - places.begin()] = true;
    } else {
      // The new line would cut through this text.
      return;
    }
  }
  if (!has_title || std::ranges::count(has_text, true) != std::ssize(has_text)) return;
  DrawLine(region, {table.left, table.right, top, top});
  // The picture has a new line, so its rulings no longer count as extracted.
  region.rulings_extracted = false;
}

void LengthenRowsToLabels(TableRegion& region) {
  constexpr size_t kFewest = 3;      // rules: two totals
  constexpr float kFarthest = 2.0f;  // from a label to its box, in heights of the label
  const Drawing drawing = ReadDrawing(region);
  const CJXQDFLR_Rect& table = region.content_rect;
  // The left side of the boxes is the leftmost line that reaches the foot of the table.
  float side = table.right;
  for (const CJXQDFLR_Rect& line : drawing.lines[Axis::Y]) {
    if (AreClose(line.bottom, table.bottom)) side = std::min(side, line.Center().x);
  }
  // Labels need room to the left. If no line reaches the foot, `side` is still the table's right
  // side, and this returns too.
  if (side < table.left + kDefaultFontSize || AreClose(side, table.right)) return;
  float head = table.top;  // the last rule that goes on to the left
  for (const CJXQDFLR_Rect& line : drawing.lines[Axis::X]) {
    if (line.left < side - kTouching) head = std::min(head, line.Center().y);
  }
  if (AreClose(head, table.top)) return;
  std::vector<float> rows;
  for (const CJXQDFLR_Rect& line : drawing.lines[Axis::X]) {
    if (AreClose(line.left, side) && line.Center().y < head + kTouching) rows.push_back(line.Center().y);
  }
  rows.push_back(head);
  std::ranges::sort(rows);
  // Rules close together count as one row: 600, 601, 620 and 640 become 600, 620 and 640. This and
  // the search below need `rows` sorted.
  const auto doubled = std::ranges::unique(rows, AreClose);
  rows.erase(doubled.begin(), doubled.end());
  if (rows.size() < kFewest) return;

  std::vector<bool> has_label(rows.size() - 1);
  for (const CJXQDFLR_Rect& text : drawing.texts) {
    if (text.Center().y > head || text.Center().x > side) continue;
    const auto above = std::ranges::upper_bound(rows, text.Center().y);
    // With rows at 600, 620 and 640, a text centred on 610 finds 620 and labels the lowest row. A
    // text below all rows or across the side ends the attempt; one too far from the boxes is only
    // passed over.
    if (above == rows.begin() || above == rows.end() || text.right > side + kTouching) return;
    if (side - text.right <= kFarthest * text.Height()) has_label[above - rows.begin() - 1] = true;
  }
  if (std::ranges::count(has_label, true) != std::ssize(has_label)) return;
  for (const float row : rows) DrawLine(region, {table.left, side, row, row});
}

}  // namespace layout
