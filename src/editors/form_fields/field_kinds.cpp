// What only some types of fields have.

#include <algorithm>

#include "editors/form_fields/field_attributes.h"
#include "graphics/bitmap/bitmap.h"
#include "pdf/core/objects/document.h"
#include "pdf/form/model/form_field.h"
#include "pdf/page/images/image_resource.h"

using pdf::FieldType;
namespace field_flag = pdf::field_flag;

namespace {

// Single bits of the field flags "Ff". The PDF specification counts bits from 1, so 0x400000 is
// its bit 23 and 0x80000 its bit 20.
constexpr int kDoNotSpellCheckFlag = 0x400000, kSortFlag = 0x80000;

// The picture that an icon's form shows first; null without one.
std::shared_ptr<CJXQ_DIBitmap> LoadIcon(CJXQPDF_Document& document, const CJXQPDF_Stream& icon) {
  // An icon is a form of its own, so the picture is not the stream itself but an XObject among its
  // resources. The drawing commands are not read.
  const CJXQPDF_Dictionary* const resources = icon.GetDict()->GetDictFor("Resources");
  const CJXQPDF_Dictionary* const shown = resources ? resources->GetDictFor("XObject") : nullptr;
  if (!shown) return nullptr;
  for (const auto& [name, value] : *shown) {
    CJXQPDF_Stream* const stream = pdf::As<CJXQPDF_Stream>(value->GetDirect());
    // Entries that are no images, such as nested forms, are passed over. The first image ends the
    // search, even if it cannot be decoded.
    if (!stream || stream->GetDict()->GetConstStringFor("Subtype") != "Image") continue;
    const std::shared_ptr<CJXQPDF_Image> image = document.LoadImage(stream);
    const pdf::DecodedImage decoded = image ? image->LoadDIBSource() : pdf::DecodedImage();
    // The conversion gives the picture an alpha channel, which the mask below is multiplied into.
    std::shared_ptr<CJXQ_DIBitmap> bitmap =
        decoded.bitmap ? decoded.bitmap->CloneAsFormat(DIB_Argb32) : nullptr;
    // A picture whose mask cannot be applied counts as none. LoadFaces then fails, and the whole
    // attribute becomes invalid.
    if (bitmap && decoded.mask && !bitmap->MultiplyAlphaMask(*decoded.mask)) return nullptr;
    return bitmap;
  }
  return nullptr;
}

}  // namespace

// ---- Text fields ----

CVQZ_PDFFormTextFieldAttribute::CVQZ_PDFFormTextFieldAttribute(const editors::FieldWidget& widget)
    : CVQZ_PDFFormBaseAttribute(widget, FieldType::Text), actions(widget) {
  // An invalid object keeps the empty default value and the length 0, and the field is not asked
  // for anything.
  if (!IsValid()) return;
  default_value_ = widget.GetField()->FormFieldGetDefaultValue();
  max_length_ = widget.GetField()->FormFieldGetMaxLen();
}

bool CVQZ_PDFFormTextFieldAttribute::SetDefaultValue(std::u16string_view text) {
  if (!IsValid()) return false;
  if (text == default_value_) return true;
  CJXQPDF_Dictionary* const field = GetFieldWidget().GetFieldDict();
  if (!field) return false;
  const std::u16string value = GetFieldWidget().GetField()->FormFieldGetValue();
  // This must be settled while default_value_ still holds the old default. With the default "A"
  // and the value "A", a new default "B" changes both; with the value "C" only "DV" changes. An
  // empty value is also filled by a default that has text.
  const bool value_follows = value == default_value_ || (value.empty() && !text.empty());
  for (const char* const key : {"DV", "V"}) {
    if (key[0] == 'V' && !value_follows) continue;
    // An empty text is stored as a missing entry, not as an empty string.
    if (text.empty()) {
      field->RemoveFor(key);
    } else {
      field->SetUnicodeTextFor(key, text);
    }
  }
  GetFieldWidget().MarkChanged(*field);
  default_value_ = text;
  // The widget shows the value and not the default, so it is drawn anew only if "V" was written
  // too.
  if (value_follows) GetFieldWidget().RenewAppearance();
  return true;
}

// No limit is stored as a missing "MaxLen". A value that is already longer than the new limit is
// not cut.
bool CVQZ_PDFFormTextFieldAttribute::SetMaxLength(int length) {
  if (!IsValid() || length < 0) return false;
  if (length == max_length_) return true;
  CJXQPDF_Dictionary* const field = GetFieldWidget().GetFieldDict();
  if (!field) return false;
  if (length == 0) {
    field->RemoveFor("MaxLen");
  } else {
    field->SetIntegerFor("MaxLen", length);
  }
  GetFieldWidget().MarkChanged(*field);
  max_length_ = length;
  // A comb divides the widget into as many equal cells as "MaxLen" says: going from 10 to 5
  // doubles their width. Without a comb the limit does not show.
  if (IsComb()) GetFieldWidget().RenewAppearance();
  return true;
}

// The switches from here on keep no state of their own. They share the flags held by the base
// class, which SetFieldFlag writes and HasFlag reads.
bool CVQZ_PDFFormTextFieldAttribute::SetMultiline(bool on) {
  return SetFieldFlag(field_flag::kMultiLine, on);
}
bool CVQZ_PDFFormTextFieldAttribute::IsMultiline() const { return HasFlag(field_flag::kMultiLine); }
bool CVQZ_PDFFormTextFieldAttribute::SetPassword(bool on) { return SetFieldFlag(field_flag::kPassword, on); }
bool CVQZ_PDFFormTextFieldAttribute::IsPassword() const { return HasFlag(field_flag::kPassword); }
bool CVQZ_PDFFormTextFieldAttribute::SetFileSelect(bool on) {
  return SetFieldFlag(field_flag::kFileSelect, on);
}
bool CVQZ_PDFFormTextFieldAttribute::IsFileSelect() const { return HasFlag(field_flag::kFileSelect); }
bool CVQZ_PDFFormTextFieldAttribute::SetDoNotSpellCheck(bool on) {
  return SetFieldFlag(kDoNotSpellCheckFlag, on);
}
bool CVQZ_PDFFormTextFieldAttribute::IsDoNotSpellCheck() const { return HasFlag(kDoNotSpellCheckFlag); }
bool CVQZ_PDFFormTextFieldAttribute::SetDoNotScroll(bool on) {
  return SetFieldFlag(field_flag::kDoNotScroll, on);
}
bool CVQZ_PDFFormTextFieldAttribute::IsDoNotScroll() const { return HasFlag(field_flag::kDoNotScroll); }
bool CVQZ_PDFFormTextFieldAttribute::SetComb(bool on) { return SetFieldFlag(field_flag::kComb, on); }
bool CVQZ_PDFFormTextFieldAttribute::IsComb() const { return HasFlag(field_flag::kComb); }
bool CVQZ_PDFFormTextFieldAttribute::SetRichText(bool on) { return SetFieldFlag(field_flag::kRichText, on); }
bool CVQZ_PDFFormTextFieldAttribute::IsRichText() const { return HasFlag(field_flag::kRichText); }

// ---- Check boxes and radio buttons ----

CVQZ_PDFFormCheckCtrlAttribute::CVQZ_PDFFormCheckCtrlAttribute(const editors::FieldWidget& widget,
                                                               FieldType type)
    : CVQZ_PDFFormBaseAttribute(widget, type),
      check_style_(type == FieldType::RadioButton ? CheckStyle::Circle : CheckStyle::Check) {
  if (!IsValid()) return;
  // Letters of ZapfDingbats.
  constexpr std::u16string_view kMarks = u"48lnuH";
  const CJXQPDF_FormControl& control = *widget.GetControl();
  const std::u16string mark = control.GetCharacteristics().WidgetCharacteristicsGetCaption("CA");
  const size_t style = mark.size() == 1 ? kMarks.find(mark[0]) : std::u16string_view::npos;
  if (style != std::u16string_view::npos) check_style_ = static_cast<CheckStyle>(style);
  is_on_by_default_ = control.FormControlIsDefaultChecked();
  export_value_ = control.FormControlGetExportValue();
}

bool CVQZ_PDFFormRadioButtonAttribute::CannotBeToggledOff() const {
  return HasFlag(field_flag::kNoToggleToOff);
}
bool CVQZ_PDFFormRadioButtonAttribute::IsInUnison() const { return HasFlag(field_flag::kRadiosInUnison); }

// ---- Choices ----

CVQZ_PDFFormListCtrlAttribute::CVQZ_PDFFormListCtrlAttribute(const editors::FieldWidget& widget,
                                                             FieldType type)
    : CVQZ_PDFFormBaseAttribute(widget, type) {
  const CJXQPDF_Array* const options = IsValid() ? ToArray(widget.GetInherited("Opt")) : nullptr;
  // Only a string counts as a default here. An array, which a list box with multiple selection may
  // have, reads as empty text and leaves the index at -1.
  const CJXQPDF_Object* const default_value = widget.GetInherited("DV");
  const auto text_of = [](const CJXQPDF_Object* value) {
    return value && value->IsString() ? std::u16string(value->GetUnicodeText()) : std::u16string();
  };
  for (size_t i = 0; options && i < options->size(); ++i) {
    const CJXQPDF_Object* const entry = options->GetDirectObjectAt(i);
    const CJXQPDF_Array* const pair = ToArray(entry);
    // An entry is either a plain text or a pair of export value and label. The pair (DE)(Germany)
    // gives both; a plain (Germany) gives the label with an empty export value.
    options_.push_back(pair ? Option{text_of(pair->GetDirectObjectAt(0)), text_of(pair->GetDirectObjectAt(1))}
                            : Option{{}, text_of(entry)});
    // The default names an option by its export value, or by its label if it is a plain text.
    // Empty texts never match, or a missing "DV" would select an empty option. The first match
    // wins.
    const std::u16string& value = pair ? options_.back().export_value : options_.back().label;
    if (default_index_ < 0 && !value.empty() && value == text_of(default_value))
      default_index_ = static_cast<int>(i);
  }
}

bool CVQZ_PDFFormListCtrlAttribute::IsSorted() const { return HasFlag(kSortFlag); }
bool CVQZ_PDFFormListCtrlAttribute::CommitsOnSelection() const {
  return HasFlag(field_flag::kCommitOnSelection);
}
bool CVQZ_PDFFormComboBoxAttribute::IsEditable() const { return HasFlag(field_flag::kEditable); }
bool CVQZ_PDFFormListBoxAttribute::AllowsMultipleSelection() const {
  return HasFlag(field_flag::kMultiSelect);
}
bool CVQZ_PDFFormComboBoxAttribute::IsDoNotSpellCheck() const { return HasFlag(kDoNotSpellCheckFlag); }

// ---- Push buttons ----

CVQZ_PDFFormPushButtonAttribute::CVQZ_PDFFormPushButtonAttribute(const editors::FieldWidget& widget)
    : CVQZ_PDFFormBaseAttribute(widget, FieldType::PushButton) {
  // LoadFaces uses the control without a check, so it may run only on a valid object. If it fails,
  // some faces may be filled already.
  if (IsValid() && !LoadFaces()) Invalidate();
}

bool CVQZ_PDFFormPushButtonAttribute::LoadFaces() {
  constexpr int kCaptionOverIcon = 6;
  const CJXQPDF_FormControl& control = *GetFieldWidget().GetControl();
  const CJXQPDF_WidgetCharacteristics looks = control.GetCharacteristics();
  text_position_ = looks.GetTextPosition();
  // "TP" runs from 0, the caption alone, to 6, the caption laid over the icon. Anything else makes
  // the button one that cannot be edited.
  if (text_position_ < 0 || text_position_ > kCaptionOverIcon) return false;
  highlighting_ = control.FormControlGetHighlightingMode();
  // PDF gives Toggle the same meaning as Push, so callers meet only one of them.
  if (highlighting_ == HighlightingMode::Toggle) highlighting_ = HighlightingMode::Push;
  icon_fit_ = looks.GetIconFit();
  // The alignment says what share of the spare room lies left of and below the icon; 0.5 centres
  // it. The comparison also refuses NaN.
  const auto is_share = [](float value) { return value >= 0 && value <= 1; };
  const CJXQ_PointF alignment = icon_fit_.IconFitGetAlignment();
  if (!is_share(alignment.x) || !is_share(alignment.y)) return false;

  // The rows follow the order of the faces: at rest, pressed, under the mouse. Each has the key of
  // the caption and that of the icon.
  constexpr const char* kKeys[][2] = {{"CA", "I"}, {"AC", "IX"}, {"RC", "RI"}};
  for (size_t i = 0; i < faces_.size(); ++i) {
    faces_[i].caption = looks.WidgetCharacteristicsGetCaption(kKeys[i][0]);
    const CJXQPDF_Stream* const icon = looks.GetIcon(kKeys[i][1]);
    // A face without an icon is fine, but one whose icon yields no picture fails the button below.
    if (!icon) continue;
    faces_[i].icon = LoadIcon(*GetFieldWidget().GetDocument(), *icon);
    if (!faces_[i].icon) return false;
  }
  return true;
}

// Picks the class by the type of the widget. Each class hands its own type to the base class, so a
// case and its class must agree.
std::unique_ptr<CVQZ_PDFFormBaseAttribute> editors::MakeFieldAttribute(const FieldWidget& widget) {
  switch (widget.GetType()) {
    case FieldType::PushButton:
      return std::make_unique<CVQZ_PDFFormPushButtonAttribute>(widget);
    case FieldType::CheckBox:
      return std::make_unique<CVQZ_PDFFormCheckBoxAttribute>(widget);
    case FieldType::RadioButton:
      return std::make_unique<CVQZ_PDFFormRadioButtonAttribute>(widget);
    case FieldType::ComboBox:
      return std::make_unique<CVQZ_PDFFormComboBoxAttribute>(widget);
    case FieldType::ListBox:
      return std::make_unique<CVQZ_PDFFormListBoxAttribute>(widget);
    case FieldType::Text:
      return std::make_unique<CVQZ_PDFFormTextFieldAttribute>(widget);
    default:
      return nullptr;
  }
}
