/*
 * Hands out CMaps and CID-to-Unicode tables, making each on demand. A CMap that is being loaded
 * gets the registry and its depth, so that it can ask for the one it builds on. Callers cannot
 * tell a failed load by a null pointer and must ask the CMap itself.
 */
#include "pdf/font/cmaps/cmap_registry.h"

#include <utility>

#include "base/limits.h"
#include "pdf/font/cmaps/cid_to_unicode.h"
#include "pdf/font/cmaps/cmap.h"
#include "services/host_module.h"

const CJXQPDF_FontPackage* CJXQPDF_CMapRegistry::GetPackage() {
  // The flag is set before the attempt, so a package that cannot be opened is not tried again.
  if (!std::exchange(package_sought_, true)) {
    package_ =
        package_path_.empty() ? CJXQPDF_FontPackage::BuiltIn() : CJXQPDF_FontPackage::Open(package_path_);
  }
  return package_ ? &*package_ : nullptr;
}

std::shared_ptr<const CJXQPDF_CMap> CJXQPDF_CMapRegistry::GetPredefinedCMap(std::string_view name,
                                                                            int depth) {
  if (name.starts_with('/')) name.remove_prefix(1);
  if (const auto known = cmaps_.find(name); known != cmaps_.end()) return known->second;
  // A CMap is stored after it has loaded, so one that uses itself is not found above; this limit
  // ends the recursion.
  if (depth > base::limits::kMaxUseCMapDepth) return nullptr;

  const auto cmap = std::make_shared<CJXQPDF_CMap>();
  // Names that files make up, or spell in their own case, must not pile up here.
  const bool is_genuine =
      cmap->LoadPredefined(*this, name, depth) && cmap->GetCoding() != CMapCoding::kUnknown;
  if (is_genuine) cmaps_.emplace(name, cmap);
  return cmap;
}

std::shared_ptr<const CJXQPDF_CIDToUnicodeMap> CJXQPDF_CMapRegistry::GetCIDToUnicodeMap(CIDCharset charset) {
  std::shared_ptr<const CJXQPDF_CIDToUnicodeMap>& map = collections_[static_cast<size_t>(charset)];
  if (!map) map = std::make_shared<CJXQPDF_CIDToUnicodeMap>(GetPackage(), charset);
  return map;
}

CJXQPDF_CMapData& pdf::CMapData() { return *host::Module().page_services.GetCMapData(); }
