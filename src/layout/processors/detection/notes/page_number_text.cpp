/*
 * Recognises page numbers and page counts by their characters alone, wherever the text stands.
 */
#include "layout/processors/detection/notes/page_number_text.h"

#include <algorithm>

#include "base/ascii.h"

namespace layout {
namespace {

bool IsMark(char16_t c) { return c == u'●' || c == u'.' || c == u'-' || c == u'·'; }

bool TakeBlanks(std::u16string_view& text) {
  const size_t end = std::min(text.find_first_not_of(u" \t\n\u00A0"), text.size());
  text.remove_prefix(end);
  return end > 0;
}

}  // namespace

bool IsPageNumberText(std::u16string_view text, size_t longest) {
  if (text.empty() || text.size() > longest) return false;
  // More than two characters are needed so that something is left between the marks: "-12-"
  // becomes "12", while "--" stays and fails. An empty rest would pass the test for digits.
  if (text.size() > 2 && IsMark(text.front()) && IsMark(text.back())) text = text.substr(1, text.size() - 2);
  return std::ranges::all_of(text, base::IsAsciiDigit);
}

bool HasPageCount(std::u16string_view text) {
  for (size_t i = 1; i + 1 < text.size(); ++i) {
    if (!base::IsAsciiDigit(text[i - 1])) continue;
    std::u16string_view rest = text.substr(i);
    if (rest[0] == u'/' && base::IsAsciiDigit(rest[1])) return true;
    // Blanks are required on both sides of the word, so "3of 12" is no page count.
    if (TakeBlanks(rest) && rest.starts_with(u"of")) {
      rest.remove_prefix(2);
      if (TakeBlanks(rest) && !rest.empty() && base::IsAsciiDigit(rest[0])) return true;
    }
  }
  return false;
}

}  // namespace layout
