/*
 * Weeds out of a list of rule bands those that are too short to part anything, or that belong to a
 * figure, a chart or a formula. The limits for length are worked out once from the region and its
 * smallest unit of text. Each band then goes through a chain of tests, and the first that
 * recognises it drops it. Tests on the band's own profile come first; those that look up blocks,
 * lines and elements follow. Bands are judged singly, so their order has no effect.
 */
#include "layout/columnsplit/rules/stray_rules.h"

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/figures/figure_block.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/columnsplit/rules/band_checks.h"
#include "layout/columnsplit/rules/element_bands.h"
#include "layout/elements/element_boxes.h"
#include "layout/framework/characters/character_sets.h"

namespace layout::ColumnSplit {
namespace {

using Kind = RuleBand::Kind;

// Holds the limits for one region and one axis, so bands of the other axis need a test of their
// own. It keeps a reference to the context, which must outlive it.
class NoiseTest {
 public:
  NoiseTest(const ColumnContext& context, Axis axis)
      : context_(context),
        axis_(axis),
        unit_(GetContextMinUnit(context)),
        is_full_(context.edition() == Edition::Full) {
    const float reach = Across(context.box, axis).Length();
    reach_ = reach;
    // One and a half units, but kept between a tenth and six tenths of the region. With a unit of
    // 10 a region of 400 gives 40, and one of 20 gives 12.
    short_ = std::min(0.6f * reach, std::max(0.1f * reach, 1.5f * unit_));
    const float lowest_line = context.text_extents.y.ExtremeLength(Extreme::kSmallest);
    // Upright rules never get a lower limit than short_, level ones never a higher one. In a
    // region of 400 with a unit of 10, a level band that is still unset needs just 15.
    shortest_ = axis == Axis::X ? std::max(short_, std::min(2 * unit_, 2 * lowest_line))
                                : std::min(short_, 1.5f * unit_);
  }

  // True drops the band. The order matters for cost, and the later tests can count on a band that
  // has elements.
  bool IsNoise(const RuleBand& band) const {
    if (band.elements.empty()) return true;
    const float total = band.profile.TotalLength(), longest = band.profile.ExtremeLength(Extreme::kLargest);
    const float length = band.profile.Extent().Length();
    const bool is_unset = band.kind == Kind::kUnset;
    if (is_unset) {
      if (total < shortest_) return true;
      if (is_full_ && axis_ == Axis::Y && length < 1.2f * unit_ && IsTextDominatedRecord(context_, band)) {
        return true;
      }
      // Small pieces with wide gaps between them: with a unit of 10, each is shorter than 12 and
      // the narrowest gap is over 8.
      if (band.is_content && longest < 1.2f * unit_ &&
          band.profile.ExtremeGap(Extreme::kSmallest) > 0.8f * unit_ &&
          IsTextDominatedRecord(context_, band)) {
        return true;
      }
    }
    // Level bands whose kind is known meet the stricter limit, unless they belong to text: those
    // are kept however short they are.
    if (axis_ == Axis::Y && !is_unset && band.kind != Kind::kOfText && total < short_) return true;

    // At first look the region has no blocks yet: few bands are worth making them.
    const auto is_beside = [&](auto test) {
      // A band with no single block at its height passes every test that is made through this.
      const ColumnBlock* block = FindSingleBlockOverlapping(context_, band.profile.Extent(), Axis::Y);
      return block && test(*block);
    };
    if (axis_ == Axis::X) {
      if (band.kind == Kind::kPlain) {
        // Both must hold: a dashed rule with short pieces stays if together they fill six tenths
        // of the region, and so does a rule with one long piece.
        if (total < 0.6f * reach_ && longest < shortest_) return true;
        if (total < 1.5f * unit_ && is_beside([&](const ColumnBlock& block) {
              return BlockIsOneLineThick(context_, block) && SubBlocksLineAligned(context_, block, 0.85f);
            })) {
          return true;
        }
      }
      // The full edition also caps the length at 2.5 units, so there a large font in the block
      // cannot make a long rule count as part of the figure.
      if ((!is_full_ || length <= 2.5f * unit_) && is_beside([&](const ColumnBlock& block) {
            return length <= 1.8f * std::max(unit_, block.font_size) && IsFigureBand(context_, block);
          })) {
        return true;
      }
    }
    // These three return true for a band to keep, the reverse of IsNoise. The sign of a root is
    // looked for in the full edition alone.
    if (!IsBlockRecordWhole(band) || !IsMostlyWordRecord(band) || (is_full_ && !IsNotRadicalRecord(band))) {
      return true;
    }
    if (axis_ == Axis::X) {
      if (band.kind == Kind::kPlain && band.element_extent.HasLength() &&
          is_beside([&](const ColumnBlock& block) { return IsMusicChordsOnlyBlock(context_, block); })) {
        return true;
      }
      // Upright bands end here. In the full edition an unset one is kept at this point, while the
      // lite edition tests it like the others.
      return is_full_ ? !is_unset && IsProfileAlignedWithContent(context_, band, axis_)
                      : FollowsTextLines(band);
    }
    return is_full_ && is_unset && longest < 1.2f * unit_ && AreProfileGapsFilledInBlock(context_, band);
  }

 private:
  // Marks beside lines of text, as far apart as these.
  bool FollowsTextLines(const RuleBand& band) const {
    const CJXQDFLR_RangeList& lines = context_.text_extents.y;
    if (band.profile.Count() < 2 || band.profile.ExtremeLength(Extreme::kLargest) > 2 * unit_) return false;
    // Two marks have a single gap, so their spread is 0 and they count as regular. With more marks
    // and uneven gaps, each has to meet a line of text instead.
    const float spread =
        band.profile.ExtremeGap(Extreme::kLargest) - band.profile.ExtremeGap(Extreme::kSmallest);
    return (spread < 0.2f * unit_ ||
            RangeListKeepOverlapping(lines, band.profile).Count() == band.profile.Count()) &&
           RangeListsCorrespond(band.profile, lines, Counts::kMayDiffer, 0.7f, Unmatched::kRefused);
  }

  // Both ends of a graphic of that kind stand out a little.
  CJXQDFLR_FloatRange SoleGraphicAround(const ColumnBlock& block) const {
    // With no graphic or several, the result is an empty default range; callers must ask IsValid
    // before they rely on it.
    const CJXQDFLR_RangeList graphics = ProjectElementsOnAxis(context_, block.graphic_elements, axis_);
    return graphics.Count() == 1 ? graphics.At(0) : CJXQDFLR_FloatRange{};
  }

  // False for a stroke inside the one graphic that makes up its block.
  bool IsBlockRecordWhole(const RuleBand& band) const {
    if (band.kind != Kind::kPlain || !band.element_extent.HasLength()) return true;
    const ColumnBlock* block = FindSingleBlockOverlapping(context_, band.element_extent, axis_);
    if (!block) return true;
    if (!block->graphic_profile.ContainsRange(band.profile.Extent()) &&
        RangeListCoversAll(band.profile, block->text_profile, 0.2f * unit_)) {
      return true;
    }
    // A rule that makes up over three quarters of its block is the block rather than a detail of
    // it, so it is kept.
    if (band.profile.TotalLength() > 0.75f * block->profile.TotalLength()) return true;
    const CJXQDFLR_FloatRange graphic = SoleGraphicAround(*block);
    return !graphic.IsValid() || !graphic.Inflated(0.25f * unit_, 0.25f * unit_).Contains(block->extent);
  }

  // False for an axis of a chart, with the numbers that stand at it.
  bool IsMostlyWordRecord(const RuleBand& band) const {
    if (axis_ == Axis::X || band.kind != Kind::kPlain || !band.element_extent.HasLength()) return true;
    const ColumnBlock* block = FindSingleBlockOverlapping(context_, band.element_extent, axis_);
    // An axis is looked for in the top three tenths of the block: in one from 100 to 200 the band
    // must begin at 170 or higher.
    if (!block || block->graphic_profile.IsEmpty() ||
        block->extent.lo + 0.7f * block->extent.Length() > band.extent.lo) {
      return true;
    }
    CJXQDFLR_RangeList ends;
    for (const CJXQDFLR_FloatRange& rule : band.profile) {
      const CJXQDFLR_FloatRange longer = rule.Inflated(0.2f * unit_, 0);
      // Picks the rules that meet a graphic and stick out of it. One that lies wholly inside a
      // graphic, or encloses it, does not count.
      if (std::ranges::any_of(block->graphic_profile, [&](const CJXQDFLR_FloatRange& graphic) {
            return RangesOverlap(longer, graphic, Touching::Counts) && !longer.Contains(graphic) &&
                   !graphic.Contains(rule);
          })) {
        ends.InsertRange(rule);
      }
    }
    const CJXQDFLR_FloatRange graphic = SoleGraphicAround(*block);
    const CJXQDFLR_FloatRange wide = graphic.Inflated(0.25f * unit_, 0.25f * unit_);
    if (ends.IsEmpty() || !graphic.IsValid() || band.extent.hi > graphic.hi + 0.1f * unit_ ||
        graphic.lo + 0.7f * graphic.Length() > band.extent.lo ||
        !RangesOverlap(wide, band.extent, Touching::Counts) || !wide.Contains(block->extent)) {
      return true;
    }
    int chars = 0, counted = 0;
    for (const CJXQDFLR_ContentElement* element : block->text_elements) {
      const CJXQDFLR_Rect box = BoxOf(context_, *element);
      // Takes just the text below the band, with a fifth of a unit to spare, that shares some
      // width with the rules picked above.
      if (Along(box, axis_).hi > band.extent.lo + 0.2f * unit_ ||
          !RangeListAnyOverlaps(ends, Across(box, axis_), Touching::DoesNotCount)) {
        continue;
      }
      for (const char16_t c : element->GetText()) {
        ++chars;
        counted += IsLatinLetterOrFullwidth(c) || IsUnicodeDigit(c) || IsPunctuationOrEnclosedNumberChar(c);
      }
    }
    // Of 8 characters, 6 that are letters, digits or punctuation make it an axis, since 6 is not
    // below 0.75 * 8; with 5 the band is kept. Without characters it is kept too.
    return chars < 1 || 0.75f * chars > counted;
  }

  // False for the line over what stands below a root.
  bool IsNotRadicalRecord(const RuleBand& band) const {
    constexpr char16_t kRoot = u'\u221A';
    if (axis_ == Axis::X || band.kind != Kind::kPlain || !band.element_extent.HasLength() ||
        band.profile.Count() != 1) {
      return true;
    }
    const CJXQDFLR_FloatRange rule = band.profile.At(0).Inflated(0.25f, 0);
    // Bars over a root are short: at most 4 units, or 35 if that is more. A unit of 5 gives 35,
    // one of 10 gives 40.
    if (rule.Length() > std::max(4 * unit_, 35.0f)) return true;
    const ColumnTextLine* line =
        FindSingleLineOverlappingSpan(context_, band.extent.Inflated(std::min(0.25f * unit_, 2.0f), 0));
    if (!line || !IsBelowOneAndQuarterOf(1.1f * unit_, line->extent.Length()) ||
        line->extent.lo + 0.85f * line->extent.Length() > band.extent.lo) {
      return true;
    }
    // The first element over the rule has to be the root sign alone in its text, and the bar has
    // to be the band's one element.
    const ElementList elements = ElementsOver(context_, line->elements, rule, Axis::X);
    if (elements.empty() || band.elements.size() != 1) return true;
    const CJXQDFLR_ContentElement &sign = *elements[0], &bar = *band.elements[0];
    if (!sign.IsText() || sign.GetText().size() != 1 || sign.GetText()[0] != kRoot) return true;
    const CJXQDFLR_Rect box = BoxOf(context_, sign);
    return !AreRangesJoinedByKnownGap(context_, PageObjectOf(sign), PageObjectOf(bar)) ||
           !BoxOf(context_, bar).United(box).Contains(box);
  }

  const ColumnContext& context_;
  const Axis axis_;
  const float unit_;
  const bool is_full_;
  float reach_ = 0;                 // of the region along the rules
  float short_ = 0, shortest_ = 0;  // rules that are as short part nothing
};

}  // namespace

// The axis of the first band is used for the whole list, so all must share it. Those that stay
// keep their order, but pointers into the vector do not survive the call.
void RemoveNoiseRecords(const ColumnContext& context, std::vector<RuleBand>& bands) {
  if (bands.empty()) return;
  const NoiseTest test(context, bands[0].axis);
  std::erase_if(bands, [&](const RuleBand& band) { return test.IsNoise(band); });
}

}  // namespace layout::ColumnSplit
