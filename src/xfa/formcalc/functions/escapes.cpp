// Decode and Encode: addresses of the web, HTML and XML.

#include <algorithm>
#include <iterator>

#include "base/ascii.h"
#include "base/utf8.h"
#include "xfa/formcalc/functions/groups.h"

namespace {

// The name goes without "&" and ";". The code is one UTF-16 unit, so characters beyond U+FFFF
// cannot have a name here.
struct Entity {
  std::u16string_view name;
  char16_t code;
};
constexpr Entity kHtmlEntities[] = {
#include "xfa/formcalc/functions/html_entities.inc"
};
// Misspelt names that older forms hold. They are read, but not written.
constexpr Entity kOldEntities[] = {{u"pund", 0xA3},   {u"current", 0xA4}, {u"lgrave", 0xCC},
                                   {u"lacute", 0xCD}, {u"lcirc", 0xCE},   {u"luml", 0xCF},
                                   {u"lota", 0x399},  {u"saron", 0x161},  {u"tdquo", 0x201D}};
// Holds no codes: they come from kHtmlEntities, which must therefore contain these five names.
constexpr std::u16string_view kXmlNames[] = {u"quot", u"amp", u"apos", u"lt", u"gt"};

enum class EscapeKind { kUrl, kHtml, kXml };

// No name, or one that is not known, means addresses of the web. Case does not matter.
EscapeKind KindNamed(const std::optional<CJXQ_WideString>& name) {
  const CJXQ_ByteString text = name ? name->UTF8Encode() : CJXQ_ByteString();
  if (base::EqualsNoCase(text, "html")) return EscapeKind::kHtml;
  return base::EqualsNoCase(text, "xml") ? EscapeKind::kXml : EscapeKind::kUrl;
}

// For HTML this accepts any name, and the search of the tables decides whether it exists.
bool IsKnownIn(EscapeKind kind, std::u16string_view name) {
  return kind == EscapeKind::kHtml || std::ranges::count(kXmlNames, name) > 0;
}

// Returns 0 for a name that is not found, which DecodeReferences uses as a test as well as the
// character to write.
char16_t CodeOfEntity(EscapeKind kind, std::u16string_view name) {
  if (!IsKnownIn(kind, name)) return 0;
  for (const std::span<const Entity> entities :
       {std::span<const Entity>(kHtmlEntities), std::span<const Entity>(kOldEntities)}) {
    const auto found = std::ranges::find(entities, name, &Entity::name);
    if (found != entities.end()) return found->code;
  }
  return 0;
}

// Nothing if any escape is malformed. The bytes are UTF-8 or, in old addresses, Latin-1.
std::optional<CJXQ_WideString> DecodeUrl(std::string_view text) {
  // The bytes are gathered first and converted at the end, since one character can take several
  // escapes: %C3%A9 is a single "é".
  std::string bytes;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] != '%') {
      bytes += text[i];
      continue;
    }
    // A digit missing at the end counts as a wrong one, so "%4" makes the whole text malformed.
    const int high = i + 1 < text.size() ? base::HexDigitValue(text[i + 1]) : -1;
    const int low = i + 2 < text.size() ? base::HexDigitValue(text[i + 2]) : -1;
    if (high < 0 || low < 0) return std::nullopt;
    bytes += static_cast<char>(high * 16 + low);
    i += 2;
  }
  // "%E9" alone is no valid UTF-8 and is read as Latin-1, again "é".
  return base::IsValidUtf8(bytes) ? CJXQ_WideString::FromUTF8(bytes) : CJXQ_WideString::FromLatin1(bytes);
}

// "#65" or "#x41"
std::optional<char32_t> ReadCode(std::u16string_view digits) {
  const bool is_hexadecimal = digits.starts_with(u'x') || digits.starts_with(u'X');
  if (is_hexadecimal) digits.remove_prefix(1);
  char32_t code = 0;
  for (const char16_t c : digits) {
    const int digit = base::HexDigitValue(c);
    if (digit < 0 || (digit > 9 && !is_hexadecimal)) return std::nullopt;
    // Held at one past the last code point, so that a long row of digits cannot overflow and wrap
    // round to a valid character.
    code = std::min<char32_t>(code * (is_hexadecimal ? 16 : 10) + digit, base::kLastCodePoint + 1);
  }
  return code;
}

// Nothing if a reference by number is malformed; unknown names become U+0000. A "&" that begins no reference
// stays.
std::optional<CJXQ_WideString> DecodeReferences(std::u16string_view text, EscapeKind kind) {
  std::u16string result;
  for (size_t i = 0; i < text.size();) {
    if (text[i] != '&') {
      result += text[i++];
      continue;
    }
    // Without a semicolon the name runs to the end of the text.
    const size_t end = std::min(text.find(u';', i), text.size());
    const std::u16string_view name = text.substr(i + 1, end - i - 1);
    if (name.starts_with(u'#')) {
      const std::optional<char32_t> code = ReadCode(name.substr(1));
      // XML insists on the closing semicolon, while HTML accepts a number that ends with the text.
      if (!code || (kind == EscapeKind::kXml && end == text.size())) return std::nullopt;
      base::AppendUtf16CodePoint(result, *code);
    } else if (!name.empty() && name.size() <= 8 && std::ranges::all_of(name, base::IsAsciiLetterOrDigit) &&
               (end < text.size() || CodeOfEntity(kind, name))) {
      // A name with its semicolon is replaced even if unknown. Without one, at the end of the
      // text, it must be known, which is why the last "&" of "AT&T" stays.
      result += CodeOfEntity(kind, name);
    } else {
      // Copies just the "&", so that a reference which begins further on is still found.
      result += text[i++];
      continue;
    }
    i = end + 1;
  }
  return CJXQ_WideString(std::move(result));
}

CJXQ_WideString EncodeUrl(std::string_view text) {
  constexpr std::string_view kEscaped = " <>\"#%{}|\\^~[]`;/?:@=&";
  CJXQ_WideString result;
  for (const char c : text) {
    // Bytes from 0x80 on fail one of the two comparisons whether char is signed or not, so they
    // are escaped. The cast below keeps them to two digits: "中" becomes %e4%b8%ad.
    if (c > ' ' && c < 0x7F && kEscaped.find(c) == kEscaped.npos) {
      result += c;
    } else {
      result += CJXQ_WideString::Format(u"%%%02x", static_cast<uint8_t>(c));
    }
  }
  return result;
}

CJXQ_WideString EncodeReferences(std::u16string_view text, EscapeKind kind) {
  CJXQ_WideString result;
  for (size_t i = 0; i < text.size();) {
    // Moves `i` past the whole code point, so a surrogate pair gives one reference: 😀 is
    // &#x1f600;.
    const char32_t c = base::NextCodePoint(text, i);
    const Entity* const entity = std::ranges::find_if(
        kHtmlEntities, [&](const Entity& e) { return e.code == c && IsKnownIn(kind, e.name); });
    // Names come before the test for printable ASCII, since "<" and "&" are printable but must be
    // escaped.
    if (entity != std::end(kHtmlEntities)) {
      result.append(u"&").append(entity->name).append(u";");
    } else if (c >= ' ' && c <= '~') {
      result += static_cast<char16_t>(c);
    } else {
      // At least two digits below 0x100 and four above, so U+0001 becomes &#x01;.
      result += CJXQ_WideString::Format(c < 0x100 ? u"&#x%02x;" : u"&#x%04x;", static_cast<unsigned>(c));
    }
  }
  return result;
}

}  // namespace

// Malformed input gives empty text, the same as empty input. Addresses are decoded from UTF-8
// bytes, references from UTF-16.
CJXQ_WideString xfa::DecodeText(CJXQ_WideString text, std::optional<CJXQ_WideString> kind) {
  const EscapeKind escape = KindNamed(kind);
  const auto result =
      escape == EscapeKind::kUrl ? DecodeUrl(text.UTF8Encode()) : DecodeReferences(text, escape);
  return result.value_or(CJXQ_WideString());
}

CJXQ_WideString xfa::EncodeText(CJXQ_WideString text, std::optional<CJXQ_WideString> kind) {
  const EscapeKind escape = KindNamed(kind);
  return escape == EscapeKind::kUrl ? EncodeUrl(text.UTF8Encode()) : EncodeReferences(text, escape);
}
