// Text watermarks: "DRAFT" across the page, or a name repeated all over it.

#include "layout/elements/ink/color_distance.h"
#include "layout/elements/text/font_size.h"
#include "layout/processors/watermarks/candidate_groups.h"
#include "layout/processors/watermarks/text_group_filter.h"
#include "layout/processors/watermarks/watermark_helpers.h"
#include "layout/processors/watermarks/watermark_output.h"
#include "layout/processors/watermarks/watermark_rule.h"

namespace layout {
namespace {

// An unknown size counts as 0 and unknown colours as opaque black, so text with neither known is
// not striking. Opaque grey text of 16 points passes, black text of 16 points does not, and black
// text of 20 points does. Any translucency is enough at any size.
bool IsStrikingText(const CJXQDFLR_ContentElement& text) {
  constexpr float kLargeIfPale = 15, kLarge = 20;  // points
  const float size = GetElementFontSize(text).value_or(0);
  const AlphaAndLightness ink = GetTextAlphaAndLightness(text).value_or(AlphaAndLightness{});
  return ink.alpha < 255 || (ink.lightness > 0.05f && size > kLargeIfPale) || size >= kLarge;
}

// The tilted text has one colour, which differs from that of all upright text under it.
bool TiltedTextContrastsWithBody(const ElementList& tilted, const ElementList& upright) {
  constexpr float kClearlyDifferent = 300;
  if (tilted.empty()) return false;
  const PaintColors colors = TextColorsOf(*tilted.front());
  // The fill decides the colour compared, and the stroke stands in only where there is no fill.
  // The same holds for the text below.
  const std::optional<Argb> color = colors.fill ? colors.fill : colors.stroke;
  const auto has_these_colors = [&](const auto* text) { return TextColorsOf(*text) == colors; };
  if (!color || !std::ranges::all_of(tilted, has_these_colors)) return false;

  const CJXQDFLR_Rect box = BoxOf(tilted);
  bool lies_over_text = false;
  for (const CJXQDFLR_ContentElement* text : upright) {
    if (!box.Intersects(BoxOf(*text))) continue;
    const PaintColors below = TextColorsOf(*text);
    // Text without a known colour can neither refute the contrast nor count as text that is lain
    // over.
    if (!below.fill && !below.stroke) continue;
    if (ColorDistance(*color, below.fill ? *below.fill : *below.stroke) < kClearlyDifferent) return false;
    lies_over_text = true;
  }
  // Without any coloured upright text under the common box there is nothing to contrast with, and
  // the answer is no.
  return lies_over_text;
}

// Sorts text into upright, faint tilted and other tilted text. Faint text takes precedence: the
// other tilted text is returned only if there is no faint text and it contrasts with the upright
// text. Otherwise the faint list is returned, which may be empty.
ElementList CollectTiltedTextCandidates(const ElementList& all) {
  constexpr float kLeastSize = 12;  // points
  ElementList faint, other, upright;
  for (CJXQDFLR_ContentElement* element : all) {
    const CJXQDFLR_TextElement* text = AsTextElement(element);
    if (!text) continue;
    if (!IsTiltedText(*text)) {
      // Upright text is kept at any size, as it only serves for comparison; tilted text below 12
      // points is dropped.
      upright.push_back(element);
    } else if (GetElementFontSize(*text).value_or(0) >= kLeastSize) {
      (IsLightOrTranslucentText(*text) ? faint : other).push_back(element);
    }
  }
  return faint.empty() && TiltedTextContrastsWithBody(other, upright) ? other : faint;
}

ElementGroups FindTextWatermarks(const ExaminedLeaf& leaf, const ElementList& candidates) {
  if (candidates.empty()) return {};
  return FilterTextWatermarkGroups(leaf, GroupTextCandidatesIntoLines(leaf, candidates));
}

}  // namespace

bool RecognizeTiltedTextWatermark(ExaminedLeaf& leaf) {
  ElementList striking;
  for (CJXQDFLR_ContentElement* element : leaf.painted) {
    if (element->IsText() && IsStrikingText(*element)) striking.push_back(element);
  }
  // Without striking text the second search, for tilted text, is not run either.
  if (striking.empty()) return false;

  ElementGroups watermarks = FindTextWatermarks(leaf, striking);
  // Large titles were in the way, or were taken too.
  if (watermarks.size() != 1)
    watermarks = FindTextWatermarks(leaf, CollectTiltedTextCandidates(leaf.painted));
  if (watermarks.empty()) return false;
  MarkWatermark(leaf.element, watermarks);
  return true;
}

}  // namespace layout
