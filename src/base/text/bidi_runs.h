#pragma once

#include <cstdint>
#include <string_view>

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

// Returns how many more words of a line run to the left than to the right. Numbers have no say: they run to
// the right in every script.
int CountLeftwardMajority(std::u32string_view shown);

}  // namespace base

// Cuts a stream of characters into runs of one direction.
class CJXQ_BidiChar {
 public:
  enum class Neutrals { JoinTheRun, StandAlone };

  void SetPolicy(Neutrals policy) { policy_ = policy; }

  // Returns true when the character closes the run before it. While neutrals stand alone, a first character
  // that has a direction closes an empty run.
  bool AppendChar(char32_t c);

  // Closes the open run; false if it is empty.
  bool EndChar();

  // The run that was closed last.
  const base::BidiRun& GetBidiInfo() const { return closed_; }

  void Reset() { open_ = closed_ = {}; }

 private:
  Neutrals policy_ = Neutrals::StandAlone;
  base::BidiRun open_, closed_;
};
