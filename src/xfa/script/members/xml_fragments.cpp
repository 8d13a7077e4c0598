// XML that scripts load into a node, and write from one.

#include <algorithm>

#include "xfa/data/form_export.h"
#include "xfa/model/document.h"
#include "xfa/model/packet_parser.h"
#include "xfa/script/members/field_access.h"
#include "xfa/script/members/lists.h"
#include "xfa/xml/xml_tree.h"

namespace xfa {
namespace {

// Implements loadXML, which parses text into new children of a node, and saveXML, which writes a
// node out as text. Loading builds the nodes under a duplicate of the target and then moves them
// over one by one through Adopt, so the target changes only once parsing has worked.
constexpr char16_t kXmlDeclaration[] = u"<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n";

void Adopt(CXFA_Node& from, CXFA_Node& child, CXFA_Node& to, CXFA_Node* before) {
  // The child must leave its old parent before it can be inserted elsewhere.
  from.UnlinkChild(child, true);
  if (to.InsertChildBefore(child, before) && !child.TestFlag(kNodeInitialized)) child.MarkReady();
}

// Nobody knows yet of texts that were built from XML: the layout, calculations, the data.
void TellTextsBelow(CXFA_Node& node) {
  // Collected first, because writing a text can change the tree that the loop walks through.
  std::vector<CXFA_Node*> texts;
  for (CXFA_Node& below : node.Descendants()) {
    if (below.GetObjectType() == XfaObjectType::kTextLeafNode) texts.push_back(&below);
  }
  for (CXFA_Node* const text : texts) WriteByScript(*text, text->GetContentText());
}

void LoadXml(CXFA_Node& node, CJXQ_WideString text, std::optional<bool> ignore_root,
             std::optional<bool> overwrite) {
  XfaDocument& document = node.GetDocument();
  // Charged before parsing, by the number of tags and the length, so that the cost counts before
  // the memory is used.
  SpendScriptMemory(document, std::ranges::count(text, u'<'), text.size());
  CFDE_XMLElement* const parsed = text.empty() ? nullptr : ParseXmlText(document, text);
  CXFA_Node* const holder = parsed ? node.DuplicateNode(false) : nullptr;
  if (!holder) return;

  // The new nodes get an element of their own, with the tag of this node's.
  const CFDE_XMLElement* const own = node.GetXmlElement();
  CFDE_XMLElement& xml =
      document.GetXml().CreateXmlElement(own ? CJXQ_WideView(own->GetTagName()) : node.GetElementName());
  // By default the root is dropped: <a><b/><c/></a> adds b and c, and with false it adds a. An
  // XHTML root always stays.
  if (ignore_root.value_or(true) && !IsXhtmlElement(*parsed)) {
    while (CFDE_XMLNode* const child = parsed->GetFirstChild()) xml.InsertChildNode(*child);
  } else {
    xml.InsertChildNode(*parsed);
  }
  holder->SetXmlNode(&xml);
  BuildNodeFromXml(*holder, xml);

  // With overwrite the new nodes go before the first old one, so everything from there on is old
  // and can be removed below.
  CXFA_Node* const first_old = overwrite.value_or(false) ? node.GetFirstChild() : nullptr;
  while (CXFA_Node* const child = holder->GetFirstChild()) Adopt(*holder, *child, node, first_old);
  if (!overwrite.value_or(false)) return;
  for (CXFA_Node* old = first_old; old;) {
    // Fetched before the unlinking, which cuts the link to the next sibling.
    CXFA_Node* const next = old->GetNextSibling();
    node.UnlinkChild(*old, true);
    old = next;
  }
  if (node.Is(XfaElement::kExData) && node.IsIn(kFormPacket)) node.SetXmlNode(&xml);
  TellTextsBelow(node);
}

CJXQ_WideString SaveXml(CXFA_Node& node, std::optional<CJXQ_WideString> format) {
  // The format is only checked; pretty and no format give the same text.
  if (format && *format != u"pretty") ThrowScriptError(kMessageArgumentMismatch);
  if (node.IsIn(kFormPacket)) return kXmlDeclaration + SaveFormXml(node);
  // Nodes of other packets give empty text, without even the declaration.
  if (!node.IsIn(kDatasetsPacket)) return {};
  MarkDataGroups(node);
  const CFDE_XMLElement* const xml = node.GetXmlElement();
  return xml ? kXmlDeclaration + SaveXMLNode(*xml) : CJXQ_WideString(kXmlDeclaration);
}

constexpr Member kFragmentMembers[] = {Call<LoadXml>(u"loadXML"), Call<SaveXml>(u"saveXML")};

}  // namespace

std::span<const Member> GetFragmentMembers() { return kFragmentMembers; }

}  // namespace xfa
