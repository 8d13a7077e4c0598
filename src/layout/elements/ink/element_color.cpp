/*
 * Finds the one colour that an element or a group shows, trying cheap evidence before a picture.
 * ComputeElementColor settles regions and unpainted elements at once, reads tiny text and thin
 * paths from their graphics state, and renders only what is left. The scale is picked by size and
 * kind of element, and the same value must go to the renderer and to EstimateBackgroundColor.
 * GetElementColorInRect puts the element's memory in front of this, while groups of two or more
 * are rendered on each call.
 */
#include "layout/elements/ink/element_color.h"

#include <algorithm>

#include "layout/elements/element_access.h"
#include "layout/elements/ink/element_rendering.h"
#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/ink/kept_pictures.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/path_element.h"
#include "pdf/page/path_object.h"

namespace layout {
namespace {

// How the element remembers that it has no one colour.
constexpr Argb kNoOneColor = 0;

// ---- Colours that need no picture

std::optional<Argb> ColorOfTinyText(const CJXQDFLR_ContentElement& text) {
  // Both sides must be below 1: text of 0.5 by 0.9 is answered from its state, a strip of 0.5 by
  // 30 is not.
  const CJXQDFLR_Rect box = BoxOf(text);
  return box.Width() < 1 && box.Height() < 1 ? GetOnlyTextColor(*text.link()) : std::nullopt;
}

bool IsThin(const CJXQDFLR_PathElement& path) {
  constexpr float kThin = 3.75f;  // points
  const CJXQDFLR_Rect box = BoxOf(path);
  // The full edition measures the height alone, so an upright bar 1 wide and 100 high has
  // thickness 100 there and 1 in the lite one. In the full edition it can then pass only as
  // dot-like.
  const PerEdition<float> thickness{.full = box.Height(), .lite = box.ShortSide()};
  return box.IsDotLike() || (thickness[path.GetVersion()] < kThin && box.IsRuleLike(kDefaultFontSize / 2));
}

// The picture of a thin path would be all soft edge.
std::optional<Argb> ColorOfThinPath(const CJXQDFLR_PathElement& path) {
  if (!IsThin(path)) return std::nullopt;
  const bool filled = path.IsFilledPath(), stroked = path.IsStrokedPath();
  const CJXQPDF_ColorStateData& state = *path.GetPathObject().color_state;
  // A pattern has no single value to read, so such a path goes on to be rendered. Only paints in
  // use matter: a stroke pattern does not disturb a path that is merely filled.
  if ((filled && state.fill_color.GetPattern()) || (stroked && state.stroke_color.GetPattern())) {
    return std::nullopt;
  }
  const std::optional<Argb> fill = GetPathFillColor(*path.link()), stroke = GetPathStrokeColor(*path.link());
  if (!stroked) return fill;
  // On a thin path the stroke covers most of the fill, so a blue stroke on a red fill gives blue.
  // If the two look alike or one is unknown, nothing is returned and the caller renders.
  return !filled || (fill && stroke && ColorsDiffer(*stroke, *fill)) ? stroke : std::nullopt;
}

// ---- How finely to look

float ScaleForPath(const CJXQDFLR_PathElement& path, const CJXQDFLR_Rect& area, float scale) {
  constexpr float kSmallPathScale = 2;
  if (FloatNearlyEqual(scale, 1) && area.LongSide() < kDefaultFontSize) {
    const bool is_one_shape = path.GetPartCounts().Segments() == 0 && path.GetPartCounts().shapes == 1;
    // Pixels grow with the square of the scale, hence the root: a quarter of the area doubles the
    // scale and keeps about kJudgedPixels pixels. HasArea keeps zero out of the division.
    return is_one_shape && area.HasArea() ? std::sqrt(kJudgedPixels / area.Area()) : kSmallPathScale;
  }
  // A large line drawing would blur into a tint.
  constexpr float kLargeArea = 40'000, kDrawingScale = 0.3f;
  constexpr size_t kManyPoints = 450;
  const bool is_drawing = kFullOnly[path.GetVersion()] && area.Area() > kLargeArea && !path.IsFilledPath() &&
                          path.GetPathObject().path.GetPoints().size() >= kManyPoints;
  // This can only refine: 0.1 becomes 0.3, while 0.5 stays.
  return is_drawing ? std::max(scale, kDrawingScale) : scale;
}

// Dashes and underscores need more than one row of pixels.
float ScaleForText(const CJXQDFLR_Rect& area, float scale) {
  constexpr float kThin = 1.5f;  // points
  constexpr std::pair<float, float> kScaleBelowLength[] = {{21, 5}, {52.5f, 4}, {105, 2}};
  if (!FloatNearlyEqual(scale, 1) || area.ShortSide() >= kThin) return scale;
  // The first row that fits wins, so lengths must ascend. A dash 30 long gets 4, one of exactly 21
  // also 4, and from 105 on the scale stays as it was.
  for (const auto& [below, finer] : kScaleBelowLength) {
    if (area.LongSide() < below) return finer;
  }
  return scale;
}

float ScaleForColor(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& area) {
  constexpr float kHuge = 15;  // times larger than what gets the coarsest scale
  // Half the coarsest scale means a quarter of its pixels, which bounds the cost of enormous
  // areas.
  const float scale =
      kHuge * ScaleToJudgedPixels(area) < kCoarsestScale ? kCoarsestScale / 2 : UsualScale(area);
  if (const auto* path = AsPathElement(&element)) return ScaleForPath(*path, area, scale);
  return element.IsText() ? ScaleForText(area, scale) : scale;
}

float ScaleForGroup(ElementSpan elements, const CJXQDFLR_Rect& area) {
  constexpr float kSmallArea = 600, kFewRulesScale = 2;
  const auto is_rule = [](const auto* element) { return element->IsPath() && IsRuleOrDotElement(*element); };
  return area.Area() < kSmallArea && std::ranges::all_of(elements, is_rule) ? kFewRulesScale
                                                                            : UsualScale(area);
}

std::optional<Argb> ColorByRendering(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& clip,
                                     ColorStatistics statistics) {
  const CJXQDFLR_Rect box = BoxOf(element);
  if (box.IsInvalid()) return std::nullopt;
  // A clip without area is replaced by the null box, so here it means no clip at all.
  const CJXQDFLR_Rect area =
      AreaToJudge(box, element.GetRecognizeContext(), clip.HasArea() ? clip : CJXQDFLR_Rect{});
  const float scale = ScaleForColor(element, area);
  const auto picture = KeptPictures::Of(element).PictureOf(element, area, scale, KeptPictures::Need::kColors);
  if (!picture) return std::nullopt;
  const CJXQDFLR_PathElement* path = AsPathElement(&element);
  return EstimateBackgroundColor(
      *picture, {.scale = scale, .narrow_margins = path && !path->IsFilledPath(), .statistics = statistics},
      element.GetVersion());
}

}  // namespace

std::optional<Argb> ComputeElementColor(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& clip,
                                        ColorStatistics statistics) {
  // In the lite edition text that is not tiny ends without a colour and without a picture.
  constexpr Editions kRendersText = kFullOnly;
  if (element.IsRegion()) return std::nullopt;
  if (IsUnpainted(element)) return kNoInk;
  if (element.IsText()) {
    const std::optional<Argb> color = ColorOfTinyText(element);
    if (color || !kRendersText[element.GetVersion()]) return color;
  } else if (const auto* path = AsPathElement(&element)) {
    if (const std::optional<Argb> color = ColorOfThinPath(*path)) return color;
  }
  return ColorByRendering(element, clip, statistics);
}

std::optional<Argb> GetElementColorInRect(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& clip,
                                          ColorStatistics statistics) {
  // A kept colour cannot fill the counts, so a caller who wants statistics makes the element be
  // judged again.
  if (const std::optional<Argb> kept = element.GetKnownColor(clip); kept && !statistics.IsWanted()) {
    return kept == kNoOneColor ? std::nullopt : kept;
  }
  std::optional<Argb> color = ComputeElementColor(element, clip, statistics);
  // Plain 0 is the mark for having no one colour. Stored as it is, it would come back as nothing
  // on the next call, although this call had found a colour.
  if (color == kNoOneColor) color = kNoInk;  // black without any opacity
  element.SetKnownColor(clip, color.value_or(kNoOneColor));
  return color;
}

std::optional<Argb> GetElementsColorByRendering(ElementSpan elements, const CJXQDFLR_Rect& clip,
                                                bool test_edges, ColorStatistics statistics) {
  if (elements.empty()) return std::nullopt;
  const CJXQDFLR_ContentElement& first = *elements.front();
  // A single element can use its kept answer, but `test_edges` has no effect on this way.
  if (elements.size() == 1) return GetElementColorInRect(first, clip, statistics);

  const CJXQDFLR_Rect area = AreaToJudge(BoxOf(elements), first.GetRecognizeContext(), clip);
  const float scale = ScaleForGroup(elements, area);
  const std::optional<ElementPicture> picture = RenderElementsToBitmap(elements, area, scale);
  if (!picture) return std::nullopt;
  return EstimateBackgroundColor(picture->bitmap,
                                 {.scale = scale, .test_edges = test_edges, .statistics = statistics},
                                 first.GetVersion());
}

}  // namespace layout
