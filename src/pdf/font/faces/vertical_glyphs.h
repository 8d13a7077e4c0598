#pragma once

#include <optional>
#include <vector>

#include "base/bytes.h"

// The vertical forms of a face's glyphs: the single substitutions of the features 'vert' and 'vrt2'
// in its OpenType "GSUB" table.
class CJXQ_CTTGSUBTable {
 public:
  // Returns false for an unknown version. What a damaged table lacks reads as zeros.
  bool LoadGSUBTable(base::Bytes table);
  std::optional<int> GetVerticalGlyph(int glyph) const;

 private:
  std::optional<size_t> GetCoverageIndex(size_t coverage, int glyph) const;

  base::Bytes table_;
  std::vector<size_t> subtables_;  // positions, in the order in which they apply
};
