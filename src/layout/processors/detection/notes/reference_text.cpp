/*
 * Finds where a heading or a label may begin, going by characters alone. Results are positions in
 * the whole text, not counted from `from`, so a caller can go on searching right behind the last
 * find.
 */
#include "layout/processors/detection/notes/reference_text.h"

#include <algorithm>

#include "base/ascii.h"
#include "layout/processors/detection/notes/page_number_text.h"

namespace layout {
namespace {

std::optional<CJXQDFLR_IntRange> FindWord(std::u16string_view text, int from, std::u16string_view word) {
  // Only the text is turned to lower case, not the word, so the word has to be passed in lower
  // case.
  const auto found = std::ranges::search(text.begin() + from, text.end(), word.begin(), word.end(), {},
                                         base::ToAsciiLower<char16_t>);
  if (found.empty()) return std::nullopt;
  const int begin = static_cast<int>(found.begin() - text.begin());
  return CJXQDFLR_IntRange{begin, begin + static_cast<int>(word.size())};
}

}  // namespace

std::optional<CJXQDFLR_IntRange> FindReferenceHeading(std::u16string_view text, int from) {
  std::optional<CJXQDFLR_IntRange> western = FindWord(text, from, u"reference");
  if (western && western->end < static_cast<int>(text.size()) &&
      base::ToAsciiLower(text[western->end]) == u's') {
    ++western->end;
  }
  const std::optional<CJXQDFLR_IntRange> chinese = FindWord(text, from, u"参考文献");
  // When both languages occur, the earlier place wins.
  return western && (!chinese || western->begin < chinese->begin) ? western : chinese;
}

int FindNumber(std::u16string_view text, int from) {
  for (int i = from; i < static_cast<int>(text.size()); ++i) {
    // Looks at the character before `from` too, so a search that starts inside a number skips the
    // rest of it: in "12 7", starting at 1 gives 3.
    if (base::IsAsciiDigit(text[i]) && (i == 0 || !base::IsAsciiDigit(text[i - 1]))) return i;
  }
  return -1;
}

int FindLetterLabel(std::u16string_view text, int from) {
  for (int i = from; i + 1 < static_cast<int>(text.size()); ++i) {
    // The letter may also be the last of a word: "vol." matches at its "l".
    if (base::IsAsciiLetter(text[i]) && text[i + 1] == u'.') return i;
  }
  return -1;
}

}  // namespace layout
