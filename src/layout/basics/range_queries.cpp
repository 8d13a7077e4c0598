#include "layout/basics/range_queries.h"

namespace layout {

bool IntervalsWithinDistance(const CJXQDFLR_FloatRange& a, const CJXQDFLR_FloatRange& b, float tolerance,
                             Align align) {
  const bool starts = FloatNearlyEqual(a.lo, b.lo, tolerance);
  const bool ends = FloatNearlyEqual(a.hi, b.hi, tolerance);
  const bool centres = FloatNearlyEqual(a.Center(), b.Center(), tolerance);
  switch (align) {
    case Align::Starts:
      return starts;
    case Align::Ends:
      return ends;
    case Align::Centres:
      return centres;
    case Align::StartsOrEnds:
      return starts || ends;
    case Align::StartsAndEnds:
      return starts && ends;
    case Align::Any:
      return starts || ends || centres;
  }
  return false;
}

bool GapAtLeast(const CJXQDFLR_FloatRange& inner, const CJXQDFLR_FloatRange& outer, float width,
                Margin margin) {
  const bool lower = inner.lo - outer.lo >= width;
  const bool upper = outer.hi - inner.hi >= width;
  switch (margin) {
    case Margin::Lower:
      return lower;
    case Margin::Upper:
      return upper;
    case Margin::Both:
      return lower && upper;
    case Margin::Either:
      return lower || upper;
  }
  return false;
}

bool OverlapWalk::Next() {
  if (++index_ >= items_.Count()) return false;
  const CJXQDFLR_FloatRange item = Item();
  for (; cursor_ < others_.Count(); ++cursor_) {
    const CJXQDFLR_FloatRange other = OtherAtCursor();
    const bool lies_ahead = items_.forward ? other.lo >= item.hi : other.hi <= item.lo;
    if (lies_ahead || IntervalsOverlap(item, other, touching_)) break;
  }
  return true;
}

std::optional<CJXQDFLR_FloatRange> OverlapWalk::Partner() const {
  const CJXQDFLR_FloatRange other = OtherAtCursor();
  return IntervalsOverlap(Item(), other, touching_) ? std::optional(other) : std::nullopt;
}

CJXQDFLR_FloatRange OverlapWalk::OtherAtCursor() const {
  return others_.At(items_.forward == others_.forward ? cursor_ : others_.Count() - 1 - cursor_);
}

}  // namespace layout
