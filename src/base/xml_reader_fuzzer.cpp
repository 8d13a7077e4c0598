// Reads any bytes as XML and looks at the whole tree.

#include "base/xml_reader.h"

namespace {

void Visit(const CJXQ_XMLElement& element) {
  element.GetAttrValue("xml:lang");
  element.GetAttrInteger("n");
  // The element's own tag makes matches likely where elements of one name are nested.
  element.CountElements("", element.GetTagName());
  for (int i = 0; i < element.CountChildren(); ++i) {
    if (const CJXQ_XMLElement* child = element.GetElement(i)) Visit(*child);
    // Asked for elements too, which must give empty text.
    element.GetContent(i);
  }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string_view text(reinterpret_cast<const char*>(data), size);
  // White space is treated differently in each mode, so the same bytes are read both ways.
  for (const bool keep_spaces : {false, true}) {
    size_t parsed_size = 0;
    const auto root = CJXQ_XMLElement::Parse(text, keep_spaces, &parsed_size);
    // More bytes read than given would mean that the count of what is left went wrong.
    if (parsed_size > size) __builtin_trap();
    if (root) Visit(*root);
  }
  return 0;
}
