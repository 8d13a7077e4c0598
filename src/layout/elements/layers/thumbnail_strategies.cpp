/*
 * Chooses the ink class of elements and of path parts, and paints the parts of a path into a
 * sketch. InkOfKind switches on the kind of the element and hands over to InkOfRect,
 * InkOfRecognisedText or DefaultInk. DrawPathParts walks a path through ForEachPathPart and
 * classes each part by its own box, so one path can leave both rule and graphic ink. Nothing is
 * kept between calls.
 */
#include "layout/elements/layers/thumbnail_strategies.h"

#include "layout/elements/element_access.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/path_element.h"
#include "layout/elements/paths/ruling_pieces.h"

namespace layout {

InkClass InkOfRect(const CJXQDFLR_Rect& rect, float tolerance) {
  return IsRuleOrDot(rect, tolerance) ? InkClass::kRule : InkClass::kGraphic;
}

InkClass InkOfRecognisedText(const CJXQDFLR_ContentElement& element,
                             const CJXQDFLR_ThumbnailOptions& options) {
  // An element without marks would pass the second test as well, so the first one is needed to
  // keep it from counting as a leader.
  const bool is_leader = options.detail && ElementPartsHaveMarks(element) &&
                         !ElementPartsHaveMarks(element, /*require_non_leader=*/true);
  return is_leader ? InkClass::kRule : InkClass::kText;
}

InkClass DefaultInk(const CJXQDFLR_ContentElement& element) {
  return IsLinkOrMarkupAnnotElement(element) ? InkClass::kText : InkClass::kGraphic;
}

InkClass InkOfKind(const CJXQDFLR_ContentElement& element, const CJXQDFLR_ThumbnailOptions& options,
                   const CJXQDFLR_PixelGrid& grid) {
  // In editions outside this set, figures, footnotes and bibliographies get the default ink; in
  // the others they fall through and are treated like charts.
  constexpr Editions kKnowsFiguresAndNotes = kFullOnly;
  switch (element.GetKind()) {
    case ElementKind::kImage:
      if (IsImageWithParts(element)) return InkOfRecognisedText(element, options);
      return options.detail ? InkOfRect(BoxOf(element)) : InkClass::kGraphic;
    case ElementKind::kShading:
      return InkOfRect(BoxOf(element), LineTolerance(options, grid));
    case ElementKind::kFormula:
    case ElementKind::kChemFormula:
      return InkClass::kText;
    case ElementKind::kFigure:
    case ElementKind::kFootNote:
    case ElementKind::kBibliography:
      if (!kKnowsFiguresAndNotes[element.GetVersion()]) return DefaultInk(element);
      [[fallthrough]];
    case ElementKind::kAxisChart:
    case ElementKind::kFlowChart:
    case ElementKind::kPieChart:
      return options.detail ? InkClass::kText : InkClass::kGraphic;
    default:
      return DefaultInk(element);
  }
}

// A low side at 10 with thickness 2 gives 10 to 12, a high side at 50 gives 48 to 50. The
// thickness is not clamped, so the caller keeps it within the rectangle.
CJXQDFLR_Rect EdgeStrip(const CJXQDFLR_Rect& rect, Side side, float thickness) {
  const Axis axis = AxisOf(side);
  const float edge = rect.Edge(side);
  const CJXQDFLR_FloatRange strip = side == LowSide(axis) ? CJXQDFLR_FloatRange{edge, edge + thickness}
                                                          : CJXQDFLR_FloatRange{edge - thickness, edge};
  return CJXQDFLR_Rect::FromRanges(axis, strip, Across(rect, axis));
}

void ForEachPathPart(const CJXQDFLR_PathElement& path,
                     base::FunctionRef<void(int index, const CJXQDFLR_Rect& rect)> visit) {
  const CJXQDFLR_IntRange segments = path.GetSegmentRange(), shapes = path.GetShapeRange();
  for (int index = segments.begin; index < segments.end; ++index) visit(index, path.GetSegmentRect(index));
  for (int index = shapes.begin; index < shapes.end; ++index) visit(index, path.GetShapeRect(index));
}

void DrawPathParts(const CJXQDFLR_PathElement& path, float tolerance, ThumbnailSketch& sketch) {
  const CJXQDFLR_Rect whole = BoxOf(path);
  ForEachPathPart(path, [&](int index, const CJXQDFLR_Rect& rect) {
    const std::optional<GridPlace> place = sketch.BoxInside(rect);
    // This leaves only the visitor: the part is neither painted nor reported, and the walk goes on
    // with the next one.
    if (!place) return;
    const InkClass ink = InkOfRect(rect, tolerance);
    sketch.PaintBox(path, ink, place->box);
    sketch.Report(path, {index, ink, *place}, whole);
  });
}

}  // namespace layout
