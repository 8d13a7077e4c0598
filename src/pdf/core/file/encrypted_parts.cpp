/*
 * Walks an object through its arrays and dictionaries and replaces each string, and the data of a
 * stream, with what `convert` returns. The same walk serves both directions, as only the callback
 * differs.
 */
#include "pdf/core/file/encrypted_parts.h"

#include "pdf/core/objects/object.h"
#include "pdf/core/objects/stream_reader.h"

namespace pdf {
namespace {

// The value itself, or the first if it is an array.
const CJXQPDF_Object* FirstOf(const CJXQPDF_Object* value) {
  return value && value->IsArray() ? value->AsArray()->GetDirectObjectAt(0) : value;
}

bool HasIdentityCryptFilter(const CJXQPDF_Dictionary& dictionary) {
  const CJXQPDF_Object* filter = FirstOf(dictionary.GetDirectObjectFor("Filter"));
  if (!filter || filter->GetConstString() != "Crypt") return false;
  // Only the first filter is looked at. Missing parameters, or parameters without a "Name", also
  // mean "Identity".
  const auto* parameters = As<CJXQPDF_Dictionary>(FirstOf(dictionary.GetDirectObjectFor("DecodeParms")));
  return !parameters || parameters->GetConstStringForOr("Name", "Identity") == "Identity";
}

}  // namespace

void ConvertEncryptedParts(CJXQPDF_Object& object, bool strings_only, const ConvertBytes& convert) {
  if (object.IsString()) {
    object.SetString(base::AsText(convert(base::AsBytes(object.GetConstString()))));
  } else if (const CJXQPDF_Array* array = object.AsArray()) {
    for (const ObjectPtr& element : *array) ConvertEncryptedParts(*element, strings_only, convert);
  } else if (const CJXQPDF_Dictionary* dictionary = object.AsDictionary()) {
    for (const auto& [key, value] : *dictionary) {
      // "ByteRange" beside it marks a signature; other "Contents" strings are converted.
      const bool is_signature = key == "Contents" && dictionary->KeyExist("ByteRange");
      if (!is_signature) ConvertEncryptedParts(*value, strings_only, convert);
    }
  } else if (CJXQPDF_Stream* stream = object.AsStream()) {
    if (stream->GetDict()->GetConstStringFor("Type") == "XRef") return;
    // The dictionary's strings are converted even where the data then stays as it is.
    ConvertEncryptedParts(*stream->GetDict(), strings_only, convert);
    if (strings_only || HasIdentityCryptFilter(*stream->GetDict())) return;
    // Encryption is applied over the filters, so the bytes are taken as stored, not decoded.
    stream->InitStream(convert(CJXQPDF_StreamReader(stream, {.raw = true}).GetData()));
  }
}

}  // namespace pdf
