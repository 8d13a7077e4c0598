#include "layout/generators/text/marks/mark_types.h"

#include "layout/basics/orientation.h"

namespace layout {
namespace {

bool RowsMeet(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b) {
  return a.Vertical().Intersects(b.Vertical());
}

// A sign that stands apart from the line by less than a blank line would.
bool IsJustBeside(const Place& at) {
  constexpr float kGap = 0.3f, kBoth = 1.8f;  // of the line's height
  const double height = at.line.Height();
  const CJXQDFLR_RangeList rows{at.line.Vertical(), at.mark.Vertical()};
  return (rows.GapCount() == 0 || rows.GapAt(0).Length() < kGap * height) &&
         rows.Extent().Length() < kBoth * height;
}

// On the line or just under it.
bool IsTextDot(const Place& at) {
  constexpr Editions kLooksAround = kFullOnly;
  if (kLooksAround[at.edition]) {
    if (at.is_beside_initial && !at.line.Intersects(at.mark)) return false;
    if (SameRow(at.mark, at.below)) return false;
  }
  if (at.line.Intersects(at.mark) || SameRow(at.line, at.mark)) return true;
  if (!(at.line.top > at.mark.top) || SameRow(at.mark, at.below, 1.0f)) return false;
  return at.line.Vertical().Contains(at.mark.Vertical()) || IsJustBeside(at);
}

// On the line or just above it.
bool IsTextSuperScript(const Place& at) {
  if (at.line.Vertical().Contains(at.mark.Vertical())) return true;
  if (!(at.mark.top > at.line.top)) return false;
  return at.line.Intersects(at.mark) || SameRow(at.line, at.mark, 1.0f) ||
         (!RowsMeet(at.line, at.mark) && IsJustBeside(at));
}

bool IsTextGeometric(const Place& at) {
  constexpr Editions kMayHangLow = kFullOnly;
  return at.line.Vertical().Contains(at.mark.Vertical()) ||
         ((kMayHangLow[at.edition] || at.mark.top > at.line.top) && SameRow(at.line, at.mark));
}

// Between this line and a neighbour, or beyond the first or last line.
bool IsNonText(const Place& at) {
  const bool is_apart = !RowsMeet(at.line, at.mark);
  if (at.above.IsNull() && is_apart && at.mark.top > at.line.top) return true;
  if (at.below.IsNull() && is_apart && at.line.top > at.mark.top) return true;
  CJXQDFLR_RangeList rows{at.line.Vertical()};
  rows.InsertRange(at.full_above.Vertical());
  rows.InsertRange(at.full_below.Vertical());
  return rows.FindContainingGap(at.mark.Vertical()) >= 0;
}

// The value of a field, in a gap of its line or at the end.
bool IsParentAnnot(const Place& at) {
  constexpr PerEdition<bool> kMayPassAbove{.full = true, .lite = false};
  if (!SameRow(at.line, at.mark, 1.0f) || RowsMeet(at.below, at.mark)) return false;
  if (kMayPassAbove[at.edition] ? at.above.Intersects(at.mark) : RowsMeet(at.above, at.mark)) return false;
  return !at.line.Intersects(at.mark) || at.reading_ranges.FindContainingGap(at.mark.Horizontal()) >= 0;
}

constexpr MarkType kNonText{IsNonText, /*gets_own_line=*/true};
constexpr MarkType kSuperscriptTypes[] = {{IsTextSuperScript}, kNonText};
constexpr MarkType kDotTypes[] = {{IsTextDot}, kNonText};
constexpr MarkType kGeometricTypes[] = {{IsTextGeometric}, kNonText};
constexpr MarkType kParentAnnotTypes[] = {{IsParentAnnot}};

}  // namespace

std::span<const MarkType> MarkTypesOf(MarkKind kind) {
  switch (kind) {
    case MarkKind::kNonText:
      return {&kNonText, 1};
    case MarkKind::kSuperscript:
      return kSuperscriptTypes;
    case MarkKind::kDot:
      return kDotTypes;
    case MarkKind::kGeometric:
      return kGeometricTypes;
    case MarkKind::kParentAnnot:
      return kParentAnnotTypes;
    default:
      return {};
  }
}

}  // namespace layout
