// `pdfhost info`: tells what a document is and holds.

#include <cstdio>
#include <string>

#include "host/command_line/json.h"
#include "host/command_line/opened_document.h"
#include "host/command_line/verbs.h"
#include "pdf/core/file/file_parser.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/page.h"

namespace host {

void RunInfo(const Arguments& arguments) {
  const OpenedDocument opened(arguments.Operands()[0], arguments);
  CJXQPDF_Document& document = opened.Document();

  std::string boxes, rotations;
  for (int index = 0; index < document.GetPageCount(); ++index) {
    const char* const separator = index > 0 ? ", " : "";
    CJXQPDF_Dictionary* const dictionary = document.GetPage(index);
    if (!dictionary) {  // counted by the page tree, but lost
      boxes.append(separator).append("null");
      rotations.append(separator).append("null");
      continue;
    }
    CJXQPDF_Page page;
    page.Load(&document, dictionary, /*create_render_cache=*/false);
    boxes.append(separator).append(JsonBox(page.GetBBox()));
    rotations.append(separator).append(std::to_string(page.GetRotation() * 90));
  }
  std::printf("{\"pages\": %d, \"encrypted\": %s, \"boxes\": [%s], \"rotations\": [%s]}\n",
              document.GetPageCount(), opened.Parser().GetEncryptDict() ? "true" : "false", boxes.c_str(),
              rotations.c_str());
}

}  // namespace host
