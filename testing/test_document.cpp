/*
 * Parses PDF syntax and whole files for tests, and reports failure by std::invalid_argument
 * instead of a null result. A TestDocument holds either a new document or a parser that has read
 * one; document_ points to the document in both cases, so the other members need not tell them
 * apart.
 */
#include "testing/test_document.h"

#include <stdexcept>

#include "base/memory_stream.h"
#include "pdf/core/file/file_parser.h"
#include "testing/files.h"

namespace test {

pdf::ObjectPtr ParseObject(std::string_view text, CJXQPDF_IndirectObjects* holder) {
  pdf::ObjectPtr object = CJXQPDF_SyntaxParser(text).GetObject(holder);
  if (!object) throw std::invalid_argument("not a PDF object: " + std::string(text));
  return object;
}

std::unique_ptr<CJXQPDF_Dictionary> ParseDictionary(std::string_view text, CJXQPDF_IndirectObjects* holder) {
  const pdf::ObjectPtr object = ParseObject(text, holder);
  if (!object->IsDictionary()) throw std::invalid_argument("not a dictionary: " + std::string(text));
  // A copy, because the parsed object is destroyed on return.
  return object->AsDictionary()->CloneDict();
}

std::unique_ptr<CJXQPDF_Stream> ParseStream(std::string_view dictionary, std::string_view raw_data,
                                            CJXQPDF_IndirectObjects* holder) {
  return NewPdfStream(base::ToBytes(base::AsBytes(raw_data)), ParseDictionary(dictionary, holder));
}

TestDocument::TestDocument()
    : new_document_(std::make_unique<CJXQPDF_Document>()), document_(new_document_.get()) {}

TestDocument::TestDocument(std::string_view pdf_bytes, std::string_view password)
    : parser_(std::make_unique<CJXQPDF_Parser>()) {
  // Must be set before parsing starts, which is when an encrypted file needs it.
  parser_->SetPassword(password);
  const pdf::ParseStatus status = parser_->StartParse(std::make_shared<CJXQ_MemoryStream>(pdf_bytes));
  if (status != pdf::ParseStatus::Success) {
    throw std::invalid_argument("the PDF does not open: status " + std::to_string(static_cast<int>(status)));
  }
  // Comes from the parser, which is therefore kept as a member.
  document_ = parser_->GetDocument();
}

TestDocument TestDocument::FromCorpus(std::string_view name, std::string_view password) {
  return TestDocument(ReadFile(CorpusFile(name)), password);
}

// The document itself stays in place on the heap when its owner is moved, so the copied document_
// still points to it.
TestDocument::TestDocument(TestDocument&&) noexcept = default;
TestDocument::~TestDocument() = default;

}  // namespace test
