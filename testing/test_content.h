#pragma once

#include <memory>
#include <string_view>

#include "pdf/page/page.h"
#include "testing/pdf_builder.h"
#include "testing/test_document.h"

namespace test {

// A parsed page of 200 by 200 units, with its document:
//
//   TestContent page("0 0 10 10 re f BT /F 12 Tf (Hi) Tj ET");
//   page.Text(1).GetPosition();
//
//   PdfBuilder pdf;  // for resources that are streams
//   const std::string form = pdf.AddStream("/Subtype/Form", "0 0 5 5 re f");
//   TestContent page("/X Do", "/XObject<</X " + form + ">>", pdf);
//
// `resources` are the entries of the page's "Resources". Unless they have a "Font", /F is Helvetica, and /M
// is Courier, whose glyphs are all 600 wide.
class TestContent {
 public:
  explicit TestContent(std::string_view content, std::string_view resources = "", PdfBuilder pdf = {},
                       const CJXQPDF_ContentParseOptions& options = {});

  CJXQPDF_Document& document() const { return *document_; }
  CJXQPDF_Page& operator*() const { return *page_; }
  CJXQPDF_Page* operator->() const { return page_.get(); }

  size_t size() const { return page_->CountObjects(); }
  // These throw, which fails the test, if the object is missing or of another kind.
  CJXQPDF_PageObject& operator[](size_t index) const;
  CJXQPDF_TextObject& Text(size_t index) const;
  CJXQPDF_PathObject& Path(size_t index) const;
  CJXQPDF_ImageObject& Image(size_t index) const;
  CJXQPDF_FormObject& Form(size_t index) const;

 private:
  TestDocument document_;
  std::unique_ptr<CJXQPDF_Page> page_;
};

}  // namespace test
