#pragma once

#include "pdf/form/appearance/rich_field_text.h"
#include "pdf/form/controls/control.h"
#include "pdf/form/filler/field_filler.h"
#include "pdf/form/fonts/field_font_map.h"

class CPWL_EditCtrl;

namespace pdf {

// What text fields, combo boxes and list boxes have in common: text in the field's font.
class TypedFieldFiller : public CFFL_FormFiller, private IPWL_FocusHandler {
 public:
  TypedFieldFiller(CPDFDoc_Environment& environment, CPDFSDK_Widget& widget);

  bool OnKeyDown(int key, EventFlags flags) override;
  bool OnChar(char32_t character, EventFlags flags) override;
  void ApplyActionRecord(CPDFSDK_ViewPage& view, Trigger trigger,
                         const CPDFSDK_FieldActionData& data) override;
  CPWL_Wnd* RebuildWindow(CPDFSDK_ViewPage& view, bool keep_typed_value) override;

 protected:
  CPWL_CreateParams BuildCreateParams() override;
  CBA_FontMap& GetFonts() { return fonts_; }
  bool HasFieldFlag(int flag) const;
  // Escape gives up what was typed. Returns whether there was anything.
  bool GiveUp(CPDFSDK_ViewPage& view);
  // Edits the field again, from the end of its text. False if its page is gone.
  bool BeginAgain(EventFlags flags);
  // Returns whether the typed text finds a full field. Deleting needs no room, and replacing a selection
  // makes some.
  static bool HasNoRoom(const CPWL_EditCtrl& edit, const CPDFSDK_FieldActionData& data);

 private:
  void OnSetFocus(CPWL_Wnd& control) override;
  void OnKillFocus(CPWL_Wnd& control) override;

  CBA_FontMap fonts_;
};

// Returns whether it is a text field in which a script formats a date. Such a field gets a calendar.
bool IsDateField(const CPDFSDK_Widget& widget);

}  // namespace pdf

class CFFL_TextField final : public pdf::TypedFieldFiller {
 public:
  using TypedFieldFiller::TypedFieldFiller;

  bool OnChar(char32_t character, pdf::EventFlags flags) override;
  void FillActionRecord(CPDFSDK_ViewPage& view, pdf::Trigger trigger, CPDFSDK_FieldActionData& data) override;
  void KeepState(CPDFSDK_ViewPage& view) override;
  void RestoreKeptState(CPDFSDK_ViewPage& view) override;
  bool HasText(const CPDFSDK_ViewPage& view) const { return GetEditCharCount(view) > 0; }

 protected:
  CPWL_CreateParams BuildCreateParams() override;
  std::unique_ptr<CPWL_Wnd> MakeWindow(const CPWL_CreateParams& params, CPDFSDK_ViewPage& view) override;
  bool HasUnsavedChange(CPDFSDK_ViewPage& view) override;
  bool NeedsQuietSave(CPDFSDK_ViewPage& view) override;
  void StoreData(CPDFSDK_ViewPage& view, bool page_closes) override;

 private:
  struct {
    int selection_start = 0, selection_end = 0;
    CJXQ_WideString text;
    std::optional<pdf::RichFieldText> rich_text = std::nullopt;
  } kept_;
};
