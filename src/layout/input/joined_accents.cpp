/*
 * Finds the accented letters among the page's text objects and swaps the texts of those letters in
 * the links' kept lists. The lists hold pointers, so each changed text is a copy stored for the
 * job, and the list entry is pointed at it. Links without such letters are left alone.
 */
#include "layout/input/joined_accents.h"

#include <deque>

#include "layout/elements/char_texts.h"
#include "layout/elements/page_object_link.h"
#include "layout/elements/page_object_readers.h"
#include "layout/framework/fonts/font_utils.h"
#include "layout/framework/recognize_context.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"
#include "pdf/text/accented_letters.h"
#include "pdf/text/glyph_table.h"

namespace layout {
namespace {

// The links point into this deque. Appending to a deque does not move its elements, as growing a
// vector could.
struct JoinedTexts {
  std::deque<CodeText> texts;  // where they stay
};

}  // namespace

void JoinAccents(CJXQDFLR_RecognizeContext& context) {
  pdf::GlyphTables glyphs;
  const pdf::AccentedLetters accented(pdf::CollectTextObjects(context.page), glyphs);
  if (accented.empty()) return;
  std::deque<CodeText>& joined = context.PerJob<JoinedTexts>().texts;
  for (const LinkRef& link : context.object_links) {
    const CJXQPDF_TextObject* const object = GetTextObjectOfElement(*link);
    const pdf::AccentedLetters::OfObject* const letters = object ? accented.In(object) : nullptr;
    if (!letters) continue;
    std::vector<const CodeText*>& texts = link->KeptCharTexts();
    // Fills the list that the item indices below refer to, so it has to come first.
    ReadCharTexts(FontUtilsOf(context), *object, texts);
    for (const auto& [item, text] : *letters) {
      // The code points stay: by them, accents are known as such and find their lines.
      CodeText& changed = joined.emplace_back(*texts[item]);
      changed.text = CJXQ_WideString(text);
      texts[item] = &changed;
    }
  }
}

}  // namespace layout
