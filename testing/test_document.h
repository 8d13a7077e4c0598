#pragma once

// Documents and objects for tests, each in one line. What cannot be opened or parsed throws, which fails
// the test.
//
//   test::TestDocument document(pdf_bytes);
//   document->GetPage(0);
//
//   test::TestDocument document;  // new and empty
//   document.Add(test::ParseStream("<< /N 3 >>", data));                       // object 3
//   CJXQPDF_Object* space = document.Add("[/ICCBased 3 0 R]");                 // object 4
//   auto font = test::ParseDictionary("<< /Type /Font /Subtype /Type1 >>");

#include <memory>
#include <string_view>

#include "pdf/core/objects/document.h"

class CJXQPDF_Parser;

namespace test {

// References in the text resolve through `holder`.
pdf::ObjectPtr ParseObject(std::string_view text, CJXQPDF_IndirectObjects* holder = nullptr);
std::unique_ptr<CJXQPDF_Dictionary> ParseDictionary(std::string_view text,
                                                    CJXQPDF_IndirectObjects* holder = nullptr);
std::unique_ptr<CJXQPDF_Stream> ParseStream(std::string_view dictionary, std::string_view raw_data,
                                            CJXQPDF_IndirectObjects* holder = nullptr);

class TestDocument {
 public:
  // No pages; objects 1 and 2 are the catalog and the root of the page tree.
  TestDocument();
  explicit TestDocument(std::string_view pdf_bytes, std::string_view password = {});
  static TestDocument FromCorpus(std::string_view name, std::string_view password = {});
  TestDocument(TestDocument&&) noexcept;
  ~TestDocument();

  CJXQPDF_Document* get() const { return document_; }
  CJXQPDF_Document* operator->() const { return document_; }
  CJXQPDF_Document& operator*() const { return *document_; }

  // Both give the object the next free number.
  CJXQPDF_Object* Add(std::string_view object_text) { return Add(ParseObject(object_text, document_)); }
  template <class T>
  T* Add(std::unique_ptr<T> object) {
    return document_->AddIndirectObject(std::move(object));
  }

 private:
  std::unique_ptr<CJXQPDF_Parser> parser_;
  std::unique_ptr<CJXQPDF_Document> new_document_;
  CJXQPDF_Document* document_ = nullptr;
};

}  // namespace test
