/*
 * Takes text out of a form's content and puts it into the owner's object list, with the form's
 * matrix, opacity and clip folded into the text itself. EnterForm accumulates these three from one
 * nesting level to the next. Lift asks PlaceFor for an index, moves the object and then applies
 * the sum. The place has to be settled first, because it depends on what surrounds the text inside
 * the form.
 */
#include "pdf/text/merge/form_lifting.h"

#include <algorithm>
#include <span>
#include <utility>

#include "pdf/core/objects/object.h"
#include "pdf/page/form_object.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_object.h"

namespace {

constexpr char kLayerTag[] = "OC";

bool IsDecorationLayer(const CJXQPDF_Dictionary& membership) {
  const CJXQPDF_Dictionary* group = membership.GetDictFor("OCGs");
  if (!group) return false;
  const CJXQ_ByteString name = group->GetStringFor("Name");
  return name == "Watermark" || name == "Headers/Footers";
}

const CJXQPDF_MarkedContentItem* FindLayerMark(const CJXQPDF_PageObject& object) {
  const CJXQPDF_MarkedContentItem* mark = object.content_marks.LookupMark(kLayerTag);
  return mark && mark->GetProperties() ? mark : nullptr;
}

bool IsOpaque(const CJXQPDF_PageObject& object) {
  return base::RoundToInt(object.general_state.GetFillAlpha() * 255) == 255 &&
         object.general_state.GetBlendMode() == BlendType::Normal;
}

// Whether the form has drawn something below the text that would hide it if it stood before the form.
bool HasGround(const CJXQPDF_PageObjects& content, size_t index) {
  // Texts and unfilled paths are no ground. Anything else that overlaps the text counts, however
  // transparent it is.
  const CJXQ_FloatRect box = content.GetObjectAtIndex(index)->AsText()->CalcTextBox();
  return std::ranges::any_of(std::span(content.GetObjects()).first(index), [&](const auto& earlier) {
    return !earlier->IsText() && !(earlier->IsPath() && !earlier->AsPath()->IsFilled()) &&
           earlier->GetPaintedBox().Overlaps(box);
  });
}

// Most forms are clipped to a box far around their texts.
bool Cuts(const CJXQPDF_ClipPath& clip, const CJXQPDF_TextObject& text) {
  if (clip.IsNull()) return false;
  const auto is_rect = [](const auto* entry) { return entry->path.AsRect().has_value(); };
  // A clip made of text, or of a path that is no rectangle, may cut inside its own box, so it
  // counts without measuring. Rectangles count only if the text reaches beyond them.
  return !clip->text_groups.empty() || !std::ranges::all_of(clip->paths.FromBottom(), is_rect) ||
         !clip.GetClipBox().ContainsRect(text.GetPaintedBox());
}

float RoundToByte(float alpha) { return static_cast<float>(base::RoundToInt(alpha * 255)) / 255; }

void FoldInForms(CJXQPDF_TextObject& text, const pdf::FormNesting& nesting) {
  CJXQPDF_ExtGStateData& state = text.general_state.GetModify();
  state.fill_alpha *= nesting.fill_alpha;
  state.stroke_alpha *= nesting.stroke_alpha;
  if (!nesting.matrix.IsIdentity()) {
    if (!text.clip_path.IsNull()) text.clip_path.Transform(nesting.matrix);
    text.Transform(nesting.matrix);
    if (!text.stroke_style.IsNull()) {
      float& width = text.stroke_style.GetModify().line_width;
      width = nesting.matrix.TransformDistance(width);
    }
  }
  // The nesting's clip is already in the owner's space, so the text must have been transformed
  // before the two are compared.
  if (Cuts(nesting.clip, text)) {
    CJXQPDF_ClipPath clip = nesting.clip;
    // The text's own clip was transformed above, hence the identity matrix. It goes into a copy,
    // since the nesting serves other texts too.
    pdf::AppendClip(std::exchange(text.clip_path, {}), {}, clip);
    text.clip_path = std::move(clip);
  }
}

// The document's structure knows the text by the marks around its form. A form may number marks of its own,
// which would lead to other elements on the page.
void KeepInStructure(CJXQPDF_TextObject& text, const CJXQPDF_FormObject& form) {
  const auto is_numbered = [](const CJXQPDF_MarkedContentItem& mark) {
    return mark.GetProperties() && mark.GetProperties()->KeyExist("MCID");
  };
  const CJXQPDF_Dictionary* const dictionary = form.form->GetDict();
  const bool has_own_numbers = dictionary && dictionary->KeyExist("StructParents");
  // If the form has StructParents, a form numbered 4 and a text numbered 0 leave only the 4;
  // without it both stay, the form's first. Unnumbered marks of the form are not taken over.
  CJXQPDF_ContentMarks marks;
  for (const CJXQPDF_MarkedContentItem& mark : form.content_marks.GetItems())
    if (is_numbered(mark)) marks.AddMark(mark);
  for (const CJXQPDF_MarkedContentItem& mark : text.content_marks.GetItems())
    if (!has_own_numbers || !is_numbered(mark)) marks.AddMark(mark);
  text.content_marks = std::move(marks);
}

}  // namespace

void PropagateOptionalContent(CJXQPDF_PageObject& object, CJXQPDF_FormObject& form) {
  const CJXQPDF_Dictionary* dictionary = form.form ? form.form->GetDict() : nullptr;
  if (!dictionary) return;
  if (CJXQPDF_Dictionary* membership = dictionary->GetDictFor(kLayerTag)) {
    if (IsDecorationLayer(*membership)) return;
    // The form is marked as well as the object. Neither gets a second mark, so the call can be
    // repeated for further objects of the form.
    for (CJXQPDF_ContentMarks* marks : {&object.content_marks, &form.content_marks}) {
      if (!marks->HasMark(kLayerTag)) marks->AddMark({kLayerTag, membership});
    }
  } else if (const CJXQPDF_MarkedContentItem* mark = FindLayerMark(form); mark && !FindLayerMark(object)) {
    object.content_marks.AddMark(*mark);
  }
}

bool TextCoveredLater(const CJXQPDF_PageObjects& content, size_t index) {
  const CJXQPDF_TextObject& text = *content.GetObjectAtIndex(index)->AsText();
  const CJXQ_FloatRect box = text.CalcTextBox();
  const float char_width = box.Width() / static_cast<float>(std::max(text.CountChars(), 1));
  constexpr float kLineHeight = 0.2f;  // of the text; what is lower underlines it or strikes it out
  return std::ranges::any_of(std::span(content.GetObjects()).subspan(index + 1), [&](const auto& later) {
    const bool is_filled = later->IsImage() || (later->IsPath() && later->AsPath()->IsFilled());
    if (!is_filled || !IsOpaque(*later)) return false;
    CJXQ_FloatRect covered = later->GetPaintedBox();
    covered.Intersect(box);
    // With 20 characters in a box 100 wide and 12 high, the overlap must be at least 5 wide and
    // more than 2.4 high.
    return covered.Width() >= char_width && covered.Height() > kLineHeight * box.Height();
  });
}

namespace pdf {

void AppendClip(CJXQPDF_ClipPath inner, const CJXQ_Matrix& matrix, CJXQPDF_ClipPath& clip) {
  if (inner.IsNull()) return;
  if (!matrix.IsIdentity()) inner.Transform(matrix);
  if (clip.IsNull()) {
    clip = std::move(inner);
    return;
  }
  for (const auto* const entry : inner->paths.FromBottom())
    clip.AppendPath(entry->path, entry->rule, /*merge=*/false);
  for (const auto* const group : inner->text_groups.FromBottom()) clip.AppendTexts(*group);
}

FormNesting EnterForm(CJXQPDF_FormObject& form, const FormNesting& outer) {
  FormNesting inner{&form, form.matrix * outer.matrix, outer.fill_alpha, outer.stroke_alpha, outer.clip};
  // The form's clip lies in the space around the form, so it takes the outer matrix without the
  // form's own.
  AppendClip(form.clip_path, outer.matrix, inner.clip);
  if (form.form && form.form->GetTransparency().group) {  // else its objects have inherited the opacity
    inner.fill_alpha *= RoundToByte(form.general_state.GetFillAlpha());
    inner.stroke_alpha *= RoundToByte(form.general_state.GetStrokeAlpha());
  }
  inner.is_watermark = outer.is_watermark || form.IsWatermarkArtifact();
  return inner;
}

// Covered text goes before the form, so that it stays covered; that of nested forms to the very end. Nothing
// if it would look different at either place.
std::optional<size_t> FormLifter::PlaceFor(size_t index_in_form) {
  const CJXQPDF_Form& content = *nesting_.form->form;
  // Looked up anew for each text, because a text put before the form shifts it. Empty if the form
  // is not itself in the owner's list.
  const std::optional<size_t> form_index = owner_.GetObjectIndex(nesting_.form);
  // With the form at 3, uncovered texts go to 4, then 5, which keeps their order.
  if (!TextCoveredLater(content, index_in_form))
    return form_index ? *form_index + ++placed_behind_ : owner_.CountObjects();
  // Covered text of a nested form stays put as well, since form_index is empty there.
  return HasGround(content, index_in_form) ? std::nullopt : form_index;
}

bool FormLifter::Lift(CJXQPDF_TextObject& text) {
  CJXQPDF_Form& content = *nesting_.form->form;
  const size_t index = content.GetObjectIndex(&text).value();
  const std::optional<size_t> place = PlaceFor(index);
  if (!place) return false;
  if (owner_.GetObjectIndex(nesting_.form)) KeepInStructure(text, *nesting_.form);
  // Ownership passes from one list to the other, and `text` still refers to the same object below.
  owner_.InsertObject(*place, content.RemoveObject(index));
  FoldInForms(text, nesting_);
  return true;
}

}  // namespace pdf
