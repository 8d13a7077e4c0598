/*
 * Compares texts by an edit distance that works with two rows, and finds dot leaders by adding up
 * the dots for which neighbouring characters stand.
 */
#include "layout/framework/characters/text_likeness.h"

#include <algorithm>
#include <vector>

namespace layout {
namespace {

// How many dots a leader character stands for.
constexpr int DotsOf(char16_t c) {
  constexpr std::u16string_view kSingle =
      u".\u00B7\u2022\u2024\u2027\u2219\u30FB\uFBB2\uFBB3\uFE52\uFF0E\uFF65";
  if (kSingle.find(c) != kSingle.npos) return 1;
  if (c == 0x2025) return 2;
  if (c == 0x2026 || c == 0x2505) return 3;
  return c == 0x2509 ? 4 : 0;
}

}  // namespace

int EditDistance(std::u16string_view a, std::u16string_view b) {
  std::vector<int> above(b.size() + 1), row(b.size() + 1);
  for (const char16_t c : a) {
    // Column 0 and the first row stay 0, so text in front costs nothing: "xxab" against "ab" gives
    // 0, either way round. An empty text also gives 0.
    row[0] = 0;
    for (size_t i = 0; i < b.size(); ++i) {
      row[i + 1] = c == b[i] ? above[i] : 1 + std::min({above[i], above[i + 1], row[i]});
    }
    above.swap(row);
  }
  return above.back();
}

bool HasLeaderDots(std::u16string_view text) {
  constexpr int kMaxDots = 7;
  constexpr size_t kShort = 4;
  // The length counts characters, not dots: "………" stands for nine dots but is too short.
  if (text.size() <= kShort) return false;
  int dots = 0;
  for (const char16_t c : text) {
    const int own = DotsOf(c);
    // Anything else, even a blank, starts the count again.
    dots = own ? dots + own : 0;
    if (dots > kMaxDots) return true;
  }
  return false;
}

}  // namespace layout
