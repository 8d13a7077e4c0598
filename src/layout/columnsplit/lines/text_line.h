#pragma once

// The text lines of a region. A line consists of items: stretches of text, parted by blanks that are clearly
// wider than those inside a word. Most rules about a gutter ask whether the lines break there, and whether
// their text reads on.
//
// Lines lie in the region's reading frame: they are ordered from the top down, their items from left to
// right.

#include <optional>
#include <span>
#include <vector>

#include "base/function_ref.h"
#include "base/wide_string.h"
#include "layout/basics/range_queries.h"
#include "layout/columnsplit/context/ask_once.h"
#include "layout/columnsplit/fwd.h"
#include "layout/elements/fwd.h"

namespace layout::ColumnSplit {

// Which way to look from a line, a block or a gap.
using Neighbour = Beside;

struct LineItem {
  CJXQDFLR_FloatRange extent;             // along the line
  CJXQDFLR_IntRange index_range;          // of its page objects
  int first_index = -1, last_index = -1;  // those of its first and last element
  float first_font_size = 0, last_font_size = 0;
  CJXQ_WideString text;
  CJXQDFLR_RangeList profile{false};  // what its elements cover across the line: its rows, from the top down

  char16_t FirstChar() const { return text.IsEmpty() ? u'\0' : text.front(); }
  char16_t LastChar() const { return text.IsEmpty() ? u'\0' : text.back(); }
};

// What a line can be. Questions about it mostly stand in lines/kinds/.
enum class LineKind : uint8_t {
  kOptions,            // of a multiple-choice question
  kContentsEntry,      // of a table of contents
  kSpacedPhrases,      // short phrases far apart
  kUnevenItems,        // see HasMisalignedLineItems
  kReadsOnAcrossGaps,  // see LineHasRObjSucInlineGap
  kWrittenInOrder,     // all of it at once, or as part of a line that is
  kCoversGapAbove,     // its text lies under a gap that the lines above have
  kCoversGapBelow,
  kOutlineHeaders,  // see IsOutlineHeaderLine
  kNames,           // see IsSurnameLine
  kListItem,
  kTableTitle,
  kHeadingOverIndent,  // see IsListHeadingOverIndentedLine
};

// What the blank between two items of a line can be: see lines/spaces/space_kinds.h.
enum class SpaceKind : uint8_t {
  kReadsOn,     // the page objects on both sides follow each other
  kPartsTexts,  // it parts two cells, or a label and its value
  kFontChange,
  kTurnedText,
  kFormulaNumber,  // behind it stands the number of the formula
  kSameText,       // the text on both sides belongs together
};

// The signs of an entry of a table of contents.
struct ContentsMarks {
  bool leaders = false;  // dots or a rule lead to the page number
  bool leaders_to_end = false;
  bool number_first = false, number_last = false;
  bool two_entries = false;  // side by side: such a line is no entry itself
  bool is_heading = false;   // "目录"
};

// Of a list line: what IsListLine has found on the way.
struct ListMarks {
  bool are_several = false;  // two or more labelled pieces
  bool count_on = false;     // ... which follow each other: "1. … 2. … 3. …"
  bool have_marks = false;   // behind most of its labels: "1." or "a)"
};

struct ColumnTextLine {
  int index = -1;  // in the region's lines; -1 for a part that was cut from a line

  // ---- Where it lies

  CJXQDFLR_FloatRange extent;               // across the line
  CJXQDFLR_FloatRange cross_extent;         // along it, around `profile`
  CJXQDFLR_FloatRange region_cross_extent;  // how far the region reaches along the line
  CJXQDFLR_IntRange index_range;            // of its page objects
  CJXQDFLR_IntRangeSet index_set;

  // ---- Measures

  float font_size = 0;       // the mean over all characters; 0 when no text has a size
  float char_width = 0;      // of a usual character, along the line
  float covered_length = 0;  // of `profile`
  float coverage = 0;        // its share of `cross_extent`
  float join_gap_limit = 0;  // gaps up to this width lie inside words and phrases
  int char_count = 0;
  bool is_latin = false;

  // ---- Content

  ElementList elements;            // from left to right
  CJXQDFLR_RangeList profile;      // words and phrases
  CJXQDFLR_RangeList item_ranges;  // one for each item
  std::vector<LineItem> items;

  // ---- What rules have found out

  Answers<LineKind> kinds;
  mutable std::vector<Answers<SpaceKind>> spaces;  // by the item before the space; empty until somebody asks
  mutable ContentsMarks contents;                  // see IsContentsLine
  mutable ListMarks labels;                        // see IsListLine
  mutable bool options_go_on_below =
      false;                  // an option line whose labels run down the columns: see IsOptionLine
  Kept<float> dominant_size;  // see GetLineFontSize
  Kept<CJXQDFLR_RangeList> phrase_segments;    // see GetLinePhraseSegments
  Kept<CJXQDFLR_RangeList> inline_gap_ranges;  // see GetLinePieces
  Kept<CJXQDFLR_RangeList> flow_ranges;        // the same by the page's reading flow

  // Takes over what has been found out about a copy of the line.
  void TakeFindings(const ColumnTextLine& copy) const;
};

// Font sizes that differ by less than that, in points, look the same.
inline constexpr float kSameFontSize = 0.5f;

// The blank of one line at a gap under test.
struct LineGapPair {
  const ColumnTextLine* line;
  int index;  // of the item before the break

  const LineItem& Left() const { return line->items[index]; }
  const LineItem& Right() const { return line->items[index + 1]; }
  CJXQDFLR_FloatRange Range() const { return line->item_ranges.GapAt(index); }
};
using LineGapPairs = std::vector<LineGapPair>;

// Returns whether two ranges have a page object in common. Ranges that only touch count if one of them is
// empty.
constexpr bool DoIndexRangesMeet(const CJXQDFLR_IntRange& a, const CJXQDFLR_IntRange& b) {
  const CJXQDFLR_IntRange common = a.Intersection(b);
  return common.HasLength() || (common.IsValid() && !(a.HasLength() && b.HasLength()));
}

// ---- Finding lines. A line that `band` only touches does not count, unless the line or the band has no
// height.

std::span<const ColumnTextLine> CollectLinesOverlappingSpan(const ColumnContext& context,
                                                            const CJXQDFLR_FloatRange& band);
// Returns null when there is none, or more than one.
const ColumnTextLine* FindSingleLineOverlappingSpan(const ColumnContext& context,
                                                    const CJXQDFLR_FloatRange& band);
// Returns the nearest line above or below a place between lines; null when there is none, or when `place`
// meets a line.
const ColumnTextLine* FindLineAtPosition(const ColumnContext& context, const CJXQDFLR_FloatRange& place,
                                         Neighbour side);
// Returns null for the first or last line, and for a part of a line.
const ColumnTextLine* NeighbourLine(const ColumnContext& context, const ColumnTextLine& line, Neighbour side);

// ---- The items of a line over a stretch of it. An item that is only touched does not count.

std::span<const LineItem> ItemsOver(const ColumnTextLine& line, const CJXQDFLR_FloatRange& span);
CJXQ_WideString CollectLineItemsInSpan(const ColumnTextLine& line, const CJXQDFLR_FloatRange& span);
// Returns all of them joined into one item; nothing when there are none.
std::optional<LineItem> MergeLineItemsInSpan(const ColumnTextLine& line, const CJXQDFLR_FloatRange& span);
// Returns such an item for each line over `band` that has any text there.
std::vector<LineItem> CollectLinePartsInSpan(const ColumnContext& context, const CJXQDFLR_FloatRange& span,
                                             const CJXQDFLR_FloatRange& band);
CJXQDFLR_IntRange UniteLineItemIndexRangesInSpan(const ColumnTextLine& line, const CJXQDFLR_FloatRange& span);
// Adds the rows that they cover to `rows`. An empty list takes on their walking order.
void CollectLineItemProfilesInSpan(const ColumnTextLine& line, const CJXQDFLR_FloatRange& span,
                                   CJXQDFLR_RangeList& rows);

// The page objects and the rows of the items over a stretch, of all lines over `band`.
CJXQDFLR_IntRange UniteItemIndexRangesInRange(const ColumnContext& context, const CJXQDFLR_FloatRange& band,
                                              const CJXQDFLR_FloatRange& span);
CJXQDFLR_RangeList ItemRowsInRange(const ColumnContext& context, const CJXQDFLR_FloatRange& band,
                                   const CJXQDFLR_FloatRange& span);
inline int CountItemRowsInRange(const ColumnContext& context, const CJXQDFLR_FloatRange& band,
                                const CJXQDFLR_FloatRange& span) {
  return ItemRowsInRange(context, band, span).Count();
}

// The page objects of the items before, over and behind a stretch.
struct IndicesAtSpan {
  CJXQDFLR_IntRange before, after;
  CJXQDFLR_IntRangeSet across;
};
IndicesAtSpan SplitLineItemIndicesBySpan(const ColumnTextLine& line, const CJXQDFLR_FloatRange& span);

// Returns the items that `span` overlaps or touches as a line of their own; nothing when there are none.
std::optional<ColumnTextLine> ExtractSubLine(const ColumnContext& context, const ColumnTextLine& line,
                                             const CJXQDFLR_FloatRange& span);
// Returns whether the line consists of two entries of a table of contents, parted at `gap`.
bool AreLineHalvesContentsLines(const ColumnContext& context, const ColumnTextLine& line,
                                const CJXQDFLR_FloatRange& gap);

// Returns the items over a stretch, joined row by row. Empty when there are none, or when a row holds no
// text.
std::vector<LineItem> BuildEdgeItems(const ColumnContext& context, const ColumnTextLine& line,
                                     const CJXQDFLR_FloatRange& span);

// ---- Measures that are kept with the line

// Returns the font size that most characters have; nothing when no size prevails.
std::optional<float> GetLineFontSize(const ColumnContext& context, const ColumnTextLine& line);
// Returns the extents of its phrases: items that read as one are joined.
const CJXQDFLR_RangeList& GetLinePhraseSegments(const ColumnContext& context, const ColumnTextLine& line);
// Joins phrases at these gaps, for a rule that has found out that they belong together.
void JoinLinePhrases(ColumnContext& context, ColumnTextLine& line, std::vector<int> gaps);
// Returns the extents of its items, joined where the page was written on across the blank. The gaps that are
// left may part columns.
const CJXQDFLR_RangeList& GetLinePieces(const ColumnContext& context, const ColumnTextLine& line);

// These take all lines over `band` together: what their text covers, their phrases, and their joined items.
CJXQDFLR_RangeList GetLineProfilesInSpan(const ColumnContext& context, const CJXQDFLR_FloatRange& band);
CJXQDFLR_RangeList CollectSpanPhraseSegments(const ColumnContext& context, const CJXQDFLR_FloatRange& band);
CJXQDFLR_RangeList BuildLineRangesInSpan(const ColumnContext& context, const CJXQDFLR_FloatRange& band);

// Returns whether the line reads on across all of its gaps.
bool LineHasRObjSucInlineGap(const ColumnContext& context, const ColumnTextLine& line);

// ---- Where do the lines break?

// Returns the first (or the last) blank at `probe` of each line over `band` that has one there.
LineGapPairs CollectLinePairsAcrossGap(const ColumnContext& context, const CJXQDFLR_FloatRange& probe,
                                       const CJXQDFLR_FloatRange& band, bool first = true);

using LineGapTest = base::FunctionRef<bool(const ColumnContext&, const LineGapPair&)>;

struct MatchCount {
  int matched = 0, total = 0;

  float Share() const { return matched > 0 ? static_cast<float>(matched) / total : 0; }
};
MatchCount GetMatchingSegmentRatio(const ColumnContext& context, const LineGapPairs& pairs, LineGapTest test);

// The share of the breaks whose left items, or whose right ones, come within `distance` of the probe.
float PairsNearGapShare(const LineGapPairs& pairs, const CJXQDFLR_FloatRange& probe, float distance);
inline float LinePairsNearGapShare(const ColumnContext& context, const CJXQDFLR_FloatRange& probe,
                                   const CJXQDFLR_FloatRange& band, float distance) {
  return PairsNearGapShare(CollectLinePairsAcrossGap(context, probe, band), probe, distance);
}
// Returns whether the text left of the probe was written apart from that on its right, and no line runs
// through.
bool IsGapCleanAcrossLines(const ColumnContext& context, const CJXQDFLR_FloatRange& band,
                           const CJXQDFLR_FloatRange& probe);

}  // namespace layout::ColumnSplit
