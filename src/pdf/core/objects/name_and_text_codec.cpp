/*
 * Turns names, strings and text into their written form and back. Names and strings are handled
 * byte by byte, while text passes between bytes and UTF-16. One table serves both directions for
 * text: decoding indexes it and encoding searches it. Text that the table cannot express in full
 * is written as big-endian UTF-16 behind a mark.
 */
#include "pdf/core/objects/name_and_text_codec.h"

#include <algorithm>
#include <array>
#include <optional>

#include "base/ascii.h"
#include "base/code_page.h"
#include "base/number_text.h"
#include "pdf/core/file/char_type.h"

namespace {

constexpr std::string_view kBigEndianMark = "\xFE\xFF";
constexpr std::string_view kLittleEndianMark = "\xFF\xFE";
constexpr char16_t kLanguageEscape = 0x1B;

// Latin-1, but for two runs of codes and three holes.
constexpr std::array<char16_t, 256> kPdfDocEncoding = [] {
  std::array<char16_t, 256> table{};
  // Every code first stands for itself; the lines below then overwrite the exceptions, so they
  // must come after. The two runs fill 0x18 to 0x1F and 0x80 to 0x9E.
  for (char16_t code = 0; code < table.size(); ++code) table[code] = code;
  std::ranges::copy(std::u16string_view(u"˘ˇˆ˙˝˛˚˜"), &table[0x18]);
  std::ranges::copy(std::u16string_view(u"•†‡…—–ƒ⁄‹›−‰„“”‘’‚™ﬁﬂŁŒŠŸŽıłœšž"), &table[0x80]);
  table[0xA0] = u'€';
  // A hole decodes to U+0000. The characters that would have stood there are found nowhere in the
  // table, so they force UTF-16.
  table[0x7F] = table[0x9F] = table[0xAD] = 0;
  return table;
}();

std::optional<CJXQ_ByteString> EncodeInPdfDocEncoding(std::u16string_view text) {
  CJXQ_ByteString bytes;
  for (const char16_t unit : text) {
    size_t code = unit;
    // "é" sits at its own code 0xE9. "€" does not and is found at 0xA0. U+00A0 has lost its place
    // to "€" and is found nowhere, so the whole text is refused.
    if (code >= kPdfDocEncoding.size() || kPdfDocEncoding[code] != unit) {
      code = std::ranges::find(kPdfDocEncoding, unit) - kPdfDocEncoding.begin();
      if (code == kPdfDocEncoding.size()) return std::nullopt;
    }
    bytes.push_back(static_cast<char>(code));
  }
  // "þÿ" at the start would be read back as a byte-order mark.
  if (bytes.starts_with(kBigEndianMark) || bytes.starts_with(kLittleEndianMark)) return std::nullopt;
  return bytes;
}

// Drops each pair of escapes with what lies between: escape, "en", escape, "A" gives "A". An
// escape that is never closed takes the rest of the text with it.
CJXQ_WideString WithoutLanguageEscapes(std::u16string_view text) {
  CJXQ_WideString plain;
  bool in_escape = false;
  for (const char16_t unit : text) {
    if (unit == kLanguageEscape) {
      in_escape = !in_escape;
    } else if (!in_escape) {
      plain.push_back(unit);
    }
  }
  return plain;
}

}  // namespace

CJXQ_ByteString PdfNameDecode(std::string_view written) {
  if (written.find('#') == written.npos) return CJXQ_ByteString(written);
  // A character that is no hex digit counts as 0, so "#4G" becomes the byte 0x40.
  const auto digit = [&](size_t at) { return std::max(base::HexDigitValue(written[at]), 0); };
  CJXQ_ByteString name;
  for (size_t i = 0; i < written.size(); ++i) {
    // A "#" with fewer than two characters behind it stays as it is: "B#2" is unchanged.
    if (written[i] == '#' && i + 2 < written.size()) {
      name.push_back(static_cast<char>(digit(i + 1) * 16 + digit(i + 2)));
      i += 2;
    } else {
      name.push_back(written[i]);
    }
  }
  return name;
}

CJXQ_ByteString PdfNameEncode(std::string_view name) {
  CJXQ_ByteString written;
  for (const char& byte : name) {
    // "#" itself has to be escaped, or PdfNameDecode would take it and the next two characters for
    // an escape.
    if (static_cast<uint8_t>(byte) >= 0x80 || byte == '#' || !pdf::IsWordByte(byte)) {
      written.append("#").append(base::ToHex({&byte, 1}));
    } else {
      written.push_back(byte);
    }
  }
  return written;
}

CJXQ_ByteString PdfEncodeString(std::string_view bytes, bool as_hex) {
  if (as_hex) return '<' + base::ToHex(bytes) + '>';
  std::string written = "(";
  for (const char byte : bytes) {
    // Line ends are escaped because a PDF reader turns a bare carriage return inside a string into
    // a line feed.
    if (byte == '\n') {
      written += "\\n";
    } else if (byte == '\r') {
      written += "\\r";
    } else {
      // Brackets are escaped even where they balance, which saves looking for their partners.
      if (byte == '(' || byte == ')' || byte == '\\') written += '\\';
      written += byte;
    }
  }
  written += ')';
  return written;
}

CJXQ_WideString DecodePdfTextString(std::string_view bytes, std::optional<int> code_page) {
  if (bytes.starts_with(kBigEndianMark) || bytes.starts_with(kLittleEndianMark)) {
    const std::string_view units = bytes.substr(kBigEndianMark.size());
    // Some writers put the little-endian mark before big-endian text.
    const bool big_endian = bytes.starts_with(kBigEndianMark) || units.starts_with('\0');
    return WithoutLanguageEscapes(big_endian ? CJXQ_WideString::FromUTF16BE(units)
                                             : CJXQ_WideString::FromUTF16LE(units));
  }
  // Reached only without a mark, so marked text ignores the code page.
  if (code_page) return CodePageDecode(*code_page, bytes);
  CJXQ_WideString text;
  for (const uint8_t byte : bytes) text.push_back(kPdfDocEncoding[byte]);
  return text;
}

CJXQ_ByteString EncodePdfTextString(std::u16string_view text, bool force_utf16) {
  if (!force_utf16) {
    if (std::optional<CJXQ_ByteString> bytes = EncodeInPdfDocEncoding(text)) return *std::move(bytes);
  }
  CJXQ_ByteString bytes(kBigEndianMark);
  // Surrogate pairs need no special care, as each half is written as a unit of its own.
  for (const char16_t unit : text) {
    bytes.push_back(static_cast<char>(unit >> 8));
    bytes.push_back(static_cast<char>(unit));
  }
  return bytes;
}
