/*
 * Looks at the lines of a region for two things that set it apart from a table: entries joined to
 * page numbers by dots, and large titles set among smaller text. Both tests expect the lines from
 * the top down, with coordinates that grow upwards, and compare lengths with the type sizes
 * measured for the lines. The helpers above them measure a single line or the spread of heights,
 * and the two public functions combine these into a verdict. No state passes from one test to the
 * other.
 */
#include "layout/generators/tables/fill/text/page_parts.h"

#include "base/numbers.h"
#include "layout/basics/range_gaps.h"
#include "layout/elements/element_access.h"
#include "layout/elements/text/measured_chars.h"
#include "layout/framework/characters/text_checks.h"
#include "layout/generators/tables/fill/gaps/edge_alignment.h"
#include "layout/generators/tables/fill/gaps/row_extents.h"
#include "layout/generators/tables/fill/gaps/shared_gaps.h"
#include "layout/generators/tables/fill/text/line_text.h"

namespace layout {
namespace {

// The last run of dots in a line. The page number behind it does not count.
CJXQDFLR_FloatRange TrailingLeaders(const TableGridBand& line) {
  constexpr CharSet kDots =
      U".\u00B7\u2022\u2024\u2025\u2026\u2027\u2219\u2505\u2508\u2509\u30FB\uFBB2\uFBB3\uFE52\uFF0E\uFF65";
  ElementList elements = line.elements;
  // The walk below goes backwards, so the elements must stand in reading order first.
  SortElementsByOrientation(elements, ReadingFrame(), kLineStart);
  CJXQDFLR_FloatRange leaders;
  // For "Intro ..... 12" this skips 2 and 1, gathers the dots, and stops at the "o" before them.
  // An element that is no text counts like a text without dots.
  for (size_t i = elements.size(); i-- > 0;) {
    const CJXQDFLR_TextElement* const text = AsTextElement(elements[i]);
    const std::vector<MeasuredChar> characters = text ? MeasuredChars(*text) : std::vector<MeasuredChar>();
    CJXQDFLR_FloatRange own;
    for (size_t k = characters.size(); k-- > 0;) {
      if (kDots(characters[k].code_point)) {
        own.Union(characters[k].Box(Measure::kFontClipped).Horizontal());
      } else if (!own.IsEmpty()) {
        return leaders.United(own);
      }
    }
    // An element without dots ends a run that was found further right. While no run has been
    // found, it may be the page number, and the search goes on.
    if (own.IsEmpty() && !leaders.IsEmpty()) return leaders;
    leaders.Union(own);
  }
  return leaders;
}

// Behind its leaders stand several columns of a table, and not the number of a page.
bool HasColumnsBehind(const TableGridBand& line, const CJXQDFLR_FloatRange& leaders) {
  constexpr float kClear = 0.5f;
  return std::ranges::any_of(Gaps(line.cross_extents), [&](const RangeGap& gap) {
    // The gap between the leaders and the page number begins where the leaders end, so it does not
    // count. With leaders up to 300 and characters 10 wide, a gap that begins at 320 and is 8 wide
    // does.
    return gap.before.hi > leaders.hi + kClear * line.char_width && gap.Width() > kClear * line.char_width;
  });
}

// Two sizes of type, far enough apart.
struct TypeSizes {
  float least_large, largest_normal;
};
// Sorts the heights from large to small and cuts where one first falls clearly below the largest.
// For 20, 18, 12, 11 the cut is before 12, as 20 > 1.25 * 12, and 18 is just 1.5 times 12, so the
// sizes are 18 and 12. With 16 in place of 18 there would be none.
std::optional<TypeSizes> FindTypeSizes(std::span<const TableGridBand> lines) {
  constexpr float kSame = 1.25f, kLarger = 1.5f;
  std::vector<float> heights;
  for (const TableGridBand& line : lines) heights.push_back(line.char_height);
  std::ranges::sort(heights, std::greater());
  const auto normal =
      std::ranges::find_if(heights, [&](float height) { return heights.front() > kSame * height; });
  if (normal == heights.end()) return std::nullopt;
  const TypeSizes sizes{*(normal - 1), *normal};
  return kLarger * sizes.largest_normal > sizes.least_large ? std::nullopt : std::optional(sizes);
}

// The first line needs no space above it and the last one none below. A title further down may
// also have less than `distance` below it, if the space is at least as high as the next line and
// that line is no higher than the title.
bool StandsApart(std::span<const TableGridBand> lines, size_t index, float distance) {
  const CJXQDFLR_FloatRange& line = lines[index].extent;
  if (index > 0 && !(lines[index - 1].extent.lo - line.hi >= distance)) return false;
  if (index + 1 == lines.size()) return true;
  const CJXQDFLR_FloatRange& next = lines[index + 1].extent;
  const float below = line.lo - next.hi;
  return below >= distance || (index > 0 && below >= next.Length() && next.Length() <= line.Length());
}

}  // namespace

bool IsTableOfContentsRegion(std::span<const TableGridBand> lines) {
  constexpr float kMost = 0.8f, kLeastRun = 0.2f;
  if (lines.empty()) return false;
  CJXQ_WideString title = CollectBandText(lines.front()).value_or(CJXQ_WideString());
  title.MakeLower();
  if (title == u"tableofcontents") return true;

  const CJXQDFLR_RangeList all = UniteExtents(lines);
  if (lines.size() < 2 || all.IsEmpty()) return false;
  const CJXQDFLR_FloatRange extent = all.Extent();
  const float width = std::ranges::max(lines, {}, &TableGridBand::char_width).char_width;
  // Of 10 lines, 8 must follow each other with leaders.
  const int needed = base::CeilToInt(kMost * static_cast<float>(lines.size()));
  int in_a_row = 0;
  std::vector<float> ends;
  for (const TableGridBand& line : lines) {
    // A line that stops short of the right edge, such as the first part of a long entry, is passed
    // over and does not break the run.
    if (line.cross_extents.IsEmpty() || extent.hi - line.cross_extents.Extent().hi > 2 * width) continue;
    const CJXQDFLR_FloatRange leaders = TrailingLeaders(line);
    if (leaders.IsEmpty() || leaders.Length() < kLeastRun * extent.Length() ||
        HasColumnsBehind(line, leaders)) {
      // Only the run starts again. The ends found so far stay for the test after the loop.
      in_a_row = 0;
      continue;
    }
    if (++in_a_row > 2 && in_a_row >= needed) return true;
    ends.push_back(leaders.hi);
  }
  // Without a long enough run, three or more lines with leaders can still do, if enough of the
  // leaders end within one character of the one that reaches furthest right.
  if (ends.size() < 3) return false;
  const float last = std::ranges::max(ends);
  std::vector<bool> is_aligned;
  for (const float end : ends) is_aligned.push_back(width > last - end);
  return IsFlagRunMostlySet(is_aligned, 3);
}

bool HasCentredLargeTextRows(std::span<const TableGridBand> lines) {
  if (lines.size() < 2 || !std::ranges::all_of(lines, [](const TableGridBand& line) {
        return line.along_extents.Count() == 1;
      })) {
    return false;
  }
  const CJXQDFLR_RangeList all = UniteExtents(lines);
  const std::optional<TypeSizes> sizes = FindTypeSizes(lines);
  if (all.IsEmpty() || !sizes) return false;
  const CJXQDFLR_FloatRange middle = Middle(all.Extent(), 0.2f);
  for (size_t i = 0; i < lines.size(); ++i) {
    const TableGridBand& line = lines[i];
    // `least_large` is the height of one of these lines, so at least one line goes through the
    // checks below before the function returns true.
    if (line.char_height < sizes->least_large) continue;  // no height lies between the two
    if (!StandsApart(lines, i, sizes->least_large) ||
        !middle.ContainsValue(line.cross_extents.Extent().Center()) ||
        !HasNoCommonClearGap(lines.subspan(i, 1))) {
      return false;
    }
  }
  return true;
}

}  // namespace layout
