// Gives data to form nodes that have none yet, and brings the data into the form's groups.

#include "xfa/data/data_description.h"
#include "xfa/data/data_merge.h"
#include "xfa/data/value_transfer.h"
#include "xfa/fields/field_data.h"
#include "xfa/model/document.h"

// Binds in two passes. The first serves nodes that match once or globally and stops at each
// reference; the second follows the references and serves what lies below them. A node without a
// parent looks in the data packet, and without a scope nothing happens.
void CXFA_DataMerge::UpdateFormBindings(CXFA_Node& form_node) {
  CXFA_Node* const parent = form_node.GetParent();
  CXFA_Node* const scope = parent ? xfa::GetDataScopeOfFormNode(*parent) : document_.GetPacket(u"data");
  if (!scope) return;
  Rebind(form_node, scope, {});
  Rebind(form_node, scope, {.references = true});
}

// Runs the reference pass alone, so nodes that match by name stay as they are unless they lie
// below a reference.
void CXFA_DataMerge::RebindFormNode(CXFA_Node& form_node, CXFA_Node* data_scope) {
  if (!data_scope && form_node.GetParent()) data_scope = xfa::GetDataScopeOfFormNode(*form_node.GetParent());
  if (data_scope) Rebind(form_node, data_scope, {.references = true});
}

void CXFA_DataMerge::Rebind(CXFA_Node& form_node, CXFA_Node* scope, Rebinding pass) {
  const bool can_bind = form_node.Is(XfaElement::kField) || form_node.Is(XfaElement::kExclGroup) ||
                        form_node.Is(XfaElement::kSubform);
  if (can_bind) {
    const CXFA_Node* const form_template = form_node.GetTemplateNode();
    // The first pass has already served names and globals, except those below a reference, which
    // it never reached.
    const bool is_due = !pass.references || pass.below_reference;
    switch (form_template ? xfa::GetMatchRule(*form_template) : XfaEnum::kOnce) {
      case XfaEnum::kOnce:
        if (is_due) BindOnce(form_node, scope);
        break;
      case XfaEnum::kGlobal:
        if (is_due) BindGlobally(form_node);
        break;
      case XfaEnum::kDataRef:
        // What lies below must look in the data that this reference will find, and that is not
        // known yet in the first pass.
        if (!pass.references) return;  // with all below it
        if (!form_node.GetBoundDataNode()) BindByReference(form_node, scope);
        // The pass is held by value, so this reaches the node's descendants but not its siblings.
        pass.below_reference = true;
        break;
      default:
        // Called for its effect: a field without data still needs content in its value.
        if (is_due) CXFA_FieldData(form_node).GetUiElement();
    }
  }
  const bool has_containers = form_node.Is(XfaElement::kSubform) || form_node.Is(XfaElement::kSubformSet) ||
                              form_node.Is(XfaElement::kArea) || form_node.Is(XfaElement::kPageSet) ||
                              form_node.Is(XfaElement::kPageArea);
  if (!has_containers) return;
  CXFA_Node* const data = form_node.GetBoundDataNode();
  for (CXFA_Node& child : form_node.Children()) {
    // A container without data of its own, such as a subformSet, hands its scope on unchanged.
    if (child.IsContainer() && !child.TestFlag(kNodeUnmerged)) Rebind(child, data ? data : scope, pass);
  }
}

void CXFA_DataMerge::BindNewData(CXFA_Node& form_node, CXFA_Node* parent) {
  // The new node starts with the form's value, so a template's default text ends up in the data.
  CXFA_Node* const data =
      CreateDescribedDataNode(parent, xfa::GetDataElementFor(form_node), form_node.GetName());
  if (data) {
    BindFormToData(form_node, *data, XfaTransfer::kFormToData);
  } else {
    CXFA_FieldData(form_node).GetUiElement();
  }
}

void CXFA_DataMerge::BindOnce(CXFA_Node& form_node, CXFA_Node* scope) {
  if (CXFA_Node* const data = form_node.GetBoundDataNode()) {
    // It was found further out.
    if (data->GetParent() != scope && !scope->IsAtOrBelow(*data)) {
      // Data at f.a that serve a field at f.s.a move into s, and the node itself moves, so
      // existing links to it hold. The check above keeps a group from being put inside itself.
      if (data->GetParent()) data->GetParent()->UnlinkChild(*data, false);
      scope->AppendChild(*data);
    }
    return;
  }
  if (form_node.GetNameHash() != 0 && form_node.GetEnumOrUnknown(XfaAttribute::kScope) != XfaEnum::kNone)
    return BindNewData(form_node, scope);
  CXFA_FieldData(form_node).GetUiElement();
}

void CXFA_DataMerge::BindGlobally(CXFA_Node& form_node) {
  if (form_node.GetBoundDataNode()) return;
  if (form_node.GetNameHash() == 0) {
    CXFA_FieldData(form_node).GetUiElement();
    return;
  }
  // The first node of a name creates the data below the record and enters it here; later ones read
  // from it, so the value then flows the other way.
  const auto known = document_.global_bindings.find(form_node.GetNameHash());
  if (known != document_.global_bindings.end())
    return BindFormToData(form_node, *known->second, XfaTransfer::kDataToForm);
  BindNewData(form_node, document_.GetPacket(u"record"));
  if (CXFA_Node* const data = form_node.GetBoundDataNode())
    document_.global_bindings[form_node.GetNameHash()] = data;
}

// Rebind comes here only after reading the match rule from the template, so the template node
// exists.
void CXFA_DataMerge::BindByReference(CXFA_Node& form_node, CXFA_Node* scope) {
  CXFA_Node* const form_template = form_node.GetTemplateNode();
  const CXFA_Node* const bind = form_template->FindChildByElement(XfaElement::kBind);
  const SomResult result = document_.GetScriptContext()->ResolveSomExpression(
      scope, bind->GetTextOrEmpty(XfaAttribute::kRef), xfa::kSomChildren | xfa::kSomCreateNode,
      form_template);
  CXFA_Node* const data = result.objects.empty() ? nullptr : result.objects[0]->AsNode();
  if (!data) {
    CXFA_FieldData(form_node).GetUiElement();
    return;
  }
  // Data that were there already fill the form, while a node just created for the path receives
  // the form's value.
  BindFormToData(
      form_node, *data,
      result.type == SomResult::Type::kExisting ? XfaTransfer::kDataToForm : XfaTransfer::kFormToData);
}
