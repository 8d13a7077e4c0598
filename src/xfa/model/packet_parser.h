#pragma once

// Builds the nodes of a form from its XML: a whole document (XDP), or a piece that a script hands in.

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "base/pause.h"
#include "xfa/model/document.h"
#include "xfa/xml/xml_tree.h"

namespace xfa {

// Percent, or why there is no form.
enum LoadProgress : int { kLoaded = 100, kNoXml = -1, kNoForm = -3 };

}  // namespace xfa

class CXFA_SimpleParser {
 public:
  explicit CXFA_SimpleParser(XfaDocument& document);
  ~CXFA_SimpleParser();

  // The bytes must outlive the parse. kXdpPacket stands for a document with all its packets, another one for
  // that alone.
  void BeginParse(std::string_view bytes, XfaPackets packet = xfa::kXdpPacket);
  // Returns 100 once the document has its nodes, a negative number after a failure, and otherwise asks to be
  // called again.
  int ContinueParse(IJXQ_Pause* pause = nullptr);

 private:
  class Reader;

  XfaDocument& document_;
  XfaPackets packet_ = xfa::kXdpPacket;
  std::unique_ptr<Reader> reader_;
};

// Reads text as XML of the document, below a node of its own; returns null when it is none.
CFDE_XMLElement* ParseXmlText(XfaDocument& document, CJXQ_WideView text);

// Adds to a node the children that an XML node describes.
void BuildNodeFromXml(CXFA_Node& node, CFDE_XMLNode& xml);

// These tell whether an element is rich text, and how such text reads without its looks.
bool IsXhtmlElement(const CFDE_XMLElement& element);
CJXQ_WideString PlainTextOfRichText(const CFDE_XMLNode& xml);
