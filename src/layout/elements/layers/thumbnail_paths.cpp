// The close look at paths: which are rules, and which hold the rulings of a frame or a table?

#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/layers/thumbnail_strategies.h"
#include "layout/elements/path_element.h"
#include "layout/elements/paths/ruling_pieces.h"

namespace layout {
namespace {

constexpr float kFrameEdgeThickness = 0.5f;  // points
// A rule that begins nearer than this to the edge of the grid lies on it.
constexpr float kOnEdge = 0.05f;
// In pixels. What is thinner is a rule, what is thicker an area; at just this it depends on its length.
constexpr int kDoubtfulThickness = 2;

// Paints each segment as a rule but files a single record for the whole path, which lists the
// segments. Those that miss the grid are neither painted nor listed; the record is filed even when
// none remains.
void DrawSegments(const CJXQDFLR_PathElement& path, const GridPlace& place, const RulingPieces& segments,
                  SegmentSource source, ThumbnailSketch& sketch) {
  CJXQDFLR_ThumbnailColourRecord record{.ink = InkClass::kRule, .place = place, .segment_source = source};
  for (const CJXQDFLR_Rect& segment : segments) {
    const std::optional<PixelRect> box = ClipRectToGrid(sketch.params().grid, segment);
    if (!box) continue;
    sketch.PaintBox(path, InkClass::kRule, *box);
    record.segments.push_back({segment, *box});
  }
  sketch.Report(path, std::move(record), place.rect);
}

// Takes the edges from the sides of the bounding box, not from the outline of the path.
void DrawFrameEdges(const CJXQDFLR_PathElement& path, const GridPlace& place, ThumbnailSketch& sketch) {
  RulingPieces edges;
  for (const Side side : base::kSides) edges.push_back(EdgeStrip(place.rect, side, kFrameEdgeThickness));
  DrawSegments(path, place, edges, SegmentSource::kFrameEdges, sketch);
}

// False when it has none.
bool DrawRulingsOfFill(const CJXQDFLR_PathElement& path, const GridPlace& place, float tolerance,
                       ThumbnailSketch& sketch) {
  // The first test that finds something wins, so a filled frame is not searched for pieces, and
  // the grid test, with half the tolerance, comes last.
  if (PathElementIsFilledFrame(path)) {
    DrawFrameEdges(path, place, sketch);
  } else if (const RulingPieces pieces = PathElementRulingPieces(path, tolerance); !pieces.empty()) {
    DrawSegments(path, place, pieces, SegmentSource::kRulingPieces, sketch);
  } else if (const RulingPieces bars = PathElementGridPieces(path, tolerance / 2); !bars.empty()) {
    DrawSegments(path, place, bars, SegmentSource::kGridPieces, sketch);
  } else {
    return false;
  }
  return true;
}

// The rounded corner of a frame counts among its rulings.
void DrawShapeByCode(const CJXQDFLR_PathElement& path, const GridPlace& place, ThumbnailSketch& sketch) {
  const bool is_corner = path.OnlyRoundsCorners() && path.GetRoundedCorner() != kNoCorner;
  sketch.Draw(path, is_corner ? InkClass::kRule : InkClass::kGraphic, place);
}

// Compares along the longer side of `box`; a square has none and gives false. In a picture 40
// pixels wide, 39 by 2 gives true and 40 by 2 false.
bool IsLongButShorterThan(const PixelRect& box, const PixelRect& picture) {
  if (box.width == box.height) return false;
  const Axis axis = box.width > box.height ? Axis::X : Axis::Y;
  return Along(box, axis).Length() < Along(picture, axis).Length();
}

void ReportThinRule(const CJXQDFLR_Rect& rule, float tolerance, ThumbnailSketch& sketch) {
  CJXQDFLR_ThumbnailColourProfile* profile = sketch.profile();
  if (!profile) return;
  const CJXQDFLR_Rect& region = sketch.params().grid.rect;
  // A dot does not set the flag, but it still counts in the edge lists below.
  profile->thin_rule_seen |= rule.IsRuleLike(tolerance) && !rule.IsDotLike(tolerance);
  // Measured against the grid in page space, not against the bounds: where the grid begins at 0, a
  // rule from 0.03 lies on its edge and adds its vertical extent.
  if (FloatNearlyEqual(region.left, rule.left, kOnEdge)) profile->AddLeftEdgeRule(rule);
  if (FloatNearlyEqual(region.top, rule.top, kOnEdge)) profile->AddTopEdgeRule(rule);
}

void DrawRule(const CJXQDFLR_PathElement& path, const GridPlace& place, float tolerance,
              ThumbnailSketch& sketch) {
  // This is in pixels, so the same path can be a rule on a coarse grid and an area on a fine one.
  const int thickness = std::min(place.box.width, place.box.height);
  // The box around several rules is itself neither rule nor dot, so such a path is taken apart.
  // One that only rounds corners is judged whole, however broad its box.
  if (!IsRuleOrDot(place.rect, tolerance) && !path.OnlyRoundsCorners()) {
    DrawPathParts(path, tolerance, sketch);
  } else if (thickness > kDoubtfulThickness) {
    DrawShapeByCode(path, place, sketch);
  } else if (thickness == kDoubtfulThickness && !path.OnlyRoundsCorners() &&
             IsLongButShorterThan(place.box, sketch.params().bounds)) {
    // This skips ReportThinRule, so the profile lists no edge rule for a path that ends up green.
    sketch.Draw(path, InkClass::kGraphic, place);
  } else {
    ReportThinRule(place.rect, tolerance, sketch);
    sketch.Draw(path, InkClass::kRule, place);
  }
}

}  // namespace

// The first matching test decides, so their order matters: annotation, path with parts, rule,
// rulings in a fill, cell border, and a green box for what is left. Without `detail` only the path
// with parts, the rule and the green box can occur.
void DrawOriginPath(const CJXQDFLR_PathElement& path, const GridPlace& place,
                    const CJXQDFLR_ThumbnailOptions& options, ThumbnailSketch& sketch) {
  const float tolerance = LineTolerance(options, sketch.params().grid);
  if (options.detail && path.GetEnclosingAnnot() &&
      (!options.underline_only || IsUnderlineAnnotElement(path))) {
    sketch.Draw(path, InkClass::kGraphic, place);
  } else if (IsPathWithParts(path)) {
    sketch.Draw(path, InkOfRecognisedText(path, options), place);
  } else if (PathElementRuleTest(path, tolerance, /*strict=*/!options.detail,
                                 /*use_default_thickness=*/!options.detail)) {
    // Passing the test does not settle the colour, as DrawRule may still paint the path green for
    // its thickness in pixels.
    DrawRule(path, place, tolerance, sketch);
  } else if (!(options.detail && options.segment_analysis &&
               DrawRulingsOfFill(path, place, tolerance, sketch))) {
    // Control gets here only if DrawRulingsOfFill was not tried or returned false, which it does
    // before painting anything, so no path is painted twice.
    if (options.detail && PathElementIsCellBorder(path)) {
      DrawFrameEdges(path, place, sketch);
    } else {
      sketch.Draw(path, InkClass::kGraphic, place);
    }
  }
}

}  // namespace layout
