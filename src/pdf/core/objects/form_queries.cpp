#include "pdf/core/objects/form_queries.h"

#include "pdf/core/objects/object.h"

bool IsSignatureDict(const CJXQPDF_Dictionary* dictionary, bool try_parent) {
  if (dictionary && try_parent && !dictionary->KeyExist("FT") && !dictionary->KeyExist("V")) {
    const auto* parent = pdf::As<CJXQPDF_Reference>(dictionary->GetObjectFor("Parent"));
    dictionary = parent ? parent->GetDict() : nullptr;
  }
  if (!dictionary || dictionary->GetConstStringFor("FT") != "Sig") return false;
  const CJXQPDF_Dictionary* signature = dictionary->GetDictFor("V");
  const CJXQPDF_Array* range = signature ? signature->GetArrayFor("ByteRange") : nullptr;
  if (!range || range->size() != 4) return false;

  // Two stretches of the file, before and behind the signature itself.
  const int first_start = range->GetIntegerAt(0), first_length = range->GetIntegerAt(1);
  const int second_start = range->GetIntegerAt(2), second_length = range->GetIntegerAt(3);
  return first_start >= 0 && first_start < first_length && second_start >= first_length && second_length > 0;
}
