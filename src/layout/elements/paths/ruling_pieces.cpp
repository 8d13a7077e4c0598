// Finds the rulings of a table that is one path: all its edges are straight and run along an axis, and when
// it is rendered nearly all of its box stays blank. Rendering is dear, so it comes last.

#include "layout/elements/paths/ruling_pieces.h"

#include "layout/elements/ink/kept_pictures.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/path_element.h"
#include "layout/elements/paths/path_parts.h"
#include "layout/elements/paths/path_picture.h"
#include "pdf/page/path_object.h"

namespace layout {
namespace {

using pdf::PointKind;

constexpr size_t kTooManyPoints = 450;

// A path that is both narrower and lower is rather an ornament.
constexpr float kLeastWidth = 300, kLeastHeight = 50;  // points

// The share of the picture that must be blank. In a flat box the rulings themselves take more of it.
constexpr float kBlank = 0.92f, kBlankWhenFlat = 0.85f, kBlankWhenVeryFlat = 0.82f;
constexpr float kFlat = 0.23f, kVeryFlat = 0.2f;  // the short side over the long one

struct Strokes {
  std::vector<CJXQDFLR_Segment> lines;
  std::vector<CJXQDFLR_Point> dots;  // subpaths that go nowhere, and the seams of closed ones
};

Strokes ListStrokes(PathPoints points) {
  enum { kIdle, kBegun, kDrawn } progress = kIdle;
  Strokes strokes;
  CJXQDFLR_Point start{0, 0}, previous{0, 0};
  for (int index = 0; index < std::ssize(points); ++index) {
    const PathStep step = PathStepAt(points, index);
    if (step.kind == PointKind::Move) {
      start = step.end;
      if (step.closes) progress = kBegun;
    } else if (step.end != previous) {
      strokes.lines.push_back({previous, step.end});
      progress = kDrawn;
    } else if (progress == kIdle) {
      progress = kBegun;
    }
    previous = step.end;

    if (progress == kIdle || !(step.closes || step.ends_subpath)) continue;
    if (progress == kBegun) strokes.dots.push_back(step.end);
    if (step.closes && step.end == start) strokes.dots.push_back(step.end);
    if (step.closes && step.end != start) strokes.lines.push_back({step.end, start});
    progress = step.ends_subpath ? kIdle : kBegun;
  }
  return strokes;
}

RulingPieces EdgesAsRulings(const CJXQDFLR_PageObjectElement& link, float thickness) {
  const CJXQPDF_PathObject& path = *link.GetPageObject()->AsPath();
  const PathPoints points = path.path.GetPoints();
  const float reach = LineWidthOf(path) / 2;
  if (reach < 0 || points.size() >= kTooManyPoints) return {};
  if (std::ranges::count(points, PointKind::Bezier, &CJXQ_PathPoint::kind) > 0) return {};

  const auto box_between = [&](CJXQDFLR_Point a, CJXQDFLR_Point b) {
    CJXQDFLR_Rect box{a.x, a.x, a.y, a.y};
    box.AddPoint(b.x, b.y);
    return box.Inflated(reach, reach).Transformed(link.GetMatrix());
  };
  const Strokes strokes = ListStrokes(points);
  const CJXQDFLR_Rect visible = link.GetVisibleBBox(Space::kPage);
  RulingPieces pieces;
  for (const CJXQDFLR_Segment& line : strokes.lines) {
    const CJXQDFLR_Rect piece = box_between(line.start, line.end).Intersection(visible);
    if (!piece.IsEmpty()) pieces.push_back(piece);
  }
  for (const CJXQDFLR_Point& dot : strokes.dots) pieces.push_back(box_between(dot, dot));

  const auto is_ruling = [&](const CJXQDFLR_Rect& piece) { return IsRuleOrDot(piece, thickness); };
  if (!std::ranges::all_of(pieces, is_ruling)) return {};
  return pieces;
}

bool HasVisiblePlainFill(const CJXQDFLR_PageObjectElement& link) {
  const CJXQPDF_PathObject& path = *link.GetPageObject()->AsPath();
  if (!PathIsFilled(path) || GetPageObjectAlpha(link, Paint::kFill) < kFaintestInk) return false;
  const CJXQPDF_Color& fill = path.color_state->fill_color;
  return !(fill.IsPattern() && fill.GetPattern());
}

// Whether no clip or mask of the object, or of a form around it, hides anything of `box`.
bool IsUncoveredIn(const CJXQDFLR_PageObjectElement& link, const CJXQDFLR_Rect& box) {
  for (const auto* level = &link; level->GetPageObject(); level = level->GetParent()) {
    const CJXQPDF_PageObject& object = *level->GetPageObject();
    if (object.general_state && object.general_state->soft_mask) return false;
    if (!object.clip_path) continue;
    const auto leaves_all = [&](const CJXQPDF_ClipPathData::Entry& clip) {
      const auto rect = clip.path->IsRectTransformed(&level->GetParent()->GetMatrix());
      return rect && rect->ContainsRect(box.ToFloatRect());
    };
    if (!object.clip_path->text_groups.empty() || !std::ranges::all_of(object.clip_path->paths, leaves_all)) {
      return false;
    }
  }
  return true;
}

// The commonest path of all, the background of a cell or a bar of a chart, needs no picture.
bool IsSolidRectangle(const CJXQDFLR_PageObjectElement& link, const CJXQDFLR_Rect& box) {
  constexpr float kLeastSide = 1;  // anything thinner may leave its pixels blank
  const CJXQPDF_PathObject& path = *link.GetPageObject()->AsPath();
  if (PathIsStroked(path) || !HasVisiblePlainFill(link) || !path.path) return false;
  const std::optional<CJXQ_FloatRect> rect = path.path->IsRectTransformed(&link.GetMatrix());
  return rect && std::min(rect->Width(), rect->Height()) >= kLeastSide && IsUncoveredIn(link, box);
}

float LeastBlankShare(const PixelRect& picture) {
  const float flatness = static_cast<float>(std::min(picture.width, picture.height)) /
                         static_cast<float>(std::max(picture.width, picture.height));
  return flatness < kVeryFlat ? kBlankWhenVeryFlat : flatness < kFlat ? kBlankWhenFlat : kBlank;
}

}  // namespace

RulingPieces PathElementRulingPieces(const CJXQDFLR_ContentElement& element, float thickness) {
  const CJXQDFLR_PathElement* path = AsPathElement(&element);
  if (path && path->CarriesText()) return {};
  const CJXQDFLR_Rect box = AreaToJudge(element.GetBBox(), element.GetRecognizeContext());
  if (IsRuleOrDot(box, thickness)) return {box};
  if (!path || (box.Width() < kLeastWidth && box.Height() < kLeastHeight)) return {};
  if (!path->GetShapeRange().HasLength() || path->IsStrokedPath()) return {};
  if (!HasVisiblePlainFill(*path->link()) || IsSolidRectangle(*path->link(), box)) return {};

  RulingPieces pieces = EdgesAsRulings(*path->link(), thickness);
  if (pieces.empty()) return {};
  const std::optional<PathPicture> picture = PathPicture::RenderThumbnail(*path, box);
  if (!picture || picture->TransparentShare(picture->bounds()) < LeastBlankShare(picture->bounds())) {
    return {};
  }
  path->SetPieceKind(PieceKind::kRulingPieces);
  return pieces;
}

RulingPieces PathObjectRulingPieces(CJXQDFLR_PageObjectElement& link, float thickness) {
  const CJXQDFLR_Rect box = AreaToJudge(link.GetBBox(Space::kPage), link.GetRecognizeContext());
  if (IsRuleOrDot(box, thickness)) return {box};
  if (link.GetType() != LinkType::kPath || IsSolidRectangle(link, box)) return {};

  RulingPieces pieces = EdgesAsRulings(link, thickness);
  if (pieces.empty()) return {};
  const CJXQDFLR_PathElement path(LinkRef(&link), {}, nullptr);
  const std::optional<PathPicture> picture = PathPicture::RenderThumbnail(path, box, /*enlarge_tiny=*/true);
  return picture && picture->TransparentShare(picture->bounds()) >= kBlank ? pieces : RulingPieces{};
}

}  // namespace layout
