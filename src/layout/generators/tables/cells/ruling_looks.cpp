/*
 * Measures how an element looks as a ruling: its colour, its width and its line style. The kind of
 * element decides how each question is answered, since text, paths, images and shadings show a
 * line in different ways. An empty result means that the element gives no answer.
 * HarmoniseSideColors works on colours and widths already gathered per side and settles the
 * doubtful colours.
 */
#include "layout/generators/tables/cells/ruling_looks.h"

#include <algorithm>
#include <map>

#include "layout/basics/rule_thickness.h"
#include "layout/elements/element_access.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/path_element.h"
#include "layout/elements/paths/path_parts.h"
#include "layout/elements/paths/rule_patterns.h"
#include "layout/elements/paths/ruling_pieces.h"
#include "layout/elements/paths/thick_borders.h"
#include "layout/elements/text/measured_chars.h"
#include "layout/generators/tables/element_checks.h"

namespace layout {
namespace {

std::optional<Argb> GetRulingTextColor(const CJXQDFLR_TextElement& text) {
  const CJXQDFLR_PageObjectElement& link = *text.link();
  if (RenderModeOf(link) == pdf::TextRenderMode::Invisible) return kNoInk;
  const Argb fill = GetTextFillColor(link).value_or(0), stroke = GetTextStrokeColor(link).value_or(0);
  // 0 stands for a missing colour. Fill and stroke decide when they agree or only one is there;
  // two different ones, or none, are left to the general look-up.
  if (fill != 0 && (stroke == 0 || stroke == fill)) return fill;
  if (fill == 0 && stroke != 0) return stroke;
  return GetElementColor(text);
}

constexpr float kThinnestRuling = 0.25f;  // points

float MeasurePathRulingWidth(const CJXQDFLR_PathElement& path, const CJXQDFLR_Rect& box) {
  // A part of a larger path is measured by itself and held between 0.25 and the limit for long
  // rules.
  if (!IsRuleOrDot(BoxOf(path)) && box != BoxOf(path))
    return std::clamp(ThicknessOfPart(path, box), kThinnestRuling, thickest::kLongRule);
  const CJXQDFLR_IntRange segments = path.GetSegmentRange();
  CJXQDFLR_Rect drawn = segments.HasLength() ? CJXQDFLR_Rect() : box;
  for (int i = segments.begin; i < segments.end; ++i) {
    // Curves are left out, so that rounded corners do not add to the width.
    if (!path.PartIsCurve(i)) drawn.Union(path.GetSegmentRect(i));
  }
  if (drawn.IsEmpty() && box.ShortSide() <= thickest::kPlainRule) drawn = box;
  // A line drawn without any extent across has no area, so the path's line width stands in.
  const float width =
      drawn.HasArea() ? std::min(drawn.ShortSide(), thickest::kLongRule) : LineWidthOf(path.GetPathObject());
  return std::max(width, kThinnestRuling);
}

}  // namespace

float ThicknessOfPart(const CJXQDFLR_ContentElement& path, const CJXQDFLR_Rect& part) {
  return std::max(part.ShortSide(), ThickBorders::ThicknessOfSides(*path.link()));
}

std::optional<Argb> GetRulingColor(const CJXQDFLR_ContentElement& element) {
  if (const CJXQDFLR_TextElement* text = AsTextElement(&element)) return GetRulingTextColor(*text);
  if (element.IsPath()) return GetPathLineColor(element);
  return element.IsShading() ? GetElementColor(element) : std::nullopt;
}

std::optional<float> MeasureRulingWidth(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& box) {
  // Paths come before the area check, as a bare line has no area but still has a line width.
  if (const CJXQDFLR_PathElement* path = AsPathElement(&element)) return MeasurePathRulingWidth(*path, box);
  if (!box.HasArea()) return std::nullopt;
  if (element.IsText()) return std::min(box.ShortSide(), thickest::kFineRule);
  if (element.IsImage()) return std::clamp(box.ShortSide(), kThinnestRuling, thickest::kFineRule);
  return element.IsShading() ? std::optional(box.ShortSide()) : std::nullopt;
}

BorderStyle MeasureRulingStyle(const CJXQDFLR_ContentElement& element) {
  if (const CJXQDFLR_TextElement* text = AsTextElement(&element)) {
    bool has_dots = false, has_dashes = false;
    for (const MeasuredChar& character : MeasuredChars(*text)) {
      has_dots |= character.kind == CharKind::kLeaderDot;
      has_dashes |= character.kind == CharKind::kLeaderDash;
    }
    // Dashes count only beside dots: a text with dashes alone is solid.
    return !has_dots ? BorderStyle::kSolid : has_dashes ? BorderStyle::kDashed : BorderStyle::kDotted;
  }
  if (!element.IsPath()) return BorderStyle::kSolid;
  return IsDashedRule(element)   ? BorderStyle::kDashed
         : IsDottedRule(element) ? BorderStyle::kDotted
                                 : BorderStyle::kSolid;
}

void HarmoniseSideColors(const PerSide<SideColor>& known, const PerSide<float>& widths,
                         PerSide<Argb>& colors) {
  constexpr float kAlike = 0.2f;
  std::map<Argb, int> counts;
  bool has_uncertain = false;
  for (const Side side : base::kSides) {
    if (known[side] == SideColor::kMissing) continue;
    ++counts[colors[side]];
    has_uncertain |= known[side] == SideColor::kUncertain;
  }
  // With one colour there is nothing to settle, and with four none prevails.
  if (!has_uncertain || (counts.size() != 2 && counts.size() != 3)) return;

  const auto most = std::ranges::max_element(counts, {}, [](const auto& color) { return color.second; });
  const auto is_as_frequent = [&](const auto& color) { return color.second == most->second; };
  if (std::ranges::count_if(counts, is_as_frequent) != 1) return;
  const Argb color = most->first;
  // Values up to 0x00FFFFFF have no alpha. Neither such a colour nor white is passed on to other
  // sides.
  if (color <= 0x00FFFFFF || color == kWhite) return;
  // Models are looked up in this copy, so a side changed in the loop cannot become the model for
  // the next one.
  const PerSide<Argb> before = colors;
  for (const Side side : base::kSides) {
    const auto is_model = [&](Side other) {
      // Widths of 1 and 1.1 are alike, 1 and 1.5 are not. The negated comparison lets a width that
      // is not a number pass.
      return known[other] != SideColor::kMissing && before[other] == color &&
             !(std::fabs(widths[other] - widths[side]) > kAlike);
    };
    if (known[side] == SideColor::kUncertain && std::ranges::any_of(base::kSides, is_model))
      colors[side] = color;
  }
}

}  // namespace layout
