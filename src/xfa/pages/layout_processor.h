#pragma once

// Lays a whole form out on pages.

#include <functional>
#include <memory>
#include <vector>

#include "base/pause.h"
#include "xfa/fwd.h"

class IXFA_DocLayout {
 public:
  virtual ~IXFA_DocLayout() = default;

  enum class Start { kStarted, kNothingToDo, kFailed };
  virtual Start BeginLayout(bool /*force*/) { return Start::kFailed; }
  virtual int ContinueLayout(IJXQ_Pause* /*pause*/) {
    return -1;
  }  // percent; 100 at the end, -1 before a start
  virtual bool RelayoutChanged() { return false; }
  virtual int GetPageCount() const { return 0; }
  virtual IXFA_LayoutPage* GetPageAt(int /*index*/) const { return nullptr; }
  virtual CXFA_LayoutItem* GetLayoutItemOf(const CXFA_Node& /*node*/) const { return nullptr; }
  // Whether the form has asked for too much work, so that its last page does not show the rest as it should.
  virtual bool IsCutShort() const { return false; }
  virtual bool IsLayoutPending() const { return false; }

  // These tell the next layout what it has to do.
  virtual void MarkContainerChanged(CXFA_Node& /*container*/) {}
  virtual void MarkAllChanged() {}
  // Changes of the form that scripts ask for while a layout runs wait for its end; otherwise done at once.
  virtual void RunWhenIdle(std::function<void()> change) { change(); }
};

// XfaDocument's parts take this: xfa::DocumentParts{.layout = MakeLayoutProcessor}.
std::unique_ptr<IXFA_DocLayout> MakeLayoutProcessor(XfaDocument& document);
