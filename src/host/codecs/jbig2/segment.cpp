/*
 * Splits a stream into segments and writes them back. A header is read field by field, because the
 * size of later fields depends on earlier ones. The data is a view into the stream, not a copy, so
 * the stream's bytes must outlive the segment.
 */
#include "host/codecs/jbig2/segment.h"

#include <algorithm>

namespace host::jbig2 {
namespace {

// Number 4, flags 1, references 1, page 1 and length 4 bytes.
constexpr size_t kShortestHeader = 11;
constexpr uint32_t kUnknownLength = 0xFFFFFFFF;

std::vector<uint32_t> ReadReferences(ByteReader& stream, uint32_t own_number) {
  constexpr uint32_t kLongForm = 7;
  const uint32_t first_byte = stream.Unsigned(1);
  uint32_t count = first_byte >> 5;
  if (count == kLongForm) {
    count = (first_byte & 0x1F) << 24 | stream.Unsigned(3);
    // One bit for each reference and one more, in whole bytes: 7 references take 1 byte, 8 take 2.
    stream.Take(count / 8 + 1);  // which of them will be needed again
  }
  // References point to lower numbers, so those of segment 256 still fit in one byte.
  const size_t size = own_number <= 256 ? 1 : own_number <= 65536 ? 2 : 4;
  std::vector<uint32_t> numbers;
  while (numbers.size() < count) numbers.push_back(stream.Unsigned(size));
  return numbers;
}

// Such a generic region ends with two bytes that its coding never yields.
size_t FindUnknownLength(base::ByteSpan data) {
  // Width, height, x and y of 4 bytes each, and the combination byte, come before the flags, whose
  // lowest bit tells the coding.
  constexpr size_t kFlagsOffset = 17;
  constexpr uint8_t kMmrEnd[] = {0x00, 0x00}, kArithmeticEnd[] = {0xFF, 0xAC};
  Require(data.size() > kFlagsOffset);
  const bool is_mmr = data[kFlagsOffset] & 1;
  const auto end = std::ranges::search(data.subspan(kFlagsOffset + 1), is_mmr ? kMmrEnd : kArithmeticEnd);
  // The two end bytes count as data. If they aren't found, the length covers the whole rest, and
  // reading the row count then fails.
  return end.end() - data.begin();
}

}  // namespace

std::optional<Segment> ReadSegment(ByteReader& stream) {
  if (stream.Rest().size() < kShortestHeader) return std::nullopt;
  Segment segment;
  segment.number = stream.Unsigned(4);
  Flags flags(stream.Unsigned(1));
  segment.type = static_cast<SegmentType>(flags.Take(6));
  const size_t page_number_size = flags.TakeBit() ? 4 : 1;
  segment.referred = ReadReferences(stream, segment.number);
  stream.Take(page_number_size);

  if (const uint32_t length = stream.Unsigned(4); length != kUnknownLength) {
    segment.data = stream.Take(std::min<size_t>(length, stream.Rest().size()));
  } else {
    segment.data = stream.Take(FindUnknownLength(stream.Rest()));
    segment.row_count = stream.Unsigned(4);
  }
  return segment;
}

void WriteSegment(uint32_t number, SegmentType type, base::ByteSpan data, base::Bytes& stream) {
  constexpr uint8_t kNoReferences = 0, kPage = 1;
  AppendNumber(number, stream);
  stream.insert(stream.end(), {static_cast<uint8_t>(type), kNoReferences, kPage});
  AppendNumber(data.size(), stream);
  base::Append(stream, data);
}

void AppendNumber(uint32_t value, base::Bytes& bytes) {
  // Highest byte first, as ByteReader expects: 258 becomes 0, 0, 1, 2.
  for (int shift = 24; shift >= 0; shift -= 8) bytes.push_back(value >> shift);
}

}  // namespace host::jbig2
