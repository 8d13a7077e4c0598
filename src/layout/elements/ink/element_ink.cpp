/*
 * Judges what elements paint by the alpha of their rendered pixels; colour matters only to
 * InkOf::Color. Questions about one element get their picture through KeptPictures, so those that
 * agree on area and scale can share it, while groups and bare page objects are rendered on each
 * call. State that decides the answer is checked before a picture is asked for. Ink boxes are
 * found in pixels and then mapped back to page units, which works only if the rectangle given for
 * the picture is the one it covers.
 */
#include "layout/elements/ink/element_ink.h"

#include <algorithm>

#include "layout/elements/element_access.h"
#include "layout/elements/ink/argb_pixels.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/ink/element_rendering.h"
#include "layout/elements/ink/kept_pictures.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "pdf/page/page_object.h"

namespace layout {
namespace {

// The least alpha of a pixel that can be seen, and of one that counts for an ink box.
constexpr int kVisibleAlpha = 6;
// An opacity of 0.035 gives alpha 9, which can be seen but does not stretch an ink box.
constexpr int kInkAlpha = 15;

KeptPictures::Picture AlphaPicture(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& rect,
                                   float scale) {
  return KeptPictures::Of(element).PictureOf(element, rect, scale, KeptPictures::Need::kAlpha);
}

bool HasVisiblePixel(ArgbPixels pixels) {
  for (int y = 0; y < pixels.height(); ++y) {
    // Alpha is the top byte, so the greatest pixel value in a row also has the greatest alpha. The
    // maximum of an empty row is undefined, so a picture with rows must be at least one pixel
    // wide.
    if (pdf::AlphaOf(std::ranges::max(pixels.Row(y))) >= kVisibleAlpha) return true;
  }
  return false;
}

// Fine enough that thin things leave a trace.
float ScaleToSeeAnything(const CJXQDFLR_Rect& rect, bool is_path) {
  constexpr float kSliver = 2, kSliverScale = 1.33f;
  constexpr float kNarrowPath = 50, kNarrowPathScale = 0.3f;
  // The area test keeps long slivers from getting more than kJudgedPixels pixels through the finer
  // scale; those fall through to the choice below.
  if (rect.ShortSide() < kSliver && rect.Area() * kSliverScale < kJudgedPixels) return kSliverScale;
  return is_path && rect.ShortSide() < kNarrowPath ? std::max(UsualScale(rect), kNarrowPathScale)
                                                   : UsualScale(rect);
}

bool HasHardlyAnyInk(ArgbPixels pixels) {
  constexpr int kFaintAbove = 10, kMediumAbove = 51, kStrongAbove = 204;  // alpha
  constexpr double kFaintWeight = 0.2, kMediumWeight = 0.5;
  constexpr double kNegligibleShare = 0.075;
  int faint = 0, medium = 0, strong = 0;
  pixels.ForEach(pixels.Bounds(), [&](Argb pixel) {
    const int alpha = pdf::AlphaOf(pixel);
    // The bands share no value: 51 is faint, 52 is medium, and 10 or less counts for nothing.
    faint += alpha > kFaintAbove && alpha <= kMediumAbove;
    medium += alpha > kMediumAbove && alpha <= kStrongAbove;
    strong += alpha > kStrongAbove;
  });
  // In a picture of 100 by 100 the limit is 750, reached by 750 strong, 1500 medium or 3750 faint
  // pixels. The limit itself still counts as hardly any ink.
  return kMediumWeight * medium + strong + kFaintWeight * faint <= kNegligibleShare * pixels.Bounds().Area();
}

// ---- Ink boxes

PixelRect InkedPixels(ArgbPixels pixels) {
  const auto is_ink = [](Argb pixel) { return pdf::AlphaOf(pixel) >= kInkAlpha; };
  PixelRect inked;
  for (int y = 0; y < pixels.height(); ++y) {
    const std::span<const Argb> row = pixels.Row(y);
    const auto first = std::ranges::find_if(row, is_ink);
    if (first == row.end()) continue;
    // The row has ink, so the search from the right succeeds too. base() is one past the last
    // inked pixel: ink from column 3 to 7 gives a width of 5, gaps included.
    const auto end = std::find_if(row.rbegin(), row.rend(), is_ink).base();
    inked.Union({static_cast<int>(first - row.begin()), y, static_cast<int>(end - first), 1});
  }
  // No ink yields one pixel instead of an empty rectangle, {99, 99, 1, 1} for 100 by 100. InkBoxIn
  // relies on that area of 1.
  return inked.IsEmpty() ? PixelRect{pixels.width() - 1, pixels.height() - 1, 1, 1} : inked;
}

float InkBoxScale(const CJXQDFLR_Rect& within) {
  constexpr float kSliver = 1.5f, kSliverScale = 4.0f / 3;
  return within.ShortSide() < kSliver ? kSliverScale : 1;
}

// The picture is taken to cover `pictured` exactly.
std::optional<CJXQDFLR_Rect> InkBoxIn(ArgbPixels pixels, const CJXQDFLR_Rect& pictured,
                                      const CJXQDFLR_Rect& within, bool only_annotations) {
  constexpr float kLeastGain = 3.5f;  // units, in width or height
  const PixelRect inked = InkedPixels(pixels);
  // An area of 1 means no ink or a single inked pixel. Annotations then have no box, whereas other
  // elements report that pixel.
  if (only_annotations && inked.Area() == 1) return std::nullopt;

  // Units per pixel come from the real pixel counts, not the scale, so rounding to whole pixels
  // does not shift the far edges.
  const float unit_x = pictured.Width() / pixels.width();
  const float unit_y = pictured.Height() / pixels.height();
  const float left = pictured.left + inked.x * unit_x;
  // Pixel rows run downwards and page units upwards, so y is subtracted from the top.
  const float top = pictured.top - inked.y * unit_y;
  const CJXQDFLR_Rect box{left, left + inked.width * unit_x, top - inked.height * unit_y, top};
  // A gain in one direction is enough. Within 100 by 100, a box of 97 by 100 is dropped and one of
  // 96 by 100 is returned.
  const bool gains =
      within.Width() - box.Width() >= kLeastGain || within.Height() - box.Height() >= kLeastGain;
  return gains ? std::optional(box) : std::nullopt;
}

}  // namespace

bool ElementShowsNoInk(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& clip) {
  // A blended element ends here even if its colour is plain to see, and this holds for text too.
  if (!element.IsNormalBlend() || IsUnpainted(element)) return true;
  if (element.IsText()) return false;
  const CJXQDFLR_Rect area = AreaToJudge(BoxOf(element), element.GetRecognizeContext(), clip);
  const auto picture = AlphaPicture(element, area, UsualScale(area));
  // Without a picture the element is taken to have ink; ElementRendersVisiblePixels takes the same
  // failure as nothing visible.
  return picture && HasHardlyAnyInk(*picture);
}

bool ElementRendersVisiblePixels(const CJXQDFLR_ContentElement& element) {
  // This comes before IsUnpainted, so IsPlainText must not accept text that its state hides.
  if (IsPlainText(element)) return true;
  if (IsUnpainted(element)) return false;
  CJXQDFLR_Rect box = element.GetClippedBBox();
  if (box.IsInvalid()) return false;
  const CJXQDFLR_RecognizeContext& context = element.GetRecognizeContext();
  const auto shows = [&](const CJXQDFLR_Rect& area, float scale) {
    const auto picture = AlphaPicture(element, area, scale);
    return picture && HasVisiblePixel(*picture);
  };
  // The picture that the other questions use mostly settles it.
  const CJXQDFLR_Rect usual = AreaToJudge(box, context);
  // Only a yes is final here. A blank picture may just be too coarse, so the code below looks
  // again at a scale made for thin things.
  if (shows(usual, UsualScale(usual))) return true;

  // A box without area, such as that of a level hairline, would leave no pixels to look at.
  if (!box.HasArea()) box = box.Inflated(1, 1);
  // The glyph of a dot or comma may stick out of its box.
  if (element.IsText() && GetElementFontSize(element).value_or(0) > box.LongSide()) box = box.Inflated(1, 1);
  // The widening may have carried the box over the edge of the page, so it is cut afterwards,
  // before the scale is chosen from it.
  box.Intersect(context.GetPageRect());
  return shows(box, ScaleToSeeAnything(box, element.IsPath()));
}

bool ElementInkIsSparse(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& clip) {
  constexpr float kDenseMeanAlpha = 210;
  constexpr double kInnerBegin = 0.05, kInnerEnd = 0.95;
  CJXQDFLR_Rect box = element.GetClippedBBox();
  if (!clip.IsEmpty()) box.Intersect(clip);
  box.Intersect(element.GetRecognizeContext().GetPageRect());
  if (!box.HasArea()) return true;
  const auto picture = AlphaPicture(element, box, UsualScale(box));
  if (!picture) return false;

  // Leaving out a twentieth on each side keeps soft edges from lowering the mean.
  const PixelRect inner =
      PixelRect::FromRanges(Axis::X, InnerPixels(picture->width(), kInnerBegin, kInnerEnd),
                            InnerPixels(picture->height(), kInnerBegin, kInnerEnd));
  // In 32 bits the sum would overflow after some 8.4 million opaque pixels.
  int64_t sum = 0;
  ArgbPixels(*picture).ForEach(inner, [&](Argb pixel) { sum += pdf::AlphaOf(pixel); });
  // An opacity of 0.6 has a mean of 153 and is sparse. Opaque ink is dense from about 83 % cover,
  // since 0.83 times 255 is just above 210.
  return static_cast<float>(sum) / inner.Area() < kDenseMeanAlpha;
}

bool PageObjectRegionIsBlank(CJXQPDF_Page& page, CJXQPDF_PageObject& object, const CJXQ_Matrix& matrix,
                             const CJXQDFLR_Rect& region, const CJXQDFLR_Rect& clip) {
  const CJXQDFLR_Rect area = clip.IsEmpty() ? region : region.Intersection(clip);
  // The measure is area, not sides, so a long thin region can be large enough.
  if (area.Area() < kDefaultFontSize * kDefaultFontSize) return false;
  const auto picture =
      RenderPageObjectToBitmap(page, object, matrix, area, ScaleToSeeAnything(area, object.IsPath()));
  // A failed rendering is not taken for blankness.
  return picture && !HasVisiblePixel(picture->bitmap);
}

std::optional<CJXQDFLR_Rect> InkBoxOfElements(ElementSpan elements, const CJXQDFLR_Rect& within) {
  if (elements.empty() || !within.HasArea()) return std::nullopt;
  if (elements.size() == 1) return GetElementInkBoxWithin(*elements.front(), within);
  const CJXQDFLR_Rect area = AreaToJudge(within, elements.front()->GetRecognizeContext());
  const auto picture = RenderElementsToBitmap(elements, area, InkBoxScale(area));
  if (!picture) return std::nullopt;
  // The picture leaves out what no element's box reaches.
  CJXQDFLR_Rect pictured;
  // This union must match what the renderer covered, or pixels would map to wrong places. With
  // boxes from 10 to 160 and an area from 50 to 200, the picture spans 50 to 160.
  for (const CJXQDFLR_ContentElement* element : elements) pictured.Union(BoxOf(*element).Intersection(area));
  return InkBoxIn(picture->bitmap, pictured, area,
                  std::ranges::all_of(elements, &CJXQDFLR_ContentElement::IsAnnotation));
}

std::optional<CJXQDFLR_Rect> GetElementInkBoxWithin(const CJXQDFLR_ContentElement& element,
                                                    const CJXQDFLR_Rect& within) {
  if (!within.HasArea()) return std::nullopt;
  const CJXQDFLR_Rect area = AreaToJudge(within, element.GetRecognizeContext());
  // The work is passed as a callback, so no picture is asked for unless InkBoxOf calls it. It
  // captures locals by reference and must not outlive this call.
  return KeptPictures::Of(element).InkBoxOf(element, area, [&] {
    const auto picture = AlphaPicture(element, area, InkBoxScale(area));
    return picture ? InkBoxIn(*picture, area, area, element.IsAnnotation()) : std::nullopt;
  });
}

std::optional<CJXQDFLR_Rect> GetElementInkBox(const CJXQDFLR_ContentElement& element) {
  return GetElementInkBoxWithin(element, BoxOf(element));
}

std::optional<CJXQDFLR_Rect> GetStructureElementInkBox(const CJXQDFLR_StructureElement& element) {
  const ElementList contents = GetContentElementsDeep(element);
  return InkBoxOfElements(contents, BoxOf(contents));
}

std::optional<Argb> InkOf::Color() const { return GetElementColor(element_); }

// An element without ink gets the corner pixel here, not its own box, if that box is large enough
// for the gain to count.
CJXQDFLR_Rect InkOf::Box() const { return GetElementInkBox(element_).value_or(BoxOf(element_)); }

}  // namespace layout
