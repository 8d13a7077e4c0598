/*
 * Changes the text of single characters in the text objects of a page. Both passes walk the object
 * links, let ReadCharTexts fill the texts kept in a link, and then redirect single entries to
 * altered copies. The copies belong to a store in the context, so the texts they were made from
 * stay as they are.
 */
#include "layout/input/corrected_texts.h"

#include <algorithm>
#include <deque>
#include <ranges>
#include <span>
#include <unordered_map>

#include "base/text/unicode_classes.h"
#include "layout/elements/char_texts.h"
#include "layout/elements/page_object_link.h"
#include "layout/elements/page_object_readers.h"
#include "layout/framework/fonts/font_utils.h"
#include "layout/framework/recognize_context.h"
#include "pdf/core/objects/object.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"
#include "pdf/text/accented_letters.h"
#include "pdf/text/glyph_table.h"

namespace layout {
namespace {

// The char texts hold plain pointers to these entries. Appending to a deque leaves its elements in
// place, whereas a growing vector would move them and break the pointers.
struct CorrectedTexts {
  std::deque<CodeText> texts;  // where they stay
};

// Needs a non-null `text`, which is copied and then made to point to the copy. The copy keeps its
// old code point unless the caller sets another through the returned reference.
CodeText& CorrectText(CJXQDFLR_RecognizeContext& context, const CodeText*& text, std::u16string_view right) {
  CodeText& changed = context.PerJob<CorrectedTexts>().texts.emplace_back(*text);
  changed.text = CJXQ_WideString(right);
  text = &changed;
  return changed;
}

// The innermost dictionary around the object that has such a text.
const CJXQPDF_Dictionary* ActualTextOf(const CJXQPDF_TextObject& object) {
  for (const CJXQPDF_MarkedContentItem& mark : std::views::reverse(object.content_marks.GetItems())) {
    const CJXQPDF_Dictionary* const properties = mark.GetProperties();
    if (properties && properties->KeyExist("ActualText")) return properties;
  }
  return nullptr;
}

bool AreLetters(std::u16string_view text) {
  // The test for empty is needed because all_of accepts an empty range.
  return !text.empty() && std::ranges::all_of(text, [](char16_t unit) {
    return MajorOf(GetCharClass(unit)) == base::MajorClass::Letter ||
           GetCharClass(unit) == base::CharClass::NonSpacingMark;
  });
}

// A letter or two with their signs, which several glyphs may show together.
bool IsCluster(std::u16string_view text) {
  // Counted in UTF-16 units: two letters with one sign each just fit. An "e" with a combining
  // acute passes, while "fi" fails for want of a sign.
  constexpr size_t kLongest = 4;
  return text.size() <= kLongest && std::ranges::any_of(text, [](char16_t unit) {
           return GetCharClass(unit) == base::CharClass::NonSpacingMark;
         });
}

}  // namespace

void JoinAccents(CJXQDFLR_RecognizeContext& context) {
  pdf::GlyphTables glyphs;
  const pdf::AccentedLetters accented(pdf::CollectTextObjects(context.page), glyphs);
  if (accented.empty()) return;
  for (const LinkRef& link : context.object_links) {
    const CJXQPDF_TextObject* const object = GetTextObjectOfElement(*link);
    const pdf::AccentedLetters::OfObject* const letters = object ? accented.In(object) : nullptr;
    if (!letters) continue;
    std::vector<const CodeText*>& texts = link->KeptCharTexts();
    // The entries must be there before one can be redirected by its item index.
    ReadCharTexts(FontUtilsOf(context), *object, texts);
    // The code points stay: by them, accents are known as such and find their lines.
    for (const auto& [item, text] : *letters) CorrectText(context, texts[item], text);
  }
}

void TakeActualTexts(CJXQDFLR_RecognizeContext& context) {
  // A text that stands for several objects can't be divided among them.
  std::unordered_map<const CJXQPDF_Dictionary*, int> objects;
  // The first pass counts the text objects under each dictionary, so that the second can leave out
  // those with two or more.
  for (const LinkRef& link : context.object_links) {
    const CJXQPDF_TextObject* const object = GetTextObjectOfElement(*link);
    if (const CJXQPDF_Dictionary* const properties = object ? ActualTextOf(*object) : nullptr)
      ++objects[properties];
  }
  if (objects.empty()) return;
  for (const LinkRef& link : context.object_links) {
    const CJXQPDF_TextObject* const object = GetTextObjectOfElement(*link);
    const CJXQPDF_Dictionary* const properties = object ? ActualTextOf(*object) : nullptr;
    if (!properties || objects[properties] != 1) continue;
    const CJXQ_WideString actual = properties->GetUnicodeTextFor("ActualText");
    // An object of one character may take letters of any number, such as "ffi" for a ligature. One
    // with more characters takes a cluster at most, since its letters can't be dealt out to them.
    if (!AreLetters(actual) || (object->CountChars() != 1 && !IsCluster(actual))) continue;
    std::vector<const CodeText*>& texts = link->KeptCharTexts();
    ReadCharTexts(FontUtilsOf(context), *object, texts);
    const auto is_glyph = [](const CodeText* text) { return text != nullptr; };
    const auto glyph = std::ranges::find_if(texts, is_glyph);
    if (glyph == texts.end()) continue;
    // The first glyph will carry the whole text, so the later ones must say nothing, or letters
    // would appear twice. This comes before the comparison below, as it is needed even if the
    // first glyph is right already.
    for (const CodeText*& other : std::span(glyph + 1, texts.end()) | std::views::filter(is_glyph))
      CorrectText(context, other, {});
    if ((*glyph)->text == actual) continue;
    // Unlike in JoinAccents, the code point follows the new text here.
    CorrectText(context, *glyph, actual).code_point = SingleCodePointOfText(actual);
  }
}

}  // namespace layout
