#pragma once

// Characters gathered into lines by where they stand and in which order they were painted.

#include "layout/generators/text/char_data.h"

namespace layout {

// What will be a line. Its boxes are turned by the frame of its lines, those of its characters too.
struct CJXQDFLR_TextCharDataGroup {
  // Returns the box of the characters that are not like tildes, or of those if there is nothing else.
  const CJXQDFLR_Rect& GetBox() const;
  CJXQDFLR_Rect GetRowBox() const { return has_only_tildes ? GetBox() : row_box_.Get(); }
  void Add(const CJXQDFLR_CharData& datum);
  void TakeFrom(CJXQDFLR_TextCharDataGroup& other);

  std::vector<CJXQDFLR_CharData> characters;
  bool has_only_tildes = true;
  bool has_only_cjk = true;
  bool is_large_initial = false;
  CJXQDFLR_IntRangeSet content_indices;
  CJXQDFLR_RangeList reading_ranges;

 private:
  mutable CJXQDFLR_Rect box_;
  RowBox row_box_;  // without tildes
};

struct GroupingFacts {
  PerAxis<ReadingFrame> frames;  // by the axis along which lines run
  Axis block_axis;               // all text of a vertical block stands in vertical lines
  float reference_size;          // the usual font size of the section
  // Painted between parts of a line without ending it: artifacts, and leaders that have been sifted out.
  std::vector<const CJXQDFLR_IntRangeSet*> bridges;
};

PerAxis<std::vector<CJXQDFLR_TextCharDataGroup>> GroupCharacterData(std::vector<CJXQDFLR_CharData> characters,
                                                                    const GroupingFacts& facts);

}  // namespace layout
