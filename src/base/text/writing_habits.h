#pragma once

// What people write and what they don't. Tells from which side the marks of a line are read. `shown` has a
// character for each thing in the line, from left to right.

#include <string_view>
#include <vector>

namespace base {

// Most brackets in right-to-left text are named by their looks: fonts show "(" on the right of "אבג" as ")".
// Returns for each character whether it is named by what it means instead.
std::vector<bool> FindNamedAsMeant(std::u32string_view shown);

// Returns for each bracket and quotation mark the place of the other one of its pair, and -1 for all other
// characters.
std::vector<int> FindPairs(std::u32string_view shown, const std::vector<bool>& named_as_meant);

// How odd the text would be with a character that is read from the left or from the right: a comma behind a
// blank, "%5", the range "5-3". 0 where both are usual.
struct Oddness {
  float rightward = 0, leftward = 0;
};
inline constexpr float kOdd = 1.5f, kSlightlyOdd = 0.9f;
std::vector<Oddness> FindOddness(std::u32string_view shown, const std::vector<bool>& named_as_meant,
                                 const std::vector<int>& pairs);

// Returns which characters belong to a name such as "C++", or to a telephone number, as letters do.
std::vector<bool> FindNames(std::u32string_view shown);

// Returns whether the text ends in a unit. A number behind it belongs elsewhere: "GB 80" shows "80 GB".
bool EndsInUnit(std::u32string_view text);

}  // namespace base
