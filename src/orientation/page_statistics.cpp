/*
 * Judges whether a page is a scan by comparing how much of it images and visible text cover. One
 * walk through the page and its nested forms counts characters and objects and joins the image
 * boxes; the costlier measuring of text follows only if those numbers leave the question open or
 * the caller wants the covers.
 */
#include "orientation/page_statistics.h"

#include <cmath>
#include <limits>

#include "base/numbers.h"
#include "pdf/page/form_object.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"

namespace orientation {
namespace {

using base::ToIntClamped;

// The factor makes the subtraction run in double: clamped coordinates can lie at both ends of the
// int range, and their difference would overflow. The absolute value makes the order of top and
// bottom irrelevant.
double AreaOf(const CJXQ_IntRect& rect) {
  return std::fabs((double{1} * rect.right - rect.left) * (double{1} * rect.bottom - rect.top));
}

void AddImage(const CJXQ_FloatRect& box, CJXQ_IntRect& image_union) {
  const CJXQ_IntRect rect{ToIntClamped(box.left), ToIntClamped(box.bottom), ToIntClamped(box.right),
                          ToIntClamped(box.top)};
  // A union without area is replaced, not joined, so its starting value does not stretch the box.
  if (AreaOf(image_union) > 0) {
    image_union.Union(rect);
  } else {
    image_union = rect;
  }
}

bool IsVisible(const CJXQPDF_TextObject& text) {
  return text.text_state.IsNull() || text.text_state->render_mode != pdf::TextRenderMode::Invisible;
}

bool IsDecoration(const CJXQPDF_PageObject& object) {
  return object.IsBackgroundArtifact() || object.IsWatermarkArtifact() || object.IsHeaderFooterArtifact();
}

// Both walks descend only through this, so they skip the same forms and may use the content
// without a null check.
const CJXQPDF_FormObject* AsForeground(const CJXQPDF_PageObject& object) {
  const CJXQPDF_FormObject* form = object.AsForm();
  return form && form->form && !IsDecoration(*form) ? form : nullptr;
}

// Adds up the boxes of visible text until they reach `enough`, since measuring text is dear.
void AddTextArea(const CJXQPDF_PageObjects& objects, const CJXQ_Matrix& matrix, double enough, float& area) {
  for (const auto& object : objects.GetObjects()) {
    if (area >= enough) return;
    if (const CJXQPDF_TextObject* text = object->AsText(); text && IsVisible(*text)) {
      // Boxes are in the coordinates of their own page or form, so they are mapped to the page
      // before they are added. Overlapping boxes count twice.
      const CJXQ_FloatRect box = matrix.TransformRect(text->GetPaintedBox());
      area += std::fabs(box.Width() * box.Height());
    } else if (const CJXQPDF_FormObject* form = AsForeground(*object)) {
      // The form's own placement applies first, then that of what surrounds it. The shared sum
      // lets text found in a form also end the outer walk.
      AddTextArea(*form->form, form->matrix * matrix, enough, area);
    }
  }
}

}  // namespace

void CollectPageContentStats(const CJXQPDF_PageObjects& objects, PageContentStats& stats) {
  for (const auto& object : objects.GetObjects()) {
    // Counted before any test for visibility, so a page with nothing but invisible text still has
    // objects and passes as a scan.
    ++stats.objects;
    if (object->IsImage()) AddImage(object->GetPaintedBox(), stats.image_union);
    if (const CJXQPDF_TextObject* text = object->AsText(); text && IsVisible(*text)) {
      stats.characters += text->CountChars();
    }
    if (const CJXQPDF_FormObject* form = AsForeground(*object)) CollectPageContentStats(*form->form, stats);
  }
}

bool IsScannedImagePage(const CJXQPDF_Page& page, const ScanThresholds& thresholds, PageCover* measured) {
  PageContentStats stats;
  CollectPageContentStats(page, stats);
  PageCover unread;
  PageCover& cover = measured ? *measured : unread;
  // Resets what an earlier call may have left in the caller's struct, so covers not reached below
  // read -1.
  cover = {.characters = stats.characters};
  if (stats.characters == 0) {
    if (stats.objects > 0) cover.text_cover = 0;
    return stats.objects > 0;
  }

  const double width = page.GetBBox().Width(), height = page.GetBBox().Height();
  if (!(width > 0 && height > 0)) return false;
  const double one_per_cent = width * height / 100;
  cover.image_cover = ToIntClamped(AreaOf(stats.image_union) / one_per_cent);
  // Without images the answer is already no; only a caller who wants the covers makes the walk go
  // on.
  if (cover.image_cover <= 0 && !measured) return false;

  const bool may_have_some_text =
      cover.image_cover > thresholds.image_cover && stats.characters < thresholds.characters;
  const double too_much = (may_have_some_text ? thresholds.text_cover : 1) * one_per_cent;
  float text_area = 0;
  // Stopping at the limit cannot change the answer, since the sum only grows. The full cover needs
  // a limit that is never reached.
  AddTextArea(page, {}, measured ? std::numeric_limits<double>::infinity() : too_much, text_area);
  cover.text_cover = ToIntClamped(text_area / one_per_cent);
  return cover.image_cover > 0 && text_area < too_much;
}

}  // namespace orientation
