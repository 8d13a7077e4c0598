#pragma once

// The scripts of one form, seen from outside of the script engine.

#include <vector>

#include "base/wide_string.h"
#include "xfa/formcalc/value.h"
#include "xfa/fwd.h"
#include "xfa/model/schema_ids.h"
#include "xfa/som/som_resolver.h"

namespace xfa {

enum class ScriptType { kFormCalc, kJavaScript, kNone };

// Numbers that the host knows too.
enum class EventType {
  kClick = 0,
  kChange = 1,
  kDocClose = 2,
  kDocReady = 3,
  kEnter = 4,
  kExit = 5,
  kFull = 6,
  kIndexChange = 7,
  kInitialize = 8,
  kMouseDown = 9,
  kMouseEnter = 10,
  kMouseExit = 11,
  kMouseUp = 12,
  kPostOpen = 14,
  kPostPrint = 15,
  kPostSave = 16,
  kPostSign = 17,
  kPostSubmit = 18,
  kPreOpen = 20,
  kPrePrint = 21,
  kPreSave = 22,
  kPreSign = 23,
  kPreSubmit = 24,
  kFormReady = 25,
  kInitCalculate = 26,
  kLayoutReady = 27,
  kCalculate = 28,
  kValidate = 29
};

// What scripts read and write as "xfa.event".
struct Event {
  EventType type = EventType::kClick;
  CXFA_Node* target = nullptr;
  CJXQ_WideView name = {};  // for scripts
  CJXQ_WideString change = {}, full_text = {}, new_text = {}, previous_text = {};
  CJXQ_WideString new_content_type = {}, previous_content_type = {};
  CJXQ_WideString soap_fault_code = {}, soap_fault_string = {};
  CJXQ_WideString result = {};  // of a calculation
  int commit_key = 0, selection_start = 0, selection_end = 0;
  bool key_down = false, modifier = false, reenter = false, shift = false;
  bool is_cancelled = false;
};

struct ScriptOutcome {
  bool ran = false;
  Value value = {};
  CJXQ_WideString error = {};  // for a person
};

}  // namespace xfa

class IXFA_ScriptContext {
 public:
  virtual ~IXFA_ScriptContext() = default;

  virtual xfa::ScriptOutcome RunScript(xfa::ScriptType, CJXQ_WideView /*script*/,
                                       CXFA_Object* /*this_object*/) {
    return {};
  }
  // Searches from the reference, or else from the root. `bind_item` is the form node that looks for its data.
  virtual SomResult ResolveSomExpression(CXFA_Object* /*reference*/, CJXQ_WideView /*expression*/,
                                         unsigned /*style*/, CXFA_Node* /*bind_item*/ = nullptr) {
    return {};
  }

  virtual void SetCurrentEvent(xfa::Event*) {}  // lasts until it is replaced, or set to null
  virtual xfa::Event* GetCurrentEvent() const { return nullptr; }
  virtual CXFA_Object* GetCurrentThis() const { return nullptr; }
  virtual xfa::ScriptType GetScriptType() const { return xfa::ScriptType::kNone; }
  virtual void SetRunAt(XfaEnum) {}
  virtual bool IsRunAtClient() const { return true; }

  // The nodes whose values a script reads, so that a calculation runs again when they change.
  virtual void SetRunScriptNodeList(std::vector<CXFA_Node*>*) {}
  virtual void AddRunScriptNode(CXFA_Node&) {}
  virtual void CopyRunScriptNodes(const std::vector<CXFA_Node*>&) {}
};
