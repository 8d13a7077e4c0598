#pragma once

#include <map>
#include <optional>
#include <vector>

#include "base/wide_string.h"
#include "xfa/fwd.h"
#include "xfa/model/schema_ids.h"
#include "xfa/som/som_path.h"

namespace xfa {

struct Member;

// Where a name is looked for, and what may come of it.
enum SomStyle : unsigned {
  kSomChildren = 0x1,
  kSomByClass = 0x2,     // by element, not by name
  kSomAttributes = 0x4,  // a property that scripts see
  kSomProperties = 0x8,
  kSomSiblings = 0x20,
  kSomParent = 0x40,    // and further up
  kSomAnyChild = 0x80,  // at any depth
  kSomKeepAll = 0x100,  // no index is implied
  kSomCreateNode = 0x400,
  kSomBindNew = 0x800,
  kSomBind = 0x1000,
  // How scripts look up a name.
  kSomFromScript = kSomChildren | kSomAttributes | kSomProperties | kSomSiblings | kSomParent
};

}  // namespace xfa

struct SomResult {
  enum class Type {
    kObjects,
    kAttribute,     // of the single object
    kCreatedOne,    // below the objects; kSomBind makes nothing, but answers as if it had
    kCreatedAll,    // for "[*]"
    kCreatedInAll,  // below each of a "[*]"
    kExisting       // everything that was to be made was there
  };

  std::vector<CXFA_Object*> objects;
  Type type = Type::kObjects;
  const xfa::Member* attribute = nullptr;
};

namespace xfa {

// What names need of scripts. Without any, there are no script attributes, and no node meets a condition.
class SomScripts {
 public:
  virtual ~SomScripts() = default;

  virtual const xfa::Member* FindScriptAttribute(CXFA_Object&, CJXQ_WideView /*name*/) { return nullptr; }
  // The object that an attribute holds, through which an expression may go on. Null when it holds plain data.
  virtual CXFA_Object* ReadObjectAttribute(CXFA_Object&, const xfa::Member&) { return nullptr; }
  // Runs a condition, with the object as "this".
  virtual bool MeetsCondition(CXFA_Object&, CJXQ_WideView /*script*/, bool /*is_formcalc*/) { return false; }
  virtual CXFA_Object* GetCurrentThis() { return nullptr; }
};

}  // namespace xfa

// Finds the nodes that an expression names. A name without an index means, among several nodes, the one that
// belongs to the node from which the search began: in the second row of a table "Price" is the price of that
// row.
class SomResolver {
 public:
  SomResolver(XfaDocument& document, xfa::SomScripts& scripts) : document_(document), scripts_(scripts) {}

  // Searches from the reference, or else from the root. `bind_item` is the form node that looks for its data.
  // With `continues`, the expression goes on where the one before it ended, as FormCalc's "a.b" does in two
  // steps.
  SomResult ResolveSomExpression(CXFA_Object* reference, CJXQ_WideView expression, unsigned style,
                                 CXFA_Node* bind_item = nullptr, bool continues = false);

 private:
  struct Creation;
  class Resolution;

  XfaDocument& document_;
  xfa::SomScripts& scripts_;
  // The children that matter to a name, for containers with many, until the tree changes: scripts ask for one
  // row of a long table after the other.
  struct ChildKey {
    const CXFA_Node* container;
    bool by_class;
    CJXQ_WideString name;
    auto operator<=>(const ChildKey&) const = default;
  };
  struct Child {
    CXFA_Node* node;
    bool fits;  // else it is looked into
  };
  std::map<ChildKey, std::vector<Child>> long_lists_;
  uint64_t listed_at_edit_ = 0;

  // The nodes through which the search has gone up, and not yet down again.
  std::vector<CXFA_Node*> up_nodes_;
};
