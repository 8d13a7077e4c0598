#include "editors/form_fields/field_attributes.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "editors/form_fields/field_renaming.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/name_and_text_codec.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/appearance/drawn_frame.h"
#include "pdf/form/appearance/rich_field_styles.h"
#include "pdf/form/fonts/character_sets.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/model/form_fonts.h"
#include "pdf/form/model/interactive_form.h"
#include "pdf/interaction/event_scope.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/sdk_document.h"

using editors::DisplayMode;
using editors::FieldBorder;
using pdf::FieldType;

namespace {

constexpr int kHiddenFlag = 2, kPrintFlag = 4, kNoViewFlag = 32;
constexpr std::string_view kBorderNames[] = {"S", "D", "B", "I", "U"};

// By display mode.
constexpr int kDisplayFlags[] = {kPrintFlag, kHiddenFlag | kPrintFlag, 0, kNoViewFlag | kPrintFlag};

std::optional<DisplayMode> DisplayModeOf(int flags) {
  if ((flags & kHiddenFlag) != 0) return DisplayMode::Hidden;
  const bool prints = (flags & kPrintFlag) != 0, is_unseen = (flags & kNoViewFlag) != 0;
  if (prints) return is_unseen ? DisplayMode::PrintedOnly : DisplayMode::Visible;
  return is_unseen ? std::nullopt : std::optional(DisplayMode::NotPrinted);
}

std::optional<uint32_t> ColorOf(const CJXQPDF_WidgetCharacteristics& looks, std::string_view key) {
  const uint32_t argb = looks.WidgetCharacteristicsGetColor(key);
  return argb == 0 ? std::nullopt : std::optional(argb & 0xFFFFFF);
}

std::array<float, 3> PartsOf(uint32_t color) {
  const auto part = [&](int shift) { return static_cast<float>(color >> shift & 0xFF) / 255; };
  return {part(16), part(8), part(0)};
}

bool HasCaption(const CJXQPDF_WidgetCharacteristics& looks) {
  return looks.Has("CA") || looks.Has("RC") || looks.Has("AC");
}

}  // namespace

// ---- Reading ----

CVQZ_PDFFormBaseAttribute::CVQZ_PDFFormBaseAttribute(editors::FieldWidget widget, FieldType type)
    : widget_(std::move(widget)), type_(type) {
  is_valid_ = Load();
}

bool CVQZ_PDFFormBaseAttribute::IsCheckable() const { return pdf::IsCheckable(type_); }

bool CVQZ_PDFFormBaseAttribute::Load() {
  const CJXQPDF_FormControl* const control = widget_.GetControl();
  if (!control || widget_.GetType() != type_) return false;
  const CJXQPDF_Dictionary& widget = control->GetWidget();
  name_ = control->GetField().FormFieldGetFullName();
  if (editors::NormalizeFieldName(name_) != name_) return false;
  tool_tip_ = control->GetField().FormFieldGetAlternateName();

  annotation_flags_ = widget.GetIntegerFor("F");
  const std::optional<DisplayMode> mode = DisplayModeOf(annotation_flags_);
  if (!mode) return false;
  display_mode_ = *mode;
  field_flags_ = widget_.GetFieldFlags();
  if (const int alignment = control->FormControlGetAlignment(); alignment >= 0 && alignment <= 2)
    alignment_ = alignment;
  LoadBorder(widget);

  const CJXQPDF_WidgetCharacteristics looks = control->GetCharacteristics();
  const int rotation = looks.WidgetCharacteristicsGetRotation();
  if (rotation > 0 && rotation < 360 && rotation % 90 == 0) rotation_ = rotation;
  border_color_ = ColorOf(looks, "BC");
  fill_color_ = ColorOf(looks, "BG");
  // Without text there is no look of it.
  return LoadTextLook() || IsCheckable() || (type_ == FieldType::PushButton && !HasCaption(looks));
}

void CVQZ_PDFFormBaseAttribute::LoadBorder(const CJXQPDF_Dictionary& widget) {
  const CJXQPDF_Dictionary* const border = widget.GetDictFor("BS");
  const CJXQPDF_Array* const old_border = widget.GetArrayFor("Border");
  if (border && border->KeyExist("W")) {
    border_width_ = border->GetNumberFor("W");
  } else if (old_border && old_border->size() >= 3) {
    border_width_ = old_border->GetNumberAt(2);
  }
  const auto* const style = std::ranges::find(kBorderNames, border ? border->GetConstStringFor("S") : "S");
  if (style != std::end(kBorderNames)) border_style_ = static_cast<FieldBorder>(style - kBorderNames);
}

bool CVQZ_PDFFormBaseAttribute::LoadTextLook() {
  CJXQPDF_FormControl* const control = widget_.GetControl();
  const CJXQPDF_DAString look = control->FormControlGetDefaultAppearance();
  if (look.DAStringGetText().empty()) return false;
  if (look.DAStringHasFont()) {
    const pdf::DAFont font = look.DAStringGetFont();
    font_key_ = font.key;
    font_size_ = font.size;
    const std::shared_ptr<CJXQPDF_Font> known =
        IsCheckable() ? nullptr : control->FormControlGetDefaultFont();
    if (known) font_name_ = known->GetDisplayFontName();
  }
  if (look.DAStringHasColor(pdf::DAPaint::Fill))
    text_color_ = look.DAStringGetColorARGB(pdf::DAPaint::Fill) & 0xFFFFFF;
  return true;
}

// ---- The name ----

bool CVQZ_PDFFormBaseAttribute::CheckFieldName(std::u16string_view name, bool& conflict) const {
  conflict = false;
  const std::optional<std::u16string> wanted = editors::NormalizeFieldName(name);
  if (!IsValid() || !wanted) return false;
  conflict = editors::CheckNewName(widget_, *wanted) == editors::NameCheck::Conflict;
  return !conflict;
}

bool CVQZ_PDFFormBaseAttribute::SetFieldName(std::u16string_view name, bool& conflict, bool force) {
  if (!CheckFieldName(name, conflict)) return false;
  const std::u16string wanted = *editors::NormalizeFieldName(name);
  if (wanted == name_ && !force) return true;
  if (!editors::RenameField(widget_, wanted)) return false;
  name_ = wanted;
  is_name_changed_ = true;
  is_valid_ = false;
  if (!IsCheckable()) widget_.RenewAppearance();
  return true;
}

// ---- The field ----

bool CVQZ_PDFFormBaseAttribute::SetToolTip(std::u16string_view tip) {
  if (!IsValid()) return false;
  if (tip == tool_tip_) return true;
  CJXQPDF_Dictionary* const field = widget_.GetFieldDict();
  if (!field) return false;
  if (tip.empty()) {
    field->RemoveFor("TU");
  } else {
    field->SetUnicodeTextFor("TU", tip);
  }
  widget_.MarkChanged(*field);
  tool_tip_ = tip;
  return true;
}

bool CVQZ_PDFFormBaseAttribute::SetDisplayMode(DisplayMode mode) {
  if (!IsValid() || static_cast<unsigned>(mode) >= std::size(kDisplayFlags)) return false;
  if (mode == display_mode_) return true;
  CJXQPDF_Dictionary& widget = *widget_.GetWidget();
  if (widget.GetIntegerFor("F") != annotation_flags_) return false;
  annotation_flags_ =
      (annotation_flags_ & ~(kHiddenFlag | kPrintFlag | kNoViewFlag)) | kDisplayFlags[static_cast<int>(mode)];
  widget.SetIntegerFor("F", annotation_flags_);
  widget_.MarkChanged(widget);
  display_mode_ = mode;
  return true;
}

void CVQZ_PDFFormBaseAttribute::KeepDrawnFrame() {
  const CJXQPDF_FormControl* const control = widget_.GetControl();
  if (!control || !IsCheckable()) return;
  pdf::KeepDrawnFrames(control->GetField());
  border_color_ = ColorOf(control->GetCharacteristics(), "BC");
  fill_color_ = ColorOf(control->GetCharacteristics(), "BG");
  LoadBorder(control->GetWidget());
}

bool CVQZ_PDFFormBaseAttribute::SetFieldFlag(int flag, bool on) {
  if (!IsValid()) return false;
  if (HasFlag(flag) == on) return true;
  CJXQPDF_Dictionary* const field = widget_.GetFieldDict();
  if (!field || widget_.GetFieldFlags() != field_flags_) return false;
  KeepDrawnFrame();
  field_flags_ = on ? field_flags_ | flag : field_flags_ & ~flag;
  field->SetIntegerFor("Ff", field_flags_);
  field->MarkChanged();
  // Fields keep their flags from when they were loaded.
  const pdf::EventScope scope;
  widget_.GetForm()->InterFormReload();
  widget_.RenewAppearance();
  return true;
}

bool CVQZ_PDFFormBaseAttribute::SetReadOnly(bool on) { return SetFieldFlag(pdf::field_flag::kReadOnly, on); }
bool CVQZ_PDFFormBaseAttribute::IsReadOnly() const { return HasFlag(pdf::field_flag::kReadOnly); }
bool CVQZ_PDFFormBaseAttribute::SetRequired(bool on) { return SetFieldFlag(pdf::field_flag::kRequired, on); }
bool CVQZ_PDFFormBaseAttribute::IsRequired() const { return HasFlag(pdf::field_flag::kRequired); }
bool CVQZ_PDFFormBaseAttribute::SetNoExport(bool on) { return SetFieldFlag(pdf::field_flag::kNoExport, on); }
bool CVQZ_PDFFormBaseAttribute::IsNoExport() const { return HasFlag(pdf::field_flag::kNoExport); }

// ---- The look ----

bool CVQZ_PDFFormBaseAttribute::SetBorderWidth(float width) {
  if (!IsValid() || !(width >= 0) || !std::isfinite(width)) return false;
  if (width == border_width_) return true;
  KeepDrawnFrame();
  editors::PartForChange(*widget_.GetWidget(), "BS").SetNumberFor("W", width);
  border_width_ = width;
  widget_.RenewAppearance();
  return true;
}

bool CVQZ_PDFFormBaseAttribute::SetBorderStyle(FieldBorder style) {
  if (!IsValid() || static_cast<unsigned>(style) >= std::size(kBorderNames)) return false;
  if (style == border_style_) return true;
  KeepDrawnFrame();
  editors::PartForChange(*widget_.GetWidget(), "BS").SetNameFor("S", kBorderNames[static_cast<int>(style)]);
  border_style_ = style;
  widget_.RenewAppearance();
  return true;
}

bool CVQZ_PDFFormBaseAttribute::SetColor(std::string_view key, std::optional<uint32_t> color,
                                         std::optional<uint32_t>& held) {
  if (!IsValid()) return false;
  if (color == held) return true;
  KeepDrawnFrame();
  CJXQPDF_Dictionary& looks = editors::PartForChange(*widget_.GetWidget(), "MK");
  if (color) {
    CJXQPDF_Array& parts = *looks.SetFor(key, NewPdfArray());
    for (const float part : PartsOf(*color)) parts.AddNumber(part);
  } else {
    looks.RemoveFor(key);
  }
  held = color;
  widget_.RenewAppearance();
  return true;
}

bool CVQZ_PDFFormBaseAttribute::StoreTextLook(const pdf::TextLookChange& change) {
  KeepDrawnFrame();
  if (CJXQPDF_FormControl* const control = widget_.GetControl()) pdf::ChangeRichTextLook(*control, change);
  const std::array<float, 3> color = PartsOf(text_color_);
  char numbers[96];
  std::snprintf(numbers, sizeof numbers, " %g Tf %g %g %g rg", font_size_, color[0], color[1], color[2]);
  std::string text = "/";
  text += font_key_.empty() ? IsCheckable() ? "ZaDb" : "Helv" : PdfNameEncode(font_key_);
  CJXQPDF_Dictionary& widget = *widget_.GetWidget();
  widget.SetStringFor("DA", text + numbers);
  widget.MarkChanged();
  widget_.RenewAppearance();
  return true;
}

bool CVQZ_PDFFormBaseAttribute::SetTextColor(uint32_t color) {
  if (!IsValid()) return false;
  if (color == text_color_) return true;
  text_color_ = color & 0xFFFFFF;
  return StoreTextLook({.color = text_color_});
}

bool CVQZ_PDFFormBaseAttribute::SetAlignment(int alignment) {
  if (!IsValid() || type_ != FieldType::Text || alignment < 0 || alignment > 2) return false;
  if (alignment == alignment_) return true;
  CJXQPDF_Dictionary& widget = *widget_.GetWidget();
  if (CJXQPDF_FormControl* const control = widget_.GetControl())
    pdf::ChangeRichTextLook(*control, {.alignment = alignment});
  widget.SetIntegerFor("Q", alignment);
  widget.MarkChanged();
  alignment_ = alignment;
  widget_.RenewAppearance();
  return true;
}

// A page that is turned clockwise turns the widget with it.
int CVQZ_PDFFormBaseAttribute::GetRotation() const {
  return (rotation_ + 360 - 90 * widget_.GetPageTurns()) % 360;
}

bool CVQZ_PDFFormBaseAttribute::SetRotation(int degrees) {
  if (!IsValid() || degrees < 0 || degrees > 270 || degrees % 90 != 0) return false;
  if (degrees == GetRotation()) return true;
  KeepDrawnFrame();
  rotation_ = (degrees + 90 * widget_.GetPageTurns()) % 360;
  CJXQPDF_Dictionary& looks = editors::PartForChange(*widget_.GetWidget(), "MK");
  if (rotation_ == 0) {
    looks.RemoveFor("R");
  } else {
    looks.SetIntegerFor("R", rotation_);
  }
  widget_.RenewAppearance();
  return true;
}

bool CVQZ_PDFFormBaseAttribute::SetFontSize(float size) {
  if (!IsValid() || IsCheckable() || !(size >= 0) || !std::isfinite(size)) return false;
  if (size == font_size_) return true;
  font_size_ = size;
  return StoreTextLook({.font_size = size});
}

bool CVQZ_PDFFormBaseAttribute::SetFontName(std::u16string_view name) {
  if (!IsValid() || IsCheckable() || name.empty()) return false;
  const std::shared_ptr<CPDFDoc_Environment> environment = widget_.LockEnvironment();
  CPWL_FontMap& fonts = environment->EnvGetSDKDocument().FormFillGetOrCreateFontMap();
  const std::u16string value = widget_.GetField()->FormFieldGetValue();
  const int index = fonts.FontIndexForCharName(name, pdf::CharsetOfText(value).character);
  const pdf::FontPtr font = fonts.GetFontByIndex(index);
  if (!font) return false;
  const CJXQ_ByteString key =
      FormFontAddToResources(environment->EnvGetPDFDocument(), *font, fonts.GetFontAlias(index));
  if (key.empty()) return false;
  font_key_ = key;
  font_name_ = font->GetDisplayFontName();
  return StoreTextLook({.font_name = font_name_});
}
