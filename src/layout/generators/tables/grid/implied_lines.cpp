#include "layout/generators/tables/grid/implied_lines.h"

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

}  // namespace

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
      if (!AreClose(line.Center().y, table.top)) return;
    } else {
      foot = std::max(foot, line.Center().y);
    }
  }
  std::vector<float> places;
  for (const CJXQDFLR_Rect& line : columns) {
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
      has_text[std::ranges::upper_bound(places, text.Center().x) - places.begin()] = true;
    } else {
      return;
    }
  }
  if (!has_title || std::ranges::count(has_text, true) != std::ssize(has_text)) return;
  DrawLine(region, {table.left, table.right, top, top});
  region.rulings_extracted = false;
}

}  // namespace layout
