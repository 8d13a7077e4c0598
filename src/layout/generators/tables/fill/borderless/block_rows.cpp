// Which strokes of a block lie between rows of text?

#include <algorithm>

#include "layout/generators/tables/fill/borderless/column_blocks.h"

namespace layout {
namespace {

// It runs through the middle of a line, and does not merely graze one.
bool CutsContentCore(const CJXQDFLR_RangeList& text_rows, const CJXQDFLR_FloatRange& stroke) {
  constexpr float kEdge = 1 / 6.0f;  // of the line
  if (text_rows.FindContainingGap(stroke) >= 0) return false;
  return std::ranges::none_of(text_rows.Stored(), [&](const CJXQDFLR_FloatRange& line) {
    const float edge = kEdge * line.Length();
    return line.Intersects(stroke) && (stroke.hi < line.lo + edge || stroke.lo > line.hi - edge);
  });
}

}  // namespace

std::optional<std::map<int, CJXQDFLR_FloatRange>> CollectBlockRowSeparators(
    const SpanTable<CJXQDFLR_FloatRange>& page_rows, const CJXQDFLR_RangeList& text_rows,
    const CJXQDFLR_IntRangeSet& rows) {
  constexpr int kThickest = 2;  // pixels
  const CJXQDFLR_FloatRange all_text = text_rows.Extent();
  std::map<int, CJXQDFLR_FloatRange> found;
  for (const CJXQDFLR_IntRange band : rows) {
    if (band.Length() > kThickest) continue;
    for (int row = band.begin; row < band.end; ++row) {
      const CJXQDFLR_IntRange pixel = CJXQDFLR_IntRange::At(row);
      if (const auto own = page_rows.find(pixel); own != page_rows.end()) {
        if (all_text.Contains(own->second) && CutsContentCore(text_rows, own->second)) return std::nullopt;
        found.emplace(row, own->second);
        continue;
      }
      // A thicker stroke that covers it must lie in a gap outright.
      const auto around =
          std::ranges::find_if(page_rows, [&](const auto& entry) { return entry.first.Contains(pixel); });
      if (around == page_rows.end() || !around->second.HasLength() ||
          (all_text.Contains(around->second) && text_rows.FindContainingGap(around->second) < 0)) {
        return std::nullopt;
      }
      found.emplace(row, around->second);
    }
  }
  return found;
}

}  // namespace layout
