#pragma once

// The form of a document that is being filled in. It hears of every change of a field, runs the scripts that
// belong to it, and brings the widgets up to date.

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "base/bytes.h"
#include "base/wide_string.h"
#include "pdf/core/navigation/actions.h"
#include "pdf/core/objects/fwd.h"
#include "pdf/form/model/field_type.h"
#include "pdf/form/model/form_notify.h"
#include "pdf/interaction/script_host.h"
#include "pdf/sdk/fwd.h"

class CPDFSDK_InterForm final : public CJXQPDF_FormNotify {
 public:
  explicit CPDFSDK_InterForm(CPDFSDK_FormFillDoc& document);
  CPDFSDK_InterForm(const CPDFSDK_InterForm&) = delete;
  CPDFSDK_InterForm& operator=(const CPDFSDK_InterForm&) = delete;
  ~CPDFSDK_InterForm() override;

  CPDFSDK_FormFillDoc& GetDocument() const { return document_; }
  CJXQPDF_InterForm& GetInterForm() const { return *form_; }

  // ---- Widgets; only pages in use have any ----
  void AddControlMapping(const CJXQPDF_FormControl& control, CPDFSDK_Widget& widget);
  void RemoveControlMapping(const CPDFSDK_Widget& widget);
  CPDFSDK_Widget* GetWidget(const CJXQPDF_FormControl* control) const;
  std::vector<CPDFSDK_Widget*> GetWidgetsByName(std::u16string_view full_name) const;
  std::vector<CPDFSDK_Widget*> GetFieldWidgets(const CJXQPDF_FormField& field) const;

  // A text stands for the field's value, for example formatted.
  void ResetFieldAppearances(CJXQPDF_FormField& field, std::optional<std::u16string_view> text,
                             bool value_changed);
  void InvalidateField(const CJXQPDF_FormField& field);
  // The XFA field below it, if there is one, gets its value.
  void SyncToXfa(const CJXQPDF_FormField& field);

  // ---- Highlights, as 0xRRGGBB. Unknown stands for all types. ----
  void EnableAllHighlights() { highlighted_.fill(true); }
  bool IsHighlighted(pdf::FieldType type) const { return highlighted_[static_cast<size_t>(type)]; }
  void SetHighlightAlpha(uint8_t alpha) { highlight_alpha_ = alpha; }
  uint8_t GetHighlightAlpha() const { return highlight_alpha_; }
  void SetFieldHighlightColor(uint32_t color, pdf::FieldType type) { SetColor(colors_, color, type); }
  void SetRequiredHighlightColor(uint32_t color, pdf::FieldType type) {
    SetColor(required_colors_, color, type);
  }
  uint32_t GetHighlightColor(pdf::FieldType type) const;
  uint32_t GetRequiredHighlightColor(pdf::FieldType type) const;

  // ---- Scripts, in pdf/form/actions/field_scripts.cpp. A field without one accepts everything. ----
  void SetCalculateEnabled(bool enabled) { calculates_ = enabled; }
  bool IsCalculateEnabled() const { return calculates_; }
  void RunCalculateScripts(CJXQPDF_FormField* source);
  struct FormattedText {
    CJXQ_WideString text;
    bool is_formatted = false;  // by a script
  };
  FormattedText RunFormatScript(CJXQPDF_FormField& field, int commit_key = 0);
  bool RunKeystrokeScript(CJXQPDF_FormField& field, std::u16string_view value);
  bool RunValidateScript(CJXQPDF_FormField& field, std::u16string_view value);

  // ---- Actions, in pdf/form/actions/form_actions.cpp and form_submission.cpp ----
  std::vector<CJXQPDF_FormField*> GetFieldsFromObjects(const std::vector<CJXQPDF_Object*>& objects) const;
  bool DoHideAction(const CJXQPDF_Dictionary& action);  // false if there was nothing to hide or to show
  void DoNamedAction(const CJXQPDF_Dictionary& action);
  bool DoResetFormAction(const CJXQPDF_Dictionary& action);
  bool DoSubmitFormAction(const CJXQPDF_Dictionary& action);
  void RequestHostPrint();

  enum class SubmitAs { Fdf, UrlEncoded, Xfdf };
  bool SubmitFields(std::u16string_view url, const std::vector<CJXQPDF_FormField*>& fields,
                    bool all_but_these, SubmitAs format);
  bool Send(base::ByteSpan data, std::u16string_view url);  // false if that is not permitted
  std::optional<std::string> ExportFormToFDFText();
  // Returns nothing for an FDF without fields. What is no FDF comes back as it is.
  static std::optional<std::string> FDFToURLEncodedData(std::string_view data);
  // An icon for a button from a picture that the user has chosen; null if it cannot be read.
  CJXQPDF_Stream* CreateIconFromImageFile(const std::string& path);

  // Its value was put back, together with all that had changed with it: no script judges or calculates.
  void ShowRestoredValue(CJXQPDF_FormField& field);

  // ---- What the fields report ----
  void OnValueChanging(const CJXQPDF_FormField& field) override;
  bool BeforeValueChange(CJXQPDF_FormField& field, std::u16string_view value) override;
  bool BeforeSelectionChange(CJXQPDF_FormField& list, std::u16string_view value) override;
  void AfterValueChange(CJXQPDF_FormField& field, int cause) override;
  void AfterSelectionChange(CJXQPDF_FormField& list) override;
  void AfterCheckedStatusChange(CJXQPDF_FormField& buttons, const std::vector<bool>& before) override;
  void AfterFormReset(CJXQPDF_InterForm& form) override;
  // What the changes ask to be calculated is calculated once, when all are done.
  void ChangeTogether(const std::function<void()>& change) override;
  void AfterFormImportData(CJXQPDF_InterForm& form) override { AfterFormReset(form); }

 private:
  static constexpr size_t kTypes = 8;
  using Colors = std::array<uint32_t, kTypes>;

  static void SetColor(Colors& colors, uint32_t color, pdf::FieldType type);
  // Runs for values that scripts and imports set; CFFL_IFormFiller::RunCommitAction does it for typed ones.
  bool RunCommitScript(CJXQPDF_FormField& field, pdf::Trigger trigger, std::u16string_view value);
  void RenewAppearance(CJXQPDF_FormControl& control);
  void AskForMissingValue(const CJXQPDF_FormField& field);
  void DrawValuesLeftToReaders(const CJXQPDF_FormField& changing);
  void ShowValue(CJXQPDF_FormField& field);  // of a text field or combo box

  CPDFSDK_FormFillDoc& document_;
  std::unique_ptr<CJXQPDF_InterForm> form_;
  std::unordered_map<const CJXQPDF_Dictionary*, CPDFSDK_Widget*> widgets_;  // by the widgets' dictionaries
  bool calculates_ = true;
  bool is_calculating_ = false;
  bool is_changing_together_ = false, is_calculation_due_ = false;
  bool has_drawn_values_ = false;  // that the form had left to its readers

  uint8_t highlight_alpha_ = 0;
  std::array<bool, kTypes> highlighted_{};
  Colors colors_{}, required_colors_{};
};
