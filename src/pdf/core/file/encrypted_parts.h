#pragma once

#include <functional>

#include "base/bytes.h"
#include "pdf/core/objects/fwd.h"

namespace pdf {

using ConvertBytes = std::function<base::Bytes(base::ByteSpan)>;

// Encrypts or decrypts an object in place: its strings and, unless `strings_only`, its stream data. What the
// standard leaves in the clear stays as it is: signatures, cross-reference streams, the "Identity" filter.
void ConvertEncryptedParts(CJXQPDF_Object& object, bool strings_only, const ConvertBytes& convert);

}  // namespace pdf
