#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace base {

enum class BidiDirection : uint8_t { Neutral, LeftToRight, RightToLeft };

// Digits of every script count as left to right.
BidiDirection DirectionOf(char32_t c);

struct BidiRun {
  BidiDirection direction = BidiDirection::Neutral;
  int start = 0;
  int length = 0;

  bool operator==(const BidiRun&) const = default;
};

// The order in which a line is read is found from what it shows: `shown` has a character for each thing in
// it, from left to right.

// Returns how many more words run to the left than to the right. Numbers have no say: they run to the right
// in every script.
int CountLeftwardMajority(std::u32string_view shown);

// Cuts the line into runs from left to right, none of them neutral. Blanks and punctuation between two runs
// of one direction join them; elsewhere they go with the line. Brackets keep to each other.
std::vector<BidiRun> FindDisplayedRuns(std::u32string_view shown, BidiDirection line);

// A bracket in right-to-left text faces the other way, and most fonts name it by its looks. Returns for each
// character whether it is named by what it means.
std::vector<bool> FindNamedAsMeant(std::u32string_view shown);

}  // namespace base

// Cuts a stream of characters into runs of one direction. Neutral characters are runs of their own.
class CJXQ_BidiChar {
 public:
  // Returns true when the character closes the run before it. A first character that has a direction closes
  // an empty run.
  bool AppendChar(char32_t c);

  // Closes the open run; false if it is empty.
  bool EndChar();

  // The run that was closed last.
  const base::BidiRun& GetBidiInfo() const { return closed_; }

  void Reset() { open_ = closed_ = {}; }

 private:
  base::BidiRun open_, closed_;
};
