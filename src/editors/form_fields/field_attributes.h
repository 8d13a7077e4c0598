#pragma once

// The properties of a form field as a dialog shows them for one of its widgets. They are read once; every
// setter writes at once, and the widget gets its new look. Setters return false, and change nothing, for what
// the field cannot have, and if somebody else has changed it meanwhile.
//
//   const auto attribute = editors::MakeFieldAttribute(widget);
//   if (attribute && attribute->IsValid()) attribute->SetBorderWidth(2);

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "editors/form_fields/field_actions.h"
#include "editors/form_fields/field_widget.h"
#include "graphics/bitmap/fwd.h"
#include "pdf/form/model/form_control.h"

namespace pdf {
struct TextLookChange;
}

namespace editors {

enum class DisplayMode { Visible = 0, Hidden = 1, NotPrinted = 2, PrintedOnly = 3 };
enum class FieldBorder { Solid = 0, Dashed, Beveled, Inset, Underline };

}  // namespace editors

// Colours are 0xRRGGBB.
class CVQZ_PDFFormBaseAttribute {
 public:
  CVQZ_PDFFormBaseAttribute(editors::FieldWidget widget, pdf::FieldType type);
  CVQZ_PDFFormBaseAttribute(const CVQZ_PDFFormBaseAttribute&) = delete;
  CVQZ_PDFFormBaseAttribute& operator=(const CVQZ_PDFFormBaseAttribute&) = delete;
  virtual ~CVQZ_PDFFormBaseAttribute() = default;

  pdf::FieldType GetFieldType() const { return type_; }
  // Returns false for a field that cannot be edited so, and after its name has changed: then a new object is
  // needed.
  bool IsValid() const { return is_valid_ && widget_.GetControl(); }
  bool IsNameChanged() const { return is_name_changed_; }

  // Both say in `conflict` whether another field, or a group of fields, has the name. A field of the same
  // type is joined.
  bool CheckFieldName(std::u16string_view name, bool& conflict) const;
  // With `force` the name may be the present one: a separate field of that name is joined then too.
  bool SetFieldName(std::u16string_view name, bool& conflict, bool force = false);
  const std::u16string& GetFieldName() const { return name_; }

  bool SetToolTip(std::u16string_view tip);
  const std::u16string& GetToolTip() const { return tool_tip_; }
  bool SetDisplayMode(editors::DisplayMode mode);
  editors::DisplayMode GetDisplayMode() const { return display_mode_; }
  bool SetReadOnly(bool on);
  bool IsReadOnly() const;
  bool SetRequired(bool on);
  bool IsRequired() const;
  bool SetNoExport(bool on);
  bool IsNoExport() const;

  bool SetBorderWidth(float width);
  float GetBorderWidth() const { return border_width_; }
  bool SetBorderStyle(editors::FieldBorder style);
  editors::FieldBorder GetBorderStyle() const { return border_style_; }
  // Nothing stands for no colour.
  bool SetBorderColor(std::optional<uint32_t> color) { return SetColor("BC", color, border_color_); }
  std::optional<uint32_t> GetBorderColor() const { return border_color_; }
  bool SetFillColor(std::optional<uint32_t> color) { return SetColor("BG", color, fill_color_); }
  std::optional<uint32_t> GetFillColor() const { return fill_color_; }
  bool SetTextColor(uint32_t color);
  uint32_t GetTextColor() const { return text_color_; }

  bool SetAlignment(int alignment);  // 0 left, 1 centre, 2 right; of text fields only
  int GetAlignment() const { return alignment_; }
  bool SetRotation(int degrees);  // 0, 90, 180 or 270, as the reader sees it
  int GetRotation() const;

  // Check boxes and radio buttons refuse it. The size 0 is what fits.
  bool SetFontSize(float size);
  float GetFontSize() const { return font_size_; }
  bool SetFontName(std::u16string_view name);
  const std::u16string& GetFontName() const { return font_name_; }

 protected:
  const editors::FieldWidget& GetFieldWidget() const { return widget_; }
  bool HasFlag(int flag) const { return (field_flags_ & flag) != 0; }
  bool SetFieldFlag(int flag, bool on);
  void Invalidate() { is_valid_ = false; }
  bool IsCheckable() const;

 private:
  bool Load();
  void LoadBorder(const CJXQPDF_Dictionary& widget);
  void KeepDrawnFrame();  // before a change after which the widget is drawn anew
  bool LoadTextLook();
  bool SetColor(std::string_view key, std::optional<uint32_t> color, std::optional<uint32_t>& held);
  bool StoreTextLook(const pdf::TextLookChange& change);

  editors::FieldWidget widget_;
  const pdf::FieldType type_;
  bool is_valid_ = false;
  bool is_name_changed_ = false;

  std::u16string name_, tool_tip_;
  int annotation_flags_ = 0, field_flags_ = 0;
  editors::DisplayMode display_mode_ = editors::DisplayMode::Visible;
  float border_width_ = 1;
  editors::FieldBorder border_style_ = editors::FieldBorder::Solid;
  std::optional<uint32_t> border_color_, fill_color_;
  uint32_t text_color_ = 0;
  int alignment_ = 0;
  int rotation_ = 0;  // as stored
  std::string font_key_;
  std::u16string font_name_;
  float font_size_ = 12;
};

// The three actions of a field that is typed into.
struct FieldActions {
  explicit FieldActions(const editors::FieldWidget& widget)
      : keystroke(widget), format(widget), validate(widget) {}

  CVQZ_PDFFormFieldActionKeyStrokeAttribute keystroke;
  CVQZ_PDFFormFieldActionFormatAttribute format;
  CVQZ_PDFFormFieldActionValidateAttribute validate;
};

class CVQZ_PDFFormTextFieldAttribute final : public CVQZ_PDFFormBaseAttribute {
 public:
  explicit CVQZ_PDFFormTextFieldAttribute(const editors::FieldWidget& widget);

  // A value that was the default goes with it.
  bool SetDefaultValue(std::u16string_view text);
  const std::u16string& GetDefaultValue() const { return default_value_; }
  bool SetMaxLength(int length);  // 0: no limit
  int GetMaxLength() const { return max_length_; }

  bool SetMultiline(bool on);
  bool IsMultiline() const;
  bool SetPassword(bool on);
  bool IsPassword() const;
  bool SetFileSelect(bool on);
  bool IsFileSelect() const;
  bool SetDoNotSpellCheck(bool on);
  bool IsDoNotSpellCheck() const;
  bool SetDoNotScroll(bool on);
  bool IsDoNotScroll() const;
  bool SetComb(bool on);
  bool IsComb() const;
  bool SetRichText(bool on);
  bool IsRichText() const;

  FieldActions actions;

 private:
  std::u16string default_value_;
  int max_length_ = 0;
};

enum class CheckStyle { Check = 0, Cross, Circle, Square, Diamond, Star };

// The properties of check boxes and radio buttons.
class CVQZ_PDFFormCheckCtrlAttribute : public CVQZ_PDFFormBaseAttribute {
 public:
  CVQZ_PDFFormCheckCtrlAttribute(const editors::FieldWidget& widget, pdf::FieldType type);

  CheckStyle GetCheckStyle() const { return check_style_; }
  bool IsOnByDefault() const { return is_on_by_default_; }
  const std::u16string& GetExportValue() const { return export_value_; }

 private:
  CheckStyle check_style_;
  bool is_on_by_default_ = false;
  std::u16string export_value_;
};

class CVQZ_PDFFormCheckBoxAttribute final : public CVQZ_PDFFormCheckCtrlAttribute {
 public:
  explicit CVQZ_PDFFormCheckBoxAttribute(const editors::FieldWidget& widget)
      : CVQZ_PDFFormCheckCtrlAttribute(widget, pdf::FieldType::CheckBox) {}
};

class CVQZ_PDFFormRadioButtonAttribute final : public CVQZ_PDFFormCheckCtrlAttribute {
 public:
  explicit CVQZ_PDFFormRadioButtonAttribute(const editors::FieldWidget& widget)
      : CVQZ_PDFFormCheckCtrlAttribute(widget, pdf::FieldType::RadioButton) {}

  bool CannotBeToggledOff() const;
  bool IsInUnison() const;
};

// The properties of combo boxes and list boxes.
class CVQZ_PDFFormListCtrlAttribute : public CVQZ_PDFFormBaseAttribute {
 public:
  struct Option {
    std::u16string export_value;  // may be empty
    std::u16string label;
  };

  CVQZ_PDFFormListCtrlAttribute(const editors::FieldWidget& widget, pdf::FieldType type);

  const std::vector<Option>& GetOptions() const { return options_; }
  int GetDefaultIndex() const { return default_index_; }  // -1: none
  bool IsSorted() const;
  bool CommitsOnSelection() const;

 private:
  std::vector<Option> options_;
  int default_index_ = -1;
};

class CVQZ_PDFFormComboBoxAttribute final : public CVQZ_PDFFormListCtrlAttribute {
 public:
  explicit CVQZ_PDFFormComboBoxAttribute(const editors::FieldWidget& widget)
      : CVQZ_PDFFormListCtrlAttribute(widget, pdf::FieldType::ComboBox), actions(widget) {}

  bool IsEditable() const;
  bool IsDoNotSpellCheck() const;

  FieldActions actions;
};

class CVQZ_PDFFormListBoxAttribute final : public CVQZ_PDFFormListCtrlAttribute {
 public:
  explicit CVQZ_PDFFormListBoxAttribute(const editors::FieldWidget& widget)
      : CVQZ_PDFFormListCtrlAttribute(widget, pdf::FieldType::ListBox) {}

  bool AllowsMultipleSelection() const;
};

class CVQZ_PDFFormPushButtonAttribute final : public CVQZ_PDFFormBaseAttribute {
 public:
  // At rest, while it is pressed, and under the mouse.
  struct Face {
    std::u16string caption;
    std::shared_ptr<CJXQ_DIBitmap> icon;  // null without one; DIB_Argb32
  };

  explicit CVQZ_PDFFormPushButtonAttribute(const editors::FieldWidget& widget);

  int GetTextPosition() const { return text_position_; }  // "TP"
  HighlightingMode GetHighlightingMode() const { return highlighting_; }
  const CJXQPDF_IconFitDict& GetIconFit() const { return icon_fit_; }
  const std::array<Face, 3>& GetFaces() const { return faces_; }

 private:
  bool LoadFaces();

  int text_position_ = 0;
  HighlightingMode highlighting_ = HighlightingMode::Invert;
  CJXQPDF_IconFitDict icon_fit_;
  std::array<Face, 3> faces_;
};

namespace editors {

// Returns null for a signature, and for what is no field. The object may be invalid.
std::unique_ptr<CVQZ_PDFFormBaseAttribute> MakeFieldAttribute(const FieldWidget& widget);

}  // namespace editors
