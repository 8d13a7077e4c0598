/*
 * Turns the characters of a text object into operators of a content stream. Text without shifted
 * items becomes one array with kerning numbers between its strings; otherwise each character is
 * placed and shown by itself. Both ways get the bytes of a character from BytesOfCode. The font is
 * not selected here, so its operator has to stand in the stream before.
 */
#include "pdf/writing/shown_text.h"

#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/text_object.h"

namespace pdf {
namespace {

std::string BytesOfCode(const CJXQPDF_Font& font, uint32_t code) {
  if (font.HasTwoByteCodes()) {  // the saved font knows only glyph numbers
    const auto taught = font.GetGlyphOverrides().find(code);
    const uint32_t glyph = taught != font.GetGlyphOverrides().end() ? taught->second : code;
    // The high byte comes first: glyph 0x0123 gives the bytes 01 and 23.
    return {static_cast<char>(glyph >> 8), static_cast<char>(glyph)};
  }
  std::string bytes;
  font.AppendChar(bytes, code);
  return bytes;
}

void WriteHex(ContentText& content, std::string_view bytes) {
  constexpr std::string_view kDigits = "0123456789abcdef";
  for (const unsigned char byte : bytes)
    content.Raw(kDigits.substr(byte >> 4, 1)).Raw(kDigits.substr(byte & 15, 1));
}

void WriteLiteralChar(ContentText& content, char byte) {
  constexpr std::string_view kSpecial = "\t\n\f\r()\\";
  constexpr std::string_view kEscaped = "tnfr()\\";
  if (const size_t index = kSpecial.find(byte); index != kSpecial.npos) {
    content.Raw("\\").Raw(kEscaped.substr(index, 1));
  } else {
    content.Raw({&byte, 1});
  }
}

// Codes of one byte stand in literal strings, longer ones in hexadecimal strings.
void WriteKernedText(ContentText& content, const CJXQPDF_TextObject& text) {
  // Empty while no string is open. One-byte codes A and B, a kerning of -50 and C give
  // [(AB)-50(C)] TJ.
  std::string_view closing;  // the bracket of the open string
  content.Raw("[");
  for (const TextItem& item : text.GetItems()) {
    if (item.IsKerning()) {
      // A kerning of 0 moves nothing, so an open string can go on.
      if (item.position == 0) continue;
      content.Raw(closing.empty() ? " " : std::exchange(closing, ""))
          .WriteNumber(item.position, kParameterDigits);
      continue;
    }
    const std::string bytes = BytesOfCode(*text.GetFont(), item.code);
    const bool is_literal = bytes.size() == 1;
    if (const std::string_view needed = is_literal ? ")" : ">"; closing != needed) {
      content.Raw(std::exchange(closing, needed)).Raw(is_literal ? "(" : "<");
    }
    if (is_literal) {
      WriteLiteralChar(content, bytes[0]);
    } else {
      WriteHex(content, bytes);
    }
  }
  content.Raw(closing).Raw("] ").Operator("TJ");
}

void WriteShiftedChars(ContentText& content, const CJXQPDF_TextObject& text) {
  CJXQ_PointF step;  // from the origin of the last character to the unshifted one of the next
  for (int i = 0; i < text.CountItems(); ++i) {
    const TextItem& item = text.GetItems()[i];
    if (item.IsKerning()) continue;
    const auto [offset, flag] = text.GetItemAdjustment(i);
    step = step + offset;
    if (flag == 0) step.x += text.text_state->char_spacing;
    content.Number(step.x).Number(step.y).Operator("Td").Raw("<");
    WriteHex(content, BytesOfCode(*text.GetFont(), item.code));
    content.Raw("> ").Operator("Tj");
    // "Td" counts from where the last "Td" led, not from where "Tj" ended, so the advance belongs
    // to the step. The shift is taken back: after an advance of 10 and a shift of (2, 1) the step
    // is (8, -1).
    step = CJXQ_PointF{text.GetCharAdvance(item.code), 0} - offset;
  }
}

}  // namespace

void WriteText(ContentText& content, const CJXQPDF_TextObject& text) {
  if (text.HasItemOffsets()) {
    WriteShiftedChars(content, text);
  } else {
    WriteKernedText(content, text);
  }
}

}  // namespace pdf
