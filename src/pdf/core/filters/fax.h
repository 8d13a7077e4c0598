#pragma once

// CCITT Group 3 and Group 4 (ITU-T T.4, T.6). In a row a set bit is white, the first pixel on top.

#include "base/bit_cursor.h"
#include "services/filter_types.h"

// Each paints the black runs of one row into a white `row`; false if the bits end first.
bool CcittFaxDecode1D(pdf::BitCursor& bits, base::MutableByteSpan row, int columns);
bool CcittFaxDecode2D(pdf::BitCursor& bits, base::MutableByteSpan row, base::ByteSpan reference, int columns);

// Passes an end-of-line code and the fill before it, if there is one. False if only zeros are left.
bool CcittFaxSkipEol(pdf::BitCursor& bits);

namespace pdf {

// One row after the other, with all that the parameters put between them.
class FaxRowDecoder {
 public:
  enum class Result { Complete, Cut, NoData };

  explicit FaxRowDecoder(const FaxParameters& parameters);

  // Unless the row is complete, `bits` stay where they were: it can be tried again with more data.
  // It counts as cut also if fewer than `least_bits_after` follow it.
  Result DecodeRow(BitCursor& bits, size_t least_bits_after = 0);
  // Returns the row in the polarity that the parameters ask for.
  base::ByteSpan Row() const { return output_; }

  // Passes the end-of-line codes that close the data.
  void SkipEndOfBlock(BitCursor& bits) const;

 private:
  FaxParameters parameters_;
  base::Bytes row_;
  base::Bytes reference_;
  base::Bytes output_;
};

}  // namespace pdf
