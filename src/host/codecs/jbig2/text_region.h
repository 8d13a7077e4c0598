#pragma once

// Symbols placed along strips (6.4).

#include "host/codecs/jbig2/symbol_reader.h"

namespace host::jbig2 {

// The defaults are those of a symbol that is made of other symbols.
struct TextLayout {
  int64_t instance_count = 0;
  std::optional<RefinementTemplate> refinement;  // if instances may differ from their symbols
  unsigned strip_bits = 0;                       // a strip is 2 to this power pixels across
  bool anchored_at_top = true;
  bool anchored_at_right = false;
  bool runs_downward = false;
  Combination combination = Combination::Or;
  int spacing = 0;
};

void DecodeTextRegion(SymbolReader& reader, const TextLayout& layout, const Symbols& symbols, Bitmap& bitmap,
                      Budget& budget);

// Decodes what follows the place and size in a text region segment.
void DecodeTextSegment(ByteReader segment, const Symbols& symbols,
                       std::span<const HuffmanTable* const> custom_tables, Bitmap& bitmap, Budget& budget);

}  // namespace host::jbig2
