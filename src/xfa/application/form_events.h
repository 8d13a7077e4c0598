#pragma once

// A form in use: runs what its nodes do at an event, and then whatever has to follow, calculations first.

#include <functional>
#include <utility>
#include <vector>

#include "xfa/application/form_rows.h"
#include "xfa/fields/form_view.h"
#include "xfa/text/reading_host.h"

namespace xfa {

using PdfValues = std::vector<std::pair<CXFA_Node*, CJXQ_WideString>>;  // by the form's own fields

class FormEvents final : public ReadingHost {
 public:
  // The providers may be null.
  FormEvents(IJXQ_Edit_FontMap& fonts, IXFA_DocProvider* document, IXFA_AppProvider* application)
      : ReadingHost(fonts), document_(document), application_(application) {}

  // Must be called before anything else.
  void Attach(XfaDocument& form);
  // Must be called before the form goes.
  void Detach() { view_.reset(); }

  // Does what is due when a form is opened. Its first layout lies in the middle of it. `pdf_values` are those
  // of PDF fields over the form's own: another program may have filled in them alone.
  void Open(const PdfValues& pdf_values = {});
  // Commits what the user has entered. False if the form refuses the value. The form has followed what
  // `was_typed` key by key.
  bool EnterValue(CXFA_Node& field, CJXQ_WideView value, ValueKind kind, bool was_typed = false);
  // Brings back rows and raw values that the user and scripts had changed together.
  void RestoreState(const FormRows& rows, std::vector<std::pair<CXFA_Node*, CJXQ_WideString>> values);
  // Takes another value of the PDF field that lies over this one: a text as it is edited or shown, what a
  // mark that is on stands for, or a line for each choice. Numbers may be plain instead. False if the field
  // has no use for it.
  bool TakePdfValue(CXFA_Node& field, CJXQ_WideView value, bool is_plain = false);
  // A calculated field has another value, which may be its result, or have been typed over it.
  void CompareWithResult(CXFA_Node& field);
  // Does all that happens when the user goes to a field, gives it this raw value, and leaves it. False if the
  // field cannot have the value.
  bool Fill(CXFA_Node& field, CJXQ_WideView value);
  // A click of the user: on a button, or on a mark, which then changes its state.
  void Click(CXFA_Node& field);
  // The events of which xfa.event tells more. Scripts may change what it says.
  int RunEvent(CXFA_Node& node, Event& event, bool recursive = false);
  CXFA_FormDocView& GetView() { return *view_; }

  // This is called with a field or other container that looks different now.
  std::function<void(CXFA_Node& node)> on_changed = {};
  // The same, for one that may be filled in or seen now, with all in it, or no longer.
  std::function<void(CXFA_Node& container)> on_use_changed = {};
  std::function<void()> on_settled = {};  // calculations and layout have caught up
  // Null for no field. False if it is on no page: a row that a script has added gets there when the event has
  // settled, and is then asked for once more.
  std::function<bool(CXFA_Node* node)> on_focus_wanted = {};
  std::function<void(CXFA_Node& field)> on_list_wanted = {};

  int RunEvent(CXFA_Node& node, EventType type, bool recursive, CXFA_Node* except) override;
  void InitializeNode(CXFA_Node& node) override;
  void OnNodeReady(CXFA_Node& node) override;
  void AddToCalculation(CXFA_Node& node) override;
  void OnSubformIndexChanged(CXFA_Node& subform) override;
  bool RunBreakScript(CXFA_Node& script, CXFA_Node& container) override;
  void OnValueChanged(CXFA_Node& node, XfaAttribute, CXFA_Node& part, CXFA_Node& owner) override;
  void OnChildAdded(CXFA_Node&, CXFA_Node& child) override { MarkRowsChanged(child); }
  void OnChildRemoved(CXFA_Node&, CXFA_Node& child) override { MarkRowsChanged(child); }
  void OnListItemAdded(CXFA_Node& field, CJXQ_WideView, CJXQ_WideView, int) override {
    TellListChanged(field);
  }
  void OnListItemRemoved(CXFA_Node& field, int) override { TellListChanged(field); }
  void OnFormRebuilt(CXFA_Node& form) override;
  void ResetData(CXFA_Node* node) override;
  CXFA_Node* GetFocusedNode() const override { return focused_; }
  void SetFocusedNode(CXFA_Node* node) override;
  void OpenDropDownList(CXFA_Node& field) override {
    if (on_list_wanted) on_list_wanted(field);
  }
  IXFA_DocProvider* GetDocProvider() const override { return document_; }
  IXFA_AppProvider* GetAppProvider() const override { return application_; }

  // The user has moved on.
  void TakeFocus(CXFA_Node* node) { focused_ = node; }

 private:
  class Scope;

  void Settle();
  void LayOutChanged();
  void MarkRowsChanged(const CXFA_Node& node);
  void TellListChanged(CXFA_Node& field);
  void RunDueCalculations();
  void ResetField(CXFA_Node& field);
  void FocusAwaitedNode();

  IXFA_DocProvider* const document_;
  IXFA_AppProvider* const application_;
  XfaDocument* form_ = nullptr;
  std::unique_ptr<CXFA_FormDocView> view_;
  void InitializeNewPages();
  std::vector<CXFA_Node*> new_pages_;  // since the last layout, whose scripts have not run
  std::vector<CXFA_Node*> changed_;    // fields whose values others may calculate with
  bool have_rows_changed_ = false;     // that calculations may go through
  CXFA_Node* focused_ = nullptr;
  CXFA_Node* awaited_ = nullptr;  // which gets the focus as soon as it is on a page
  int depth_ = 0;                 // of events within events
  bool is_laying_out_ = false;
};

}  // namespace xfa
