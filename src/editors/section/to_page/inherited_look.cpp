#include "editors/section/to_page/inherited_look.h"

#include <unordered_set>

#include "editors/section/actual_text.h"

namespace editors {

CJXQPDF_ContentMarks MarksWithoutText(const CJXQPDF_PageObject& object) {
  const std::vector<const CJXQPDF_Dictionary*> texts = ActualTextsOf(object);
  CJXQPDF_ContentMarks marks;
  for (const CJXQPDF_MarkedContentItem& mark : object.content_marks.GetItems())
    if (std::ranges::find(texts, mark.GetProperties()) == texts.end()) marks.AddMark(mark);
  return marks;
}

Reprinted FindReprinted(const CJXQPDF_PageSectionEdit& section) {
  std::unordered_set<const CJXQPDF_PageObject*> replaced;  // the others may have gone
  for (const auto& object : section.GetReplacedObjects()) replaced.insert(object.get());
  const auto is_replaced = [&](const CJXQPDF_PageObject* object) { return replaced.contains(object); };
  Reprinted reprinted;
  for (const TextBoxLine& line : section.GetOpenedFrom().lines) {
    for (const auto& attr : line.objects) {
      if (!attr->reprints.empty() && is_replaced(attr->object) &&
          std::ranges::all_of(attr->reprints, is_replaced))
        reprinted.emplace(attr->object, attr->reprints);
    }
  }
  return reprinted;
}

// Whether a text is printed in strips, each with a clip to a part of its height.
static bool IsInStrips(const Reprinted::value_type& text) {
  const auto clip_of = [](const CJXQPDF_PageObject& object) {
    return object.clip_path.IsNull() ? CJXQ_FloatRect{} : object.clip_path.GetClipBox();
  };
  return std::ranges::any_of(text.second, [&](const CJXQPDF_TextObject* reprint) {
    return clip_of(*reprint) != clip_of(*text.first);
  });
}

// What is seen may need the inks of the old text, or the two colours of its outlined letters.
static void InheritColors(std::span<const std::unique_ptr<CJXQPDF_PageObject>> replaced,
                          Inherited& inherited) {
  for (const auto& object : replaced) {
    if (!object->IsText() || object->color_state.IsNull()) continue;
    const std::optional<pdf::Rgb8> fill = object->color_state->fill_color.GetRGB(),
                                   stroke = object->color_state->stroke_color.GetRGB();
    if (fill) inherited.filled.emplace(fill->AsRgbWord(), object->color_state);
    const bool is_filled = object->AsText()->text_state->render_mode == pdf::TextRenderMode::Fill;
    if (!is_filled && fill && stroke && fill != stroke) inherited.outlined.push_back(object->color_state);
  }
  // Words see a pattern as black.
  for (const auto& object : replaced) {
    if (object->IsText() && !object->color_state.IsNull() && object->color_state->fill_color.IsPattern())
      inherited.filled.emplace(0, object->color_state);
  }
}

// A clip that has cut off nothing would only hide what is typed beyond it, and one around the first line all
// others.
static void InheritClip(std::span<const std::unique_ptr<CJXQPDF_PageObject>> replaced,
                        const CJXQPDF_ClipPath& clip, Inherited& inherited) {
  CJXQ_FloatRect around = clip.GetClipBox();
  around.Inflate(kAroundText, kAroundText);
  bool cuts = !clip->text_groups.empty(), holds_all = true, holds_none = true;
  for (const auto& object : replaced) {
    const CJXQ_PointF centre = object->GetPaintedBox().Center();
    cuts = cuts || !around.ContainsRect(object->GetPaintedBox());
    const bool is_held = around.ContainsPoint(centre.x, centre.y);
    holds_all = holds_all && is_held;
    holds_none = holds_none && !is_held;
  }
  // Text that the page hides stays hidden.
  if (cuts && (holds_all || holds_none)) inherited.clip_path = clip;
  inherited.is_hidden = holds_none;
}

Inherited InheritedFrom(std::span<const std::unique_ptr<CJXQPDF_PageObject>> replaced,
                        const Reprinted& reprinted) {
  Inherited inherited;
  const auto source =
      std::ranges::find_if(replaced, &CJXQPDF_PageObject::IsText, &std::unique_ptr<CJXQPDF_PageObject>::get);
  if (source == replaced.end()) return inherited;
  for (const auto& object : replaced)
    if (object->IsText()) inherited.origins.push_back(object->AsText()->GetPosition());
  InheritColors(replaced, inherited);
  const CJXQPDF_PageObject& first = **source;
  inherited.marks = MarksWithoutText(first);
  if (!first.clip_path.IsNull() && std::ranges::none_of(reprinted, IsInStrips))
    InheritClip(replaced, first.clip_path, inherited);
  return inherited;
}

}  // namespace editors
