#pragma once

// The shapes that text regions place (6.5).

#include "host/codecs/jbig2/symbol_reader.h"

namespace host::jbig2 {

struct SymbolDictionary {
  Symbols symbols;
  std::optional<BitmapContexts> retained_contexts;
};

// What a segment takes from those that it refers to, in their order.
struct SymbolInputs {
  Symbols symbols;
  std::vector<const HuffmanTable*> tables;
  const SymbolDictionary* last_dictionary = nullptr;
};

SymbolDictionary DecodeSymbolDictionary(ByteReader segment, SymbolInputs inputs, Budget& budget);

}  // namespace host::jbig2
