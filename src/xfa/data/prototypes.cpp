#include "xfa/data/prototypes.h"

#include <unordered_set>

#include "xfa/model/document.h"
#include "xfa/script/script_context.h"

namespace {

class PrototypeReader {
 public:
  explicit PrototypeReader(CXFA_Node& form_template) : template_(form_template) {}

  void Apply(CXFA_Node& node) {
    if (!done_.insert(&node).second) return;  // also when prototypes go round in a circle
    CXFA_Node* const prototype = FindPrototype(node);
    if (!prototype || !prototype->Is(node.GetElementId()) || node.IsAtOrBelow(*prototype)) return;
    for (CXFA_Node* part = prototype; part; part = part->GetNextInOrder(*prototype)) Apply(*part);
    Inherit(node, *prototype);
  }

 private:
  // "#id" and "#som(name)"; the document itself may stand before it as ".".
  CXFA_Node* FindPrototype(CXFA_Node& node) const {
    CJXQ_WideString reference = node.GetTextOrEmpty(XfaAttribute::kUse);
    if (reference.empty()) reference = node.GetTextOrEmpty(XfaAttribute::kUsehref);
    CJXQ_WideView name = reference;
    if (name.starts_with(u'.')) name.remove_prefix(1);
    if (name.starts_with(u"#som(") && name.ends_with(u')')) {
      name = name.substr(5, name.size() - 6);
    } else if (name.starts_with(u'#')) {
      return XfaDocument::FindNodeById(&template_, name.substr(1));
    }
    if (name.empty() || name.find(u'#') == 0) return nullptr;
    const SomResult result =
        template_.GetDocument().GetScriptContext()->ResolveSomExpression(&node, name, xfa::kSomFromScript);
    CXFA_Node* const found = result.objects.empty() ? nullptr : result.objects[0]->AsNode();
    return found && found->IsIn(xfa::kTemplatePacket) ? found : nullptr;
  }

  // Prototypes that use others twice, forty times over, would fill any memory.
  CXFA_Node* Copy(CXFA_Node& node) {
    constexpr int kMaxCopies = 500'000;
    for (CXFA_Node* part = &node; part && copies_ < kMaxCopies; part = part->GetNextInOrder(node)) ++copies_;
    CXFA_Node* const copy = copies_ < kMaxCopies ? node.DuplicateNode(true) : nullptr;
    // What the parts of a prototype use is in them already. To fill it in again would double their contents,
    // and never end where a prototype uses itself.
    for (CXFA_Node* part = copy; part; part = part->GetNextInOrder(*copy)) done_.insert(part);
    return copy;
  }

  // A property that both have is put together in the same way; everything else is copied.
  void Inherit(CXFA_Node& node, const CXFA_Node& prototype) {
    const CJXQ_WideString name = node.GetName();
    prototype.CopyStoredDataTo(node, false);
    if (node.GetName() != name) {
      node.RemoveAttribute(XfaAttribute::kName);
      if (!name.empty()) node.WriteTextValue(XfaAttribute::kName, name);
    }
    CXFA_Node* const first = node.GetFirstChild();
    std::unordered_set<const CXFA_Node*> taken;
    for (CXFA_Node& child : prototype.Children()) {
      const XfaPropertyInfo* const property = XfaGetElementChild(node.GetElementId(), child.GetElementId());
      CXFA_Node* own = nullptr;
      for (CXFA_Node& candidate : node.Children()) {
        if (!property || own || taken.contains(&candidate)) continue;
        const XfaPropertyInfo* const other =
            XfaGetElementChild(node.GetElementId(), candidate.GetElementId());
        const bool excludes = property->is_choice && other && other->is_choice;
        if (candidate.Is(child.GetElementId()) || excludes) own = &candidate;
      }
      if (!own) {
        if (CXFA_Node* const copy = Copy(child)) {
          taken.insert(copy);
          node.InsertChildBefore(*copy, first);
        }
      } else {
        taken.insert(own);
        if (own->Is(child.GetElementId()) && !own->IsContainer()) Inherit(*own, child);
      }
    }
  }

  CXFA_Node& template_;
  std::unordered_set<const CXFA_Node*> done_;
  int copies_ = 0;
};

}  // namespace

void ApplyPrototypes(CXFA_Node& form_template) {
  PrototypeReader reader(form_template);
  for (CXFA_Node* node = &form_template; node; node = node->GetNextInOrder(form_template)) {
    if (node->HasStoredAttribute(XfaAttribute::kUse) || node->HasStoredAttribute(XfaAttribute::kUsehref))
      reader.Apply(*node);
  }
}
