#include "base/text/wrapped_address.h"

#include <algorithm>

#include "base/ascii.h"

namespace base {
namespace {

using Text = std::u16string_view;

bool IsWord(Text text) { return !text.empty() && std::ranges::all_of(text, IsAsciiLetter); }

// "ple.com/", "path/to/page.html" and "?id=5" can only be the rest of an address; "and/or", "e.g.", "2.5" and
// "well-known" are words.
bool LooksLikeRestOfAddress(Text text) {
  if (IsUrlPunctuation(text.front())) return text.size() > 1 && text.front() != '-';
  if (std::ranges::none_of(text, IsAsciiLetter)) return false;
  if (text.find_first_of(u"#%&=?@_~") != Text::npos) return true;
  const size_t dot = text.rfind('.');
  const size_t slash = text.find('/');
  const bool has_extension = dot != Text::npos && text.size() > dot + 2 && !IsAsciiDigit(text[dot + 1]);
  return has_extension ||
         (slash != Text::npos && (slash + 1 == text.size() || text.find('/', slash + 1) != Text::npos));
}

}  // namespace

bool IsUrlPunctuation(char16_t c) {
  // TeX sets its own tilde.
  return Text(u"#$%&+-./:=?@_{|}~\u2010\u223C\uFF0E\uFF1A").find(c) != Text::npos;
}

bool AddressGoesOnWith(Text above, Text word, Text behind) {
  if (above.empty() || word.empty()) return false;
  if (LooksLikeRestOfAddress(word)) return true;
  const char16_t last = above.back();
  if (last != '/') return IsUrlPunctuation(last);
  const bool is_within_sentence = !behind.empty() && (behind[0] == ' ' || IsAsciiLetterOrDigit(behind[0]));
  return !IsWord(word) || !(is_within_sentence || IsAsciiUpper(word[0]));
}

}  // namespace base
