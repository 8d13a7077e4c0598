/*
 * Turns FormCalc names into names that JavaScript accepts, and back. A name that JavaScript
 * already accepts passes unchanged. Others get one of two prefixes, and the way back chooses its
 * decoding by that prefix alone. An ordinary name that happens to begin with the common prefix is
 * spelled out as well, so it can't be mistaken for an encoded one.
 */
#include "xfa/formcalc/translator/names.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "base/ascii.h"
#include "base/utf8.h"

namespace xfa {
namespace {

// Names of the translation itself begin so.
constexpr std::u16string_view kOwnNames = u"varko_xfa_formcalc_";
constexpr std::u16string_view kExclamation = u"varko_xfa_formcalc__exclamation__";
// Before a name of which each unit but letters, digits and "_" is written as "$" and four digits.
constexpr std::u16string_view kSpelled = u"varko_xfa_formcalc__name__";

constexpr std::u16string_view kReservedWords[] = {
    u"arguments", u"await",      u"break",     u"case",   u"catch",    u"class",  u"const",      u"continue",
    u"debugger",  u"default",    u"delete",    u"do",     u"else",     u"enum",   u"eval",       u"export",
    u"extends",   u"false",      u"finally",   u"for",    u"function", u"if",     u"implements", u"import",
    u"in",        u"instanceof", u"interface", u"let",    u"new",      u"null",   u"package",    u"private",
    u"protected", u"public",     u"return",    u"static", u"super",    u"switch", u"this",       u"throw",
    u"true",      u"try",        u"typeof",    u"var",    u"void",     u"while",  u"with",       u"yield"};

bool HasOnlyIdentifierParts(std::u16string_view text) {
  for (size_t i = 0; i < text.size();) {
    const char32_t c = base::NextCodePoint(text, i);
    const bool is_part = c < 0x80 ? base::IsAsciiLetterOrDigit(c) || c == '_' || c == '$'
                                  : u_hasBinaryProperty(static_cast<UChar32>(c), UCHAR_ID_CONTINUE);
    if (!is_part) return false;
  }
  return true;
}

}  // namespace

bool IsJavaScriptIdentifier(std::u16string_view name) {
  // The empty name has to be refused here, because the first code point is read below.
  if (name.empty() || !HasOnlyIdentifierParts(name) || std::ranges::count(kReservedWords, name)) return false;
  size_t i = 0;
  const char32_t first = base::NextCodePoint(name, i);
  return first < 0x80 ? !base::IsAsciiDigit(first)
                      : u_hasBinaryProperty(static_cast<UChar32>(first), UCHAR_ID_START);
}

std::u16string JavaScriptName(std::u16string_view name) {
  // "!data" becomes the prefix and "data". In "!a#b" the rest doesn't qualify, so the whole name
  // is spelled out, with "$0021" for the "!".
  if (name.starts_with(u'!') && HasOnlyIdentifierParts(name.substr(1)))
    return std::u16string(kExclamation).append(name.substr(1));
  if (IsJavaScriptIdentifier(name) && !name.starts_with(kOwnNames)) return std::u16string(name);

  std::u16string result(kSpelled);
  for (const char16_t unit : name) {
    if (base::IsAsciiLetterOrDigit(unit) || unit == '_') {
      result += unit;
    } else {
      // ":" is 0x003A, so "net:sum" is written as "net$003Asum" behind the prefix. The fixed width
      // separates the code from a digit that follows, and "$" itself becomes "$0024", so decoding
      // is unambiguous.
      result += u'$';
      for (int shift = 12; shift >= 0; shift -= 4) result += base::kUpperHexDigits[unit >> shift & 15];
    }
  }
  return result;
}

std::u16string FormCalcName(std::u16string_view name) {
  if (name.starts_with(kExclamation)) return u'!' + std::u16string(name.substr(kExclamation.size()));
  if (!name.starts_with(kSpelled)) return std::u16string(name);

  std::u16string result;
  name.remove_prefix(kSpelled.size());
  for (size_t i = 0; i < name.size(); ++i) {
    // A "$" with fewer than four units behind it is copied, so the digit loop can't read past the
    // end.
    if (name[i] != '$' || name.size() - i < 5) {
      result += name[i];
      continue;
    }
    int unit = 0;
    for (int digit = 0; digit < 4; ++digit) unit = unit * 16 + std::max(base::HexDigitValue(name[++i]), 0);
    result += static_cast<char16_t>(unit);
  }
  return result;
}

}  // namespace xfa
