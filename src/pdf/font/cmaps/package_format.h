#pragma once

// The layout of the CMap package file, for its reader and for tools/cmap_package. Numbers are
// little-endian; constants named k...At are byte positions.

#include <cstddef>
#include <cstdint>
#include <string_view>

namespace pdf::package {

// The file's header.
inline constexpr std::string_view kFileMagic = "JXQP";
constexpr size_t kEntryCountAt = 4;
constexpr size_t kRecordSizeAt = 8;
constexpr size_t kDirectoryOffsetAt = 12;
constexpr size_t kFileHeaderSize = 16;

// A record of the directory. It starts with the entry's name, padded with zeros.
constexpr size_t kNameSize = 64;
constexpr size_t kEntryOffsetAt = 64;
constexpr size_t kEntryLengthAt = 68;
constexpr size_t kCompressedAt = 72;
constexpr size_t kLeastRecordSize = 73;

// The header of an entry. A CMap's data are followed by the length and name of the CMap that it uses.
inline constexpr std::string_view kEntryMagic = "JXQM";
constexpr size_t kFormatAt = 5;
constexpr size_t kFirstIndexAt = 8;
constexpr size_t kLastIndexAt = 12;
constexpr size_t kCountAt = 16;
constexpr size_t kDataOffsetAt = 20;
constexpr size_t kBytesPerCidAt = 24;
constexpr size_t kEntryHeaderSize = 28;

constexpr uint8_t kRunFormat = 0;    // a CID for each code from the first on
constexpr uint8_t kRangeFormat = 2;  // first code, number of codes, first CID
constexpr size_t kRangeSize = 6;

inline constexpr std::string_view kCidInfoPrefix = "CIDInfo_";  // and the collection's ordering

}  // namespace pdf::package
