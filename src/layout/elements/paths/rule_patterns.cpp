/*
 * Tells apart the kinds of line an element can be: dotted, dashed, zigzag or diagonal rules,
 * drawings of many strokes, and single glyphs shaped like a rule. The dotted, dashed and zigzag
 * tests first pass through one gate that turns away elements that are not rule-like or have too
 * many parts. Dots and dashes are then judged by the dash pattern of a lone stroke, by measuring
 * the separate parts or, for dots alone, from a rendered picture. The dotted and dashed tests can
 * both hold for one element, so the order in which a caller asks them matters. The two drawing
 * tests share a gate of their own.
 */
#include "layout/elements/paths/rule_patterns.h"

#include <ranges>

#include "layout/elements/element_access.h"
#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/path_element.h"
#include "layout/elements/paths/path_picture.h"
#include "layout/elements/paths/path_shapes.h"
#include "layout/elements/paths/ruling_pieces.h"
#include "layout/elements/text_element.h"
#include "layout/framework/fonts/code_text.h"
#include "pdf/page/path_object.h"

namespace layout {
namespace {

constexpr int kMaxPartsOfRule = 600;
constexpr float kSinEightDegrees = 0.13917f;

// The entries of a dash pattern, in page units.
constexpr float kLongestPatternDot = 4, kShortestPatternDash = 1.5f;
// Marks drawn one by one, in thicknesses of the rule.
constexpr float kLongestDot = 1.39f, kLeastGap = 0.85f;

// Yields the indices that the path's segment getters take; they start at the range's begin, which
// need not be zero.
auto SegmentsOf(const CJXQDFLR_PathElement& path) {
  return std::views::iota(path.GetSegmentRange().begin, path.GetSegmentRange().end);
}

int CountStraightSegments(const CJXQDFLR_PathElement& path) {
  return static_cast<int>(
      std::ranges::count_if(SegmentsOf(path), [&](int i) { return !path.PartIsCurve(i); }));
}

// Also true of a path without segments, so callers check for a least number of strokes first.
bool IsAllStraight(const CJXQDFLR_PathElement& path) {
  return CountStraightSegments(path) == path.GetSegmentRange().Length();
}

bool IsSlanted(const CJXQDFLR_Segment& line) {
  const float length = line.Length();
  // Both shares must reach the sine, so the line is at least eight degrees off either axis: 100 by
  // 15 gives 0.148 and passes, 100 by 14 gives 0.1387 and fails. A line of no length divides zero
  // by zero, and the comparison with NaN makes it not slanted.
  return std::fabs(line.end.x - line.start.x) / length >= kSinEightDegrees &&
         std::fabs(line.end.y - line.start.y) / length >= kSinEightDegrees;
}

// ---- Dots and dashes

const CJXQDFLR_PathElement* AsRule(const CJXQDFLR_ContentElement& element) {
  const CJXQDFLR_PathElement* path = AsPathElement(&element);
  if (!path || !path->GetBBox().IsRuleLike()) return nullptr;
  // The larger of the two counts is held to the limit, which bounds the work of the loops over
  // parts that follow.
  const int parts = std::max(path->GetSegmentRange().Length(), path->GetShapeRange().Length());
  return parts <= kMaxPartsOfRule ? path : nullptr;
}

bool IsOneStroke(const CJXQDFLR_PathElement& path) {
  return path.GetSegmentRange().Length() == 1 && path.GetPartCounts().curved == 0 &&
         path.GetPartCounts().shapes == 0;
}

bool HasDashPattern(const CJXQDFLR_PathElement& path, float shortest, float longest) {
  const CJXQ_StrokeStyleData* style = path.GetPathObject().stroke_style.Get();
  if (!style || style->dashes.empty()) return false;
  const int stroke = path.GetSegmentRange().begin;
  // Page length over the length before the transform, which brings the pattern's entries into page
  // units.
  const float scale = path.GetSegmentLine(stroke).Length() / path.GetPartPoint(stroke).Length();
  // Entries alternate between dash and gap, so a step of two checks the dashes and leaves the gaps
  // unjudged.
  for (size_t dash = 0; dash < style->dashes.size(); dash += 2) {
    const float length = style->dashes[dash] * scale;
    if (length < shortest || length > longest) return false;
  }
  return style->line_width < path.GetBBox(Space::kObject).LongSide();
}

struct Marks {
  float shortest, longest;  // in page units
  float thickness;
};

// Nothing unless the parts stand in one row, well apart.
std::optional<Marks> MeasureMarks(const CJXQDFLR_PathElement& path) {
  const Axis axis = LongAxis(path.GetBBox());
  CJXQDFLR_RangeList marks, rows;
  const auto add = [&](const CJXQDFLR_Rect& part) {
    marks.InsertRange(Along(part, axis));
    rows.InsertRange(Across(part, axis));
  };
  for (const int index : SegmentsOf(path)) add(path.GetSegmentRect(index));
  for (int shape = path.GetShapeRange().begin; shape < path.GetShapeRange().end; ++shape) {
    add(path.GetShapeRect(shape));
  }
  // Parts at different heights leave several ranges here; a path without parts leaves none, and
  // returning now keeps Front() from being called on an empty list.
  if (rows.Count() != 1) return std::nullopt;
  // The floor of one unit keeps hairlines from passing with tiny gaps: a row 0.5 thick still needs
  // gaps of 0.85.
  const float thickness = std::max(rows.Front().Length(), 1.0f);
  if (marks.ExtremeGap(Extreme::kSmallest) < kLeastGap * thickness) return std::nullopt;
  return Marks{marks.ExtremeLength(Extreme::kSmallest), marks.ExtremeLength(Extreme::kLargest), thickness};
}

// For a path of too many points to be taken apart. In pixels of one page unit.
bool LooksDotted(const CJXQDFLR_PathElement& path) {
  constexpr int kShortestRule = 16, kThickestRule = 3, kSlenderness = 6;
  constexpr int kDotAlpha = 0x60, kLeastDots = 8;
  constexpr float kLeastInk = 0.15f, kMostInk = 0.6f;

  const CJXQDFLR_Rect box = path.GetBBox().Intersection(path.GetRecognizeContext().GetPageRect());
  const std::optional<PathPicture> picture = PathPicture::Render(path, box, 1);
  if (!picture) return false;
  const PixelRect& all = picture->bounds();
  const Axis axis = all.width > all.height ? Axis::X : Axis::Y;
  const int length = Along(all, axis).Length(), thickness = Across(all, axis).Length();
  // A rule 3 pixels thick must be at least 18 long, since slenderness then asks for more than the
  // minimum of 16.
  if (length < kShortestRule || thickness > kThickestRule || length < kSlenderness * thickness) return false;
  const CJXQDFLR_IntRangeSet dots = picture->InkedStretches(all, axis, kDotAlpha);
  const int ink = dots.TotalLength();
  // Many separate stretches alone are not enough; the ink must also cover a middling share. At a
  // length of 100 that is more than 15 and less than 60 pixels, at a length of 16 exactly 9.
  return dots.Count() >= kLeastDots && ink > kLeastDots && ink > kLeastInk * length &&
         ink < kMostInk * length;
}

// ---- Drawings

bool IsDrawingOfStrokes(const CJXQDFLR_PathElement& path, float thickness, int least_strokes) {
  if (path.GetSegmentRange().Length() < least_strokes || path.GetShapeRange().HasLength()) return false;
  if (path.CarriesText() || !path.Shows(Paint::kStroke) || path.Shows(Paint::kFill)) return false;
  return !path.GetBBox().IsRuleLike(thickness) && !path.GetBBox().IsDotLike() && IsAllStraight(path);
}

// Only strokes so short that they are parts of a curve score nothing.
int StraightnessScore(const CJXQDFLR_Segment& line, float thickness) {
  constexpr float kNoExtent = 0.01f, kTanFiveDegrees = 0.08748866f;
  if (line.Length() > 2 * thickness && !line.IsHorizontalLine() && !line.IsVerticalLine()) return 1;
  const float dx = std::fabs(line.end.x - line.start.x), dy = std::fabs(line.end.y - line.start.y);
  // Scores run from 0 to 2. An exactly horizontal short stroke gets one point for its lack of
  // height and one for its ratio; a short stroke well off both axes gets none. A stroke of no
  // length gets two, as its ratio is NaN and adds nothing.
  return (dx < kNoExtent) + (dy < kNoExtent) + (std::min(dx, dy) / std::max(dx, dy) < kTanFiveDegrees);
}

}  // namespace

bool IsDottedRule(const CJXQDFLR_ContentElement& element) {
  const CJXQDFLR_PathElement* path = AsRule(element);
  if (!path) return false;
  // A lone stroke has no separate parts to measure, so its dash pattern decides. There is no lower
  // bound, so dashes of length zero count as dots.
  if (IsOneStroke(*path))
    return HasDashPattern(*path, std::numeric_limits<float>::lowest(), kLongestPatternDot);
  if (!path->GetAnatomy()->IsSplittablePath()) return LooksDotted(*path);
  const std::optional<Marks> marks = MeasureMarks(*path);
  // The longest mark decides, so a row that mixes dots and dashes fails here, and fails the dashed
  // test by its shortest mark. With a thickness of 2, the border lies at 2.78.
  return marks && marks->longest <= kLongestDot * marks->thickness;
}

bool IsDashedRule(const CJXQDFLR_ContentElement& element) {
  constexpr float kAlwaysADash = 3, kMostOfRule = 0.8f;
  const CJXQDFLR_PathElement* path = AsRule(element);
  if (!path) return false;
  // A dash may take up to 80 percent of the rule, or 3 units on a short one: 80 units on a rule of
  // 100, but 3 rather than 2.4 on a rule of 3.
  const float longest_dash = std::max(kAlwaysADash, kMostOfRule * path->GetBBox().LongSide());
  if (IsOneStroke(*path)) return HasDashPattern(*path, kShortestPatternDash, longest_dash);
  if (!path->GetAnatomy()->IsSplittablePath()) return false;
  const std::optional<Marks> marks = MeasureMarks(*path);
  return marks && marks->shortest >= kLongestDot * marks->thickness && marks->longest <= longest_dash;
}

bool IsZigzagRule(const CJXQDFLR_ContentElement& element) {
  constexpr int kLeastStrokes = 11;
  constexpr float kNearlyAll = 0.99f;
  const CJXQDFLR_PathElement* path = AsRule(element);
  if (!path || path->GetSegmentRange().Length() < kLeastStrokes || !IsAllStraight(*path)) return false;
  const CJXQDFLR_Rect box = path->GetBBox();
  const Axis axis = LongAxis(box);
  // Each stroke must advance by nearly the average share, so the strokes have to be about equally
  // long: 11 strokes over 110 units need 9.9 each.
  const float least_advance = kNearlyAll * box.LongSide() / path->GetSegmentRange().Length();
  // The rule's box has the whole line width in it, that of a stroke with butt caps only a part.
  const float pen = std::fabs(LineWidthOf(path->GetPathObject()));
  const float pen_across =
      Across(CJXQDFLR_Rect{0, pen, 0, pen}.Transformed(path->GetMatrix()), axis).Length();
  return std::ranges::all_of(SegmentsOf(*path), [&](int index) {
    const CJXQDFLR_Segment line = path->GetSegmentLine(index);
    // The centre line's movement plus the pen must fill nearly the whole height, so that each
    // stroke runs from one edge to the other. In a box 3 high with a pen of 0.5, the line itself
    // must move at least 2.47.
    const float swing = std::fabs(line.end[Other(axis)] - line.start[Other(axis)]) + pen_across;
    const CJXQDFLR_Rect stroke = path->GetSegmentRect(index);
    return Across(box, axis).Contains(Across(stroke, axis)) && swing >= kNearlyAll * box.ShortSide() &&
           Along(stroke, axis).Length() >= least_advance && IsSlanted(line);
  });
}

bool IsDiagonalLine(const CJXQDFLR_ContentElement& element) {
  const CJXQDFLR_PathElement* path = AsPathElement(&element);
  if (!path || path->GetCharIntRange().Length() != 1 || CountStraightSegments(*path) != 1) return false;
  const CJXQDFLR_Rect box = path->GetBBox();
  // The box's diagonal stands in for the stroke. Its direction does not matter, because the slant
  // test uses absolute differences.
  const CJXQDFLR_Segment diagonal{{box.left, box.top}, {box.right, box.bottom}};
  return diagonal.Length() >= kDefaultFontSize && IsSlanted(diagonal) &&
         !PathElementIsRuleWithin(*path, /*strict=*/true, /*use_default_thickness=*/true);
}

bool StrokedPathHasFewRules(const CJXQDFLR_PathElement& path, float thickness) {
  constexpr int kLeastStrokes = 15;
  if (!IsDrawingOfStrokes(path, thickness, kLeastStrokes)) return false;
  int rules = 0;
  float widths = 0, heights = 0;
  for (const int index : SegmentsOf(path)) {
    const CJXQDFLR_Rect stroke = path.GetSegmentRect(index);
    // Strokes that are neither rules nor dots are left out of all three sums.
    if (!stroke.IsRuleLike(thickness) && !stroke.IsDotLike()) continue;
    ++rules;
    widths += stroke.Width();
    heights += stroke.Height();
  }
  // Rules may make up half of the strokes at most, and their summed extents half of the box each
  // way. Of 20 strokes in a box 200 wide, 10 may be rules if their widths total no more than 100.
  return 2 * rules <= path.GetSegmentRange().Length() && 2 * widths <= path.GetBBox().Width() &&
         2 * heights <= path.GetBBox().Height();
}

bool StrokedPathIsMostlySlanted(const CJXQDFLR_PathElement& path, float thickness) {
  constexpr int kLeastStrokes = 100;
  if (!IsDrawingOfStrokes(path, thickness, kLeastStrokes)) return false;
  int score = 0;
  for (const int index : SegmentsOf(path)) score += StraightnessScore(path.GetSegmentLine(index), thickness);
  // The average score must stay below one half: 24 horizontal strokes among 100 give 48 and pass
  // if the rest score nothing, while 25 give 50 and fail. Long slanted strokes score one each, so
  // a drawing made up of them fails too.
  return 2 * score < path.GetSegmentRange().Length();
}

bool IsRuleLikeGlyphElement(const CJXQDFLR_ContentElement& element) {
  const CJXQDFLR_TextElement* text = AsTextElement(&element);
  if (!text || !BoxOf(*text).IsRuleLike() || text->CountCodedChars() != 1) return false;
  const CJXQDFLR_IntRange range = text->GetCharIntRange();
  return std::ranges::all_of(std::views::iota(range.begin, range.end), [&](int index) {
    // An entry of -1 passes without its code point being looked up; any other code must stand for
    // no text.
    return text->GetCharCode(index) == -1 || IsNonTextCode(text->GetCharCodePoint(index));
  });
}

}  // namespace layout
