#pragma once

// Text of several looks, as notes and rich-text fields have it: which fonts it is set in, and how it is
// drawn.

#include <string>
#include <string_view>

#include "pdf/edit/xhtml/rich_content.h"
#include "pdf/form/appearance/canvas.h"
#include "pdf/form/fonts/field_font_map.h"
#include "pdf/form/model/default_appearance.h"

namespace pdf {

struct CharacterLook {
  std::string family;
  float size = 0;
  uint32_t color = 0xFF000000;  // ARGB
  bool bold = false, italic = false, underline = false, line_through = false;
  ScriptKind script = ScriptKind::Normal;

  bool operator==(const CharacterLook&) const = default;
};

CharacterLook LookOf(const RichCharStyle& style);

// What holds where the rich text says nothing: "DS", and before that "DA", which other programs often leave
// as it was first. The size may be 0.
RichCharStyle DefaultStyleOf(const CJXQPDF_DAString& appearance, std::string_view style);

// The font that "DA" names, or one that the form has under that name and that has all letters of `text`; all
// others are standard fonts.
int FontIndexOf(CBA_FontMap& fonts, const CharacterLook& look, std::string_view default_key,
                std::u16string_view text = {});

CJXQPVT_WordProps WordPropsOf(const CharacterLook& look, int font_index);

// Draws it with the lines below and through its words. `color` is for plain text.
void DrawStyledText(Canvas& canvas, CJXQPDF_VariableText& text, IJXQ_Edit_FontMap& fonts,
                    const DeviceColor& color, const TextRunOptions& options);

}  // namespace pdf
