/*
 * Finds the lines over a band of the region and the items over a stretch of each line, and joins
 * them into merged items, index ranges, rows or a line of their own. The line searches rely on
 * lines that are sorted from the top down without overlap, and their results point into the
 * context's own lines. Costly findings are kept with each line, while unions over many lines are
 * kept in the context. Whoever changes a kept list must therefore also drop the unions built from
 * it, as JoinLinePhrases does. The last functions collect the breaks at a probe and measure how
 * well the lines agree on them.
 */
#include "layout/columnsplit/lines/text_line.h"

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/lines/kinds/contents_lines.h"
#include "layout/columnsplit/lines/kinds/table_rows.h"
#include "layout/columnsplit/lines/line_building.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/lines/phrase_segments.h"
#include "layout/columnsplit/lines/space_checks.h"
#include "layout/columnsplit/lines/spaces/edge_measures.h"
#include "layout/columnsplit/lines/spaces/space_kinds.h"

namespace layout::ColumnSplit {
namespace {

// Items must come from left to right: the first one sets where the whole begins, and each later
// one moves its end. "Total" and "12" become "Total12", as no blank is put between them. While the
// text is still empty, the next item sets the beginning anew.
void AddItem(LineItem& whole, const LineItem& item) {
  if (whole.text.IsEmpty()) {
    whole.first_index = item.first_index;
    whole.first_font_size = item.first_font_size;
  }
  whole.last_index = item.last_index;
  whole.last_font_size = item.last_font_size;
  whole.extent.Union(item.extent);
  whole.index_range.Union(item.index_range);
  whole.profile.AddAll(item.profile);
  whole.text.append(item.text);
}

using ListOfLine = const CJXQDFLR_RangeList&(const ColumnContext&, const ColumnTextLine&);

// What the lines over a band cover together. Every space of a table asks that for many rows, so it is kept
// for groups of 2, 4, 8, … lines: node 1 stands for all lines, node i for what nodes 2i and 2i + 1 do. The
// last answer is kept too, as the gaps of a band are judged one after the other.
class UnitedLines {
 public:
  // For n lines there are 2n slots, and line k is leaf n + k. The leaf slots stay empty because
  // Node asks the line itself. The number of lines must not change while this is kept.
  UnitedLines(const ColumnContext& context, ListOfLine* list_of)
      : context_(context), list_of_(list_of), nodes_(2 * context.lines.size()) {}

  // The lines must be an unbroken run of the context's own lines, since only the index of the
  // first and the count are used. A part cut from a line, with index -1, has no place here.
  CJXQDFLR_RangeList Of(std::span<const ColumnTextLine> lines) {
    if (lines.empty()) return {};
    size_t first = nodes_.size() / 2 + lines.front().index, end = first + lines.size();
    // The key is taken before the loop below moves `first` and `end`.
    if (const CJXQDFLR_IntRange asked(first, end); asked != last_asked_) {
      CJXQDFLR_RangeList united;
      for (; first < end; first /= 2, end /= 2) {
        if (first % 2) united.AddAll(Node(first++));
        if (end % 2) united.AddAll(Node(--end));
      }
      last_asked_ = asked;
      last_answer_ = std::move(united);
    }
    return last_answer_;
  }

 private:
  // Inner nodes are built on first use and then stay. The left child is copied before the right
  // one is added, so the children keep their own lists. The reference stays valid because nodes_
  // never changes its size.
  const CJXQDFLR_RangeList& Node(size_t i) {
    const size_t first_leaf = nodes_.size() / 2;
    if (i >= first_leaf) return list_of_(context_, context_.lines[i - first_leaf]);
    if (!nodes_[i]) {
      CJXQDFLR_RangeList both = Node(2 * i);
      both.AddAll(Node(2 * i + 1));
      nodes_[i] = std::move(both);
    }
    return *nodes_[i];
  }

  const ColumnContext& context_;
  ListOfLine* const list_of_;
  std::vector<std::optional<CJXQDFLR_RangeList>> nodes_;
  CJXQDFLR_IntRange last_asked_;
  CJXQDFLR_RangeList last_answer_;
};

// Gives the field the shape of a ListOfLine, so that profiles can be united like the lists that
// are worked out on demand.
const CJXQDFLR_RangeList& ProfileOf(const ColumnContext&, const ColumnTextLine& line) { return line.profile; }

// Makes a type of its own for each list function. The context keeps such objects by type, so
// profiles, phrases and pieces do not share one store.
template <ListOfLine* kListOf>
struct UnitedLinesBy : UnitedLines {
  explicit UnitedLinesBy(const ColumnContext& context) : UnitedLines(context, kListOf) {}
};

template <ListOfLine* kListOf>
CJXQDFLR_RangeList UniteOverLines(const ColumnContext& context, const CJXQDFLR_FloatRange& band) {
  return context.Keep<UnitedLinesBy<kListOf>>().Of(CollectLinesOverlappingSpan(context, band));
}

}  // namespace

// The copy must have the same items in the same order, as spaces go by the index of the item
// before them. The plainly assigned fields are overwritten even where the copy has found out
// nothing.
void ColumnTextLine::TakeFindings(const ColumnTextLine& copy) const {
  kinds.Take(copy.kinds);
  spaces = copy.spaces;
  contents = copy.contents;
  labels = copy.labels;
  options_go_on_below = copy.options_go_on_below;
  dominant_size.Take(copy.dominant_size);
  phrase_segments.Take(copy.phrase_segments);
  inline_gap_ranges.Take(copy.inline_gap_ranges);
  flow_ranges.Take(copy.flow_ranges);
}

// ---- Which lines?

std::span<const ColumnTextLine> CollectLinesOverlappingSpan(const ColumnContext& context,
                                                            const CJXQDFLR_FloatRange& band) {
  if (!band.IsValid()) return {};
  // Lines go down the page and do not meet each other.
  const auto lies_above = [&](const ColumnTextLine& line) {
    // Positions grow upwards, so a line above the band has the greater values. For a band from 100
    // to 120, a line from 125 to 135 lies above. One from 120 to 130 only touches, and Intersects
    // decides whether that counts.
    return line.extent.lo > band.hi || (line.extent.lo == band.hi && !line.extent.Intersects(band));
  };
  const auto is_reached = [&](const ColumnTextLine& line) {
    return line.extent.hi > band.lo || (line.extent.hi == band.lo && line.extent.Intersects(band));
  };
  // Both searches halve the list, which works only while the lines stay in order. The second one
  // starts at the first line that is not above the band, so the result may be empty but never runs
  // backwards.
  const auto first = std::ranges::partition_point(context.lines, lies_above);
  return {first, std::partition_point(first, context.lines.end(), is_reached)};
}

const ColumnTextLine* FindSingleLineOverlappingSpan(const ColumnContext& context,
                                                    const CJXQDFLR_FloatRange& band) {
  const std::span<const ColumnTextLine> lines = CollectLinesOverlappingSpan(context, band);
  return lines.size() == 1 ? lines.data() : nullptr;
}

const ColumnTextLine* FindLineAtPosition(const ColumnContext& context, const CJXQDFLR_FloatRange& place,
                                         Neighbour side) {
  // The index found among the vertical extents is used for the lines as well, so both lists must
  // have the same entries in the same order.
  const int index = RangeListFindAdjacent(context.text_extents.y, place, side);
  return index < 0 ? nullptr : &context.lines[index];
}

const ColumnTextLine* NeighbourLine(const ColumnContext& context, const ColumnTextLine& line,
                                    Neighbour side) {
  if (line.index < 0) return nullptr;
  const size_t index = line.index + (side == Neighbour::kAfter ? 1 : -1);  // wraps above the first
  return index < context.lines.size() ? &context.lines[index] : nullptr;
}

// ---- Items over a stretch

std::span<const LineItem> ItemsOver(const ColumnTextLine& line, const CJXQDFLR_FloatRange& span) {
  if (!span.HasLength()) return {};
  // item_ranges and items run in parallel, so indices from one fit the other. With items at 10 to
  // 40, 50 to 80 and 90 to 120, a span from 40 to 85 yields only the second.
  const CJXQDFLR_IntRange items = IndicesOver(line.item_ranges, span, Touching::DoesNotCount);
  return std::span(line.items).subspan(items.begin, items.Length());
}

CJXQ_WideString CollectLineItemsInSpan(const ColumnTextLine& line, const CJXQDFLR_FloatRange& span) {
  CJXQ_WideString text;
  for (const LineItem& item : ItemsOver(line, span)) text.append(item.text);
  return text;
}

std::optional<LineItem> MergeLineItemsInSpan(const ColumnTextLine& line, const CJXQDFLR_FloatRange& span) {
  LineItem whole;
  for (const LineItem& item : ItemsOver(line, span)) AddItem(whole, item);
  // An extent without length means that no item was found, or none with a width. Callers can thus
  // rely on a real stretch when they get an item.
  if (!whole.extent.HasLength()) return std::nullopt;
  return whole;
}

std::vector<LineItem> CollectLinePartsInSpan(const ColumnContext& context, const CJXQDFLR_FloatRange& span,
                                             const CJXQDFLR_FloatRange& band) {
  std::vector<LineItem> parts;
  for (const ColumnTextLine& line : CollectLinesOverlappingSpan(context, band)) {
    // Lines without text in the span are left out, so the position of a part in the result does
    // not tell which line it came from.
    if (std::optional<LineItem> part = MergeLineItemsInSpan(line, span)) parts.push_back(std::move(*part));
  }
  return parts;
}

// The result is one range that also bridges what lies between: items with objects 3 to 5 and 9 to
// 10 give 3 to 10, even if 6 to 8 stand elsewhere. Use an index set where such holes matter.
CJXQDFLR_IntRange UniteLineItemIndexRangesInSpan(const ColumnTextLine& line,
                                                 const CJXQDFLR_FloatRange& span) {
  CJXQDFLR_IntRange indices;
  for (const LineItem& item : ItemsOver(line, span)) indices.Union(item.index_range);
  return indices;
}

void CollectLineItemProfilesInSpan(const ColumnTextLine& line, const CJXQDFLR_FloatRange& span,
                                   CJXQDFLR_RangeList& rows) {
  for (const LineItem& item : ItemsOver(line, span)) {
    // The order has to be set before the first rows go in; later items then add to a list that
    // already has one.
    if (rows.IsEmpty()) rows.forward = item.profile.forward;
    rows.AddAll(item.profile);
  }
}

CJXQDFLR_IntRange UniteItemIndexRangesInRange(const ColumnContext& context, const CJXQDFLR_FloatRange& band,
                                              const CJXQDFLR_FloatRange& span) {
  CJXQDFLR_IntRange indices;
  for (const ColumnTextLine& line : CollectLinesOverlappingSpan(context, band)) {
    indices.Union(UniteLineItemIndexRangesInSpan(line, span));
  }
  return indices;
}

CJXQDFLR_RangeList ItemRowsInRange(const ColumnContext& context, const CJXQDFLR_FloatRange& band,
                                   const CJXQDFLR_FloatRange& span) {
  // This order lasts only if no item is found; otherwise the first item replaces it while the list
  // is still empty.
  CJXQDFLR_RangeList rows(context.text_extents.y.forward);
  for (const ColumnTextLine& line : CollectLinesOverlappingSpan(context, band)) {
    CollectLineItemProfilesInSpan(line, span, rows);
  }
  return rows;
}

IndicesAtSpan SplitLineItemIndicesBySpan(const ColumnTextLine& line, const CJXQDFLR_FloatRange& span) {
  IndicesAtSpan indices;
  if (!span.HasLength()) return indices;
  for (const LineItem& item : line.items) {
    // Items that only touch the span go to its side: for a span from 50 to 70, an item from 20 to
    // 50 is before and one from 45 to 60 is across. The sides are united into one range each,
    // while `across` is a set and keeps holes.
    if (item.extent.hi <= span.lo) {
      indices.before.Union(item.index_range);
    } else if (item.extent.lo >= span.hi) {
      indices.after.Union(item.index_range);
    } else {
      indices.across.Insert(item.index_range);
    }
  }
  return indices;
}

// The part keeps index -1, so it has no neighbours, and it starts without findings, because those
// of the whole line need not hold for a piece of it. coverage, char_count and is_latin keep their
// defaults.
std::optional<ColumnTextLine> ExtractSubLine(const ColumnContext& context, const ColumnTextLine& line,
                                             const CJXQDFLR_FloatRange& span) {
  if (!span.HasLength()) return std::nullopt;
  ColumnTextLine part;
  const CJXQDFLR_IntRange items = IndicesOver(line.item_ranges, span, Touching::Counts);
  for (int i = items.begin; i < items.end; ++i) {
    part.items.push_back(line.items[i]);
    part.item_ranges.Append(line.item_ranges.At(i));
    // Taken from the rows of the chosen items, so a part can be lower than the line it comes from.
    part.extent.Union(line.items[i].profile.Extent());
    part.index_range.Union(line.items[i].index_range);
  }
  part.cross_extent = part.item_ranges.Extent();
  if (!part.cross_extent.HasLength()) return std::nullopt;

  part.region_cross_extent = span;
  // Sizes and the gap limit are those of the whole line. A short part is thus judged by the same
  // measures and not by its few characters.
  part.font_size = line.font_size;
  part.char_width = line.char_width;
  part.join_gap_limit = line.join_gap_limit;
  part.profile = RangesMeeting(line.profile, part.cross_extent);
  part.covered_length = part.profile.TotalLength();
  part.elements = ElementsOver(context, line.elements, part.cross_extent, Axis::X);
  part.index_set = CollectElementIndexRanges(part.elements);
  // A part without page objects cannot be asked about the order of writing, so it is no line.
  if (part.index_set.IsEmpty()) return std::nullopt;
  return part;
}

bool AreLineHalvesContentsLines(const ColumnContext& context, const ColumnTextLine& line,
                                const CJXQDFLR_FloatRange& gap) {
  const int break_index = IndexOfGapHolding(line.item_ranges, gap);
  if (break_index < 0) return false;
  const auto [end_of_left, start_of_right] = line.item_ranges.GapAt(break_index);
  // The halves end exactly at the edges of the break. With items at 10 to 100 and 130 to 220 they
  // are those two stretches, and neither touches the item across the break, which ExtractSubLine
  // would take in.
  std::optional<ColumnTextLine> left = ExtractSubLine(context, line, {line.cross_extent.lo, end_of_left});
  std::optional<ColumnTextLine> right = ExtractSubLine(context, line, {start_of_right, line.cross_extent.hi});
  return left && right && IsContentsLine(context, *left) && IsContentsLine(context, *right);
}

std::vector<LineItem> BuildEdgeItems(const ColumnContext& context, const ColumnTextLine& line,
                                     const CJXQDFLR_FloatRange& span) {
  const std::optional<LineItem> whole = MergeLineItemsInSpan(line, span);
  if (!whole) return {};
  const CJXQDFLR_RangeList& rows = whole->profile;
  // A single row needs no sorting of elements; the merged item already is that row.
  if (rows.Count() < 2) return {*whole};

  std::vector<LineItem> items(rows.Count());
  std::vector<bool> is_filled(rows.Count());
  // A size near 0 means that no text of the line has a size, so a default takes its place.
  const float formula_size = line.font_size < kEpsilon ? kDefaultFontSize : line.font_size;
  for (const CJXQDFLR_ContentElement* element : line.elements) {
    const int row = IndexOfRangeHolding(rows, BoxOf(context, *element).Vertical());
    if (row < 0) continue;
    // One element that cannot be added gives up the whole result. Together with the check for
    // unfilled rows below, callers get either all rows or none.
    if (!AddElementToItem(context, *element, formula_size, items[row])) return {};
    is_filled[row] = true;
  }
  if (!std::ranges::all_of(is_filled, std::identity())) return {};
  return items;
}

// ---- What is kept with the line

std::optional<float> GetLineFontSize(const ColumnContext& context, const ColumnTextLine& line) {
  // 0 stands for "no size prevails". It is kept like any other answer, so a failed search is not
  // repeated.
  const float size =
      line.dominant_size.Get([&] { return ComputeDominantElementSize(context, line.elements); });
  if (size <= kEpsilon) return std::nullopt;
  return size;
}

const CJXQDFLR_RangeList& GetLinePhraseSegments(const ColumnContext& context, const ColumnTextLine& line) {
  return line.phrase_segments.Get([&] { return ParsePhraseSegments(context, line); });
}

void JoinLinePhrases(ColumnContext& context, ColumnTextLine& line, std::vector<int> gaps) {
  // Called for its effect: the phrases must have been worked out before they can be edited. The
  // gaps count in that list as it stands now, not among the items.
  GetLinePhraseSegments(context, line);
  RangeListMergeAtGaps(*line.phrase_segments.Edit(), std::move(gaps));
  // The united lists hold copies of the old phrases and would go on giving them out. The table
  // rows found so far are dropped for the same reason, so that they are found anew.
  context.Forget<UnitedLinesBy<GetLinePhraseSegments>>();
  ForgetTableRows(context);
}

const CJXQDFLR_RangeList& GetLinePieces(const ColumnContext& context, const ColumnTextLine& line) {
  return JoinLineItemsWhere(context, line, IndexJoin::kKnownGap);
}

// A gap in the result is free of text in every line over the band. If one line covers 10 to 40 and
// 60 to 90 and another 10 to 50 and 70 to 90, what is left is the gap from 50 to 60.
CJXQDFLR_RangeList GetLineProfilesInSpan(const ColumnContext& context, const CJXQDFLR_FloatRange& band) {
  return UniteOverLines<ProfileOf>(context, band);
}

CJXQDFLR_RangeList CollectSpanPhraseSegments(const ColumnContext& context, const CJXQDFLR_FloatRange& band) {
  return UniteOverLines<GetLinePhraseSegments>(context, band);
}

CJXQDFLR_RangeList BuildLineRangesInSpan(const ColumnContext& context, const CJXQDFLR_FloatRange& band) {
  return UniteOverLines<GetLinePieces>(context, band);
}

bool LineHasRObjSucInlineGap(const ColumnContext& context, const ColumnTextLine& line) {
  return AskOnce(context, line.kinds, LineKind::kReadsOnAcrossGaps, [&] {
    if (line.items.empty()) return false;
    // A line with one item has no gaps, so the loop below would accept it unasked. Its own page
    // objects must follow each other instead.
    if (line.items.size() == 1 && !AreAllJoinedByKnownGaps(context, line.index_set)) return false;
    for (int i = 0; i < line.item_ranges.GapCount(); ++i) {
      if (!IsRObjSucInlineGapAt(context, line, i)) return false;
    }
    return true;
  });
}

// ---- Where do the lines break?

LineGapPairs CollectLinePairsAcrossGap(const ColumnContext& context, const CJXQDFLR_FloatRange& probe,
                                       const CJXQDFLR_FloatRange& band, bool first) {
  return CollectLineGapsAtProbe(context, probe, {}, band, first);
}

MatchCount GetMatchingSegmentRatio(const ColumnContext& context, const LineGapPairs& pairs,
                                   LineGapTest test) {
  MatchCount count{.total = static_cast<int>(pairs.size())};
  for (const LineGapPair& pair : pairs) count.matched += test(context, pair);
  return count;
}

// Each side is counted by itself, so it is enough if one of them is flush with the gap. For a
// probe from 100 to 110 and a distance of 5, items must reach into 95 to 115. If 3 of 4 left items
// do and 1 right one, the share is 0.75. Without pairs it is 0.
float PairsNearGapShare(const LineGapPairs& pairs, const CJXQDFLR_FloatRange& probe, float distance) {
  const CJXQDFLR_FloatRange widened = probe.Inflated(distance, distance);
  MatchCount left{.total = static_cast<int>(pairs.size())}, right = left;
  for (const LineGapPair& pair : pairs) {
    left.matched += pair.Left().extent.Intersects(widened);
    right.matched += pair.Right().extent.Intersects(widened);
  }
  return std::max(left.Share(), right.Share());
}

bool IsGapCleanAcrossLines(const ColumnContext& context, const CJXQDFLR_FloatRange& band,
                           const CJXQDFLR_FloatRange& probe) {
  if (!AreGapSidesApartInOrder(context, CollectLinePairsAcrossGap(context, probe, band))) return false;
  return std::ranges::none_of(CollectLinesOverlappingSpan(context, band), [&](const ColumnTextLine& line) {
    // Only a line that reaches across the whole probe can run through it. For a probe from 100 to
    // 110, a line from 20 to 90 does no harm, while one from 20 to 200 needs a gap there.
    return line.cross_extent.Contains(probe) &&
           RangeListFindOverlappingGap(line.item_ranges, probe, /*first=*/true) < 0;
  });
}

}  // namespace layout::ColumnSplit
