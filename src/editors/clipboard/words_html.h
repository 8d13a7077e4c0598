#pragma once

// Words of an editor as HTML: one "span" for each run that looks alike, and one "div" for each line.

#include <span>
#include <string>

#include "pdf/edit/font_map.h"
#include "pdf/edit/text/records.h"

namespace editors {

using WordSpan = std::span<const CJXQPVT_Word>;

// All that HTML can say about text. Cells of a table take it without any "div". Empty if the first word has
// no font.
std::u16string BuildCopyHtml(WordSpan words, IJXQ_Edit_FontMap& fonts, bool no_div);
// The same as a clipboard takes it.
std::u16string TextCopyHtml(WordSpan words, IJXQ_Edit_FontMap& fonts);
// Fonts, colours and sizes, as a clipboard takes them.
std::u16string GetWordsHtml(WordSpan words, IJXQ_Edit_FontMap& fonts);

}  // namespace editors
