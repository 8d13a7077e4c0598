#include "layout/generators/text/marks/mark_types.h"

#include "layout/elements/element_factory.h"

namespace layout {
namespace {

// ---- Signs

// A sign that stands apart from the line by less than a blank line would.
bool IsJustBeside(const Place& at) {
  constexpr float kGap = 0.3f, kBoth = 1.8f;  // of the line's height
  const double height = at.line.Height();
  const CJXQDFLR_RangeList rows{at.line.Vertical(), at.mark.Vertical()};
  return (rows.GapCount() == 0 || rows.GapAt(0).Length() < kGap * height) &&
         rows.Extent().Length() < kBoth * height;
}

// Right behind the line, while the one below has ended long before, as the denominators of its fractions
// have.
bool EndsLine(const Place& at) {
  constexpr float kNear = 0.5f, kFar = 2;  // in heights of the line
  const float height = at.line.Height(), gap = at.mark.left - at.line.right;
  return at.text_below && at.line.Vertical().Contains(at.mark.Vertical()) && gap > 0 &&
         gap < kNear * height && at.mark.left - at.below.right > kFar * height;
}

// On the line or just under it.
bool IsTextDot(const Place& at) {
  constexpr Editions kLooksAround = kFullOnly;
  if (EndsLine(at)) return true;
  if (kLooksAround[at.edition]) {
    if (at.text.is_large_initial && !at.line.Intersects(at.mark)) return false;
    if (HaveMiddlesInRow(at.mark, at.below)) return false;
  }
  if (at.line.Intersects(at.mark) || HaveMiddlesInRow(at.line, at.mark)) return true;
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

// A bullet may be smaller than the text, and hang lower.
bool IsTextGeometric(const Place& at) {
  return at.line.Vertical().Contains(at.mark.Vertical()) || HaveMiddlesInRow(at.line, at.mark);
}

// ---- Between lines

// Between this line and a neighbour, or beyond the first or last line. `rows` are those of the mark.
bool IsBesideLines(const Place& at, const CJXQDFLR_FloatRange& rows) {
  constexpr PerEdition<bool> kOnlyTextCounts{.full = true, .lite = false};
  const CJXQDFLR_FloatRange own = at.line.Vertical();
  const bool is_apart = !own.Intersects(rows);
  if (!at.text_above && is_apart && at.mark.top > at.line.top) return true;
  if (!at.text_below && is_apart && at.line.top > at.mark.top) return true;
  CJXQDFLR_RangeList lines{own};
  for (const CJXQDFLR_TextLine* neighbour : {at.text_above, at.text_below}) {
    if (neighbour && !(kOnlyTextCounts[at.edition] && neighbour->text_box().IsEmpty()))
      lines.InsertRange(neighbour->full_box().Vertical());
  }
  return lines.FindContainingGap(rows) >= 0;
}

bool IsNonText(const Place& at) { return IsBesideLines(at, at.mark.Vertical()); }

// ---- Formulas

bool IsFormulaBetweenLines(const Place& at) {
  constexpr float kMayReachInto = 0.1f;
  const float free = kMayReachInto * at.mark.Height();
  return IsBesideLines(at, at.mark.Vertical().Deflate(free, free));
}

bool IsInlineFormula(const Place& at) {
  return SameRow(at.line, at.mark, 1.0f) && !SameRow(at.above, at.mark, 1.0f) &&
         !SameRow(at.below, at.mark, 1.0f);
}

// ---- Boxes, links and markup; the text of annotations

bool MatchLine(const CJXQDFLR_TextLine* line, const Place& at) {
  constexpr Editions kMindsInitials = kFullOnly;
  constexpr float kTall = 2.5f, kWithin = 0.75f;
  if (!line) return false;
  const CJXQDFLR_Rect& box = line->text_box();
  if (kMindsInitials[at.edition] && line->is_large_initial && !box.Intersects(at.mark)) return false;
  if (!at.what.is_single || !IsLinkOrMarkupAnnotElement(*at.what.elements.front())) {
    const CJXQDFLR_RangeList rows{box.Vertical(), at.mark.Vertical()};
    if (rows.Extent().Length() > kTall * box.Height()) return false;
  }
  return box.NearlyContains(at.mark, kWithin) || SameRow(box, at.mark, 1.0f);
}

// On this line, and on none of its neighbours.
bool IsOnThisLineOnly(const Place& at) {
  return MatchLine(&at.text, at) && !MatchLine(at.text_above, at) && !MatchLine(at.text_below, at);
}

// The value of a field, in a gap of its line or at the end.
bool IsAnnotationText(const Place& at) {
  constexpr PerEdition<bool> kMayPassAbove{.full = true, .lite = false};
  if (!SameRow(at.line, at.mark, 1.0f) || RowsMeet(at.below, at.mark)) return false;
  if (kMayPassAbove[at.edition] ? at.above.Intersects(at.mark) : RowsMeet(at.above, at.mark)) return false;
  return !at.line.Intersects(at.mark) ||
         at.text.GetReadingRanges().FindContainingGap(at.mark.Horizontal()) >= 0;
}

// ---- Which are asked

constexpr MarkType kNonText{IsNonText, MarkKind::kMember, /*gets_own_line=*/true};
constexpr MarkType kImage{IsImageOfLine}, kPath{IsPathOfLine}, kOnOneLine{IsOnThisLineOnly};
constexpr MarkType kUnderline{IsUnderline, MarkKind::kUnderline}, kOverline{IsOverline};
constexpr MarkType kUnified{IsUnified}, kAnnotationText{IsAnnotationText};

constexpr MarkType kOnOneLineTypes[] = {kOnOneLine, kNonText};
constexpr MarkType kFormulaTypes[] = {{IsInlineFormula},
                                      {IsFormulaBetweenLines, MarkKind::kMember, /*gets_own_line=*/true}};
constexpr MarkType kSuperscriptTypes[] = {{IsTextSuperScript, MarkKind::kSuperscript}, kNonText};
constexpr MarkType kDotTypes[] = {{IsTextDot, MarkKind::kDot}, kNonText};
constexpr MarkType kGeometricTypes[] = {{IsTextGeometric, MarkKind::kGeometric}, kNonText};

constexpr MarkType kSinglePathTypes[] = {{IsPathInLine}, kPath, kNonText};
constexpr MarkType kSingleUnderlineTypes[] = {kUnderline, kNonText};
constexpr PerEdition<MarkType[2]> kSingleImageTypes{.full = {kImage, kNonText},
                                                    .lite = {{IsSingleImageOfLine}, kNonText}};

}  // namespace

std::span<const MarkType> MarkTypesOf(MarkKind kind) {
  switch (kind) {
    case MarkKind::kNonText:
      return {&kNonText, 1};
    case MarkKind::kUnderline:
      return {&kUnderline, 1};
    case MarkKind::kOverline:
      return {&kOverline, 1};
    case MarkKind::kImage:
      return {&kImage, 1};
    case MarkKind::kUnified:
      return {&kUnified, 1};
    case MarkKind::kBoxed:
      return kOnOneLineTypes;
    case MarkKind::kAnnotationText:
      return {&kAnnotationText, 1};
    case MarkKind::kSuperscript:
      return kSuperscriptTypes;
    case MarkKind::kDot:
      return kDotTypes;
    case MarkKind::kGeometric:
      return kGeometricTypes;
    default:
      return {};
  }
}

std::span<const MarkType> MarkTypesOf(const CJXQDFLR_ContentElement& element) {
  if (element.IsPath() || element.IsShading()) return kSinglePathTypes;
  if (element.IsImage()) return kSingleImageTypes[element.GetVersion()];
  if (element.IsRegion()) return kFormulaTypes;
  if (!element.IsAnnotation()) return {&kNonText, 1};
  const CJXQDFLR_Rect box = BoxOf(element);
  return IsLinkAnnotElement(element) && (box.IsDotLike() || box.IsRuleLike())
             ? std::span<const MarkType>(kSingleUnderlineTypes)
             : kOnOneLineTypes;
}

}  // namespace layout
