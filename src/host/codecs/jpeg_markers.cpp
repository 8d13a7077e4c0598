/*
 * Finds places in JPEG data by walking its markers, without decoding anything. FindMarker does the
 * walking for both the end of the image and the frame header, and jumps over payloads so that
 * markers of an embedded thumbnail are not mistaken for those of the image. A missing height is
 * written into a copy; the input stays unchanged.
 */
#include "host/codecs/jpeg_markers.h"

#include <algorithm>

namespace host {
namespace {

constexpr uint8_t kMarkerPrefix = 0xFF;
constexpr uint8_t kFirstFrame = 0xC0;
constexpr uint8_t kLastCommonFrame = 0xC2;  // progressive
constexpr uint8_t kFirstRestart = 0xD0;
constexpr uint8_t kStartOfImage = 0xD8;
constexpr uint8_t kEndOfImage = 0xD9;
constexpr int kGreatestHeight = 65500;

bool HasPayload(uint8_t code) {
  return code >= kFirstFrame && code != kMarkerPrefix && !(code >= kFirstRestart && code <= kEndOfImage);
}

// The place behind the first marker whose code is in this range; payloads of others are passed over.
std::optional<size_t> FindMarker(base::ByteSpan data, uint8_t least_code, uint8_t greatest_code) {
  for (size_t at = 0; at < data.size();) {
    // Stands on the byte behind the prefix. If that is another prefix, the next round starts from
    // it, so fill bytes do no harm.
    at = std::find(data.begin() + at, data.end(), kMarkerPrefix) - data.begin() + 1;
    if (at >= data.size()) break;
    const uint8_t code = data[at];
    if (code >= least_code && code <= greatest_code) return at + 1;
    // The length counts its own two bytes. With the code at 2 and a length of 16, the search goes
    // on at 19.
    if (HasPayload(code) && at + 3 <= data.size()) at += 1 + base::BigEndian(data.subspan(at + 1, 2));
  }
  return std::nullopt;
}

}  // namespace

size_t FindJpegStart(base::ByteSpan data) {
  constexpr uint8_t kStart[] = {kMarkerPrefix, kStartOfImage};
  const auto found = std::ranges::search(data, kStart);
  return found.empty() ? 0 : found.begin() - data.begin();
}

size_t FindJpegEnd(base::ByteSpan data) {
  return FindMarker(data, kEndOfImage, kEndOfImage).value_or(data.size());
}

std::optional<base::Bytes> MendJpegHeight(base::ByteSpan data, int height) {
  constexpr size_t kHeightOffset = 3;  // behind length and precision
  if (height < 1 || height > kGreatestHeight) return std::nullopt;
  const std::optional<size_t> frame = FindMarker(data, kFirstFrame, kLastCommonFrame);
  if (!frame || *frame + kHeightOffset + 2 > data.size()) return std::nullopt;

  const size_t at = *frame + kHeightOffset;
  const uint64_t stated = base::BigEndian(data.subspan(at, 2));
  // A usable height in the data wins over the given one.
  if (stated != 0 && stated <= kGreatestHeight) return std::nullopt;
  base::Bytes mended = base::ToBytes(data);
  // High byte first: 1000 is stored as 3 and 232.
  mended[at] = height >> 8;
  mended[at + 1] = height;
  return mended;
}

}  // namespace host
