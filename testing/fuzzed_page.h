#pragma once

#include <exception>
#include <optional>

#include "base/bytes.h"
#include "host/own_host.h"
#include "pdf/page/page.h"
#include "testing/test_document.h"

namespace test {

// For fuzzers: reads any bytes as a PDF file and, if that has a first page, hands it to `use`, parsed.
template <class Use>
void WithFirstPage(base::ByteSpan file, Use use) {
  host::InstallOwnHost();
  std::optional<TestDocument> document;
  try {
    document.emplace(base::AsText(file));
  } catch (const std::exception&) {
    return;
  }
  CJXQPDF_Dictionary* dictionary = (*document)->GetPage(0);
  if (!dictionary) return;

  CJXQPDF_Page page;
  page.Load(document->get(), dictionary);
  page.ParseContent();
  use(**document, page);
}

}  // namespace test
