// Large images and drawings on a busy page that can hardly be seen.

#include "layout/elements/ink/element_color.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/path_element.h"
#include "layout/processors/watermarks/elements_by_place.h"
#include "layout/processors/watermarks/watermark_helpers.h"
#include "layout/processors/watermarks/watermark_output.h"
#include "layout/processors/watermarks/watermark_rule.h"
#include "pdf/page/path_object.h"

namespace layout {
namespace {

constexpr int kFaintAlpha = 50;

bool HasFaintFill(const CJXQDFLR_ContentElement& element) {
  // Without a linked page object the answer is no, and a missing alpha counts as opaque.
  return element.link() && GetPageObjectAlpha(*element.link(), Paint::kFill).value_or(255) < kFaintAlpha;
}

bool IsLargeGraphic(const CJXQDFLR_Rect& box, const CJXQDFLR_Rect& page) {
  constexpr float kShareOfWidth = 0.33f, kShareOfHeight = 0.18f, kLeastHeight = 150;
  // On a page of 600 by 800 the graphic must be at least 198 wide and 150 high, as 18% of the
  // height would be only 144.
  return box.Width() >= kShareOfWidth * page.Width() &&
         box.Height() >= std::max(kLeastHeight, kShareOfHeight * page.Height());
}

template <class Test>
double ShareWhere(const ColorCounts& counts, Test test) {
  int64_t passed = 0, total = 0;
  for (const auto& [color, count] : counts) {
    total += count;
    passed += test(color) ? count : 0;
  }
  // Empty counts give 0, which fails every test for more than some share.
  return total > 0 ? static_cast<double>(passed) / static_cast<double>(total) : 0;
}

// A faint fill settles it at once. Otherwise the image's single colour decides, if it has one, and
// only an image of several colours is judged by the share of its faint pixels.
bool IsFaintImage(const CJXQDFLR_ContentElement& image, const ElementsByPlace& all) {
  constexpr double kMostPixels = 0.8;
  if (HasFaintFill(image)) return true;
  const auto is_faint = [](Argb color) { return pdf::AlphaOf(color) < kFaintAlpha; };
  ColorCounts counts;
  if (const std::optional<Argb> color = GetElementColor(image, {.cluster_counts = &counts}))
    return is_faint(*color);
  // The image is itself among the elements searched, so more than one means that something else
  // touches its box.
  return ShareWhere(counts, is_faint) > kMostPixels && all.Meeting(BoxOf(image)).size() > 1;
}

ElementList FindFaintLargeImages(const ExaminedLeaf& leaf) {
  constexpr size_t kFewestElements = 90;
  constexpr float kMostOfPage = 0.67f;
  ElementList images;
  if (leaf.painted.size() < kFewestElements) return images;
  for (CJXQDFLR_ContentElement* element : leaf.painted) {
    if (!element->IsImage()) continue;
    const CJXQDFLR_Rect box = BoxOf(*element);
    // Both sides must exceed two thirds for an image to be left out here. A banner across the full
    // width but only a third of the height stays in.
    const bool fills_page =
        box.Width() > kMostOfPage * leaf.page.Width() && box.Height() > kMostOfPage * leaf.page.Height();
    if (IsLargeGraphic(box, leaf.page) && !fills_page) images.push_back(element);
  }
  if (images.empty()) return images;
  // The index and the look at the pixels are put off until the tests of size have left some
  // images.
  const ElementsByPlace all(leaf.painted);
  std::erase_if(images, [&](const auto* image) { return !IsFaintImage(*image, all); });
  return images;
}

// Little ink, and nearly all of it light.
bool IsFaintDrawing(const CJXQDFLR_PathElement& path) {
  constexpr double kLeastBare = 0.55, kLeastLight = 0.9;
  constexpr float kLight = 0.75f;
  ColorCounts counts;
  const std::optional<Argb> color = GetElementColorInRect(path, BoxOf(path), {.cluster_counts = &counts});
  // One visible colour throughout rules the drawing out. A fully transparent one goes on to the
  // counts.
  if (color && pdf::AlphaOf(*color) != 0) return false;
  const auto is_bare = [](Argb each) { return pdf::AlphaOf(each) == 0; };
  const double bare = ShareWhere(counts, is_bare);
  // Bare pixels are removed so that lightness is measured on the ink alone. Of 1000 pixels with
  // 600 bare and 380 of the other 400 light, the shares are 0.6 and 0.95, and the drawing is
  // faint. If no ink is left the second share is 0, so an empty drawing is not.
  std::erase_if(counts, [&](const auto& entry) { return is_bare(entry.first); });
  return bare > kLeastBare &&
         ShareWhere(counts, [](Argb each) { return LightnessOf(each) > kLight; }) > kLeastLight;
}

bool IsFaintLargePath(const CJXQDFLR_PathElement& path, const CJXQDFLR_Rect& page) {
  constexpr float kLeastSide = 80, kShareOfWidth = 0.15f, kShareOfHeight = 0.12f;
  constexpr int kManyParts = 50;
  constexpr size_t kManyPoints = 150;
  const CJXQDFLR_Rect box = BoxOf(path);
  // On a page of 600 by 800 this asks for 90 by 96. The least side takes over on small pages.
  // Written as negations, the tests also turn away a size that is not a number.
  if (!(box.Width() >= std::max(kLeastSide, kShareOfWidth * page.Width())) ||
      !(box.Height() >= std::max(kLeastSide, kShareOfHeight * page.Height())))
    return false;
  // Either measure is enough: many parts, or many points in few parts. Simple shapes such as a
  // plain box are thus passed over, however faint they are.
  const bool is_complex = path.GetCharIntRange().Length() >= kManyParts ||
                          path.GetPathObject().path.GetPoints().size() >= kManyPoints;
  // The fill is asked first, as it spares counting the colours of the pixels.
  return is_complex && (HasFaintFill(path) || IsFaintDrawing(path));
}

// The lite edition does not look at the pixels.
bool IsTranslucentLargePath(const CJXQDFLR_PathElement& path, const CJXQDFLR_Rect& page) {
  constexpr int kManyParts = 100;
  return IsLargeGraphic(BoxOf(path), page) && path.GetCharIntRange().Length() >= kManyParts &&
         HasFaintFill(path);
}

ElementList FindFaintLargePaths(const ExaminedLeaf& leaf) {
  constexpr PerEdition<size_t> kFewestElements{.full = 80, .lite = 90};
  // Both tests have the same signature, so the loop below serves either edition.
  const auto is_faint = leaf.edition() == Edition::Full ? IsFaintLargePath : IsTranslucentLargePath;
  ElementList found;
  if (leaf.painted.size() < kFewestElements[leaf.edition()]) return found;
  for (CJXQDFLR_ContentElement* element : leaf.painted) {
    const CJXQDFLR_PathElement* path = AsPathElement(element);
    if (path && is_faint(*path, leaf.page)) found.push_back(element);
  }
  return found;
}

}  // namespace

bool RecognizeFaintLargeGraphics(ExaminedLeaf& leaf) {
  ElementList found = FindFaintLargeImages(leaf);
  // Paths are tried only if no image was found, so one call never marks both kinds.
  if (found.empty()) found = FindFaintLargePaths(leaf);
  if (found.empty()) return false;
  std::vector<PlacedGroup> groups;
  // Each graphic forms a group of its own, even where several overlap.
  for (CJXQDFLR_ContentElement* element : found) groups.push_back({{element}});
  MarkWatermarkGroups(leaf.element, /*weak=*/false, groups);
  return true;
}

}  // namespace layout
