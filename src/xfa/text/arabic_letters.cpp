/*
 * Turns stored letters into the shapes that depend on what stands beside them. One pass goes
 * through the text: for a letter it looks ahead past marks to the next character, and it remembers
 * whether the letter before has joined, so that both sides of a joint agree. What is not in the
 * table is copied as it is.
 */
#include "xfa/text/arabic_letters.h"

#include <algorithm>
#include <iterator>

namespace xfa {
namespace {

// Unicode has the forms of a letter in a row: alone, at the end, and for letters that join both ways at the
// beginning and in the middle.
struct ArabicLetter {
  char16_t letter, alone;
  bool joins_next;
};
// Sorted by letter, as the binary search in FindArabicLetter needs; a new entry must keep the
// order.
constexpr ArabicLetter kArabicLetters[] = {
    {0x622, 0xFE81, false}, {0x623, 0xFE83, false}, {0x624, 0xFE85, false}, {0x625, 0xFE87, false},
    {0x626, 0xFE89, true},  {0x627, 0xFE8D, false}, {0x628, 0xFE8F, true},  {0x629, 0xFE93, false},
    {0x62A, 0xFE95, true},  {0x62B, 0xFE99, true},  {0x62C, 0xFE9D, true},  {0x62D, 0xFEA1, true},
    {0x62E, 0xFEA5, true},  {0x62F, 0xFEA9, false}, {0x630, 0xFEAB, false}, {0x631, 0xFEAD, false},
    {0x632, 0xFEAF, false}, {0x633, 0xFEB1, true},  {0x634, 0xFEB5, true},  {0x635, 0xFEB9, true},
    {0x636, 0xFEBD, true},  {0x637, 0xFEC1, true},  {0x638, 0xFEC5, true},  {0x639, 0xFEC9, true},
    {0x63A, 0xFECD, true},  {0x641, 0xFED1, true},  {0x642, 0xFED5, true},  {0x643, 0xFED9, true},
    {0x644, 0xFEDD, true},  {0x645, 0xFEE1, true},  {0x646, 0xFEE5, true},  {0x647, 0xFEE9, true},
    {0x648, 0xFEED, false}, {0x649, 0xFEEF, false}, {0x64A, 0xFEF1, true},  {0x67E, 0xFB56, true},
    {0x686, 0xFB7A, true},  {0x698, 0xFB8A, false}, {0x6A9, 0xFB8E, true},  {0x6AF, 0xFB92, true},
    {0x6CC, 0xFBFC, true}};
constexpr char16_t kLam = 0x644, kStretcher = 0x640;

const ArabicLetter* FindArabicLetter(char16_t unit) {
  const auto found = std::ranges::lower_bound(kArabicLetters, unit, {}, &ArabicLetter::letter);
  return found != std::end(kArabicLetters) && found->letter == unit ? found : nullptr;
}

bool IsArabicMark(char16_t unit) { return (unit >= 0x64B && unit <= 0x65F) || unit == 0x670; }

// Lam and alef are always written as one.
char16_t LamWithAlef(char16_t alef) {
  switch (alef) {
    case 0x622:
      return 0xFEF5;
    case 0x623:
      return 0xFEF7;
    case 0x625:
      return 0xFEF9;
    case 0x627:
      return 0xFEFB;
    default:
      return 0;
  }
}

}  // namespace

CJXQ_WideString JoinArabicLetters(CJXQ_WideView text) {
  CJXQ_WideString joined;
  bool joins_previous = false;
  for (size_t i = 0; i < text.size(); ++i) {
    const ArabicLetter* const letter = FindArabicLetter(text[i]);
    if (!letter) {
      joined += text[i];
      // A mark leaves the joint around it as it was. Other characters break it, except the
      // stretcher.
      if (!IsArabicMark(text[i])) joins_previous = text[i] == kStretcher;
      continue;
    }
    size_t next = i + 1;
    while (next < text.size() && IsArabicMark(text[next])) ++next;
    const char16_t neighbour = next < text.size() ? text[next] : u' ';
    // A mark between lam and alef keeps them two letters. The pair has only two forms, alone and
    // at the end, and since alef does not join what follows, the next letter starts afresh.
    if (const char16_t both = text[i] == kLam && next == i + 1 ? LamWithAlef(neighbour) : 0) {
      joined += static_cast<char16_t>(both + (joins_previous ? 1 : 0));
      joins_previous = false;
      ++i;
      continue;
    }
    const bool joins_next = letter->joins_next && (neighbour == kStretcher || FindArabicLetter(neighbour));
    // Beh, seen and meem in a row become 0xFE8F + 2, 0xFEB1 + 3 and 0xFEE1 + 1: the first, middle
    // and last forms.
    joined += static_cast<char16_t>(letter->alone + (joins_previous ? 1 : 0) + (joins_next ? 2 : 0));
    joins_previous = joins_next;
  }
  return joined;
}

}  // namespace xfa
