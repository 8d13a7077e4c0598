// Where lines may begin in scripts that write no blanks between words, and in Korean.

#include <unicode/ubrk.h>

#include <algorithm>
#include <memory>

#include "base/text/unicode_classes.h"
#include "pdf/edit/text/line_breaking.h"
#include "pdf/edit/text/section.h"
#include "pdf/edit/text/variable_text.h"
#include "pdf/font/fonts/thai_forms.h"

namespace {

struct BreakIteratorDeleter {
  void operator()(UBreakIterator* iterator) const { ubrk_close(iterator); }
};

}  // namespace

// Returns a flag for each char16_t, or nothing at all if no letter needs a dictionary or ICU
// fails. FindLineStarts takes an empty result as leave to break anywhere.
std::vector<bool> FindWordStarts(std::u16string_view text) {
  if (std::ranges::none_of(text, IsInScriptWithoutBlanks)) return {};
  // Editors keep SARA AM as two letters. A dictionary has it as one.
  std::vector<size_t> places;
  const std::u16string words = ComposeThaiSaraAm(text, &places);
  UErrorCode error = U_ZERO_ERROR;
  const std::unique_ptr<UBreakIterator, BreakIteratorDeleter> iterator(
      ubrk_open(UBRK_LINE, "th", words.data(), static_cast<int32_t>(words.size()), &error));
  if (U_FAILURE(error) || !iterator) return {};
  std::vector<bool> starts(text.size());
  for (int32_t at = ubrk_first(iterator.get()); at != UBRK_DONE; at = ubrk_next(iterator.get())) {
    // Boundaries count in the composed text, and places leads them back to the original. The last
    // one lies behind the final letter and has no flag.
    if (static_cast<size_t>(at) < places.size()) starts[places[at]] = true;
  }
  return starts;
}

// Lets CanBreakBetween treat a Korean word like a Latin one, which is not broken inside.
static char32_t WithLatinForHangul(char32_t c) {
  return GetUnicodeScript(c) == base::Script::Hangul ? U'x' : c;
}

void CJXQPDF_VariableText::FindLineStarts(CSection& section) {
  std::u16string text;
  // One unit for each word keeps the indexes of text and section.words the same.
  for (const CJXQPVT_WordInfo& word : section.words) text += word.character;
  const std::vector<bool> starts = FindWordStarts(text);
  const auto has_no_blanks = [&](size_t i) { return IsInScriptWithoutBlanks(text[i]); };
  for (size_t i = 0; i < text.size(); ++i) {
    // The dictionary decides only between two letters of such scripts. Testing i == 0 first keeps
    // i - 1 from wrapping around.
    section.words[i].may_start_line =
        starts.empty() || starts[i] || i == 0 || !has_no_blanks(i - 1) || !has_no_blanks(i);
  }
  if (!section.info.sec_props || !section.info.sec_props->keeps_korean_words) return;
  for (size_t i = 1; i < text.size(); ++i) {
    const char32_t before = WithLatinForHangul(text[i - 1]), current = WithLatinForHangul(text[i]);
    const bool is_korean = before != text[i - 1] || current != text[i];
    // Only takes permission away, and only beside Hangul.
    if (is_korean && !CanBreakBetween(before, current)) section.words[i].may_start_line = false;
  }
}
