#pragma once

// China, Taiwan, Japan and Korea draw many ideographs differently, but Unicode has one character for all.

#include "pdf/font/fonts/font_types.h"
#include "pdf/font/fonts/fwd.h"

class CJXQPDF_Document;

namespace pdf {

// Returns the charset of the language whose ideographs the font has; kDefault if it has too few letters to
// tell.
FontCharset IdeographFormsOf(const CJXQPDF_Font& font);

// The same for the text of the pages that have been loaded.
FontCharset IdeographFormsOf(CJXQPDF_Document& document);

}  // namespace pdf
