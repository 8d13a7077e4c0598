#include "layout/elements/layers/element_kinds_painter.h"

#include "layout/elements/element_access.h"
#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/layers/thumbnail_strategies.h"
#include "layout/elements/path_element.h"
#include "layout/elements/paths/ruling_pieces.h"

namespace layout {
namespace {

constexpr int kThickestRule = 2;              // pixels
constexpr float kCornerEdgeThickness = 0.1f;  // page units

// Its diagonal is within ten degrees of an axis, however thick it is.
bool IsLongAndFlat(const CJXQDFLR_Rect& rect) {
  const CJXQDFLR_Segment diagonal{{rect.left, rect.top}, {rect.right, rect.bottom}};
  return diagonal.IsHorizontalLine() || diagonal.IsVerticalLine();
}

class KindPainter {
 public:
  explicit KindPainter(const CJXQDFLR_ThumbnailParams& params)
      : sketch_(params), thickness_(params.grid.cell) {}

  void Paint(const CJXQDFLR_ContentElement& element) {
    const std::optional<GridPlace> place = sketch_.BoxInside(BoxOf(element));
    if (!place) return;
    switch (element.GetKind()) {
      case ElementKind::kText:
        return PaintRuleOr(InkClass::kText, element, *place);
      case ElementKind::kPath:
        return PaintPath(*AsPathElement(&element), *place);
      case ElementKind::kImage:
        if (IsLongAndFlat(place->rect) || IsRuleOrDotElement(element, /*need_color=*/true)) {
          return PaintRule(element, *place);
        }
        return sketch_.Draw(element, InkClass::kGraphic, *place);
      case ElementKind::kShading:
        if (IsRuleOrDot(place->rect)) return PaintRule(element, *place);
        return sketch_.Draw(element, InkClass::kRule, *place);
      case ElementKind::kFormula:
      case ElementKind::kChemFormula:
        return sketch_.Draw(element, InkClass::kText, *place);
      default:
        return sketch_.Draw(element, InkClass::kGraphic, *place);
    }
  }

  const std::vector<KeyStroke>& strokes() const { return sketch_.strokes(); }
  const RuleCrossRanges& rules() const { return rules_; }

 private:
  void PaintRule(const CJXQDFLR_ContentElement& element, const GridPlace& place) {
    AddRuleCrossRange(place.rect, rules_);
    sketch_.Draw(element, InkClass::kRule, place);
  }

  void PaintRuleOr(InkClass other, const CJXQDFLR_ContentElement& element, const GridPlace& place) {
    IsRuleOrDot(place.rect, thickness_) ? PaintRule(element, place) : sketch_.Draw(element, other, place);
  }

  void PaintPath(const CJXQDFLR_PathElement& path, const GridPlace& place) {
    if (ElementPartsHaveMarks(path)) {
      sketch_.Draw(path, InkClass::kText, place);
    } else if (!PathElementRuleTest(path, thickness_, /*strict=*/false)) {
      sketch_.Draw(path, IsLongAndFlat(place.rect) ? InkClass::kRule : InkClass::kGraphic, place);
    } else if (!IsRuleOrDot(place.rect, thickness_) && !path.OnlyRoundsCorners()) {
      ForEachPathPart(path, [&](int, const CJXQDFLR_Rect& rect) {
        if (const auto part = sketch_.BoxInside(rect)) PaintRuleOr(InkClass::kGraphic, path, *part);
      });
    } else if (std::min(place.box.width, place.box.height) <= kThickestRule) {
      PaintRule(path, place);
    } else if (path.OnlyRoundsCorners() && path.GetRoundedCorner() != kNoCorner) {
      PaintCorner(path, place.rect);
    } else {
      sketch_.Draw(path, InkClass::kGraphic, place);
    }
  }

  // A rounded corner, as the two edges that it joins.
  void PaintCorner(const CJXQDFLR_PathElement& path, const CJXQDFLR_Rect& rect) {
    const auto edge = [&](Side side) {
      return sketch_.BoxInside(EdgeStrip(rect, side, kCornerEdgeThickness));
    };
    const uint8_t corner = path.GetRoundedCorner();
    const auto level = edge(corner == kTopLeft || corner == kTopRight ? Side::Top : Side::Bottom);
    const auto upright = edge(corner == kTopLeft || corner == kBottomLeft ? Side::Left : Side::Right);
    if (!level || !upright) return;
    PaintRule(path, *level);
    PaintRule(path, *upright);
  }

  ThumbnailSketch sketch_;
  const float thickness_;
  RuleCrossRanges rules_;
};

}  // namespace

void AddRuleCrossRange(const CJXQDFLR_Rect& rule, RuleCrossRanges& ranges) {
  if (rule.Width() >= rule.Height()) {
    ranges.wide.InsertRange(rule.Vertical());
  } else {
    ranges.tall.InsertRange(rule.Horizontal());
  }
}

std::optional<RuleCrossRanges> PaintElementKinds(const KeyBitmap& picture, const CJXQDFLR_PixelGrid& grid,
                                                 ElementSpan elements) {
  if (picture.IsEmpty()) return std::nullopt;
  KindPainter painter({grid, picture.Bounds()});
  for (const CJXQDFLR_ContentElement* element : elements) painter.Paint(*element);
  picture.Set(picture.Bounds(), kKeyBlank);
  PaintStrokes(picture, {}, painter.strokes());
  return painter.rules();
}

}  // namespace layout
