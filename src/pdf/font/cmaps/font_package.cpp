/*
 * Finds entries by name in a package and returns their bytes together with whatever keeps these
 * alive. All reads go through one bounds check that yields an empty span, and so the number 0, for
 * what lies outside. Damaged counts and offsets therefore end a search instead of needing checks
 * of their own.
 */
#include "pdf/font/cmaps/font_package.h"

#include "base/ascii.h"
#include "base/mapped_file.h"
#include "pdf/font/cmaps/package_format.h"
#include "services/host_module.h"

using namespace pdf::package;

namespace {

// The span points into the shared buffer, so the blob must own that too. Data that cannot be
// decoded give an empty blob, not a missing entry.
CJXQPDF_PackageBlob Inflate(base::ByteSpan stored) {
  std::optional<pdf::Decoded> decoded = GetFlateModule(GetThreadHostModule())->DecodeBuffer(stored, 0);
  if (!decoded) return {};
  const auto bytes = std::make_shared<const base::Bytes>(std::move(decoded->data));
  return {*bytes, bytes};
}

}  // namespace

base::ByteSpan CJXQPDF_PackageBlob::Slice(uint64_t position, uint64_t size) const {
  // Subtracting avoids a sum that could wrap. A slice is whole or empty: of 10 bytes, 4 from
  // position 8 give none.
  if (position > bytes_.size() || size > bytes_.size() - position) return {};
  return bytes_.subspan(position, size);
}

bool CJXQPDF_PackageBlob::HasTable() const {
  return base::AsText(Slice(0, kEntryHeaderSize)).starts_with(kEntryMagic);
}

base::ByteSpan CJXQPDF_PackageBlob::GetRecord(uint32_t index) const {
  const uint32_t first = Number(kFirstIndexAt);
  if (!HasTable() || index < first || index > Number(kLastIndexAt)) return {};
  const uint64_t size = Number(kBytesPerCidAt);
  // With first index 100, 2 bytes per CID and data at 28, index 103 is read at 28 + 3 * 2 = 34.
  return Slice(Number(kDataOffsetAt) + (index - first) * size, size);
}

std::optional<CJXQPDF_FontPackage> CJXQPDF_FontPackage::Open(const std::string& path) {
  const std::shared_ptr<const base::MappedFile> file = base::MappedFile::Open(path);
  if (!file || !base::AsText(file->bytes()).starts_with(kFileMagic)) return std::nullopt;
  return CJXQPDF_FontPackage({file->bytes(), file});
}

std::optional<CJXQPDF_PackageBlob> CJXQPDF_FontPackage::ReadEntry(std::string_view name) const {
  const uint64_t record_size = file_.Number(kRecordSizeAt);
  // Guarantees that the compression flag at byte 72 exists in each record read below.
  if (record_size < kLeastRecordSize) return std::nullopt;
  for (uint64_t i = 0; i < file_.Number(kEntryCountAt); ++i) {
    const uint64_t record = file_.Number(kDirectoryOffsetAt) + i * record_size;
    const std::string_view fields = base::AsText(file_.Slice(record, record_size));
    if (fields.empty()) break;
    if (!base::EqualsNoCase(fields.substr(0, std::min(fields.find('\0'), kNameSize)), name)) continue;

    const base::ByteSpan stored =
        file_.Slice(file_.Number(record + kEntryOffsetAt), file_.Number(record + kEntryLengthAt));
    if (stored.empty()) break;
    if (fields[kCompressedAt]) return Inflate(stored);
    // The bytes lie in the file itself, so a copy of its blob is the owner and they outlive the
    // package object.
    return CJXQPDF_PackageBlob(stored, std::make_shared<CJXQPDF_PackageBlob>(file_));
  }
  return std::nullopt;
}
