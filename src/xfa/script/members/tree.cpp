// Where an object stands among others, and what it can reach by name.

#include "xfa/data/merge.h"
#include "xfa/model/document.h"
#include "xfa/model/node_lists.h"
#include "xfa/script/members/lists.h"
#include "xfa/som/som_names.h"

namespace xfa {
namespace {

// Gives scripts the members that place a node in its tree, those that find others by expression,
// and those of node lists. Lookups go through ResolveSomExpression of the script context;
// ObjectsOf turns the result into objects, and ListOfNodes keeps the nodes among them in a list
// that MakeList hands to the document. Append, insert and remove pass their node through
// NodeOfList before they change a list. The constexpr tables tie script names to these functions.
CXFA_Object* MakeList(XfaDocument& document, std::vector<CXFA_Node*> nodes) {
  return &document.Keep(std::make_unique<CXFA_ArrayNodeList>(document, std::move(nodes)));
}

// The objects found, or those that their property holds.
std::vector<CXFA_Object*> ObjectsOf(const SomResult& found) {
  if (found.type != SomResult::Type::kAttribute) return found.objects;
  std::vector<CXFA_Object*> objects;
  // A property that holds plain values yields no objects, so callers see it as nothing found.
  if (!found.attribute || !found.attribute->is_object) return objects;
  for (CXFA_Object* const object : found.objects) {
    // Owners whose property holds no object are left out: the result can be shorter than
    // found.objects, but has no nulls.
    if (CXFA_Object* const value = found.attribute->get(*object, *found.attribute).AsObject())
      objects.push_back(value);
  }
  return objects;
}

CXFA_Object* ListOfNodes(CXFA_Node& node, CXFA_Object* reference, CJXQ_WideView expression, unsigned style) {
  const SomResult found =
      node.GetDocument().GetScriptContext()->ResolveSomExpression(reference, expression, style);
  std::vector<CXFA_Node*> nodes;
  for (CXFA_Object* const object : ObjectsOf(found)) {
    if (object->IsNode()) nodes.push_back(object->AsNode());
  }
  return MakeList(node.GetDocument(), std::move(nodes));
}

// Asked of the root, names count from where the script runs.
CXFA_Object* ReferenceFor(CXFA_Node& node) {
  if (!node.Is(XfaElement::kXfa)) return &node;
  CXFA_Object* const current = node.GetDocument().GetScriptContext()->GetCurrentThis();
  // Null if nothing is current or if that is no node. ResolveNode passes the null on, while
  // ResolveNodes falls back to the node itself.
  return current ? current->AsNode() : nullptr;
}

Value ResolveNode(CXFA_Node& node, CJXQ_WideString expression) {
  const SomResult found = node.GetDocument().GetScriptContext()->ResolveSomExpression(
      ReferenceFor(node), expression, kSomFromScript);
  const std::vector<CXFA_Object*> objects = ObjectsOf(found);
  return objects.empty() ? nullptr : objects[0];
}

CXFA_Object* ResolveNodes(CXFA_Node& node, CJXQ_WideString expression) {
  CXFA_Object* const reference = ReferenceFor(node);
  return ListOfNodes(node, reference ? reference : &node, expression, kSomFromScript);
}

CXFA_Object* GetAll(CXFA_Node& node) {
  // For a node named item the expression is item[*], resolved from the node itself.
  return ListOfNodes(node, &node, node.GetName() + u"[*]", kSomSiblings | kSomKeepAll);
}
CXFA_Object* GetClassAll(CXFA_Node& node) {
  // The # asks for the kind of element instead of the name: a field looks for #field[*], whatever
  // it is called.
  const CJXQ_WideString expression = u"#" + CJXQ_WideString(node.GetElementName()) + u"[*]";
  return ListOfNodes(node, &node, expression, kSomSiblings | kSomKeepAll);
}
CXFA_Object* GetNodes(CXFA_Node& node) {
  XfaDocument& document = node.GetDocument();
  // Unlike MakeList, this hands over the node itself and not nodes collected beforehand.
  return &document.Keep(std::make_unique<CXFA_AttachNodeList>(document, node));
}
CXFA_Node* GetParent(CXFA_Node& node) { return node.GetParent(); }
int GetIndex(CXFA_Node& node) { return GetLikeSiblingIndex(node, false); }
int GetClassIndex(CXFA_Node& node) { return GetLikeSiblingIndex(node, true); }
CJXQ_WideString GetSomExpression(CXFA_Node& node) { return BuildSomName(node, true); }
CJXQ_WideString GetClassName(CXFA_Object& object) { return CJXQ_WideString(object.GetElementName()); }

CJXQ_WideString GetNodeName(CXFA_Node& node) { return node.GetName(); }
void SetNodeName(CXFA_Node& node, CJXQ_WideString name) {
  node.SetAttributeFromText(XfaAttribute::kName, name, true);
}

// ---- Lists ----

int GetListLength(CXFA_NodeList& list) { return list.GetLength(); }

CXFA_Node& NodeOfList(CXFA_NodeList& list, CXFA_Object* object) {
  CXFA_Node* const node = object ? object->AsNode() : nullptr;
  // Null, objects that are no nodes and nodes of another document all end in a script error. The
  // dereference below relies on ThrowScriptError not returning.
  if (!node || &node->GetDocument() != &list.GetDocument()) ThrowScriptError(kMessageArgumentMismatch);
  return *node;
}
void AppendToList(CXFA_NodeList& list, CXFA_Object* node) { list.Append(NodeOfList(list, node)); }
void InsertIntoList(CXFA_NodeList& list, CXFA_Object* node, CXFA_Object* before) {
  list.Insert(NodeOfList(list, node), before ? before->AsNode() : nullptr);
}
// Forms mark a field by a border of its own, and remove that whether the field was marked or not: then it
// looks as the template says.
void RestoreBorder(CXFA_Node& form_node) {
  const CXFA_Node* const form_template = form_node.IsIn(kFormPacket) ? form_node.GetTemplateNode() : nullptr;
  CXFA_Node* const original =
      form_template ? form_template->FindChildByElement(XfaElement::kBorder) : nullptr;
  // If the form node still has a border, the one of the template must not be merged in beside it.
  if (original && !form_node.FindChildByElement(XfaElement::kBorder))
    form_node.GetDocument().GetMerge()->MergeProperty(*original, form_node);
}
void RemoveFromList(CXFA_NodeList& list, CXFA_Object* object) {
  CXFA_Node& node = NodeOfList(list, object);
  // Read before the removal, since a removed node no longer knows its parent.
  CXFA_Node* const parent = node.GetParent();
  list.Remove(node);
  // Only a border that has really left the tree is replaced; if it still has a parent after the
  // call, there is nothing to restore.
  if (node.Is(XfaElement::kBorder) && parent && !node.GetParent()) RestoreBorder(*parent);
}
CXFA_Node* GetListItem(CXFA_NodeList& list, int index) {
  CXFA_Node* const node = list.Item(index);
  if (!node) ThrowScriptError(kMessageIndexOutOfBounds);
  return node;
}
Value GetNamedItem(CXFA_NodeList& list, CJXQ_WideString name) {
  for (int i = 0; i < list.GetLength(); ++i) {
    CXFA_Node* const node = list.Item(i);
    // Different names can share a hash, so the text decides. If names repeat, the first node in
    // the list wins.
    if (node && node->GetNameHash() == HashWideString(name) && node->GetName() == name) return node;
  }
  return {};
}

constexpr Member kObjectMembers[] = {Property<GetClassName>(u"className")};
constexpr Member kListMembers[] = {
    Property<GetListLength>(u"length"), Call<AppendToList>(u"append"),   Call<InsertIntoList>(u"insert"),
    Call<GetListItem>(u"item"),         Call<RemoveFromList>(u"remove"),
};
constexpr Member kNamedListMembers[] = {Call<GetNamedItem>(u"namedItem")};
constexpr Member kTreeMembers[] = {
    Property<GetNodeName, SetNodeName>(u"name"),
    Property<GetAll>(u"all"),
    Property<GetClassAll>(u"classAll"),
    ReadOnly<GetNodes>(u"nodes", kMessageReadOnlyNodes),
    Property<GetParent>(u"parent"),
    Property<GetIndex>(u"index"),
    Property<GetClassIndex>(u"classIndex"),
    Property<GetSomExpression>(u"somExpression"),
    Call<ResolveNode>(u"resolveNode"),
    Call<ResolveNodes>(u"resolveNodes"),
};

}  // namespace

// The spans point into constexpr arrays that live as long as the program, so callers may hold on
// to them.
std::span<const Member> GetObjectMembers() { return kObjectMembers; }
std::span<const Member> GetListMembers() { return kListMembers; }
std::span<const Member> GetNamedListMembers() { return kNamedListMembers; }
std::span<const Member> GetTreeMembers() { return kTreeMembers; }

}  // namespace xfa
