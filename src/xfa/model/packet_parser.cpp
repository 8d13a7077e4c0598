/*
 * Turns the bytes of a form into XML and that XML into the document's tree of nodes. BeginParse
 * sets up a Reader, each call of ContinueParse lets it read on, and the call that ends the XML
 * hands the top element to PacketLoader. This sorts the packets, loads them in a fixed order and
 * has NodeBuilder make nodes from their elements. The Reader also notes where template and data
 * stand, because a form packet is accepted only if its checksum fits those bytes. BuildNodeFromXml
 * uses NodeBuilder without the rest, to fill a node that exists already.
 */
#include "xfa/model/packet_parser.h"

#include <algorithm>
#include <utility>

#include "xfa/model/packet_checksum.h"

namespace {

constexpr CJXQ_WideView kXhtmlUri = u"http://www.w3.org/1999/xhtml";
constexpr CJXQ_WideView kSchemaInstanceUri = u"http://www.w3.org/2001/XMLSchema-instance";
constexpr CJXQ_WideView kPackageUris[] = {u"http://www.xfa.com/schema/xfa-package/",
                                          u"http://www.xfa.org/schema/xfa-package/"};
// The four blanks of XML. Others, such as a no-break space, make a text count as content.
constexpr CJXQ_WideView kBlanks = u" \t\r\n";

bool IsBlankText(CJXQ_WideView text) { return text.find_first_not_of(kBlanks) == text.npos; }

bool IsDataUri(CJXQ_WideView uri) { return uri.starts_with(XfaGetPacketInfo(xfa::kDatasetsPacket)->uri); }

// Bookkeeping of XFA and XML: no data of the form.
bool IsServiceUri(CJXQ_WideView uri) {
  return uri == kSchemaInstanceUri || std::ranges::find(kPackageUris, uri) != std::end(kPackageUris);
}

// The local name must fit in any case; how much of the URI must fit depends on the packet.
// kUriIgnored wins over kUriPrefix, and with neither the URI must be equal.
bool MatchPacketElement(const CFDE_XMLElement& element, const XfaPacketInfo& packet) {
  if (element.GetLocalTagName() != packet.name) return false;
  if (packet.match & xfa::kUriIgnored) return true;
  const CJXQ_WideString uri = element.GetNamespaceURI();
  return packet.match & xfa::kUriPrefix ? uri.starts_with(packet.uri) : uri == packet.uri;
}

bool MatchPacketElement(const CFDE_XMLElement& element, XfaPackets packet) {
  return MatchPacketElement(element, *XfaGetPacketInfo(packet));
}

struct AttributeName {
  CJXQ_WideView prefix, local;
};

// Cuts at the first colon: "xfa:dataNode" gives "xfa" and "dataNode", while "name" gives an empty
// prefix. Both parts are views into the argument, which has to outlive them.
AttributeName SplitAttributeName(CJXQ_WideView name) {
  const size_t colon = name.find(u':');
  if (colon == name.npos) return {{}, name};
  return {name.substr(0, colon), name.substr(colon + 1)};
}

// Attributes without a prefix are in no namespace.
CJXQ_WideString UriOfAttribute(const CFDE_XMLElement& element, CJXQ_WideView prefix) {
  // An undeclared prefix gives an empty URI too. Whoever must tell the two cases apart has to look
  // at the prefix as well, as ReadDataAttributes does.
  return prefix.empty() ? CJXQ_WideString()
                        : element.ResolveNamespacePrefix(prefix).value_or(CJXQ_WideString());
}

// An attribute of the data's own namespace, such as "xfa:dataNode".
CJXQ_WideString GetDataAttribute(const CFDE_XMLElement& element, CJXQ_WideView local_name) {
  for (const XmlAttribute& attribute : element.GetAttributes()) {
    const auto [prefix, local] = SplitAttributeName(attribute.name);
    if (local == local_name && IsDataUri(UriOfAttribute(element, prefix))) return attribute.value;
  }
  // A missing attribute and an empty one look the same to the caller.
  return {};
}

// What "#xml" content reads as: a line for each element.
CJXQ_WideString LinesOfXml(const CFDE_XMLElement& element) {
  CJXQ_WideString lines;
  for (CFDE_XMLNode* child = element.GetFirstChild(); child; child = child->GetNextSibling()) {
    if (const CFDE_XMLElement* item = child->AsElement()) {
      (lines += item->GetTextData()) += u'\n';
    } else if (const CFDE_XMLText* text = child->AsText(); text && !IsBlankText(text->GetText())) {
      // This assigns and does not add: a text takes the place of the lines collected before it, so
      // "<a>1</a>x<b>2</b>" reads as "x2" and a line break.
      lines = text->GetText();
    }
  }
  return lines;
}

// Builds nodes from XML. Nodes get their XML only when they stand in the tree: until then, nothing that they
// are told is written back.
class NodeBuilder {
 public:
  // Only documents have instructions that matter.
  NodeBuilder(XfaDocument& document, bool reads_instructions)
      : document_(document), reads_instructions_(reads_instructions) {}

  void LoadElementChildren(CXFA_Node& node, CFDE_XMLNode& xml, bool all_attributes = true);
  void LoadContentNode(CXFA_Node& node, CFDE_XMLNode& xml);
  void LoadDataChildren(CXFA_Node& node, CFDE_XMLNode& xml);

  // The name is written while the node has no XML yet, so nothing there changes. The result can be
  // null.
  CXFA_Node* MakeNode(XfaPackets packet, XfaElement element, CJXQ_WideView name) {
    CXFA_Node* node = document_.CreateNode(packet, element);
    if (node && !name.empty()) node->WriteTextValue(XfaAttribute::kName, name);
    return node;
  }

 private:
  // Returns whether the element says that it has no value.
  bool ReadAttributes(CXFA_Node& node, const CFDE_XMLElement& xml, bool all_attributes);
  void ReadInstruction(const CFDE_XMLInstruction& instruction);
  CXFA_Node* AppendData(CXFA_Node& parent, XfaElement kind, CJXQ_WideView name, CFDE_XMLNode& xml);
  bool ReadDataAttributes(CXFA_Node& node, CFDE_XMLElement& xml);
  CJXQ_WideString LoadDataValue(CXFA_Node& node, CFDE_XMLElement& xml);

  XfaDocument& document_;
  const bool reads_instructions_;
};

// Attributes are found by local name, whatever their prefix, and unknown ones are skipped. Without
// all_attributes, as for a form whose state is not to be restored, only name, save and the
// override of a value node are taken over. A nil counts in either case.
bool NodeBuilder::ReadAttributes(CXFA_Node& node, const CFDE_XMLElement& xml, bool all_attributes) {
  bool is_nil = false;
  for (const XmlAttribute& attribute : xml.GetAttributes()) {
    const CJXQ_WideView name = SplitAttributeName(attribute.name).local;
    if (name == u"nil" && attribute.value == u"true") {
      is_nil = true;
    } else if (const XfaAttributeInfo* info = XfaFindAttributeInfoByName(name)) {
      const bool is_typed_over = info->id == XfaAttribute::kOverride && node.Is(XfaElement::kValue);
      if (all_attributes || is_typed_over || info->id == XfaAttribute::kName ||
          info->id == XfaAttribute::kSave) {
        node.SetAttributeFromText(info->id, attribute.value);
      }
    }
  }
  return is_nil;
}

// Sets flags on the document and never clears one. The words of the instruction count by position:
// the version is first, the scripting mark second, and the mark is looked at only if
// ReadTemplateVersion accepts the version.
void NodeBuilder::ReadInstruction(const CFDE_XMLInstruction& instruction) {
  const std::vector<CJXQ_WideString> data = instruction.GetData();
  if (data.empty()) return;
  if (instruction.GetTargetName() == u"originalXFAVersion") {
    if (document_.ReadTemplateVersion(data[0]) && data.size() > 1 && data[1] == u"v2.7-scripting:1") {
      document_.SetFlag(XfaDocument::kScriptsOfVersion27, true);
    }
  } else if (instruction.GetTargetName() == u"acrobat" && data.size() > 1 && data[0] == u"JavaScript" &&
             data[1] == u"strictScoping") {
    document_.SetFlag(XfaDocument::kStrictScoping, true);
  }
}

// Nodes of these types take their content as one value through LoadContentNode; the others are
// searched for child elements.
bool HoldsText(XfaObjectType type) {
  return type == XfaObjectType::kValueNode || type == XfaObjectType::kTextLeafNode ||
         type == XfaObjectType::kContentValueNode || type == XfaObjectType::kContentHolderNode;
}

// Makes a node for each child element with a known name and goes down into it; an unknown element
// is left out with all that it holds. Attributes are read before AppendChild and contents after
// it, so a child that the parent refuses costs no further work.
void NodeBuilder::LoadElementChildren(CXFA_Node& node, CFDE_XMLNode& xml, bool all_attributes) {
  const XfaPackets packet = node.GetPacket();
  bool has_choice = false;
  for (CFDE_XMLNode* child = xml.GetFirstChild(); child; child = child->GetNextSibling()) {
    if (const CFDE_XMLInstruction* instruction = child->AsInstruction(); instruction && reads_instructions_) {
      ReadInstruction(*instruction);
    }
    const CFDE_XMLElement* element = child->AsElement();
    const XfaElementInfo* info = element ? XfaFindElementInfoByName(element->GetLocalTagName()) : nullptr;
    if (!info) continue;
    const XfaPropertyInfo* property = XfaGetElementChild(node.GetElementId(), info->id, packet);
    const bool is_choice = property && property->is_choice;
    // Of children that exclude each other, the first one made wins; later ones become null here
    // and are skipped.
    CXFA_Node* made = is_choice && has_choice ? nullptr : document_.CreateNode(packet, info->id);
    if (!made) continue;
    has_choice |= is_choice;

    // Must come before ReadAttributes, so that a name given in the XML is set later than this one.
    if (packet == xfa::kConfigPacket) made->WriteTextValue(XfaAttribute::kName, element->GetLocalTagName());
    const bool is_nil = ReadAttributes(*made, *element, all_attributes);
    if (!node.AppendChild(*made)) continue;
    // In the configuration, these two are plain texts.
    const bool is_ambiguous = info->id == XfaElement::kValidate || info->id == XfaElement::kLocale;
    // For validate and locale the packet decides, not the type: text in the configuration, child
    // elements elsewhere.
    if (!(is_ambiguous ? packet == xfa::kConfigPacket : HoldsText(info->type))) {
      LoadElementChildren(*made, *child, all_attributes);
    } else if (!is_nil) {
      LoadContentNode(*made, *child);
    }
    made->ChangeFlag(kNodeInitialized, true);
  }
}

// Reads the content of xml as one value. It is plain text unless the node is an exData whose
// content type says HTML or XML. If the value turns out empty, nothing is written and no child is
// made.
void NodeBuilder::LoadContentNode(CXFA_Node& node, CFDE_XMLNode& xml) {
  XfaElement kind = XfaElement::kTextNode;
  if (node.Is(XfaElement::kExData)) {
    // A saved form leaves out what its template says.
    const CFDE_XMLElement* const markup = xml.GetFirstElement();
    if (markup && IsXhtmlElement(*markup) && !node.HasStoredAttribute(XfaAttribute::kContentType))
      node.WriteTextValue(XfaAttribute::kContentType, u"text/html");
    const CJXQ_WideString type = node.GetTextOrEmpty(XfaAttribute::kContentType);
    if (type == u"text/html") {
      kind = XfaElement::kXhtmlNode;
      // Rich text keeps a link to its XML, since the value written below is only its plain text.
      node.SetXmlNode(&xml);
    } else if (type == u"text/xml") {
      kind = XfaElement::kXmlNode;
    }
  }
  // Only the first child counts; blanks before the markup of rich text do not.
  CFDE_XMLNode* child = xml.GetFirstChild();
  while (child && (child->AsInstruction() || (kind != XfaElement::kTextNode && child->AsText() &&
                                              IsBlankText(child->AsText()->GetText())))) {
    child = child->GetNextSibling();
  }
  if (!child) return;
  CJXQ_WideString value;
  const CFDE_XMLElement* element = child->AsElement();
  if (kind == XfaElement::kTextNode) {
    if (const CFDE_XMLText* text = child->AsText()) value = text->GetText();
    // A text may go on behind a comment, or in a CDATA section.
    while (child->AsText() && child->GetNextSibling() && child->GetNextSibling()->AsText()) {
      // "a<!--x-->b" stands as two texts and gives "ab". An element or an instruction in between
      // ends the value: "a<?x?>b" gives "a".
      child = child->GetNextSibling();
      value += child->AsText()->GetText();
    }
  } else if (element) {
    if (kind == XfaElement::kXmlNode) value = LinesOfXml(*element);
    if (kind == XfaElement::kXhtmlNode && IsXhtmlElement(*element)) value = PlainTextOfRichText(*element);
  }
  if (value.empty()) return;
  CXFA_Node* holder = &node;
  // A content holder keeps its value in a child of the kind found above; any other node takes it
  // itself.
  if (node.GetObjectType() == XfaObjectType::kContentHolderNode) {
    holder = document_.CreateNode(node.GetPacket(), kind);
    if (!holder || !node.AppendChild(*holder)) return;
    holder->ChangeFlag(kNodeInitialized, true);
  }
  holder->WriteTextValue(XfaAttribute::kValue, value);
}

// On return the node is linked to its XML, so what a caller writes to it afterwards can reach the
// XML too. LoadDataValue undoes the link for a while for this reason.
CXFA_Node* NodeBuilder::AppendData(CXFA_Node& parent, XfaElement kind, CJXQ_WideView name,
                                   CFDE_XMLNode& xml) {
  CXFA_Node* node = MakeNode(xfa::kDatasetsPacket, kind, name);
  if (!node || !parent.AppendChild(*node)) return nullptr;
  node->SetXmlNode(&xml);
  node->ChangeFlag(kNodeInitialized, true);
  return node;
}

// Attributes are data too, but for those of XML and XFA. Returns whether the element says that it has no
// value.
bool NodeBuilder::ReadDataAttributes(CXFA_Node& node, CFDE_XMLElement& xml) {
  // The name is only noted in the loop and the attribute removed behind it, since removing it at
  // once would change the list that the loop walks through.
  CJXQ_WideString nil_name;
  for (const XmlAttribute& attribute : xml.GetAttributes()) {
    const auto [prefix, local] = SplitAttributeName(attribute.name);
    if (attribute.name == u"xmlns" || prefix == u"xmlns" || prefix == u"xml") continue;
    const CJXQ_WideString uri = UriOfAttribute(xml, prefix);
    // The prefix is not declared, so the attribute belongs to no known namespace and is not taken
    // as data.
    if (!prefix.empty() && uri.empty()) continue;
    if (local == u"nil" && attribute.value == u"true") {
      nil_name = attribute.name;
      continue;
    }
    if (IsServiceUri(uri) || IsDataUri(uri)) continue;
    CXFA_Node* value = MakeNode(xfa::kDatasetsPacket, XfaElement::kDataValue, local);
    if (!value) continue;
    value->WriteTextValue(XfaAttribute::kQualifiedName, attribute.name);
    value->WriteTextValue(XfaAttribute::kValue, attribute.value);
    value->WriteEnumValue(XfaAttribute::kContains, XfaEnum::kMetaData);
    if (!node.AppendChild(*value)) continue;
    // The link goes to the element that carries the attribute; the qualified name written above
    // tells which attribute it is.
    value->SetXmlNode(&xml);
    value->ChangeFlag(kNodeInitialized, true);
  }
  if (nil_name.empty()) return false;
  xml.RemoveAttribute(nil_name);
  return true;
}

// An explicit dataNode decides first, then a content type, which marks a value. Otherwise a child
// element outside XHTML makes a group: "<a><b/></a>" is one, while "<a>1</a>" and "<a/>" are
// values.
bool IsDataGroup(const CFDE_XMLElement& element) {
  const CJXQ_WideString kind = GetDataAttribute(element, u"dataNode");
  if (kind == u"dataGroup") return true;
  if (kind == u"dataValue" || !GetDataAttribute(element, u"contentType").empty()) return false;
  for (const CFDE_XMLElement* child = element.GetFirstElement(); child; child = child->GetNextElement()) {
    if (!IsXhtmlElement(*child)) return true;
  }
  return false;
}

// Loads what is inside xml, not xml itself. Blank texts between elements are dropped, others
// become values without a name. Elements in the service namespaces are left out with their
// contents.
void NodeBuilder::LoadDataChildren(CXFA_Node& node, CFDE_XMLNode& xml) {
  for (CFDE_XMLNode* child = xml.GetFirstChild(); child; child = child->GetNextSibling()) {
    if (const CFDE_XMLText* text = child->AsText(); text && !IsBlankText(text->GetText())) {
      if (CXFA_Node* value = MakeNode(xfa::kDatasetsPacket, XfaElement::kDataValue, {})) {
        value->WriteTextValue(XfaAttribute::kValue, text->GetText());
        node.AppendChild(*value);
        value->SetXmlNode(child);
        value->ChangeFlag(kNodeInitialized, true);
      }
    }
    CFDE_XMLElement* element = child->AsElement();
    if (!element || IsServiceUri(element->GetNamespaceURI())) continue;
    // The data of the form, even before there are any.
    const bool is_all_data = node.Is(XfaElement::kDataModel) && element->GetLocalTagName() == u"data" &&
                             IsDataUri(element->GetNamespaceURI());
    const bool is_group = is_all_data || IsDataGroup(*element);
    CXFA_Node* made = AppendData(node, is_group ? XfaElement::kDataGroup : XfaElement::kDataValue,
                                 element->GetLocalTagName(), *element);
    if (!made) continue;
    // Comes before the contents, so the values made from attributes are the first children. For a
    // group the answer is not used: its children are loaded even with a nil.
    const bool is_nil = ReadDataAttributes(*made, *element);
    if (is_group) {
      LoadDataChildren(*made, *element);
    } else if (!is_nil) {
      LoadDataValue(*made, *element);
    }
  }
}

// "a<b>1</b>c" is the value "a1c" with the parts "a", "1" (named b) and "c". Returns the value.
CJXQ_WideString NodeBuilder::LoadDataValue(CXFA_Node& node, CFDE_XMLElement& xml) {
  // Text waits in pending until an element outside XHTML or the end closes it. In "a<b>1</b>c", b
  // closes "a" and adds its own "1" by recursion, and the last end_text() adds "c".
  // LoadDataChildren sends such mixed content here only if a dataNode or content type marks the
  // element as a value; otherwise IsDataGroup makes it a group.
  CJXQ_WideString value, pending;
  CFDE_XMLNode* pending_xml = nullptr;
  bool has_parts = false;
  const auto end_text = [&] {
    if (pending.empty()) return;
    // Without parts the text is just the node's own value: "abc" appends no child.
    if (CXFA_Node* part = MakeNode(xfa::kDatasetsPacket, XfaElement::kDataValue, {}); part && has_parts) {
      part->WriteTextValue(XfaAttribute::kValue, pending);
      node.AppendChild(*part);
      part->SetXmlNode(pending_xml);
      part->ChangeFlag(kNodeInitialized, true);
    }
    value += std::exchange(pending, {});
    pending_xml = nullptr;
  };
  for (CFDE_XMLNode* child = xml.GetFirstChild(); child; child = child->GetNextSibling()) {
    CFDE_XMLElement* element = child->AsElement();
    if (const CFDE_XMLText* text = child->AsText()) {
      if (!pending_xml) pending_xml = child;
      pending += text->GetText();
    } else if (element && IsXhtmlElement(*element)) {
      if (!pending_xml) pending_xml = child;
      pending += PlainTextOfRichText(*element);
    } else if (element) {
      // Set before end_text(), so that the text in front of the first element becomes a part as
      // well.
      has_parts = true;
      end_text();
      CXFA_Node* part = AppendData(node, XfaElement::kDataValue, element->GetLocalTagName(), *element);
      if (part) value += LoadDataValue(*part, *element);
    }
  }
  end_text();
  // The XML says so already.
  node.SetXmlNode(nullptr);
  // AppendData has linked the node already. With the link in place, the joined value could be
  // written back into an element that holds it in pieces.
  node.WriteTextValue(XfaAttribute::kValue, value);
  node.SetXmlNode(&xml);
  return value;
}

}  // namespace

// Goes by the namespace alone, whatever the tag.
bool IsXhtmlElement(const CFDE_XMLElement& element) { return element.GetNamespaceURI() == kXhtmlUri; }

// Walks in document order, and a break comes in front of the element's own text.
// "<p>a</p><p>b</p>" gives two lines and no break at the start, as the first p finds no text yet.
// Right behind a break, a div adds no other, but a p does: "a<br/><p>b</p>" has two breaks between
// "a" and "b".
CJXQ_WideString PlainTextOfRichText(const CFDE_XMLNode& xml) {
  CJXQ_WideString text;
  for (auto* node = const_cast<CFDE_XMLNode*>(&xml); node; node = node->GetNextInOrder(xml)) {
    if (const CFDE_XMLText* part = node->AsText()) text += part->GetText();
    const CFDE_XMLElement* element = node->AsElement();
    if (!element) continue;
    const CJXQ_WideString name(element->GetLocalTagName());
    const bool breaks = name.EqualsNoCase(u"br") || (name.EqualsNoCase(u"p") && !text.empty()) ||
                        (name.EqualsNoCase(u"div") && !text.empty() && text.back() != '\n');
    if (breaks) text += u'\n';
  }
  return text;
}

// Null if the text can't be read as XML or holds no element. The element stands in a fragment made
// by the document's XML, so the caller does not own it.
CFDE_XMLElement* ParseXmlText(XfaDocument& document, CJXQ_WideView text) {
  CFDE_XMLNode& fragment = document.GetXml().CreateFragment();
  return document.GetXml().LoadXML(text, fragment) ? fragment.GetFirstElement() : nullptr;
}

// Gives an existing node new children from what is inside xml; xml itself gets no node. Unlike the
// loading of a document, this lets no processing instruction change the document's flags.
void BuildNodeFromXml(CXFA_Node& node, CFDE_XMLNode& xml) {
  NodeBuilder builder(node.GetDocument(), false);
  if (!node.IsIn(xfa::kDatasetsPacket)) {
    if (node.GetObjectType() == XfaObjectType::kContentHolderNode) {
      builder.LoadContentNode(node, xml);
    } else {
      builder.LoadElementChildren(node, xml);
    }
    return;
  }
  if (!node.Is(XfaElement::kDataValue)) return builder.LoadDataChildren(node, xml);
  // A data value takes only the first element of xml, as one child with the plain text for its
  // value. What stands beside that element is not read.
  CFDE_XMLElement* element = xml.GetFirstElement();
  if (!element) return;
  CXFA_Node* value =
      builder.MakeNode(xfa::kDatasetsPacket, XfaElement::kDataValue, element->GetLocalTagName());
  if (!value) return;
  const CJXQ_WideString text = PlainTextOfRichText(*element);
  if (!text.empty()) value->WriteTextValue(XfaAttribute::kValue, text);
  node.AppendChild(*value);
  value->SetXmlNode(element);
  value->ChangeFlag(kNodeInitialized, true);
}

// Reads the XML and notes where the template and the data stand in the bytes.
class CXFA_SimpleParser::Reader : public CFDE_XMLDOMParser {
 public:
  // stream_ has to be declared before parser_: members are initialised in the order of their
  // declaration, and the parser is built from the stream's text.
  Reader(std::string_view bytes, CFDE_XMLNode& root)
      : CFDE_XMLDOMParser(root),
        bytes_(bytes),
        stream_(bytes),
        parser_(stream_.GetText(), *this),
        root_(root) {}

  int Continue(IJXQ_Pause* pause) { return parser_.DoParser(pause); }
  CFDE_XMLElement* GetTop() const { return root_.GetFirstElement(); }

  // The base class goes first, since GetCurrent() must already be the new element. The top element
  // has depth 1 and packets depth 2, so a deeper "template" does not count. Only the first
  // template and the first datasets are noted, by local name alone.
  void EnterTag(CJXQ_WideView name, size_t position) override {
    CFDE_XMLDOMParser::EnterTag(name, position);
    if (++depth_ != 2) return;
    const CJXQ_WideView local = GetCurrent().AsElement()->GetLocalTagName();
    if (local == u"template" && !template_.start) current_ = &template_;
    if (local == u"datasets" && !datasets_.start) current_ = &datasets_;
    if (current_) current_->start = position;
  }
  // Back at depth 1, a child of the top element has just ended. current_ is set only inside a
  // noted packet, so the end of any other child changes nothing.
  void CloseTag(size_t position) override {
    CFDE_XMLDOMParser::CloseTag(position);
    if (--depth_ != 1 || !current_) return;
    current_->end = position;
    current_ = nullptr;
  }

  // Of template and data as they stand in the file; empty if one is missing.
  std::string GetChecksum() const {
    // An end of 0 means that the packet was not found or not closed. The empty result can match no
    // stored checksum, because LoadFormPacket insists on 28 characters.
    if (!template_.end || !datasets_.end) return {};
    CXFA_ChecksumContext checksum;
    // The template goes first, in whatever order the file has the two; the digest depends on it.
    for (const Packet& packet : {template_, datasets_}) {
      // Positions count units of the decoded text, but the hash runs over the bytes of the file.
      const size_t start = stream_.ToByteOffset(packet.start);
      checksum.HashRange(bytes_.substr(start, stream_.ToByteOffset(packet.end) - start));
    }
    return checksum.Finish();
  }

 private:
  struct Packet {
    size_t start = 0, end = 0;  // UTF-16 units; never 0 behind the top element's tag
  };

  const std::string_view bytes_;
  const CJXQ_TextStream stream_;
  CFDE_XMLSAXParser parser_;
  CFDE_XMLNode& root_;
  int depth_ = 0;
  Packet template_, datasets_;
  Packet* current_ = nullptr;
};

CXFA_SimpleParser::CXFA_SimpleParser(XfaDocument& document) : document_(document) {}
CXFA_SimpleParser::~CXFA_SimpleParser() = default;

// Drops the XML of an earlier parse and prepares a new reader; the nodes come with ContinueParse.
// The reader keeps only a view, so the bytes must stay in place until ContinueParse has given its
// final result. The packet says as what the top element will be loaded.
void CXFA_SimpleParser::BeginParse(std::string_view bytes, XfaPackets packet) {
  packet_ = packet;
  CFDE_XMLNode& root = document_.GetXml().GetRoot();
  root.DeleteChildren();
  reader_ = std::make_unique<Reader>(bytes, root);
}

namespace {

// Packets in the order in which forms need them.
class PacketLoader {
 public:
  // The checksum comes as a function because it takes a walk through two whole packets. It is
  // called only for a form packet that has a stored checksum of the right length.
  PacketLoader(XfaDocument& document, std::function<std::string()> checksum)
      : document_(document), builder_(document, true), checksum_(std::move(checksum)) {}

  CXFA_Node* LoadPacket(CFDE_XMLElement& element, XfaPackets packet);

 private:
  CXFA_Node* LoadXdpPacket(CFDE_XMLElement& element);
  CXFA_Node* LoadFormPacket(CFDE_XMLElement& element);
  CXFA_Node* LoadDatasetsPacket(CFDE_XMLElement& element);
  CXFA_Node* LoadPlainPacket(CFDE_XMLElement& element, XfaPackets packet, XfaElement root);
  bool Append(CXFA_Node& root, CXFA_Node* packet);

  XfaDocument& document_;
  NodeBuilder builder_;
  std::function<std::string()> checksum_;
};

// The node returned is linked to its XML but has no parent yet: the caller appends it or makes it
// the root. Null if the element does not fit the packet asked for or no node can be made.
CXFA_Node* PacketLoader::LoadPacket(CFDE_XMLElement& element, XfaPackets packet) {
  switch (packet) {
    case xfa::kAnyPacket:
      return nullptr;
    case xfa::kXdpPacket:
      return LoadXdpPacket(element);
    case xfa::kConfigPacket:
      return LoadPlainPacket(element, packet, XfaElement::kConfig);
    case xfa::kTemplatePacket: {
      const CJXQ_WideString uri = element.GetNamespaceURI();
      // An element in no namespace can still tell its version by declaring the prefix xfa. This
      // runs before the children are loaded, so an instruction inside the template is read after
      // the namespace.
      document_.ReadTemplateVersion(uri.empty() ? element.GetString(u"xmlns:xfa") : uri);
      return LoadPlainPacket(element, packet, XfaElement::kTemplate);
    }
    case xfa::kFormPacket:
      return LoadFormPacket(element);
    case xfa::kDatasetsPacket:
      return LoadDatasetsPacket(element);
    case xfa::kSourceSetPacket:
      return LoadPlainPacket(element, packet, XfaElement::kSourceSet);
    case xfa::kLocaleSetPacket:
      return LoadPlainPacket(element, packet, XfaElement::kLocaleSet);
    case xfa::kConnectionSetPacket:
      return LoadPlainPacket(element, packet, XfaElement::kConnectionSet);
    case xfa::kXdcPacket: {
      CXFA_Node* node = MatchPacketElement(element, packet)
                            ? builder_.MakeNode(packet, XfaElement::kXdc, element.GetLocalTagName())
                            : nullptr;
      if (node) node->SetXmlNode(&element);
      return node;
    }
    default: {
      // Any other packet is kept without being read: its node has the tag name and a link to the
      // XML, but no children.
      CXFA_Node* node = builder_.MakeNode(xfa::kXdpPacket, XfaElement::kPacket, element.GetTagName());
      if (node) node->SetXmlNode(&element);
      return node;
    }
  }
}

CXFA_Node* PacketLoader::LoadPlainPacket(CFDE_XMLElement& element, XfaPackets packet, XfaElement root) {
  if (!MatchPacketElement(element, packet)) return nullptr;
  CXFA_Node* node = builder_.MakeNode(packet, root, XfaGetPacketInfo(packet)->name);
  if (!node) return nullptr;
  builder_.LoadElementChildren(*node, element);
  // Linked last, so that appending the children writes nothing back into the XML that they came
  // from.
  node->SetXmlNode(&element);
  return node;
}

// What a user has done to the form, kept only while template and data are those that it was stored with.
CXFA_Node* PacketLoader::LoadFormPacket(CFDE_XMLElement& element) {
  constexpr size_t kChecksumLength = 28;
  const CJXQ_WideString stored = element.GetString(u"checksum");
  // Comparing the length first saves the hashing when no usable checksum is stored.
  if (!MatchPacketElement(element, xfa::kFormPacket) || stored.size() != kChecksumLength || !checksum_)
    return nullptr;
  if (std::string_view(stored.UTF8Encode()) != checksum_()) return nullptr;
  CXFA_Node* node = builder_.MakeNode(xfa::kFormPacket, XfaElement::kForm, u"form");
  if (!node) return nullptr;
  node->WriteTextValue(XfaAttribute::kChecksum, stored);
  // Needs the template in the tree already, which is why LoadXdpPacket loads the form last.
  const CXFA_Node* form_template = document_.GetPacket(u"template");
  const CXFA_Node* top = form_template ? form_template->FindChildByElement(XfaElement::kSubform) : nullptr;
  // Without a template or a top subform, everything is restored. If restoreState is not auto, the
  // nodes are still made, but ReadAttributes takes only a few of their attributes.
  const bool restores_all = !top || top->GetEnumOrUnknown(XfaAttribute::kRestoreState) == XfaEnum::kAuto;
  builder_.LoadElementChildren(*node, element, restores_all);
  node->SetXmlNode(&element);
  return node;
}

CXFA_Node* PacketLoader::LoadDatasetsPacket(CFDE_XMLElement& element) {
  // Three shapes are accepted: the datasets element, an XDP with datasets among its children, and
  // data by themselves. The first two give a data model, the last a data group.
  CFDE_XMLElement* datasets = MatchPacketElement(element, xfa::kDatasetsPacket) ? &element : nullptr;
  if (MatchPacketElement(element, xfa::kXdpPacket)) {
    datasets = element.GetFirstElement();
    while (datasets && !MatchPacketElement(*datasets, xfa::kDatasetsPacket))
      datasets = datasets->GetNextElement();
  }
  if (datasets) {
    CXFA_Node* node = builder_.MakeNode(xfa::kDatasetsPacket, XfaElement::kDataModel, u"datasets");
    if (!node) return nullptr;
    builder_.LoadDataChildren(*node, *datasets);
    node->SetXmlNode(datasets);
    return node;
  }
  // Data by itself.
  CFDE_XMLElement* data = &element;
  if (element.GetLocalTagName() != u"data" || !IsDataUri(element.GetNamespaceURI())) {
    // LoadDataChildren makes nodes only for what is inside the element it gets. The wrapper puts
    // the top element itself inside, so that it becomes a node too.
    data = &document_.GetXml().CreateXmlElement(u"xfa:data");
    data->InsertChildNode(element);
  }
  CXFA_Node* node = builder_.MakeNode(xfa::kDatasetsPacket, XfaElement::kDataGroup, data->GetLocalTagName());
  if (!node) return nullptr;
  builder_.LoadDataChildren(*node, *data);
  element.RemoveAttribute(u"xmlns:xfa");  // where the data go, the prefix is declared; until here it counts
  node->SetXmlNode(data);
  return node;
}

// A packet that could not be loaded is passed over: a form packet with an outdated checksum is
// just absent, and the other packets stay.
bool PacketLoader::Append(CXFA_Node& root, CXFA_Node* packet) {
  if (packet) root.AppendChild(*packet);
  return packet;
}

// Sorts the children first and loads them afterwards, so their order in the file can't break what
// one packet needs from another. Null if there is no template, or if a packet that may occur only
// once occurs again.
CXFA_Node* PacketLoader::LoadXdpPacket(CFDE_XMLElement& element) {
  if (!MatchPacketElement(element, xfa::kXdpPacket)) return nullptr;
  CXFA_Node* root = builder_.MakeNode(xfa::kXdpPacket, XfaElement::kXfa, u"xfa");
  if (!root) return nullptr;
  // Set before the packets are loaded, because LoadFormPacket looks for the template through the
  // document. If this function gives up further down, ContinueParse replaces the root with null.
  document_.SetRoot(root);
  for (const auto& [name, attribute] :
       {std::pair(u"uuid", XfaAttribute::kUuid), {u"timeStamp", XfaAttribute::kTimeStamp}}) {
    if (element.HasAttribute(name)) root->WriteTextValue(attribute, element.GetString(name));
  }

  struct Found {
    CFDE_XMLElement* element;
    XfaPackets packet;
  };
  std::vector<Found> others;
  CFDE_XMLElement* config = nullptr;
  CFDE_XMLElement* datasets = nullptr;
  CFDE_XMLElement* form = nullptr;
  bool has_template = false;
  XfaPackets seen = 0;
  for (CFDE_XMLElement* child = element.GetFirstElement(); child; child = child->GetNextElement()) {
    const XfaPacketInfo* info = XfaFindPacketInfoByName(child->GetLocalTagName());
    // A known name in a foreign namespace is treated like an unknown name: the element is kept as
    // a user packet.
    if (!info || !MatchPacketElement(*child, *info)) info = XfaGetPacketInfo(xfa::kUserPacket);
    if (info->packet == xfa::kXdpPacket) continue;
    if ((info->match & xfa::kOnlyOne) && (seen & info->packet)) return nullptr;
    seen |= info->packet;
    if (info->packet == xfa::kConfigPacket) {
      config = child;
    } else if (info->packet == xfa::kDatasetsPacket) {
      datasets = child;
    } else if (info->packet == xfa::kFormPacket) {
      form = child;
    } else {
      has_template |= info->packet == xfa::kTemplatePacket;
      others.push_back({child, info->packet});
    }
  }
  if (!has_template) return nullptr;
  if (config) Append(*root, LoadPacket(*config, xfa::kConfigPacket));
  // These keep the order of the file, and the template is among them.
  for (const auto& [child, packet] : others) Append(*root, LoadPacket(*child, packet));
  if (datasets) Append(*root, LoadPacket(*datasets, xfa::kDatasetsPacket));
  if (form) Append(*root, LoadPacket(*form, xfa::kFormPacket));
  root->SetXmlNode(&element);
  return root;
}

}  // namespace

// Gives 0 to 49 while the XML is being read, half of the parser's own progress: 99 becomes 49. The
// call that reaches 100 also builds all nodes and gives a result code. Without a reader, before
// BeginParse or after a final result, the answer is kNoForm.
int CXFA_SimpleParser::ContinueParse(IJXQ_Pause* pause) {
  if (!reader_) return xfa::kNoForm;
  const int progress = reader_->Continue(pause);
  if (progress >= 0 && progress < 100) return progress / 2;
  // Taken out of the member, so that this parse can't be continued, but alive until the function
  // returns: the checksum function below still needs the reader's positions and bytes.
  const std::unique_ptr<Reader> reader = std::move(reader_);
  // The old tree goes even if the new XML turns out to be unreadable.
  document_.SetRoot(nullptr);
  if (progress < 0) return xfa::kNoXml;
  CFDE_XMLElement* top = reader->GetTop();
  PacketLoader loader(document_, [&] { return reader->GetChecksum(); });
  document_.SetRoot(top ? loader.LoadPacket(*top, packet_) : nullptr);
  return document_.GetRoot() ? xfa::kLoaded : xfa::kNoForm;
}
