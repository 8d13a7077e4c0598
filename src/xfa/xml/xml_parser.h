#pragma once

// Reads a document step by step and tells a handler what is there.

#include <vector>

#include "base/pause.h"
#include "xfa/xml/xml_tokens.h"

class XmlSaxHandler {
 public:
  virtual ~XmlSaxHandler() = default;
  // Positions count in UTF-16 units: of the "<" that opens the element, and behind the ">" that closes it.
  virtual void EnterTag(CJXQ_WideView /*name*/, size_t /*position*/) {}
  virtual void AddAttribute(CJXQ_WideView /*name*/, CJXQ_WideView /*value*/) {}
  virtual void StartTagDone() {}
  virtual void CloseTag(size_t /*position*/) {}
  virtual void AddText(CJXQ_WideView /*text*/, bool /*is_cdata*/) {}
  virtual void AddInstruction(CJXQ_WideView /*target*/, CJXQ_WideView /*data*/) {}
};

class CFDE_XMLSAXParser {
 public:
  // Both must outlive the parser.
  CFDE_XMLSAXParser(CJXQ_WideView text, XmlSaxHandler& handler) : tokens_(text), handler_(handler) {}

  // Returns percent. Less than 100 means paused, call again; -1 that this is no XML. Then the handler was
  // told of what stood before the error.
  int DoParser(IJXQ_Pause* pause = nullptr);

 private:
  CFDE_XMLSyntaxParser tokens_;
  XmlSaxHandler& handler_;
  std::vector<CJXQ_WideString> open_;
  bool has_failed_ = false;
};
