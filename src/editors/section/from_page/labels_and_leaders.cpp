/*
 * Recognizes list labels at the start of a line and rows of dots towards its end, from the
 * characters of its words alone. ListKindOf only reads the line; the other functions change it in
 * place. MarkLeader has to run before FindGapBeforeLeader, which looks for the style flag it sets.
 */
#include "editors/section/from_page/labels_and_leaders.h"

#include <algorithm>
#include <array>

#include "base/ascii.h"
#include "base/text/list_label.h"
#include "pdf/edit/list_labels.h"

namespace editors {

// Returns 0 for no list. Labels with a stop give 13 for digits, 14 for small and 15 for capital
// letters; with a bracket it is 16 to 18.
int ListKindOf(const std::vector<CJXQPVT_Word>& line) {
  constexpr int kWithStop = 13, kWithBracket = 16;
  if (line.empty()) return 0;
  constexpr int kPlainBullet = 9, kFirstBullet = 2, kLastBullet = 10;
  // Comes before the loop, so this sign gives 9 even if a lower kind has it too.
  if (line[0].character == u'\u2022') return kPlainBullet;
  for (int kind = kFirstBullet; kind <= kLastBullet; ++kind) {
    if (GetBulletSigns(kind).find(line[0].character) != std::u16string::npos) return kind;
  }
  std::array<int, 3> counts{};
  for (int i = 0; i < std::ssize(line); ++i) {
    const char16_t c = line[i].character;
    if (c == u'.' || c == u')') {
      // One of the counts equals the position only if all characters so far are of one sort. "12)"
      // has two digits at position 2 and gives 16; "a1." has one of each and gives 0.
      const auto uniform = std::ranges::find(counts, i);
      if (uniform == counts.end()) return 0;
      return (c == u'.' ? kWithStop : kWithBracket) + static_cast<int>(uniform - counts.begin());
    }
    if (c >= '1' && c <= '9') {
      ++counts[0];
    } else if (base::IsAsciiLower(c)) {
      ++counts[1];
    } else if (base::IsAsciiUpper(c)) {
      ++counts[2];
    } else {
      return 0;
    }
  }
  return 0;
}

void RemoveBlanksBeforeLabel(std::vector<CJXQPVT_Word>& line) {
  const auto is_blank = [](const CJXQPVT_Word& word) { return word.character == u' '; };
  const auto begin = std::ranges::find_if_not(line, is_blank);
  std::u16string first;
  for (auto word = begin; word != line.end() && !is_blank(*word); ++word) first += word->character;
  // all_of is true for an empty text, so without the first check a line of blanks would pass as a
  // number and be erased.
  const bool is_number = !first.empty() && std::ranges::all_of(first, base::IsAsciiDigit);
  if (is_number || base::IsListLabel(first) || base::IsSectionNumber(first)) line.erase(line.begin(), begin);
}

bool MarkLeader(std::vector<CJXQPVT_Word>& line) {
  constexpr int kLeastDots = 6, kLongestNumber = 12;
  const auto is_part = [](const CJXQPVT_Word& word) {
    return word.character == u'.' || word.character == u' ';
  };
  const auto is_dot = [](const CJXQPVT_Word& word) { return word.character == u'.'; };
  // Up to 12 characters may follow the dots, such as a page number. Each pass leaves out one more
  // of them.
  for (auto end = line.rbegin(); end != line.rend() && end - line.rbegin() <= kLongestNumber; ++end) {
    const auto begin = std::find_if_not(end, line.rend(), is_part);
    // A run that reaches the start of the line has no text before it, and is no leader.
    if (begin == line.rend() || std::count_if(end, begin, is_dot) < kLeastDots) continue;
    for (CJXQPVT_Word& word : std::ranges::subrange(end, begin))
      word.props.style_flags |= pdf::word_style::kLeader;
    return true;
  }
  return false;
}

// Takes the mark off the first blank of the leader. The pointer refers into the line, and holds
// only until words are added or removed.
CJXQPVT_Word* FindGapBeforeLeader(std::vector<CJXQPVT_Word>& line) {
  const auto first = std::ranges::find_if(
      line, [](const CJXQPVT_Word& word) { return word.props.HasStyle(pdf::word_style::kLeader); });
  if (first == line.end() || first->character != u' ') return nullptr;
  first->props.style_flags &= ~pdf::word_style::kLeader;
  return &*first;
}

}  // namespace editors
