#include "pdf/font/cmaps/cid_to_unicode.h"

#include "pdf/font/cmaps/package_format.h"

CJXQPDF_CIDToUnicodeMap::CJXQPDF_CIDToUnicodeMap(const CJXQPDF_FontPackage* package, CIDCharset charset)
    : charset_(charset) {
  if (!package) return;
  const std::string_view ordering = pdf::kOrderings[static_cast<size_t>(charset)];
  table_ = package->LoadEntry(std::string(pdf::package::kCidInfoPrefix).append(ordering));
}

char16_t CJXQPDF_CIDToUnicodeMap::Lookup(uint16_t cid) const {
  if (charset_ == CIDCharset::kUnicode) return cid;
  const base::ByteSpan record = table_.GetRecord(cid);
  return record.size() < sizeof(char16_t) ? 0 : base::LittleEndian(record.first(sizeof(char16_t)));
}

std::optional<uint16_t> CJXQPDF_CIDToUnicodeMap::FindFirstCID(char16_t unit) const {
  for (uint32_t cid = 0; cid <= UINT16_MAX; ++cid) {
    if (Lookup(cid) == unit) return cid;
  }
  return std::nullopt;
}
