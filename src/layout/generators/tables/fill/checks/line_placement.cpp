// How lines of text lie to each other and to a position: tests of line_checks.h.

#include "layout/basics/range_gaps.h"
#include "layout/basics/typical_size.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/text_element.h"
#include "layout/generators/tables/fill/checks/line_checks.h"
#include "layout/generators/tables/fill/gaps/gap_places.h"
#include "layout/generators/tables/fill/text/cell_texts.h"
#include "layout/generators/tables/fill/text/line_text.h"

namespace layout {
namespace {

// Lines of all content have no size of their own, so the characters are measured.
CharSize CharactersOf(const TableGridBand& line) {
  // The size stored in the line only sets up the probe here, and is returned as a pair if either
  // measured value is missing, so that measured and stored values are not mixed.
  const TextMetricsProbe probe(line.char_height);
  CharMetrics metrics;
  for (const CJXQDFLR_ContentElement* const element : line.elements) {
    if (const CJXQDFLR_TextElement* const text = AsTextElement(element))
      probe.CollectCharMetrics(*text, std::nullopt, metrics);
  }
  const std::optional<float> width = Typical(std::move(metrics.widths)),
                             height = Typical(std::move(metrics.heights));
  return width && height ? CharSize{*width, *height} : CharSize{line.char_width, line.char_height};
}

// Needs at least one extent, since the index would be -1 otherwise; callers test for an empty line
// first.
float EndOfLine(const TableGridBand& line) {
  return line.cross_extents.TrailingEdgeAt(line.cross_extents.Count() - 1);
}

bool IsWrappedNumber(const TableGridBand& upper, const TableGridBand& lower,
                     const CJXQDFLR_FloatRange& column) {
  constexpr size_t kShort = 4;
  constexpr float kLonger = 1.33f;
  if (upper.cross_extents.IsEmpty() || lower.cross_extents.IsEmpty()) return false;
  const CharSize character = CharactersOf(upper);
  // The number must be set against the right edge. With characters 6 wide and the column ending at
  // 100, the upper line must reach 91, and the lower may stick out beyond it by no more than half
  // of its own character width.
  if (!ExceedsRatio135(character.height, character.width) ||
      column.hi - EndOfLine(upper) > 1.5f * character.width ||
      EndOfLine(lower) - EndOfLine(upper) > 0.5f * CharactersOf(lower).width) {
    return false;
  }
  const auto first = CollectBandTextInRange(upper, column), second = CollectBandTextInRange(lower, column);
  if (!first || !second) return false;
  // These views point into the two optionals above, which must outlive them.
  const std::u16string_view head = *first, tail = *second;
  // "1,234,567," over "890" passes with 10 characters against 3. Five characters over four do not,
  // as 5 is less than 5.32, unless the pair test accepts them.
  return (head.size() > kShort &&
          static_cast<float>(head.size()) > kLonger * static_cast<float>(tail.size()) &&
          IsAllNumberChars(head) && IsAllNumberChars(tail)) ||
         IsGroupedNumberPair(head, tail);
}

}  // namespace

std::optional<std::vector<TableGridBand>> CopyBandsAsTextBands(std::span<const TableGridBand> lines) {
  // A line without elements would pass the inner test by default, so it is refused explicitly.
  const bool are_text = !lines.empty() && std::ranges::all_of(lines, [](const TableGridBand& line) {
    return !line.elements.empty() && std::ranges::all_of(line.elements, &CJXQDFLR_ContentElement::IsText);
  });
  return are_text ? std::optional(std::vector(lines.begin(), lines.end())) : std::nullopt;
}

LinePlacement ClassifyBandsVerticalPlacement(std::span<const TableGridBand> lines,
                                             const CJXQDFLR_Rect& cell) {
  constexpr size_t kMost = 3;
  constexpr float kAlike = 1.5f, kThird = 0.67f;
  if (lines.empty()) return LinePlacement::kNoLine;
  if (lines.size() > kMost || !std::ranges::all_of(lines, [](const TableGridBand& line) {
        return line.along_extents.Count() == 1;
      })) {
    return LinePlacement::kUnclear;
  }
  CJXQDFLR_RangeList rows;
  for (const TableGridBand& line : lines) rows.InsertRange(line.extent);
  const auto [least, most] = std::ranges::minmax_element(lines, {}, &TableGridBand::char_height);
  const float height = most->char_height;
  // Heights of 12 and 9 are alike, while 12 and 7 are not, since 1.5 times 7 is 10.5.
  if (height > kAlike * least->char_height) return LinePlacement::kUnclear;
  for (int i = 0; i + 1 < rows.GapCount(); ++i) {
    if (rows.GapAt(i).Length() > height) return LinePlacement::kUnclear;
  }
  // This comes before the test for the top, because in a low cell both can hold: in a cell from 0
  // to 30, a line from 12 to 24 covers the centre and is near the top as well.
  if (rows.Count() == 1 && rows.Front().ContainsValue(cell.Vertical().Center()))
    return LinePlacement::kMiddle;
  const CJXQDFLR_FloatRange extent = rows.Extent();
  // Page coordinates grow upwards. In a cell from 0 to 90, a line of height 10 from 70 to 80
  // leaves 10 above, less than 20, and 70 below, more than 30, so it is at the top.
  if (2 * height > cell.top - extent.hi && extent.lo - cell.bottom > cell.Height() / 3)
    return LinePlacement::kTop;
  return cell.Vertical().Subrange(kThird).Contains(extent) ? LinePlacement::kMiddle : LinePlacement::kUnclear;
}

bool AreBandsSimilarSeparateLines(const TableGridBand& upper, const TableGridBand& lower) {
  constexpr float kAsHigh = 0.75f, kWider = 1.5f;
  if (upper.along_extents.Count() != 1 || lower.along_extents.Count() != 1) return false;
  const CJXQDFLR_FloatRange above = upper.along_extents.Front(), below = lower.along_extents.Front();
  const float low = std::min(above.Length(), below.Length()), high = std::max(above.Length(), below.Length());
  // Lines given in the wrong order make the distance negative and are refused here. Heights of 10
  // and 8 pass with at least 10 between them.
  if (above.lo - below.hi < high || low < kAsHigh * high) return false;
  const float first = upper.cross_extents.Extent().Length(), second = lower.cross_extents.Extent().Length();
  return !(first > kWider * second || second > kWider * first);
}

bool IsNumberWrappedAcrossBands(std::span<const TableGridBand> lines, const CJXQDFLR_FloatRange& column) {
  constexpr float kAsHigh = 0.75f;
  if (lines.size() != 2 && lines.size() != 3) return false;
  // All neighbours must be of similar height before any text is read; after that, one pair that
  // reads as a wrapped number is enough, even among three lines.
  for (size_t i = 1; i < lines.size(); ++i) {
    const float upper = lines[i - 1].extent.Length(), lower = lines[i].extent.Length();
    if (lines[i - 1].along_extents.IsEmpty() || lines[i].along_extents.IsEmpty() || lower * kAsHigh > upper ||
        lower < upper * kAsHigh) {
      return false;
    }
  }
  for (size_t i = 1; i < lines.size(); ++i) {
    if (IsWrappedNumber(lines[i - 1], lines[i], column)) return true;
  }
  return false;
}

bool RowBandsClearOfPosition(std::span<const TableGridBand> lines, std::span<const float> separators,
                             float x) {
  if (separators.size() < 3 || separators.size() != lines.size() + 1) return false;
  std::vector<const TableGridBand*> slots(lines.size());
  for (const TableGridBand& line : lines) {
    if (line.along_extents.IsEmpty()) continue;
    const CJXQDFLR_FloatRange extent = line.along_extents.Extent();
    // Separators descend, so this finds the first one at or below the foot of the line. For 100,
    // 80, 60 and a line from 85 to 95 it is 80, and the line goes into slot 0.
    const auto below = std::ranges::lower_bound(separators, extent.lo, std::greater());
    // A line that crosses a separator or lies outside them is passed over. As there are as many
    // slots as lines, some slot then stays empty and the answer is no.
    if (below == separators.begin() || below == separators.end() || *std::prev(below) < extent.hi) continue;
    const TableGridBand*& slot = slots[below - separators.begin() - 1];
    if (slot) return false;
    slot = &line;
  }
  return std::ranges::all_of(slots, [&](const TableGridBand* line) {
    if (!line || !ExceedsRatio135(line->char_height, line->char_width)) return false;
    // The place must be left or right of the whole line; a gap inside the line does not count as
    // clear.
    return line->cross_extents.IsEmpty() || x < line->cross_extents.LeadingEdgeAt(0) || x > EndOfLine(*line);
  });
}

bool HasNoLoneGapInLineRun(std::span<const TableGridBand> lines, const CJXQDFLR_FloatRange& rows, float x) {
  CJXQDFLR_IntRangeSet single, with_gap;
  for (int i = 0; i < std::ssize(lines); ++i) {
    const TableGridBand& line = lines[i];
    if (line.along_extents.Count() != 1 || !rows.Contains(line.along_extents.Front())) continue;
    single.Insert(CJXQDFLR_IntRange::At(i));
    if (line.cross_extents.FindGapContainingValue(x) >= 0) with_gap.Insert(CJXQDFLR_IntRange::At(i));
  }
  // Line indices are collected as ranges, so one range means that the lines follow each other
  // without a break. Only a single gap in such a run can speak against the place.
  if (single.Count() != 1 || with_gap.Count() != 1 || with_gap.At(0).Length() != 1) return true;
  const CJXQDFLR_IntRange run = single.At(0);
  return run.Length() <= 3 && !(run.Length() > 1 && with_gap.At(0).end == run.end);
}

bool IsNarrowGapSharedByBands(const CJXQDFLR_RangeList& columns, std::span<const TableGridBand> lines,
                              float x, float width) {
  const int index = RangeListIndexAt(columns, x);
  if (index < 0) return true;
  const RangeGap gap = Gaps(columns).At(index);
  if (gap.Width() >= width) return false;
  // Both neighbours must be short, or the gap has to be confirmed by the lines themselves.
  if (gap.before.Length() < 2 * width && gap.after.Length() < 2 * width) return true;
  const auto count = std::ranges::count_if(lines, [&](const TableGridBand& line) {
    const int blank = RangeListIndexAt(line.cross_extents, x);
    return blank >= 0 && line.cross_extents.GapAt(blank).Length() < width;
  });
  // At least three lines and more than three quarters of all must leave a narrow gap: all of 4,
  // since 3 give 12 against 12, but 4 of 5 are enough.
  return count > 2 && 4 * count > 3 * std::ssize(lines);
}

}  // namespace layout
