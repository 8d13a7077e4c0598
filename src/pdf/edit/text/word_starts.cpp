// Words of scripts that write no blanks between them.

#include <unicode/ubrk.h>

#include <algorithm>
#include <memory>

#include "pdf/edit/text/line_breaking.h"

namespace {

struct BreakIteratorDeleter {
  void operator()(UBreakIterator* iterator) const { ubrk_close(iterator); }
};

// Editors keep SARA AM as two letters, the first of which goes before the marks above its consonant. A
// dictionary has it as one. `places` tells where each unit of the result stands in the text.
std::u16string ForDictionary(std::u16string_view text, std::vector<size_t>& places) {
  constexpr char16_t kNikhahit = 0x0E4D, kSaraAa = 0x0E32, kSaraAm = 0x0E33;
  constexpr size_t kMostMarks = 3;
  std::u16string result;
  for (size_t i = 0; i < text.size(); ++i) {
    const size_t begin = result.size() - std::min(result.size(), kMostMarks);
    const size_t nikhahit = text[i] == kSaraAa ? result.find(kNikhahit, begin) : result.npos;
    if (nikhahit != result.npos) {
      result.erase(nikhahit, 1);
      places.erase(places.begin() + static_cast<ptrdiff_t>(nikhahit));
    }
    result += nikhahit != result.npos ? kSaraAm : text[i];
    places.push_back(i);
  }
  return result;
}

}  // namespace

std::vector<bool> FindWordStarts(std::u16string_view text) {
  if (std::ranges::none_of(text, IsInScriptWithoutBlanks)) return {};
  std::vector<size_t> places;
  const std::u16string words = ForDictionary(text, places);
  UErrorCode error = U_ZERO_ERROR;
  const std::unique_ptr<UBreakIterator, BreakIteratorDeleter> iterator(
      ubrk_open(UBRK_LINE, "th", words.data(), static_cast<int32_t>(words.size()), &error));
  if (U_FAILURE(error) || !iterator) return {};
  std::vector<bool> starts(text.size());
  for (int32_t at = ubrk_first(iterator.get()); at != UBRK_DONE; at = ubrk_next(iterator.get())) {
    if (static_cast<size_t>(at) < places.size()) starts[places[at]] = true;
  }
  return starts;
}
