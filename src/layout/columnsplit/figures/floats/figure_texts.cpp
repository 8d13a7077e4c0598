/*
 * Collects the text elements that belong to one figure. The extractor picks pieces from the lines
 * at the figure's height, then walks away from the first and the last of these lines to find
 * captions and labels beyond, and finally turns the picked pieces into elements. What was taken
 * from a line influences the next one further out, so the walks must go line by line from the
 * figure outwards. For a figure made of rules, the text inside its box is added at the end.
 */
#include "layout/columnsplit/figures/floats/figure_texts.h"

#include <algorithm>
#include <array>
#include <optional>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/relations/gap_questions.h"

namespace layout::ColumnSplit {
namespace {

constexpr auto kApart = Touching::DoesNotCount;

// What of a line belongs to the figure.
struct LinePick {
  // Compared by address when a neighbour is looked up, so it must point at the context's own line
  // and not at a copy.
  const ColumnTextLine* line;
  CJXQDFLR_RangeList pieces;  // along it
};

// Serves one figure and one call of Extract: picks_ is not emptied, so a second call would add the
// same pieces again. The context and the figure are held by reference and must outlive it.
class CJXQDFLR_FloatRltspRExtractor {
 public:
  CJXQDFLR_FloatRltspRExtractor(const ColumnContext& context, const FigureRecord& figure)
      : context_(context), figure_(figure) {}

  ElementList Extract() {
    // A line that the figure only touches counts too.
    const ColumnTextLine *first = nullptr, *last = nullptr;
    for (const ColumnTextLine& line : context_.lines) {
      if (!RangesOverlap(line.extent, figure_.extent)) continue;
      // First and last are noted even if the line yields nothing, so that the walks start at the
      // figure's edges. If no line meets the figure, neither walk takes place and the result is
      // empty.
      if (!first) first = &line;
      last = &line;
      if (auto pick = ExtractFromLine(line, Neighbour::kBefore)) picks_.push_back(std::move(*pick));
    }
    if (first) {
      ExtendBeyond(*first, Neighbour::kBefore);
      ExtendBeyond(*last, Neighbour::kAfter);
    }
    return ElementsOfPicks(picks_);
  }

 private:
  using Range = CJXQDFLR_FloatRange;
  using Pick = std::optional<LinePick>;

  const CJXQDFLR_RangeList& Pieces(const ColumnTextLine& line) { return GetLinePieces(context_, line); }

  ElementList ElementsOfPicks(const std::vector<LinePick>& picks) const {
    ElementList elements;
    for (const LinePick& pick : picks) {
      for (const Range& piece : pick.pieces) {
        const ElementList found = ElementsOver(context_, pick.line->elements, piece, Axis::X);
        elements.insert(elements.end(), found.begin(), found.end());
      }
    }
    return elements;
  }

  // Nothing when no piece within reach of the figure passes.
  template <class Test>
  Pick TakePieces(const ColumnTextLine& line, Test test) {
    const Range reach = ReachAlong(line);
    LinePick pick{&line, {}};
    for (const Range& piece : Pieces(line)) {
      // A piece that sticks out of the reach is left out whole, not clipped.
      if (reach.Contains(piece) && test(piece)) pick.pieces.InsertRange(piece);
    }
    return pick.pieces.IsEmpty() ? Pick() : Pick(std::move(pick));
  }

  Pick ExtractFromLine(const ColumnTextLine& line, Neighbour direction) {
    // Along the line, touching ends are not enough, unlike the test across the lines in Extract.
    if (!RangesOverlap(line.cross_extent, figure_.cross_extent, kApart)) return {};
    if (IsWithinFigure(line)) return TakePieces(line, [](const Range&) { return true; });
    Pick pick = RunsIntoFigure(line) ? TakeCaptionPhrase(line, direction) : TakeLabels(line, direction);
    // The fallback asks for a line that runs into the figure, so it matters only after a failed
    // search for a caption. After TakeLabels it gives nothing.
    return pick ? std::move(pick) : TakeContinuations(line, direction);
  }

  // ---- Questions about a line

  bool IsWithinFigure(const ColumnTextLine& line) const {
    // With font size 10 and character width 5 the margin is max(2, 1.75) = 2, so a line may stick
    // out by 2 above or below. How far it goes sideways is not asked here.
    const float margin = std::max(0.2f * line.font_size, 0.35f * line.char_width);
    return RangesOverlap(figure_.extent, line.extent) &&
           figure_.extent.Inflated(margin, margin).Contains(line.extent);
  }

  bool StandsBeside(const Range& piece) const {
    return RangeListAnyOverlaps(figure_.text_beside, piece, kApart);
  }

  // Whether text from beside the figure takes up the figure's place too.
  bool RunsIntoFigure(const ColumnTextLine& line) {
    return std::ranges::any_of(Pieces(line), [&](const Range& piece) {
      // The same piece must meet both the text beside and the figure. Two separate pieces, one for
      // each, do not make the line run in.
      return StandsBeside(piece) && RangesOverlap(piece, figure_.cross_extent, kApart);
    });
  }

  // How far along the line the figure's own text may reach.
  Range ReachAlong(const ColumnTextLine& line) {
    const float width = line.char_width;
    // Pieces that match the text beside are left out first, or they would widen the reach into the
    // running text.
    const Range own = RangeListSpanOverlapping(RangeListKeepUnmatched(Pieces(line), figure_.text_beside),
                                               figure_.cross_extent);
    float margin = 2.5f * width;
    if (own.IsValid()) {
      const float beyond =
          std::max(std::fabs(own.lo - figure_.cross_extent.lo), std::fabs(own.hi - figure_.cross_extent.hi));
      // At character width 5 the margin lies between 3.75 and 12.5. Own text that ends 6 beyond
      // the figure gives 6, text that ends 20 beyond gives 12.5, and text flush with the figure
      // gives 3.75.
      margin = std::max(0.75f * width, std::min(margin, beyond));
    }
    return figure_.cross_extent.Inflated(margin, margin);
  }

  // What was taken from the next line on the figure's side.
  const LinePick* FindExtractedNeighbour(const ColumnTextLine& line, Neighbour direction) const {
    // The direction leads away from the figure, so the line to look at is the one on the opposite
    // side.
    const Neighbour towards = direction == Neighbour::kAfter ? Neighbour::kBefore : Neighbour::kAfter;
    const ColumnTextLine* next = NeighbourLine(context_, line, towards);
    // If the two lines span the whole figure between them, the neighbour lies on its far side and
    // has no say.
    if (!next || next->extent.United(line.extent).Contains(figure_.extent)) return nullptr;
    // Lines of the walk under way are still in pending_ and reach picks_ only when it ends well,
    // so both are searched. The pointer returned points into one of these vectors and holds until
    // that vector next changes.
    for (const std::vector<LinePick>* picks : {&pending_, &picks_}) {
      const auto found = std::ranges::find(*picks, next, &LinePick::line);
      if (found != picks->end()) return &*found;
    }
    return nullptr;
  }

  bool ContinuesNeighbour(const ColumnTextLine& line, Neighbour direction, const Range& piece) {
    const LinePick* next = FindExtractedNeighbour(line, direction);
    if (!next) return false;
    const Range band = next->line->extent.United(line.extent);
    return !(context_.edition() == Edition::Lite ? ApplyToLinesInSpan(context_, band, piece, ClipToLinePieces)
                                                 : ApplyToLinesInSpan(context_, band, piece))
                .IsNull();
  }

  // ---- What to take

  // A caption in a line that otherwise reads on past the figure: "图3 …", well apart from the rest.
  Pick TakeCaptionPhrase(const ColumnTextLine& line, Neighbour direction) {
    constexpr Editions kLooksForPhrases = kFullOnly;
    // A line in several pieces is already parted by its gaps, and one next to a taken line is left
    // to TakeContinuations. Only an unbroken line needs this search for phrases.
    if (!kLooksForPhrases[context_.edition()] || Pieces(line).Count() != 1 ||
        FindExtractedNeighbour(line, direction)) {
      return {};
    }
    const CJXQDFLR_RangeList& phrases = GetLinePhraseSegments(context_, line);
    const CJXQDFLR_IntRange met = RangeListIndexRangeOverlapping(phrases, figure_.cross_extent);
    if (!met.HasLength()) return {};
    const float apart = 1.25f * line.font_size;
    // The index range is half open and gap i follows phrase i. If phrases 2 and 3 meet the figure,
    // the range is 2..4 and gaps 1 and 3 are measured. At font size 10 both must be at least 12.5;
    // an end of the line needs no gap.
    if ((met.begin > 0 && phrases.GapAt(met.begin - 1).Length() < apart) ||
        (met.end < phrases.Count() && phrases.GapAt(met.end - 1).Length() < apart)) {
      return {};
    }
    const Range caption = phrases.At(met.begin).United(phrases.At(met.end - 1));
    // The caption word must open the first phrase that meets the figure. One further along does
    // not count.
    if (StandsBeside(caption) || !StartsWithCaptionWord(line, phrases.At(met.begin))) return {};
    return LinePick{&line, RangesMeeting(phrases, caption)};
  }

  Pick TakeLabels(const ColumnTextLine& line, Neighbour direction) {
    const bool has_text_beside =
        std::ranges::any_of(Pieces(line), [&](const Range& piece) { return StandsBeside(piece); });
    // Without text beside the figure in it, a line that reaches too far is a text of its own, and
    // none of its pieces is taken.
    if (!has_text_beside && !ReachAlong(line).Contains(line.cross_extent)) return {};
    const LinePick* next = FindExtractedNeighbour(line, direction);
    // Once a line outside the figure has been taken, the next one has to carry it on. It is then
    // not judged as a label by itself.
    if (next && !IsWithinFigure(*next->line)) {
      return TakePieces(line, [&](const Range& piece) { return ContinuesNeighbour(line, direction, piece); });
    }
    constexpr Editions kStopsAtWideGap = kFullOnly;
    const Range gap = FloatRangeGapBetween(line.extent, figure_.extent);
    // In Full, a wide blank between line and figure ends the search, unless text beside the figure
    // shares the line.
    if (kStopsAtWideGap[context_.edition()] && !has_text_beside &&
        gap.Length() > GetWideGapThreshold(context_) && IsLargeGapRelation(context_, gap)) {
      return {};
    }
    return TakePieces(line, [&](const Range& piece) { return IsLabel(line, direction, piece); });
  }

  Pick TakeContinuations(const ColumnTextLine& line, Neighbour direction) {
    // Needs something in picks_, that is, from lines handled before this walk or from a walk that
    // was completed. Pending lines alone do not open this way.
    if (picks_.empty() || !RunsIntoFigure(line)) return {};
    return TakePieces(line, [&](const Range& piece) {
      return !StandsBeside(piece) && ContinuesNeighbour(line, direction, piece);
    });
  }

  // ---- Is a piece of text the figure's own?

  bool IsLabel(const ColumnTextLine& line, Neighbour direction, const Range& piece) {
    const std::optional<LineSegment> run =
        FindLineSegmentSpan(context_, line, piece, direction, IndexJoin::kKnownGap);
    if (!run) return false;
    constexpr size_t kManyLines = 4;  // such a text stands for itself
    // Three lines may still be a label, while four count as text, as does a run as tall as the
    // stretch the text flows past. Such a text is kept out unless it opens like a caption or has a
    // size of its own.
    const bool is_text = run->extent.Contains(figure_.flow_extent) ||
                         CollectLinesOverlappingSpan(context_, run->extent).size() >= kManyLines ||
                         WasWrittenWithTextBeside(line, piece);
    return !is_text || StartsWithCaptionWord(line, piece) || HasSizeOfItsOwn(line, piece);
  }

  bool WasWrittenWithTextBeside(const ColumnTextLine& line, const Range& piece) {
    const CJXQDFLR_IntRange own = UniteLineItemIndexRangesInSpan(line, piece);
    return std::ranges::any_of(std::array{Neighbour::kBefore, Neighbour::kAfter}, [&](Neighbour side) {
      const std::optional<Range> text = RangeListLocate(figure_.text_beside, Range::At(piece.Center()), side);
      // A side where this line has text itself tells nothing. Otherwise the index range found over
      // the text beside and the piece together is compared with the items of the piece.
      if (!text || RangeListAnyOverlaps(Pieces(line), *text, kApart)) return false;
      return DoIndexRangesMeet(
          ApplyToLinesInSpan(context_, figure_.extent.United(line.extent), text->United(piece)), own);
    });
  }

  static bool StartsWithCaptionWord(const ColumnTextLine& line, const Range& piece) {
    const CJXQ_WideString text = CollectLineItemsInSpan(line, piece);
    // The check for empty text must come first, since there is no front character to read then.
    // The two characters are the Chinese words for figure and table.
    return !text.IsEmpty() && (text.front() == u'图' || text.front() == u'表');
  }

  // Whether it is larger or smaller than the text beside the figure, in the same line.
  bool HasSizeOfItsOwn(const ColumnTextLine& line, const Range& piece) {
    constexpr float kDifference = 1;
    const auto sizes_of = [&](const Range& place) {
      const std::optional<LineItem> item = MergeLineItemsInSpan(line, place);
      return item ? Range{std::min(item->first_font_size, item->last_font_size),
                          std::max(item->first_font_size, item->last_font_size)}
                  : Range{};
    };
    const Range own = sizes_of(piece);
    // First and last size more than 1 apart mean that the piece has no single size to compare. The
    // negated form also turns down a length that is not a number.
    if (!(own.Length() <= kDifference)) return false;
    return std::ranges::any_of(RangeListKeepOverlapping(figure_.text_beside, Pieces(line)),
                               [&](const Range& text) {
                                 // Sizes 8 here and 10 beside are 2 apart, so the piece stands
                                 // out. Sizes 10 and 10.5 do not differ enough.
                                 return !RangesOverlap(text, piece, kApart) &&
                                        FloatRangeGapBetween(sizes_of(text), own).Length() > kDifference;
                               });
  }

  // ---- Above and below the figure

  // A few lines that read on belong to it; more are a text of their own.
  void ExtendBeyond(const ColumnTextLine& from, Neighbour direction) {
    constexpr size_t kMaxLines = 3;
    pending_.clear();
    int visited = 0;
    for (const ColumnTextLine* line = NeighbourLine(context_, from, direction); line;
         line = NeighbourLine(context_, *line, direction)) {
      ++visited;
      if (Pick pick = ExtractFromLine(*line, direction)) {
        // A fourth line that passes shows that this is running text, so the three before it are
        // given up as well.
        if (pending_.size() == kMaxLines) {
          pending_.clear();
          return;
        }
        pending_.push_back(std::move(*pick));
        continue;
      }
      // From the fourth line on, a line must still meet the stretch the text flows past, or the
      // walk ends.
      const bool is_far = visited > 3 && !RangesOverlap(line->extent, figure_.flow_extent);
      const Range over = RangeListSpanOverlapping(Pieces(*line), figure_.cross_extent);
      // Before anything is taken, lines with hardly any text over the figure are skipped: at width
      // 5 and size 10 up to max(3.25, 4.5) = 4.5. After the first pick a line that yields nothing
      // ends the walk, so the taken lines follow one another without a break.
      if (!pending_.empty() || is_far ||
          over.Length() > std::max(0.65f * line->char_width, 0.45f * line->font_size)) {
        break;
      }
    }
    if (!pending_.empty() &&
        AreAllJoinedByKnownGaps(context_, CollectElementIndexRanges(ElementsOfPicks(pending_)))) {
      std::ranges::move(pending_, std::back_inserter(picks_));
    }
    pending_.clear();
  }

  const ColumnContext& context_;
  const FigureRecord& figure_;
  std::vector<LinePick> picks_;
  std::vector<LinePick> pending_;  // of the walk that goes on
};

bool IsMadeOfRules(const ColumnContext& context, const FigureRecord& figure) {
  // Also true for a figure without elements.
  return std::ranges::all_of(figure.elements, [&](const CJXQDFLR_ContentElement* element) {
    return BoxOf(context, *element).IsRuleLike();
  });
}

}  // namespace

ElementList FindTextsOfFigure(const ColumnContext& context, const FigureRecord& figure) {
  ElementList texts = CJXQDFLR_FloatRltspRExtractor(context, figure).Extract();
  if (!IsMadeOfRules(context, figure)) return texts;
  // The cells of a table share their lines with the text beside it.
  const CJXQDFLR_Rect table = figure.Box();
  for (CJXQDFLR_ContentElement* element : context.elements) {
    // Text must lie in the box whole. Looking it up first keeps an element that the extractor
    // found from being listed twice.
    if (element->IsText() && table.Contains(BoxOf(context, *element)) &&
        std::ranges::find(texts, element) == texts.end()) {
      texts.push_back(element);
    }
  }
  return texts;
}

}  // namespace layout::ColumnSplit
