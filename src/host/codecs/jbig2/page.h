#pragma once

// Builds the one page of a PDF image, segment by segment.

#include <map>

#include "host/codecs/jbig2/halftone_region.h"
#include "host/codecs/jbig2/segment.h"
#include "host/codecs/jbig2/symbol_dictionary.h"

namespace host::jbig2 {

class PageDecoder {
 public:
  // The size is the PDF image's: what the data says of it counts for nothing, and may be unknown.
  PageDecoder(int width, int height);

  void Decode(const Segment& segment);
  const Bitmap& Page() const { return page_; }

 private:
  enum class RegionKind { Text, Halftone, Generic, Refinement };

  void ReadPageInformation(ByteReader data);
  void DecodeRegion(const Segment& segment, RegionKind kind, bool is_intermediate);
  SymbolInputs CollectSymbolInputs(const Segment& segment);

  Budget budget_;
  Bitmap page_;
  // By the numbers of their segments.
  std::map<uint32_t, SymbolDictionary> symbol_dictionaries_;
  std::map<uint32_t, Patterns> pattern_dictionaries_;
  std::map<uint32_t, HuffmanTable> tables_;
  std::map<uint32_t, Bitmap> intermediate_regions_;
};

// The segments that make this page, as one generic region.
base::Bytes EncodePage(const Bitmap& page);

}  // namespace host::jbig2
