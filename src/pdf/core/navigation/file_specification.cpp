/*
 * Reads and writes the file name in both forms of a specification, a plain string or a dictionary.
 * In a dictionary the Unicode name "UF" comes first, then "F", then the keys for single systems.
 */
#include "pdf/core/navigation/file_specification.h"

#include "pdf/core/objects/object.h"

std::optional<CJXQ_WideString> FileSpecGetFileName(const CJXQPDF_Object* specification) {
  if (!specification) return std::nullopt;
  const auto* dictionary = pdf::As<CJXQPDF_Dictionary>(specification->GetDirect());
  if (!dictionary) return CJXQ_WideString::FromLocal(specification->GetString());

  CJXQ_WideString name = dictionary->GetUnicodeTextFor("UF");
  if (name.empty()) name = CJXQ_WideString::FromLocal(dictionary->GetStringFor("F"));
  // A URL ends the search here even if it is empty; the system keys are for files.
  if (!name.empty() || dictionary->GetConstStringFor("FS") == "URL") return name;
  for (const std::string_view system : {"DOS", "Mac", "Unix"}) {
    if (dictionary->KeyExist(system)) return CJXQ_WideString::FromLocal(dictionary->GetStringFor(system));
  }
  return std::nullopt;
}

void FileSpecSetFileName(CJXQPDF_Object& specification, std::u16string_view path, bool is_url) {
  if (specification.IsString()) {
    specification.SetString(CJXQ_ByteString::FromUnicode(path));
  } else if (CJXQPDF_Dictionary* dictionary = specification.AsDictionary()) {
    if (is_url) dictionary->SetNameFor("FS", "URL");
    // Both entries are written because reading prefers "UF": an old one would hide the new path.
    dictionary->SetStringFor("F", CJXQ_ByteString::FromUnicode(path));
    dictionary->SetUnicodeTextFor("UF", path);
  }
}
