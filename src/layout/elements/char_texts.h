#pragma once

#include <span>
#include <vector>

#include "layout/framework/fonts/code_text.h"
#include "pdf/page/fwd.h"

namespace layout {

class CJXQDFLR_FontUtils;

// Reads into `kept`, unless they are there, the texts of all items of an object; null for a kerning. Elements
// read them from their link, so a step that knows better may change them before there are any.
std::span<const CodeText* const> ReadCharTexts(CJXQDFLR_FontUtils& fonts, const CJXQPDF_TextObject& object,
                                               std::vector<const CodeText*>& kept);

}  // namespace layout
