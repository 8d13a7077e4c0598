#pragma once

// The scripts of a whole form: its fields' controllers, and the calculations and validations that are due.

#include <memory>
#include <unordered_map>
#include <vector>

#include "xfa/fields/field_controller.h"

class CXFA_FormDocView {
 public:
  explicit CXFA_FormDocView(XfaDocument& document) : document_(document) {}
  virtual ~CXFA_FormDocView();
  CXFA_FormDocView(const CXFA_FormDocView&) = delete;
  CXFA_FormDocView& operator=(const CXFA_FormDocView&) = delete;

  XfaDocument& GetDocument() const { return document_; }
  // Makes the controller when first asked for it. Scripts that ask for the field's data get it too.
  CXFA_FieldController& GetController(CXFA_Node& node);

  // Does everything that a form does when it opens: initial scripts, calculations, events that say it is
  // ready.
  void OpenForm();
  bool IsOpen() const { return is_open_; }
  // All parts of the form have their places now: pages know their numbers.
  void OnLayoutReady();

  // Runs what the node, and with `recursive` all below it, does at this event; the innermost first. For
  // XfaNotifyHandler::RunEvent.
  int RunEvent(CXFA_Node& node, xfa::EventType type, bool recursive, const CXFA_Node* except = nullptr);

  void QueueValidate(CXFA_FieldController& controller);
  void QueueCalculate(CXFA_FieldController& controller);
  // No calculation can have read rows that are new, and so would not follow their values.
  void QueueAllCalculations();
  int RunCalculateQueue();
  int RunValidateQueue();
  // The calculations that read this node are due. For XfaNotifyHandler::OnValueChanged.
  void OnValueChanged(CXFA_Node& node);

  // Of required fields that are empty, by the validations that gather them. Whoever shows them clears them.
  std::vector<CJXQ_WideString> null_test_messages;

 protected:
  friend class CXFA_FieldController;
  virtual void RefreshWidgets(CXFA_FieldController&) {}  // its value was calculated

 private:
  std::vector<CXFA_Node*> GetCalculated() const;
  void SetReaders(CXFA_FieldController& reader, const std::vector<CXFA_Node*>& read);
  void QueueReaders(const CXFA_Node& node);
  // The event happens to `target`: the node itself, or what lies in it.
  int RunEventOf(CXFA_Node& node, xfa::EventType type, CXFA_Node& target);

  XfaDocument& document_;
  std::unordered_map<const CXFA_Node*, std::unique_ptr<CXFA_FieldController>> controllers_;
  std::unordered_map<const CXFA_Node*, std::vector<CXFA_FieldController*>> readers_;  // by field
  std::vector<CXFA_FieldController*> validate_queue_, calculate_queue_;
  bool is_calculating_ = false;
  bool is_open_ = false;
};
