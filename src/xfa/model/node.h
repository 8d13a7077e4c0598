#pragma once

// The nodes of an XFA form. The document owns them all until it goes: what is removed is only unlinked, so no
// pointer to a node ever dangles while its document lives.

#include <iterator>
#include <optional>
#include <utility>
#include <variant>
#include <vector>

#include "base/wide_string.h"
#include "xfa/fwd.h"
#include "xfa/model/schema.h"
#include "xfa/xml/tree_links.h"

// Everything that scripts can hold.
class CXFA_Object {
 public:
  CXFA_Object(XfaDocument& document, XfaObjectType type, XfaElement element)
      : document_(document), element_(element), type_(type) {}
  CXFA_Object(const CXFA_Object&) = delete;
  CXFA_Object& operator=(const CXFA_Object&) = delete;
  virtual ~CXFA_Object() = default;

  XfaDocument& GetDocument() const { return document_; }
  XfaObjectType GetObjectType() const { return type_; }
  bool IsNode() const { return type_ >= XfaObjectType::kStructureNode && type_ != XfaObjectType::kThisProxy; }
  CXFA_Node* AsNode();  // null for other objects

  XfaElement GetElementId() const { return element_; }
  bool Is(XfaElement element) const { return element_ == element; }
  CJXQ_WideView GetElementName() const { return XfaGetElementInfo(element_)->name; }
  uint32_t GetElementNameHash() const;

 private:
  XfaDocument& document_;
  const XfaElement element_;
  const XfaObjectType type_;
};

enum class XfaRelative { kParent, kFirstChild, kNextSibling, kPreviousSibling };

// Bits of a node.
enum XfaNodeFlag : uint32_t {
  kNodeInitialized = 0x20,   // complete; from now on changes are reported
  kNodeDetached = 0x200,     // removed from its parent
  kNodeUnmerged = 0x8000,    // left from an earlier merge, and not yet used by this one
  kNodeLayoutMade = 0x10000  // a leader or trailer that the layout has added
};

// Which children: content, properties or both.
enum XfaChildKinds : unsigned {
  kContentChildren = 1,  // also "variables" and "pageSet"
  kPropertyChildren = 2,
  kAllChildren = 3,
  kChoiceChildren = 4  // the one that was chosen; its default is made when there is none
};

// How a value is written. Scripts and users set all of them, the engine mostly none.
struct XfaWrite {
  bool notify = false;     // tell the host before and after
  bool by_script = false;  // the change counts as a script's, which calculations ask for
  bool sync_data = false;  // also to the bound data, and to other fields bound to it
};

class CXFA_Node final : public CXFA_Object, public xfa::TreeLinks<CXFA_Node> {
 public:
  // Only documents make nodes: XfaDocument::CreateNode.
  CXFA_Node(XfaDocument& document, const XfaElementInfo& element, XfaPackets packet);

  XfaPackets GetPacket() const { return packet_; }
  bool IsIn(XfaPackets packets) const { return packet_ & packets; }
  bool IsContainer() const { return GetObjectType() == XfaObjectType::kFormContainerNode; }

  // ---- The tree ----

  CXFA_Node* GetRelative(XfaRelative which) const;
  // Passes over nodes of other types; kParent goes on to further ancestors.
  CXFA_Node* GetRelativeOfType(XfaRelative which, XfaObjectType type) const;

  template <CXFA_Node* (*kNext)(const CXFA_Node&, const CXFA_Node&)>
  class Range;
  // for (CXFA_Node& child : node.Children()). The child that is visited may be removed only after a step on.
  auto Children() const;
  auto Descendants() const;  // without the node itself

  CXFA_Node* FindChildByElement(XfaElement element) const;
  CXFA_Node* FindNextSiblingByElement(XfaElement element) const;
  CXFA_Node* FindChildByName(CJXQ_WideView name) const;
  CXFA_Node* FindChildByNameHash(uint32_t hash) const;
  CXFA_Node* FindNextSiblingByNameHash(uint32_t hash) const;

  // Counts children; without `element`, all of them. With `only_content`, properties do not count.
  int TallyChildren(std::optional<XfaElement> element = {}, bool only_content = false) const;
  CXFA_Node* GetChildAt(int index, std::optional<XfaElement> element = {}, bool only_content = false) const;
  // `depth` 1: only the children themselves.
  std::vector<CXFA_Node*> CollectChildren(unsigned kinds, std::optional<XfaElement> element = {},
                                          int depth = 1);
  // Returns null if this element has no such property, or not that many. With `create` a missing one is made,
  // unless another choice exists.
  CXFA_Node* GetOrCreateProperty(int index, XfaElement element, bool create = true);
  CXFA_Node* GetProperty(XfaElement element) { return GetOrCreateProperty(0, element); }

  // ---- Changes of the tree. A node is never put below itself, nor where it would lie too deep. ----

  // A negative index means the end. Returns false, and changes nothing, for an index beyond the end.
  bool InsertChildAt(int index, CXFA_Node& node);
  // Null means the end. Returns false if the node has a parent, or `before` is no child of this one.
  bool InsertChildBefore(CXFA_Node& node, CXFA_Node* before = nullptr);
  bool AppendChild(CXFA_Node& node) { return InsertChildBefore(node); }
  bool UnlinkChild(CXFA_Node& node, bool notify);  // false if it is no child
  CXFA_Node* CreateNodeInPacket(XfaElement element, uint32_t flags = kNodeInitialized);  // without a parent

  void ChangeFlag(uint32_t flags, bool on, bool notify = false);
  bool TestFlag(XfaNodeFlag flag) const;  // kNodeDetached: or an ancestor
  void MarkReady() { ChangeFlag(kNodeInitialized, true, true); }

  // A node of the form that looks up in this one what it lacks itself.
  CXFA_Node* CopyTemplateIntoForm(bool recursive);
  CXFA_Node* DuplicateNode(bool recursive);  // in the same packet, bound to nothing

  CXFA_Node* GetTemplateNode() const { return IsIn(xfa::kDatasetsPacket) ? nullptr : template_; }
  // Only data nodes have one.
  CXFA_Node* GetDataDescriptionLink() const { return IsIn(xfa::kDatasetsPacket) ? template_ : nullptr; }
  void SetTemplateLink(CXFA_Node* node) { template_ = node; }

  CFDE_XMLNode* GetXmlNode() const { return xml_; }
  CFDE_XMLElement* GetXmlElement() const;  // null if it mirrors none
  void SetXmlNode(CFDE_XMLNode* xml) { xml_ = xml; }
  CFDE_XMLNode* GetOrCreateXmlNode();

  // ---- Attributes: the node's own, else its template's, else the default of XFA ----

  std::optional<XfaEnum> ReadEnumValue(XfaAttribute attribute, bool use_default = true) const;
  std::optional<bool> ReadBooleanValue(XfaAttribute attribute, bool use_default = true) const;
  std::optional<int> ReadIntegerValue(XfaAttribute attribute, bool use_default = true) const;
  std::optional<XfaMeasurement> ReadMeasurementValue(XfaAttribute attribute, bool use_default = true) const;
  // Only for kValue, `use_template` may be false.
  std::optional<CJXQ_WideString> ReadTextValue(XfaAttribute attribute, bool use_default = true,
                                               bool use_template = true) const;
  XfaEnum GetEnumOrUnknown(XfaAttribute attribute) const;
  int GetIntegerOrZero(XfaAttribute attribute) const;
  float GetPointsOrZero(XfaAttribute attribute) const;
  CJXQ_WideString GetTextOrEmpty(XfaAttribute attribute) const;
  CJXQ_WideString GetName() const;
  uint32_t GetNameHash() const { return name_hash_; }  // 0 without a name
  bool HasStoredAttribute(XfaAttribute attribute, bool use_template = false) const;
  // Returns any attribute as it stands in a file.
  std::optional<CJXQ_WideString> GetAttributeText(XfaAttribute attribute, bool use_default = true) const;
  CJXQ_WideString GetAttributeTextByName(CJXQ_WideView name, bool use_default = true) const;

  void WriteEnumValue(XfaAttribute attribute, XfaEnum value, bool notify = false);
  void WriteBooleanValue(XfaAttribute attribute, bool value, bool notify = false);
  void WriteIntegerValue(XfaAttribute attribute, int value, bool notify = false);
  void WriteMeasurementValue(XfaAttribute attribute, XfaMeasurement value, bool notify = false);
  void WriteTextValue(XfaAttribute attribute, CJXQ_WideView text, bool notify = false,
                      bool by_script = false);
  void SetAttributeFromText(XfaAttribute attribute, CJXQ_WideView text, bool notify = false);
  void SetAttributeTextByName(CJXQ_WideView name, CJXQ_WideView text, bool notify = false);
  void RemoveAttribute(XfaAttribute attribute);  // DropStoredData
  void CopyStoredDataTo(CXFA_Node& target, bool overwrite) const;
  void RefreshNameHash();

  bool ValueIsXmlAttribute() const;  // of a data node
  XfaEnum ComputeKeepIntact() const;
  std::optional<CJXQ_WideString> FindLocaleName() const;
  std::optional<CJXQ_WideString> FindNamespaceUri() const;
  CXFA_Node* GetPacketRoot() const;

  // ---- Content: what a field or a data node holds ----

  std::optional<CJXQ_WideString> ReadContent(bool by_script = false, bool use_template = true);
  CJXQ_WideString GetContentText() { return ReadContent().value_or(CJXQ_WideString()); }
  // `formatted` is what the data gets.
  void WriteContent(CJXQ_WideView value, CJXQ_WideView formatted, XfaWrite how);
  void WriteContent(CJXQ_WideView value, XfaWrite how = {}) { WriteContent(value, value, how); }
  void WriteValueAndXml(CJXQ_WideView value, CJXQ_WideView xml_value, XfaWrite how = {});

  // ---- Bindings between form and data ----

  // These link a data node with the form nodes that show it. Both return how many there are afterwards.
  int AddBoundNode(CXFA_Node& form_node);
  int RemoveBoundNode(CXFA_Node& form_node);
  std::vector<CXFA_Node*> CollectBoundNodes() const { return bound_; }
  bool HasBoundNode() const { return IsIn(xfa::kDatasetsPacket) && !bound_.empty(); }
  // Returns the data that a form node shows, or null.
  CXFA_Node* GetBoundDataNode() const;
  void SetBoundDataNode(CXFA_Node* data);
  void ClearBoundNodesInSubtree();

  // Returns what fields/ keeps for a field or draw, and layout/ for each node that it has laid out. Not
  // owned.
  CXFA_FieldData* GetWidgetDataLink() const { return field_data_; }
  void SetWidgetDataLink(CXFA_FieldData* data) { field_data_ = data; }
  CXFA_LayoutItem* GetLayoutItem() const { return layout_item_; }  // the first of its pieces
  void SetLayoutItem(CXFA_LayoutItem* item) { layout_item_ = item; }

  // ---- Repeated subforms ----

  // These serve an instance manager: the node "_Row" before the subforms "Row".
  int CountInstances() const;
  CXFA_Node* GetInstance(int index) const;
  CXFA_Node* MakeInstance(bool merge);  // null, or without a parent
  // Without `count`, they are counted.
  void PlaceInstance(CXFA_Node& instance, int position, std::optional<int> count, bool align_data);
  void DropInstance(CXFA_Node& instance, bool unbind_data);
  // Both throw xfa::ScriptError for numbers out of range.
  void ShiftInstance(int to, int from);
  void SetInstanceCount(int count);
  // These serve a subform.
  int GetInstanceIndex() const;
  CXFA_Node* FindInstanceManager() const;

  // Runs what scripts call "click", "calculate" and so on. `element` is what the caller takes the node for.
  // Returns what the host returns, or 0 when the event is not run.
  int RunNamedEvent(CJXQ_WideView event, XfaElement element);

 private:
  friend class XfaDocument;
  using Value = std::variant<int, XfaMeasurement, CJXQ_WideString>;
  struct Attribute {
    XfaAttribute id;
    Value value;
  };

  const Value* FindStored(XfaAttribute attribute, bool use_template = true) const;
  void Store(XfaAttribute attribute, Value value, bool notify, bool by_script);
  void WriteTypedValue(XfaAttribute attribute, int value, CJXQ_WideView xml_text, bool notify);
  std::optional<int> ReadTypedValue(XfaAttribute attribute, XfaAttributeType type, bool use_default) const;
  void NotifyAttributeChanged(XfaAttribute attribute, bool by_script);
  bool CanHold(const CXFA_Node& node) const;
  void LinkBefore(CXFA_Node& node, CXFA_Node* before);
  CXFA_Node* AppendNew(XfaElement element);
  bool MirrorsXml() const;
  bool ShowsChildValues() const;
  void MirrorText(XfaAttribute attribute, CJXQ_WideView text);
  CXFA_Node* FindContentNode();
  CXFA_Node* GetOrCreateContentLeaf();
  void WriteLinesToData(CJXQ_WideView value, XfaWrite how);
  std::vector<CXFA_Node*> CollectInstances() const;

  CXFA_Node* template_ = nullptr;
  CFDE_XMLNode* xml_ = nullptr;
  CXFA_FieldData* field_data_ = nullptr;
  CXFA_LayoutItem* layout_item_ = nullptr;
  // A bit for each element that has ever been a child: long tables are not searched for what they lack.
  uint64_t child_elements_ = 0;
  std::vector<Attribute> attributes_;
  std::vector<std::pair<CJXQ_WideString, CJXQ_WideString>> custom_attributes_;
  std::vector<CXFA_Node*> bound_;  // of a form node: its data node
  int height_ = 0;                 // at least as many levels as there are below
  uint32_t name_hash_ = 0;
  uint32_t flags_ = 0;
  const XfaPackets packet_;
};

// Returns whether a field is a list of which several items may be chosen. Its value has a line for each.
bool IsMultiSelectChoiceList(const CXFA_Node& field);

inline CXFA_Node* CXFA_Object::AsNode() { return IsNode() ? static_cast<CXFA_Node*>(this) : nullptr; }

template <CXFA_Node* (*kNext)(const CXFA_Node&, const CXFA_Node&)>
class CXFA_Node::Range {
 public:
  class Iterator {
   public:
    using difference_type = std::ptrdiff_t;
    using value_type = CXFA_Node;
    Iterator() = default;
    Iterator(CXFA_Node* node, const CXFA_Node* root) : node_(node), root_(root) {}
    CXFA_Node& operator*() const { return *node_; }
    Iterator& operator++() {
      node_ = kNext(*node_, *root_);
      return *this;
    }
    Iterator operator++(int) {
      Iterator old = *this;
      ++*this;
      return old;
    }
    bool operator==(const Iterator& other) const { return node_ == other.node_; }

   private:
    CXFA_Node* node_ = nullptr;
    const CXFA_Node* root_ = nullptr;
  };

  explicit Range(const CXFA_Node& root) : root_(root) {}
  Iterator begin() const { return {root_.GetFirstChild(), &root_}; }
  Iterator end() const { return {}; }

 private:
  const CXFA_Node& root_;
};

namespace xfa {
inline CXFA_Node* NextChild(const CXFA_Node& node, const CXFA_Node&) { return node.GetNextSibling(); }
inline CXFA_Node* NextDescendant(const CXFA_Node& node, const CXFA_Node& root) {
  return node.GetNextInOrder(root);
}
}  // namespace xfa

inline auto CXFA_Node::Children() const { return Range<xfa::NextChild>(*this); }
inline auto CXFA_Node::Descendants() const { return Range<xfa::NextDescendant>(*this); }
