// Tells a rule that belongs to the text above it from one that parts two sections.
//
//   Heading            The end of an article.
//   -------            --------------------------------
//   Text text text     The next one, set in two columns

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/figures/figure_block.h"
#include "layout/columnsplit/lines/kinds/contents_lines.h"
#include "layout/columnsplit/lines/spaces/edge_measures.h"
#include "layout/columnsplit/rules/band_checks.h"
#include "layout/columnsplit/rules/band_kinds.h"
#include "layout/elements/layers/element_groups.h"
#include "layout/framework/characters/character_sets.h"

namespace layout::ColumnSplit {
namespace {

using Kind = RuleBand::Kind;

// The arguments change places for the upper margin, so both ends are measured the same way round:
// inner has to stand in from outer by width at either end.
bool AreGapsAtLeast(const CJXQDFLR_FloatRange& inner, const CJXQDFLR_FloatRange& outer, float width) {
  return GapAtLeast(inner, outer, width, Margin::Lower) && GapAtLeast(outer, inner, width, Margin::Upper);
}

// Decides about one level band and is then thrown away. Run gathers the text above, derives the
// tolerances from its size, and asks one sign after another. It writes to this band alone, and
// reads the kinds of the bands above it. A band that no sign fits keeps its kind.
class UnderlineTest {
 public:
  UnderlineTest(const ColumnContext& context, std::span<RuleBand> bands, RuleBand& band, float unit)
      : context_(context),
        bands_(bands),
        band_(band),
        unit_(unit),
        is_full_(context.edition() == Edition::Full),
        above_{band.element_extent.hi, band.element_extent.hi + GetLocalGapAllowance(context, band, unit)} {}

  // The order is fixed: the text gives size_, that gives closing_, and the closed ranges of text
  // and rules must exist before SplitText and the tests after it.
  void Run() {
    CollectTextAbove();
    if (text_.IsEmpty()) {
      // With no text the font size is unknown, so unit_ stands in for it. A dashed band can still
      // be claimed by vertical text, but not as a line to write on.
      if ((band_.profile.Count() <= 1 && (IsFollowedByColonLine() || IsRecordContinuedAbove(unit_))) ||
          IsRightOfFirstColumn()) {
        band_.kind = Kind::kOfText;
      }
      return;
    }
    // Between 0.2 and 0.45 of the font size, held near 5 points: sizes 10, 20 and 30 give 4.5, 5
    // and 6.
    closing_ = std::max(0.2f * size_, std::min(0.45f * size_, 5.0f));
    RangeListCloseGapsBelow(text_, closing_);
    // The gaps close in a copy. The band keeps its own profile, which is measured again with other
    // widths further down.
    rules_ = WithoutGapsBelow(band_.profile, closing_);
    SplitText();
    // Underlined words of a line, or a rule over which a line of text runs. The bar of a fraction is the
    // same: a cut there would take the formula apart.
    if (HasBlockingNeighbourRanges() ||
        std::ranges::any_of(rules_, [&](const auto& rule) { return LiesInOneOf(text_, rule, closing_); })) {
      band_.kind = Kind::kOfText;
      return;
    }
    // A rule under a row of columns can look like an underline, so IsTextSeparate has the last
    // word. When it objects, the band may still go with an entry of a table of contents.
    if ((IsUnderMostOfText() || IsUnderline() || IsAsLongAsText()) && !IsTextSeparate()) {
      band_.underlines_text = true;
      band_.kind = Kind::kOfText;
    } else {
      MarkContentsLineBand();
    }
  }

 private:
  // Fills elements_, text_, painted_ and size_ from the blocks that reach into above_. Everything
  // later in Run rests on these.
  void CollectTextAbove() {
    const float middle = band_.extent.Center();
    const bool loose = IsMidPathPartShareHigh(context_);
    float sum = 0;
    int count = 0;
    for (const ColumnBlock& block : CollectBlocksOverlapping(context_, above_, Axis::Y)) {
      const bool is_figure = IsFigureBand(context_, block);
      for (CJXQDFLR_ContentElement* element : block.elements) {
        const CJXQDFLR_Rect box = BoxOf(context_, *element);
        // An element may reach into the place above and still have its centre below the rule; that
        // one is not text above it.
        if (!box.Vertical().Intersects(above_) || box.Vertical().Center() < middle) continue;
        if (IsContentClassElement(context_, *element)) {
          // Small graphics inside a line count for the width of the text but not here, so they
          // cannot break the chain of page objects that IsTextSeparate checks.
          painted_.InsertRange(PageObjectOf(*element));
        } else if (!is_figure || !IsInlineGraphicElement(*element, block.font_size, 1.5f, loose)) {
          continue;
        }
        elements_.push_back(element);
        text_.InsertRange(box.Horizontal());
        // The mean is per element, not per character: sizes 10, 10 and 16 give 12. Elements
        // without a size are left out of it, though their width counts.
        const float size = GetElementCachedValue(context_, *element);
        if (size > kEpsilon) {
          sum += size;
          ++count;
        }
      }
    }
    size_ = count > 0 ? sum / count : 0;
  }

  // Into what stands over the rules, and the rest.
  void SplitText() {
    for (const CJXQDFLR_FloatRange& text : text_) {
      // Text is over a rule if it fits within it with some slack, or reaches well inside. With a
      // slack of 5 and a rule from 100 to 200, text from 97 to 120 is over it, and text from 60 to
      // 103 is beside it.
      const bool is_over = std::ranges::any_of(rules_, [&](const CJXQDFLR_FloatRange& rule) {
        return rule.Inflated(closing_, closing_).Contains(text) ||
               rule.Deflate(closing_, closing_).Intersects(text);
      });
      (is_over ? over_rules_ : beside_rules_).InsertRange(text);
    }
  }

  // Text that stands out at the end of a rule, or beside one that is repeated on the page.
  bool HasBlockingNeighbourRanges() {
    if (beside_rules_.IsEmpty()) return false;
    const float narrow = std::min(size_, 5.0f), reach = 2.5f * size_;
    const CJXQDFLR_RangeList rules = WithoutGapsBelow(band_.profile, narrow);
    const float length = band_.profile.Extent().Length();
    // Looks for another band with nearly the same length, the shorter at least three quarters of
    // the longer, whose pieces line up with these. Bands within this one's own extent are skipped,
    // and so the band itself.
    bool is_repeated = std::ranges::any_of(bands_, [&](const RuleBand& other) {
      const float other_length = other.profile.Extent().Length();
      return !band_.extent.Contains(other.extent) &&
             std::min(length, other_length) >= 0.75f * std::max(length, other_length) &&
             RangeListsMatchAll(rules, WithoutGapsBelow(other.profile, narrow), 0.3f * size_,
                                Align::StartsOrEnds, Unmatched::kAllowed);
    });
    // A rule low in a line of text, whose centre is above it, is treated like a repeated one: text
    // anywhere beside it then counts.
    if (!is_repeated) {
      const CJXQDFLR_FloatRange place{band_.element_extent.lo, band_.element_extent.hi + 0.2f * size_};
      const ColumnTextLine* line = FindSingleLineOverlappingSpan(context_, place);
      is_repeated = line && line->extent.Center() > place.hi;
    }
    return std::ranges::any_of(rules, [&](const CJXQDFLR_FloatRange& rule) {
      // For size 10 and a rule from 100 to 300, text from 298 to 340 stands at the end and blocks
      // a cut. Text from 400 to 440 is too far away, unless the rule is repeated.
      const CJXQDFLR_FloatRange wide = rule.Inflated(reach, reach), narrowed = rule.Deflate(reach, reach);
      return std::ranges::any_of(beside_rules_, [&](const CJXQDFLR_FloatRange& text) {
        return (wide.Intersects(text) && !narrowed.Intersects(text) && !rule.Contains(text)) ||
               (is_repeated && !rule.Intersects(text));
      });
    });
  }

  // ---- Signs of an underline

  bool IsUnderMostOfText() {
    // Where graphics make up 0.6 or more of what stands above, the width of the text says nothing
    // about an underline.
    if (GraphicElementShare(elements_, kDefaultFontSize, /*recognised_only=*/true) >= 0.6f) return false;
    const auto is_over_all = [&](const CJXQDFLR_RangeList& text) {
      // The rule may not be longer than the text, and gaps may take less than a quarter of the
      // text's width. The second try leaves out text beside the rules, which could have added a
      // wide gap.
      return text.Extent().Inflated(closing_, closing_).Contains(rules_.Extent()) &&
             text.CoverageRatio() > 0.75f;
    };
    return is_over_all(text_) || is_over_all(over_rules_);
  }

  bool TouchesText() const {
    // A quarter of the font size and at least one point, so that small print has some slack too.
    const float margin = std::max(0.25f * size_, 1.0f);
    return RangesOverlap(BoxOf(context_, elements_).Vertical().Inflated(margin, margin), band_.element_extent,
                         Touching::Counts);
  }
  CJXQDFLR_FloatRange PageExtent() const {
    return context_.frame.Turn(GetContextPageRect(context_)).Horizontal();
  }

  bool IsUnderline() {
    // Thick bars are no underlines: with a unit of 10 the limit is 2.5. The signs that follow all
    // take for granted that the rule is thin and near the text.
    if (band_.element_extent.Length() >= std::max(0.25f * unit_, 2.0f) || !TouchesText()) return false;
    const CJXQDFLR_FloatRange rules = rules_.Extent(), text = text_.Extent();
    const float reach = 2.5f * size_;
    const bool is_over = rules.Inflated(reach, reach).Contains(text);
    if (text_.CoverageRatio() > 0.65f && IsUnderRunningText(rules, text, is_over)) return true;
    if (is_over && IsRowOfSigns()) return true;
    // A single rule with both ends at those of the text. One as wide as the page, or with a
    // parallel one, more likely parts sections and is left to the other signs.
    if (rules_.Count() == 1 && RangesWithinDistance(rules, text, closing_, Align::StartsAndEnds) &&
        !RangesWithinDistance(rules, PageExtent(), reach, Align::StartsAndEnds) &&
        !HasParallelRecord(context_, bands_, band_)) {
      return true;
    }
    // In the full edition a line that ends a sentence may also be underlined, as long as it does
    // not stand out from the rule by more than 2.5 font sizes.
    if (!is_full_ || !is_over) return false;
    const ColumnTextLine* line = FindSingleLineOverlappingSpan(context_, above_);
    return line && line->cross_extent.HasLength() &&
           rules.Inflated(reach, reach).Contains(line->cross_extent) && !line->items.empty() &&
           IsSentenceEndChar(line->items.back().LastChar());
  }

  bool IsUnderRunningText(const CJXQDFLR_FloatRange& rules, const CJXQDFLR_FloatRange& text, bool is_over) {
    const float common = rules.Intersection(text).Length();
    // A short rule may miss the text by one font size, a longer one by 15 percent: at size 10 a
    // rule of 40 must share over 30, and one of 100 over 85.
    const float most = std::max(size_, std::min(rules.Length() - size_, 0.85f * rules.Length()));
    const bool is_aligned = RangesWithinDistance(rules, text, size_, Align::StartsOrEnds);
    if (common > most && (is_aligned || !HasParallelRecord(context_, bands_, band_))) return true;
    // In the lite edition less common length is enough, if the rule has no parallel and is either
    // aligned with the text or clearly narrower than the page.
    if (!is_full_ && is_over && common < most && !HasParallelRecord(context_, bands_, band_) &&
        (is_aligned || !rules.Inflated(2.5f * size_, 2.5f * size_).Contains(PageExtent()))) {
      return true;
    }
    if (is_over && IsRecordContinuedAbove(size_)) return true;
    if (!rules.Inflated(closing_, closing_).Contains(text) ||
        ParentSectionFlowJoinedRatio(context_).Share() <= 0.66f) {
      return false;
    }
    constexpr float kWidestPage = 700.8f;  // points
    // On a page 600 wide with a unit of 10 the rule must be shorter than 150. The cap keeps large
    // sheets from raising this beyond 175.2, unless five units are more.
    return rules.Length() < std::max(5 * unit_, 0.25f * std::min(PageExtent().Length(), kWidestPage));
  }

  // Single signs far apart.
  bool IsRowOfSigns() const {
    // The editions measure different things: the full one the dashes, the lite one the signs above
    // them. The elements must be single signs in both.
    const CJXQDFLR_RangeList& pieces = is_full_ ? rules_ : text_;
    return pieces.ExtremeLength(Extreme::kLargest) < 0.85f * unit_ &&
           pieces.ExtremeGap(Extreme::kSmallest) > 1.2f * unit_ &&
           std::ranges::all_of(elements_, [](const CJXQDFLR_ContentElement* element) {
             const CJXQ_WideString text = element->GetText();
             return text.size() == 1 && IsPunctuationOrEnclosedNumberChar(text[0]);
           });
  }

  bool IsAsLongAsText() {
    if (!(text_.CoverageRatio() > 0.9f)) return false;
    const CJXQDFLR_FloatRange rules = rules_.Extent(), text = text_.Extent();
    float reach = 2.5f * size_;
    // A rule as wide as the region and clear of the text could as well be a separator. If the
    // range after the text is over 0.66 of the one before, the ends must agree within closing_:
    // 4.5 instead of 25 at size 10.
    if (!TouchesText() &&
        RangesWithinDistance(rules, context_.box.Horizontal(), closing_, Align::StartsAndEnds)) {
      const auto gaps = RangeListNeighbours(GapContextRangesForAxis(context_, Axis::Y),
                                            BoxOf(context_, elements_).Vertical());
      if (gaps && gaps->before.IsValid() && gaps->after.Length() > 0.66f * gaps->before.Length()) {
        reach = closing_;
      }
    }
    // Containment is asked both ways, so neither may stand out by more than reach. The common
    // length is then held against the text in the full edition and against the rules in the lite
    // one.
    return rules.Inflated(reach, reach).Contains(text) && text.Contains(rules.Deflate(reach, reach)) &&
           IntersectRangeLists(text_, rules_).TotalLength() >
               0.95f * (is_full_ ? text_ : rules_).TotalLength();
  }

  // ---- The text above does not read on, though

  bool IsTextSeparate() {
    // Page objects that follow on from each other show that the text is one run, which rules out
    // columns. That settles it in the full edition; the lite one still looks for a contents line
    // with leaders.
    const bool is_one_text = AreAllJoinedByKnownGaps(context_, painted_);
    if (!is_one_text && HasColumnsAbove()) return true;
    if (is_one_text && is_full_) return false;
    const ColumnTextLine* line = FindSingleLineOverlappingSpan(context_, above_);
    return line && IsContentsLine(context_, *line) && line->contents.leaders;
  }

  bool HasColumnsAbove() {
    const CJXQDFLR_FloatRange place{band_.element_extent.hi, band_.element_extent.hi + 2 * unit_};
    const std::span<const ColumnTextLine> lines = CollectLinesOverlappingSpan(context_, place);
    // One line cannot show columns. The check for two also makes sure that there is a last line to
    // look at.
    if (lines.size() < 2 || LineHasRObjSucInlineGap(context_, lines.back())) return false;
    CJXQDFLR_RangeList pieces;
    CJXQDFLR_FloatRange rows;
    for (const ColumnTextLine& line : lines) {
      pieces.AddAll(line.item_ranges);
      rows.Union(line.extent);
    }
    // The gap must lie within the rule's extent and stay free through all these lines, which must
    // be at least 1.2 units high together. A wide space in a single line is thus not taken for a
    // gap between columns.
    return rows.Length() >= 1.2f * unit_ && std::ranges::any_of(Gaps(pieces), [&](const RangeGap& gap) {
             return rules_.Extent().Contains(gap.range) && IsGapCleanAcrossLines(context_, rows, gap.range);
           });
  }

  void MarkContentsLineBand() {
    const float unit = GetContextMinUnit(context_);
    // Dashes further apart than this do not count as one line under an entry.
    if (band_.profile.ExtremeGap(Extreme::kLargest) > std::min(unit, 5.0f)) return;
    const ColumnTextLine* line = FindSingleLineOverlappingSpan(context_, above_);
    const CJXQDFLR_FloatRange rules = band_.profile.Extent();
    // The line fits within the rule, and at least one of its ends comes close to the rule's. With
    // a slack of 5 and a rule from 100 to 300, an entry from 102 to 250 passes and one from 110 to
    // 290 does not.
    if (line && rules.Inflated(closing_, closing_).Contains(line->cross_extent) &&
        !rules.Deflate(closing_, closing_).Contains(line->cross_extent) &&
        line->extent.Length() <= 1.2f * line->font_size && IsContentsLine(context_, *line)) {
      band_.underlines_entry = true;
      band_.kind = Kind::kOfText;
    }
  }

  // ---- Nothing stands right above it

  // Vertical text has its strokes at the right, which is above a line here. A rule that parts two texts is as
  // long as they are.
  bool IsRightOfFirstColumn() const {
    constexpr float kMostOfColumn = 0.9f;
    if (IsContextHorizontal(context_)) return false;
    const CJXQDFLR_FloatRange own = band_.element_extent;
    // Looks below the band, unlike the rest of the class, and as far as above_ reaches on the
    // other side.
    const ColumnTextLine* line = FindSingleLineOverlappingSpan(context_, {own.lo - above_.Length(), own.lo});
    const CJXQDFLR_FloatRange strokes = band_.profile.Extent();
    return line && line->cross_extent.Contains(strokes) &&
           strokes.Length() < kMostOfColumn * line->cross_extent.Length();
  }

  // "Please sign here:" and a line to write on.
  bool IsFollowedByColonLine() {
    const auto beside =
        RangeListNeighbourValues(GapContextRangesForAxis(context_, Axis::Y), band_.element_extent);
    // The neighbour called before is the one higher up, as the distance below shows. Content that
    // overlaps the rule itself gives no distance to measure.
    if (!beside || !beside->before.IsValid() || beside->before.Intersects(band_.element_extent)) return false;
    const ColumnTextLine* line = FindSingleLineOverlappingSpan(context_, beside->before);
    if (!line || line->extent.Length() > 1.2f * line->font_size) return false;
    const float size = line->font_size, distance = beside->before.lo - band_.element_extent.hi;
    // At size 10 the full edition allows 25 to 35, depending on the row's height and the line gap:
    // a row of 12 and a gap of 18 give 30. The lite edition allows 20.
    const float farthest =
        is_full_ ? std::min(3.5f * size, std::max(2.5f * size, beside->before.Length() + context_.line_gap))
                 : 2 * size;
    return distance >= 0.6f * size && distance <= farthest && !line->items.empty() &&
           IsBasicColonChar(line->items.back().LastChar());
  }

  // One of several lines to write on, below a first one that belongs to text.
  bool IsRecordContinuedAbove(float unit) {
    // Finds the band's own place from the end of the list. Lower indexes are taken as higher on
    // the page, so the bands must come from top to bottom.
    const auto found = std::find_if(bands_.rbegin(), bands_.rend(), [&](const RuleBand& other) {
      return other.extent.Contains(band_.extent);
    });
    if (found == bands_.rend()) return false;
    size_t index = bands_.rend() - found - 1;
    if (index == 0) return false;
    const CJXQDFLR_FloatRange own = band_.profile.Extent();
    // Goes upward from the nearest band. The lite edition looks at that one alone; the full one
    // passes over content bands that this rule covers and whose ends differ from its own.
    while (index-- > 0) {
      const RuleBand& above = bands_[index];
      const CJXQDFLR_FloatRange other = above.profile.Extent();
      if (above.kind == Kind::kOfText && ContinuesUnderline(above, own, other, unit)) return true;
      if (!is_full_ || !above.is_content ||
          RangesWithinDistance(own, other, 1.2f * unit, Align::StartsAndEnds) ||
          !RangeListCoversAll(band_.profile, above.profile, 0.3f * unit)) {
        return false;
      }
    }
    // Reached in the full edition when every band above was passed over; that counts as continued
    // as well.
    return true;
  }

  bool ContinuesUnderline(const RuleBand& above, const CJXQDFLR_FloatRange& own,
                          const CJXQDFLR_FloatRange& other, float unit) {
    // A rule under a contents entry does not start a series of lines to write on in the lite
    // edition.
    if (!is_full_ && above.underlines_entry) return false;
    const float tolerance = 0.3f * unit;
    const CJXQDFLR_FloatRange gap = FloatRangeGapBetween(above.extent, band_.extent);
    // With a unit of 10 the two may be up to 25 apart, or 20 in the lite edition. They need a
    // common end, or the upper one stands in by 15 at both ends, as a rule after a few words may
    // do.
    if (gap.Length() < (is_full_ ? 2.5f : 2.0f) * unit &&
        (RangesWithinDistance(own, other, tolerance, Align::StartsOrEnds) ||
         AreGapsAtLeast(other, own, 1.5f * unit))) {
      return true;
    }
    CJXQDFLR_FloatRange between = gap;
    const ColumnTextLine* line_above = nullptr;
    if (is_full_) {
      const float reach = GetLocalGapAllowance(context_, band_, unit);
      line_above = FindSingleLineOverlappingSpan(context_, {above.extent.lo, above.extent.hi + reach});
      // Text that stands on the upper rule is counted with it; otherwise it could be found again
      // as the line between the two.
      if (line_above) between = FloatRangeGapBetween(band_.extent, above.extent.United(line_above->extent));
    }
    const ColumnTextLine* line = FindSingleLineOverlappingSpan(context_, between);
    if (!line) return false;
    // One line of text may stand between the rules if it is near both. Both ends must then agree,
    // which is stricter than for rules with nothing between them.
    if (FloatRangeGapBetween(line->extent, band_.extent).Length() < 1.5f * unit &&
        FloatRangeGapBetween(line->extent, above.extent).Length() < (is_full_ ? 1.8f : 1.5f) * unit &&
        RangesWithinDistance(own, other, tolerance, Align::StartsAndEnds)) {
      return true;
    }
    return line_above && FillsUpLine(*line_above, own, other, unit);
  }

  // The first rule fills what the words leave of their line, and this one goes on below.
  bool FillsUpLine(const ColumnTextLine& line, const CJXQDFLR_FloatRange& own,
                   const CJXQDFLR_FloatRange& other, float unit) {
    const CJXQDFLR_RangeList& texts = GetLinePieces(context_, line);
    CJXQDFLR_FloatRange blank;
    for (const RangeGap& gap : Gaps(texts)) {
      if (gap.range.Intersects(other)) blank.Union(gap.range);
    }
    // No gap in the words meets the rule, so it may run on past the end of the line. The space
    // after it wins over the one before when both are found.
    if (blank.IsEmpty() && !line.cross_extent.Contains(other)) {
      const auto before = RangeListLocate(texts, other, Beside::kBefore);
      const auto after = before ? RangeListLocate(texts, other, Beside::kAfter) : std::nullopt;
      if (before) blank = *before;
      if (after) blank = *after;
    }
    if (!blank.IsValid()) return false;
    const float tolerance = 0.3f * unit;
    // The rule has to leave some of the blank free, or its end there is just where the words stop.
    // With a unit of 10 and a blank from 100 to 300, a rule from 150 begins late, and the next
    // must begin between 147 and 153.
    const bool begins_late = other.lo - blank.lo >= 1.2f * unit;
    return (begins_late && RangesWithinDistance(other, own, tolerance, Align::Starts)) ||
           (blank.hi - other.hi >= 1.2f * unit && RangesWithinDistance(other, own, tolerance, Align::Ends)) ||
           (begins_late && own.lo - blank.lo >= 1.2f * unit &&
            RangesWithinDistance(other, own, 0.55f * unit, Align::Ends));
  }

  const ColumnContext& context_;
  // Read for rules that are parallel or higher up; changes go through band_.
  const std::span<RuleBand> bands_;
  RuleBand& band_;
  const float unit_;
  const bool is_full_;
  const CJXQDFLR_FloatRange above_;  // where text may stand that the band underlines

  ElementList elements_;  // that text
  // Numbers of the page objects of that text, without the graphics.
  CJXQDFLR_IntRangeSet painted_;
  float size_ = 0, closing_ = 0;  // gaps inside words and dashes are narrower
  CJXQDFLR_RangeList text_, over_rules_, beside_rules_, rules_;
};

}  // namespace

// Call it from the top band down: a rule is judged by the kinds that those above it already have.
// Upright bands and those with another kind are left as they are.
void TestRowBandSeparator(const ColumnContext& context, std::span<RuleBand> bands, RuleBand& band,
                          float unit) {
  if (band.kind == Kind::kPlain && !band.IsUpright()) UnderlineTest(context, bands, band, unit).Run();
}

}  // namespace layout::ColumnSplit
