// Reads any bytes as a form, takes its nodes apart and writes its XML, which must read as the same again.

#include <algorithm>

#include "base/streams.h"
#include "xfa/model/packet_parser.h"

namespace {

class Output : public IJXQ_StreamWrite {
 public:
  bool WriteBlock(base::ByteSpan bytes) override {
    text += base::AsText(bytes);
    return true;
  }
  std::string text;
};

std::string ReadAndWrite(std::string_view xml) {
  CFDE_XMLDoc document;
  if (!document.LoadXML(CJXQ_TextStream(xml).GetText())) __builtin_trap();
  Output output;
  document.SaveXML(output);
  return output.text;
}

void Shuffle(CXFA_Node& root) {
  std::vector<CXFA_Node*> nodes;
  for (CXFA_Node& node : root.Descendants()) {
    if (nodes.size() < 200) nodes.push_back(&node);
  }
  for (size_t i = 0; i < nodes.size(); ++i) {
    CXFA_Node& node = *nodes[i];
    node.ReadContent();
    node.ComputeKeepIntact();
    node.FindNamespaceUri();
    node.WriteContent(u"1e5\n2", {.notify = true, .by_script = true, .sync_data = true});
    if (i % 3 == 0 && node.GetParent()) node.GetParent()->UnlinkChild(node, true);
    if (i % 5 == 0) node.AppendChild(*nodes[i / 2]);
    if (i % 7 == 0) node.DuplicateNode(i % 2);
  }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string_view bytes(reinterpret_cast<const char*>(data), size);
  XfaDocument document;
  CXFA_SimpleParser parser(document);
  parser.BeginParse(bytes);
  if (parser.ContinueParse() == xfa::kNoXml) return 0;

  Output written;
  document.GetXml().SaveXML(written);
  // The first writing leaves out what XML can't hold. What it leaves must last.
  const std::string again = ReadAndWrite(written.text);
  if (ReadAndWrite(again) != again) __builtin_trap();

  if (document.GetRoot()) Shuffle(*document.GetRoot());
  return 0;
}
