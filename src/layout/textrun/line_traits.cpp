#include "layout/textrun/line_traits.h"

#include "layout/elements/element_access.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/script_tests.h"

namespace layout {
namespace {

bool HasStack(const CJXQDFLR_StructureElement& element) {
  return element.GetContentsKind() == ContentsKind::kStacked ||
         std::ranges::any_of(Children(element), [](const auto* child) { return HasStack(*child); });
}

LineTraits TraitsOfCharacter(char32_t c) {
  LineTraits traits = kNoTraits;
  if (IsOperatorChar(c) || IsFormulaChar(c) || IsArrowOrComparisonChar(c)) traits |= kOperators;
  if (c < 0x80) return traits;
  const base::BidiClass direction = GetUnicodeBidiClass(c);
  if (direction == base::BidiClass::R || direction == base::BidiClass::AL ||
      direction == base::BidiClass::AN) {
    traits |= kRightToLeft;
  }
  if (IsThaiChar(c) || IsTibetanChar(c) || IsScript9Char(c) || IsScript22Char(c)) traits |= kClusterScripts;
  if (IsMongolianChar(c)) traits |= kMongolian;
  if (IsSuperOrSubscriptChar(c)) traits |= kRaisedCharacters;
  return traits;
}

}  // namespace

LineTraits TraitsOf(const CJXQDFLR_StructureElement& line) {
  LineTraits traits = LeadingChildren(line).empty() ? kNoTraits : kDecorations;
  if (HasStack(line)) traits |= kStackedRows;
  if (line.GetOrientation().GetWritingDirection() == WritingDirection::kRightToLeft) traits |= kRightToLeft;
  int elements = 0;
  char32_t before_last = 0, last = 0;
  ForEachContentElement(line, [&](CJXQDFLR_ContentElement& element) {
    if (++elements > 1) traits |= kSeveralParts;
    if (IsLinkOrMarkupAnnotElement(element) || element.IsAnnotation()) traits |= kLinksOrMarkup;
    const CJXQDFLR_TextElement* text = AsTextElement(&element);
    if (!text) {
      traits |= kGraphics;
      return;
    }
    const CJXQDFLR_IntRange range = text->GetCharIntRange();
    for (int i = range.begin; i < range.end; ++i) {
      const char32_t c = text->GetCharCodePoint(i);
      if (c == 0) continue;
      traits |= TraitsOfCharacter(c);
      if (before_last > ' ' && (last == '.' || last == U'．') && c > ' ') traits |= kDotsInWords;
      before_last = std::exchange(last, c);
    }
  });
  if (last == '-') traits |= kHyphenAtEnd;
  return traits;
}

}  // namespace layout
