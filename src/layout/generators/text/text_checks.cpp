/*
 * Answers questions about the text of elements: whether there is any, which way it runs and
 * whether its script may run down the page. Turned text is told by the angle of its matrix,
 * vertical writing by the advance that the font measures. Graphics are judged by the text
 * recognised in their parts. The checks keep no state and change nothing.
 */
#include "layout/generators/text/text_checks.h"

#include "base/text/unicode_classes.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/order/text_cores.h"
#include "layout/framework/characters/element_scripts.h"
#include "layout/framework/characters/script_checks.h"
#include "layout/framework/fonts/font_utils.h"

namespace layout {
namespace {

int AngleOfText(const CJXQDFLR_ContentElement& element) {
  return MatrixQuarterTurnAngle(element.GetMatrix());
}

// Elements without path or image parts give an empty string, which the callers take as no match.
CJXQ_WideString RecognisedText(const CJXQDFLR_ContentElement& element) {
  return HasPathOrImageParts(element) ? element.FindPartList()->CollectEntryTexts() : CJXQ_WideString();
}

}  // namespace

bool ShowsText(const CJXQDFLR_ContentElement& element) {
  const ElementKind kind = element.GetKind();
  return element.IsText() || kind == ElementKind::kFormula || kind == ElementKind::kChemFormula ||
         HasPathOrImageParts(element);
}

bool IsOversizedGlyphElement(const CJXQDFLR_ContentElement& element) {
  constexpr float kFarOff = 6.5f;
  const CJXQDFLR_TextElement* text = AsTextElement(&element);
  if (!text || text->GetCharCount() > 1 ||
      !AllMappedCharsPass(*text, [](char32_t c) { return IsCjkScript(GetUnicodeScript(c)); })) {
    return false;
  }
  const CJXQDFLR_Rect glyph = BoxOf(element), clipped = BoxOf(element, Measure::kFontClipped);
  // The smaller extent must be above zero, so an empty box never counts as different. Beside an
  // extent of 10, one of 66 is far off and one of 65 is not.
  const auto differ = [](float a, float b) {
    return std::min(a, b) > 0 && std::max(a, b) > kFarOff * std::min(a, b);
  };
  return differ(glyph.Width(), clipped.Width()) || differ(glyph.Height(), clipped.Height());
}

bool IsRotatedWesternText(const CJXQDFLR_ContentElement& element) {
  if (!RunsDown(AngleOfText(element))) return false;
  if (element.IsText()) return TextElementIsWestern(element);
  const CJXQ_WideString text = RecognisedText(element);
  return !text.empty() && IsWesternText(text, element.GetVersion());
}

bool IsRotatedMongolianText(const CJXQDFLR_ContentElement& element) {
  return element.IsText() && RunsDown(AngleOfText(element)) && IsMostlyMongolianElement(element);
}

bool RunsDown(const CJXQDFLR_TextElement& text, CJXQDFLR_IntRange characters) {
  // Vertical writing alone is not enough: the measured advance of these characters must also be a
  // vertical line.
  return text.IsVertical() &&
         text.GetFontUtils().MeasureCharRange(text.GetTextObject(), characters).advance.IsVerticalLine();
}

bool AllVerticalUnityText(ElementSpan elements) {
  bool any = false;
  for (const CJXQDFLR_ContentElement* element : elements) {
    // Elements without CJK characters neither help nor hurt. A list of nothing else, or an empty
    // one, gives false because `any` stays unset.
    if (!element->IsText() || !TextElementHasCjkChar(*element)) continue;
    if (!RunsDown(*AsTextElement(element))) return false;
    any = true;
  }
  return any;
}

bool HasVerticalUnityText(ElementSpan elements) {
  return std::ranges::any_of(elements, [](const CJXQDFLR_ContentElement* element) {
    // One such element is enough here, whereas AllVerticalUnityText fails on the first CJK text
    // that does not run down.
    return element->IsText() && TextElementHasCjkChar(*element) && RunsDown(*AsTextElement(element));
  });
}

bool MayRunVertically(const CJXQDFLR_ContentElement& element) {
  // This asks about the script, not the present direction: horizontal Chinese text passes too.
  if (element.IsText()) return TextElementHasCjkChar(element) || IsMostlyMongolianElement(element);
  return HasCjkCharacter(RecognisedText(element));
}

}  // namespace layout
