#pragma once

// What a field does with what is typed: its keystroke, format and validation scripts, as far as a dialog
// knows them. A number format, for example, is a call of AFNumber_Format.

#include <array>
#include <optional>
#include <string>
#include <string_view>

#include "editors/form_fields/field_widget.h"
#include "pdf/core/navigation/actions.h"

namespace editors {

enum class FormatCategory { None = 0, Number, Percent, Date, Time, Special, Script };
enum class ValidateCategory { None = 0, Range, Script };

enum class CurrencyPlace { BeforeWithBlank = 0, Before = 1, BehindWithBlank = 2, Behind = 3 };

struct NumberFormat {
  int decimals = 2;              // 0 to 10
  int separator_style = 0;       // 0 to 4
  int negative_style = 0;        // 0 to 3
  std::u16string currency = {};  // up to five characters
  CurrencyPlace place = CurrencyPlace::Before;

  bool operator==(const NumberFormat&) const = default;
};

struct PercentFormat {
  int decimals = 0;
  int separator_style = 0;

  bool operator==(const PercentFormat&) const = default;
};

struct SpecialFormat {
  int kind = 0;              // 0 to 3; 4 for a mask
  std::u16string mask = {};  // of keystrokes only

  bool operator==(const SpecialFormat&) const = default;
};

}  // namespace editors

class CVQZ_PDFFormFieldActionBaseAttribute {
 public:
  CVQZ_PDFFormFieldActionBaseAttribute(editors::FieldWidget widget, pdf::Trigger trigger)
      : widget_(std::move(widget)), trigger_(trigger) {}
  virtual ~CVQZ_PDFFormFieldActionBaseAttribute() = default;

  bool HasAction() const { return GetAction() != nullptr; }
  // Returns true also if there is none.
  virtual bool RemoveAction();
  // Returns nothing for an action without a script.
  std::optional<std::u16string> GetScript() const;

 protected:
  const editors::FieldWidget& GetFieldWidget() const { return widget_; }
  CJXQPDF_Dictionary* GetAction() const;
  // Returns false, and changes nothing, where the field has an action that is no script.
  bool SetActionScript(std::u16string_view script);

 private:
  editors::FieldWidget widget_;
  pdf::Trigger trigger_;
};

class CVQZ_PDFFormFieldActionValidateAttribute final : public CVQZ_PDFFormFieldActionBaseAttribute {
 public:
  explicit CVQZ_PDFFormFieldActionValidateAttribute(editors::FieldWidget widget)
      : CVQZ_PDFFormFieldActionBaseAttribute(std::move(widget), pdf::Trigger::Validate) {}

  std::optional<editors::ValidateCategory> ClassifyValidateScript() const;
};

// Setters return false, and change nothing, for what the field cannot have; getters nothing for another
// category.
class CVQZ_PDFFormFieldActionKFAttribute : public CVQZ_PDFFormFieldActionBaseAttribute {
 public:
  bool RemoveAction() override;
  std::optional<editors::FormatCategory> GetCategory() const;

  bool SetNumber(const editors::NumberFormat& format);
  std::optional<editors::NumberFormat> GetNumber() const;
  bool SetPercent(const editors::PercentFormat& format);
  std::optional<editors::PercentFormat> GetPercent() const;
  bool SetDate(std::u16string_view picture);
  std::optional<std::u16string> GetDate() const;
  bool SetTime(std::u16string_view picture);
  std::optional<std::u16string> GetTime() const;
  bool SetSpecial(const editors::SpecialFormat& format);
  std::optional<editors::SpecialFormat> GetSpecial() const;
  bool SetScript(std::u16string_view script);

 protected:
  struct Functions {
    std::string_view number, percent, date, time, picture_time, special, mask;
    bool has_numbered_times = false;  // `time` takes the number of a usual picture
  };
  CVQZ_PDFFormFieldActionKFAttribute(editors::FieldWidget widget, pdf::Trigger trigger,
                                     const Functions& functions)
      : CVQZ_PDFFormFieldActionBaseAttribute(std::move(widget), trigger), functions_(functions) {}

 private:
  bool AcceptsFormats() const;
  bool DropRangeValidation();
  bool StoreFormat(std::u16string_view script, bool keeps_range);

  const Functions& functions_;
};

class CVQZ_PDFFormFieldActionFormatAttribute final : public CVQZ_PDFFormFieldActionKFAttribute {
 public:
  explicit CVQZ_PDFFormFieldActionFormatAttribute(editors::FieldWidget widget);
};

class CVQZ_PDFFormFieldActionKeyStrokeAttribute final : public CVQZ_PDFFormFieldActionKFAttribute {
 public:
  explicit CVQZ_PDFFormFieldActionKeyStrokeAttribute(editors::FieldWidget widget);
};
