/*
 * Draws an element for the line model and turns what was read back into character parts.
 * TextPicture::Of makes the bitmap once on its own ground and once on white, and Attach later
 * needs both, with the scale they were drawn at. The free functions keep no state: two look at an
 * element's box or colour, two at a reading's confidences or text.
 */
#include "layout/input/glyph_ocr/text_picture.h"

#include <algorithm>
#include <numeric>

#include "base/text/unicode_classes.h"
#include "layout/elements/element_access.h"
#include "layout/elements/ink/color_distance.h"
#include "layout/elements/ink/dominant_color.h"
#include "layout/elements/path_element.h"
#include "layout/input/glyph_ocr/ambiguous_characters.h"
#include "layout/input/glyph_ocr/character_cells.h"
#include "layout/input/glyph_ocr/ocr_pictures.h"

namespace layout {
namespace {

// Large paths are looked at in about 400 pixels; small ones are enlarged.
float ScaleForColor(const CJXQDFLR_PathElement& path) {
  // The scale applies to each side, hence the square root: a box of 40 by 40 has area 1600 and
  // gets 0.5, which makes 20 by 20 pixels. From an area of 40000 on the scale stays at 0.1, so
  // larger paths do take more than 400 pixels.
  constexpr float kPixels = 400, kLeastScale = 0.1f;
  const CJXQDFLR_Rect box = BoxOf(path);
  const float fitting = std::sqrt(kPixels / box.Area());
  if (fitting < 1) return std::max(fitting, kLeastScale);
  if (box.LongSide() >= kDefaultFontSize) return 1;
  const bool is_one_shape = path.GetPartCounts().Segments() == 0 && path.GetPartCounts().shapes == 1;
  return is_one_shape ? fitting : 2;
}

}  // namespace

std::optional<TextPicture> TextPicture::Of(CJXQDFLR_ContentElement& element, float pixels_high) {
  const CJXQDFLR_Rect box = BoxOf(element);
  const float scale = CappedScale(box, pixels_high / box.Height());
  std::optional<ElementPicture> picture = RenderElementToBitmap(element, box, scale);
  // The white copy has to be made before the return below moves the bitmap out of `picture`.
  std::optional<CJXQ_DIBitmap> on_white = picture ? ConvertSourceToBitmap(picture->bitmap) : std::nullopt;
  if (!on_white) return std::nullopt;
  return TextPicture{
      &element, scale, std::move(picture->bitmap), {std::move(*on_white), picture->x, picture->y}};
}

// All or nothing: if the cells or the characters cannot be made, `parts` stays as it was.
void TextPicture::Attach(const LineReading& reading, CJXQDFLR_ElementPartList& parts) const {
  const auto boxes = SplitGlyphBitmapIntoCells(on_white, scale, reading.spans);
  auto characters = boxes ? BuildOcrCharItems(source, {&element, 1}, reading.text, *boxes) : std::nullopt;
  if (!characters) return;
  for (CJXQDFLR_ElementPart& character : *characters) parts.Add(std::move(character));
}

bool IsOcrCandidateImageBox(const CJXQDFLR_Rect& box, float page_area) {
  constexpr float kThickestRule = 4.8f, kMostOblong = 50, kMostOblongIfLow = 15, kLargestShare = 0.15f;
  // The test of the short side also keeps the division below from a divisor near zero.
  if (!box.HasArea() || box.IsRuleLike(kThickestRule) || box.ShortSide() < kEpsilon) return false;
  const float oblong = box.LongSide() / box.ShortSide();
  // A box 300 wide and 10 high has a ratio of 30 and passes; one 10 wide and 600 high has 60 and
  // fails.
  return oblong <= (box.Height() >= kThickestRule ? kMostOblong : kMostOblongIfLow) &&
         box.Area() <= kLargestShare * page_area;
}

// A path that is neither filled nor stroked gives kNoInk, whereas nothing means that the element
// is of another kind or could not be drawn.
std::optional<Argb> GetRenderedElementColor(const CJXQDFLR_ContentElement& element) {
  constexpr float kMostPixelsHigh = 23;
  const CJXQDFLR_Rect box = BoxOf(element);
  float scale = kMostPixelsHigh / box.Height();
  if (const CJXQDFLR_PathElement* path = AsPathElement(&element)) {
    if (!path->IsFilledPath() && !path->IsStrokedPath()) return kNoInk;
    // The smaller scale wins: a path of 40 by 40 gets 0.5 rather than 23 / 40 = 0.575.
    scale = std::min(scale, ScaleForColor(*path));
  } else if (!element.IsImage()) {
    return std::nullopt;
  }
  const std::optional<ElementPicture> picture = RenderElementToBitmap(element, box, scale);
  return picture ? EstimateBackgroundColor(picture->bitmap, {.scale = scale}, element.GetVersion())
                 : std::nullopt;
}

bool AcceptLineOcrResult(const LineReading& reading, ReadingDemands demands) {
  constexpr size_t kLongestWithoutUnknown = 10;
  const float least = demands.lenient ? 0.65f : 0.85f;
  const std::vector<float>& confidences = reading.confidences;
  const size_t length = reading.text.size();
  // An empty reading must stop here, since the minimum and the average below need at least one
  // value.
  if (length == 0 || confidences.size() != length) return false;

  const auto unknown = std::ranges::count(reading.text, CJXQDF_LineOCR_Module::kUnknown);
  if (unknown > (length > kLongestWithoutUnknown ? 1 : 0)) return false;
  if (demands.strict && std::ranges::min(confidences) < least) return false;
  // Confidences of 0.95, 0.95 and 0.7 average 0.87 and pass, but fail with `strict` because of the
  // 0.7. With `lenient` as well they pass again, as 0.65 is then the limit for both tests.
  return std::accumulate(confidences.begin(), confidences.end(), 0.0) / length >= least;
}

bool IsOcrTextPlausible(std::u16string_view text, bool lenient) {
  // Shares of plain shapes.
  constexpr float kAll = 0.999f, kManyAmongIdeographs = 0.4f, kFew = 0.35f;
  if (text.empty()) return false;
  const float plain = static_cast<float>(std::ranges::count_if(text, IsShapeAmbiguous)) / text.size();
  const bool is_long = text.size() >= (lenient ? 3 : 5);
  const bool has_ideograph =
      std::ranges::any_of(text, [](char16_t c) { return GetUnicodeScript(c) == base::Script::Han; });
  // In a long text one character that is not plain is enough: four plain ones of five pass. Two of
  // four fail, unless `lenient` makes four characters long.
  return (is_long && plain < kAll) || (has_ideograph && plain < kManyAmongIdeographs) || plain <= kFew;
}

}  // namespace layout
