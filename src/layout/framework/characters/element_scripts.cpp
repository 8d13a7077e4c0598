/*
 * Judges elements by the characters of their text: which script they are in, whether they are
 * Western, a mathematical sign or a label. The script questions about elements and spans first
 * look for one character of the script and hand the text to the script check only when they find
 * one; otherwise the check gets an empty string. The questions about CJK, Western text, signs and
 * labels run a test over the codes of an element through AllCodesPass. A page object has its
 * characters decoded from the items of its text object instead.
 */
#include "layout/framework/characters/element_scripts.h"

#include "base/ascii.h"
#include "base/text/unicode_classes.h"
#include "base/utf8.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/text/span_text.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/structure_element.h"
#include "layout/framework/characters/script_checks.h"
#include "layout/framework/characters/text_checks.h"
#include "layout/framework/fonts/font_utils.h"
#include "pdf/page/text_object.h"

namespace layout {
namespace {

using CharTest = bool(char32_t);

bool HasChar(const CJXQDFLR_ContentElement* element, CharTest test) {
  // The kind is asked first, so that only a text element reaches the cast.
  return element->IsText() && AsTextElement(element)->HasChar(test);
}

// Nothing if no character is of the script: most texts are spared the rest.
CJXQ_WideString TextIfIn(CharTest script, const CJXQDFLR_ContentElement& element) {
  // An element that is no text also ends as an empty string here, so the callers answer false for
  // it only as long as the script checks refuse an empty text.
  return HasChar(&element, script) ? element.GetText() : CJXQ_WideString();
}

// Whether it is text, and what each of its codes stands for passes `test`.
template <class Test>
bool AllCodesPass(const CJXQDFLR_ContentElement& element, Test test) {
  const CJXQDFLR_TextElement* text = AsTextElement(&element);
  // A null entry is passed over, and a text without codes passes every test. An element that is no
  // text gives false, so a caller that negates the answer must rule that case out first.
  return text && std::ranges::all_of(text->GetCharTexts(), [&](const CodeText* c) { return !c || test(*c); });
}

template <class Test>
bool ConsistsOf(const CJXQDFLR_ContentElement& element, Test test) {
  return AllCodesPass(element, [&](const CodeText& c) { return AllCharsMatch(c.text, test); });
}

// The same for a span, which must hold characters only.
CJXQ_WideString TextIfIn(CharTest script, const CJXQDFLR_StructureElement& span) {
  // A span without content gets through this line, since all_of holds for nothing, but any_of
  // below then fails and the result is empty.
  const bool is_text = span.Is(StructureType::kSpan) && span.GetContentsKind() == ContentsKind::kTextRun &&
                       std::ranges::all_of(Content(span), &CJXQDFLR_ContentElement::IsText);
  const auto has_char = [script](const auto* element) { return HasChar(element, script); };
  return is_text && std::ranges::any_of(Content(span), has_char) ? TextOf(Content(span)) : CJXQ_WideString();
}

// With the mark of which a ring behind a letter of the script may be a misreading.
template <class Test>
CJXQ_WideString WithRingsAsMarks(const CJXQ_WideString& text, Test in_script) {
  // U+0E4D lies in the Thai block, so it fits among Thai letters but is foreign among Tibetan
  // ones.
  constexpr char16_t kRingMark = 0x0E4D;
  CJXQ_WideString marked = text;
  // Starts at 1, as a ring at the very beginning has no letter before it.
  for (size_t i = 1; i < text.size(); ++i) {
    // The letter before is looked up in `text`, not in `marked`, so a mark just written does not
    // make the next ring count as standing behind a letter of the script.
    if (IsRingChar(text[i]) && in_script(text[i - 1])) marked[i] = kRingMark;
  }
  return marked;
}

// Tallies for a whole group: they run on from element to element, so the limits hold for the group
// and not for each text in it.
struct LabelCounts {
  // False for a character that no label has.
  bool Add(char32_t c) {
    const base::MajorClass kind = base::MajorClassOf(c);
    // The incremented value is at least 1 and so converts to true; a postfix increment would
    // refuse the first letter.
    if (kind == base::MajorClass::Letter) return ++letters;
    if (kind == base::MajorClass::Punctuation) return ++punctuation;
    // Digits count in ASCII form only. Whatever gets this far and is no such digit gives false,
    // which ends the scan of the group.
    return base::IsAsciiDigit(c) && ++digits;
  }

  int letters = 0, digits = 0, punctuation = 0, pictures = 0;
};

}  // namespace

bool IsMostlyArabicElement(const CJXQDFLR_ContentElement& element) {
  return IsMostlyArabicText(TextIfIn(IsArabicChar, element));
}
bool IsMostlyHebrewElement(const CJXQDFLR_ContentElement& element) {
  return IsMostlyHebrewText(TextIfIn(IsHebrewChar, element));
}
bool IsMostlyDevanagari(const CJXQDFLR_ContentElement& element) {
  return IsMostlyDevanagari(TextIfIn(IsDevanagariChar, element));
}
bool IsMostlyMyanmar(const CJXQDFLR_ContentElement& element) {
  return IsMostlyMyanmar(TextIfIn(IsMyanmarChar, element));
}
bool IsMostlyMongolianElement(const CJXQDFLR_ContentElement& element) {
  return IsMostlyMongolianText(TextIfIn(IsMongolianChar, element));
}
bool IsThaiElement(const CJXQDFLR_ContentElement& element) {
  return IsThaiText(TextIfIn(IsThaiChar, element));
}
bool IsTibetanElement(const CJXQDFLR_ContentElement& element) {
  return IsTibetanText(TextIfIn(IsTibetanChar, element));
}

bool IsArabicTextBlock(const CJXQDFLR_StructureElement& span) {
  return IsMostlyArabicText(TextIfIn(IsArabicChar, span));
}
bool IsDevanagariTextBlock(const CJXQDFLR_StructureElement& span) {
  return IsMostlyDevanagari(TextIfIn(IsDevanagariChar, span));
}
bool IsMyanmarTextBlock(const CJXQDFLR_StructureElement& span) {
  return IsMostlyMyanmar(TextIfIn(IsMyanmarChar, span));
}
bool IsThaiTextBlock(const CJXQDFLR_StructureElement& span) {
  // Rings are replaced only after a Thai character has been found, so an inserted mark cannot
  // bring in a text that had none. IsThaiElement leaves rings as they are.
  return IsThaiText(WithRingsAsMarks(TextIfIn(IsThaiChar, span), IsThaiChar));
}
bool IsTibetanTextBlock(const CJXQDFLR_StructureElement& span) {
  return IsTibetanText(WithRingsAsMarks(TextIfIn(IsTibetanChar, span), IsTibetanChar));
}

bool IsMostlyMongolianPageObject(const CJXQDFLR_PageObjectElement& link) {
  const CJXQPDF_TextObject* text = GetTextObjectOfElement(link);
  if (!text) return false;
  CJXQDFLR_FontUtils& fonts = GetElementFontUtils(link);
  // The range counts items, not characters: kerning items take up indices too and are stepped over
  // below.
  const CJXQDFLR_IntRange inked = fonts.TrimIgnorableChars(*text, {0, text->CountItems()});
  std::u16string characters;
  for (int index = inked.begin; index < inked.end; ++index) {
    const pdf::TextItem& item = text->GetItems()[index];
    if (!item.IsKerning())
      base::AppendUtf16CodePoint(characters, fonts.GetCharUnicode(text->GetFont(), item.code));
  }
  // Unlike for an element, no Mongolian character is looked for beforehand; whatever was decoded
  // goes to the check, even an empty string.
  return IsMostlyMongolianText(characters);
}

bool TextElementHasCjkChar(const CJXQDFLR_ContentElement& element) {
  // AllCodesPass is false for an element that is no text, which the negation would turn into true;
  // hence IsText comes first.
  return element.IsText() &&
         !AllCodesPass(element, [](const CodeText& c) { return !base::IsCjk(c.code_point); });
}

bool AnyTextElementHasCjkChar(ElementSpan elements) {
  return std::ranges::any_of(elements, [](const auto* element) { return TextElementHasCjkChar(*element); });
}

bool TextElementIsWestern(const CJXQDFLR_ContentElement& element) {
  const Edition edition = element.GetVersion();
  // The text of a code is judged as a whole here, while TextElementIsWesternOrMath asks about its
  // characters one by one.
  return AllCodesPass(element, [edition](const CodeText& c) { return IsWesternText(c.text, edition); });
}

bool TextElementIsWesternOrMath(const CJXQDFLR_ContentElement& element) {
  const Edition edition = element.GetVersion();
  return ConsistsOf(element, [edition](char32_t c) { return IsWesternOrMathChar(c, edition); });
}

bool TextElementIsSummationSign(const CJXQDFLR_ContentElement& element) {
  // Latin esh, Greek capital sigma and the summation sign look alike, so each of them is accepted.
  return ConsistsOf(element, CharSet(U"\u01A9\u03A3\u2211"));
}

bool TextElementIsRadicalSign(const CJXQDFLR_ContentElement& element) {
  return ConsistsOf(element, CharSet(U"√∛∜"));
}

bool ElementGroupLooksLikeLabel(ElementSpan elements) {
  constexpr int kMaxPictures = 2, kMaxDigits = 4, kMaxPunctuationWithLetters = 2;
  LabelCounts counts;
  for (const CJXQDFLR_ContentElement* element : elements) {
    // Pictures are only counted. Any other element must be text, as AllCodesPass refuses the rest
    // and so fails the group.
    if (element->IsImage()) {
      ++counts.pictures;
    } else if (!AllCodesPass(*element, [&](const CodeText& c) { return counts.Add(c.code_point); })) {
      return false;
    }
  }
  if (counts.pictures > kMaxPictures || counts.digits > kMaxDigits) return false;
  if (counts.letters > 0 && counts.punctuation > kMaxPunctuationWithLetters) return false;
  // Two pictures may be the brackets around a label; one must be the label itself.
  const bool has_text = counts.letters + counts.digits > 0;
  // Beside one picture, letters or digits rule a label out, but punctuation does not. Without
  // pictures a letter or digit is needed, so an empty group or bare punctuation fails.
  return counts.pictures == kMaxPictures || has_text == (counts.pictures == 0);
}

bool IsLabelLikeContentBlock(const CJXQDFLR_StructureElement& leaf) {
  return leaf.IsLeaf() && ElementGroupLooksLikeLabel(Content(leaf));
}

}  // namespace layout
