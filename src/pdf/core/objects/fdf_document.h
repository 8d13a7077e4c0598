#pragma once

// Form data on their way to or from a document: a few objects in PDF syntax, all read at once.

#include <memory>
#include <string>

#include "pdf/core/objects/indirect_objects.h"

class CJXQPDF_SyntaxParser;

class CJXQPDF_FDFDocument : public CJXQPDF_IndirectObjects {
 public:
  // The new document has an empty "FDF" dictionary in its root.
  static std::unique_ptr<CJXQPDF_FDFDocument> CreateNewFDF();
  // Returns null if no root is found.
  static std::unique_ptr<CJXQPDF_FDFDocument> ParseFDFMemory(base::ByteSpan data);
  static std::unique_ptr<CJXQPDF_FDFDocument> ParseFDFFile(std::shared_ptr<IJXQ_FileRead> file);

  CJXQPDF_Dictionary* GetRoot() const { return root_; }

  // Appends the whole file; false, and nothing, without a root.
  bool WriteFDF(std::string& text) const;

 private:
  static std::unique_ptr<CJXQPDF_FDFDocument> Parse(CJXQPDF_SyntaxParser& syntax);

  CJXQPDF_Dictionary* root_ = nullptr;
};
