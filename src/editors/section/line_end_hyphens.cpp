/*
 * Tells from two neighbouring lines whether the hyphen between them merely parts a word, and trims
 * blanks behind hyphens. Tests on the lines' own characters come first; the callback for the words
 * around runs last, so these are asked for only when the lines leave the answer open.
 * LineEndHyphens supplies that callback and sets a style flag on the last word, relying on the
 * tests to have refused an empty line.
 */
#include "editors/section/line_end_hyphens.h"

#include <algorithm>

#include "base/text/unicode_classes.h"
#include "editors/section/word_order.h"

namespace {

bool IsLetterOrMark(char16_t unit) {
  const base::MajorClass kind = base::MajorClassOf(unit);
  return kind == base::MajorClass::Letter || kind == base::MajorClass::Mark;
}

// What may touch a word without being part of it.
bool EndsWord(char16_t unit) {
  constexpr std::u16string_view kAround =
      u" \u00A0\"'()[]{}\u00AB\u00BB\u2018\u2019\u201C\u201D\u201E\u2013\u2014";
  return kAround.find(unit) != kAround.npos;
}

}  // namespace

bool editors::PartsWordAtLineEnd(std::u16string_view line, std::u16string_view next_line,
                                 base::FunctionRef<const pdf::HyphenatedWords&()> words_around) {
  constexpr std::u16string_view kHyphens = u"-\u00AD\u2010";
  constexpr size_t kLeastPart = 2;
  if (line.empty() || next_line.empty() || kHyphens.find(line.back()) == kHyphens.npos) return false;
  const base::CharClass next_case = GetCharClass(next_line[0]);
  // From here on `next_line` begins with a letter, so `rest` can't be empty, and the loop that
  // trims its end stops at that letter at the latest.
  if (next_case != base::CharClass::LowerLetter && next_case != base::CharClass::UpperLetter) return false;

  const std::u16string_view before = line.substr(0, line.size() - 1);
  const auto word_begin = std::find_if(before.rbegin(), before.rend(), EndsWord).base();
  const std::u16string_view first(word_begin, before.end());
  std::u16string_view rest(next_line.begin(), std::ranges::find_if(next_line, EndsWord));
  while (!IsLetterOrMark(rest.back())) rest.remove_suffix(1);  // a full stop, or the number of a note
  // Addresses, formulas, names and words with more hyphens are not hyphenated.
  if (first.size() < kLeastPart || GetCharClass(first.back()) != next_case ||
      !std::ranges::all_of(first, IsLetterOrMark) || !std::ranges::all_of(rest, IsLetterOrMark)) {
    return false;
  }
  // A soft hyphen settles it without asking for the words around.
  return line.back() == u'\u00AD' || !words_around().HaveHyphenBetween(first, rest);
}

void editors::RemoveBlankBehindHyphen(std::vector<CJXQPVT_Word>& line,
                                      const std::vector<CJXQPVT_Word>& next_line) {
  constexpr std::u16string_view kHyphens = u"-\u00AD\u2010\u2013\u2014";
  // What joins two words that share their second half.
  constexpr std::u16string_view kJoining[] = {u"and", u"or",  u"to", u"und",   u"oder", u"bis", u"et",
                                              u"ou",  u"och", u"og", u"eller", u"en",   u"of"};
  const std::u16string text = editors::TextOf(line), next = editors::TextOf(next_line);
  // For a line of blanks alone, npos + 1 wraps to 0, which `end < 2` catches before `text[end -
  // 1]` is read. “a docu-” with two blanks behind it has 9 units and an `end` of 7, so two words
  // go.
  const size_t end = text.find_last_not_of(u' ') + 1;
  if (RunsToTheLeft(line) || end == text.size() || end < 2 || kHyphens.find(text[end - 1]) == kHyphens.npos ||
      text[end - 2] == u' ')
    return;
  const std::u16string_view first_word(next.begin(), std::ranges::find_if(next, EndsWord));
  if (std::ranges::find(kJoining, first_word) == std::end(kJoining)) line.resize(end);
}

void editors::LineEndHyphens::Mark(CJXQPDF_Page& page, std::vector<CJXQPVT_Word>& line,
                                   const std::vector<CJXQPVT_Word>& next_line) {
  if (PartsWordAtLineEnd(editors::TextOf(line), editors::TextOf(next_line),
                         [&]() -> const pdf::HyphenatedWords& { return words_.Around(page); }))
    line.back().props.style_flags |= pdf::word_style::kLineEndHyphen;
}
