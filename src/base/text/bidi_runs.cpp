#include "base/text/bidi_runs.h"

#include "base/text/unicode_records.h"

using base::BidiDirection;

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

bool CJXQ_BidiChar::AppendChar(char32_t c) {
  const BidiDirection direction = base::DirectionOf(c);
  const bool closes = direction != open_.direction;
  if (closes) EndChar();
  open_.direction = direction;
  ++open_.length;
  return closes;
}

bool CJXQ_BidiChar::EndChar() {
  closed_ = open_;
  open_.start += open_.length;
  open_.length = 0;
  return closed_.length > 0;
}
