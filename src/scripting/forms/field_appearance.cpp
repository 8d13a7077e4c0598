// How fields look, where they lie, and whether they are shown and printed.

#include "base/numbers.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/sdk/sdk_annotation.h"
#include "pdf/sdk/sdk_document.h"
#include "scripting/forms/color_arrays.h"
#include "scripting/forms/field.h"
#include "scripting/forms/form_access.h"

using pdf::FieldType;
using scripting::ScriptError;

std::u16string_view CJS_Field::GetAlignment() {
  constexpr std::u16string_view kAlignments[] = {u"left", u"center", u"right"};
  const int alignment = ChosenControl({FieldType::Text}).FormControlGetAlignment();
  return alignment >= 0 && alignment < 3 ? kAlignments[alignment] : std::u16string_view();
}

std::u16string_view CJS_Field::GetBorderStyle() {
  return scripting::kBorderStyles[static_cast<size_t>(pdf::GetBorderStyle(ChosenControl().GetWidget()))];
}
void CJS_Field::SetBorderStyle(const CJS_ScriptValue& value) {
  Change(&scripting::ApplyBorderStyle, value.ToWideString());
}

int CJS_Field::GetDisplay() {
  const int flags = ChosenControl().GetWidget().GetIntegerFor("F");
  if ((flags & (pdf::kAnnotInvisible | pdf::kAnnotHidden)) != 0) return 1;
  if ((flags & pdf::kAnnotPrint) == 0) return 2;
  return (flags & pdf::kAnnotNoView) != 0 ? 3 : 0;
}
void CJS_Field::SetDisplay(const CJS_ScriptValue& value) { Change(&scripting::ApplyDisplay, value.ToInt()); }

bool CJS_Field::GetHidden() { return GetDisplay() == 1; }
void CJS_Field::SetHidden(const CJS_ScriptValue& value) { Change(&scripting::ApplyHidden, value.ToBool()); }

bool CJS_Field::GetPrint() {
  return (ChosenControl().GetWidget().GetIntegerFor("F") & pdf::kAnnotPrint) != 0;
}

// Never delayed.
void CJS_Field::SetPrint(const CJS_ScriptValue& value) {
  RequireChangeable();
  for (CJXQPDF_FormField* const field : Fields()) {
    if (place_.control >= 0) ControlAt(*field, place_.control);
  }
  FirstField();
  scripting::ApplyPrint(Document(), place_, value.ToBool());
}

CJS_ScriptValue CJS_Field::GetRect() {
  const CJXQ_FloatRect rect = ChosenControl().GetWidget().GetRectFor("Rect");
  std::vector<CJS_ScriptValue> sides;
  for (const float side : {rect.left, rect.top, rect.right, rect.bottom})
    sides.emplace_back(base::ToIntClamped(side));
  return sides;
}

void CJS_Field::SetRect(const CJS_ScriptValue& value) {
  RequireChangeable();
  const std::vector<CJS_ScriptValue> sides = value.ToArray();
  if (!value.IsArrayObject()) throw ScriptError();
  const auto side = [&](size_t i) { return i < sides.size() ? static_cast<float>(sides[i].ToInt()) : 0; };
  CJXQ_FloatRect rect;
  rect.left = side(0);
  rect.top = side(1);
  rect.right = side(2);
  rect.bottom = side(3);
  Change(&scripting::ApplyRect, rect);
}

CJS_ScriptValue CJS_Field::GetPage() {
  std::vector<CJS_ScriptValue> pages;
  for (const CJXQPDF_FormControl* const control : FirstField().GetControls()) {
    pages.emplace_back(scripting::FindPageOfWidget(Document().GetPDFDocument(), control->GetWidget()));
  }
  return pages.empty() ? CJS_ScriptValue(-1) : CJS_ScriptValue(pages);
}

int CJS_Field::GetLineWidth() {
  ChosenControl();
  return pdf::GetBorderWidth(FirstField().GetControls()[0]->GetWidget());
}
void CJS_Field::SetLineWidth(const CJS_ScriptValue& value) {
  Change(&scripting::ApplyLineWidth, value.ToInt());
}

CJS_ScriptValue CJS_Field::GetHighlight() {
  constexpr std::u16string_view kModes[] = {u"none", u"invert", u"outline", u"push", u"toggle"};
  return kModes[static_cast<size_t>(ChosenControl({FieldType::PushButton}).FormControlGetHighlightingMode())];
}

int CJS_Field::GetRotation() {
  return ChosenControl().GetCharacteristics().WidgetCharacteristicsGetRotation();
}

// ---- Colours ----

CJS_ScriptValue CJS_Field::GetFillColor() {
  return scripting::WidgetColorToArray(ChosenControl().GetCharacteristics().GetColor("BG"));
}
CJS_ScriptValue CJS_Field::GetStrokeColor() {
  return scripting::WidgetColorToArray(ChosenControl().GetCharacteristics().GetColor("BC"));
}
void CJS_Field::SetUnappliedColor(const CJS_ScriptValue& value) {
  RequireChangeable();
  if (!value.IsArrayObject()) throw ScriptError();
}

CJS_ScriptValue CJS_Field::GetTextColor() {
  const CJXQPDF_DAString appearance = ChosenControl().FormControlGetDefaultAppearance();
  if (!appearance.DAStringHasColor(pdf::DAPaint::Fill)) return scripting::WidgetColorToArray({});
  return scripting::WidgetColorToArray(
      pdf::ColorFromRgb(appearance.DAStringGetColorARGB(pdf::DAPaint::Fill)));
}
void CJS_Field::SetTextColor(const CJS_ScriptValue& value) {
  SetUnappliedColor(value);
  pdf::DeviceColor color;
  scripting::ArrayToWidgetColor(value, color);
  Change(&scripting::ApplyTextColor, color);
}

// ---- Text ----

CJXQ_WideString CJS_Field::GetTextFont() {
  const auto font =
      ChosenControl({FieldType::PushButton, FieldType::ComboBox, FieldType::ListBox, FieldType::Text})
          .FormControlGetDefaultFont();
  if (!font) throw ScriptError();
  return CJXQ_WideString::FromUTF8(font->GetBaseFont());
}
void CJS_Field::SetTextFont(const CJS_ScriptValue& value) {
  RequireChangeable();
  if (value.ToWideString().empty()) throw ScriptError();
}

int CJS_Field::GetTextSize() {
  return base::ToIntClamped(ChosenControl().FormControlGetDefaultAppearance().DAStringGetFont().size);
}

std::u16string_view CJS_Field::GetStyle() {
  const CJXQPDF_FormControl& control = ChosenControl({FieldType::CheckBox, FieldType::RadioButton});
  const CJXQ_WideString caption = control.GetCharacteristics().WidgetCharacteristicsGetCaption("CA");
  switch (caption.empty() ? u'4' : caption[0]) {
    case u'8':
      return u"cross";
    case u'H':
      return u"star";
    case u'l':
      return u"circle";
    case u'n':
      return u"square";
    case u'u':
      return u"diamond";
    default:
      return u"check";
  }
}
