#pragma once

#include <string_view>

#include "pdf/api/document_wrapper.h"
#include "testing/files.h"

namespace test {

// A document wrapper that has tried to open a file of these bytes.
class WrappedDocument : public CVQZ_PDFDocument {
 public:
  explicit WrappedDocument(std::string_view bytes) { Open(bytes); }
  WrappedDocument(std::string_view bytes, pdf::DocumentHelpers& helpers) : CVQZ_PDFDocument(helpers) {
    Open(bytes);
  }

  ScratchFolder folder;
  const std::string path = folder.Path("opened.pdf");

 private:
  void Open(std::string_view bytes) {
    WriteFile(path, bytes);
    OpenFile(path);
  }
};

}  // namespace test
