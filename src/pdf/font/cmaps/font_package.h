#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "base/bytes.h"

// The bytes of one entry of the package.
class CJXQPDF_PackageBlob {
 public:
  CJXQPDF_PackageBlob() = default;
  CJXQPDF_PackageBlob(base::ByteSpan bytes, std::shared_ptr<const void> owner)
      : bytes_(bytes), owner_(std::move(owner)) {}

  // What lies outside the entry is empty, or 0.
  base::ByteSpan Slice(uint64_t position, uint64_t size) const;
  uint32_t Number(uint64_t position, size_t size = 4) const {
    return base::LittleEndian(Slice(position, size));
  }

  // These serve an entry that holds a record per CID.
  bool HasTable() const;
  base::ByteSpan GetRecord(uint32_t index) const;

 private:
  base::ByteSpan bytes_;
  std::shared_ptr<const void> owner_;
};

// Holds the predefined CMaps and the Unicode tables of the character collections.
class CJXQPDF_FontPackage {
 public:
  static CJXQPDF_FontPackage BuiltIn();
  // Returns nothing if the file is missing or is no package.
  static std::optional<CJXQPDF_FontPackage> Open(const std::string& path);

  std::optional<CJXQPDF_PackageBlob> ReadEntry(std::string_view name) const;  // in any letter case
  CJXQPDF_PackageBlob LoadEntry(std::string_view name) const {
    return ReadEntry(name).value_or(CJXQPDF_PackageBlob());
  }

 private:
  explicit CJXQPDF_FontPackage(CJXQPDF_PackageBlob file) : file_(std::move(file)) {}

  CJXQPDF_PackageBlob file_;
};
