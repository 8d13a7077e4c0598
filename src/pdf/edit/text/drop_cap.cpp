/*
 * Compares each of the first few letters that are no blanks with the one before it. Text begins
 * where the earlier letter is large enough and its baseline deep enough, both measured by the
 * later letter's size.
 */
#include "pdf/edit/text/drop_cap.h"

#include <algorithm>

#include "base/text/drop_caps.h"

namespace pdf {
namespace {

constexpr size_t kMostWords = 5;  // with blanks between them

}  // namespace

int FindTextBesideDropCap(std::span<const FirstLetter> letters) {
  using namespace base::drop_cap;
  const FirstLetter* cap = nullptr;
  int count = 0;
  for (const FirstLetter& letter : letters.first(std::min(letters.size(), kMostWords))) {
    if (letter.is_blank) continue;
    if (cap && cap->size >= kLeastSize * letter.size && cap->depth > letter.depth + kLeastDrop * letter.size)
      return static_cast<int>(&letter - letters.data());
    cap = &letter;
    if (++count > kMostLetters) break;
  }
  // Zero can mean none, as the first letter has nothing before it to compare with.
  return 0;
}

int FindTextBesideDropCap(const CSection& section) {
  std::vector<FirstLetter> letters;
  for (size_t i = 0; i < std::min(section.words.size(), kMostWords); ++i) {
    const CJXQPVT_WordInfo& word = section.words[i];
    // Without properties, size and depth are unknown, so the section counts as having no drop cap.
    if (!word.props) return 0;
    letters.push_back({word.props->font_size, word.props->baseline_offset, word.character == u' '});
  }
  return FindTextBesideDropCap(letters);
}

}  // namespace pdf
