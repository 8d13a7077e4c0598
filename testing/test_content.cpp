/*
 * Wraps a content stream and its resources in a PDF file, opens that file and parses the page,
 * whose objects the accessors then hand out by index. The page is added behind those the given
 * builder already has, so the constructor loads the last one.
 */
#include "testing/test_content.h"

#include <stdexcept>
#include <string>

namespace test {
namespace {

constexpr std::string_view kFonts =
    "/Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>/M<</Type/Font/Subtype/Type1/BaseFont/"
    "Courier>>>>";

std::string BuildFile(std::string_view content, std::string_view resources, PdfBuilder pdf) {
  std::string entries = "/Resources<<" + std::string(resources);
  // A plain text search: "/Font" anywhere in the resources, even inside a nested dictionary, keeps
  // /F and /M out.
  if (resources.find("/Font") == std::string_view::npos) entries += kFonts;
  pdf.AddPage(content, entries + ">>");
  return pdf.Build();
}

template <class Object>
Object& Require(Object* object) {
  // Throwing on null lets the accessors return references. Text and its siblings come here twice,
  // first for the index and then for the kind.
  if (!object) throw std::runtime_error("the page has no such object");
  return *object;
}

}  // namespace

TestContent::TestContent(std::string_view content, std::string_view resources, PdfBuilder pdf,
                         const CJXQPDF_ContentParseOptions& options)
    : document_(BuildFile(content, resources, std::move(pdf))), page_(std::make_unique<CJXQPDF_Page>()) {
  page_->Load(document_.get(), document_->GetPage(document_->GetPageCount() - 1));
  page_->ParseContent(options);
}

CJXQPDF_PageObject& TestContent::operator[](size_t index) const {
  return Require(page_->GetObjectAtIndex(index));
}
CJXQPDF_TextObject& TestContent::Text(size_t index) const { return Require((*this)[index].AsText()); }
CJXQPDF_PathObject& TestContent::Path(size_t index) const { return Require((*this)[index].AsPath()); }
CJXQPDF_ImageObject& TestContent::Image(size_t index) const { return Require((*this)[index].AsImage()); }
CJXQPDF_FormObject& TestContent::Form(size_t index) const { return Require((*this)[index].AsForm()); }

}  // namespace test
