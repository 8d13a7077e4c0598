#pragma once

// Writes a document as a new PDF file: every object that the catalog or the information dictionary leads
// to, under its own number, with streams as they stand, and one cross-reference table. An encrypted
// document stays so, with the same passwords. Signatures do not survive, since the bytes move.

#include <string>

#include "pdf/core/objects/fwd.h"

class IJXQ_StreamWrite;

namespace host {

// False when the output refuses bytes or a stream's data can no longer be read.
[[nodiscard]] bool WriteDocument(CJXQPDF_Document& document, IJXQ_StreamWrite& output);

// The file appears whole or not at all. It may be the one that the document was opened from.
[[nodiscard]] bool SaveDocument(CJXQPDF_Document& document, const std::string& path);

}  // namespace host
