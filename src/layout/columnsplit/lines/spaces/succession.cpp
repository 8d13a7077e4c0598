// Spaces inside one text: the page was written across them, or what stands on both sides belongs together.

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/lines/kinds/contents_lines.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/lines/phrase_segments.h"
#include "layout/columnsplit/lines/space_checks.h"
#include "layout/columnsplit/lines/spaces/space_parses.h"
#include "layout/elements/element_access.h"
#include "layout/framework/characters/character_sets.h"

namespace layout::ColumnSplit {
namespace {

// ---- Written across

bool IsPartOfLineThatReadsOn(const ColumnContext& context, const ColumnTextLine& line) {
  // The wider region is asked only when this one is a column section. A column may show just a
  // piece of a line, and the line it was cut from can tell whether the text goes on.
  if (!IsInColumnSection(context)) return false;
  const ColumnContext* whole = LookupColumnContext(&GetRegionAnchor(context));
  // line.extent is used below as a band in the whole region, which makes sense only if both frames
  // have the same orientation. A context that is its own anchor has nothing wider to ask.
  if (!whole || whole == &context || whole->frame.orientation() != context.frame.orientation()) return false;
  const ColumnTextLine* whole_line = FindSingleLineOverlappingSpan(*whole, line.extent);
  return whole_line && LineHasRObjSucInlineGap(*whole, *whole_line);
}

// Answers for the whole line, not for one space, and keeps the answer in line.kinds. A broken
// order ends with false, an unbroken one on an even line with true; only an unbroken but uneven
// line needs its neighbours.
bool IsWrittenInOrder(const ColumnContext& context, const ColumnTextLine& line) {
  return AskOnce(context, line.kinds, LineKind::kWrittenInOrder, [&] {
    if (IsPartOfLineThatReadsOn(context, line)) return true;
    const bool reads_on = AllAdjacentRangesSatisfy(
        context, line.index_set,
        [&](const auto& a, const auto& b) { return AreRangesJoinedInFlow(context, a, b); });
    if (!reads_on || !HasMisalignedLineItems(line)) return reads_on;

    // Uneven pieces are still one line between lines that were written without a break.
    const auto breaks = [&](const ColumnTextLine* neighbour) {
      // A missing neighbour counts as unbroken, so the first and the last line of a region need
      // only one good neighbour.
      return neighbour && !AreAllJoinedByKnownGaps(context, neighbour->index_set);
    };
    // At font size 10 the line must be less than 25 high. The check for two lines keeps a lone
    // line from passing just because it has no neighbours.
    return line.extent.Length() < 2.5f * line.font_size && context.lines.size() >= 2 &&
           !breaks(NeighbourLine(context, line, Neighbour::kBefore)) &&
           !breaks(NeighbourLine(context, line, Neighbour::kAfter));
  });
}

// A high line may hold several rows, each written on its own. One that goes on across the space is enough.
bool IsSpaceInsideRow(const ColumnContext& context, const LineGapPair& space) {
  struct Row {
    CJXQDFLR_IntRange left, right;
  };
  struct Piece {
    CJXQDFLR_FloatRange along, core;
    CJXQDFLR_IntRange index;
  };
  const LineItem &left = space.Left(), &right = space.Right();
  const float reach = 2.5f * space.line->font_size;
  // Looks only at text near the space: with font size 10 and a space from 100 to 130 the window is
  // 75 to 155, cut where the two items end. Text farther off says nothing about this space.
  const CJXQDFLR_FloatRange window =
      space.Range().Inflated(reach, reach).Intersection(left.extent.United(right.extent));

  std::vector<Piece> pieces;
  CJXQDFLR_RangeList cores;
  CJXQDFLR_IntRangeSet indices;
  for (const CJXQDFLR_ContentElement* element : space.line->elements) {
    const CJXQDFLR_Rect box = context.frame.Turn(layout::BoxOf(*element, Measure::kGlyphs));
    if (!RangesOverlap(box.Horizontal(), window, Touching::DoesNotCount)) continue;
    // A quarter of the height comes off at the top and at the bottom, so a box 12 high leaves a
    // core of 6. Rows whose boxes overlap a little are thus still told apart.
    const float margin = 0.25f * box.Height();
    pieces.push_back({box.Horizontal(), box.Vertical().Deflate(margin, margin), PageObjectOf(*element)});
    cores.InsertRange(pieces.back().core);
    indices.Insert(pieces.back().index);
  }
  // With a single row all pieces in the window can be judged at once. If that fails, the row still
  // gets the test of left against right below.
  if (cores.Count() == 1 && context.edition() == Edition::Full && AreAllJoinedByKnownGaps(context, indices)) {
    return true;
  }

  std::vector<Row> rows(cores.Count());
  for (const Piece& piece : pieces) {
    const int row = IndexOfRangeHolding(cores, piece.core);
    if (row < 0) continue;
    // A piece that overlaps or touches the left item belongs to the left, every other one to the
    // right. Each side unites its page objects into one range for its row.
    const bool is_left = RangesOverlap(piece.along, left.extent, Touching::Counts);
    (is_left ? rows[row].left : rows[row].right).Union(piece.index);
  }
  return std::ranges::any_of(
      rows, [&](const Row& row) { return AreRangesJoinedByKnownGap(context, row.left, row.right); });
}

// ---- Belonging together

bool HasDigitsLettersOrSigns(const CJXQ_WideString& text) {
  // At least three characters in ten must be of the class, so a text of 10 needs 3. Empty text is
  // refused first, since 0 >= 0 would let it pass.
  return !text.IsEmpty() && std::ranges::count_if(text, CharHasClassInSet) >= 0.3f * text.GetLength();
}

// At font size 10 the space must be narrower than 12, with punctuation or an enclosed number right
// at one of its edges. A side with several rows can be a formula or a stack, so its text may have
// to prove itself as well.
bool IsNarrowAtSign(const LineGapPair& space, bool rows_correspond) {
  const LineItem &left = space.Left(), &right = space.Right();
  if (space.Range().Length() >= 1.2f * space.line->font_size ||
      (!IsPunctuationOrEnclosedNumberChar(left.LastChar()) &&
       !IsPunctuationOrEnclosedNumberChar(right.FirstChar()))) {
    return false;
  }
  return (rows_correspond || right.profile.Count() < 2 || HasDigitsLettersOrSigns(right.text)) &&
         (left.profile.Count() < 2 || HasDigitsLettersOrSigns(left.text));
}

// "(a), (b)" is no text in brackets.
bool IsTextInBracketsToEndOfLine(const LineGapPair& space) {
  // Joins the text of all items behind the space and wants one pair of brackets around it. "(see
  // below)" passes; an opening bracket or a dash in the middle refuses it. A tail of one or two
  // characters has no middle to search.
  const ColumnTextLine& line = *space.line;
  if (!IsOpenPunctuation(space.Right().FirstChar())) return false;
  CJXQ_WideString tail;
  for (size_t i = space.index + 1; i < line.items.size(); ++i) tail.append(line.items[i].text);
  return IsClosePunctuation(tail.back()) &&
         (tail.GetLength() <= 2 || std::none_of(tail.begin() + 1, tail.end() - 1, [](char16_t c) {
            return IsOpenPunctuation(c) || IsEmDashChar(c);
          }));
}

// Single characters with even blanks between them, larger than the rest of the line: a heading that was
// spaced out.
bool IsEvenlySpacedCharRun(const LineGapPair& space) {
  // Walks outwards from the space in both directions for as long as the items are as large as the
  // left one, and gathers their extents in `run`. An item of that size that breaks the rhythm
  // refuses the whole run instead of ending it.
  const ColumnTextLine& line = *space.line;
  const LineItem &left = space.Left(), &right = space.Right();
  const auto is_one_char = [](const LineItem& item) { return item.text.GetLength() == 1; };
  const auto is_as_large = [&](const LineItem& item) {
    return std::fabs(left.first_font_size - item.first_font_size) <= 1;
  };
  if (left.first_index < right.first_index || !is_one_char(right) ||
      (!is_as_large(right) && !is_one_char(left))) {
    return false;
  }

  const float width = space.Range().Length();
  CJXQDFLR_FloatRange run = left.extent.United(right.extent);
  // Gap i lies between items i and i + 1, so the walk to the right passes the gap before the item
  // and the walk to the left the one after it. At font size 20 and a width of 15, gaps from 11 to
  // 19 count as even.
  const auto continues_run = [&](int item, int gap) {
    if (!is_one_char(line.items[item]) ||
        std::fabs(line.item_ranges.GapAt(gap).Length() - width) > 0.2f * left.last_font_size) {
      return false;
    }
    run.Union(line.items[item].extent);
    return true;
  };
  const int count = static_cast<int>(line.items.size());
  for (int i = space.index + 2; i < count && is_as_large(line.items[i]); ++i) {
    if (!continues_run(i, i - 1)) return false;
  }
  for (int i = space.index - 1; i >= 0 && is_as_large(line.items[i]); --i) {
    if (!continues_run(i, i)) return false;
  }
  // Whatever lies outside the run must be smaller by a point or more at both its first and its
  // last element; otherwise the run does not stand out as a heading.
  return std::ranges::all_of(line.items, [&](const LineItem& item) {
    return RangesOverlap(item.extent, run, Touching::Counts) ||
           (left.first_font_size - item.first_font_size >= 1 &&
            left.last_font_size - item.last_font_size >= 1);
  });
}

// What holds for one space of a paragraph's line holds for all.
bool IsInsideParagraphRun(const ColumnContext& context, const LineGapPair& space) {
  const ColumnTextLine& line = *space.line;
  const CJXQDFLR_RangeList& runs = GetLinePieces(context, line);
  const int run = IndexOfRangeHolding(runs, space.Left().extent.United(space.Right().extent));
  // No run holds both items when the space itself was not joined, and then there is nothing to
  // spread an answer over.
  if (run < 0 || !FindParagraphAcrossGap(context, line, runs.At(run)).IsValid()) return false;

  std::vector<int> inside;
  for (int i = 0; i < line.item_ranges.GapCount(); ++i) {
    if (!runs.At(run).Contains(line.item_ranges.GapAt(i))) continue;
    if (!IsPairJoinedInFlow(context, {&line, i})) return false;
    inside.push_back(i);
  }
  // Written only after every gap of the run has passed, so a refusal leaves no marks behind. The
  // list of spaces must already have an entry for each gap, as it is empty until a space is first
  // asked about.
  for (const int i : inside) line.spaces[i].Set(SpaceKind::kSameText, true);
  return !inside.empty();
}

}  // namespace

// Goes from the pair to the whole line and then to single rows. A line that is one line thick
// stops early, because it has no rows that could be judged apart.
bool IsRObjSucGap(const ColumnContext& context, const LineGapPair& space) {
  if (IsPairJoinedByKnownGap(context, space) || IsWrittenInOrder(context, *space.line)) return true;
  if (LineIsOneLineThick(context, *space.line)) return false;
  const float size = space.line->font_size;
  // At size 10 a side counts as a single row when its rows cover up to about 12.5 in height. If
  // both do, the pair test above has already said all there is to say.
  const bool are_single_rows = IsBelowOneAndQuarterOf(size, space.Left().profile.TotalLength()) &&
                               IsBelowOneAndQuarterOf(size, space.Right().profile.TotalLength());
  return !are_single_rows && IsSpaceInsideRow(context, space);
}

// Text belongs together only if it also follows in the page's flow, so that is asked first. After
// that one sign is enough.
bool IsSemanticSucGap(const ColumnContext& context, const LineGapPair& space) {
  if (!IsPairJoinedInFlow(context, space)) return false;
  const ColumnTextLine& line = *space.line;
  const LineItem &left = space.Left(), &right = space.Right();
  const bool rows_correspond =
      RangeListsCorrespond(left.profile, right.profile, Counts::kMustBeEqual, 0.75f, Unmatched::kRefused);
  // With font size 10 and characters 5 wide the limit is 3.75, the smaller of 4.5 and 3.75. If
  // either measure is 0, no space is narrow.
  const bool is_narrow = space.Range().Length() < std::min(0.45f * line.font_size, 0.75f * line.char_width);
  if (is_narrow && rows_correspond && std::fabs(left.last_font_size - right.first_font_size) < kSameFontSize)
    return true;

  // The paragraph test comes last because it also marks the other spaces of its run, which the
  // tests before it do not do.
  return IsNarrowAtSign(space, rows_correspond) || IsJoinedCharPair(left, right) ||
         IsTextInBracketsToEndOfLine(space) || IsEvenlySpacedCharRun(space) ||
         (context.edition() == Edition::Full && IsInsideParagraphRun(context, space));
}

}  // namespace layout::ColumnSplit
