#pragma once

// What an XFA document asks of the application that shows it. Every operation has an empty default, so tests
// override only what they watch.

#include <optional>

#include "xfa/fwd.h"
#include "xfa/model/schema_ids.h"
#include "xfa/script/script_context.h"

namespace xfa {

struct Size {
  float width = 0, height = 0;
};

// Where a box may be cut, and whether it shows anything on either side.
struct SplitPosition {
  float height = 0;
  bool shows_above = false, shows_below = false;
};

// How a layout item is shown.
enum LayoutStatus : unsigned { kVisible = 0x1, kOnScreen = 0x10, kInPrint = 0x20 };

}  // namespace xfa

class XfaNotifyHandler {
 public:
  virtual ~XfaNotifyHandler() = default;

  // ---- Changes of nodes that are complete ----

  virtual void OnNodeReady(CXFA_Node&) {}
  virtual void OnValueChanging(CXFA_Node&, XfaAttribute) {}
  // `part` of `owner` now looks different: the caption of a field, its value, or the field itself.
  virtual void OnValueChanged(CXFA_Node& /*node*/, XfaAttribute, CXFA_Node& /*part*/, CXFA_Node& /*owner*/) {}
  virtual void OnChildAdded(CXFA_Node& /*parent*/, CXFA_Node& /*child*/) {}
  virtual void OnChildRemoved(CXFA_Node& /*parent*/, CXFA_Node& /*child*/) {}
  virtual void OnListItemAdded(CXFA_Node& /*field*/, CJXQ_WideView /*label*/, CJXQ_WideView /*value*/, int) {}
  virtual void OnListItemRemoved(CXFA_Node& /*field*/, int /*index*/) {}
  virtual void OnFormRebuilt(CXFA_Node& /*form*/) {}

  // ---- Events and scripts ----

  // Runs what the node, and with `recursive` all below it, does at this event. -1 when a validation has
  // failed.
  virtual int RunEvent(CXFA_Node&, xfa::EventType, bool /*recursive*/, CXFA_Node* /*except*/ = nullptr) {
    return 0;
  }
  virtual void InitializeNode(CXFA_Node&) {}  // a new instance
  virtual void AddToCalculation(CXFA_Node&) {}
  virtual void OnSubformIndexChanged(CXFA_Node&) {}
  virtual bool RunBreakScript(CXFA_Node& /*script*/, CXFA_Node& /*container*/) { return false; }

  // ---- Layout ----

  // Returns null for a node that has no box. Whoever asks deletes the item.
  virtual CXFA_ContentLayoutItem* CreateLayoutItem(CXFA_Node&) { return nullptr; }
  virtual CXFA_ContainerLayoutItem* CreatePageItem(CXFA_Node& /*page_area*/) { return nullptr; }
  virtual void OnLayoutItemPlaced(CXFA_LayoutItem&, int /*page*/, unsigned /*status*/) {}
  virtual void OnLayoutItemRemoved(CXFA_LayoutItem&) {}
  virtual void OnPageAdded(IXFA_LayoutPage&, int /*page_count*/) {}
  virtual void OnPageRemoved(IXFA_LayoutPage&) {}
  // Returns the size of a field or draw. What is given is kept; what is not is found.
  virtual xfa::Size MeasureField(CXFA_Node&, std::optional<float> width, std::optional<float> height) {
    return {width.value_or(0.0f), height.value_or(0.0f)};
  }
  // Returns where a piece of a field or draw may be cut, at or above `height`.
  virtual xfa::SplitPosition FindSplitPosition(const CXFA_ContentLayoutItem& /*piece*/, float height) {
    return {.height = height};
  }

  // ---- The user ----

  virtual CXFA_Node* GetFocusedNode() const { return nullptr; }
  virtual void SetFocusedNode(CXFA_Node*) {}
  virtual void OpenDropDownList(CXFA_Node&) {}
  virtual void ResetData(CXFA_Node*) {}  // null: all fields

  // Returns null without an application.
  virtual IXFA_DocProvider* GetDocProvider() const { return nullptr; }
  virtual IXFA_AppProvider* GetAppProvider() const { return nullptr; }
};
