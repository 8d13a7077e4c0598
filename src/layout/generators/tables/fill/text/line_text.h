#pragma once

// What does a line of text in a table say, as a whole and in a part of it? No blanks are put between texts.

#include "base/wide_string.h"
#include "layout/basics/orientation.h"
#include "layout/generators/tables/fill/measure/grid_band.h"

namespace layout {

// The characters of a line in reading order, for whoever asks for several parts.
class LineText {
 public:
  explicit LineText(const TableGridBand& line);

  // All characters that lie in `range`, and drawings in which characters were recognised. Nothing when there
  // is no text, or the line holds a picture that says nothing.
  std::optional<CJXQ_WideString> In(const CJXQDFLR_FloatRange& range) const;
  // The same without regard to pictures.
  CJXQ_WideString TextIn(const CJXQDFLR_FloatRange& range) const;

 private:
  struct Piece {
    CJXQDFLR_FloatRange range;
    CJXQ_WideString text;
  };
  std::vector<Piece> pieces_;
  bool is_readable_ = true;
};

inline std::optional<CJXQ_WideString> CollectBandTextInRange(const TableGridBand& line,
                                                             const CJXQDFLR_FloatRange& range) {
  return LineText(line).In(range);
}
inline CJXQ_WideString GetBandTextInRange(const TableGridBand& line, const CJXQDFLR_FloatRange& range) {
  return LineText(line).TextIn(range);
}
// The text of the whole line.
inline std::optional<CJXQ_WideString> CollectBandText(const TableGridBand& line) {
  return CollectBandTextInRange(line, line.cross_extents.Extent());
}
inline CJXQ_WideString GetBandText(const TableGridBand& line) {
  return GetBandTextInRange(line, line.cross_extents.Extent());
}

// Puts the elements in reading order, if all are text.
void SortBandTextElements(BlockOrientation orientation, TableGridBand& line);

// ---- Several lines

// Returns whether both say the same, in the same columns, as a header does that is repeated.
bool AreBandsTextEqual(const TableGridBand& a, const TableGridBand& b);

// Returns whether nine tenths of the characters are Latin, punctuation and digits included. Text that belongs
// to two lines counts once.
bool AreBandsMostlyLatin1(std::span<const TableGridBand> lines);
// Returns whether every third line has a comma or a full stop: these are sentences.
bool ManyBandsHaveCjkPunctuation(std::span<const TableGridBand> lines);

}  // namespace layout
