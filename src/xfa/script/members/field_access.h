#pragma once

#include <optional>

#include "xfa/fields/field_data.h"

namespace xfa {

// The field's data that the form keeps, or others for this one question when nothing shows the form yet.
class FieldAccess {
 public:
  explicit FieldAccess(CXFA_Node& node) : kept_(node.GetWidgetDataLink()) {
    if (!kept_) own_.emplace(node);
  }
  CXFA_FieldData* operator->() { return kept_ ? kept_ : &*own_; }

 private:
  CXFA_FieldData* kept_;
  std::optional<CXFA_FieldData> own_;
};

// How scripts write values.
inline constexpr XfaWrite kByScript = {.notify = true, .by_script = true, .sync_data = true};
// Writes what a node holds, and the same as the data have it to these.
void WriteByScript(CXFA_Node& node, CJXQ_WideView text);

}  // namespace xfa
