/*
 * Flattens the drawing list of a page into the objects that count as its content. ContentOf starts
 * AddContent, which on each level measures the forms, gets a limit from LeastAreaOfContent and
 * goes down into those above it. Each result carries its chain of forms, by which boxes and moves
 * are converted between object and page. These pointers own nothing, so FindList or Hold has to
 * confirm them once the page may have changed.
 */
#include "editors/section/page_content.h"

#include <algorithm>
#include <optional>
#include <ranges>
#include <span>

#include "editors/section/moving.h"
#include "pdf/core/objects/object.h"
#include "pdf/page/form_object.h"
#include "pdf/page/page_objects.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_object.h"

namespace editors {
namespace {

// Faint ones are watermarks.
bool MayHoldContent(const CJXQPDF_FormObject& form) {
  constexpr float kOpaque = 0.99f;
  return form.form && form.form->GetDict() && !form.IsWatermarkArtifact() && !form.IsHeaderFooterArtifact() &&
         form.general_state.GetFillAlpha() >= kOpaque &&
         form.general_state.GetBlendMode() == BlendType::Normal;
}

// Needs a form that passed MayHoldContent, since its dictionary is read here without a check.
// Within a form, `page` is the visible box of that form.
CJXQ_FloatRect BoxOn(const CJXQ_FloatRect& page, const CJXQPDF_FormObject& form, const CJXQ_Matrix& to_page) {
  const CJXQPDF_Dictionary& entries = *form.form->GetDict();
  CJXQ_FloatRect box =
      (entries.GetMatrixFor("Matrix") * form.matrix * to_page).TransformRect(entries.GetRectFor("BBox"));
  box.Intersect(page);
  return box;
}

float CoveredArea(const CJXQ_FloatRect& box) { return box.IsEmpty() ? 0 : box.Width() * box.Height(); }

// Returns how large a form must be to hold content of the page. Smaller ones are figures, which stay whole.
float LeastAreaOfContent(const CJXQ_FloatRect& page, std::span<const CJXQ_FloatRect> forms) {
  // Four forms of 22 on a page of 100 make 88 together, which is over 80, so the limit drops to
  // 11. A single form of 85 is no sheet and stays below the limit of 90.
  constexpr float kWholePage = 0.9f, kSheet = 0.8f, kAsLarge = 0.5f;
  float largest = 0, together = 0;
  for (const CJXQ_FloatRect& form : forms) largest = std::max(largest, CoveredArea(form));
  for (const CJXQ_FloatRect& form : forms)
    together += CoveredArea(form) > kAsLarge * largest ? CoveredArea(form) : 0;
  // On a sheet with several pages, each may stand in a form.
  const bool is_sheet = together > largest && largest <= kWholePage * CoveredArea(page) &&
                        together > kSheet * CoveredArea(page);
  return is_sheet ? kAsLarge * largest : kWholePage * CoveredArea(page);
}

void AddContent(const CJXQPDF_PageObjects& list, const FormsAround& forms, const CJXQ_FloatRect& page,
                std::vector<PlacedObject>& content) {
  const CJXQ_Matrix to_page = forms.ToPage();
  std::vector<CJXQ_FloatRect> boxes;
  for (const auto& object : list.GetObjects()) {
    if (object->IsForm() && MayHoldContent(*object->AsForm()))
      boxes.push_back(BoxOn(page, *object->AsForm(), to_page));
  }
  const float least_area = LeastAreaOfContent(page, boxes);
  for (const auto& object : list.GetObjects()) {
    CJXQPDF_FormObject* const form = object->AsForm();
    const CJXQ_FloatRect box = form && MayHoldContent(*form) ? BoxOn(page, *form, to_page) : CJXQ_FloatRect();
    if (CoveredArea(box) > least_area) {
      // Going down right here keeps the drawing order. The visible box of the form becomes the
      // page against which the forms inside it are measured.
      AddContent(*form->form, forms.Within(*form), box, content);
    } else {
      content.push_back({object.get(), &list, forms});
    }
  }
}

}  // namespace

FormsAround FormsAround::Within(CJXQPDF_FormObject& form) const {
  FormsAround inner;
  inner.forms_.push_back(&form);
  inner.forms_.insert(inner.forms_.end(), forms_.begin(), forms_.end());
  return inner;
}

CJXQPDF_PageObjects* FormsAround::FindList(CJXQPDF_PageObjects& page) const {
  CJXQPDF_PageObjects* list = &page;
  for (const CJXQPDF_FormObject* const form : std::views::reverse(forms_)) {
    // The lookup has to come first: a form that its list no longer holds may have been destroyed,
    // and must not be read.
    if (!list->GetObjectIndex(form) || !form->form) return nullptr;
    list = form->form.get();
  }
  return list;
}

bool FormsAround::Hold(CJXQPDF_PageObjects& page, const CJXQPDF_PageObject* object) const {
  const CJXQPDF_PageObjects* const list = FindList(page);
  // An object at index 0 is found too, as the test is for an index, not for its value.
  return list && list->GetObjectIndex(object);
}

CJXQ_Matrix FormsAround::ToPage() const {
  CJXQ_Matrix to_page;
  // From the inside out: with an inner scale of 2 and an outer shift of 10, x = 5 becomes 10 and
  // then 20.
  for (const CJXQPDF_FormObject* const form : forms_) to_page.Concat(form->matrix);
  return to_page;
}

void FormsAround::Move(CJXQPDF_PageObject& object, CJXQ_PointF by) const {
  MoveObject(object, TransformWay(ToPage().InverseOrIdentity(), by));
  ForgetBoxes();
}

void FormsAround::ForgetBoxes() const {
  for (CJXQPDF_FormObject* const form : forms_) form->CalcBoundingBox();
}

CJXQ_FloatRect PlacedObject::GetShownBox() const {
  CJXQ_FloatRect shown = object->GetPaintedBox();
  if (!object->clip_path.IsNull()) shown.Intersect(object->clip_path.GetClipBox());
  return forms.ToPage().TransformRect(shown);
}

CJXQ_FloatRect PlacedObject::GetBoxIn(const CJXQ_Matrix& from_page) const {
  // The matrices are joined first, since a square turned by 45 degrees and back in two steps would
  // grow from 10 to 20.
  return (forms.ToPage() * from_page).TransformRect(object->GetPaintedBox());
}

bool IsUnseenText(const CJXQPDF_PageObject& object) {
  const CJXQPDF_TextObject* const text = object.AsText();
  return text && !text->text_state.IsNull() &&
         text->text_state->render_mode == pdf::TextRenderMode::Invisible;
}

bool IsWhiteGround(const CJXQPDF_PathObject& path) {
  constexpr uint32_t kWhite = 0xFFFFFF;
  if (!path.IsFilled() || path.stroke || path.color_state.IsNull()) return false;
  // A colour that yields no RGB value is not taken for white.
  const std::optional<pdf::Rgb8> color = path.color_state->fill_color.GetRGB();
  return color && color->AsRgbWord() == kWhite;
}

std::vector<PlacedObject> ContentOf(const CJXQPDF_PageObjects& page) {
  std::vector<PlacedObject> content;
  AddContent(page, {}, page.GetBBox(), content);
  return content;
}

}  // namespace editors
