#pragma once

// Which data belong to a container of the template. Data that are bound already are passed over, so that each
// row of a table finds its own.

#include <map>
#include <tuple>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "xfa/model/node.h"

namespace xfa {

// The containers at and below a node of the template, in document order.
class TemplateWalk {
 public:
  explicit TemplateWalk(CXFA_Node& root) : root_(&root), node_(&root) {}

  CXFA_Node* Current() const { return node_; }  // null at the end
  void Advance(bool enter = true);

 private:
  CXFA_Node* root_;
  CXFA_Node* node_;
};

struct DataMatch {
  CXFA_Node* data = nullptr;
  CXFA_Node* template_node = nullptr;  // whose data it is: the container, or one below it
  XfaEnum rule = XfaEnum::kOnce;       // of the container that was looked at last
  bool asked_data = false;             // its rules allow it to have data
};

// Remembers where it has looked. It lasts for one merge, in which data are bound but not moved.
class DataLookup {
 public:
  explicit DataLookup(XfaDocument& document) : document_(&document) {}

  // Searches from where the walk stands, which it leaves at the container that has data. With `force`, also
  // data that several fields share.
  DataMatch FindMatchingData(TemplateWalk& walk, CXFA_Node* scope, bool force, bool look_up);
  // Returns the data of the container itself or, when it has none, of the first one below it that has.
  DataMatch FindMatchingData(CXFA_Node& template_node, CXFA_Node* scope, bool force, bool look_up) {
    TemplateWalk walk(template_node);
    return FindMatchingData(walk, scope, force, look_up);
  }

  // `look_up`: also among siblings and parents.
  CXFA_Node* FindDataByReference(CJXQ_WideView reference, CXFA_Node* scope, XfaElement element,
                                 CXFA_Node& template_node, bool force, bool look_up);

  int GetPosition(const CXFA_Node& data);  // among its siblings

 private:
  struct References {
    std::vector<CXFA_Node*> nodes;
    size_t next = 0;  // all before it are bound
  };

  CXFA_Node* NextUnbound(CXFA_Node& parent, uint32_t name_hash, XfaElement element, const CXFA_Node* except);
  CXFA_Node* FindOnce(CXFA_Node* scope, uint32_t name_hash, XfaElement element);
  CXFA_Node* FindGlobalData(CXFA_Node* scope, uint32_t name_hash, XfaElement element);

  XfaDocument* document_;
  std::map<std::tuple<const CXFA_Node*, uint32_t, XfaElement>, CXFA_Node*> looked_until_;
  std::map<std::tuple<const CXFA_Node*, const CXFA_Node*, bool>, References> references_;
  std::unordered_set<uint32_t> missing_globals_;
  std::unordered_set<const CXFA_Node*> counted_;
  std::unordered_map<const CXFA_Node*, int> positions_;
};

// A subform and a list of several choices have a group of data, other fields a value.
XfaElement GetDataElementFor(const CXFA_Node& container);

// The rule by which a container finds its data.
XfaEnum GetMatchRule(const CXFA_Node& container);

// The data of the nearest container at or above the node that has some, else all data. May be null.
CXFA_Node* GetDataScopeOfFormNode(const CXFA_Node& form_node);

// The first of the children that an earlier merge has left and this one has not used yet.
CXFA_Node* FindUnmergedFormChild(const CXFA_Node& parent, XfaElement element, uint32_t name_hash);

}  // namespace xfa
