/*
 * Answers questions about a single line from its phrases, its size and the lines just before and
 * after it. The tests for list headings and names go through AskOnce, each under its own kind in
 * the line's `kinds`, while the size comparison is made anew at each call. The outline test works
 * nothing out: it reads a kind that must have been settled beforehand.
 */
#include "layout/columnsplit/lines/line_checks.h"

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/lines/kinds/list_lines.h"
#include "layout/framework/characters/character_sets.h"

namespace layout::ColumnSplit {
namespace {

bool StartsWithSurname(const ColumnTextLine* line, const CJXQDFLR_FloatRange& span) {
  const CJXQ_WideString text = line ? CollectLineItemsInSpan(*line, span) : CJXQ_WideString();
  return !text.IsEmpty() && IsCommonSurnameChar(text.front());
}

}  // namespace

// A missing neighbour counts as different, so a line alone in its region is isolated. Size 14
// between 11 and 12.5 is not, because 1.5 is within the limit.
bool IsFontSizeIsolatedLine(const ColumnContext& context, const ColumnTextLine& line) {
  constexpr float kOtherSize = 2;  // points
  const auto differs_from = [&](const ColumnTextLine* other) {
    return !other || std::fabs(line.font_size - other->font_size) > kOtherSize;
  };
  return differs_from(NeighbourLine(context, line, Neighbour::kBefore)) &&
         differs_from(NeighbourLine(context, line, Neighbour::kAfter));
}

bool IsListHeadingOverIndentedLine(const ColumnContext& context, const ColumnTextLine& line) {
  return AskOnce(context, line.kinds, LineKind::kHeadingOverIndent, [&] {
    if (!IsListLine(context, line) || line.labels.are_several) return false;
    const ColumnTextLine* next = NeighbourLine(context, line, Neighbour::kAfter);
    constexpr float kLarger = 1.5f;  // points
    const float size = line.font_size;
    if (!next || size - next->font_size < kLarger ||
        FloatRangeGapBetween(line.extent, next->extent).Length() < std::max(size, 9.0f)) {
      return false;
    }
    // Either direction counts. At size 16 the shift must be 12 to 42, at size 9 it must be 8 to
    // 36.
    const float indent = std::fabs(line.cross_extent.lo - next->cross_extent.lo);
    return indent >= std::max(0.75f * size, 8.0f) && indent <= std::min(4 * size, 42.0f);
  });
}

bool IsOutlineHeaderLine(const ColumnTextLine& line) { return line.kinds.IsYes(LineKind::kOutlineHeaders); }

bool IsSurnameLine(const ColumnContext& context, const ColumnTextLine& line) {
  constexpr int kLongestName = 4, kShortText = 5;  // characters
  return AskOnce(context, line.kinds, LineKind::kNames, [&] {
    const CJXQDFLR_RangeList& phrases = GetLinePhraseSegments(context, line);
    int names = 0, single_chars = 0, long_texts = 0, longest = 0;
    for (const CJXQDFLR_FloatRange& phrase : phrases) {
      const CJXQ_WideString text = CollectLineItemsInSpan(line, phrase);
      if (text.IsEmpty()) continue;
      const int length = text.GetLength();
      names += IsCommonSurnameChar(text.front());
      single_chars += length == 1;
      long_texts += length > kShortText;
      longest = std::max(longest, length);
    }
    const int count = phrases.Count();
    if (names == 0 || (context.edition() == Edition::Full && long_texts >= std::ceil(0.5f * count)))
      return false;
    // Single characters weigh less, as they may be parts of a name set wide. Six phrases with two
    // single characters need 4 names, 0.67 * 4 + 0.5 * 2 = 3.68 rounded up.
    const float needed = std::ceil(0.67f * (count - single_chars) + 0.5f * single_chars);
    if (names < std::max(needed, 1.0f)) return false;
    if (count > 1) return true;
    // One phrase alone is weak evidence, so a neighbour must also begin with a surname within the
    // same horizontal span.
    return longest <= kLongestName &&
           (StartsWithSurname(NeighbourLine(context, line, Neighbour::kBefore), line.cross_extent) ||
            StartsWithSurname(NeighbourLine(context, line, Neighbour::kAfter), line.cross_extent));
  });
}

}  // namespace layout::ColumnSplit
