#pragma once

// Which page area and content area come next. The layout of content asks and moves on through this.

#include <memory>

#include "xfa/fwd.h"

namespace xfa {

// What a break or overflow has added around the content.
struct BreakResult {
  bool happened = false;
  bool starts_area = false;  // a new content area or page
  CXFA_Node* leader = nullptr;
  CXFA_Node* trailer = nullptr;
};

}  // namespace xfa

class IXFA_PageManager {
 public:
  virtual ~IXFA_PageManager() = default;

  // Returns whether the area after this one is higher than that. True when nobody knows.
  virtual bool NextContentAreaFits(float /*height*/) const { return true; }
  virtual float GetContentAreaHeight() const { return 0; }  // of the one being filled

  // An "overflow", a "break" that acts as one, or null.
  virtual CXFA_Node* FindOverflowTarget(CXFA_Node& /*form_node*/) { return nullptr; }
  virtual xfa::BreakResult ExecuteOverflow(CXFA_Node* /*overflow*/, bool /*merge_data*/,
                                           bool /*start_page*/) {
    return {};
  }
  virtual xfa::BreakResult ExecuteBreak(CXFA_Node& /*break_node*/, bool /*before*/) { return {}; }
  virtual CXFA_Node* ExecuteBookend(CXFA_Node& /*bookend*/, bool /*leader*/) { return nullptr; }
};
