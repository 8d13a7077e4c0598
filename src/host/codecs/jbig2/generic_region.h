#pragma once

// Bitmaps coded pixel by pixel, each from its neighbours above and to the left (6.2).

#include "base/bit_cursor.h"
#include "host/codecs/jbig2/arithmetic.h"
#include "host/codecs/jbig2/bitmap.h"

namespace host::jbig2 {

struct Offset {
  int x;
  int y;
  friend bool operator==(Offset, Offset) = default;
};

// Which neighbours make a pixel's context: one of four shapes, some of whose pixels can be moved.
struct GenericTemplate {
  static GenericTemplate Nominal(unsigned shape);
  static GenericTemplate Read(unsigned shape, ByteReader& header);

  size_t CountContexts() const;
  size_t CountMovablePixels() const { return shape == 0 ? 4 : 1; }

  unsigned shape;
  std::array<Offset, 4> movable;
};

struct GenericOptions {
  bool marks_repeated_rows = false;
  const Bitmap* skipped = nullptr;  // its black pixels are not coded
};

// Both fill a white bitmap.
void DecodeGenericRegion(ArithmeticDecoder& decoder, Contexts& contexts, const GenericTemplate& neighbours,
                         const GenericOptions& options, Bitmap& bitmap);
void DecodeMmrRegion(pdf::BitCursor& bits, Bitmap& bitmap);

// Decodes what follows the place and size in a generic region segment.
void DecodeGenericSegment(ByteReader segment, Bitmap& bitmap);
base::Bytes EncodeGenericSegment(const Bitmap& bitmap);

}  // namespace host::jbig2
