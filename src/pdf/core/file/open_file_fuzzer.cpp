// Opens any bytes as a PDF, then asks for its pages, their labels and its objects.

#include <algorithm>

#include "base/memory_stream.h"
#include "host/own_host.h"
#include "pdf/core/file/file_parser.h"
#include "pdf/core/navigation/destinations.h"
#include "pdf/core/navigation/page_labels.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/object_writer.h"

// Returns 0 for rejected and accepted input alike. Results are dropped, since a fault shows itself
// as a crash, a hang or a sanitizer report.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  constexpr int kMaxPages = 50;
  constexpr uint32_t kMaxObjects = 500;

  host::InstallOwnHost();
  CJXQPDF_Parser parser;
  const auto file = std::make_shared<CJXQ_MemoryStream>(base::ToBytes({data, size}));
  if (parser.StartParse(file) != pdf::ParseStatus::Success) return 0;

  CJXQPDF_Document& document = *parser.GetDocument();
  // The caps on pages and objects bound the work that one input with huge counts can cause.
  for (int index = 0; index < std::min(document.GetPageCount(), kMaxPages); ++index) {
    // Looks the page up again by its object number, which exercises the way back from object to
    // index.
    if (const CJXQPDF_Dictionary* page = document.GetPage(index)) document.GetPageIndex(page->GetObjNum());
    PageLabelGetLabel(document, index);
  }
  DocLookupNamedDest(document, "name");
  document.GetRoot()->Clone(true)->Equals(document.GetRoot());
  // Starts at 1 because object number 0 never names a real object in PDF.
  for (uint32_t number = 1; number <= std::min(document.GetLastObjNum(), kMaxObjects); ++number) {
    std::string text;
    WritePdfObject(text, document.GetIndirectObject(number), pdf::Reals::Exact);
  }
  return 0;
}
