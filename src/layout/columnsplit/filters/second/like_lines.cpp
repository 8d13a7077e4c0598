// Lines that repeat one pattern are one section, however wide the blanks between them are: numbers that count
// on, labels with a colon, lines that begin with the same word, rows of values.

#include <algorithm>
#include <array>
#include <optional>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/context/merged_gaps.h"
#include "layout/columnsplit/filters/filters.h"
#include "layout/columnsplit/lines/kinds/labels.h"
#include "layout/columnsplit/lines/kinds/table_rows.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/lines/spaces/space_kinds.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/keywords.h"

namespace layout::ColumnSplit {
namespace {

using Range = CJXQDFLR_FloatRange;

Range Between(const ColumnTextLine& a, const ColumnTextLine& b) {
  return FloatRangeGapBetween(a.extent, b.extent);
}

// Whether a gap stands out among those of the region's bands.
bool IsWideBetweenBands(const ColumnContext& context, const Range& gap) {
  // The gap must pass both the fixed limit and the comparison with the gaps around it.
  return gap.Length() >= GetLargeGapThreshold(context) &&
         TestSpanAgainstBlockProfile(context, Axis::Y, gap, GapSides::kBoth, 1.5f, /*fallback=*/true);
}

// ---- Lines that are known by a text. A pattern says what that is, whether two such texts go together,
// whether the lines do, and which gap ends the run.

struct LinePattern {
  // No key means that the line does not take part: a first line then starts no run, and a later
  // one is passed over.
  std::optional<CJXQ_WideString> (*key)(const ColumnContext&, const ColumnTextLine&);
  // Asked only of the key of the first line.
  bool (*may_begin)(std::u16string_view key);
  bool (*keys_match)(std::u16string_view a, std::u16string_view b);
  // `a` is the last line that matched, which need not be the direct neighbour of `b`.
  bool (*lines_match)(const ColumnContext&, const ColumnTextLine& a, const ColumnTextLine& b);
  // Asked of the gap between direct neighbours, also when one of them does not follow the pattern.
  bool (*ends_run)(const ColumnContext&, const Range& gap);
};

// "3. …", "4. …"

std::optional<CJXQ_WideString> ListNumber(const ColumnContext&, const ColumnTextLine& line) {
  return ExtractListMarkerBeforeGap(line, line.cross_extent);
}

bool HaveLittleTextBetween(const ColumnContext& context, const ColumnTextLine& a, const ColumnTextLine& b) {
  // With a unit of 10, a gap of up to 30 always passes. A larger one passes if at most three lines
  // meet it and their heights add up to less than 30: two lines of 10 do, three do not.
  const float far = 3 * GetContextMinUnit(context);
  const Range gap = Between(a, b);
  if (gap.Length() < far + kEpsilon) return true;
  const CJXQDFLR_RangeList lines = RangesMeeting(context.text_extents.y, gap);
  return lines.Count() <= 3 && lines.TotalLength() < far;
}

// "Name: …", "Address: …"

std::optional<CJXQ_WideString> FirstSign(const ColumnContext& context, const ColumnTextLine& line) {
  // The count runs on over all items of the line. A sign in the twelfth place is still found, one
  // in the thirteenth is not.
  constexpr int kFarthest = 12;  // characters
  int count = 0;
  for (size_t i = 0; i < line.items.size(); ++i) {
    const LineItem& item = line.items[i];
    if (i > 0) {
      const LineItem& previous = line.items[i - 1];
      const float blank = FloatRangeGapBetween(previous.extent, item.extent).Length();
      // The label must read on from item to item. At font size 10, a blank over 35 always ends it,
      // and one over 10 ends it between two longer pieces. A single character beside the blank is
      // let through, so a label with its characters set wide apart still counts.
      if (!AreRangesJoinedByKnownGap(context, previous.index_range, item.index_range) ||
          blank > 3.5f * line.font_size ||
          (blank > line.font_size && previous.extent.Length() > line.font_size &&
           item.extent.Length() > item.last_font_size)) {
        return {};
      }
    }
    for (const char16_t c : item.text) {
      if (++count > kFarthest) return {};
      // The first sign decides, whatever it is: "Name: Ann" gives the colon, while "No. 5: x"
      // gives the full stop, which `IsColon` then refuses.
      if (IsPunctuationOrEnclosedNumberChar(c)) return CJXQ_WideString(1, c);
    }
  }
  return {};
}

bool HasDelimiter(const ColumnContext& context, const ColumnTextLine& line) {
  if (!LineHasRObjSucInlineGap(context, line)) return false;
  // Uniting phrases and items leaves just the blanks that neither of them covers. A blank counts
  // if it also lies between two items and holds a delimiter.
  const CJXQDFLR_RangeList both = UniteRangeLists(GetLinePhraseSegments(context, line), line.item_ranges);
  return std::ranges::any_of(Gaps(both), [&](const RangeGap& gap) {
    return line.item_ranges.FindContainingGap(gap.range) >= 0 &&
           IsCompositeDelmInlineGapOver(context, line, gap.range);
  });
}

// Whether the text of the one line that reads on across its blanks leaves those of the other free.
bool LeavesBlanksFree(const ColumnContext& context, const ColumnTextLine& a, const ColumnTextLine& b) {
  const bool a_reads_on = LineHasRObjSucInlineGap(context, a);
  // If both lines read on, or neither does, there is nothing to compare and the pair passes.
  if (a_reads_on == LineHasRObjSucInlineGap(context, b)) return true;
  const ColumnTextLine &from = a_reads_on ? a : b, &other = a_reads_on ? b : a;
  // The search goes towards the other line: down from `a`, the upper one, or up from `b`.
  const std::optional<LineSegment> text =
      FindLineSegmentSpan(context, from, from.cross_extent,
                          a_reads_on ? Neighbour::kAfter : Neighbour::kBefore, IndexJoin::kFlow);
  // The pair fails only if the text spans the whole stretch from the first to the last blank of
  // the other line.
  return !text || !text->cross_extent.Contains(RangeListGapEnvelope(GetLinePieces(context, other)));
}

bool AreLabelledLines(const ColumnContext& context, const ColumnTextLine& a, const ColumnTextLine& b) {
  const Range gap = Between(a, b);
  // A line that `FollowPattern` passed over between two labels lies in this gap, so it ends the
  // run here.
  if (!CollectLinesOverlappingSpan(context, gap).empty()) return false;
  // Without values covering the gap the labels go together at once. Otherwise a delimiter in
  // either line refuses them, and outside the lite edition the blanks must stay free as well.
  if (!IsValueCoverFOGapRelation(context, gap)) return true;
  if (HasDelimiter(context, a) || HasDelimiter(context, b)) return false;
  return context.edition() == Edition::Lite || LeavesBlanksFree(context, a, b);
}

bool EndsLabelledLines(const ColumnContext& context, const Range& gap) {
  constexpr Editions kAsksForDelimiter = kFullOnly;
  return IsWideBetweenBands(context, gap) ||
         (kAsksForDelimiter[context.edition()] && IsDelmGapRelation(context, gap));
}

// "Figure 1 …", "Figure 2 …"

std::optional<CJXQ_WideString> FirstPhrase(const ColumnContext& context, const ColumnTextLine& line) {
  const Range phrase = GetLinePhraseSegments(context, line).Front();
  // A long first phrase is running text rather than a label: at font size 10 the limit is 80.
  if (!phrase.HasLength() || phrase.Length() > 8 * line.font_size) return {};
  return CollectLineItemsInSpan(line, phrase);
}

bool AreAlike(std::u16string_view a, std::u16string_view b) {
  // Also guards `back()` and the `length - 1` below, which would wrap around for an empty text.
  if (a.empty() || b.empty()) return false;
  if (a.back() == b.back()) return true;
  const size_t length = std::min(a.size(), b.size());
  size_t same = 0;
  for (size_t i = 0; i < length; ++i) same += a[i] == b[i];
  // Characters are compared place by place. Two must agree, or one if the shorter text has a
  // single character. "Figure 1" and "Figure 2" agree in seven places and pass; "ab" and "ac"
  // agree in one, which is too few.
  return same > std::min<size_t>(length - 1, 1) || ContainsCausalPair(a, b);
}

bool DoFirstPhrasesReadOn(const ColumnContext& context, const ColumnTextLine& a, const ColumnTextLine& b) {
  const float unit = GetContextMinUnit(context);
  const Range first = GetLinePhraseSegments(context, a).Front(),
              second = GetLinePhraseSegments(context, b).Front();
  // A share of the region's width, kept between 6 and 8 units. With a unit of 10, a width of 600
  // gives 90 and is cut to 80, 480 gives 72, and 300 gives 45 and is raised to 60.
  const float most = std::max(6 * unit, std::min(8 * unit, 0.15f * context.box.Width()));
  if (std::fabs(a.font_size - b.font_size) > kSameFontSize || !first.HasLength() || !second.HasLength() ||
      std::max(first.Length(), second.Length()) > most ||
      !RangesWithinDistance(first, second, 0.2f * unit, Align::StartsOrEnds)) {
    return false;
  }
  const std::span<const ColumnTextLine> lines =
      CollectLinesOverlappingSpan(context, a.extent.United(b.extent));
  // The two lines themselves are among the three, so at most one other may stand between them. The
  // lines must also be joined within the span of both first phrases.
  return lines.size() <= 3 &&
         !AreLinesJoinedInSpan(context, lines, first.United(second), ClipToLinePieces).IsNull();
}

bool IsSomeText(std::u16string_view key) { return !key.empty(); }
// Passing the key twice turns the test for a pair into a test for one key.
bool IsColon(std::u16string_view key) { return BothSingleColons(key, key); }

// The order counts: the first pattern that yields a run wins. List numbers have no gap that ends
// them; their distance is judged by `HaveLittleTextBetween` instead.
constexpr LinePattern kPatterns[] = {
    {ListNumber, IsSomeText, MarkersFollow, HaveLittleTextBetween,
     [](const ColumnContext&, const Range&) { return false; }},
    {FirstSign, IsColon, BothSingleColons, AreLabelledLines, EndsLabelledLines},
    {FirstPhrase, IsSomeText, AreAlike, DoFirstPhrasesReadOn, IsWideBetweenBands},
};

// From a line down to the last that goes on its pattern; null when none does. Lines that begin elsewhere are
// passed over.
Range FollowPattern(const ColumnContext& context, const ColumnTextLine& first, const LinePattern& pattern) {
  std::optional<CJXQ_WideString> key = first.items.empty() ? std::nullopt : pattern.key(context, first);
  if (!key || !pattern.may_begin(*key)) return {};
  // A line counts as beginning in the same place within half a character of the first line's left
  // edge: for an edge at 100 and a character width of 10, from 95 to 105.
  const Range start =
      Range::At(first.cross_extent.lo).Inflated(0.5f * first.char_width, 0.5f * first.char_width);
  // Stays null until a second line matches, so a line alone never makes a structure.
  Range run;
  const ColumnTextLine *last = &first, *previous = &first;
  // `passed` counts the lines since the last match, not the length of the run. A run may therefore
  // grow long, while a search without a match soon stops.
  for (int passed = 0; passed < kFarthestLine; ++passed) {
    const ColumnTextLine* line = NeighbourLine(context, *previous, Neighbour::kAfter);
    if (!line || pattern.ends_run(context, Between(*previous, *line))) break;
    // Moved on before the tests below, so that the next gap is measured from this line even if it
    // is passed over.
    previous = line;
    if (!start.ContainsValue(line->cross_extent.lo) || line->items.empty()) continue;
    std::optional<CJXQ_WideString> next = pattern.key(context, *line);
    if (!next) continue;
    // A line without a key is skipped, but one whose key does not fit ends the run.
    if (!pattern.keys_match(*key, *next) || !pattern.lines_match(context, *last, *line)) break;
    last = line;
    // The next line is compared with this key and not with the first, so numbers can count on: 3,
    // 4, 5.
    key = std::move(next);
    run = first.extent.United(line->extent);
    passed = 0;
  }
  return run;
}

// ---- Rows of values

// Where a line has its values. Few of them must be short, and stand in line with the next row.
std::optional<CJXQDFLR_RangeList> ValuesOf(const ColumnContext& context, const ColumnTextLine& line) {
  const CJXQDFLR_RangeList values = GetLinePhraseSegments(context, line);
  // Four or more phrases are taken as values without further tests.
  if (values.Count() > 3) return values;
  if (values.ExtremeLength(Extreme::kLargest) > 0.3f * context.box.Width()) return {};
  // The lite edition compares with the row above, the other with the row below. At the edge of the
  // region there is no such row, and the line passes.
  const Neighbour side = context.edition() == Edition::Lite ? Neighbour::kBefore : Neighbour::kAfter;
  const ColumnTextLine* next = NeighbourLine(context, line, side);
  if (next &&
      !RangeListsMatchAll(values, GetLinePhraseSegments(context, *next), 0.2f * line.font_size, Align::Any)) {
    return {};
  }
  return values;
}

bool ContinuesRows(const ColumnContext& context, const ColumnTextLine& first, const ColumnTextLine& line,
                   const CJXQDFLR_RangeList& known, const CJXQDFLR_RangeList& values) {
  constexpr int kLeastValues = 4;
  // One of the two sides needs four values; the other may have fewer.
  if (std::max(known.Count(), values.Count()) < kLeastValues) return false;
  const float tolerance = 0.2f * GetContextMinUnit(context);
  // Which side has fewer is judged afresh for each line, since `known` grows with the rows.
  const bool line_has_fewer = values.GapCount() < known.GapCount();
  const CJXQDFLR_RangeList &fewer = line_has_fewer ? values : known, &more = line_has_fewer ? known : values;
  if (RangeListMatchRatio(fewer, more, tolerance, Align::Any) < 0.75f) return false;
  if (fewer.Count() >= 3) return true;

  // A row with one or two values counts only close to the others.
  const ColumnTextLine& short_row = line_has_fewer ? line : first;
  const CJXQDFLR_RangeList& lines = context.text_extents.y;
  if (const std::optional<RangeNeighbours> gaps = RangeListNeighbours(lines, short_row.extent)) {
    const Range between = Between(first, line);
    // The gap of the short row on the side that faces the other row: the one after it if the short
    // row is `first`, the one before it if it is the new line.
    const Range gap = RangesOverlap(gaps->before, between) ? gaps->before : gaps->after;
    if (gap.Length() > GetLargeGapThreshold(context) &&
        TestSpanAgainstProfile(lines, gap, GapSides::kBoth, 1.5f, /*fallback=*/true)) {
      return false;
    }
  }
  // If the short row reads on across its blanks, its text must keep clear of the gutters of the
  // fuller rows, or it is a sentence rather than values.
  return !LineHasRObjSucInlineGap(context, short_row) || !RangeListAnyGapNear(more, fewer, tolerance);
}

// `next_try` is the line from which another try is worth while: without its first lines, a long run of rows
// looks the same, and a page may have thousands.
Range FollowRowsOfValues(const GapRun& run, const ColumnTextLine& first, size_t& next_try) {
  constexpr size_t kLeastRows = 3, kLongRun = 16;
  const ColumnContext& context = run.Region();
  std::optional<CJXQDFLR_RangeList> known = first.items.empty() ? std::nullopt : ValuesOf(context, first);
  if (!known || known->IsEmpty()) return {};
  size_t count = 1;
  for (const ColumnTextLine* line = NeighbourLine(context, first, Neighbour::kAfter); line;
       line = NeighbourLine(context, *line, Neighbour::kAfter)) {
    const std::optional<CJXQDFLR_RangeList> values = ValuesOf(context, *line);
    // Each line is tested against `first` and the columns gathered so far, not against the row
    // just above it.
    if (!values || !ContinuesRows(context, first, *line, *known, *values)) break;
    // Later rows can then match a column that was blank in the first row.
    known->AddAll(*values);
    ++count;
  }
  // Relies on the walk going through `context.lines` one by one from `first.index`, so that
  // `count` lines from there are exactly the rows accepted.
  const std::span<const ColumnTextLine> rows = std::span(context.lines).subspan(first.index, count);
  // Set even when the run is refused below, as a try from the next line would meet nearly the same
  // rows. After 160 rows the next try is 10 lines further on, after 15 rows it is the next line.
  next_try = first.index + std::max<size_t>(count / kLongRun, 1);
  if (count < kLeastRows || ReadTableRows(context, rows).share < 0.66f) return {};
  const Range extent = rows.front().extent.United(rows.back().extent);
  // Widened to the full bands that the rows touch, so that the columns are checked on whole
  // blocks. The result is still the extent of the rows alone.
  const Range bands = extent.United(RangeListSpanOverlapping(run.Ranges(), extent));
  const bool has_columns =
      !MergeBlocksRangesInto(context, CollectBlocksOverlapping(context, bands, Axis::Y)).IsEmpty();
  return has_columns ? extent : Range{};
}

}  // namespace

// Collects the stretches of similar lines from all bands first, then closes the gaps inside them
// in one go.
void CJXQDFLR_ParallelStruct_SOFilter(GapRun& run) {
  const ColumnContext& context = run.Region();
  CJXQDFLR_RangeList structures;
  size_t next_try = 0;
  for (const ColumnBlock& band : GapContextVectorForAxis(context, Axis::Y)) {
    // Bands inside a structure already found are skipped, which saves following the same run again
    // from each of its lines. Only a band of one line or a formula may start a run.
    if (structures.ContainsRange(band.extent) ||
        (!BlockIsOneLineThick(context, band) && !IsFormulaBlock(context, band))) {
      continue;
    }
    const ColumnTextLine* line = FindSingleLineOverlappingSpan(context, band.extent);
    if (!line) continue;
    Range found;
    for (const LinePattern& pattern : kPatterns) {
      found = FollowPattern(context, *line, pattern);
      if (found.HasLength()) break;
    }
    // Rows of values are the last resort, after all patterns failed. `next_try` holds back only
    // this search; the patterns are tried for every band that gets here.
    if (!found.HasLength() && static_cast<size_t>(line->index) >= next_try) {
      found = FollowRowsOfValues(run, *line, next_try);
    }
    if (found.HasLength()) structures.InsertRange(found);
  }
  if (!structures.IsEmpty()) {
    // The gap must lie wholly within a structure, so the blanks above its first line and below its
    // last are left as they are.
    run.CloseIf([&](const Gap& gap) { return structures.ContainsRange(gap.Range()); });
  }
}

}  // namespace layout::ColumnSplit
