#pragma once

#include "pdf/edit/text/records.h"
#include "pdf/edit/text_format.h"

namespace pdf {

// Returns how a word looks, for new words: without its glyph, where it stood on the page, and all else that
// holds for this one alone.
CJXQPVT_WordProps LookOf(CJXQPVT_WordProps word);

// Returns whether a character is an accent that programs such as TeX draw apart from its letter.
bool IsAccent(char16_t character);

// Gives a word a property that no font has a say in. Returns whether that changed anything.
bool AssignProperty(TextProperty property, const CJXQPVT_WordProps& wanted, CJXQPVT_WordProps& props);

// Shears by fifteen degrees, if the word is not slanted yet, or takes that back. It follows the direction in
// which the text runs. False if the word was so already.
bool ApplySyntheticItalic(CJXQPVT_WordProps& props, bool on);

}  // namespace pdf
