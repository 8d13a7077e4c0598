#pragma once

// The frame around everything (7.2), in the order that PDF uses: each header is followed by its data.

#include <optional>
#include <vector>

#include "host/codecs/jbig2/input.h"

namespace host::jbig2 {

// An intermediate region is kept for refinement, the others go onto the page.
enum class SegmentType : uint8_t {
  SymbolDictionary = 0,
  IntermediateText = 4,
  Text = 6,
  LosslessText = 7,
  PatternDictionary = 16,
  IntermediateHalftone = 20,
  Halftone = 22,
  LosslessHalftone = 23,
  IntermediateGeneric = 36,
  Generic = 38,
  LosslessGeneric = 39,
  IntermediateRefinement = 40,
  Refinement = 42,
  LosslessRefinement = 43,
  PageInformation = 48,
  EndOfPage = 49,
  EndOfFile = 51,
  HuffmanTable = 53,
};

struct Segment {
  uint32_t number = 0;
  SegmentType type{};
  std::vector<uint32_t> referred;
  base::ByteSpan data;
  std::optional<uint32_t> row_count;  // of a region that was written before its height was known
};

// Returns nothing at the end of the stream. The data of a last segment may be cut short.
std::optional<Segment> ReadSegment(ByteReader& stream);

// Writes a segment for page 1, without references.
void WriteSegment(uint32_t number, SegmentType type, base::ByteSpan data, base::Bytes& stream);

void AppendNumber(uint32_t value, base::Bytes& bytes);

}  // namespace host::jbig2
