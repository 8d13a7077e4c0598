#pragma once

#include <vector>

#include "pdf/form/filler/text_filler.h"

class CJXQ_ListCtrl;
class CPWL_ComboBox;
class CPWL_ListBox;

namespace pdf {

// Fields that are filled by choosing an option. Some want to be committed at once.
class ChoiceFiller : public TypedFieldFiller {
 public:
  using TypedFieldFiller::TypedFieldFiller;

  CPWL_Wnd* RebuildWindow(CPDFSDK_ViewPage& view, bool keep_typed_value) override;
  bool OnPointer(CPDFSDK_ViewPage& view, const PointerEvent& event) override;
  bool OnKeyDown(int key, EventFlags flags) override;
  bool OnChar(char32_t character, EventFlags flags) override;

 protected:
  virtual CJXQ_ListCtrl* FindOptions(const CPDFSDK_ViewPage& view) const = 0;

 private:
  void CommitOnSelect(CPDFSDK_ViewPage& view, EventFlags flags);
};

}  // namespace pdf

class CFFL_ComboBox final : public pdf::ChoiceFiller {
 public:
  using ChoiceFiller::ChoiceFiller;

  void FillActionRecord(CPDFSDK_ViewPage& view, pdf::Trigger trigger, CPDFSDK_FieldActionData& data) override;
  void KeepState(CPDFSDK_ViewPage& view) override;
  void RestoreKeptState(CPDFSDK_ViewPage& view) override;

 protected:
  CPWL_CreateParams BuildCreateParams() override;
  std::unique_ptr<CPWL_Wnd> MakeWindow(const CPWL_CreateParams& params, CPDFSDK_ViewPage& view) override;
  bool HasUnsavedChange(CPDFSDK_ViewPage& view) override;
  void StoreData(CPDFSDK_ViewPage& view, bool page_closes) override;
  CJXQ_ListCtrl* FindOptions(const CPDFSDK_ViewPage& view) const override;

 private:
  CPWL_ComboBox* Find(const CPDFSDK_ViewPage& view) const;

  struct {
    int index = -1;
    int selection_start = 0, selection_end = 0;
    CJXQ_WideString text;
  } kept_;
};

class CFFL_ListBox final : public pdf::ChoiceFiller {
 public:
  using ChoiceFiller::ChoiceFiller;

  void FillActionRecord(CPDFSDK_ViewPage& view, pdf::Trigger trigger, CPDFSDK_FieldActionData& data) override;
  void KeepState(CPDFSDK_ViewPage& view) override;
  void RestoreKeptState(CPDFSDK_ViewPage& view) override;

 protected:
  CPWL_CreateParams BuildCreateParams() override;
  std::unique_ptr<CPWL_Wnd> MakeWindow(const CPWL_CreateParams& params, CPDFSDK_ViewPage& view) override;
  bool HasUnsavedChange(CPDFSDK_ViewPage& view) override;
  void StoreData(CPDFSDK_ViewPage& view, bool page_closes) override;
  CJXQ_ListCtrl* FindOptions(const CPDFSDK_ViewPage& view) const override;

 private:
  CPWL_ListBox* Find(const CPDFSDK_ViewPage& view) const;
  std::vector<int> ShownSelection(const CPDFSDK_ViewPage& view) const;

  std::vector<int> kept_;
};
