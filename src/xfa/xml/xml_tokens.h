#pragma once

// XML text taken apart. Declarations of document types are passed over, so no entity of a document is ever
// defined, fetched or expanded.

#include "base/wide_string.h"

namespace xfa {

enum class XmlToken {
  kInstruction,   // name, and all its data as text
  kElementStart,  // name
  kAttribute,     // name and text
  kStartTagEnd,   // the element stays open
  kElementEnd,    // name; empty for "/>"
  kText,          // with references resolved
  kCData,
  kError,  // for good
  kEnd
};

}  // namespace xfa

class CFDE_XMLSyntaxParser {
 public:
  // The text must outlive the parser.
  explicit CFDE_XMLSyntaxParser(CJXQ_WideView text) : text_(text) {}

  xfa::XmlToken ParseNext();
  // These tell of the last token. Line ends are "\n".
  const CJXQ_WideString& GetName() const { return name_; }
  const CJXQ_WideString& GetText() const { return value_; }

  size_t GetTokenStart() const { return token_start_; }  // in the text
  size_t GetCharPosition() const { return position_; }   // behind the last token
  int GetProgress() const;                               // percent; -1 after an error

 private:
  bool Accept(CJXQ_WideView literal);
  CJXQ_WideView TakeUntil(CJXQ_WideView end);  // and goes on behind it
  CJXQ_WideView TakeName();
  void SkipSpaces();
  bool SkipDocumentType();
  xfa::XmlToken ReadTag();
  xfa::XmlToken ReadInTag();
  xfa::XmlToken Fail();

  CJXQ_WideView text_;
  size_t position_ = 0;
  size_t token_start_ = 0;
  CJXQ_WideString name_, value_;
  int depth_ = 0;
  bool in_tag_ = false;
  bool failed_ = false;
};

bool IsXmlNameChar(char16_t unit, bool first);
