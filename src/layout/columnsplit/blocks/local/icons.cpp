// A small picture beside text, such as a bullet, a check box or a symbol: the blank between the two divides
// no columns.

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/blocks/local/local_checks.h"
#include "layout/columnsplit/blocks/local/local_contents.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/figures/figure_block.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/elements/element_access.h"

namespace layout::ColumnSplit {
namespace {

constexpr float kWidestIcon = 6.5f;  // in units of the region

// Counts must be equal and unmatched ranges are refused, so callers choose only how closely the
// ranges must agree.
bool DoProfilesMatch(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b, float ratio) {
  return RangeListsCorrespond(a, b, Counts::kMustBeEqual, ratio, Unmatched::kRefused);
}

// A search for one probe. Run picks the route by the number of lines, the Find methods return the
// icon's range or an invalid one, and Add collects the valid ones. It holds references to the
// context and the block, so both must outlive it.
class IconSearch {
 public:
  IconSearch(const ColumnContext& context, const ColumnBlock& block)
      : context_(context),
        block_(block),
        is_full_(context.edition() == Edition::Full),
        unit_(GetContextMinUnit(context)),
        speck_(std::min(0.2f * unit_, 2.0f)) {}

  // Whether there are icons at the place; `icons` and `judged` say where.
  bool Run(const CJXQDFLR_FloatRange& probe) {
    const std::span<const ColumnTextLine> lines = CollectLinesOverlappingSpan(context_, block_.extent);
    // Here line_ is still null. The single-line methods below read through it without a check, so
    // they may be reached only after it is set.
    if (lines.size() != 1) return IsIconBesideEachLine(lines, probe);
    line_ = &lines.front();
    return FindInLine(probe) || FindBesideGap(probe);
  }

  CJXQDFLR_RangeList icons;
  // Set on some refusals as well, so that a no can be remembered for the range that was looked at.
  // It stays null where nothing was settled.
  CJXQDFLR_FloatRange judged;

 private:
  using Piece = const ColumnBlock;

  // Turns an invalid range into false, which lets callers chain the searches with || and stop at
  // the first hit.
  bool Add(const CJXQDFLR_FloatRange& icon) {
    if (!icon.IsValid()) return false;
    icons.InsertRange(icon);
    return true;
  }

  // The pieces over a range, without those that `touching` leaves out.
  std::span<Piece> PiecesOver(const CJXQDFLR_FloatRange& range, Touching touching) const {
    // The indices come from the profile but select sub-blocks, so the two must have the same order
    // and number.
    const CJXQDFLR_IntRange indices = IndicesOver(block_.profile, range, touching);
    return std::span<Piece>(block_.sub_blocks).subspan(indices.begin, indices.Length());
  }

  // ---- Several lines, with a bullet in front of each

  bool IsIconBesideEachLine(std::span<const ColumnTextLine> lines, const CJXQDFLR_FloatRange& probe) {
    // The probe must lie in a gap with text on just one side. The other side is taken as the
    // marks, and it must share baselines with the text.
    const int gap = GapHolding(probe);
    if (lines.empty() || gap < 0) return false;
    const Piece &before = block_.sub_blocks[gap], &after = block_.sub_blocks[gap + 1];
    // Equal answers mean text on both sides or on neither, so no side can be the marks.
    if (before.text_profile.IsEmpty() == after.text_profile.IsEmpty()) return false;
    const Piece& marks = before.text_profile.IsEmpty() ? before : after;
    // One element for each line: three lines need exactly three marks.
    if (marks.graphic_profile.IsEmpty() || marks.elements.size() != lines.size()) return false;

    const CJXQDFLR_RangeList texts = BuildLineRangesInSpan(context_, block_.extent);
    CJXQDFLR_FloatRange span = RangeListSpanOverlapping(texts, before.extent.United(after.extent));
    // The text around the gap has to lie within a single range of the lines' text.
    if (!texts.ContainsRange(span)) return false;
    // The marks may stand outside the text, so they join the span only after the check above.
    span.Union(marks.extent);
    if (!Recognize(context_, block_, LocalQuestion::kSharedBaselines, span)) return false;
    // Set only on success: the refusals above leave it null and are not kept.
    judged = span;
    return Add(marks.extent);
  }

  // ---- One line

  bool FindInLine(const CJXQDFLR_FloatRange& probe) {
    // Widened from the probe to all content it meets, which is also the range the answer will hold
    // for.
    judged = RangeListSpanOverlapping(block_.profile, probe);
    if (!judged.IsValid()) return false;
    // Graphics with less than a speck between them are tried as one. All of them are tried, so
    // several icons can be collected, and the two other searches run only when none was.
    for (const CJXQDFLR_FloatRange& graphic :
         WithoutGapsBelow(RangesMeeting(block_.graphic_profile, judged), speck_)) {
      Add(FindIconPiece(graphic));
    }
    return !icons.IsEmpty() || Add(FindSquareMark(probe)) || Add(FindFigureIcon(probe));
  }

  // Tries the pieces on both sides of the gap, beginning with the pair as a whole. Unlike
  // FindInLine, it answers for both pieces and the gap together.
  bool FindBesideGap(const CJXQDFLR_FloatRange& probe) {
    const int gap = GapHolding(probe);
    if (gap < 0) return false;
    const Piece &before = block_.sub_blocks[gap], &after = block_.sub_blocks[gap + 1];
    const CJXQDFLR_FloatRange both = before.extent.United(after.extent);
    if (Add(FindIconOfPair(before, after)) || FindInLine(both)) {
      // FindInLine has set its own range by now, so the range of the pair is put back, here and
      // after a miss.
      judged = both;
      return true;
    }
    judged = both;
    if (Add(FindSquareMark(before.extent))) return true;
    // The picture is expected in front, with a single range of text after the gap.
    if (after.text_profile.Count() == 1 && Add(FindSmallFigure(before))) return true;
    // Full looks for the picture behind the gap as well. At font size 10, a small figure there
    // needs a gap narrower than 25.
    if (is_full_) {
      const float gap_width = FloatRangeGapBetween(before.extent, after.extent).Length();
      if (Add(FindSquareMark(after.extent)) ||
          (2.5f * block_.font_size > gap_width && before.text_profile.Count() == 1 &&
           Add(FindSmallFigure(after)))) {
        return true;
      }
    }
    // The weakest evidence comes last, and only for pieces that follow on from each other in the
    // flow.
    return AreRangesJoinedInFlow(context_, before.index_range, after.index_range) &&
           Add(FindFigureIcon(both));
  }

  // A graphic that belongs to a phrase of the line.
  CJXQDFLR_FloatRange FindIconPiece(const CJXQDFLR_FloatRange& graphic) {
    const float height = line_->extent.Length();
    const float widest = kWidestIcon * unit_;
    if (!IsBelowOneAndQuarterOf(unit_, height) || block_.extent.Length() > std::min(widest, 4.5f * height)) {
      return {};
    }
    const CJXQDFLR_FloatRange icon = RangeListSpanOverlapping(block_.graphic_profile, graphic);
    if (!icon.HasLength()) return {};
    CJXQDFLR_FloatRange span;
    CJXQDFLR_RangeList rows;
    // Pieces that merely touch the graphic count too, so whatever adjoins it must also fit into
    // the phrase and the size limit.
    for (const Piece& piece : PiecesOver(graphic, Touching::Counts)) {
      span.Union(piece.extent);
      rows.AddAll(piece.profile);
    }
    // Either one phrase holds the whole span, or the line reads on and the icon touches its extent
    // or is narrow enough.
    const bool belongs_to_text =
        GetLinePhraseSegments(context_, *line_).ContainsRange(span) ||
        (LineHasRObjSucInlineGap(context_, *line_) &&
         (RangesOverlap(line_->cross_extent, icon, Touching::Counts) || icon.Length() < widest));
    const bool is_compact = rows.ExtremeGap(Extreme::kLargest) <= speck_ && rows.Extent().Length() <= widest;
    return belongs_to_text && is_compact ? icon : CJXQDFLR_FloatRange();
  }

  // Of two pieces in the same rows, the one that is a picture.
  CJXQDFLR_FloatRange FindIconOfPair(const Piece& a, const Piece& b) {
    const float widest = kWidestIcon * unit_;
    const bool is_graphic_a = !a.graphic_profile.IsEmpty(), is_graphic_b = !b.graphic_profile.IsEmpty();
    // At least one side needs a graphic, and both must occupy nearly the same rows.
    if ((!is_graphic_a && !is_graphic_b) || !DoProfilesMatch(a.profile, b.profile, 0.75f)) return {};
    // A piece that is part of a phrase is measured with the whole phrase, so a fragment of long
    // text does not pass as narrow.
    const auto with_phrases = [&](const Piece& piece) {
      return piece.extent.United(
          RangeListSpanOverlapping(GetLinePhraseSegments(context_, *line_), piece.extent));
    };
    const CJXQDFLR_FloatRange span_a = with_phrases(a), span_b = with_phrases(b);
    if (span_a.Length() > widest && span_b.Length() > widest) return {};

    // If only one piece has graphics, it is the icon. If both have, the narrower one is, and the
    // first on a tie.
    const bool is_a = is_graphic_a != is_graphic_b ? is_graphic_a : span_a.Length() <= span_b.Length();
    const Piece& icon = is_a ? a : b;
    const float width = (is_a ? span_a : span_b).Length(), height = icon.cross_extent.Length();
    if (width < speck_ || width > widest) return {};
    const bool is_compact = icon.profile.ExtremeGap(Extreme::kLargest) < speck_ && height < widest;
    // A picture that is too high or has gaps can still pass if its parts match the rows of the
    // text beside it.
    if (!is_compact && !HasRowsOfText(icon, is_a ? span_b : span_a)) return {};
    if (height < speck_ && width > 3 * height) return {};  // a rule
    // The graphics' own range is returned, not that of the phrase used for measuring.
    return RangeListSpanOverlapping(block_.graphic_profile, icon.extent);
  }

  // A picture in several parts, one for each row of the text beside it.
  bool HasRowsOfText(const Piece& icon, const CJXQDFLR_FloatRange& text) const {
    // A single part has no rows to compare, and a part as high as the widest icon is too large for
    // a mark.
    if (icon.profile.Count() < 2 || icon.profile.ExtremeLength(Extreme::kLargest) >= kWidestIcon * unit_) {
      return false;
    }
    CJXQDFLR_RangeList rows(icon.profile.forward);
    CollectLineItemProfilesInSpan(*line_, text, rows);
    return !rows.IsEmpty() && DoProfilesMatch(rows, icon.profile, 0.55f);
  }

  // A check box, or a rule as short as it is thick.
  CJXQDFLR_FloatRange FindSquareMark(const CJXQDFLR_FloatRange& place) {
    // Finds the one piece that holds the place and accepts its rule if it is about square or, in
    // Full, if the piece is a small ruled box.
    const CJXQDFLR_FloatRange content = RangeListSpanOverlapping(block_.profile, place);
    const CJXQDFLR_FloatRange mark = RangeListSpanOverlapping(block_.line_profile, place);
    if (!(content.Length() >= speck_) || !mark.HasLength() || mark.Length() < speck_) return {};
    // The content must lie within a single range of the profile, since its index picks the piece
    // to examine.
    const int index = IndexOfRangeHolding(block_.profile, content);
    if (index < 0) return {};
    const ColumnBlock& piece = block_.sub_blocks[index];
    const float height = piece.cross_extent.Length();
    if (height < speck_ || piece.line_profile.Count() != 1 || piece.profile.Count() != 1) return {};

    const float thickness = piece.line_profile.TotalLength();
    if (IsBelowOneAndQuarterOf(line_->font_size, content.Length()) &&
        IsBelowOneAndQuarterOf(line_->font_size, height) && thickness > speck_ &&
        std::fabs(thickness - mark.Length()) < speck_) {
      return mark;
    }
    const bool is_boxed = is_full_ && height < 2.1f * line_->font_size && IsRuledTableBlock(context_, piece);
    return is_boxed ? mark : CJXQDFLR_FloatRange();
  }

  // A figure as high as the line, with hardly any text in it.
  CJXQDFLR_FloatRange FindFigureIcon(const CJXQDFLR_FloatRange& place) {
    // Joins the pieces over the place into one candidate, which must form a single row at most two
    // font sizes high.
    if (!IsFigureBand(context_, block_)) return {};
    CJXQDFLR_RangeList rows;
    CJXQDFLR_FloatRange span;
    ElementList elements;
    for (const Piece& piece : PiecesOver(place, Touching::DoesNotCount)) {
      // A further piece must share rows with those gathered so far. Counts may differ, so a piece
      // with fewer parts can still match.
      if (!rows.IsEmpty() &&
          !RangeListsCorrespond(rows, piece.profile, Counts::kMayDiffer, 0.55f, Unmatched::kAllowed)) {
        return {};
      }
      rows.AddAll(piece.profile);
      span.Union(piece.extent);
      elements.insert(elements.end(), piece.elements.begin(), piece.elements.end());
    }
    const float size = line_->font_size;
    if (rows.Count() > 1 || rows.Extent().Length() > 2 * size) return {};
    // Enough graphic elements settle it. Otherwise the graphics must cover 0.66 of the width, such
    // as 20 of 30, and overlap the place.
    if (GraphicElementShare(elements, size, /*recognised_only=*/false) >= 0.66f) return span;
    const CJXQDFLR_RangeList graphics = ProjectElementsOnAxis(
        context_, CollectInlineGraphicElements(elements, size, /*recognised_only=*/false), Axis::X);
    const bool fills_span = graphics.TotalLength() >= 0.66f * span.Length() &&
                            RangeListAnyOverlaps(graphics, place, Touching::DoesNotCount);
    return fills_span ? span : CJXQDFLR_FloatRange();
  }

  // Paths no larger than a character or two.
  CJXQDFLR_FloatRange FindSmallFigure(const Piece& beside) {
    // Collects the pieces under the drawing beside the gap and accepts them if they are small,
    // level with the line and mostly paths.
    const float largest = 1.8f * line_->font_size;
    const CJXQDFLR_FloatRange figure =
        RangeListSpanOverlapping(UniteRangeLists(block_.graphic_profile, block_.line_profile), beside.extent);
    // The limits are multiples of the font size, so they mean nothing when it is close to zero.
    if (line_->font_size < kEpsilon || !figure.IsValid() || figure.Length() > kWidestIcon * unit_) return {};

    CJXQDFLR_FloatRange across, along;
    CJXQDFLR_Rect paths;
    size_t element_count = 0, path_count = 0;
    for (const Piece& piece : PiecesOver(figure, Touching::DoesNotCount)) {
      across.Union(piece.cross_extent);
      along.Union(piece.extent);
      for (const CJXQDFLR_ContentElement* element : piece.elements) {
        ++element_count;
        if (element->GetKind() != ElementKind::kPath) continue;
        ++path_count;
        paths.Union(BoxOf(context_, *element));
      }
    }
    const float shorter = std::min(line_->extent.Length(), across.Length());
    // Of three elements two must be paths, and of four, three. The paths' common box must also
    // enclose all the pieces, so anything else lies within the drawing.
    const bool is_icon = across.Length() <= largest && along.Length() <= largest &&
                         line_->extent.Intersection(across).Length() >= 0.66f * shorter &&
                         path_count >= std::ceil(0.66f * element_count) &&
                         paths.Vertical().Contains(across) && paths.Horizontal().Contains(along);
    return is_icon ? figure : CJXQDFLR_FloatRange();
  }

  // Index i stands for the gap between pieces i and i + 1, and a negative one means that no gap
  // holds the place.
  int GapHolding(const CJXQDFLR_FloatRange& place) const { return IndexOfGapHolding(block_.profile, place); }

  const ColumnContext& context_;
  const ColumnBlock& block_;
  const bool is_full_;
  const float unit_;
  const float speck_;  // what is smaller is no icon, and a gap that narrow lies inside one
  const ColumnTextLine* line_ = nullptr;
};

}  // namespace

// Icons reach the block only when the search succeeds. A judged range without length is returned
// as a null range, which keeps that answer from being stored.
LocalAnswer FindIconsAt(const ColumnContext& context, const ColumnBlock& block,
                        const CJXQDFLR_FloatRange& probe) {
  IconSearch search(context, block);
  const bool found = search.Run(probe);
  if (found) block.local_answers.icons.AddAll(search.icons);
  return {search.judged.HasLength() ? search.judged : CJXQDFLR_FloatRange(), found};
}

}  // namespace layout::ColumnSplit
