// Sets the lines, colours and the opacity of paths.

#include "editors/objects/placement.h"
#include "editors/objects/shared_resources.h"
#include "editors/paths/path_editor.h"
#include "pdf/page/color/color_space.h"
#include "pdf/page/form_object.h"
#include "pdf/page/path_object.h"

using editors::ObjectChange;
using editors::ObjectState;
using editors::PathPaint;

// The width of a line also changes the box of the object.
template <class Item, class Value>
bool CJXQPDF_PathEditor::ChangeLine(Handle* handle, Value CJXQ_StrokeStyleData::*member, const Value& value,
                                    Undoable undoable) {
  // The setters here share one order: open the change, refuse what can't be done, take the state,
  // give the object its own form, edit, and hand the old and new value to DoneExactly.
  ObjectChange change(*this, handle, undoable);
  auto* const path = change.Object<CJXQPDF_PathObject>();
  // A path that is only filled may have no stroke style, and then no line setting can be changed.
  // ChangePaint gives it one when its stroke is turned on.
  if (!path || !path->stroke_style) return false;
  // Taken before GiveOwnForm and the edit, so it holds the object as it was. It is moved into
  // DoneExactly and must not be used after that.
  ObjectState state = ObjectState::Of(*handle);
  editors::GiveOwnForm(*this, *handle);
  const Value before = std::exchange(path->stroke_style.GetModify().*member, value);
  path->RecalcBBox();
  editors::RefreshForm(*handle);
  return editors::DoneExactly<Item>(change, *this, *handle, undoable, std::move(state), before, value);
}

// Zero is accepted. A negative width fails, and so does NaN, as it compares false; both return
// before an ObjectChange exists.
bool CJXQPDF_PathEditor::SetLineWidth(Handle* handle, float width, Undoable undoable) {
  return width >= 0 && ChangeLine<CJXQPDF_PathLineWidthUndoAction>(handle, &CJXQ_StrokeStyleData::line_width,
                                                                   width, undoable);
}

// The member pointer picks the field and the template argument the undo action, so the two must
// belong together.
bool CJXQPDF_PathEditor::SetLineCap(Handle* handle, pdf::LineCap cap, Undoable undoable) {
  return ChangeLine<CJXQPDF_PathLineCapUndoAction>(handle, &CJXQ_StrokeStyleData::line_cap, cap, undoable);
}

bool CJXQPDF_PathEditor::SetLineJoin(Handle* handle, pdf::LineJoin join, Undoable undoable) {
  return ChangeLine<CJXQPDF_PathLineJoinUndoAction>(handle, &CJXQ_StrokeStyleData::line_join, join, undoable);
}

bool CJXQPDF_PathEditor::SetDashPattern(Handle* handle, const std::vector<float>& dashes, Undoable undoable) {
  return ChangeLine<CJXQPDF_PathDashPatternUndoAction>(handle, &CJXQ_StrokeStyleData::dashes, dashes,
                                                       undoable);
}

// ---- Colours ----

std::optional<PathPaint> CJXQPDF_PathEditor::PaintOf(const Handle* handle, bool is_fill) const {
  const CJXQPDF_PageObject* const object = handle && handle->IsValid() ? handle->GetPageObject() : nullptr;
  const CJXQPDF_PathObject* const path = object ? object->AsPath() : nullptr;
  if (!path || !path->color_state) return std::nullopt;
  // A colour that yields no RGB value is reported as kNoPathColor rather than as a failure.
  const auto rgb = (is_fill ? path->color_state->fill_color : path->color_state->stroke_color).GetRGB();
  // The last value tells whether the part goes unpainted: the fill by its rule, the stroke by its
  // flag. The colour is given even then.
  return PathPaint{rgb ? rgb->AsRgbWord() : editors::kNoPathColor,
                   is_fill ? !path->IsFilled() : !path->stroke};
}

std::optional<PathPaint> CJXQPDF_PathEditor::GetStrokeColor(Handle* handle) const {
  return PaintOf(handle, false);
}
std::optional<PathPaint> CJXQPDF_PathEditor::GetFillColor(Handle* handle) const {
  return PaintOf(handle, true);
}

template <class Item>
bool CJXQPDF_PathEditor::ChangePaint(Handle* handle, const PathPaint& paint, bool is_fill,
                                     Undoable undoable) {
  ObjectChange change(*this, handle, undoable);
  auto* const path = change.Object<CJXQPDF_PathObject>();
  // Read before anything is written, since it is the old value for DoneExactly. It is empty for a
  // path without a colour state, which makes the change fail.
  const std::optional<PathPaint> before = PaintOf(handle, is_fill);
  if (!path || !before) return false;
  ObjectState state = ObjectState::Of(*handle);
  editors::GiveOwnForm(*this, *handle);
  // Brings one byte of the colour word into the range 0 to 1; the shift binds tighter than the
  // `&`. 0xFF8000 gives 255 / 255 = 1, 128 / 255 = 0.502 and 0.
  const auto component = [&](int shift) { return static_cast<float>(paint.color >> shift & 0xFF) / 255; };
  const float components[] = {component(16), component(8), component(0)};
  const pdf::ColorSpacePtr space = GetStockColorSpace(ColorSpaceFamily::DeviceRGB);
  if (is_fill) {
    path->color_state.SetFillColor(space, components);
    // The colour is stored even when nothing shall be painted; only the rule turns the fill off.
    if (paint.none) {
      path->fill_rule = pdf::FillRule::None;
    } else if (!path->IsFilled()) {  // else its holes stay holes
      path->fill_rule = pdf::FillRule::Winding;
    }
  } else {
    path->color_state.SetStrokeColor(space, components);
    path->stroke = !paint.none;
    // ChangeLine refuses paths without a style, so a new stroke gets one. An existing style is
    // kept, also while the stroke is off.
    if (path->stroke && !path->stroke_style) path->stroke_style.Emplace();
  }
  return editors::DoneExactly<Item>(change, *this, *handle, undoable, std::move(state), *before, paint);
}

bool CJXQPDF_PathEditor::SetStrokeColor(Handle* handle, PathPaint paint, Undoable undoable) {
  return ChangePaint<CJXQPDF_PathStrokeColorUndoAction>(handle, paint, /*is_fill=*/false, undoable);
}

bool CJXQPDF_PathEditor::SetFillColor(Handle* handle, PathPaint paint, Undoable undoable) {
  return ChangePaint<CJXQPDF_PathFillColorUndoAction>(handle, paint, /*is_fill=*/true, undoable);
}

// ---- Opacity ----

std::optional<float> CJXQPDF_PathEditor::GetOpacity(Handle* handle) {
  if (!handle || !handle->IsValid() || !handle->GetPageObject()) return std::nullopt;
  // SetOpacity gives strokes and fills the same alpha, so the stroke's stands for both.
  return handle->GetPageObject()->general_state.GetStrokeAlpha();
}

bool CJXQPDF_PathEditor::SetOpacity(Handle* handle, float opacity, Undoable undoable) {
  ObjectChange change(*this, handle, undoable);
  auto* const path = change.Object<CJXQPDF_PathObject>();
  // Written as a negated range so that NaN is refused too.
  if (!path || !(opacity >= 0 && opacity <= 1)) return false;
  ObjectState state = ObjectState::Of(*handle);
  editors::GiveOwnForm(*this, *handle);
  const float before = path->general_state.GetStrokeAlpha();
  CJXQPDF_ExtGStateData& general = path->general_state.GetModify();  // other objects keep theirs
  general.stroke_alpha = general.fill_alpha = opacity;
  return editors::DoneExactly<CJXQPDF_PathOpacityUndoAction>(change, *this, *handle, undoable,
                                                             std::move(state), before, opacity);
}
