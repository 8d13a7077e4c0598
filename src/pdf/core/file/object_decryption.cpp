/*
 * Walks an object that has just been parsed and replaces its encrypted strings and stream data in
 * place. The walk goes down through arrays, dictionaries and the dictionary of a stream, and
 * passes the same header along, because nested values are encrypted under the number and
 * generation of the object around them. It must run once per object, since a second run would
 * decrypt plain text.
 */
#include "pdf/core/file/object_decryption.h"

#include "pdf/core/objects/stream_reader.h"
#include "pdf/core/security/security_handler.h"

namespace pdf {
namespace {

// The value itself, or the first if it is an array.
const CJXQPDF_Object* FirstOf(const CJXQPDF_Object* value) {
  return value && value->IsArray() ? value->AsArray()->GetDirectObjectAt(0) : value;
}

bool HasIdentityCryptFilter(const CJXQPDF_Dictionary& dictionary) {
  const CJXQPDF_Object* filter = FirstOf(dictionary.GetDirectObjectFor("Filter"));
  if (!filter || filter->GetConstString() != "Crypt") return false;
  // A Crypt filter without parameters or without a name means Identity, so its data are not
  // encrypted.
  const auto* parameters = As<CJXQPDF_Dictionary>(FirstOf(dictionary.GetDirectObjectFor("DecodeParms")));
  return !parameters || parameters->GetConstStringForOr("Name", "Identity") == "Identity";
}

}  // namespace

void DecryptParsedObject(CJXQPDF_Object& object, ObjectHeader header, const CJXQPDF_CryptoHandler& crypto,
                         bool strings_only) {
  if (object.IsString()) {
    std::string text(object.GetConstString());
    crypto.DecryptString(header.number, header.generation, text);
    object.SetString(text);
  } else if (const CJXQPDF_Array* array = object.AsArray()) {
    for (const ObjectPtr& element : *array) DecryptParsedObject(*element, header, crypto, strings_only);
  } else if (const CJXQPDF_Dictionary* dictionary = object.AsDictionary()) {
    for (const auto& [key, value] : *dictionary) {
      // The signature value in a dictionary with a ByteRange is not encrypted, so decrypting it
      // would ruin it.
      const bool is_signature = key == "Contents" && dictionary->KeyExist("ByteRange");
      if (!is_signature) DecryptParsedObject(*value, header, crypto, strings_only);
    }
  } else if (CJXQPDF_Stream* stream = object.AsStream()) {
    // Cross-reference streams are stored in the clear, their dictionary included.
    if (stream->GetDict()->GetConstStringFor("Type") == "XRef") return;
    DecryptParsedObject(*stream->GetDict(), header, crypto, strings_only);
    if (strings_only || HasIdentityCryptFilter(*stream->GetDict())) return;
    // Encryption is applied after the other filters when a file is written, so the raw data are
    // decrypted here and decoded later.
    const CJXQPDF_StreamReader encrypted(stream, {.raw = true});
    stream->InitStream(crypto.DecryptObject(header.number, header.generation, encrypted.GetData()));
  }
}

}  // namespace pdf
