/*
 * Decides which gaps in a column's vertical profile run through a single line of text, and merges
 * the bands beside them. For gaps inside one line, the elements are sorted by line, and one object
 * per line answers for its gaps in turn, testing for a fraction, reading aids, small pieces and
 * stacked rows. Gaps between two lines are judged by whether another column that the lines cross
 * has no gap there. Both ways first collect gap indices and merge only at the end, because the
 * walk and its indices rely on an unchanged profile. Most limits are shares of the context's
 * smallest unit, so they scale with the text.
 */
#include "layout/columnsplit/blocks/band_joins.h"

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/elements/text/element_texts.h"
#include "layout/framework/characters/character_sets.h"

namespace layout::ColumnSplit {
namespace {

// Keeps the middle half: a box from 0 to 10 becomes 2.5 to 7.5. Rows whose boxes overlap a little
// at the edges thus still count as separate.
CJXQDFLR_FloatRange Core(const CJXQDFLR_FloatRange& range) {
  return range.Deflate(0.25f * range.Length(), 0.25f * range.Length());
}

// A bar, or another sign that is no text, between two pieces of text; or beside one of them.
//
//    a + b
//    -----     The shorter piece holds digits, letters or signs.
//      2
bool IsFractionLikeGroup(const ColumnContext& context, ElementSpan elements) {
  ElementList text, others;
  for (CJXQDFLR_ContentElement* element : elements) {
    (GetElementCacheEntry(context, *element) == ElementClass::kContent ? text : others).push_back(element);
  }
  const CJXQDFLR_RangeList rows = ProjectElementsOnAxis(context, text, Axis::Y);
  if (others.empty() || rows.IsEmpty() || rows.Count() > 3) return false;

  // The gap between the outer rows is widened by 0.3 of each row's height, but by no less than 0.2
  // units, so that low rows leave some play too. With a unit of 10, a row 10 high adds 3 and a row
  // 4 high adds 2.
  const float least = 0.2f * GetContextMinUnit(context);
  const CJXQDFLR_FloatRange first = rows.Front(), last = rows.Back();
  const CJXQDFLR_FloatRange sign = BoxOf(context, others).Vertical();
  const CJXQDFLR_FloatRange between =
      FloatRangeGapBetween(first, last)
          .Inflated(std::max(0.3f * first.Length(), least), std::max(0.3f * last.Length(), least));
  // A sign that touches one of the rows needs only one end in the widened gap; a sign clear of
  // both must lie in it whole.
  const bool lies_between = RangesOverlap(first, sign, Touching::Counts)  ? between.ContainsValue(sign.hi)
                            : RangesOverlap(last, sign, Touching::Counts) ? between.ContainsValue(sign.lo)
                                                                          : between.Contains(sign);
  if (!lies_between) return false;

  const CJXQDFLR_FloatRange shorter = first.Length() > last.Length() ? last : first;
  // Only text that meets the shorter row is judged from here on, as the longer one may hold
  // ordinary words. One mathematical symbol is enough; otherwise three quarters of the characters
  // must be of the accepted classes.
  std::erase_if(text, [&](const CJXQDFLR_ContentElement* element) {
    return !RangesOverlap(BoxOf(context, *element).Vertical(), shorter, Touching::DoesNotCount);
  });
  const auto is_math = [](char32_t c) { return GetCharClass(c) == base::CharClass::MathSymbol; };
  return AverageOverElementsBy(text, is_math).share > 0 ||
         AverageOverElementsBy(text, CharHasClassInSet).share >= 0.75f;
}

// ---- Pieces of one line at different heights

struct LineRow {
  CJXQDFLR_IntRange index_range;
  CJXQDFLR_IntRangeSet index_set;
  CJXQDFLR_RangeList along;  // what its elements cover of the line
  CJXQDFLR_FloatRange core;  // the middle half of their heights

  void Add(const ColumnContext& context, const CJXQDFLR_ContentElement& element) {
    const CJXQDFLR_Rect box = BoxOf(context, element);
    const CJXQDFLR_IntRange index = PageObjectOf(element);
    index_range.Union(index);
    index_set.Insert(index);
    along.InsertRange(box.Horizontal());
    core.Union(Core(box.Vertical()));
  }
  void Add(const LineRow& other) {
    index_range.Union(other.index_range);
    index_set.AppendAll(other.index_set);
    along.AddAll(other.along);
    core.Union(other.core);
  }
};

// Each row reads on, lies clear of the one above it, and stands below some of its text.
bool AreStackedRows(const ColumnContext& context, std::span<const LineRow> rows) {
  for (size_t i = 0; i < rows.size(); ++i) {
    if (!AllAdjacentRangesSatisfy(context, rows[i].index_set, [&](const auto& a, const auto& b) {
          return AreRangesJoinedInFlow(context, a, b);
        })) {
      return false;
    }
    // Cores that merely touch already count as the same height. Rows with nothing above one
    // another are refused too: pieces side by side at different heights are no stack.
    if (i > 0 && (RangesOverlap(rows[i].core, rows[i - 1].core, Touching::Counts) ||
                  RangeListKeepOverlapping(rows[i].along, rows[i - 1].along).IsEmpty())) {
      return false;
    }
  }
  return true;
}

// Rows that continue each other side by side are one.
bool AreOneRow(const ColumnContext& context, const LineRow& a, const LineRow& b) {
  // One row was written in the midst of the other, so where they stand on the page no longer
  // matters.
  if (a.index_range.Contains(b.index_range) || b.index_range.Contains(a.index_range)) return true;
  // Each extent gives up the margin at both ends, so neighbours may overlap slightly. With a unit
  // of 10, the extents 0 to 50 and 47 to 90 shrink to 2 to 48 and 49 to 88, and pass.
  const float margin = 0.2f * GetContextMinUnit(context);
  return AreRangesJoinedInFlow(context, a.index_range, b.index_range) &&
         !RangesOverlap(a.along.Extent().Deflate(margin, margin), b.along.Extent().Deflate(margin, margin),
                        Touching::DoesNotCount);
}

// A single larger row beside the bands, which it spans: "Σ" or a heading with two small lines behind it.
bool StandsLargeItemBeside(const ColumnTextLine& line, const CJXQDFLR_RangeList& bands) {
  constexpr float kLarger = 1.5f;  // by so many points
  const CJXQDFLR_FloatRange gaps = RangeListGapEnvelope(bands);
  for (size_t i = 1; i < line.items.size(); ++i) {
    const LineItem &left = line.items[i - 1], &right = line.items[i];
    if (std::fabs(left.last_font_size - right.first_font_size) < kLarger) continue;
    const bool left_is_larger = left.last_font_size > right.first_font_size;
    const LineItem& large = left_is_larger ? left : right;
    const float size = left_is_larger ? left.last_font_size : right.first_font_size;
    if (large.profile.Count() == 1 && large.profile.Front().Length() < 1.25f * size &&
        large.profile.Front().Contains(gaps)) {
      return true;
    }
  }
  return false;
}

// The rows a line's pieces lie in, found without regard to any bands.
struct LineRows {
  CJXQDFLR_RangeList clusters;
  bool are_stacked = false;
};

// Groups the elements by the cores of their heights, then joins neighbouring groups that are
// really one row. `are_stacked` stays false when fewer than two groups are found or an element
// fits none; otherwise it is decided on the joined rows.
LineRows FindLineRows(const ColumnContext& context, const ColumnTextLine& line) {
  CJXQDFLR_RangeList clusters(context.text_extents.y.forward);
  for (const CJXQDFLR_ContentElement* element : line.elements) {
    clusters.InsertRange(Core(BoxOf(context, *element).Vertical()));
  }
  if (clusters.Count() < 2) return {clusters};

  std::vector<LineRow> rows(clusters.Count());
  for (const CJXQDFLR_ContentElement* element : line.elements) {
    const float centre = BoxOf(context, *element).Vertical().Center();
    const int row = IndexOfRangeHolding(clusters, {centre, centre});
    if (row < 0) return {clusters};
    rows[row].Add(context, *element);
  }
  for (int i = 1; i < static_cast<int>(rows.size());) {
    if (AreOneRow(context, rows[i - 1], rows[i])) {
      rows[i - 1].Add(rows[i]);
      rows.erase(rows.begin() + i);
      // Row i and cluster i must go on describing the same thing, so both lists shrink together.
      clusters.MergeWithNext(i - 1);
      // The grown row may now continue the one before it, so that pair is tested again. The index
      // stays at 1 or above because each step looks at i - 1.
      i = std::max(i - 1, 1);
    } else {
      ++i;
    }
  }
  return {clusters, AreStackedRows(context, rows)};
}

// Two rows of words that only a label beside them makes one line. A word there stands above another without
// being a piece of it, however short both are. Among other lines it does no harm if it is taken for one.
bool HoldsRowsOfWords(const ColumnContext& context, const ColumnTextLine& line) {
  constexpr float kLeastLength = 8;  // in units; the rows of a formula are shorter
  if (context.lines.size() > 1) return false;
  CJXQDFLR_RangeList clusters;
  for (const CJXQDFLR_ContentElement* element : line.elements) {
    clusters.InsertRange(Core(BoxOf(context, *element).Vertical()));
  }
  if (clusters.Count() < 2) return false;
  std::vector<float> lengths(clusters.Count());
  for (const CJXQDFLR_ContentElement* element : line.elements) {
    const CJXQDFLR_Rect box = BoxOf(context, *element);
    const int row = IndexOfRangeHolding(clusters, Core(box.Vertical()));
    // Widths of all elements in a row are added up, so a row of many short words counts as long.
    // With a unit of 10, rows of 90 and 120 are two rows of words, while a row of 40 is below the
    // limit of 80.
    if (row >= 0) lengths[row] += box.Width();
  }
  const float least = kLeastLength * GetContextMinUnit(context);
  return std::ranges::count_if(lengths, [least](float length) { return length > least; }) > 1;
}

// The lite edition takes the bands for the rows.
bool AreRowsStaggered(const ColumnContext& context, const ColumnTextLine& line,
                      const CJXQDFLR_RangeList& bands) {
  if (bands.Count() < 2) return false;
  std::vector<LineRow> rows(bands.Count());
  ElementList between;
  for (CJXQDFLR_ContentElement* element : line.elements) {
    const float centre = BoxOf(context, *element).Vertical().Center();
    const int row = IndexOfRangeHolding(bands, {centre, centre});
    if (row < 0) {
      between.push_back(element);
    } else {
      rows[row].Add(context, *element);
    }
  }
  // Elements whose middle lies in no band join the row whose index range encloses them. This has
  // to wait until the first pass has completed those ranges. One that no row encloses refuses the
  // whole line.
  for (const CJXQDFLR_ContentElement* element : between) {
    const auto row = std::ranges::find_if(
        rows, [&](const LineRow& r) { return r.index_range.Contains(PageObjectOf(*element)); });
    if (row == rows.end()) return false;
    row->Add(context, *element);
  }
  return AreStackedRows(context, rows);
}

// Answers for the gaps inside one line; a line can have very many, where columns stand at staggered heights.
class LineGapQuestions {
 public:
  LineGapQuestions(const ColumnContext& context, const ColumnTextLine& line, ElementSpan elements)
      : context_(context),
        line_(line),
        elements_(elements),
        reads_on_(!elements.empty() && AreAllJoinedByKnownGaps(context, line.index_set)),
        is_fraction_(reads_on_ && IsFractionLikeGroup(context, elements)) {}

  const ColumnTextLine& line() const { return line_; }

  // Whether the two bands beside a gap are one.
  bool BelongToOneLine(const ColumnBlock& column, const CJXQDFLR_FloatRange& both_bands) {
    // A fraction is judged for the line as a whole, so all its gaps are closed without a look at
    // the bands.
    if (is_fraction_) return true;
    const bool is_full = context_.edition() == Edition::Full;
    // Only the bands that meet the two beside the gap are judged, not the whole column. The full
    // edition looks at text alone, the lite one at everything in the profile.
    CJXQDFLR_RangeList bands = RangesMeeting(is_full ? column.text_profile : column.profile, both_bands);
    // The bands must run in the same direction as the line's rows, which are compared with them
    // one by one, and the test for reading aids takes the last band as the base text.
    bands.forward = context_.text_extents.y.forward;
    if (reads_on_ && (HasSmallPieces(bands) || IsRubyBandGroup(context_, elements_, bands))) return true;
    return is_full ? AreBandsOneLine(bands)
                   : AreAllWrittenAround(bands) && AreRowsStaggered(context_, line_, bands);
  }

 private:
  bool HasSmallPieces(const CJXQDFLR_RangeList& bands) {
    // The cheaper test of the bands comes first; the rows of words are looked for only if it
    // succeeds, and once per line.
    if (!AreLineWithSmallPieces(context_, elements_, bands)) return false;
    if (!holds_rows_of_words_) holds_rows_of_words_ = HoldsRowsOfWords(context_, line_);
    return !*holds_rows_of_words_;
  }

  bool AreBandsOneLine(const CJXQDFLR_RangeList& bands) {
    if (bands.Count() < 2) return false;
    if (!rows_) rows_ = FindLineRows(context_, line_);
    // The rows were found without the bands, so agreement between the two is real evidence: there
    // must be as many of each, and they must match pairwise. A larger sign beside them speaks
    // against one line, as the small rows are then likely lines of their own.
    return rows_->are_stacked && rows_->clusters.Count() == bands.Count() &&
           RangeListsCorrespond(rows_->clusters, bands, Counts::kMustBeEqual, 0.55f, Unmatched::kRefused) &&
           !StandsLargeItemBeside(line_, bands);
  }

  // Whether the order of writing allows that the whole line lies in these bands. In a line with many bands it
  // seldom does, and the rows need not be put together.
  bool AreAllWrittenAround(const CJXQDFLR_RangeList& bands) {
    if (by_height_.empty()) {
      for (const CJXQDFLR_ContentElement* element : line_.elements) {
        by_height_.emplace_back(BoxOf(context_, *element).Vertical().Center(), PageObjectOf(*element));
      }
      std::ranges::sort(by_height_, {}, &Piece::first);
    }
    CJXQDFLR_IntRange in_bands;
    for (const CJXQDFLR_FloatRange& band : bands) {
      // The pieces are sorted by their middles, so each band costs one search and a walk over its
      // own pieces instead of a pass over the whole line. The small allowance on both sides
      // absorbs rounding.
      for (auto piece = std::ranges::lower_bound(by_height_, band.lo - kEpsilon, {}, &Piece::first);
           piece != by_height_.end() && piece->first <= band.hi + kEpsilon; ++piece) {
        in_bands.Union(piece->second);
      }
    }
    return in_bands.Contains(line_.index_range);
  }

  using Piece = std::pair<float, CJXQDFLR_IntRange>;

  const ColumnContext& context_;
  const ColumnTextLine& line_;
  const ElementSpan elements_;
  // The order of these two matters: members are initialised as declared, and `is_fraction_` reads
  // `reads_on_`.
  const bool reads_on_, is_fraction_;
  std::optional<LineRows> rows_;
  std::optional<bool> holds_rows_of_words_;
  std::vector<Piece> by_height_;  // their middles
};

}  // namespace

ElementsByLine::ElementsByLine(const ColumnContext& context, ElementSpan elements) {
  for (CJXQDFLR_ContentElement* element : elements) {
    for (const ColumnTextLine& line :
         CollectLinesOverlappingSpan(context, BoxOf(context, *element).Vertical())) {
      // An element that reaches over several lines is listed under each of them. Within a line the
      // elements keep the order in which they were given.
      elements_[line.index].push_back(element);
    }
  }
}

const ColumnTextLine* LineAround(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  const CJXQDFLR_RangeList& lines = context.text_extents.y;
  const int index = IndexOfRangeHolding(lines, gap);
  // The index of the range serves as the index of the line, so the vertical extents and the lines
  // of the context must stay parallel.
  return index < 0 ? nullptr : &context.lines[index];
}

void CloseInLineBandGaps(const ColumnContext& context, ColumnBlock& column) {
  std::optional<ElementsByLine> elements;
  std::optional<LineGapQuestions> questions;
  std::vector<int> closed;
  CJXQDFLR_RangeList* const text_profiles[] = {&column.text_profile, &column.main_text_profile};
  std::vector<int> closed_text[2];

  for (const RangeGap& gap : Gaps(column.profile)) {
    const ColumnTextLine* line = LineAround(context, gap.range);
    if (!line) continue;
    if (!elements) elements.emplace(context, column.elements);
    // The gaps are walked in order, so those of one line follow each other and it is enough to
    // keep the answers for the current line. The view passed here points into `elements`, which is
    // therefore declared first and destroyed last.
    if (!questions || &questions->line() != line) questions.emplace(context, *line, elements->Of(*line));
    if (!questions->BelongToOneLine(column, gap.before.United(gap.after))) continue;

    closed.push_back(gap.index);
    for (int i = 0; i < 2; ++i) {
      const CJXQDFLR_RangeList& profile = *text_profiles[i];
      const int text_gap = IndexOfGapHolding(profile, gap.range);
      // A text profile leaves out what is not text, so its gap can be wider than the one in the
      // full profile and reach into the next line. It is closed only if it lies within this line.
      if (text_gap >= 0 && line->extent.Contains(profile.GapAt(text_gap))) closed_text[i].push_back(text_gap);
    }
  }
  RangeListMergeAtGaps(column.profile, closed);
  for (int i = 0; i < 2; ++i) RangeListMergeAtGaps(*text_profiles[i], closed_text[i]);
}

void JoinContinuedLineBands(const ColumnContext& context, ColumnBlock& column) {
  const CJXQDFLR_RangeList& bands = GapContextRangesForAxis(context, Axis::Y);
  const ColumnStrips& columns = GapContextStrips(context, Axis::X);
  const auto is_mostly_graphic = [&](const ColumnTextLine& line) {
    return GraphicElementShare(line.elements, line.font_size, /*recognised_only=*/true) > 0.66f;
  };

  std::vector<int> closed;
  for (const RangeGap& gap : Gaps(column.profile)) {
    if (!bands.ContainsRange(gap.range)) continue;
    const ColumnTextLine* a = FindSingleLineOverlappingSpan(context, gap.before);
    const ColumnTextLine* b = FindSingleLineOverlappingSpan(context, gap.after);
    // A gap inside a single line is not decided here; the two sides must be different lines, each
    // of them clearly found and only one line thick.
    if (!a || !b || a == b || !LineIsOneLineThick(context, *a) || !LineIsOneLineThick(context, *b)) continue;
    // Both lines must enter the column and at least one must go on beyond it. If both end within
    // it, other columns can say nothing about them.
    if (!RangesOverlap(a->cross_extent, column.extent, Touching::DoesNotCount) ||
        !RangesOverlap(b->cross_extent, column.extent, Touching::DoesNotCount) ||
        (column.extent.Contains(a->cross_extent) && column.extent.Contains(b->cross_extent))) {
      continue;
    }
    if (!AreAllJoinedByKnownGaps(context, a->index_set) || !AreAllJoinedByKnownGaps(context, b->index_set)) {
      continue;
    }
    const std::span<const ColumnBlock> crossed =
        columns.Over(a->cross_extent.United(b->cross_extent), Touching::DoesNotCount);
    // Another column that the lines cross must cover the gap with a single band; this is the
    // actual evidence that the two belong together.
    const bool are_joined_there = std::ranges::any_of(
        crossed, [&](const ColumnBlock& other) { return other.profile.ContainsRange(gap.range); });
    if (!are_joined_there) continue;
    if (context.edition() == Edition::Full && (is_mostly_graphic(*a) || is_mostly_graphic(*b))) continue;
    closed.push_back(gap.index);
  }
  RangeListMergeAtGaps(column.profile, closed);
}

bool IsRubyBandGroup(const ColumnContext& context, ElementSpan elements, const CJXQDFLR_RangeList& bands) {
  const float unit = GetContextMinUnit(context);
  // The gap tested is the one directly above the last band, since reading aids stand close to
  // their text. With a unit of 10 it may be at most 3.5 wide.
  if (elements.empty() || bands.Count() < 2 || bands.Count() > 3 ||
      bands.GapAt(bands.GapCount() - 1).Length() > 0.35f * unit) {
    return false;
  }

  const CJXQDFLR_FloatRange base_text = bands.Back();
  const CJXQDFLR_FloatRange aids = bands.Count() == 3 ? bands.At(0).United(bands.At(1)) : bands.At(0);
  ElementList upper, lower;
  CJXQDFLR_IntRange upper_indices, lower_indices;
  for (CJXQDFLR_ContentElement* element : elements) {
    // Whatever is not wholly within the upper bands counts as base text, including an element that
    // reaches across both.
    const bool is_upper = aids.Contains(BoxOf(context, *element).Vertical());
    (is_upper ? upper : lower).push_back(element);
    (is_upper ? upper_indices : lower_indices).Union(PageObjectOf(*element));
  }

  // How sure the characters must be depends on how much the sizes and the painting order say.
  const float height = aids.Length();
  const float usual_height = std::min(base_text.Length(), unit);
  const bool is_one_line = base_text.Length() < 1.25f * unit;
  float least_share;
  if (height < 0.5f * usual_height && is_one_line) {
    least_share = 0.5f;
  } else if (upper_indices.Intersects(lower_indices) ||
             AreRangesJoinableByGap(context, upper_indices, lower_indices)) {
    least_share = 0.66f;
  } else if (context.edition() == Edition::Full && height < 0.66f * usual_height && is_one_line) {
    least_share = 1;
  } else {
    return false;
  }

  // The comparisons below are strict, so the limit lies a little lower; otherwise a required share
  // of 1 could never be reached.
  const float limit = least_share - kEpsilon;
  if (AverageOverElementsBy(upper, IsNonSpacingMarkOrHiragana).share > limit) return true;
  // The other form of reading aid is small Latin letters over Chinese characters. It is accepted
  // only with a single upper band, and both sides must hold the right characters.
  return bands.Count() == 2 && height < 0.75f * base_text.Length() &&
         AverageOverElementsBy(upper, IsLatinLowercaseChar).share > limit &&
         AverageOverElementsBy(lower, IsCjkScriptChar).share > limit;
}

bool AreLineWithSmallPieces(const ColumnContext& context, ElementSpan elements,
                            const CJXQDFLR_RangeList& bands) {
  const float unit = GetContextMinUnit(context);
  const float small = 0.6f * unit;
  if (bands.Count() < 2 || bands.Count() > 3 || bands.Extent().Length() > 1.8f * unit) return false;
  const float longest = bands.ExtremeLength(Extreme::kLargest);
  const float shortest = bands.ExtremeLength(Extreme::kSmallest);
  if (shortest > small || bands.ExtremeGap(Extreme::kLargest) > small) return false;
  // With three bands, one must stand out as the line itself. If the shortest is 4 high, the
  // longest must be at least 6; three bands of about equal height are rather three rows.
  if (bands.Count() == 3 && longest < std::min(1.5f * shortest, shortest + 0.35f * unit)) return false;

  CJXQDFLR_RangeList pieces = bands;
  pieces.RemoveAt(bands.ExtremeLengthIndex(Extreme::kLargest));
  const float largest_piece = pieces.ExtremeLength(Extreme::kLargest);
  if (largest_piece > small) return false;
  // Pieces this low are accepted whatever they hold. With a unit of 10 and a main band 8 high,
  // that goes for pieces up to 3.5; higher ones, up to 6, are judged by their characters.
  if (largest_piece <= 0.35f * unit && largest_piece <= 0.5f * longest) return true;

  ElementList in_pieces;
  for (CJXQDFLR_ContentElement* element : elements) {
    if (RangeListAnyOverlaps(pieces, BoxOf(context, *element).Vertical(), Touching::Counts)) {
      in_pieces.push_back(element);
    }
  }
  // Without any element in the pieces there are no characters to judge by, and the bands stay
  // apart.
  return !in_pieces.empty() && AverageOverElementsBy(in_pieces, IsDigitMathLowerOrPunctChar).share >= 0.75f;
}

}  // namespace layout::ColumnSplit
