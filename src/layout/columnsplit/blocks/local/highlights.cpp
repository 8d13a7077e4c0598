// Whether one colour lies behind the lines at a place: a test of local_checks.h.

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/local/local_checks.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/elements/ink/element_color.h"

namespace layout::ColumnSplit {
namespace {

// Whether the block looks like lines of running text: only there a coloured strip is a highlight.
bool HoldsRunningLines(const ColumnContext& context, const ColumnBlock& block) {
  const std::span<const ColumnTextLine> lines = CollectLinesOverlappingSpan(context, block.extent);
  // Without this, a block with no lines would pass, since all_of holds for an empty range.
  if (lines.empty()) return false;
  // In Full, a single line can pass without reading on if the block is hardly higher than it: at
  // font size 10, less than 25. It must also be one phrase, or the block one piece.
  if (context.edition() == Edition::Full && lines.size() == 1 &&
      2.5f * lines.front().font_size > block.extent.Length() &&
      (GetLinePhraseSegments(context, lines.front()).Count() == 1 || block.profile.Count() == 1)) {
    return true;
  }
  return std::ranges::all_of(
      lines, [&](const ColumnTextLine& line) { return LineHasRObjSucInlineGap(context, line); });
}

// Compares the strips with the lines first, at a ratio of 0.55, and then with the text boxes at a
// stricter 0.85. Either match is enough, but the counts must be equal in both.
bool IsOneStripForEachLine(const ColumnContext& context, const ColumnBlock& block, CJXQDFLR_RangeList strips,
                           float margin) {
  const CJXQDFLR_RangeList lines = RangesMeeting(context.text_extents.y, block.extent);
  // The strips are a copy, so they can take the direction of the lines before the two lists are
  // compared.
  strips.forward = lines.forward;
  if (RangeListsCorrespond(lines, strips, Counts::kMustBeEqual, 0.55f, Unmatched::kRefused)) return true;
  CJXQDFLR_RangeList texts(lines.forward);
  for (const CJXQDFLR_ContentElement* element : block.text_elements) {
    // Shrunk by the same margin as the strips, which keeps the two comparable and text rows that
    // touch apart.
    texts.InsertRange(BoxOf(context, *element).Vertical().Deflate(margin, margin));
  }
  return RangeListsCorrespond(texts, strips, Counts::kMustBeEqual, 0.85f, Unmatched::kRefused);
}

}  // namespace

// Gathers the coloured elements over the probe, checks that they form one unbroken colour, and
// then that they lie in even strips that match the lines. A refusal carries the probe too, so it
// is remembered like a yes.
LocalAnswer FindHighlightAt(const ColumnContext& context, const ColumnBlock& block,
                            const CJXQDFLR_FloatRange& probe) {
  constexpr float kSameColor = 15;
  const LocalAnswer no{probe, false};
  const bool is_full = context.edition() == Edition::Full;
  const float unit = GetContextMinUnit(context);
  const float margin = 0.125f * unit, touching = 0.2f * unit;
  if (block.graphic_profile.IsEmpty() || block.text_profile.IsEmpty() || !HoldsRunningLines(context, block)) {
    return no;
  }

  std::optional<Argb> color;
  CJXQDFLR_Rect all;
  CJXQDFLR_RangeList strips, covered;
  for (const CJXQDFLR_ContentElement* element : is_full ? block.graphic_elements : block.elements) {
    const CJXQDFLR_Rect box = BoxOf(context, *element);
    if (!RangesOverlap(box.Horizontal(), probe, Touching::DoesNotCount)) continue;
    const std::optional<Argb> own = GetElementColor(*element);
    if (!own) continue;
    if (!color) color = own;
    // Measured from the first colour found, not from the last, so a gradual change cannot drift
    // past the limit.
    if (ColorDistance(*color, *own) > kSameColor) return no;
    all.Union(box);
    // Keeps strips of neighbouring lines apart: with a margin of 1, 0-10 and 10-20 become 1-9 and
    // 11-19 instead of joining.
    strips.InsertRange(box.Vertical().Deflate(margin, margin));
    covered.InsertRange(box.Horizontal());
  }
  if (!color || covered.ExtremeGap(Extreme::kLargest) > touching ||
      !covered.Extent().Inflated(touching, touching).Contains(probe)) {
    return no;
  }

  const float thickest = strips.ExtremeLength(Extreme::kLargest);
  const float thinnest = strips.ExtremeLength(Extreme::kSmallest);
  const float one_line = is_full ? std::max(2 * unit, 1.8f * block.font_size) : 2 * unit;
  // With a unit of 10, strips must be at least 3.5 thick and differ by no more than 2.
  if (thickest > one_line || thinnest < 0.35f * unit || thickest - thinnest > touching ||
      !IsOneStripForEachLine(context, block, strips, margin)) {
    return no;
  }
  // Stored only after all tests have passed, since the block keeps it beyond this call.
  block.local_answers.AddHighlight({all, *color});
  return {probe, true};
}

}  // namespace layout::ColumnSplit
