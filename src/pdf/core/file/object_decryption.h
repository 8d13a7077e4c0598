#pragma once

#include "pdf/core/file/syntax_parser.h"

class CJXQPDF_CryptoHandler;

namespace pdf {

// Decrypts the strings and stream data of an object just read from the file, but for what the standard
// leaves in the clear. With `strings_only` the data of a stream stay as they are.
void DecryptParsedObject(CJXQPDF_Object& object, ObjectHeader header, const CJXQPDF_CryptoHandler& crypto,
                         bool strings_only);

}  // namespace pdf
