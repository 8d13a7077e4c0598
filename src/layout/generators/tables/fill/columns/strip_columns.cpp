// Looks for column lines in the gaps of a strip that no other rule knows. With a header, its gaps must go on
// in the body.

#include "layout/generators/tables/fill/add_separator.h"
#include "layout/generators/tables/fill/columns/header_strip.h"
#include "layout/generators/tables/fill/gaps/bridged_columns.h"
#include "layout/generators/tables/fill/gaps/edge_alignment.h"
#include "layout/generators/tables/fill/gaps/gap_places.h"
#include "layout/generators/tables/fill/proposals.h"
#include "layout/generators/tables/fill/region_checks.h"
#include "layout/generators/tables/fill/separator_placement.h"
#include "layout/generators/tables/fill/text/line_kinds.h"

namespace layout {
namespace {

// The first row that is more than a double line, unless it is tall, or the whole strip.
CJXQDFLR_IntRange FindLowFirstRow(const Area& strip) {
  // Row lines one pixel apart count as a double line. With lines at 10, 11 and 40, the step to 11
  // is skipped and the step to 40 gives {10, 40}, provided that 40 is not the end of the strip and
  // 30 is within kLowHeader.
  const std::vector<int>& rows = strip.Lines(kRowLines);
  for (size_t i = 1; i < rows.size(); ++i) {
    if (rows[i] - rows[i - 1] >= 2 && rows[i] != strip.Span(Axis::Y).end && rows[i] - rows[0] <= kLowHeader)
      return {rows[0], rows[i]};
  }
  return {};
}

// The header of the strip; an empty range where it has none. Nothing when the strip needs no columns.
std::optional<CJXQDFLR_IntRange> FindStripHeader(Fill& fill, const Area& strip) {
  const CJXQDFLR_IntRange none, band = FindLowFirstRow(strip);
  if (!band.HasLength()) return none;
  const Area header = strip.Part(Axis::Y, band);
  const TextRows& lines = header.ContentRows();
  // A lone line of this kind also calls Finish for the columns; the other exits without a value
  // just return.
  if (lines.size() == 1 && IsChapterOrNameLabelBand(lines.front())) {
    Finish(fill, kColumnLines, strip);
    return std::nullopt;
  }
  if (fill.IsBorderless() && header.IsEmpty()) return none;
  const HeaderCover cover = FindHeaderCellOver(fill, strip);
  if (cover == HeaderCover::kSameColumns) return std::nullopt;
  // For kWider, ConfirmTopBand is not asked; the centre test below decides, as it does for a band
  // that was turned down.
  if (cover == HeaderCover::kNone && ConfirmTopBand(fill, strip)) return band;
  // A title in the middle is no header of columns, and there are none below it.
  const Area body = strip.After(kRowLines, band.end);
  if (IsExtentCentredInExtent(header.Content(Axis::X), body.Content(Axis::X))) return std::nullopt;
  return none;
}

// Latin columns may stand closer together than the usual width. Where most gaps below the header do, the
// narrowest of them is enough.
float WidthBelowHeader(const Area& header, const Area& body, const CharSize& size) {
  const CJXQDFLR_FloatRange titles = header.Content(Axis::X).Extent();
  float narrowest = std::numeric_limits<float>::max();
  int wide = 0, narrow = 0;
  for (const RangeGap& gap : Gaps(body.Content(Axis::X))) {
    const float width = gap.Padded(size.width);
    if (!titles.Contains(gap.range) || width < size.width) continue;
    ++(width > size.Gap() ? wide : narrow);
    narrowest = std::min(narrowest, width);
  }
  // With a character of 5 and a usual width of 8, gaps of 6, 7 and 12 are two narrow and one wide,
  // so the result is just under 6, and the gap of 6 itself passes. More narrow than wide gaps
  // means that at least one was seen, so the starting maximum is not returned.
  return wide < narrow ? narrowest - kEpsilon : size.Gap();
}

// What the header and the lines of text say against gaps.
void CloseGapsThatLinesRefuse(const Fill& fill, const Area& strip, CJXQDFLR_RangeList& columns, float width) {
  const TextRows &text = strip.Text(), &lines = strip.ContentRows();
  const int row_count = strip.Content(Axis::Y).Count();
  // The text must have one line for each separate row of content, and at least two of them, or its
  // first line could not be set against the rest.
  if (row_count < 2 || row_count != std::ssize(text)) return;
  const std::vector<int>& rows = strip.Lines(kRowLines);
  CJXQDFLR_RangeList first, rest;
  CJXQDFLR_Rect first_box;
  // Without a row line inside the strip, the first line of text stands for the header, and
  // first_box stays at its default.
  if (rows.size() < 3) {
    first = text.front().cross_extents;
    for (size_t i = 1; i < text.size(); ++i) rest.AddAll(text[i].cross_extents);
  } else {
    const Area header = strip.Part(Axis::Y, {rows[0], rows[1]});
    first = header.Content(Axis::X);
    rest = strip.Part(Axis::Y, {rows[1], rows.back()}).Content(Axis::X);
    first_box = header.PageBox().value_or(CJXQDFLR_Rect{});
  }
  MergeColumnsAcrossUnconfirmedGaps(lines, first_box, first, rest, columns, width);
  MergeGapsUnderHeaderGap(fill, lines, first, columns, width);
}

// A gap of `exact`, before small gaps were closed, with its own neighbours.
RangeGap GapWithOwnNeighbours(const RangeGap& gap, const CJXQDFLR_RangeList& exact) {
  const std::optional<RangeGap> same = Gaps(exact).Holding(gap.range);
  if (!same || !same->range.NearlyEqual(gap.range)) return gap;
  // Just the neighbours come from `exact`; index and range stay those of the gap passed in.
  return {gap.index, gap.range, same->before, same->after};
}

// Sorts the gaps by padded width. With a width of 8, a padded 9 goes to PlaceSeparatorInWideGap, a
// 5 needs a drawn column inside the gap or text aligned on one of its sides, and a 3 gives
// nothing.
ColumnPlaces FindPlaces(const Fill& fill, const Area& strip, const CJXQDFLR_Rect& box,
                        const CJXQDFLR_RangeList& columns, const CJXQDFLR_RangeList& exact, float character,
                        float width) {
  const TextRows& lines = strip.ContentRows();
  ColumnPlaces places;
  for (const RangeGap& gap : Gaps(columns)) {
    if (gap.Width() < 0.5f * width) continue;
    const float padded = GapWithOwnNeighbours(gap, exact).Padded(character);
    const float place = SnapSeparatorToRuling(fill, kColumnLines, gap.range, gap.range.lo + padded / 2);
    const CJXQDFLR_Rect page{gap.range.lo, gap.range.hi, box.bottom, box.top};
    if (padded >= width) {
      PlaceSeparatorInWideGap(fill, strip, page, place, places);
    } else if (padded >= 0.5f * width) {
      const std::optional<DrawnColumn> drawn = FindDrawnColumn(fill, strip, page);
      if (drawn && gap.range.ContainsValue(drawn->place)) {
        AddDrawnColumn(fill, strip, *drawn, places);
      } else if (AreBandsAlignedInColumn(lines, gap.before, width, TextEnd::kEnd) ||
                 AreBandsAlignedInColumn(lines, gap.after, width, TextEnd::kStart)) {
        places.in_text.push_back(place);
      }
    }
  }
  return places;
}

bool IsKnownPlace(const SpanTable<std::set<float>>& known, CJXQDFLR_IntRange rows, float width, float place) {
  const auto places = known.find(rows);
  return places != known.end() && AnyValueWithinHalfWidth(places->second, width, place);
}

// Lets the rows vote on the places found in text and proposes what is left, then the drawn places.
// Rejected places enter closed_places before anything is proposed, so a drawn place within half a
// width of one is held back too.
void ProposePlaces(Fill& fill, const Area& strip, const CJXQDFLR_RangeList& columns,
                   const ColumnPlaces& places, float width) {
  const CJXQDFLR_IntRange rows = strip.Span(Axis::Y);
  ColumnVote vote = SelectColumnSeparators(fill, strip, columns, places.in_text, width);
  std::set<float>& tried = fill.closed_places[kColumnLines][rows];
  tried.insert(vote.rejected.begin(), vote.rejected.end());
  // This is tested before titles strike out accepted places below, so a place struck out there
  // still keeps Finish from being called.
  if (!places.on_lines.empty() && vote.accepted.empty()) Finish(fill, kColumnLines, strip);
  const auto propose = [&](std::span<const float> found, std::string_view rule) {
    for (const float place : found) {
      if (!IsKnownPlace(fill.text_lines[kColumnLines], rows, width, place) &&
          !AnyValueWithinHalfWidth(tried, width, place)) {
        Propose(fill, kColumnLines, place, rows, rule);
      }
    }
  };
  std::erase_if(vote.accepted, [&](float place) { return CutsTitleOfRuledColumn(fill, strip, place); });
  propose(vote.accepted, "the rows leave a gap between columns");
  propose(places.on_lines, "a line is drawn between columns");
}

}  // namespace

// Finds the drawn lines on both sides of `place` and looks at the text above the strip between
// them; true when a piece of it covers `place`. A strip at the top of the fill box has no titles
// above it and answers false.
bool CutsTitleOfRuledColumn(const Fill& fill, const Area& strip, float place) {
  constexpr size_t kFewestRules = 3;
  const std::vector<int>& rows = strip.Lines(kRowLines);
  const std::optional<int> position = PixelLineAt(fill.lines, kColumnLines, place);
  if (!position || rows.size() < kFewestRules || rows.front() <= fill.fill_box.y ||
      !std::ranges::all_of(rows, [&](int row) { return fill.lines.Lengths(kRowLines).contains(row); })) {
    return false;
  }
  const RunMap& drawn = fill.lines.Lengths(kColumnLines);
  // With lines drawn at 50 and 120, a position of 80 lies in the column {50, 120}. A position of
  // 120 is itself a line, and one outside the drawn lines has no column around it, so these give
  // false.
  const auto right = drawn.upper_bound(*position);
  if (right == drawn.begin() || right == drawn.end() || std::prev(right)->first == *position) return false;
  const CJXQDFLR_IntRange column{std::prev(right)->first, right->first};
  const auto runs_through = [&](int line) {
    return LineCoversSpan(fill.lines.GetLinePixelSet(kColumnLines), line, strip.Span(Axis::Y));
  };
  // Of two rows alone, lines elsewhere tell nothing.
  if (rows.size() == kFewestRules && !(runs_through(column.begin) && runs_through(column.end))) return false;
  const Area titles =
      fill.At({column.begin, fill.fill_box.y, column.Length(), rows.front() - fill.fill_box.y});
  return std::ranges::any_of(titles.Content(Axis::X), [place](const CJXQDFLR_FloatRange& title) {
    return title.ContainsValue(place);
  });
}

// Finds the header, settles how wide a gap must be, and takes the extents from
// SplitStripWithHeaderBand or, without a header, from the whole strip. Small gaps are then closed
// and the places found in the others go to ProposePlaces. An empty header range means a search
// without a header; no value means stop.
void SplitStripColumns(Fill& fill, const Area& strip) {
  constexpr float kSliver = 0.1f, kSingleLine = 4;
  if (!HasSplittableCell(fill, strip, kColumnLines) || strip.Lines(kRowLines).size() < 2) return;
  std::optional<CJXQDFLR_IntRange> header = FindStripHeader(fill, strip);
  if (!header) return;
  // whole_header replaces the header just found, but not a refusal, which has already returned
  // above.
  if (fill.whole_header.HasLength()) header = fill.whole_header;

  const CharSize size = CharactersOf(strip);
  float width = size.Gap();
  CJXQDFLR_RangeList exact;
  if (header->HasLength()) {
    if (IsRegionTextMostlyLatin1(strip)) {
      const Area titles = strip.Part(Axis::Y, *header);
      if (titles.Content(Axis::X).IsEmpty()) return;
      width = WidthBelowHeader(titles, strip.After(kRowLines, header->end), size);
    }
    const std::optional<CJXQDFLR_RangeList> shared = SplitStripWithHeaderBand(fill, strip, *header, width);
    if (!shared) return;
    exact = *shared;
  } else {
    exact = strip.Content(Axis::X);
  }

  CJXQDFLR_RangeList columns = WithoutGapsBelow(exact, kSliver * width);
  const std::optional<CJXQDFLR_Rect> box = strip.PageBox();
  if (columns.Count() < 2 || !box || strip.Content(Axis::Y).IsEmpty()) return;
  // A single row of content has no second row to confirm a gap, so a width of 8 becomes 32.
  // Slivers were closed before this and are judged by the ordinary width.
  if (strip.Content(Axis::Y).Count() == 1) width *= kSingleLine;
  CloseGapsThatLinesRefuse(fill, strip, columns, width);
  ProposePlaces(fill, strip, columns, FindPlaces(fill, strip, *box, columns, exact, size.width, width),
                width);
}

}  // namespace layout
