#pragma once

// Rich text repeats what its field says about the look of the text: "DS" says it again, and often each
// paragraph. So it has to follow when somebody changes the field's font, size, colour or alignment.

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "pdf/edit/xhtml/rich_content.h"
#include "pdf/form/model/form_control.h"

namespace pdf {

// Returns how letters in each style of the field's text look. They follow a colour that the control's default
// appearance has in memory only.
std::vector<RichCharStyle> StylesInField(const CJXQPDF_FormControl& control, const RichText& rich);

// Only what changes.
struct TextLookChange {
  std::optional<std::u16string> font_name = {};
  std::optional<float> font_size = {};  // 0: what fits
  std::optional<uint32_t> color = {};   // 0xRRGGBB
  std::optional<int> alignment = {};    // 0 left, 1 centre, 2 right
};

// Brings "DS" and "RV" up to date. Must be called before "DA" or "Q" changes.
void ChangeRichTextLook(CJXQPDF_FormControl& control, const TextLookChange& change);

}  // namespace pdf
