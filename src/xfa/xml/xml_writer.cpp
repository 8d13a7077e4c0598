// Writes an XML tree as text.

#include "xfa/xml/xml_tree.h"

namespace {

// What a reader would change in attributes, blanks and line ends, is written as references.
void WriteEscaped(CJXQ_TextSink& sink, CJXQ_WideView raw, bool is_attribute) {
  // This string owns the filtered characters. The view below only moves along it, so it has to
  // live until the loop ends.
  const CJXQ_WideString kept = xfa::KeepValidXmlChars(raw);
  CJXQ_WideView text = kept;
  while (!text.empty()) {
    // With no special character left, find_first_of gives npos, and std::min turns that into the
    // length of the rest. For "a<b" this is 1: "a" goes out as it is, then the reference for "<",
    // and the next round writes "b".
    const size_t plain =
        std::min(text.find_first_of(is_attribute ? u"&<>'\"\r\n\t" : u"&<>'\"\r"), text.size());
    sink.WriteText(text.substr(0, plain));
    text.remove_prefix(plain);
    if (text.empty()) return;
    // Without an entity, whatever is not a tab or a line feed is written as a carriage return. A
    // character added to the search lists above therefore needs an entity or a branch here.
    const char16_t* const entity = xfa::XmlEntityOf(text[0]);
    sink.WriteText(entity ? entity : text[0] == '\t' ? u"&#9;" : text[0] == '\n' ? u"&#10;" : u"&#13;");
    text.remove_prefix(1);
  }
}

void WriteCharData(CJXQ_TextSink& sink, CJXQ_WideView text) {
  CJXQ_WideString parts = xfa::KeepValidXmlChars(text);
  // "a]]>b" becomes "a]]]]><![CDATA[>b": one section ends after "a]]" and the next starts with
  // ">b", so a reader gets the same text back. The filter runs first because dropping a character
  // could itself bring "]]" and ">" together.
  parts.Replace(u"]]>", u"]]]]><![CDATA[>");  // the end of one section may not stand in it
  sink.WriteText(u"<![CDATA[");
  sink.WriteText(parts);
  sink.WriteText(u"]]>");
}

CJXQ_WideView EncodingName(xfa::CodePage code_page) {
  if (code_page == xfa::CodePage::kUtf8) return u"UTF-8";
  return code_page == xfa::CodePage::kUtf16LittleEndian ? u"UTF-16" : u"UTF-16be";
}

void WriteInstruction(CJXQ_TextSink& sink, const CFDE_XMLInstruction& instruction) {
  sink.WriteText(u"<?");
  // The declaration's own data is not copied. It is written anew, so that the encoding it names is
  // the one in which the sink writes.
  if (instruction.GetTargetName().EqualsNoCase(u"xml")) {
    sink.WriteText(u"xml version=\"1.0\" encoding=\"");
    sink.WriteText(EncodingName(sink.GetCodePage()));
    sink.WriteText(u"\"");
  } else {
    sink.WriteText(instruction.GetTargetName());
    CJXQ_WideString data = xfa::KeepValidXmlChars(instruction.GetAllData());
    // Trimming comes before the test for empty data, so data of blanks alone adds no space after
    // the target.
    data.TrimLeft();
    data.Replace(u"?>", u"? >");  // it would end here
    if (!data.empty()) sink.WriteText(u" ");
    sink.WriteText(data);
  }
  sink.WriteText(u"?>");
}

// Line breaks stand inside tags: between elements they would be text.
void WriteStart(CJXQ_TextSink& sink, CFDE_XMLNode& node) {
  // A node that matches no branch writes nothing itself, but the walk still visits its children.
  if (const CFDE_XMLElement* element = node.AsElement()) {
    sink.WriteText(u"<");
    sink.WriteText(element->GetTagName());
    for (const XmlAttribute& attribute : element->GetAttributes()) {
      sink.WriteText(u" ");
      sink.WriteText(attribute.name);
      sink.WriteText(u"=\"");
      WriteEscaped(sink, attribute.value, true);
      sink.WriteText(u"\"");
    }
    // With a child the tag stays open, and WriteEnd closes it later. Without one it closes here,
    // and WriteEnd is not called for it.
    sink.WriteText(element->GetFirstChild() ? u"\n>" : u"\n/>");
  } else if (node.GetType() == CFDE_XMLNode::Type::kCData) {
    // Asked before AsText() is tried below, because a CDATA node answers that too and would be
    // escaped.
    WriteCharData(sink, node.AsText()->GetText());
  } else if (const CFDE_XMLText* text = node.AsText()) {
    WriteEscaped(sink, text->GetText(), false);
  } else if (const CFDE_XMLInstruction* instruction = node.AsInstruction()) {
    WriteInstruction(sink, *instruction);
  }
}

void WriteEnd(CJXQ_TextSink& sink, CFDE_XMLNode& node) {
  const CFDE_XMLElement* element = node.AsElement();
  if (!element) return;
  sink.WriteText(u"</");
  sink.WriteText(element->GetTagName());
  sink.WriteText(u"\n>");
}

}  // namespace

// Without recursion: scripts can nest elements as deeply as they like.
void SaveXMLNode(CJXQ_TextSink& sink, const CFDE_XMLNode& root) {
  auto* node = const_cast<CFDE_XMLNode*>(&root);
  while (true) {
    WriteStart(sink, *node);
    if (node->GetFirstChild()) {
      node = node->GetFirstChild();
      continue;
    }
    // Climbs from a last child and closes each parent on the way. In <a><b/><c/></a>, c has no
    // sibling, so a is closed, and as the root it ends the walk. The root's own siblings are never
    // visited.
    while (node != &root && !node->GetNextSibling()) {
      node = node->GetParent();
      WriteEnd(sink, *node);
    }
    if (node == &root) return;
    node = node->GetNextSibling();
  }
}

CJXQ_WideString SaveXMLNode(const CFDE_XMLNode& node) {
  class Text : public IJXQ_StreamWrite {
   public:
    bool WriteBlock(base::ByteSpan bytes) override {
      text.append(reinterpret_cast<const char*>(bytes.data()), bytes.size());
      return true;
    }
    std::string text;
  };
  Text stream;
  CJXQ_TextSink sink(stream);
  SaveXMLNode(sink, node);
  sink.Flush();
  // The sink was made without naming a code page, so this relies on its default being UTF-8.
  return CJXQ_WideString::FromUTF8(stream.text);
}

bool CFDE_XMLDoc::SaveXML(IJXQ_StreamWrite& stream, xfa::CodePage code_page, bool byte_order_mark) {
  CJXQ_TextSink sink(stream, code_page);
  // It goes through the sink, so it is encoded like the text, and it has to be the first thing
  // written.
  if (byte_order_mark) sink.WriteText(u"\uFEFF");
  const CFDE_XMLNode* first = root_->GetFirstChild();
  const CFDE_XMLInstruction* declaration =
      first ? const_cast<CFDE_XMLNode*>(first)->AsInstruction() : nullptr;
  // A declaration that is already the first child is written by SaveXMLNode below. Adding one here
  // as well would give the file two.
  if (!declaration || !declaration->GetTargetName().EqualsNoCase(u"xml")) {
    WriteInstruction(sink, CFDE_XMLInstruction(*this, u"xml", {}));
  }
  SaveXMLNode(sink, *root_);
  return sink.Flush();
}
