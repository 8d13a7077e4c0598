// What the content of an area covers along both axes, and how large its characters are.

#include "layout/basics/typical_size.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/element_parts.h"
#include "layout/elements/text_element.h"
#include "layout/generators/tables/fill/area.h"
#include "layout/generators/tables/fill/measure/content_boxes.h"

namespace layout {
namespace {

// What one element covers of some rows.
struct CoveredRows {
  CJXQDFLR_IntRange rows;
  CJXQDFLR_RangeList columns;
};

// Content may stick out at the sides by a twentieth of its width, or by 2.5 units.
bool LiesInSpan(const CJXQDFLR_FloatRange& span, const CJXQDFLR_FloatRange& range) {
  if (span.Contains(range)) return true;
  const CJXQDFLR_FloatRange common = span.Intersection(range);
  const float tolerance = std::max(2.5f, 0.05f * range.Length());
  return common.HasLength() && common.lo - range.lo <= tolerance && range.hi - common.hi <= tolerance;
}

// How many pieces of content there are in all stretches between two of the edges.
int64_t CountPieces(const std::vector<CoveredRows>& covered, const std::vector<int>& edges) {
  int64_t count = 0;
  for (const CoveredRows& item : covered) {
    count +=
        std::ranges::lower_bound(edges, item.rows.end) - std::ranges::lower_bound(edges, item.rows.begin);
  }
  return count;
}

// Things that touch in a row count as one there, and are in the area together or not at all.
CJXQDFLR_RangeList UniteByRows(std::vector<CoveredRows> covered, const CJXQDFLR_FloatRange& span) {
  // Beyond that, each piece is judged by itself. A table of a thousand rows has some ten thousand.
  constexpr int64_t kMaxPieces = 1'000'000;
  CJXQDFLR_RangeList all;
  const auto add = [&](const CJXQDFLR_RangeList& columns) {
    for (const CJXQDFLR_FloatRange& range : columns) {
      if (LiesInSpan(span, range)) all.InsertRange(range);
    }
  };
  // Between two of these rows, all rows hold the same.
  std::vector<int> edges;
  for (const CoveredRows& item : covered) edges.insert(edges.end(), {item.rows.begin, item.rows.end});
  std::ranges::sort(edges);
  edges.erase(std::ranges::unique(edges).begin(), edges.end());
  const bool sticks_out = std::ranges::any_of(covered, [&](const CoveredRows& item) {
    return std::ranges::any_of(item.columns, [&](const auto& range) { return !span.Contains(range); });
  });
  if (!sticks_out || CountPieces(covered, edges) > kMaxPieces) {
    for (const CoveredRows& item : covered) add(item.columns);
    return all;
  }

  std::ranges::stable_sort(covered, {}, [](const CoveredRows& item) { return item.rows.begin; });
  std::vector<const CoveredRows*> here;
  auto next = covered.begin();
  for (const int row : edges) {
    std::erase_if(here, [row](const CoveredRows* item) { return item->rows.end <= row; });
    for (; next != covered.end() && next->rows.begin <= row; ++next) here.push_back(&*next);
    CJXQDFLR_RangeList in_row;
    for (const CoveredRows* item : here) {
      for (const CJXQDFLR_FloatRange& range : item->columns) in_row.InsertRange(range);
    }
    add(in_row);
  }
  return all;
}

CJXQDFLR_RangeList MeasureColumns(const Area& area, const CJXQDFLR_Rect& cell) {
  const CJXQDFLR_BorderInfoData& lines = area.lines();
  std::vector<CoveredRows> covered;
  for (const RowContent::Entry& entry : area.content().In(area.Span(Axis::Y))) {
    CoveredRows item{entry.rows, {}};
    if (const CJXQDFLR_TextElement* text = AsTextElement(entry.element)) {
      lines.probe().CollectExtents(*text, cell, Axis::X, item.columns);
    } else {
      item.columns.InsertRange(ContentBoxOf(lines, *entry.element).Horizontal());
    }
    if (!item.columns.IsEmpty()) covered.push_back(std::move(item));
  }
  return UniteByRows(std::move(covered), cell.Horizontal());
}

}  // namespace

void CollectExtentsInRect(const CJXQDFLR_BorderInfoData& lines, ElementSpan elements,
                          const CJXQDFLR_Rect& cell, Axis axis, CJXQDFLR_RangeList& extents) {
  for (const CJXQDFLR_ContentElement* element : elements) {
    if (const CJXQDFLR_TextElement* text = AsTextElement(element)) {
      lines.probe().CollectExtents(*text, cell, axis, extents);
      continue;
    }
    const CJXQDFLR_Rect box = ContentBoxOf(lines, *element);
    if (BelongsTo(cell, box)) extents.InsertRange(Along(box, axis));
  }
}

CJXQDFLR_RangeList MeasureContent(const Area& area, Axis axis) {
  CJXQDFLR_RangeList extents;
  const std::optional<CJXQDFLR_Rect> cell = area.PageBox();
  if (!cell) return extents;
  if (axis == Axis::X) return MeasureColumns(area, *cell);
  CollectExtentsInRect(area.lines(), ElementsAround(area), *cell, axis, extents);
  return extents;
}

// Each element weighs as many rows as it covers.
std::optional<CharSize> MeasureCharacters(const Area& area) {
  const std::optional<CJXQDFLR_Rect> cell = area.PageBox();
  if (!cell) return std::nullopt;
  const float unit = area.lines().section_pixel();
  std::vector<WeightedSample> widths, heights;
  CharMetrics metrics;
  for (const RowContent::Entry& entry : area.content().In(area.Span(Axis::Y))) {
    const int weight = entry.rows.Length();
    if (HasPathOrImageParts(*entry.element)) {
      const CJXQDFLR_Rect box = BoxOf(*entry.element);
      if (!cell->Contains(box)) continue;
      const auto count = static_cast<float>(entry.element->FindPartList()->Count());
      const bool is_low = unit > box.Height();
      widths.push_back({is_low ? unit : box.Width() / count, weight});
      heights.push_back({is_low ? unit : box.Height(), weight});
    } else if (const CJXQDFLR_TextElement* text = AsTextElement(entry.element)) {
      metrics.widths.clear();
      metrics.heights.clear();
      area.lines().probe().CollectCharMetrics(*text, cell, metrics);
      for (const float width : metrics.widths) widths.push_back({width, weight});
      for (const float height : metrics.heights) heights.push_back({height, weight});
    }
  }
  const std::optional<float> width = Typical(std::move(widths)), height = Typical(std::move(heights));
  if (!width || !height) return std::nullopt;
  return CharSize{*width, *height};
}

}  // namespace layout
