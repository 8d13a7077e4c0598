#include "orientation/page_statistics.h"

#include <cmath>

#include "base/numbers.h"
#include "pdf/page/form_object.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"

namespace orientation {
namespace {

using base::ToIntClamped;

double AreaOf(const CJXQ_IntRect& rect) {
  return std::fabs((double{1} * rect.right - rect.left) * (double{1} * rect.bottom - rect.top));
}

void AddImage(const CJXQ_FloatRect& box, CJXQ_IntRect& image_union) {
  const CJXQ_IntRect rect{ToIntClamped(box.left), ToIntClamped(box.bottom), ToIntClamped(box.right),
                          ToIntClamped(box.top)};
  if (AreaOf(image_union) > 0) {
    image_union.Union(rect);
  } else {
    image_union = rect;
  }
}

void AddText(const CJXQPDF_TextObject& text, const CJXQ_Matrix& matrix, PageContentStats& stats) {
  if (!text.text_state.IsNull() && text.text_state->render_mode == pdf::TextRenderMode::Invisible) return;
  const CJXQ_FloatRect box = matrix.TransformRect(text.GetPaintedBox());
  stats.text_area += std::fabs(box.Width() * box.Height());
  stats.characters += text.CountChars();
}

bool IsDecoration(const CJXQPDF_PageObject& object) {
  return object.IsBackgroundArtifact() || object.IsWatermarkArtifact() || object.IsHeaderFooterArtifact();
}

}  // namespace

void CollectPageContentStats(const CJXQPDF_PageObjects& objects, PageContentStats& stats,
                             const CJXQ_Matrix& matrix) {
  for (const auto& object : objects.GetObjects()) {
    ++stats.objects;
    if (object->IsImage()) AddImage(object->GetPaintedBox(), stats.image_union);
    if (const CJXQPDF_TextObject* text = object->AsText()) AddText(*text, matrix, stats);
    if (const CJXQPDF_FormObject* form = object->AsForm(); form && form->form && !IsDecoration(*form)) {
      CollectPageContentStats(*form->form, stats, form->matrix * matrix);
    }
  }
}

bool IsScannedImagePage(const CJXQPDF_Page& page, const ScanThresholds& thresholds) {
  PageContentStats stats;
  CollectPageContentStats(page, stats);
  if (stats.characters == 0) return stats.objects > 0;

  const double width = page.GetBBox().Width(), height = page.GetBBox().Height();
  if (!(width > 0 && height > 0)) return false;
  const auto cover = [&](double area) { return ToIntClamped(area * 100 / width / height); };
  const int image_cover = cover(AreaOf(stats.image_union));
  const int text_cover = cover(stats.text_area);

  if (image_cover > 0 && text_cover <= 0) return true;
  return image_cover > thresholds.image_cover && stats.characters < thresholds.characters &&
         text_cover < thresholds.text_cover;
}

}  // namespace orientation
