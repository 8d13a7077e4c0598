// What scripts do with any node, and with packets and models.

#include "xfa/model/document.h"
#include "xfa/model/node_lists.h"
#include "xfa/script/members/lists.h"

namespace xfa {

// Carries out what scripts ask of any node, such as cloning, attributes and properties, and adds
// members for models, packets and some small elements. Copying is paid for here: the cost in nodes
// and text is taken from the document's script memory, and a ScriptError ends the script's call
// when that is spent. Most functions pass the request to the node, while those for packets work on
// its XML element directly. The tables at the end are given out by class for nodes, containers and
// models, and by element for the rest.
void SpendScriptMemory(XfaDocument& document, int64_t nodes, size_t text_length) {
  constexpr int64_t kBytesPerNode = 320;  // with its XML
  // Text costs 2 bytes for each char16_t: 3 nodes with 10 characters of text come to 3 * 320 + 20
  // = 980 bytes.
  const auto text_bytes = static_cast<int64_t>(text_length * sizeof(char16_t));
  if (!document.script_memory.Spend(nodes * kBytesPerNode + text_bytes))
    ThrowScriptError(kMessageOutOfMemory);
}

namespace {

CXFA_Node* CloneNode(CXFA_Node& node, int deep) {
  int64_t count = 0;
  // A shallow copy stops after the node itself, so the count is 1. A deep one walks on through the
  // nodes below; a node with two childless children counts 3.
  for (const CXFA_Node* each = &node; each; each = deep ? each->GetNextInOrder(node) : nullptr) ++count;
  // Must stay before DuplicateNode: the throw then comes while nothing has been copied yet.
  SpendScriptMemory(node.GetDocument(), count);
  return node.DuplicateNode(deep != 0);
}

CJXQ_WideString GetNodeAttribute(CXFA_Node& node, CJXQ_WideString name) {
  return node.GetAttributeTextByName(name);
}
// Scripts give the value first and the name second, while the node's own method wants the name
// first.
void SetNodeAttribute(CXFA_Node& node, CJXQ_WideString value, CJXQ_WideString name) {
  node.SetAttributeTextByName(name, value, true);
}

// A known class name leads to GetOrCreateProperty, so merely asking can add the property to the
// node. An unknown name gives null and creates nothing. The index is 0 when missing.
CXFA_Node* FindProperty(CXFA_Node& node, CJXQ_WideView class_name, std::optional<int> index) {
  const XfaElementInfo* const element = XfaFindElementInfoByName(class_name);
  return element ? node.GetOrCreateProperty(index.value_or(0), element->id) : nullptr;
}
Value GetElement(CXFA_Node& node, CJXQ_WideString class_name, std::optional<int> index) {
  // A null pointer would reach the script as a null object, so the missing case returns undefined
  // explicitly.
  if (CXFA_Node* const property = FindProperty(node, class_name, index)) return property;
  return {};
}
bool IsPropertySpecified(CXFA_Node& node, CJXQ_WideString name, std::optional<bool> /*or_parent*/,
                         std::optional<int> index) {
  const XfaAttributeInfo* const attribute = XfaFindAttributeInfoByName(name);
  if (attribute && node.HasStoredAttribute(attribute->id)) return true;
  return FindProperty(node, name, index);
}

// Stylesheets and assignments by expression are accepted, and do nothing.
void SetElement(CXFA_Node&, Value, std::optional<Value>) {}
void ApplyXsl(CXFA_Node&, Value) {}
void AssignNode(CXFA_Node&, Value, std::optional<Value>, std::optional<Value>) {}

bool IsContainer(CXFA_Node& node) { return node.IsContainer(); }
bool IsNull(CXFA_Node& node) {
  // A subform is never null, and its content is not read. For other nodes, missing content and
  // empty text both count as null.
  return !node.Is(XfaElement::kSubform) && node.ReadContent(true).value_or(CJXQ_WideString()).empty();
}
CXFA_Node* GetModel(CXFA_Node& node) { return node.GetPacketRoot(); }
// A node for which no namespace is found gives empty text, which IsCompatibleNamespace then
// compares like any other.
CJXQ_WideString GetNamespace(CXFA_Node& node) { return node.FindNamespaceUri().value_or(CJXQ_WideString()); }
// Null would be an object, so an element without a choice has nothing.
Value GetOneOfChild(CXFA_Node& node) {
  const std::vector<CXFA_Node*> chosen = node.CollectChildren(kChoiceChildren);
  // If several choice children are present, the first one collected is given.
  return chosen.empty() ? Value() : Value(chosen[0]);
}
constexpr Member OneOfChild() {
  Member member = Property<GetOneOfChild>(u"oneOfChild");
  // Property sets this flag only for getters that return a pointer. GetOneOfChild returns a Value,
  // so without this line a SOM expression could not go through "oneOfChild".
  member.is_object = true;
  return member;
}
CJXQ_WideString GetId(CXFA_Node& node) { return node.GetTextOrEmpty(XfaAttribute::kId); }
void SetId(CXFA_Node& node, CJXQ_WideString id) { node.SetAttributeFromText(XfaAttribute::kId, id, true); }

// Accepts any arguments and returns a new, empty list. The document keeps it, so it outlives this
// call.
CXFA_Object* GetDeltas(CXFA_Node& node, Arguments) {
  XfaDocument& document = node.GetDocument();
  return &document.Keep(std::make_unique<CXFA_ArrayNodeList>(document));
}

// ---- Models ----

Value CreateModelNode(CXFA_Node& model, CJXQ_WideString class_name, std::optional<CJXQ_WideString> name,
                      std::optional<CJXQ_WideString> /*namespace_uri*/) {
  // An unknown class name gives undefined, not an error.
  const XfaElementInfo* const element = XfaFindElementInfoByName(class_name);
  if (!element) return {};
  // An empty name counts as no name, so it passes even for elements that cannot have one.
  const bool is_named = name && !name->empty();
  // This is checked before the node is created, so the error leaves no unwanted node in the
  // packet.
  if (is_named && !XfaGetElementAttribute(element->id, XfaAttribute::kName))
    ThrowScriptError(kMessageNoProperty, {class_name, u"name"});
  CXFA_Node* const node = model.CreateNodeInPacket(element->id);
  // A failed creation and an unnamed node both leave here. What follows is for named nodes, so
  // only those in the datasets packet get their XML node at this point.
  if (!node || !is_named) return node;
  node->SetAttributeFromText(XfaAttribute::kName, *name, true);
  if (node->IsIn(kDatasetsPacket)) node->GetOrCreateXmlNode();
  return node;
}
bool IsCompatibleNamespace(CXFA_Node& model, Arguments arguments) {
  // Only a missing argument is an error; further ones are ignored. The comparison is exact, so
  // case and a trailing slash count.
  if (arguments.empty()) ThrowScriptError(kMessageArgumentCount, {u"isCompatibleNS"});
  return GetNamespace(model) == FromValue<CJXQ_WideString>(arguments[0]);
}
// Reads as undefined and ignores writes, but is marked as an object, so that SOM expressions may
// go through the name.
constexpr Member IdleObject(std::u16string_view name) {
  Member member = IdleProperty(name);
  member.is_object = true;
  return member;
}

// ---- Packets, and small elements ----

CJXQ_WideString GetPacketAttribute(CXFA_Node& packet, CJXQ_WideString name) {
  // A packet without an XML element gives empty text, just as setting or removing on it does
  // nothing. Scripts get no error in either case.
  const CFDE_XMLElement* const xml = packet.GetXmlElement();
  return xml ? xml->GetString(name) : CJXQ_WideString();
}
Value SetPacketAttribute(CXFA_Node& packet, CJXQ_WideString value, CJXQ_WideString name) {
  if (CFDE_XMLElement* const xml = packet.GetXmlElement()) xml->SetString(name, value);
  // Null on purpose of the signature: a void function would give the script undefined.
  // RemovePacketAttribute answers in the same way, with or without an XML element.
  return nullptr;
}
Value RemovePacketAttribute(CXFA_Node& packet, CJXQ_WideString name) {
  if (CFDE_XMLElement* const xml = packet.GetXmlElement()) xml->RemoveAttribute(name);
  return nullptr;
}
CJXQ_WideString GetPacketContent(CXFA_Node& packet) {
  const CFDE_XMLElement* const xml = packet.GetXmlElement();
  return xml ? xml->GetTextData() : CJXQ_WideString();
}
void SetPacketContent(CXFA_Node& packet, CJXQ_WideString text) {
  if (CFDE_XMLElement* const xml = packet.GetXmlElement()) xml->ReplaceText(text);
}
void Restore(CXFA_Node&) {}
CJXQ_WideString GetMetadata(CXFA_Node&, std::optional<Value>) { return {}; }
// The answer is the text "0", not a number or false. As a non-empty text it counts as true where a
// script value is converted to bool.
CJXQ_WideString GetStateless(CXFA_Node&) { return u"0"; }
CXFA_Object* GetThis(CXFA_Node& root) { return root.GetDocument().GetScriptContext()->GetCurrentThis(); }

// As the setter of "this" it makes an assignment pass without effect; with no setter the script
// would get the read-only error.
void IgnoreThis(CXFA_Node&, Value) {}

constexpr Member kNodeMembers[] = {
    Property<GetId, SetId>(u"id"),
    Property<IsContainer>(u"isContainer"),
    Property<IsNull>(u"isNull"),
    Property<GetModel>(u"model"),
    Property<GetNamespace>(u"ns"),
    OneOfChild(),
    Call<CloneNode>(u"clone"),
    Call<GetNodeAttribute>(u"getAttribute"),
    Call<SetNodeAttribute>(u"setAttribute"),
    Call<GetElement>(u"getElement"),
    Call<IsPropertySpecified>(u"isPropertySpecified"),
    Call<SetElement>(u"setElement"),
    Call<ApplyXsl>(u"applyXSL"),
    Call<AssignNode>(u"assignNode"),
    IdleMethod(u"saveFilteredXML"),
};
// "getDelta" gives undefined, while "getDeltas" gives a list, so a script can ask for its length.
constexpr Member kContainerMembers[] = {IdleMethod(u"getDelta"), Call<GetDeltas>(u"getDeltas")};
constexpr Member kModelMembers[] = {
    IdleObject(u"context"),
    IdleObject(u"aliasNode"),
    Call<CreateModelNode>(u"createNode"),
    Call<IsCompatibleNamespace>(u"isCompatibleNS"),
    IdleMethod(u"clearErrorList"),
};

constexpr XfaElement kPacketElement[] = {XfaElement::kPacket};
// Members of an element hide those of its class, so on a packet "getAttribute" and "setAttribute"
// reach the XML element and not the functions in kNodeMembers.
constexpr Member kPacketMembers[] = {
    Call<GetPacketAttribute>(u"getAttribute"),
    Call<SetPacketAttribute>(u"setAttribute"),
    Call<RemovePacketAttribute>(u"removeAttribute"),
    Property<GetPacketContent, SetPacketContent>(u"content"),
};
constexpr XfaElement kDeltaElement[] = {XfaElement::kDelta};
// "restore" takes no arguments and does nothing. The three properties read as undefined, and
// values assigned to them are not kept.
constexpr Member kDeltaMembers[] = {Call<Restore>(u"restore"), IdleProperty(u"currentValue"),
                                    IdleProperty(u"savedValue"), IdleProperty(u"target")};
constexpr XfaElement kDescElement[] = {XfaElement::kDesc};
constexpr Member kDescMembers[] = {Call<GetMetadata>(u"metadata")};
constexpr XfaElement kScriptElement[] = {XfaElement::kScript};
constexpr Member kScriptMembers[] = {Property<GetStateless>(u"stateless")};
constexpr XfaElement kRootElement[] = {XfaElement::kXfa};
constexpr Member kRootMembers[] = {Property<GetThis, IgnoreThis>(u"this")};

// Properties that forms may name, and that hold nothing.
constexpr XfaElement kIdleElements[][1] = {{XfaElement::kExclGroup},    {XfaElement::kHandler},
                                           {XfaElement::kSubmitFormat}, {XfaElement::kEncrypt},
                                           {XfaElement::kExtras},       {XfaElement::kSource}};
// Each row belongs to the row of the same number in kIdleElements: row 2 gives "mode" to
// kSubmitFormat. Changing the order of one array alone would put names on the wrong elements.
constexpr Member kIdleMembers[][1] = {{IdleProperty(u"transient")}, {IdleProperty(u"version")},
                                      {IdleProperty(u"mode")},      {IdleProperty(u"format")},
                                      {IdleProperty(u"type")},      {IdleProperty(u"db")}};

// The idle rows are listed one by one, so a new pair in the two arrays above has no effect until
// it gets its own entry here.
constexpr ElementMembers kElementMembers[] = {
    {kPacketElement, kPacketMembers},    {kDeltaElement, kDeltaMembers},
    {kDescElement, kDescMembers},        {kScriptElement, kScriptMembers},
    {kRootElement, kRootMembers},        {kIdleElements[0], kIdleMembers[0]},
    {kIdleElements[1], kIdleMembers[1]}, {kIdleElements[2], kIdleMembers[2]},
    {kIdleElements[3], kIdleMembers[3]}, {kIdleElements[4], kIdleMembers[4]},
    {kIdleElements[5], kIdleMembers[5]},
};

}  // namespace

std::span<const Member> GetNodeMembers() { return kNodeMembers; }
std::span<const Member> GetContainerMembers() { return kContainerMembers; }
std::span<const Member> GetModelMembers() { return kModelMembers; }
std::span<const ElementMembers> GetPacketMembers() { return kElementMembers; }

}  // namespace xfa
