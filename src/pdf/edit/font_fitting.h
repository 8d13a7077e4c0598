#pragma once

// Rich text that shrinks until it fits, while its letters keep their proportions.

#include "pdf/edit/text/variable_text.h"

namespace pdf {

// Scales all words by what the text's own font size changes to. Does not typeset.
void ScaleWords(CJXQPDF_VariableText& text, float font_size);

// Typesets the text as large as it fits, up to this font size of its own.
void TypesetToFit(CJXQPDF_VariableText& text, float largest_size);

}  // namespace pdf
