// Images at the very beginning of a busy page: a picture behind the content, or its pieces.

#include "layout/elements/ink/element_color.h"
#include "layout/elements/layers/thumbnail_color.h"
#include "layout/processors/watermarks/elements_by_place.h"
#include "layout/processors/watermarks/watermark_output.h"
#include "layout/processors/watermarks/watermark_rule.h"

namespace layout {
namespace {

constexpr float kLargeShare = 0.45f;  // of the page's width and height

constexpr bool IsBareGraphic(Argb pixel) { return pixel == kKeyGraphic; }

// The outermost pixels show what surrounds an image too, such as its frame or the caption below it.
bool IsPaintedOver(const KeyBitmap& picture, const PixelRect& image) {
  return !picture.AllMatch<IsBareGraphic>({image.x + 1, image.y + 1, image.width - 2, image.height - 2});
}

size_t FewestElements(const ExaminedLeaf& leaf) {
  if (leaf.edition() == Edition::Lite) return 90;
  return leaf.context().GetPageIndex() == 0 ? 10 : 30;  // a cover has little text
}

// Painted on bare paper, and later painted over.
ElementList FindLargeImages(const ExaminedLeaf& leaf) {
  constexpr size_t kFirstElements = 20;
  const ElementSpan first = ElementSpan(leaf.painted).first(std::min(leaf.painted.size(), kFirstElements));
  LayerBitmap picture;
  ElementList found;
  for (size_t i = 0; i < first.size(); ++i) {
    const CJXQDFLR_Rect box = BoxOf(*first[i]);
    if (!first[i]->IsImage() || !(box.Width() >= kLargeShare * leaf.page.Width()) ||
        !(box.Height() >= kLargeShare * leaf.page.Height()))
      continue;
    const auto is_under = [&](const auto* earlier) { return BoxOf(*earlier).Intersects(box); };
    if (std::ranges::any_of(first.first(i), is_under) || GetElementColor(*first[i])) continue;
    const std::optional<PixelRect> pixels = ClipRectToGrid(leaf.grid, box);
    if (!pixels) continue;
    if (!picture) {
      picture = CreateLayerBitmap(leaf.grid);
      if (!picture || !RenderThumbnailColor(*picture, leaf.grid, leaf.painted)) break;
    }
    if (IsPaintedOver(KeyBitmap(*picture), *pixels)) found.push_back(first[i]);
  }
  return found;
}

// Images spread over a good part of the page, with gaps between them and text on them.
ElementList FindLeadingImages(const ExaminedLeaf& leaf) {
  constexpr size_t kMaxImages = 50;
  constexpr float kMostCovered = 0.7f, kLeastSpread = 0.8f;
  ElementList run;
  float area = 0;
  for (CJXQDFLR_ContentElement* element : leaf.painted) {
    if (run.size() == kMaxImages || !element->IsImage()) break;
    if (GetElementColor(*element)) return {};
    run.push_back(element);
    area += BoxOf(*element).Area();
  }
  if (run.empty() || run.size() == leaf.painted.size()) return {};

  const CJXQDFLR_Rect box = BoxOf(run);
  if (!(box.Width() >= kLargeShare * leaf.page.Width() || box.Height() >= kLargeShare * leaf.page.Height()))
    return {};
  if (area > kMostCovered * box.Area()) return {};
  if (!(ProjectBoxes(run, Axis::X).CoverageRatio() >= kLeastSpread &&
        ProjectBoxes(run, Axis::Y).CoverageRatio() >= kLeastSpread))
    return {};
  if (GetElementsColor(run, /*test_edges=*/true)) return {};

  ElementList texts = leaf.painted;
  std::erase_if(texts, [](const CJXQDFLR_ContentElement* element) { return !element->IsText(); });
  const ElementsByPlace texts_by_place(std::move(texts));
  const bool has_text =
      std::ranges::any_of(run, [&](const auto* image) { return texts_by_place.AnyCentredIn(BoxOf(*image)); });
  return has_text ? run : ElementList{};
}

}  // namespace

bool RecognizeBackgroundImageWatermark(ExaminedLeaf& leaf) {
  constexpr Editions kFindsPieces = kFullOnly;
  if (leaf.context().options.reduced_analysis || leaf.painted.size() < FewestElements(leaf)) return false;
  ElementList found = FindLargeImages(leaf);
  if (found.empty() && kFindsPieces[leaf.edition()]) found = FindLeadingImages(leaf);
  if (found.empty()) return false;
  std::vector<PlacedGroup> groups;
  for (CJXQDFLR_ContentElement* image : found) groups.push_back({{image}});
  MarkWatermarkGroups(leaf.element, /*weak=*/leaf.edition() == Edition::Full, groups);
  return true;
}

}  // namespace layout
