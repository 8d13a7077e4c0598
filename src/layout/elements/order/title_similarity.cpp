/*
 * Offers three ways to compare strings: place by place, by characters found in order, and as a
 * subsequence with insertions. None of them calls NormaliseMatchText, so ⅱ and ii differ unless
 * the caller has normalised both strings first.
 */
#include "layout/elements/order/title_similarity.h"

#include <algorithm>

namespace layout {
namespace {

// How many characters from the start of `sought` stand in `text` in that order.
size_t CountInOrder(std::u16string_view sought, std::u16string_view text) {
  size_t found = 0;
  // The place in `sought` moves on at a match alone, so a missing character blocks all that
  // follow: "abc" in "axc" gives 1.
  for (const char16_t c : text) found += found < sought.size() && sought[found] == c;
  return found;
}

}  // namespace

void NormaliseMatchText(std::u16string& text) {
  constexpr std::u16string_view kSpecial = u"ⅰⅱⅲﬁ（），．？";
  constexpr std::u16string_view kTyped[] = {u"i", u"ii", u"iii", u"fi", u"(", u")", u",", u".", u"?"};
  std::u16string typed;
  for (const char16_t& c : text) {
    // The place in kSpecial is also the place in kTyped, so both lists must keep the same order.
    const size_t special = kSpecial.find(c);
    typed += special == kSpecial.npos ? std::u16string_view(&c, 1) : kTyped[special];
  }
  text = std::move(typed);
}

std::u16string RemoveIdeographicCommas(std::u16string_view text) {
  std::u16string rest(text);
  std::erase(rest, u'、');
  return rest;
}

float PositionalMatchRatio(std::u16string_view a, std::u16string_view b) {
  int same = 0;
  for (size_t index = 0; index < std::min(a.size(), b.size()); ++index) same += a[index] == b[index];
  // An empty `a` has no matches and so is not divided by. The length of `b` does not count: "ab"
  // against "abcd" gives 1.
  return same > 0 ? static_cast<float>(same) / a.size() : 0;
}

float TextSimilarityInOrder(std::u16string_view a, std::u16string_view b) {
  const float matched = CountInOrder(a, b);
  const float shorter = std::min(a.size(), b.size()), longer = std::max(a.size(), b.size());
  const bool most_of_both = matched > 0.6f * longer && matched / shorter + matched / longer > 1.6f;
  const bool all_but_two = matched > 0.5f * longer && longer - matched <= 2;
  // With 3 matches in two strings of five, the second test holds (3 > 2.5, two left over) and the
  // result is 0.6. An empty string fails both tests before anything is divided by `shorter`.
  return most_of_both || all_but_two ? matched / shorter : 0;
}

bool IsOrderedSubsequence(std::u16string_view a, std::u16string_view b) {
  constexpr size_t kShortest = 5;
  constexpr float kMostStretch = 2.5f;
  std::u16string shorter = RemoveIdeographicCommas(a), longer = RemoveIdeographicCommas(b);
  if (longer.size() < shorter.size()) shorter.swap(longer);
  // Lengths count without the commas: five characters may stretch to 12, but not to 13.
  if (shorter.size() < kShortest || longer.size() > kMostStretch * shorter.size()) return false;

  // Each character must come before its successor, also when that is sought without regard to the first one.
  size_t behind_this = 0, behind_next = 0;
  for (size_t index = 0; index + 1 < shorter.size(); ++index) {
    const size_t here = longer.find(shorter[index], behind_this),
                 next = longer.find(shorter[index + 1], behind_next);
    // Stricter than a plain subsequence: for "abcde" in "babcde", `a` is found at 1 but `b` at 0,
    // which ends it.
    if (next == longer.npos || here >= next) return false;
    behind_this = here + 1;
    behind_next = next + 1;
  }
  return true;
}

}  // namespace layout
