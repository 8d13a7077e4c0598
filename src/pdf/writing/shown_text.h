#pragma once

#include "pdf/page/fwd.h"
#include "pdf/writing/content_text.h"

namespace pdf {

// The operators that show the characters of a text object, which has a font: one "TJ", or a "Td" and a "Tj"
// for each character if an editor has shifted some.
void WriteText(ContentText& content, const CJXQPDF_TextObject& text);

}  // namespace pdf
