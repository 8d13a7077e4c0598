/*
 * Finds the images on a page that may hold a line of text, reads them and attaches the text to
 * their part lists. ReadTextImages sorts the elements into painting order, which
 * IsTextImageCandidate needs to tell what lies under an image from what covers it. ReadImage then
 * draws a candidate, asks the line model and lets the glyph model check a single character. A
 * refusal at any step leaves the image without new text.
 */
#include "layout/input/glyph_ocr/image_text.h"

#include <algorithm>

#include "layout/elements/element_access.h"
#include "layout/elements/path_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/input/glyph_ocr/glyph_recognition.h"
#include "layout/input/glyph_ocr/ocr_pictures.h"
#include "layout/input/glyph_ocr/text_picture.h"

namespace layout {
namespace {

constexpr int kMaxImages = 500;
constexpr float kImagePixelsHigh = 30.999998f;  // so that the whole pixels around it are at most 32

// `elements` are in painting order.
bool IsTextImageCandidate(ElementSpan elements, size_t index, const CJXQDFLR_Rect& page) {
  constexpr float kLeastSide = 1, kMostSide = 52;
  constexpr float kMarginInHeights = 2.75f;  // logos and ornaments stand there
  constexpr size_t kNeighbours = 10;
  constexpr float kCovered = 0.9f;

  const CJXQDFLR_Rect box = BoxOf(*elements[index]);
  if (!IsOcrCandidateImageBox(box, page.Area()) || box.ShortSide() < kLeastSide ||
      box.ShortSide() > kMostSide) {
    return false;
  }
  const float margin = kMarginInHeights * box.Height();
  if (std::fabs(box.top - page.top) < margin || std::fabs(box.bottom - page.bottom) < margin) return false;

  // Earlier text inside the image suggests that its words are already on the page; a later image
  // or path over it hides it. Only ten neighbours on either side are compared, which bounds the
  // work for each image.
  const ElementSpan before = elements.first(index), after = elements.subspan(index + 1);
  for (const CJXQDFLR_ContentElement* earlier : before.last(std::min(kNeighbours, before.size()))) {
    if (earlier->IsText() && box.NearlyContains(BoxOf(*earlier), kCovered)) return false;
  }
  for (const CJXQDFLR_ContentElement* later : after.first(std::min(kNeighbours, after.size()))) {
    if ((later->IsImage() || later->IsPath()) && BoxOf(*later).NearlyContains(box, kCovered)) return false;
  }
  return !GetRenderedElementColor(*elements[index]);
}

// The glyph model knows characters with some paper around them.
bool PassesGlyphCheck(const TextPicture& picture, LineReading& reading, CJXQDF_OCRV2_Module& model) {
  constexpr int kPaddedSide = 40;
  const CJXQ_DIBitmap& bitmap = picture.on_white.bitmap;
  // Padding is only for pictures that the model takes unscaled; larger ones go on as they are and
  // are scaled down in RecognizeGlyphBitmap.
  const bool is_small = std::max(bitmap.width(), bitmap.height()) <= model.kLongestSide;
  if (!is_small || !GlyphBitmapTouchesBorder(bitmap)) return AcceptSingleGlyphOcr(bitmap, reading, model);
  const std::optional<CJXQ_DIBitmap> padded = PadSourceToBitmap(bitmap, kPaddedSide, kPaddedSide);
  return padded && AcceptSingleGlyphOcr(*padded, reading, model);
}

void ReadImage(CJXQDFLR_ImageElement& image, const ModelModules& models) {
  const std::optional<TextPicture> picture = TextPicture::Of(image, kImagePixelsHigh);
  if (!picture) return;
  // Both models are dereferenced without a test, so ReadTextImages may run only when both are set.
  std::optional<LineReading> reading = RecognizeTextLineWithBoxes(picture->on_white.bitmap, *models.line_ocr);
  // The glyph check comes first because it may raise the confidence or fill a gap, and the two
  // checks after it judge the changed reading.
  if (reading && PassesGlyphCheck(*picture, *reading, *models.glyph_ocr) && AcceptLineOcrResult(*reading) &&
      IsOcrTextPlausible(reading->text, /*lenient=*/true)) {
    picture->Attach(*reading, image.GetPartList());
  }
}

}  // namespace

void ReadTextImages(CJXQDFLR_RecognizeContext& context) {
  ElementList elements = GetContentElementsDeep(*context.result_root);
  CJXQDFLR_RecognizeOptions& options = context.options;
  if ((options.line_ocr & options.kLineOcrUnlessCrowded) &&
      std::ranges::count_if(elements, &CJXQDFLR_ContentElement::IsImage) > kMaxImages) {
    // The switch stays set in the context's options, so code that runs later also finds image
    // reading turned off. Without the flag for crowded pages, the number of images has no limit.
    options.line_ocr |= options.kLineOcrOffForImages;
    return;
  }
  SortInPaintingOrder(elements);
  const CJXQDFLR_Rect page = context.GetPageRect();
  for (size_t i = 0; i < elements.size(); ++i) {
    CJXQDFLR_ImageElement* image = AsImageElement(elements[i]);
    if (image && IsTextImageCandidate(elements, i, page)) ReadImage(*image, ModelsOf(context));
  }
}

}  // namespace layout
