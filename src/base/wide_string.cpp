/*
 * Decodes bytes of several encodings into UTF-16 text, encodes it again, and searches and splits
 * it. UTF-8 goes through the incremental decoder, and both UTF-16 byte orders share one loop that
 * differs in the function reading a unit.
 */
#include "base/wide_string.h"

#include "base/bytes.h"
#include "base/code_page.h"
#include "base/number_text.h"
#include "base/utf8.h"

namespace {

CJXQ_WideString FromBytePairs(std::string_view bytes, uint64_t (*read_unit)(base::ByteSpan)) {
  // An odd last byte is dropped: five bytes give two units.
  CJXQ_WideString text(bytes.size() / 2, u'\0');
  for (size_t i = 0; i < text.size(); ++i) {
    text[i] = static_cast<char16_t>(read_unit(base::AsBytes(bytes).subspan(2 * i, 2)));
  }
  return text;
}

}  // namespace

CJXQ_WideString CJXQ_WideString::FromLocal(std::string_view text) {
  return CodePageDecode(base::kSystemCodePage, text);
}

CJXQ_WideString CJXQ_WideString::FromUTF8(std::string_view text) {
  Utf8Decoder decoder;
  for (const char byte : text) decoder.Input(byte);
  return decoder.Take();
}

CJXQ_WideString CJXQ_WideString::FromLatin1(std::string_view text) {
  // A signed char of 0xE9 would widen to 0xFFE9; read as a byte it becomes U+00E9.
  const base::ByteSpan bytes = base::AsBytes(text);
  return CJXQ_WideString(bytes.begin(), bytes.end());
}

CJXQ_WideString CJXQ_WideString::FromUTF16LE(std::string_view bytes) {
  return FromBytePairs(bytes, base::LittleEndian);
}

CJXQ_WideString CJXQ_WideString::FromUTF16BE(std::string_view bytes) {
  return FromBytePairs(bytes, base::BigEndian);
}

int CJXQ_WideString::Find(std::u16string_view part, int start) const {
  // Empty text answers -1 even for an empty part.
  return empty() || start < 0 ? -1 : ToIndex(find(part, start));
}

int CJXQ_WideString::GetInteger() const { return WideStringToInt(*this); }

float CJXQ_WideString::GetFloat() const { return WideStringToFloat(*this); }

CJXQ_ByteString CJXQ_WideString::UTF8Encode() const { return WideStringToUtf8(*this); }

CJXQ_ByteString CJXQ_WideString::UTF16LE_Encode(bool terminate) const {
  CJXQ_ByteString bytes;
  bytes.reserve(2 * size() + 2);
  // The low byte goes first, so U+20AC becomes AC 20.
  for (const char16_t unit : *this) bytes += {static_cast<char>(unit), static_cast<char>(unit >> 8)};
  if (terminate) bytes.append(2, '\0');
  return bytes;
}

std::vector<CJXQ_WideString> SplitWideText(std::u16string_view text, char16_t separator) {
  std::vector<CJXQ_WideString> pieces;
  while (!text.empty()) {
    const size_t end = std::min(text.find(separator), text.size());
    pieces.emplace_back(text.substr(0, end));
    // The last piece may have no separator behind it, and remove_prefix must not go past the end.
    // "a,,b," gives "a", "" and "b".
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return pieces;
}
