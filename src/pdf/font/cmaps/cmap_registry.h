#pragma once

#include <array>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "pdf/font/cmaps/cid_charset.h"
#include "pdf/font/cmaps/font_package.h"
#include "pdf/font/fonts/font_types.h"

class CJXQPDF_CIDToUnicodeMap;
class CJXQPDF_CMap;
class CJXQPDF_Font;

// Shares the predefined CMaps and the tables of the character collections among the fonts of one thread.
class CJXQPDF_CMapRegistry {
 public:
  // Without a path the built-in package is used. A file is opened when first needed.
  explicit CJXQPDF_CMapRegistry(std::string package_path = {}) : package_path_(std::move(package_path)) {}

  const CJXQPDF_FontPackage* GetPackage();  // null if there is none

  // Neither is null, except for a CMap at the end of too long a chain of CMaps that use each other.
  std::shared_ptr<const CJXQPDF_CMap> GetPredefinedCMap(std::string_view name, int depth = 0);
  std::shared_ptr<const CJXQPDF_CIDToUnicodeMap> GetCIDToUnicodeMap(CIDCharset charset);

 private:
  std::string package_path_;
  bool package_sought_ = false;
  std::optional<CJXQPDF_FontPackage> package_;
  std::map<std::string, std::shared_ptr<const CJXQPDF_CMap>, std::less<>> cmaps_;
  std::array<std::shared_ptr<const CJXQPDF_CIDToUnicodeMap>, std::size(pdf::kOrderings)> collections_;
};

// What the module object keeps for the fonts of all documents.
class CJXQPDF_CMapData {
 public:
  CJXQPDF_CMapRegistry registry;
  std::array<std::shared_ptr<CJXQPDF_Font>, pdf::kStandardFontCount> stock_fonts;
};

namespace pdf {

// Returns the data of the calling thread.
CJXQPDF_CMapData& CMapData();

}  // namespace pdf
