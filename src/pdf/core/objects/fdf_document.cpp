/*
 * Creates, parses and writes small form data documents. Both parsing entries set up a syntax
 * parser and share one routine, which stores the numbered objects first and then takes the root
 * from the trailer, since the trailer may refer to any of them. The root is a plain pointer into
 * the object store, so its object must not be deleted or replaced while the document is in use.
 */
#include "pdf/core/objects/fdf_document.h"

#include "base/limits.h"
#include "pdf/core/file/syntax_parser.h"
#include "pdf/core/objects/object_writer.h"

std::unique_ptr<CJXQPDF_FDFDocument> CJXQPDF_FDFDocument::CreateNewFDF() {
  auto document = std::make_unique<CJXQPDF_FDFDocument>();
  document->root_ = document->AddIndirectObject(NewPdfDictionary());
  document->root_->SetFor("FDF", NewPdfDictionary());
  return document;
}

std::unique_ptr<CJXQPDF_FDFDocument> CJXQPDF_FDFDocument::ParseFDFMemory(base::ByteSpan data) {
  CJXQPDF_SyntaxParser syntax(base::AsText(data));
  return Parse(syntax);
}

std::unique_ptr<CJXQPDF_FDFDocument> CJXQPDF_FDFDocument::ParseFDFFile(std::shared_ptr<IJXQ_FileRead> file) {
  CJXQPDF_SyntaxParser syntax;
  syntax.InitParser(std::move(file), 0);
  return Parse(syntax);
}

std::unique_ptr<CJXQPDF_FDFDocument> CJXQPDF_FDFDocument::Parse(CJXQPDF_SyntaxParser& syntax) {
  auto document = std::make_unique<CJXQPDF_FDFDocument>();
  while (const std::optional<pdf::ObjectHeader> header = syntax.GetObjectHeader()) {
    pdf::ObjectPtr object = syntax.GetObject(document.get());
    // One bad object fails the whole parse; nothing read so far is returned.
    if (!object || header->number > base::limits::kMaxObjectNumber || !syntax.SkipKeyword("endobj"))
      return nullptr;
    // A later object under a number already taken wins only if its own generation is higher, and
    // number 0 is dropped without failing the parse.
    document->ReplaceIndirectObject(header->number, std::move(object));
  }

  const pdf::ObjectPtr trailer = syntax.SkipKeyword("trailer") ? syntax.GetObject(document.get()) : nullptr;
  CJXQPDF_Dictionary* root =
      trailer && trailer->IsDictionary() ? trailer->AsDictionary()->GetDictObjectFor("Root") : nullptr;
  if (!root) return nullptr;
  // A root written directly in the trailer is copied and numbered, because the trailer dies on
  // return and WriteFDF refers to the root by number.
  document->root_ = root->GetObjNum() != 0 ? root : document->AddIndirectObject(root->CloneDict());
  return document;
}

bool CJXQPDF_FDFDocument::WriteFDF(std::string& text) const {
  if (!root_) return false;
  text += "%FDF-1.2\r\n";
  for (const uint32_t number : GetLoadedObjectNumbers()) {
    text += std::to_string(number) + " 0 obj\r\n";
    WritePdfObject(text, GetLoadedObject(number));
    text += "\r\nendobj\r\n\r\n";
  }
  text += "trailer\r\n<</Root " + std::to_string(root_->GetObjNum()) + " 0 R>>\r\n%%EOF\r\n";
  return true;
}
