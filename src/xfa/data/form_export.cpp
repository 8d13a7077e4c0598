/*
 * Turns form nodes back into XML text. SaveFormXml chooses between two ways, passed down as `all`:
 * a form packet holds what differs from the template, while another node is written in full.
 * FormNodeXml descends through containers and hands fields, drawings and properties to NodeXml,
 * which builds attributes and content first, so that an element with nothing to tell can be left
 * out. MarkDataGroups stands apart: it changes the XML of the data itself.
 */
#include "xfa/data/form_export.h"

#include <ranges>

#include "xfa/fields/field_data.h"
#include "xfa/model/document.h"
#include "xfa/xml/text_stream.h"
#include "xfa/xml/xml_tree.h"

using enum XfaElement;

namespace {

// The hundreds are the major part and the rest is the minor one, so 303 is written as "3.3".
constexpr int kDefaultVersion = 303;

// A blank is escaped when the unit before it in the input was a blank too. `previous` starts as
// one, so both blanks at the start of "  x" are escaped, while the one in "a b" stays as it is.
CJXQ_WideString EscapeForXml(CJXQ_WideView text, bool keeps_blanks) {
  CJXQ_WideString escaped;
  char16_t previous = u' ';
  for (const char16_t unit : xfa::KeepValidXmlChars(text)) {
    if (const char16_t* const entity = xfa::XmlEntityOf(unit)) {
      escaped.append(entity);
    } else if (keeps_blanks && unit == u' ' && previous == u' ') {
      escaped.append(u"&#x20;");  // readers may drop blanks at the beginning and behind others
    } else {
      escaped += unit;
    }
    previous = unit;
  }
  return escaped;
}

// The result begins with a blank, so that it can follow the element's name or another attribute
// directly. It is empty when the node does not store the attribute itself and `also_inherited` is
// not set.
CJXQ_WideString Attribute(const CXFA_Node& node, XfaAttribute attribute, bool also_inherited) {
  if (!also_inherited && !node.HasStoredAttribute(attribute)) return {};
  const std::optional<CJXQ_WideString> value = node.GetAttributeText(attribute, false);
  if (!value) return {};
  CJXQ_WideString text(u" ");
  text.append(XfaGetAttributeInfo(attribute)->name).append(u"=\"");
  text.append(EscapeForXml(*value, false)).append(u"\"");
  return text;
}

// The line breaks stand inside the tags, before the closing bracket, where XML ignores them.
// Between the tags they would become part of the content.
CJXQ_WideString WrapInTag(const CXFA_Node& node, CJXQ_WideView attributes, CJXQ_WideView content) {
  const CJXQ_WideView name = node.GetElementName();
  CJXQ_WideString text(u"<");
  text.append(name).append(attributes);
  if (content.empty()) return text.append(u"\n/>"), text;
  text.append(u"\n>").append(content).append(u"</").append(name).append(u"\n>");
  return text;
}

// The container that shows the value in which the node stands.
CXFA_Node* OwnerOfValue(const CXFA_Node& node) {
  const CXFA_Node* const value = node.GetParent();
  return value && value->Is(kValue) ? value->GetParent() : nullptr;
}

// A node that does not stand directly in a value has no owner here, so nothing of it is held back.
bool HoldsDataOrPassword(const CXFA_Node& node) {
  CXFA_Node* const owner = OwnerOfValue(node);
  return owner && owner->IsContainer() &&
         (owner->GetBoundDataNode() || CXFA_FieldData(*owner).GetUiElement() == kPasswordEdit);
}

// One element for each line, below one that is called like the list's field.
CJXQ_WideString ListContent(const CXFA_Node& node, CJXQ_WideView lines) {
  if (lines.empty()) return {};
  const CXFA_Node* const owner = node.GetParent() ? node.GetParent()->GetParent() : nullptr;
  const CJXQ_WideString own_name = owner ? owner->GetName() : CJXQ_WideString();
  const CJXQ_WideString name = own_name.empty() ? CJXQ_WideString(u"ListBox1") : own_name;
  CJXQ_WideString text(u"<");
  // The empty default namespace keeps these elements out of the one that SaveFormXml declares on
  // the root.
  text.append(name).append(u" xmlns=\"\"\n>");
  while (!lines.empty()) {
    // The last line may have no break behind it, so the end and the cut are both limited to what
    // is left. "x\ny" gives x and y, "x\n" gives just x, and an empty line between two others
    // gives an empty element.
    const size_t end = std::min(lines.find(u'\n'), lines.size());
    text.append(u"<value\n>").append(EscapeForXml(lines.substr(0, end), true)).append(u"</value\n>");
    lines.remove_prefix(std::min(end + 1, lines.size()));
  }
  text.append(u"</").append(name).append(u"\n>");
  return text;
}

CJXQ_WideString HeldContent(CXFA_Node& node, bool all) {
  if (!all && (!node.ReadContent() || HoldsDataOrPassword(node))) return {};
  // The first child that is text or XML decides; later ones are not looked at.
  for (CXFA_Node& leaf : node.Children()) {
    if (!leaf.Is(kTextNode) && !leaf.Is(kXmlNode) && !leaf.Is(kXhtmlNode)) continue;
    const CJXQ_WideString type =
        node.ReadTextValue(XfaAttribute::kContentType, false).value_or(CJXQ_WideString());
    const CJXQ_WideString value = leaf.ReadTextValue(XfaAttribute::kValue, false).value_or(CJXQ_WideString());
    if (leaf.Is(kXhtmlNode) && type == u"text/html") {
      const CFDE_XMLNode* const xml = node.GetXmlNode();
      return xml && xml->GetFirstChild() ? SaveXMLNode(*xml->GetFirstChild()) : CJXQ_WideString();
    }
    if (leaf.Is(kXmlNode) && type == u"text/xml") return ListContent(node, value);
    return EscapeForXml(value, true);
  }
  return {};
}

// A field, or any node that is no container. Empty when nothing of it differs from the template.
CJXQ_WideString NodeXml(CXFA_Node& node, bool all) {
  CJXQ_WideString attributes, content;
  const CXFA_Node* const owner = node.Is(kImage) ? OwnerOfValue(node) : nullptr;
  const bool has_image_data = owner && owner->GetBoundDataNode();
  // The name is skipped because it is put in front of the others at the end. The reference of an
  // image whose owner has data is left out of a packet, like other values from the data.
  for (const XfaAttribute attribute : std::views::reverse(XfaGetElementAttributeIds(node.GetElementId()))) {
    if (attribute == XfaAttribute::kName || (attribute == XfaAttribute::kHref && has_image_data && !all))
      continue;
    attributes.append(Attribute(node, attribute, all));
  }
  switch (node.GetObjectType()) {
    case XfaObjectType::kValueNode:
    case XfaObjectType::kTextLeafNode:
    case XfaObjectType::kContentValueNode:
      content = EscapeForXml(node.ReadTextValue(XfaAttribute::kValue).value_or(CJXQ_WideString()), true);
      break;
    case XfaObjectType::kContentHolderNode:
      content = HeldContent(node, all);
      break;
    default: {
      const CXFA_Node* const form_template = node.GetTemplateNode();
      const bool is_list = node.Is(kItems);
      // A list with more or fewer items than its template is written in full at once. With equal
      // numbers the items are compared first: if one of three has changed, the text made so far is
      // dropped and all three are written again.
      bool with_all =
          all || (is_list && (!form_template || form_template->TallyChildren() != node.TallyChildren()));
      for (CXFA_Node& child : node.Children()) content.append(NodeXml(child, with_all));
      if (is_list && !with_all && !content.empty()) {  // a changed list is written whole
        content.clear();
        for (CXFA_Node& child : node.Children()) content.append(NodeXml(child, true));
      }
    }
  }
  // A name that the node stores itself is reason enough to write it, even when nothing else
  // differs.
  if (content.empty() && attributes.empty() && !node.HasStoredAttribute(XfaAttribute::kName)) return {};
  return WrapInTag(node, Attribute(node, XfaAttribute::kName, true) + attributes, content);
}

// Containers other than fields and drawings are written even when nothing in them differs, so that
// a changed field keeps its place in the hierarchy. Of their attributes, apart from the name, only
// stored ones are written, whatever `all` says.
CJXQ_WideString FormNodeXml(CXFA_Node& node, bool all) {
  if (node.Is(kField) || node.Is(kDraw) || !node.IsContainer()) return NodeXml(node, all);
  CJXQ_WideString attributes = Attribute(node, XfaAttribute::kName, true);
  for (const XfaAttribute attribute : std::views::reverse(XfaGetElementAttributeIds(node.GetElementId()))) {
    if (attribute != XfaAttribute::kName) attributes.append(Attribute(node, attribute, false));
  }
  CJXQ_WideString content;
  for (CXFA_Node& child : node.Children()) content.append(FormNodeXml(child, all));
  return WrapInTag(node, attributes, content);
}

// "3.3", as in the template's namespace.
CJXQ_WideString VersionOfTemplate(XfaDocument& document) {
  const CXFA_Node* const form_template = document.GetPacket(u"template");
  const std::optional<CJXQ_WideString> uri =
      form_template ? form_template->FindNamespaceUri() : std::optional<CJXQ_WideString>();
  if (!uri) return u"2.8";
  // Zero stands for a namespace that is not known, for which the default version is taken.
  const int known = document.ReadTemplateVersion(*uri);
  const int version = known ? known : kDefaultVersion;
  return CJXQ_WideString::Format(u"%i.%i", version / 100, version % 100);
}

}  // namespace

CJXQ_WideString SaveFormXml(CXFA_Node& node) {
  if (node.GetObjectType() != XfaObjectType::kPacketRootNode) return FormNodeXml(node, true);
  CJXQ_WideString text(u"<form xmlns=\"http://www.xfa.org/schema/xfa-form/");
  text.append(VersionOfTemplate(node.GetDocument())).append(u"/\"\n>");
  for (CXFA_Node& child : node.Children()) text.append(FormNodeXml(child, false));
  text.append(u"</form\n>");
  return text;
}

void MarkDataGroups(CXFA_Node& data) {
  if (data.Is(kDataValue)) return;
  // Children come first, so that groups further down are marked even when this one returns early
  // below.
  for (CXFA_Node& child : data.Children()) MarkDataGroups(child);
  for (const CXFA_Node* const form_node : data.CollectBoundNodes()) {
    if (form_node->TestFlag(kNodeLayoutMade)) return;
  }
  CFDE_XMLElement* const xml = data.Is(kDataGroup) ? data.GetXmlElement() : nullptr;
  if (!xml) return;
  // An empty element alone does not show that it is a group. One with children needs no mark, so
  // an old mark is removed.
  if (data.GetFirstChild()) {
    xml->RemoveAttribute(u"xfa:dataNode");
  } else {
    xml->SetString(u"xfa:dataNode", u"dataGroup");
  }
}
