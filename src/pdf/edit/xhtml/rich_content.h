#pragma once

// The words of a rich text as the entries that keep them: "RC" of a note has paragraphs of styled text, "DS"
// what holds where those say nothing.

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/function_ref.h"
#include "pdf/edit/text/records.h"
#include "pdf/edit/xhtml/rich_text.h"

// One UTF-16 unit of a rich text.
struct RichCharStyle {
  int index = -1;  // over the whole text
  char16_t character = 0;
  int paragraph = 0;
  std::u16string font_family = {};  // the first that is named
  float font_size = 12;
  uint32_t color = 0;      // ARGB; 0 if none is given
  int text_align = 0;      // left, centre, right, justified
  int vertical_align = 0;  // 1: raised, 2: lowered, as in pdf::ScriptKind
  bool bold = false, italic = false, underline = false, line_through = false;
  float line_height = 0, letter_spacing = 0;
};

namespace pdf {

// What "DS" says. Without a size the one of "DA" holds.
struct DefaultStyle {
  std::string font_name = {};
  float font_size = 0;
  std::string text_align = {};
  std::optional<uint32_t> color = {};  // 0xRRGGBB
};

// Returns how letters in each style of the text look, and in that of its body what it leaves open.
std::vector<RichCharStyle> StylesOf(const RichText& rich, const RichCharStyle& defaults);

// The letters of words as they are stored. As words, lam and alef are one glyph, and SARA AM is two.
std::u16string AsWritten(std::u16string_view letters);

// The base name of a font; empty if there is none.
using FontNameOf = base::FunctionRef<std::string(int font_index)>;

}  // namespace pdf

// The words of each section become a paragraph, wherever its lines end. Those without properties are set
// left.
std::string WriteRichContent(std::span<const CJXQPVT_Word> words, pdf::FontNameOf font_name,
                             std::span<const CJXQPVT_SecProps> paragraphs = {});
// Returns nothing if there are no words.
std::optional<std::string> WriteDefaultStyle(std::span<const CJXQPVT_Word> words, pdf::FontNameOf font_name);

// Returns nothing unless the text, in UTF-8, is a "body".
std::optional<std::vector<RichCharStyle>> ReadRichContent(std::string_view text);
// Puts what a "style", in UTF-8, says on top of the present one.
void ParseRichTextStyle(std::string_view style, RichCharStyle& character);
pdf::DefaultStyle ParseDefaultStyle(std::string_view text);
