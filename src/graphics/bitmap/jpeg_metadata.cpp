/*
 * Finds the orientation and the colour profile that a JPEG file stores ahead of its pixels, and
 * makes copies of the file without the profile or with another one. Reading and removing both walk
 * the list from SegmentsBeforePixels, whose spans point into the file, so a segment's place
 * follows from its address. ReplaceColorProfile removes the old profile first and then inserts the
 * new one in numbered parts.
 */
#include "graphics/bitmap/jpeg_metadata.h"

#include <algorithm>
#include <array>
#include <string_view>
#include <utility>
#include <vector>

namespace pdf {
namespace {

constexpr size_t kTitleOffset = 4;
// The lengths are given because a string_view made from the literal alone would end at the first
// zero byte.
constexpr std::string_view kExif("Exif\0\0", 6);
constexpr std::string_view kProfile("ICC_PROFILE\0", 12);

// Empty unless all of it is there.
base::ByteSpan Slice(base::ByteSpan data, size_t offset, size_t size) {
  // Comparing with the remainder avoids offset + size, which could wrap around.
  return offset <= data.size() && size <= data.size() - offset ? data.subspan(offset, size)
                                                               : base::ByteSpan();
}

// Exif is a TIFF file whose first directory describes the picture.
int ReadOrientation(base::ByteSpan tiff) {
  constexpr size_t kEntrySize = 12, kOrientationTag = 0x0112;
  const bool is_little = base::AsText(tiff).starts_with("II");
  const auto number = [&](size_t offset, size_t size) {
    const base::ByteSpan bytes = Slice(tiff, offset, size);
    return is_little ? base::LittleEndian(bytes) : base::BigEndian(bytes);
  };
  const size_t directory = number(4, 4), count = number(directory, 2);
  // Entries follow a two-byte count: a directory at 8 with three entries has them at 10, 22 and
  // 34, and the loop ends at 46.
  for (size_t entry = directory + 2; entry < directory + 2 + count * kEntrySize; entry += kEntrySize) {
    if (number(entry, 2) != kOrientationTag) continue;
    const auto orientation = static_cast<int>(number(entry + 8, 2));
    // Values outside 1 to 8 count as upright, which keeps the index into kTurns in range.
    return orientation >= 1 && orientation <= 8 ? orientation : 1;
  }
  return 1;
}

// Each with its marker, its size and, where programs store data of their own, a title.
std::vector<base::ByteSpan> SegmentsBeforePixels(base::ByteSpan file) {
  constexpr size_t kMarkerSize = 2, kStartOfScan = 0xFFDA;
  std::vector<base::ByteSpan> segments;
  for (size_t at = kMarkerSize; at < file.size();) {
    const size_t marker = base::BigEndian(Slice(file, at, kMarkerSize));
    // The stored size includes its own two bytes but not the marker, so a stored 16 makes a
    // segment of 18 bytes.
    const size_t size = kMarkerSize + base::BigEndian(Slice(file, at + kMarkerSize, 2));
    const base::ByteSpan segment = Slice(file, at, size);
    // A segment that is cut off comes back empty and ends the walk. Those accepted have at least 4
    // bytes, so `at` always advances and HasTitle can skip the marker and size.
    if (marker < 0xFF00 || marker == kStartOfScan || segment.size() < kTitleOffset) break;
    segments.push_back(segment);
    at += size;
  }
  return segments;
}

bool HasTitle(base::ByteSpan segment, std::string_view title) {
  return base::AsText(segment.subspan(kTitleOffset)).starts_with(title);
}

}  // namespace

CJXQ_Matrix JpegMetadata::ToUpright() const {
  constexpr std::array<CJXQ_Matrix, 8> kTurns = {{
      {1, 0, 0, 1, 0, 0},
      {-1, 0, 0, 1, 1, 0},
      {-1, 0, 0, -1, 1, 1},
      {1, 0, 0, -1, 0, 1},
      {0, -1, -1, 0, 1, 1},
      {0, -1, 1, 0, 0, 1},
      {0, 1, 1, 0, 0, 0},
      {0, 1, -1, 0, 1, 0},
  }};
  // Needs an orientation from 1 to 8. The matrices map the unit square onto itself: 3 sends (x, y)
  // to (1 - x, 1 - y), a half turn.
  return kTurns[orientation - 1];
}

JpegMetadata ReadJpegMetadata(base::ByteSpan file) {
  JpegMetadata metadata;
  bool has_exif = false;
  for (const base::ByteSpan segment : SegmentsBeforePixels(file)) {
    // The exchange runs just for segments with the title, so the first Exif segment decides and
    // later ones are ignored.
    if (HasTitle(segment, kExif) && !std::exchange(has_exif, true))
      metadata.orientation = ReadOrientation(segment.subspan(kTitleOffset + kExif.size()));
    constexpr size_t kPartNumbers = 2;
    if (HasTitle(segment, kProfile))
      base::Append(metadata.color_profile,
                   segment.subspan(std::min(segment.size(), kTitleOffset + kProfile.size() + kPartNumbers)));
  }
  return metadata;
}

base::Bytes RemoveColorProfile(base::ByteSpan file) {
  base::Bytes shorter;
  size_t kept_from = 0;
  for (const base::ByteSpan segment : SegmentsBeforePixels(file)) {
    if (!HasTitle(segment, kProfile)) continue;
    // With a profile segment of 100 bytes at 20, bytes 0 to 19 are copied and copying resumes at
    // 120.
    const size_t start = segment.data() - file.data();
    base::Append(shorter, file.subspan(kept_from, start - kept_from));
    kept_from = start + segment.size();
  }
  // Adds the rest, pixels included; without a profile this is the whole file.
  base::Append(shorter, file.subspan(kept_from));
  return shorter;
}

base::Bytes ReplaceColorProfile(base::ByteSpan file, base::ByteSpan profile) {
  constexpr size_t kMarkerSize = 2, kMostInSegment = 65'000;
  // Rounds up: 150,000 bytes make three parts of 65,000, 65,000 and 20,000. An empty profile makes
  // none, so the old one is merely removed.
  const size_t count = (profile.size() + kMostInSegment - 1) / kMostInSegment;
  base::Bytes segments;
  for (size_t part = 1; part <= count; ++part) {
    const base::ByteSpan data = profile.first(std::min(profile.size(), kMostInSegment));
    profile = profile.subspan(data.size());
    // The field has 16 bits and leaves out the marker. A full part gives 65,016, which fits;
    // 20,000 bytes give 20,016, written as 0x4E, 0x30.
    const size_t size = 2 + kProfile.size() + 2 + data.size();
    segments.insert(segments.end(),
                    {0xFF, 0xE2, static_cast<uint8_t>(size >> 8), static_cast<uint8_t>(size)});
    base::Append(segments, base::AsBytes(kProfile));
    segments.insert(segments.end(), {static_cast<uint8_t>(part), static_cast<uint8_t>(count)});
    base::Append(segments, data);
  }
  base::Bytes result = RemoveColorProfile(file);
  // The new segments go right behind the two-byte marker that opens the file.
  result.insert(result.begin() + std::min(result.size(), kMarkerSize), segments.begin(), segments.end());
  return result;
}

}  // namespace pdf
