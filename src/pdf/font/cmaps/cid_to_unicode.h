#pragma once

#include <cstdint>
#include <optional>

#include "pdf/font/cmaps/cid_charset.h"
#include "pdf/font/cmaps/font_package.h"

// The character that each CID of a collection shows.
class CJXQPDF_CIDToUnicodeMap {
 public:
  CJXQPDF_CIDToUnicodeMap(const CJXQPDF_FontPackage* package, CIDCharset charset);

  bool IsLoaded() const { return table_.HasTable(); }
  char16_t Lookup(uint16_t cid) const;  // 0 if there is none
  std::optional<uint16_t> FindFirstCID(char16_t unit) const;

 private:
  CIDCharset charset_;
  CJXQPDF_PackageBlob table_;
};
