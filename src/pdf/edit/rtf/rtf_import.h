#pragma once

// RTF from the clipboard, as words for an editor. Pictures, headers, notes for other programs and the page's
// layout are left out; cells end in a blank, rows in a new line, and indents are blanks.

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace pdf {

constexpr uint32_t kNoRtfColor = 0xFFFFFF;

// Bits of JXQRTFTextRun::flags.
namespace rtf_flag {
constexpr uint32_t kHighlight = 0x1;
constexpr uint32_t kUnderline = 0x2;
constexpr uint32_t kStrikeOut = 0x4;
constexpr uint32_t kBold = 0x20;
constexpr uint32_t kItalic = 0x40;
constexpr uint32_t kSuperscript = 0x80;
constexpr uint32_t kSubscript = 0x100;
}  // namespace rtf_flag

}  // namespace pdf

// Text that looks alike. A CR and an LF end a paragraph.
struct JXQRTFTextRun {
  std::u16string font_name;  // empty: none was chosen
  int charset = -1;          // of that font, as Windows counts them; -1: none
  uint32_t text_color = 0;   // RGB
  uint32_t highlight_color = pdf::kNoRtfColor;
  float font_size = 12;
  uint32_t flags = 0;
  std::u16string text;
};

namespace pdf {

struct RtfText {
  std::vector<JXQRTFTextRun> runs;
  uint32_t shading_color = kNoRtfColor;  // behind all that has no highlight of its own
};

}  // namespace pdf

// Takes any bytes; what is no RTF comes out as text.
pdf::RtfText RtfParserRun(std::string_view rtf);
