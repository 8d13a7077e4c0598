/*
 * Compares characters by folding them first and then replacing them through a sorted table of
 * lookalikes, in at most two passes. CharsMatchFolded compares again after each single
 * replacement, while FirstCharsMatchFolded replaces both sides at once.
 */
#include "layout/elements/lookalike_characters.h"

#include <algorithm>
#include <array>

#include "base/text/unicode_classes.h"

namespace layout {
namespace {

struct Lookalike {
  char16_t character, taken_for;
};

// Each group of three units holds a character, what it is taken for, and a unit that is skipped.
// TakenFor searches by bisection and depends on the sorting.
constexpr auto kLookalikes = [] {
  constexpr char16_t kText[] =
#include "layout/elements/lookalike_pairs.inc"
      ;
  std::array<Lookalike, std::size(kText) / 3> pairs{};
  for (size_t i = 0; i < pairs.size(); ++i) pairs[i] = {kText[3 * i], kText[3 * i + 1]};
  std::ranges::sort(pairs, {}, &Lookalike::character);
  return pairs;
}();

char16_t TakenFor(char16_t c) {
  const auto found = std::ranges::lower_bound(kLookalikes, c, {}, &Lookalike::character);
  return found != kLookalikes.end() && found->character == c ? found->taken_for : c;
}

constexpr int kPasses = 2;

}  // namespace

char16_t FoldCharForMatch(char16_t c) {
  if (IsSpaceChar(c)) return u' ';
  return c >= u'！' && c <= u'～' ? static_cast<char16_t>(c - u'！' + u'!') : c;
}

bool CharsMatchFolded(char16_t a, char16_t b) {
  a = FoldCharForMatch(a);
  b = FoldCharForMatch(b);
  for (int pass = 0; pass < kPasses && a != b; ++pass) {
    a = TakenFor(a);
    if (a != b) b = TakenFor(b);
  }
  return a == b;
}

bool FirstCharsMatchFolded(std::u16string_view first, std::u16string_view second) {
  if (first.empty() || second.empty()) return first.empty() && second.empty();
  char16_t a = FoldCharForMatch(first[0]), b = FoldCharForMatch(second[0]);
  for (int pass = 0; pass < kPasses && a != b; ++pass) {
    const char16_t next_a = TakenFor(a), next_b = TakenFor(b);
    // Without this test, two characters that are taken for each other would swap places in each
    // pass and never meet.
    if (next_a == b || next_b == a) return true;
    a = next_a;
    b = next_b;
  }
  return a == b;
}

}  // namespace layout
