/*
 * Finds the field that follows another in the order the form itself lays down. FollowTraversal
 * goes from node to node with FindTarget until it reaches a field, the way ends, or too many steps
 * are made.
 */
#include "xfa/application/traversal.h"

#include "xfa/model/document.h"
#include "xfa/script/script_context.h"

namespace xfa {
namespace {

CXFA_Node* FindTarget(CXFA_Node& from, XfaEnum operation) {
  const CXFA_Node* const traversal = from.FindChildByElement(XfaElement::kTraversal);
  if (!traversal) return nullptr;
  for (CXFA_Node& traverse : traversal->Children()) {
    if (!traverse.Is(XfaElement::kTraverse) ||
        traverse.GetEnumOrUnknown(XfaAttribute::kOperation) != operation)
      continue;
    const SomResult found = from.GetDocument().GetScriptContext()->ResolveSomExpression(
        &from, traverse.GetTextOrEmpty(XfaAttribute::kRef), kSomFromScript);
    // The first entry for the operation decides: if its reference finds nothing, later entries are
    // not tried.
    return found.objects.empty() ? nullptr : found.objects[0]->AsNode();
  }
  return nullptr;
}

CXFA_Node* FirstField(const CXFA_Node& container) {
  for (CXFA_Node& node : container.Descendants()) {
    if (node.Is(XfaElement::kField)) return &node;
  }
  return nullptr;
}

}  // namespace

// Ways also lead over texts, which are read aloud, and into subforms.
CXFA_Node* FollowTraversal(CXFA_Node& field) {
  constexpr int kMaxSteps = 1000;  // forms may lead in circles
  CXFA_Node* node = FindTarget(field, XfaEnum::kNext);
  for (int i = 0; node && !node->Is(XfaElement::kField); ++i) {
    if (i == kMaxSteps) return nullptr;
    const bool is_text = node->Is(XfaElement::kDraw);
    CXFA_Node* const next = FindTarget(*node, is_text ? XfaEnum::kNext : XfaEnum::kFirst);
    // A text without a successor ends the way. Another container without a "first" target is
    // entered at the first field below it.
    node = next || is_text ? next : FirstField(*node);
  }
  return node;
}

}  // namespace xfa
