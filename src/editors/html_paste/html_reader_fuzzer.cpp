// Feeds the reader of pasted HTML with arbitrary bytes.

#include <cstddef>
#include <cstdint>

#include "base/wide_string.h"
#include "editors/html_paste/html_reader.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string_view text(reinterpret_cast<const char*>(data), size);
  const CJXQPDF_HtmlPasteReader reader(u"<html>" + CJXQ_WideString::FromUTF8(text));
  reader.ReadRuns();
  reader.ReadItems(/*page_width=*/612);
  return 0;
}
