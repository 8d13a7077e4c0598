#pragma once

#include <deque>

#include "xfa/data/data_lookup.h"
#include "xfa/data/merge.h"

class CXFA_DataMerge final : public IXFA_DataMerge {
 public:
  explicit CXFA_DataMerge(XfaDocument& document) : document_(document), lookup_(document) {}

  void MergeFormData() override;
  void RemergeFormData(bool merge) override;
  CXFA_Node* MergeContainer(CXFA_Node& template_node, CXFA_Node& parent, CXFA_Node* data_scope,
                            xfa::MergeMode mode) override;
  CXFA_Node* MergeProperty(CXFA_Node& template_node, CXFA_Node& parent) override;
  void UpdateFormBindings(CXFA_Node& form_node) override;
  void RebindFormNode(CXFA_Node& form_node, CXFA_Node* data_scope) override;

 private:
  class Instances;
  struct Rebinding {
    bool references = false;       // the second pass, in which references to data are followed
    bool below_reference = false;  // what lies below such a node waits for that pass too
  };

  // Returns what an earlier merge has left, else a new node; at the end of its parent either way.
  CXFA_Node* ReuseOrCopy(CXFA_Node& template_node, CXFA_Node& parent);
  CXFA_Node* Reuse(CXFA_Node& template_node, CXFA_Node& parent, CXFA_Node& form_node);

  CXFA_Node* Merge(CXFA_Node& template_node, CXFA_Node& parent, CXFA_Node* scope, xfa::MergeMode mode);
  CXFA_Node* MergeField(CXFA_Node& template_node, CXFA_Node& parent, CXFA_Node* scope, xfa::MergeMode mode);
  CXFA_Node* MergeInstances(CXFA_Node& template_node, CXFA_Node& parent, CXFA_Node* scope,
                            xfa::MergeMode mode);
  CXFA_Node* MergeInstanceManager(CXFA_Node& template_node, CXFA_Node& parent, std::deque<CXFA_Node*>& kept);
  void MergeChildren(CXFA_Node& template_node, CXFA_Node& form_node, CXFA_Node* scope, bool look_up);
  void MergeChildrenInDataOrder(CXFA_Node& template_node, CXFA_Node& form_node, CXFA_Node* scope,
                                bool only_first);
  void MergeProperties(CXFA_Node& template_node, CXFA_Node& form_node);
  void ApplySetProperty(CXFA_Node& template_node, CXFA_Node& form_node, CXFA_Node* scope, bool look_up);
  void ApplyBindItems(const CXFA_Node& template_node, CXFA_Node& field, CXFA_Node* scope);
  void Bind(CXFA_Node& form_node, CXFA_Node& data);  // which then flow into the form
  void Rebind(CXFA_Node& form_node, CXFA_Node* scope, Rebinding pass);
  void BindNewData(CXFA_Node& form_node, CXFA_Node* parent);
  void BindOnce(CXFA_Node& form_node, CXFA_Node* scope);
  void BindGlobally(CXFA_Node& form_node);
  void BindByReference(CXFA_Node& form_node, CXFA_Node* scope);

  XfaDocument& document_;
  xfa::DataLookup lookup_;
  uint64_t merged_edit_count_ = 0;  // of the form, after it was last merged anew
  bool has_prototypes_ = false;     // the template's have been filled in
  int bindings_ = 0;                // that were made so far
  int empty_instances_ = 0;         // made by this merge without any data
};
