#pragma once

// Writes a document as a new PDF file: every object that the catalog or the information dictionary leads
// to, under its own number, with streams as they stand, and one cross-reference table. What lay in object
// streams is packed again. An encrypted document stays so, with the same passwords. Signatures do not
// survive, since the bytes move.

#include <string>

#include "pdf/core/objects/doc_parser.h"

class IJXQ_StreamWrite;

namespace host {

// True if all was written. Else `why_not` goes on behind the file's name: "cannot be written: ...".
struct [[nodiscard]] SavingResult {
  std::string why_not = {};
  explicit operator bool() const { return why_not.empty(); }
};

// Fails when the output refuses bytes, and when the document's own file has not given all that it holds.
SavingResult WriteDocument(CJXQPDF_Document& document, IJXQ_StreamWrite& output);

// The file appears whole or not at all. It may be the one that the document was opened from.
SavingResult SaveDocument(CJXQPDF_Document& document, const std::string& path);

}  // namespace host
