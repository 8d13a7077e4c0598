#pragma once

// PDF fields that lie over an XFA form, and the form's own fields, kept in step: what the user does to the
// former runs the scripts of the latter, and what these change shows in the PDF fields.

#include <functional>
#include <map>
#include <optional>
#include <set>
#include <unordered_map>
#include <vector>

#include "pdf/form/widgets/xfa_widget.h"
#include "xfa/application/form_events.h"

namespace xfa {

class FieldCounterparts;
class ReadForm;

// Returns what has been filled into the PDF fields over the form's own.
PdfValues ReadPdfValues(CJXQPDF_Document& pdf, ReadForm& form);

class FieldCounterpart final : public pdf::XfaWidget {
 public:
  FieldCounterpart(CXFA_Node& node, FieldCounterparts& all) : node_(node), all_(all) {}

  std::optional<CJXQ_WideString> GetValue(const CJXQPDF_FormField& field, bool as_shown) const override;
  std::optional<CJXQ_WideString> GetTextToEdit(const CJXQPDF_FormField& field) const override;
  pdf::TextPlacement GetTextPlacement() const override;
  CJXQ_WideString GetNextField() const override;
  void TakeValueOf(const CJXQPDF_FormField& field) override;
  void OnAllRestored() override;
  void TellInvalid() override;
  bool HandleEvent(pdf::Trigger trigger, CPDFSDK_FieldActionData& data) override;

 private:
  CXFA_Node& node_;
  FieldCounterparts& all_;
  std::optional<CJXQ_WideString> taken_;  // the PDF field's value; nothing if the form has no use for it
};

class FieldCounterparts {
 public:
  // Takes a form that is open. Its present values are not told: the PDF fields stay as they were saved.
  FieldCounterparts(ReadForm& form, IXFA_DocProvider& document);

  // Returns null if there is none. `mark` chooses one of a group, by what it stands for.
  FieldCounterpart* Find(CJXQ_WideView full_name, CJXQ_WideView mark);
  // A program fills in the PDF field over this one, in `fill`. Its value is plain, not as people type it, and
  // it stays, unless the form puts it right at once.
  void Fill(CJXQ_WideView full_name, const std::function<void()>& fill);
  bool HaveChanged() const { return have_changed_; }  // since the form was opened
  // The members of a group are one PDF field.
  CJXQ_WideString GetPdfFieldName(CXFA_Node& field) const;

  // The form's events are reported to these.
  void OnChanged(CXFA_Node& node) { changed_.push_back(&node); }
  void OnUseChanged(CXFA_Node& container) { used_otherwise_.push_back(&container); }
  void OnSettled();

 private:
  friend class FieldCounterpart;

  bool TakeValue(CXFA_Node& node, CJXQ_WideView value);  // false if the form has no use for it
  void TellValue(CXFA_Node& node);
  void TellUse(CXFA_Node& field);

  ReadForm& form_;
  IXFA_DocProvider& document_;
  std::map<const CXFA_Node*, FieldCounterpart> counterparts_;
  std::unordered_map<const CXFA_Node*, CJXQ_WideString> known_;  // raw values that the PDF fields have
  std::vector<CXFA_Node*> changed_;
  std::vector<CXFA_Node*> used_otherwise_;
  const CXFA_Node* taking_ = nullptr;
  const CXFA_Node* telling_ = nullptr;
  const CXFA_Node* filling_ = nullptr;
  const CXFA_Node* leaving_ = nullptr;
  std::set<const CXFA_Node*> kept_;  // which keep their values
  bool have_changed_ = false;
};

}  // namespace xfa
