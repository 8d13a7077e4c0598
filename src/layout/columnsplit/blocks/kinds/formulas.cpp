// A displayed formula: a fraction, a sum with its limits, content between long vertical bars, or an equation
// with its number.

#include <set>

#include "base/text/unicode_classes.h"
#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/kinds/kind_checks.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/columnsplit/rules/element_bands.h"
#include "layout/elements/layers/element_groups.h"
#include "layout/framework/characters/character_sets.h"

namespace layout::ColumnSplit {
namespace {

// A bar with text above and below it.
bool IsFractionBlock(const ColumnContext& context, const ColumnBlock& block) {
  const float size = block.font_size;
  const CJXQDFLR_FloatRange block_across = ExtentAcrossLines(block);
  // At a font size of 10 the block must be between 10 and 50 high. A lower one has no room for
  // text on both sides of a bar.
  if (block_across.Length() > 5 * size || block_across.Length() < size || block.line_elements.empty()) {
    return false;
  }
  ElementList bars;
  for (CJXQDFLR_ContentElement* element : block.line_elements) {
    const CJXQDFLR_Rect box = BoxOf(context, *element);
    // At a size of 10 a bar is at least 12 wide and at most 2.5 high. The clamp lets small type
    // keep bars up to 1 high, where a quarter of the size would be less.
    if (box.Width() >= 1.2f * size && box.Height() <= std::clamp(0.25f * size, 1.0f, 2.5f)) {
      bars.push_back(element);
    }
  }
  if (bars.empty()) return false;

  const CJXQDFLR_RangeList heights = ProjectElementsOnAxis(context, bars, Axis::Y);
  const CJXQDFLR_RangeList widths = ProjectElementsOnAxis(context, bars, Axis::X);
  const CJXQDFLR_FloatRange band = heights.Extent();
  const float margin = 0.2f * size;
  // The bars must project to thin ranges, and their common band must keep a margin to the top and
  // bottom of the block, so that something can stand on either side.
  if (heights.ExtremeLength(Extreme::kLargest) > margin ||
      !block_across.Deflate(margin, margin).Contains(band)) {
    return false;
  }

  const float farthest = std::min(0.5f * context.base_unit, context.line_gap);
  CJXQDFLR_FloatRange above, below;
  for (const CJXQDFLR_ContentElement* element : block.text_elements) {
    const CJXQDFLR_Rect box = BoxOf(context, *element);
    // Text that is not wholly over or under the bars, such as a term beside the fraction, has no
    // say.
    if (!widths.ContainsRange(box.Horizontal())) continue;
    const CJXQDFLR_FloatRange height = box.Vertical();
    // One text that crosses the band, or stands too far from it, is enough to refuse the whole
    // block.
    if (height.Intersects(band) || FloatRangeGapBetween(height, band).Length() > farthest) return false;
    (height.Less(band) ? below : above).Union(box.Horizontal());
  }
  const float middle = widths.Extent().Center();
  // Both ranges span from the first text to the last on their side. Two terms left and right of
  // the middle therefore cover it together, though neither reaches it.
  return above.ContainsValue(middle) && below.ContainsValue(middle);
}

// An empty text has to be refused here, since all_of is true for no characters. The range from ∏
// to ∑ also takes in ∐, which lies between them in Unicode.
bool IsSumSign(const CJXQDFLR_ContentElement& element) {
  const CJXQ_WideString text = element.IsText() ? element.GetText() : CJXQ_WideString();
  return !text.empty() &&
         std::ranges::all_of(text, [](char16_t c) { return base::InRange(c, u'∏', u'∑') || c == u'∫'; });
}

// A region with nothing but a formula, in which a sign for a sum, a product or an integral has a limit over
// or under it.
bool IsSumBlock(const ColumnContext& context, const ColumnBlock& block) {
  constexpr float kHighest = 6;  // in font sizes
  // The height measured is that of the region, not of the block. A sum beside something tall is
  // refused even when its own block is low: at a size of 10 the region may be 60 high.
  if (RegionLengthAlong(context, Axis::Y) > kHighest * block.font_size) return false;
  return std::ranges::any_of(block.text_elements, [&](const CJXQDFLR_ContentElement* sign) {
    if (!IsSumSign(*sign)) return false;
    const CJXQDFLR_Rect box = BoxOf(context, *sign);
    return std::ranges::any_of(block.text_elements, [&](const CJXQDFLR_ContentElement* limit) {
      const CJXQDFLR_Rect own = BoxOf(context, *limit);
      // The limit's centre must lie within the width of the sign but outside its height. This also
      // keeps a sign from being its own limit.
      return box.Horizontal().ContainsValue(own.Center().x) && !box.Vertical().ContainsValue(own.Center().y);
    });
  });
}

// A determinant or a norm: symbols stand beside the bars, at half their height.
bool IsBarEnclosedFormula(const ColumnContext& context, const ColumnBlock& block) {
  const float size = block.font_size;
  const CJXQDFLR_FloatRange block_across = ExtentAcrossLines(block);
  const float height = block_across.Length();
  if (height < 2 * size || height > 6 * size || block.line_elements.empty()) return false;
  const std::vector<RuleBand> bands = BuildCrossBands(context, block.line_elements, Axis::X, size);
  if (bands.size() < 2) return false;

  CJXQDFLR_FloatRange enclosed, bar_height;
  for (const RuleBand& band : bands) {
    const CJXQDFLR_FloatRange reach = band.profile.Extent();
    const float thickness = band.extent.Length();
    // A band counts as a bar if it is thin and nearly as high as the block. In a block 40 high, at
    // a size of 10, it must reach 34 and be at most 2.5 thick.
    if (reach.Length() < 0.85f * height || thickness > std::min(0.5f * size, 2.5f) ||
        reach.Length() < 2 * thickness) {
      continue;
    }
    enclosed.Union(band.extent);
    bar_height.Union(reach);
  }
  // This also refuses a single remaining bar, because its thickness is at most half the font size.
  if (!enclosed.HasLength() || enclosed.Length() < size) return false;
  const CJXQDFLR_RangeList texts = ProjectElementsOnAxis(context, block.text_elements, Axis::X);
  // Bars with no text between them pass only if together they reach at least three font sizes.
  if (!RangeListAnyOverlaps(texts, enclosed, Touching::DoesNotCount) && bar_height.Length() < 3 * size) {
    return false;
  }

  const CJXQDFLR_FloatRange middle =
      CJXQDFLR_FloatRange::At(block_across.Center()).Inflated(0.2f * size, 0.2f * size);
  CJXQDFLR_RangeList symbols;
  for (const CJXQDFLR_ContentElement* element : block.text_elements) {
    const CJXQDFLR_Rect box = BoxOf(context, *element);
    // A symbol is no higher than one font size, touches a strip around the middle of the block,
    // and stands outside the bars. At a size of 10 that strip is 4 high.
    if (box.Height() <= size && RangesOverlap(box.Vertical(), middle, Touching::Counts) &&
        !RangesOverlap(box.Horizontal(), enclosed, Touching::DoesNotCount)) {
      symbols.InsertRange(box.Horizontal());
    }
  }
  // Without a symbol the bars alone prove nothing. Each group of symbols must stay short, which
  // keeps out words beside the bars.
  return !symbols.IsEmpty() &&
         std::ranges::all_of(AnalyzeRanges(context, block.text_elements, symbols, Axis::X),
                             [&](const ColumnBlock& symbol) {
                               return symbol.covered_length <= 1.2f * size &&
                                      symbol.profile.ExtremeGap(Extreme::kLargest) <= 0.5f * size;
                             });
}

// Whether what is drawn as a formula was also written in one go.
bool IsFormulaFlowBlock(const ColumnContext& context, const ColumnBlock& block) {
  const bool has_formula = std::ranges::any_of(
      block.text_elements, [](const auto* element) { return element->GetKind() == ElementKind::kFormula; });
  if (!has_formula && !IsFractionBlock(context, block) && !IsBarEnclosedFormula(context, block)) return false;

  ElementList content;
  for (const ColumnTextLine& line : CollectLinesOverlappingSpan(context, ExtentAcrossLines(block))) {
    // The lines may run on past the block, so only their part over its width is tested.
    const ElementList part = ElementsOver(context, line.elements, ExtentAlongLines(block), Axis::X);
    content.insert(content.end(), part.begin(), part.end());
  }
  return !content.empty() && AreAllJoinedByKnownGaps(context, CollectElementIndexRanges(content));
}

// "(12)", "(3.4)", "[2-1]"
bool IsEquationNumber(const CJXQ_WideString& text) {
  // More than two characters are needed, so "()" is refused. "(12)" passes, while "(1a)" fails at
  // its letter.
  return text.size() > 2 && IsOpenPunctuation(text.front()) && IsClosePunctuation(text.back()) &&
         std::all_of(text.begin() + 1, text.end() - 1, [](char16_t c) {
           return IsUnicodeDigit(c) || IsDashOrTildeChar(c) || IsLeaderDotChar(c);
         });
}

// Each character is counted in the first class that fits. One that fits none is left out of the
// counts, but still adds to the length they are compared with.
struct EquationSigns {
  explicit EquationSigns(const CJXQ_WideString& text) {
    for (const char16_t c : text) {
      if (IsMathSymbol(c)) {
        ++operators;
        distinct_operators.insert(c);
        relates_or_adds |= IsEqualsSignChar(c) || IsPlusChar(c);
      } else if (CharHasClassInSet(c)) {
        ++operands;
      } else if (IsOpenPunctuation(c) || IsClosePunctuation(c)) {
        ++brackets;
      }
    }
  }
  // One kind of operator is not enough, however often it occurs, unless it is an equals sign or a
  // plus.
  bool IsEquation() const { return relates_or_adds || distinct_operators.size() >= 2; }

  int operators = 0, operands = 0, brackets = 0;
  std::set<char16_t> distinct_operators;
  bool relates_or_adds = false;
};

// "a + b = c        (12)"
bool IsEquationLine(const ColumnContext& context, const ColumnBlock& block) {
  const ColumnTextLine* line = FindSingleLineOverlappingSpan(context, ExtentAcrossLines(block));
  if (!line) return false;
  const CJXQDFLR_FloatRange along = ExtentAlongLines(block);
  const CJXQDFLR_RangeList items = RangesMeeting(line->item_ranges, along);
  // The widest gap parts the line: what stands before it is read as the equation, and what stands
  // after it as the number.
  const CJXQDFLR_FloatRange gap = RangeListLargestGap(items, Extreme::kLargest);
  if (!gap.IsValid() || gap.Length() < 1.2f * GetContextMinUnit(context)) return false;
  const std::optional<LineItem> number = MergeLineItemsInSpan(*line, {gap.hi, items.Back().hi});
  if (!number || !IsEquationNumber(number->text)) return false;
  const std::optional<LineItem> equation = MergeLineItemsInSpan(*line, {items.Front().lo, gap.lo});
  if (!equation) return false;

  const EquationSigns signs(equation->text);
  if (!signs.IsEquation()) return false;
  // Of 12 characters, 8 must be signs of a formula. With fewer, the line still passes if the block
  // spans one whole piece of it.
  if (signs.operators + signs.operands + signs.brackets >= 0.66f * equation->text.size()) return true;
  return std::ranges::any_of(GetLinePieces(context, *line),
                             [&](const CJXQDFLR_FloatRange& part) { return part.NearlyEqual(along); });
}

}  // namespace

bool HoldsFormula(const ColumnContext& context, const ColumnBlock& block) {
  // Text alone is enough to go on without a font size, and so is a font size without text.
  if (block.font_size < kEpsilon && block.text_elements.empty()) return false;
  return IsSumBlock(context, block) || IsFormulaFlowBlock(context, block) || IsEquationLine(context, block);
}

}  // namespace layout::ColumnSplit
