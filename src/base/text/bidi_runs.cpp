/*
 * Gives characters a direction and cuts text into runs, one character at a time. CJXQ_BidiChar
 * lengthens an open run and copies it to the closed one when the direction changes. Callers fetch
 * that run when AppendChar returns true, before appending more, and call EndChar for the last one,
 * as CountLeftwardMajority does.
 */
#include "base/text/bidi_runs.h"

#include <algorithm>

#include "base/text/unicode_classes.h"

using base::BidiClass;
using base::BidiDirection;
using base::BidiRun;
using base::MajorClass;
using base::MajorClassOf;

BidiDirection base::DirectionOf(char32_t c) {
  switch (GetUnicodeBidiClass(c)) {
    case BidiClass::L:
    case BidiClass::AN:
    case BidiClass::EN:
      return BidiDirection::LeftToRight;
    case BidiClass::R:
    case BidiClass::AL:
      return BidiDirection::RightToLeft;
    default:
      return BidiDirection::Neutral;
  }
}

int base::CountLeftwardMajority(std::u32string_view shown) {
  int majority = 0;
  bool is_leftward = false, is_rightward = false;
  const auto end_word = [&] {
    // A word with both directions gives 1 - 1 = 0, and so does a number.
    majority += is_leftward - is_rightward;
    is_leftward = is_rightward = false;
  };
  // An address is one word. A Latin name with a Hebrew prefix tells nothing.
  const auto count = [&](const BidiRun& run) {
    const std::u32string_view text = shown.substr(run.start, run.length);
    const auto is_letter = [](char32_t c) { return GetUnicodeBidiClass(c) == BidiClass::L; };
    const auto is_blank = [](char32_t c) { return c == U'\t' || MajorClassOf(c) == MajorClass::Separator; };
    if (run.direction == BidiDirection::RightToLeft) is_leftward = true;
    if (run.direction == BidiDirection::LeftToRight) is_rightward |= std::ranges::any_of(text, is_letter);
    if (std::ranges::any_of(text, is_blank)) end_word();
  };
  CJXQ_BidiChar segmenter;
  for (const char32_t c : shown) {
    if (segmenter.AppendChar(c)) count(segmenter.GetBidiInfo());
  }
  if (segmenter.EndChar()) count(segmenter.GetBidiInfo());
  end_word();
  return majority;
}

bool CJXQ_BidiChar::AppendChar(char32_t c) {
  const BidiDirection direction = base::DirectionOf(c);
  const bool stands_alone = policy_ == Neutrals::StandAlone;
  bool closes = false;
  if (direction != open_.direction && (stands_alone || direction != BidiDirection::Neutral)) {
    // While neutrals join, the sum is 0 before the first character, when there is nothing to
    // close. In "(a" it is 1 at the letter, so the bracket becomes a run of its own.
    closes = stands_alone || open_.start + open_.length > 0;
    if (closes) EndChar();
    open_.direction = direction;
  }
  ++open_.length;
  return closes;
}

bool CJXQ_BidiChar::EndChar() {
  closed_ = open_;
  // The direction stays; only the start moves behind the closed run.
  open_.start += open_.length;
  open_.length = 0;
  return closed_.length > 0;
}
