/*
 * Makes the data nodes for a path one step at a time. SetElementFor settles what the last step
 * creates. Each successful Create leaves parent on the last node it made, so calls must follow the
 * order of the steps.
 */
#include "xfa/som/missing_nodes.h"

#include <utility>

#include "base/limits.h"
#include "xfa/model/document.h"

namespace xfa {
void MissingNodes::SetElementFor(const CXFA_Node* bind_item) {
  if (!bind_item) return;
  // Has to come before the plain field test: a multi-select list can hold several values, so it
  // needs a group as a subform does.
  if (bind_item->Is(XfaElement::kSubform) ||
      (bind_item->Is(XfaElement::kField) && IsMultiSelectChoiceList(*bind_item))) {
    element = XfaElement::kDataGroup;
  } else if (bind_item->Is(XfaElement::kField) || bind_item->Is(XfaElement::kExclGroup)) {
    element = XfaElement::kDataValue;
  }
}

void MissingNodes::TakeCount(const SomStep& step) {
  outcome = SomResult::Type::kCreatedOne;
  if (step.pick == SomStep::Pick::kAll) {
    count = 1;
    outcome = SomResult::Type::kCreatedAll;
  } else if (step.pick == SomStep::Pick::kIndex || step.pick == SomStep::Pick::kRelativeIndex) {
    count = step.index;
  }
}

bool MissingNodes::Create(const SomStep& step, bool is_last) {
  if (!parent) return false;
  CJXQ_WideView name = step.name;
  const bool by_class = step.kind == SomStep::Kind::kClass;
  if (name.starts_with(u'!')) {
    name.remove_prefix(1);
    parent = parent->GetDocument().GetPacket(u"datasets");
    if (!parent) return false;
  }
  // A count set before the call wins over the step's own. It is zero again after the loop, so the
  // next step takes its own.
  if (count == 0) {
    TakeCount(step);
    if (step.pick == SomStep::Pick::kImplied) count = 1;
  }
  if (count > base::limits::kMaxXfaInstances) {  // "Row[9999999]"
    parent = nullptr;
    count = 0;
    return false;
  }

  XfaElement made = is_last ? element : XfaElement::kDataGroup;
  if (by_class) {
    const XfaElementInfo* const info = XfaFindElementInfoByName(name);
    if (!info) return false;
    made = info->id;
  }
  CXFA_Node* last = nullptr;
  for (; count > 0; --count) {
    CXFA_Node* const node = parent->CreateNodeInPacket(made);
    // Nodes made so far stay and count as success. With none made, parent becomes null and later
    // calls return false at once.
    if (!node) break;  // the document has too many
    if (!by_class) {
      node->WriteTextValue(XfaAttribute::kName, name);
      node->GetOrCreateXmlNode();
    }
    parent->AppendChild(*node);
    last = node;
  }
  count = 0;
  parent = last;
  return last;
}

}  // namespace xfa
