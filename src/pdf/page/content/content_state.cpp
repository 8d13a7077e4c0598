/*
 * Turns the entries of ExtGState dictionaries and the line style operands into the state that new
 * objects take over. ProcessExtGS passes each entry to three helpers, for stroke style,
 * transparency and device controls, and each of them ignores the keys that it does not know. Where
 * an old and a new key set the same thing, the helpers look into the whole dictionary, so the
 * order of its entries has no influence. BeginPage and BeginForm have to come first, as they fill
 * the records that the rest modifies.
 */
#include "pdf/page/content/content_state.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "pdf/core/objects/object.h"
#include "pdf/page/form.h"

namespace {

float ToAlpha(const CJXQPDF_Object& value) { return std::clamp(value.GetNumber(), 0.0f, 1.0f); }

bool ToFlag(const CJXQPDF_Object& value) { return value.GetInteger() != 0; }

// The newer of two keys for one thing wins, wherever it stands.
CJXQPDF_Object* Preferred(const CJXQPDF_Dictionary& ext_gstate, std::string_view newer_key,
                          CJXQPDF_Object& value) {
  CJXQPDF_Object* newer = ext_gstate.GetDirectObjectFor(newer_key);
  return newer ? newer : &value;
}

// The value is an array of a pattern and a phase: [[3 2] 1] gives the lengths 3 and 2 with phase
// 1. Without an inner array the current dash stays as it is.
void ApplyDash(CJXQPDF_ContentState& state, const CJXQPDF_Array* dash) {
  const CJXQPDF_Array* pattern = dash ? dash->GetArrayAt(0) : nullptr;
  if (!pattern) return;
  std::vector<float> lengths;
  for (const pdf::ObjectPtr& length : *pattern) lengths.push_back(length->GetNumber());
  state.SetLineDash(std::move(lengths), dash->GetNumberAt(1));
}

void ApplyToStrokeStyle(CJXQPDF_ContentState& state, std::string_view key, const CJXQPDF_Object& value) {
  if (key == "LW") state.stroke_style.GetModify().line_width = value.GetNumber();
  if (key == "LC") state.SetLineCap(value.GetInteger());
  if (key == "LJ") state.SetLineJoin(value.GetInteger());
  if (key == "ML") state.stroke_style.GetModify().miter_limit = value.GetNumber();
  if (key == "D") ApplyDash(state, value.AsArray());
}

void ApplyToTransparency(CJXQPDF_ExtGStateData& general, std::string_view key, const CJXQPDF_Object& value) {
  if (key == "CA") general.stroke_alpha = ToAlpha(value);
  if (key == "ca") general.fill_alpha = ToAlpha(value);
  if (key == "AIS") general.alpha_is_shape = ToFlag(value);
  if (key == "TK") general.text_knockout = ToFlag(value);
  if (key == "BM") {
    // Of an array of blend modes only the first is used.
    general.SetBlendMode(value.IsArray() ? value.AsArray()->GetConstStringAt(0) : value.GetConstString());
  }
  if (key == "SMask") {
    // A value that is no dictionary, such as the name "None", ends the current mask. Otherwise the
    // mask keeps the CTM of this moment, which ProcessExtGS has put into general.matrix, and later
    // changes of the CTM do not move it.
    general.soft_mask = value.AsDictionary();
    if (general.soft_mask) general.soft_mask_matrix = general.matrix;
  }
}

void ApplyToDeviceControls(CJXQPDF_ExtGStateData& general, std::string_view key, CJXQPDF_Object& value) {
  const CJXQPDF_Dictionary& all = *general.dictionary;
  if (key == "OP") general.stroke_overprint = ToFlag(value);
  // "OP" alone sets both flags. With "OP" true and "op" false, filling ends up false whichever of
  // them is visited last.
  if (key == "OP" || key == "op") general.fill_overprint = ToFlag(*Preferred(all, "op", value));
  if (key == "OPM") general.overprint_mode = value.GetInteger();
  if (key == "BG" || key == "BG2") general.black_generation = Preferred(all, "BG2", value);
  if (key == "UCR" || key == "UCR2") general.undercolor_removal = Preferred(all, "UCR2", value);
  if (key == "TR" || key == "TR2") {
    CJXQPDF_Object* function = Preferred(all, "TR2", value);
    // A name stands for a predefined behaviour and not for a function, so it leaves none.
    general.transfer_function = function->IsName() ? nullptr : function;
  }
  if (key == "HT") general.halftone = &value;
  if (key == "FL") general.flatness = value.GetNumber();
  if (key == "SM") general.smoothness = value.GetNumber();
  if (key == "SA") general.stroke_adjust = ToFlag(value);
}

// A transparency group is blended as a whole, so its content starts out opaque.
void ResetTransparency(CJXQPDF_ExtGStateData& general) {
  general.SetBlendMode("Normal");
  general.soft_mask = nullptr;
  general.stroke_alpha = 1;
  general.fill_alpha = 1;
}

}  // namespace

void CJXQPDF_ContentState::BeginPage() {
  general_state.Emplace();
  stroke_style.Emplace();
  text_state.Emplace();
  color_state.ResetToDefault();
}

void CJXQPDF_ContentState::BeginForm(const CJXQPDF_Form& form, const CJXQPDF_GraphicStates* parent) {
  if (parent) CopyStates(*parent);
  // Only what is still null is filled, so the states taken over from the parent survive. The
  // group's reset comes last because it has to override them: under a parent with a fill alpha of
  // 0.5, the group's content starts at 1.
  if (general_state.IsNull()) general_state.Emplace();
  if (stroke_style.IsNull()) stroke_style.Emplace();
  if (text_state.IsNull()) text_state.Emplace();
  if (color_state.IsNull()) color_state.Emplace();
  if (form.GetTransparency().group) ResetTransparency(general_state.GetModify());
}

void CJXQPDF_ContentState::ProcessExtGS(CJXQPDF_Dictionary& ext_gstate) {
  CJXQPDF_ExtGStateData& general = general_state.GetModify();
  // Both are set before the loop, since the helpers read the dictionary for newer keys and the
  // matrix for a soft mask.
  general.dictionary = &ext_gstate;
  general.matrix = ctm;
  for (const auto& [key, raw_value] : ext_gstate) {
    CJXQPDF_Object* value = raw_value->GetDirect();
    if (!value) continue;
    ApplyToStrokeStyle(*this, key, *value);
    ApplyToTransparency(general, key, *value);
    ApplyToDeviceControls(general, key, *value);
    if (key == "RI") general_state.SetRenderIntent(value->GetConstString());
  }
}

void CJXQPDF_ContentState::SetLineDash(std::vector<float> dashes, float phase) {
  float period = 0;
  for (float& length : dashes) {
    length = std::max(length, 0.0f);
    period += length;
  }
  // The lengths 0 and -3 both count as 0, so the period is 0 and the dashes are cleared. The phase
  // must then be set without fmod, which gives NaN for a divisor of 0.
  const bool is_solid = period < FLT_EPSILON;
  if (is_solid) dashes.clear();

  CJXQ_StrokeStyleData& style = stroke_style.GetModify();
  style.dashes_from_graphic_state = true;
  style.dashes = std::move(dashes);
  style.dash_phase = is_solid ? 0 : std::fmod(std::max(phase, 0.0f), period);
}

void CJXQPDF_ContentState::SetLineCap(int number) {
  // Tested before the cast, and valid only while Square is the highest enumerator: a cap of 7
  // becomes Butt.
  const bool is_known = number >= 0 && number <= static_cast<int>(pdf::LineCap::Square);
  const pdf::LineCap cap = is_known ? static_cast<pdf::LineCap>(number) : pdf::LineCap::Butt;
  pdf::SetField(stroke_style, &CJXQ_StrokeStyleData::line_cap, cap);
}

void CJXQPDF_ContentState::SetLineJoin(int number) {
  const bool is_known = number >= 0 && number <= static_cast<int>(pdf::LineJoin::Bevel);
  const pdf::LineJoin join = is_known ? static_cast<pdf::LineJoin>(number) : pdf::LineJoin::Miter;
  pdf::SetField(stroke_style, &CJXQ_StrokeStyleData::line_join, join);
}
