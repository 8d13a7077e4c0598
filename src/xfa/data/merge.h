#pragma once

// Template and data merged into the form.

#include <memory>

#include "xfa/fwd.h"

namespace xfa {

struct MergeMode {
  bool one_instance = false;  // whatever the template says of occurrences
  bool bind_data = true;
  bool look_up = false;  // for data also among siblings and parents
};

}  // namespace xfa

class IXFA_DataMerge {
 public:
  virtual ~IXFA_DataMerge() = default;

  virtual void MergeFormData() {}
  // Empties the form, and fills it anew if `merge`.
  virtual void RemergeFormData(bool /*merge*/) {}
  // Makes form nodes for a container of the template, below `parent`. Returns the first, or null.
  virtual CXFA_Node* MergeContainer(CXFA_Node& /*template_node*/, CXFA_Node& /*parent*/,
                                    CXFA_Node* /*data_scope*/, xfa::MergeMode) {
    return nullptr;
  }
  // Makes a form node for a node of the template that finds no data itself, such as a property or page set.
  virtual CXFA_Node* MergeProperty(CXFA_Node& /*template_node*/, CXFA_Node& /*parent*/) { return nullptr; }
  // Finds the data of form nodes that came later, such as rows that a script has added.
  virtual void UpdateFormBindings(CXFA_Node& /*form_node*/) {}
  virtual void RebindFormNode(CXFA_Node& /*form_node*/, CXFA_Node* /*data_scope*/) {}
};

// XfaDocument's parts take this: xfa::DocumentParts{.merge = MakeDataMerge}.
std::unique_ptr<IXFA_DataMerge> MakeDataMerge(XfaDocument& document);
