/*
 * Decodes a bitmap with the help of a similar one, the reference. Each pixel's context joins
 * neighbours already decoded with the reference's pixels around the same place, and selects the
 * statistics for the arithmetic decoder. Rows go from top to bottom and pixels from left to right,
 * since each relies on those before it. The segment form reads its header and starts with new
 * contexts; the region form takes both decoder and contexts from its caller.
 */
#include "host/codecs/jbig2/refinement_region.h"

namespace host::jbig2 {
namespace {

// The context's low nine bits are the reference's square of three by three, row after row with the top
// left pixel highest. Above them come the pixel to the left and the three pixels above.
constexpr unsigned kSquare = 0b111'111'111;
// Keeps the pixel above, the whole middle row, and the pixels below and to the lower right.
constexpr unsigned kSquareOfSmallTemplate = 0b010'111'011;
// Only the reference's middle pixel is black. Pixels can have this context too, and then share its
// statistics with the row marks.
constexpr unsigned kPredictedRowContext = 0b000'010'000;
constexpr int kMovableReferenceBit = 8;
constexpr int kLeftBit = 9;
constexpr int kAboveBits = 10;
constexpr int kMovableBitmapBit = 12;
// Enough for bits 0 to 12; the small template leaves some of them at 0.
constexpr size_t kRefinementContextCount = 1 << 13;

unsigned WithBit(unsigned context, int bit, unsigned value) {
  return (context & ~(1u << bit)) | value << bit;
}

void DecodeRow(ArithmeticDecoder& decoder, Contexts& contexts, const RefinementTemplate& neighbours,
               const Reference& reference, bool is_predicted, Bitmap& bitmap, int y) {
  const auto reference_pixel = [&](int column, int row) {
    return reference.bitmap.Pixel(column - reference.x, row - reference.y);
  };
  unsigned square = 0;
  const auto slide_square_over = [&](int column) {
    // The mask drops the column that leaves, and keeps the top bit of one row from sliding into
    // the next.
    square = (square << 1 & 0b110'110'110) | reference_pixel(column, y - 1) << 6 |
             reference_pixel(column, y) << 3 | reference_pixel(column, y + 1);
  };
  slide_square_over(-1);
  slide_square_over(0);
  unsigned above = bitmap.Pixel(0, y - 1), pixel = 0;

  for (int x = 0; x < bitmap.Width(); ++x) {
    slide_square_over(x + 1);
    // After this the bits stand for x - 1, x and x + 1 of the row above, the left one highest.
    // Pixel is also asked for places outside: row -1, and one column past the right edge.
    above = (above << 1 & 0b110) | bitmap.Pixel(x + 1, y - 1);
    if (is_predicted && (square == 0 || square == kSquare)) {
      // All nine bits agree, so the lowest speaks for them. Nothing is read, but the value is
      // still the next pixel's left neighbour.
      pixel = square & 1;
    } else {
      unsigned context = above << kAboveBits | pixel << kLeftBit;
      if (neighbours.is_small) {
        context |= square & kSquareOfSmallTemplate;
      } else {
        const Offset own = neighbours.movable_in_bitmap, other = neighbours.movable_in_reference;
        // Replaces the square's top left pixel; the nominal offset of -1, -1 names that same
        // pixel. The next line does so for the top left pixel of the bitmap.
        context = WithBit(context | square, kMovableReferenceBit, reference_pixel(x + other.x, y + other.y));
        context = WithBit(context, kMovableBitmapBit, bitmap.Pixel(x + own.x, y + own.y));
      }
      pixel = decoder.Decode(contexts[context]);
    }
    if (pixel) bitmap.SetBlack(x, y);
  }
}

}  // namespace

RefinementTemplate RefinementTemplate::Read(bool is_small, ByteReader& header) {
  if (is_small) return {};
  // Braces read the four bytes in order: x and y in the bitmap, then x and y in the reference.
  return {false, {header.Signed8(), header.Signed8()}, {header.Signed8(), header.Signed8()}};
}

void DecodeRefinementRegion(ArithmeticDecoder& decoder, Contexts& contexts,
                            const RefinementTemplate& neighbours, const Reference& reference,
                            bool marks_predicted_rows, Bitmap& bitmap) {
  contexts.resize(kRefinementContextCount);
  bool is_predicted = false;
  for (int y = 0; y < bitmap.Height(); ++y) {
    // A mark flips the state instead of setting it: marks 1, 0, 1 make two predicted rows and then
    // an ordinary one.
    if (marks_predicted_rows) is_predicted ^= decoder.Decode(contexts[kPredictedRowContext]);
    DecodeRow(decoder, contexts, neighbours, reference, is_predicted, bitmap, y);
  }
}

void DecodeRefinementSegment(ByteReader segment, const Reference& reference, Bitmap& bitmap) {
  Flags flags(segment.Unsigned(1));
  const RefinementTemplate neighbours = RefinementTemplate::Read(flags.TakeBit(), segment);
  const bool marks_predicted_rows = flags.TakeBit();
  ArithmeticDecoder decoder(segment.Rest());
  Contexts contexts;
  DecodeRefinementRegion(decoder, contexts, neighbours, reference, marks_predicted_rows, bitmap);
}

}  // namespace host::jbig2
