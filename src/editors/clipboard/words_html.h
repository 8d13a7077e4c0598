#pragma once

// Converts words of an editor into HTML, with a "span" for each run of the same style and a "div" for each
// line.

#include <span>
#include <string>

#include "pdf/edit/font_map.h"
#include "pdf/edit/text/records.h"

namespace editors {

using WordSpan = std::span<const CJXQPVT_Word>;

// Returns the words with their whole style, for table cells without any "div". Empty if the first word has no
// font.
std::u16string BuildCopyHtml(WordSpan words, IJXQ_Edit_FontMap& fonts, bool no_div);
// Returns the same in the clipboard's HTML format.
std::u16string TextCopyHtml(WordSpan words, IJXQ_Edit_FontMap& fonts);
// Returns the words with fonts, colours and sizes only, in the clipboard's HTML format.
std::u16string GetWordsHtml(WordSpan words, IJXQ_Edit_FontMap& fonts);

}  // namespace editors
