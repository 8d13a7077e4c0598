/*
 * Turns bytes into UTF-16 text and back, and tells which characters XML may hold.
 * `CJXQ_TextStream` picks the encoding by the byte order mark and decodes everything at once;
 * `ToByteOffset` later walks the same bytes with the same decoder, so both agree on each
 * character's length. `CJXQ_TextSink` goes the other way and gathers bytes until there are enough
 * for a large write.
 */
#include "xfa/xml/text_stream.h"

#include <array>
#include <utility>

#include "base/code_page.h"
#include "base/utf8.h"

namespace xfa {

bool IsValidXmlChar(char32_t c) {
  if (c < 0x20) return c == '\t' || c == '\n' || c == '\r';
  return c <= base::kLastCodePoint && !base::IsSurrogate(c) && c != 0xFFFE && c != 0xFFFF;
}

CJXQ_WideString KeepValidXmlChars(CJXQ_WideView text) {
  CJXQ_WideString kept;
  kept.reserve(text.size());
  for (size_t i = 0; i < text.size();) {
    // `NextCodePoint` moves `i` behind the character, so a surrogate pair is kept or dropped as a
    // whole.
    const size_t start = i;
    if (IsValidXmlChar(base::NextCodePoint(text, i))) kept.append(text, start, i - start);
  }
  return kept;
}

const char16_t* XmlEntityOf(char16_t unit) {
  switch (unit) {
    case u'&':
      return u"&amp;";
    case u'<':
      return u"&lt;";
    case u'>':
      return u"&gt;";
    case u'\'':
      return u"&apos;";
    case u'"':
      return u"&quot;";
    default:
      return nullptr;
  }
}

namespace {

struct DecodedCharacter {
  char32_t code_point;
  size_t length;
};

// Takes only bytes from 0x80 on, as the table starts there. It is built once, on first use; a byte
// for which the code page has no single character keeps its own number.
char16_t WesternCharacter(uint8_t byte) {
  static const CJXQ_WideString table = [] {
    CJXQ_WideString characters;
    for (int i = 0x80; i < 0x100; ++i) {
      const char text = static_cast<char>(i);
      const auto decoded = base::DecodeExactly(base::kWesternCodePage, {&text, 1});
      characters += decoded && decoded->size() == 1 ? (*decoded)[0] : static_cast<char16_t>(i);
    }
    return characters;
  }();
  return table[byte - 0x80];
}

// Halves of surrogate pairs may be written one by one: many programs do so.
DecodedCharacter DecodeUtf8Character(std::string_view bytes, size_t position) {
  // Behind the end this gives 0, which can't continue a character. A sequence that is cut off thus
  // fails like a broken one.
  const auto at = [&](size_t i) -> uint8_t { return position + i < bytes.size() ? bytes[position + i] : 0; };
  const uint8_t first = at(0);
  if (first < 0x80) return {first, 1};
  // A length of 0 marks bytes that can't begin a character: 0x80 to 0xC1, and 0xF5 and above.
  const size_t length = first >= 0xC2 && first < 0xE0   ? 2
                        : (first & 0xF0) == 0xE0        ? 3
                        : first >= 0xF0 && first < 0xF5 ? 4
                                                        : 0;
  // Drops the length bits of the first byte. For 0xC3 0xA9 the mask is 0x1F and leaves 3; then 3
  // << 6 | 0x29 gives 0xE9.
  char32_t code_point = length ? first & (0x7F >> length) : 0;
  for (size_t i = 1; i < length; ++i) {
    // Only the first byte is used up, so what follows is decoded afresh and a whole character
    // there is not lost.
    if ((at(i) & 0xC0) != 0x80) return {WesternCharacter(first), 1};
    code_point = code_point << 6 | (at(i) & 0x3F);
  }
  // The least code point that needs each length. 0xE0 0x80 0x80 would give 0, which is less than
  // 0x800, so it isn't taken as one character. Surrogates pass, as halves may come one by one.
  constexpr std::array<char32_t, 5> kLeast = {0, 0, 0x80, 0x800, 0x10000};
  if (length == 0 || code_point < kLeast[length] || code_point > base::kLastCodePoint) {
    return {WesternCharacter(first), 1};
  }
  return {code_point, length};
}

}  // namespace
}  // namespace xfa

CJXQ_TextStream::CJXQ_TextStream(std::string_view bytes) : bytes_(bytes) {
  using enum xfa::CodePage;
  constexpr std::pair<std::string_view, xfa::CodePage> kMarks[] = {
      {"\xEF\xBB\xBF", kUtf8}, {"\xFE\xFF", kUtf16BigEndian}, {"\xFF\xFE", kUtf16LittleEndian}};
  for (const auto& [mark, code_page] : kMarks) {
    if (!bytes.starts_with(mark)) continue;
    code_page_ = code_page;
    mark_length_ = mark.size();
    break;
  }
  const std::string_view rest = bytes.substr(mark_length_);
  if (code_page_ == kUtf16BigEndian) {
    text_ = CJXQ_WideString::FromUTF16BE(rest);
  } else if (code_page_ == kUtf16LittleEndian) {
    text_ = CJXQ_WideString::FromUTF16LE(rest);
  } else {
    text_.reserve(rest.size());
    for (size_t i = 0; i < rest.size();) {
      if (static_cast<uint8_t>(rest[i]) < 0x80) {
        text_ += static_cast<char16_t>(rest[i++]);
        continue;
      }
      const auto [code_point, length] = xfa::DecodeUtf8Character(rest, i);
      // Two halves written one by one end up next to each other here and so form a pair.
      base::AppendUtf16CodePoint(text_, code_point);
      i += length;
    }
  }
}

size_t CJXQ_TextStream::ToByteOffset(size_t unit) const {
  // Each UTF-16 unit takes two bytes: unit 3 behind a mark of two bytes is at 2 + 3 * 2 = 8.
  if (code_page_ != xfa::CodePage::kUtf8) return std::min(mark_length_ + unit * 2, bytes_.size());
  size_t offset = mark_length_;
  for (size_t units = 0; units < unit && offset < bytes_.size();) {
    const auto [code_point, length] = xfa::DecodeUtf8Character(bytes_, offset);
    // Counts as the constructor appended: two units for a character beyond U+FFFF, one for each
    // other.
    units += code_point > 0xFFFF ? 2 : 1;
    offset += length;
  }
  return offset;
}

void CJXQ_TextSink::WriteText(CJXQ_WideView text) {
  if (code_page_ == xfa::CodePage::kUtf8) {
    for (size_t i = 0; i < text.size();) {
      if (text[i] < 0x80) {
        pending_ += static_cast<char>(text[i++]);
      } else {
        // Joins a surrogate pair into one character of four bytes. For that, both halves must come
        // in the same call.
        AppendUtf8CodePoint(pending_, base::NextCodePoint(text, i));
      }
    }
  } else {
    const bool big_endian = code_page_ == xfa::CodePage::kUtf16BigEndian;
    for (const char16_t unit : text) {
      const char high = static_cast<char>(unit >> 8), low = static_cast<char>(unit);
      // U+20AC becomes 0x20 0xAC in big endian and 0xAC 0x20 in little endian. No byte order mark
      // is added here.
      pending_ += big_endian ? high : low;
      pending_ += big_endian ? low : high;
    }
  }
  if (pending_.size() > 1 << 16) Flush();
}

bool CJXQ_TextSink::Flush() {
  // A failure sticks, though later pieces are still offered to the stream. The destructor drops
  // the result, so whoever wants to know calls this before.
  if (!pending_.empty() && !stream_.WriteText(pending_)) succeeded_ = false;
  pending_.clear();
  return succeeded_;
}
