/*
 * Decides whether an element is a rule, a dot or a box corner, with one line of tests for paths
 * and another for text. Both try the box of the whole element first. A path that its box doesn't
 * settle has its visible segments and shapes judged singly by PartsAreRules. Text needs a thin box
 * from FindThinBox, and LeadersFill then asks whether its characters are leaders that fill that
 * box. The last two functions look at characters, including those recognised in a path.
 */
#include "layout/elements/ink/element_shapes.h"

#include <algorithm>

#include "layout/elements/element_access.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/path_element.h"
#include "layout/elements/paths/path_parts.h"
#include "layout/elements/paths/rule_patterns.h"
#include "layout/elements/text_element.h"
#include "layout/framework/characters/char_direction.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/leader_chars.h"
#include "pdf/page/path_object.h"

namespace layout {
namespace {

// ---- Paths

bool IsArrowHead(const CJXQDFLR_PathElement& path) {
  if (path.Shows(Paint::kStroke) || path.GetSegmentRange().Length() != 3 ||
      path.GetShapeRange().Length() != 1) {
    return false;
  }
  const PathPoints points = path.GetPathObject().path.GetPoints();
  // The closing edge may be left implied, which gives three points, or be drawn, in which case the
  // fourth point must repeat the first.
  return points.size() == 3 || (points.size() == 4 && PositionOf(points[3]) == PositionOf(points[0]));
}

// An icon or a letter, whose many short strokes would each pass for a dot.
bool IsSmallFigure(const CJXQDFLR_PathElement& path, float thickness) {
  constexpr int kFewSegments = 5;
  constexpr float kSmall = 1.6f;  // thicknesses
  // With a thickness of 10, six segments within a box whose longer side is under 16 are a small
  // figure; five segments never are.
  return thickness > 0 && path.GetSegmentRange().Length() > kFewSegments &&
         path.link()->GetBBox(Space::kPage).LongSide() < kSmall * thickness;
}

bool HasCurve(const CJXQDFLR_PathElement& path) {
  if (path.GetPartCounts().curved <= 0) return false;
  // The count above is a quick way out. The element may cover just a range of the path, so a curve
  // outside that range must not count.
  const CJXQDFLR_IntRange segments = path.GetSegmentRange();
  for (int index = segments.begin; index < segments.end; ++index) {
    if (path.PartIsCurve(index)) return true;
  }
  return false;
}

// Judges the parts that can be seen: segments if it is stroked, shapes if it is filled.
bool PartsAreRules(const CJXQDFLR_PathElement& path, float thickness, bool strict) {
  bool any = false;
  for (const Paint paint : {Paint::kStroke, Paint::kFill}) {
    if (!path.Shows(paint)) continue;
    const CJXQDFLR_IntRange parts = paint == Paint::kStroke ? path.GetSegmentRange() : path.GetShapeRange();
    for (int index = parts.begin; index < parts.end; ++index) {
      const CJXQDFLR_Rect box =
          paint == Paint::kStroke ? path.GetSegmentRect(index) : path.GetShapeRect(index);
      // The dot test takes no thickness here, unlike the one for the whole path in
      // PathElementRuleTest.
      const bool is_rule = box.IsRuleLike(thickness) || box.IsDotLike();
      // If strict, the first part that is no rule returns false; if not, the first that is one
      // returns true. So the loops run to their end with nothing but rules, or with none.
      if (is_rule != strict) return is_rule;  // one rule is enough, or one exception too many
      any |= is_rule;
    }
  }
  // Reached in strict mode with parts that all passed, or with no parts at all; `any` keeps the
  // latter from counting as a rule.
  return any;
}

// ---- Text

struct ThinBox {
  CJXQDFLR_Rect box;
  // LeadersFill has to measure the characters in the same way as this box, or it would compare
  // unlike lengths.
  Measure measure;
  bool is_dot;
};

std::optional<ThinBox> FindThinBox(const CJXQDFLR_TextElement& text, float thickness) {
  constexpr Measure kMeasures[] = {Measure::kGlyphs, Measure::kFontClipped};
  for (const Measure measure : kMeasures) {
    const CJXQDFLR_Rect box = BoxOf(text, measure);
    if (box.IsRuleLike(thickness)) return ThinBox{box, measure, false};
    if (box.IsDotLike(thickness)) return ThinBox{box, measure, true};
  }
  // A second pass, so that a proper rule or dot in either measure wins over a box that is merely
  // thin. With a thickness of 10, a box of 4 by 7 passes as a line and one of 4 by 4 as a dot.
  for (const Measure measure : kMeasures) {
    const CJXQDFLR_Rect box = BoxOf(text, measure);
    if (box.ShortSide() < thickness / 2) return ThinBox{box, measure, box.LongSide() < thickness / 2};
  }
  return std::nullopt;
}

// Nothing unless all its characters are leaders.
std::optional<bool> LeadersFill(const CJXQDFLR_TextElement& text, const ThinBox& thin) {
  constexpr float kFilledShare = 0.66f;
  const Axis axis = thin.box.Width() > thin.box.Height() ? Axis::X : Axis::Y;
  const CJXQDFLR_IntRange range = text.GetCharIntRange();
  float filled = 0;
  for (int index = range.begin; index < range.end; ++index) {
    // A place without a character code neither disqualifies the text nor adds to the filled
    // length.
    if (text.GetCharCode(index) == -1) continue;
    if (!IsLeaderChar(text.GetCharCodePoint(index))) return std::nullopt;
    if (!thin.is_dot) filled += Along(text.GetCharBBox(index, thin.measure), axis).Length();
  }
  // In a box 100 long, several dashes must together cover more than 66. A dot or a single
  // character has no gaps to judge, so it passes at once.
  return thin.is_dot || text.CountCodedChars() == 1 || filled > kFilledShare * thin.box.LongSide();
}

CJXQ_WideString RecognisedText(const CJXQDFLR_ContentElement& element) {
  return element.FindPartList() ? element.FindPartList()->CollectEntryTexts() : CJXQ_WideString();
}

}  // namespace

bool IsRuleOrDotElement(const CJXQDFLR_ContentElement& element, bool need_color) {
  const CJXQDFLR_Rect box = BoxOf(element);
  // Dots return before the colour is looked at, so `need_color` bears on rules alone.
  if (!box.IsRuleLike()) return box.IsDotLike();
  return !need_color || GetElementColor(element);
}

bool PathElementRuleTest(const CJXQDFLR_ContentElement& element, float thickness, bool strict,
                         bool use_default_thickness) {
  const CJXQDFLR_PathElement* path = AsPathElement(&element);
  if (!path || path->CarriesText() || !path->GetCharIntRange().HasLength()) return false;
  if (!path->Shows(Paint::kStroke) && !path->Shows(Paint::kFill)) return false;
  if (use_default_thickness) thickness = kDefaultFontSize;

  const CJXQDFLR_Rect box = BoxOf(*path);
  // A thin box settles the matter even if `strict`, before curves or parts are looked at.
  if (box.IsRuleLike(thickness)) return true;
  // A dot-sized path is decided here for good: an arrow head is refused and its edges are never
  // tried as rules.
  if (box.IsDotLike(thickness)) return !IsArrowHead(*path);
  if (IsLinkOrMarkupAnnotElement(*path) || IsSmallFigure(*path, thickness)) return false;
  // Curves end the test either way: the straight parts beside them are not judged, and `strict`
  // refuses even rounded corners.
  if (HasCurve(*path)) return !strict && path->OnlyRoundsCorners();
  return PartsAreRules(*path, thickness, strict) && !StrokedPathIsMostlySlanted(*path, thickness) &&
         !StrokedPathHasFewRules(*path, thickness);
}

bool MayBeRuleText(const CJXQDFLR_TextElement& text) {
  const char32_t first = text.GetCharCodePoint(text.GetCharIntRange().begin);
  return IsLeaderChar(first) || IsBoxCornerChar(first);
}

RuleText ClassifyRuleText(const CJXQDFLR_TextElement& text, float thickness) {
  if (!MayBeRuleText(text)) return RuleText::kNone;
  if (const std::optional<ThinBox> thin = FindThinBox(text, thickness)) {
    if (thin->box.LongSide() < kEpsilon) return RuleText::kNone;
    // An empty answer means that some character is no leader, so the corner test below still gets
    // its turn. Leaders with too many gaps end here as kNone.
    if (const std::optional<bool> fill = LeadersFill(text, *thin))
      return *fill ? RuleText::kRule : RuleText::kNone;
  }
  const bool is_corner =
      IsBoxCornerChar(text.GetCharCodePoint(text.FindNthCodedChar(0))) && text.CountCodedChars() == 1;
  return is_corner ? RuleText::kBoxCorner : RuleText::kNone;
}

bool ElementPartsHaveMarks(const CJXQDFLR_ContentElement& element, bool require_non_leader) {
  // Without recognised characters the text is empty and the answer is false. With
  // `require_non_leader`, a row of dots or dashes alone doesn't count either.
  return std::ranges::any_of(RecognisedText(element),
                             [&](char32_t c) { return !require_non_leader || !IsLeaderChar(c); });
}

bool HasRightToLeftCharacter(const CJXQDFLR_ContentElement& element, std::u32string& read) {
  // The test also records what it reads, so it must see the characters in order and stop at the
  // first match.
  const auto runs_left = [&](char32_t c) {
    read += c;
    return CharOrientationCode(c) == PageDirection::kLeft;
  };
  if (element.IsPath()) return std::ranges::any_of(RecognisedText(element), runs_left);
  const CJXQDFLR_TextElement* text = AsTextElement(&element);
  return text && text->HasChar(runs_left);
}

}  // namespace layout
