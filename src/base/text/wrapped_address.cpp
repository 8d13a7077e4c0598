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

bool IsNumber(Text text) { return std::ranges::all_of(text, IsAsciiDigit); }

// What may follow an address in running text: "and", "well-known", "12", "2nd", "2010-12", "A4", or "2The"
// behind a note's number. "3292500.3330701", "page12" and "my-first-steps" can only be the rest of the
// address.
bool MayStandInSentence(Text word) {
  constexpr size_t kLongestNumber = 4, kLongestEnding = 2, kLongestSign = 3;
  const size_t letter = std::ranges::find_if_not(word, IsAsciiDigit) - word.begin();
  const Text rest = word.substr(letter);
  const bool has_digits = std::ranges::any_of(rest, IsAsciiDigit);
  if (letter == 0) return has_digits ? word.size() <= kLongestSign : std::ranges::count(word, u'-') <= 1;
  if (letter > kLongestNumber) return false;
  if (IsWord(rest)) return rest.size() <= kLongestEnding || IsAsciiUpper(rest[0]);
  return rest.empty() || (IsNumber(rest.substr(1)) && rest.size() <= kLongestNumber + 1);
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
  if (word.back() == ':' || word[0] == '(') return false;
  const bool is_within_sentence = !behind.empty() && (behind[0] == ' ' || IsAsciiLetterOrDigit(behind[0]));
  return !MayStandInSentence(word) || !(is_within_sentence || IsAsciiUpper(word[0]));
}

}  // namespace base
