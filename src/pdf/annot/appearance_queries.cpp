/*
 * Reads the text and font size back from an annotation's stored appearance, and adds a movie's
 * poster to a list of page objects. Both text queries walk the objects of the appearance's form in
 * order, but the one for the size passes over what isn't text, while the other gives up there. The
 * poster needs no such form and takes its size from the objects already in its owner.
 */
#include "pdf/annot/appearance_queries.h"

#include "pdf/annot/annotation_entries.h"
#include "pdf/core/objects/document.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/form.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/text_object.h"

std::optional<float> AnnotGetAppearanceFontSize(CJXQPDF_Annot& annot, const CJXQPDF_Page& page,
                                                pdf::AppearanceMode mode) {
  const std::shared_ptr<CJXQPDF_Form> form = AnnotGetAppearanceForm(annot, page, mode);
  if (!form) return std::nullopt;
  // Only a fallback: invisible text of size 10 followed by visible text of size 12 gives 12.
  std::optional<float> invisible_size;
  for (const auto& object : form->GetObjects()) {
    const CJXQPDF_TextObject* text = object->AsText();
    if (!text || !text->text_state) continue;
    if (text->text_state->render_mode != pdf::TextRenderMode::Invisible) {
      if (text->GetFontSize() > 0) return text->GetFontSize();
    } else if (!invisible_size) {
      invisible_size = text->GetFontSize();
    }
  }
  return invisible_size;
}

std::optional<pdf::AppearanceText> AnnotGetAppearanceText(CJXQPDF_Annot& annot, const CJXQPDF_Page& page,
                                                          pdf::AppearanceMode mode) {
  const std::shared_ptr<CJXQPDF_Form> form = AnnotGetAppearanceForm(annot, page, mode);
  if (!form) return std::nullopt;
  pdf::AppearanceText found;
  for (const auto& object : form->GetObjects()) {
    const CJXQPDF_TextObject* text = object->AsText();
    // A single picture or path ends the search without a result, so callers never get part of an
    // appearance's text.
    if (!text || !text->GetFont()) return std::nullopt;
    if (!found.font) found.font = text->text_state->font;
    for (const uint32_t code : text->GetCharCodes()) found.text += text->GetFont()->UnicodeFromCharCode(code);
  }
  if (found.text.empty()) return std::nullopt;
  return found;
}

bool AnnotInsertMoviePoster(const CJXQPDF_Annot& annot, CJXQPDF_PageObjects& owner,
                            const CJXQ_FloatRect& own_box, const CJXQ_Matrix& matrix,
                            const CJXQ_Matrix& placement) {
  const CJXQPDF_Dictionary* movie = annot.GetDict().GetDictFor("Movie");
  CJXQPDF_Stream* poster = movie ? movie->GetStreamFor("Poster") : nullptr;
  if (!poster || AnnotGetSubtype(annot) != "Movie" || !annot.GetDocument()) return false;

  CJXQ_FloatRect box = owner.CalcBoundingBox();
  if (box.IsEmpty()) box = own_box;
  auto image = std::make_unique<CJXQPDF_ImageObject>();
  image->image = annot.GetDocument()->LoadImage(poster);
  image->matrix = {box.Width(), 0, 0, box.Height(), 0, 0};
  // The product leads from the owner to the page. Undoing it keeps the poster's size on the page:
  // if the owner is shown doubled, a box 100 wide becomes 50 here.
  image->matrix.ConcatInverse(placement * matrix.InverseOrIdentity());
  // Only scale and turn are wanted; the poster stays at the owner's origin.
  image->matrix.e = image->matrix.f = 0;
  image->CalcBoundingBox();
  owner.AppendObject(std::move(image));
  return true;
}
