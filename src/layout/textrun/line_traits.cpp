/*
 * Finds out what a line contains and returns it as a set of flags. TraitsOf starts with the
 * structure, that is the decorations, stacked rows, kinds of children and reading direction, and
 * then walks once through the content elements and their characters. Flags are only ever added, so
 * the order of the checks does not matter, except that the last two characters are remembered from
 * one element to the next.
 */
#include "layout/textrun/line_traits.h"

#include "base/ascii.h"
#include "layout/elements/element_access.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/page_facts.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/script_checks.h"
#include "layout/framework/fonts/font_utils.h"

namespace layout {
namespace {

constexpr char32_t kChineseZero = U'〇';

// Looks at the element itself and at all levels below it, and stops at the first stack.
bool HasStack(const CJXQDFLR_StructureElement& element) {
  return element.GetContentsKind() == ContentsKind::kStacked ||
         std::ranges::any_of(Children(element), [](const auto* child) { return HasStack(*child); });
}

LineTraits TraitsOfChildren(const CJXQDFLR_StructureElement& line) {
  LineTraits traits = kNoTraits;
  // Looks at direct children only; a formula deeper in the line sets no flag here.
  for (const CJXQDFLR_StructureElement* child : MainChildren(line)) {
    if (child->Is(StructureType::kFormula)) traits |= kFormulas;
    if (child->Is(StructureType::kActualText)) traits |= kRecognizedText;
  }
  return traits;
}

LineTraits TraitsOfCharacter(char32_t c) {
  // The short way out for most text; a letter that also counts as an operator goes on to the
  // checks below.
  if (base::IsAsciiLetter(c) && !IsOperatorChar(c)) return kNoTraits;
  LineTraits traits = kNoTraits;
  if (IsOperatorChar(c) || IsFormulaChar(c) || IsArrowOrComparisonChar(c)) traits |= kOperators;
  // The scripts and raised characters below all lie beyond ASCII, so the lookups are spared.
  if (c < 0x80) return traits;
  const base::BidiClass direction = GetUnicodeBidiClass(c);
  // Hebrew letters, Arabic letters and Arabic digits; a line with nothing but such digits is
  // flagged too.
  if (direction == base::BidiClass::R || direction == base::BidiClass::AL ||
      direction == base::BidiClass::AN) {
    traits |= kRightToLeft;
  }
  if (IsThaiChar(c) || IsTibetanChar(c) || IsDevanagariChar(c) || IsMyanmarChar(c)) traits |= kClusterScripts;
  if (IsMongolianChar(c)) traits |= kMongolian;
  if (IsSuperOrSubscriptChar(c)) traits |= kRaisedCharacters;
  return traits;
}

// "Hello" painted from the "o" on, as some programs do that also write Hebrew.
bool IsPaintedLeftwards(const CJXQDFLR_TextElement& text) {
  if (text.GetCharCount() < 2 || GetTextElementDirectionCode(*text.link()) != PageDirection::kLeft)
    return false;
  const int first = text.GetCharIntRange().begin, last = text.GetLastCharIndex();
  // Compares only the two ends. If "o" is painted first at 34 to 40 and "H" last at 10 to 16, then
  // 16 <= 34 holds; painted the usual way, 40 <= 10 does not.
  return text.GetCharBBox(last).right <= text.GetCharBBox(first).left;
}

}  // namespace

bool MayBeMisread(const CJXQDFLR_TextElement& text, int index) {
  return text.GetCharCodePoint(index) == kChineseZero ||
         text.GetFontUtils().GetCodeTextSource(text.GetFont(), text.GetCharCode(index)).source != 0;
}

LineTraits TraitsOf(const CJXQDFLR_StructureElement& line) {
  LineTraits traits = LeadingChildren(line).empty() ? kNoTraits : kDecorations;
  if (HasStack(line)) traits |= kStackedRows;
  traits |= TraitsOfChildren(line);
  // Latin lines may belong to Hebrew paragraphs.
  if (line.GetOrientation().GetWritingDirection() == WritingDirection::kRightToLeft ||
      FactsOf(line.GetRecognizeContext()).ReadsFromRight()) {
    traits |= kRightToLeft;
  }
  const CJXQDFLR_FontUtils& fonts = FontUtilsOf(line.GetRecognizeContext());
  // Without either of them the source of each character need not be looked up.
  const bool reads_pictures = fonts.glyph_imager || fonts.unicode_provider;
  const bool is_upright = line.GetOrientation().GetRotation() == BlockRotation::kUpright;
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
    // The check compares left and right on the page, which says something only about upright
    // lines.
    if (is_upright && IsPaintedLeftwards(*text)) traits |= kPaintedBackwards;
    const CJXQDFLR_IntRange range = text->GetCharIntRange();
    for (int i = range.begin; i < range.end; ++i) {
      const char32_t c = text->GetCharCodePoint(i);
      // Characters without a code point do not come between a dot and its neighbours.
      if (c == 0) continue;
      traits |= TraitsOfCharacter(c);
      // The zero is tested first because it counts even where no pictures are read.
      if (c == kChineseZero || (reads_pictures && MayBeMisread(*text, i))) traits |= kRecognizedText;
      if (before_last > ' ' && (last == '.' || last == U'．') && c > ' ') traits |= kDotsInWords;
      before_last = std::exchange(last, c);
    }
  });
  // Graphics leave `last` alone, so a hyphen counts even if a picture follows it.
  if (last == '-') traits |= kHyphenAtEnd;
  return traits;
}

}  // namespace layout
