#pragma once

// Decides from which side a line is read in which both directions meet.

#include <string_view>

namespace base {

// The letters of a text by the direction in which they run. Digits don't count.
struct LetterCounts {
  int from_left = 0, from_right = 0;

  void Add(char32_t c);
  bool AreMostlyFromLeft() const { return from_left > 3 * from_right; }
  bool AreMostlyFromRight() const { return from_right > from_left; }
};

struct TextAround {
  bool is_from_left = false, is_from_right = false;  // most letters of the page
  bool follows_leftward_line = false;
  bool is_leftward = false;  // most of the line itself, by what else is known of it
};

// Long Latin names and numbers don't turn a line of Hebrew text. Where they are as many words as the others,
// or more, the text around the line decides. `shown` is the line from left to right; tabs part what stands by
// itself, such as the cells of a table.
bool ReadsFromRight(std::u32string_view shown, const TextAround& around);

}  // namespace base
