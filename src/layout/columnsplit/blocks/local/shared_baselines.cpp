/*
 * Compares the rows of pieces that stand side by side in a band, in a different way for each
 * edition. FindSharedBaselines turns away blocks that are no divided band and then chooses. Full
 * goes through the pieces at the probe pair by pair: PieceRows gathers the line rows and, when
 * asked, the baseline rows of a piece, which are matched against the text or graphics of its
 * neighbour. Lite piles up the rows of the pieces and, where they disagree or grow too high, looks
 * at the text lines across them all.
 */
#include "layout/columnsplit/blocks/local/shared_baselines.h"

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/elements/text/element_texts.h"
#include "layout/framework/characters/character_sets.h"

namespace layout::ColumnSplit {
namespace {

constexpr float kMostChars = 0.75f;

bool RowsCorrespond(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b, float ratio) {
  return RangeListsCorrespond(a, b, Counts::kMayDiffer, ratio, Unmatched::kAllowed);
}

// ---- Full edition: neighbouring pieces are compared

// Elements that stand on one baseline.
struct BaselineRow {
  CJXQDFLR_FloatRange extent;  // across the line
  // Equal to the extent at first; SelectRows widens it for a further row in a band, by 0.2 of the
  // font size on both sides.
  CJXQDFLR_FloatRange reach;   // that counts when rows are compared
  CJXQDFLR_FloatRange along;
  ElementList elements;
  mutable std::optional<bool> is_script = {};  // see IsScript
};

// Keeps references to the context and the piece, so both must outlive it. The line rows are read
// at once, the baseline rows on the first call of Rows, which DoTextRowsCorrespond skips when the
// line rows already agree.
class PieceRows {
 public:
  PieceRows(const ColumnContext& context, const ColumnBlock& piece)
      : context_(context), piece_(piece), unit_(GetContextMinUnit(context)) {
    line_rows_ = ItemRowsInRange(context, piece.cross_extent, piece.extent);
    if (!IsBelowOneAndQuarterOf(unit_, line_rows_.ExtremeLength(Extreme::kLargest))) line_rows_.Clear();
  }

  const ColumnBlock& piece() const { return piece_; }
  // Those of its lines; empty where they are higher than one line of text.
  const CJXQDFLR_RangeList& LineRows() const { return line_rows_; }
  // By the baselines of its elements, the highest first; empty where these say nothing.
  const std::vector<BaselineRow>& Rows() const {
    if (!rows_) rows_ = FindRows();
    return *rows_;
  }

  // Tries three readings in turn: one thin rule that touches a single row, the graphics as they
  // stand, and the graphics shortened at both ends. Line rows are preferred; the reach of the
  // baseline rows stands in when there are none.
  bool StandsOnGraphicsOf(const ColumnBlock& other) const {
    CJXQDFLR_RangeList rows = line_rows_;
    if (rows.IsEmpty()) {
      for (const BaselineRow& row : Rows()) rows.InsertRange(row.reach);
    }
    if (rows.IsEmpty()) return false;
    const CJXQDFLR_RangeList graphics = GraphicsAndRulesOf(other);
    if (rows.Count() == 1 && graphics.Count() == 1 &&
        graphics.TotalLength() < std::min(3.0f, 0.25f * unit_) &&
        RangesOverlap(graphics.At(0), rows.At(0), Touching::Counts)) {
      return true;  // a thin rule beside a row
    }
    if (RowsCorrespond(rows, graphics, 0.5f)) return true;
    CJXQDFLR_RangeList shrunk;
    for (const SharedElements* elements : {&other.graphic_elements, &other.line_elements}) {
      for (const CJXQDFLR_ContentElement* element : *elements) {
        const CJXQDFLR_FloatRange extent = BoxOf(context_, *element).Vertical();
        // Graphics that overlap a little would fuse into one row. A height of 10 loses 2 at both
        // ends, a height of 20 the capped 2.5, so slight overlaps come apart.
        const float margin = std::min(0.2f * extent.Length(), 2.5f);
        shrunk.InsertRange(extent.Deflate(margin, margin));
      }
    }
    return !shrunk.IsEmpty() && RowsCorrespond(rows, shrunk, 0.5f);
  }

  // Raised or lowered digits and signs.
  bool IsScript(const BaselineRow& row) const {
    if (!row.is_script) row.is_script = HasScriptPlace(row) && HasScriptChars(row);
    return *row.is_script;
  }

 private:
  // The row must be low and off the middle of a single text line. With font size 12 and char width
  // 10 it may be 9 high at most, the smaller of 10 - 1 and 0.75 * 12.
  bool HasScriptPlace(const BaselineRow& row) const {
    const ColumnTextLine* line = FindSingleLineOverlappingSpan(context_, row.extent);
    return line && row.extent.Length() <= std::min(line->char_width - 1, 0.75f * line->font_size) &&
           !row.extent.ContainsValue(line->extent.Center());
  }
  static bool HasScriptChars(const BaselineRow& row) {
    return AverageOverElementsBy(row.elements, IsDigitMathLowerOrPunctChar).share >= kMostChars;
  }

  std::vector<BaselineRow> FindRows() const {
    const float size = piece_.font_size < 1 ? unit_ : piece_.font_size;
    CJXQDFLR_RangeList baselines(/*forward=*/false);
    for (const CJXQDFLR_ContentElement* element : piece_.text_elements) {
      baselines.InsertRange(CJXQDFLR_FloatRange::At(BoxOf(context_, *element).bottom));
    }
    // Lower edges closer than 0.6 of the size become one baseline: at size 10, edges at 100 and
    // 105 are joined, while 100 and 107 stay two rows.
    RangeListCloseGapsBelow(baselines, 0.6f * size);

    std::vector<BaselineRow> rows(baselines.Count());
    CJXQDFLR_RangeList bands(/*forward=*/false);
    for (CJXQDFLR_ContentElement* element : piece_.text_elements) {
      const CJXQDFLR_Rect box = BoxOf(context_, *element);
      const int found = IndexOfRangeHolding(baselines, CJXQDFLR_FloatRange::At(box.bottom));
      if (found < 0) continue;
      BaselineRow& row = rows[found];
      row.extent.Union(box.Vertical());
      row.along.Union(box.Horizontal());
      row.elements.push_back(element);
    }
    for (BaselineRow& row : rows) {
      row.reach = row.extent;
      bands.InsertRange(row.extent);
    }

    std::vector<BaselineRow> selected;
    for (const CJXQDFLR_FloatRange& band : bands) {
      std::vector<BaselineRow*> in_band;
      for (int i = 0; i < baselines.Count(); ++i) {
        if (RangesOverlap(baselines.At(i), band, Touching::Counts)) in_band.push_back(&rows[i]);
      }
      if (in_band.empty()) return {};
      SelectRows(in_band, size, selected);
    }
    return selected;
  }

  // The main row of a band, and those that clearly stand above or below it.
  void SelectRows(std::span<BaselineRow* const> in_band, float size,
                  std::vector<BaselineRow>& selected) const {
    // The longest row becomes the main one, the later on a tie; a script row holds that place just
    // while no other kind turns up.
    BaselineRow* main = in_band.front();
    for (BaselineRow* row : in_band.subspan(1)) {
      if (!IsScript(*row) && (IsScript(*main) || row->along.Length() >= main->along.Length())) main = row;
    }
    selected.push_back(*main);
    // Left out are scripts, rows that share less than half the font size with the main row along
    // the line, and rows nearer to it than 0.2 of the size. They take no part in the comparison.
    for (BaselineRow* row : in_band) {
      if (row == main || IsScript(*row) || row->along.Intersection(main->along).Length() < 0.5f * size)
        continue;
      const CJXQDFLR_FloatRange widened = row->extent.Inflated(0.2f * size, 0.2f * size);
      if (RangesOverlap(widened, main->extent, Touching::DoesNotCount)) continue;
      row->reach = widened;
      selected.push_back(*row);
    }
  }

  const ColumnContext& context_;
  const ColumnBlock& piece_;
  const float unit_;
  CJXQDFLR_RangeList line_rows_;
  mutable std::optional<std::vector<BaselineRow>> rows_;
};

// Whether each row of one piece meets at most one of the other, and then clearly.
bool DoBaselineRowsPairUp(const PieceRows& a, const PieceRows& b) {
  constexpr float kHair = 1.5f;  // points
  auto other = b.Rows().begin();
  const auto end = b.Rows().end();
  int overlaps = 0, matches = 0;
  for (const BaselineRow& row : a.Rows()) {
    for (; other != end; ++other) {
      if (row.reach.lo > other->reach.hi) {
        overlaps = matches = 0;
        break;
      }
      // Here a row of b stands above the current row and none of a has met it, so the pieces do
      // not pair up.
      if (row.reach.hi < other->reach.lo) return false;
      const float common = row.reach.Intersection(other->reach).Length();
      const float shorter = std::min(row.reach.Length(), other->reach.Length());
      // For rows 10 high, 4 in common is an overlap (over 2) but no match (not over 5) and ends
      // the test, unless one of the two is a script. A common strip of 1 counts as neither.
      const bool is_overlap = common > std::max(0.2f * shorter, kHair);
      const bool is_match =
          common > 0 && (common > 0.5f * shorter || (is_overlap && (a.IsScript(row) || b.IsScript(*other))));
      overlaps += is_overlap;
      matches += is_match;
      if (overlaps > 1 || matches > 1 || (is_overlap && !is_match)) return false;
    }
  }
  return true;
}

bool DoTextRowsCorrespond(const PieceRows& a, const PieceRows& b) {
  if (!a.LineRows().IsEmpty() && !b.LineRows().IsEmpty() &&
      RowsCorrespond(a.LineRows(), b.LineRows(), 0.5f)) {
    return true;
  }
  return !a.Rows().empty() && !b.Rows().empty() && DoBaselineRowsPairUp(a, b);
}

// Without text on either side, graphics are compared with graphics; with text on one side, its
// rows must fit the graphics of the other. With text on both, the text must agree, and graphics in
// either piece must also fit the rows of the other.
bool AreSubBlocksBaselineAligned(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b) {
  if (!a.extent.IsValid() || !b.extent.IsValid()) return false;
  const bool a_has_text = !IsWithoutText(a), b_has_text = !IsWithoutText(b);
  if (!a_has_text && !b_has_text) return RowsCorrespond(GraphicsAndRulesOf(a), GraphicsAndRulesOf(b), 0.5f);
  const PieceRows rows_a(context, a), rows_b(context, b);
  if (!b_has_text) return rows_a.StandsOnGraphicsOf(b);
  if (!a_has_text) return rows_b.StandsOnGraphicsOf(a);
  return DoTextRowsCorrespond(rows_a, rows_b) &&
         (GraphicsAndRulesOf(a).IsEmpty() || rows_b.StandsOnGraphicsOf(a)) &&
         (GraphicsAndRulesOf(b).IsEmpty() || rows_a.StandsOnGraphicsOf(b));
}

LocalAnswer CompareNeighbours(const ColumnContext& context, const ColumnBlock& band,
                              const CJXQDFLR_FloatRange& probe) {
  const int gap = IndexOfGapHolding(band.profile, probe);
  const CJXQDFLR_IntRange pieces =
      gap >= 0 ? CJXQDFLR_IntRange{gap, gap + 2} : RangeListIndexRangeOverlapping(band.profile, probe);
  if (!pieces.HasLength()) return {};
  for (int i = pieces.begin; i + 1 < pieces.end; ++i) {
    if (AreSubBlocksBaselineAligned(context, band.sub_blocks[i], band.sub_blocks[i + 1])) continue;
    // A part of a longer probe may leave out the pair.
    return {.tested = gap >= 0 ? probe : CJXQDFLR_FloatRange(), .found = false};
  }
  // A probe within a single piece compares no pair: the answer is yes, but no tested range is
  // given.
  return {.tested = pieces.Length() > 1 ? probe : CJXQDFLR_FloatRange(), .found = true};
}

// ---- Lite edition: all pieces are compared with what they cover together

// Elements of the pieces may reach a little beyond the rows.
bool DoElementsFollowPieces(const ColumnContext& context, ElementSpan elements,
                            const CJXQDFLR_RangeList& rows) {
  CJXQDFLR_RangeList whole, with_middles = rows;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_FloatRange extent = BoxOf(context, *element).Vertical();
    const float margin = 0.2f * extent.Length();
    whole.InsertRange(extent);
    with_middles.InsertRange(extent.Deflate(margin, margin));
  }
  const auto follow = [&] {
    return RangeListsCorrespond(with_middles, rows, Counts::kMustBeEqual, 0.55f, Unmatched::kRefused);
  };
  if (follow()) return true;
  // An element whose middle misses the rows adds a range of its own and spoils the count. With
  // rows 0-10 and 20-30, an element from 9 to 19 adds 11-17; inserting its full extent joins it to
  // the first row and leaves two. Extents that hold a whole gap are left out, as they would fuse
  // two rows.
  for (const CJXQDFLR_FloatRange& range : whole) {
    const bool holds_gap = std::any_of(Gaps(rows).begin(), Gaps(rows).end(),
                                       [&](const RangeGap& gap) { return range.Contains(gap.range); });
    if (!holds_gap) with_middles.InsertRange(range);
  }
  return follow();
}

// A row may be higher than a line if raised and lowered signs make it so.
bool IsRowOfOneLine(const ColumnContext& context, std::span<const ColumnTextLine> lines,
                    const CJXQDFLR_FloatRange& row, const CJXQDFLR_FloatRange& span) {
  const float unit = GetContextMinUnit(context);
  if (row.Length() > 2 * unit) return false;
  if (IsBelowOneAndQuarterOf(unit, row.Length())) return true;

  ElementList elements;
  float size = 0;
  for (const ColumnTextLine& line : lines) {
    if (!RangesOverlap(line.extent, row, Touching::DoesNotCount) ||
        !RangesOverlap(line.cross_extent, span, Touching::DoesNotCount)) {
      continue;
    }
    const ElementList inside = ElementsOver(context, line.elements, span, Axis::X);
    elements.insert(elements.end(), inside.begin(), inside.end());
    const float line_size = GetLineFontSize(context, line).value_or(line.font_size);
    if (std::fabs(line_size - row.Length()) < std::fabs(size - row.Length())) size = line_size;
  }
  ElementList scripts;
  CJXQDFLR_FloatRange main, tops, bottoms, centres;
  for (CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_FloatRange extent = BoxOf(context, *element).Vertical();
    // Smaller elements that miss the row's middle are set aside, so that they do not stretch
    // `main`; at least 0.75 of their characters must then pass the same test as for scripts in the
    // Full edition.
    if (GetElementCachedValue(context, *element) < size - 1 && !extent.ContainsValue(row.Center())) {
      scripts.push_back(element);
      continue;
    }
    main.Union(extent);
    tops.AddValue(extent.hi);
    bottoms.AddValue(extent.lo);
    centres.AddValue(extent.Center());
  }
  if (!scripts.empty() && AverageOverElementsBy(scripts, IsDigitMathLowerOrPunctChar).share < kMostChars) {
    return false;
  }
  // Nearly equal tops, bottoms or centres are enough for one line. With unit 10, elements 13 and 9
  // high on one baseline exceed 12.5 together, but their bottoms differ by 0, which is under 3, so
  // the row passes.
  return !(main.Length() >= 1.25f * unit &&
           std::min({tops.Length(), bottoms.Length(), centres.Length()}) >= 0.3f * unit);
}

LocalAnswer CompareTogether(const ColumnContext& context, const ColumnBlock& band,
                            const CJXQDFLR_FloatRange& probe) {
  // The probe is widened to the whole pieces it meets, or to both pieces beside its gap, and the
  // answer is given for that range.
  CJXQDFLR_FloatRange tested = RangeListSpanOverlapping(band.profile, probe);
  if (!tested.IsValid()) {
    const int gap = IndexOfGapHolding(band.profile, probe);
    if (gap < 0) return {};
    tested = band.profile.At(gap).United(band.profile.At(gap + 1));
  }

  CJXQDFLR_RangeList rows;
  CJXQDFLR_FloatRange across, span;
  ElementList elements;
  bool are_aligned = true;
  for (const ColumnBlock& piece : band.sub_blocks) {
    if (!RangesOverlap(piece.extent, tested, Touching::DoesNotCount)) continue;
    are_aligned = are_aligned && (rows.IsEmpty() || RowsCorrespond(rows, piece.profile, 0.55f));
    if (are_aligned) rows.AddAll(piece.profile);
    across.Union(piece.cross_extent);
    span.Union(piece.extent);
    elements.insert(elements.end(), piece.elements.begin(), piece.elements.end());
  }
  const float unit = GetContextMinUnit(context);
  if (are_aligned && IsBelowOneAndQuarterOf(unit, rows.ExtremeLength(Extreme::kLargest)))
    return {tested, true};

  // Reached when the pieces disagree or their united rows are too high. Raised signs can cause
  // either, so the rows of the lines across all pieces get the last word.
  const std::span<const ColumnTextLine> lines = CollectLinesOverlappingSpan(context, across);
  const CJXQDFLR_RangeList line_rows = ItemRowsInRange(context, across, span);
  return {tested,
          !line_rows.IsEmpty() &&
              IsRowOfOneLine(context, lines, RangeListExtremeRange(line_rows, Extreme::kLargest), span) &&
              DoElementsFollowPieces(context, elements, line_rows)};
}

}  // namespace

LocalAnswer FindSharedBaselines(const ColumnContext& context, const ColumnBlock& band,
                                const CJXQDFLR_FloatRange& probe) {
  if (band.axis != Axis::Y || Divided(context, band).sub_blocks.empty()) return {};
  return context.edition() == Edition::Full ? CompareNeighbours(context, band, probe)
                                            : CompareTogether(context, band, probe);
}

}  // namespace layout::ColumnSplit
