/*
 * Decodes halftones in two steps: a dictionary segment yields patterns of one size, and a region
 * segment picks one of them for each cell of a grid. The dictionary is one wide bitmap that is cut
 * into pieces. The region is a stack of bit planes, read in turn through one PlaneReader, and the
 * bits at a cell give the index of its pattern.
 */
#include "host/codecs/jbig2/halftone_region.h"

#include <bit>

#include "host/codecs/jbig2/generic_region.h"

namespace host::jbig2 {
namespace {

// Reads bitmaps that follow each other in one stream.
class PlaneReader {
 public:
  PlaneReader(base::ByteSpan data, bool is_mmr, const GenericTemplate& neighbours)
      : is_mmr_(is_mmr),
        neighbours_(neighbours),
        bits_(data),
        decoder_(data),
        contexts_(neighbours.CountContexts()) {}

  void Read(Bitmap& plane, const Bitmap* skipped) {
    if (is_mmr_) return DecodeMmrRegion(bits_, plane);
    DecodeGenericRegion(decoder_, contexts_, neighbours_, {.skipped = skipped}, plane);
  }

 private:
  bool is_mmr_;
  GenericTemplate neighbours_;
  // Both readers start on the same data and is_mmr_ settles which one moves. Its position, and the
  // contexts, carry over from plane to plane, so the planes of a stream must share one
  // PlaneReader.
  pdf::BitCursor bits_;
  ArithmeticDecoder decoder_;
  Contexts contexts_;
};

// Places and steps are in 256ths of a pixel.
struct Grid {
  int64_t columns, rows, x, y, step_x, step_y;

  template <class Visit>
  void ForEachCell(Visit visit) const {
    for (int64_t row = 0; row < rows; ++row) {
      for (int64_t column = 0; column < columns; ++column) {
        // With step_x = 2048, or 8 pixels, and x = 0, column 3 of row 0 lies at 6144 >> 8 = 24.
        // The shift rounds down left of zero too.
        visit(column, row, (x + row * step_y + column * step_x) >> 8,
              (y + row * step_x - column * step_y) >> 8);
      }
    }
  }
};

}  // namespace

Patterns DecodePatternDictionary(ByteReader segment, Budget& budget) {
  Flags flags(segment.Unsigned(1));
  const bool is_mmr = flags.TakeBit();
  GenericTemplate neighbours = GenericTemplate::Nominal(flags.Take(2));
  const int width = segment.Unsigned(1);
  const int height = segment.Unsigned(1);
  const int64_t count = segment.Unsigned(4) + int64_t{1};
  // A width of zero would make the movable neighbour below the very pixel being decoded.
  Require(width > 0 && height > 0);
  neighbours.movable[0] = {-width, 0};  // the same pixel of the pattern before

  Bitmap collective(count * width, height, budget);
  PlaneReader(segment.Rest(), is_mmr, neighbours).Read(collective, nullptr);
  Patterns patterns;
  for (int64_t i = 0; i < count; ++i) patterns.push_back(collective.Cut(i * width, 0, width, height, budget));
  return patterns;
}

void DecodeHalftoneSegment(ByteReader segment, const Patterns& patterns, Bitmap& bitmap, Budget& budget) {
  Flags flags(segment.Unsigned(1));
  const bool is_mmr = flags.TakeBit();
  const GenericTemplate neighbours = GenericTemplate::Nominal(flags.Take(2));
  const bool skips_cells_outside = flags.TakeBit();
  const Combination combination = ToCombination(flags.Take(3));
  if (const bool starts_black = flags.TakeBit(); starts_black) bitmap.FillBlack();
  const Grid grid{segment.Unsigned(4), segment.Unsigned(4), segment.Signed32(),
                  segment.Signed32(),  segment.Unsigned(2), segment.Unsigned(2)};

  Bitmap skipped(grid.columns, grid.rows, budget);
  if (skips_cells_outside) {
    grid.ForEachCell([&](int column, int row, int64_t x, int64_t y) {
      // A pattern 8 wide at x = -8 ends just outside and is skipped; at -7 its last column still
      // shows.
      if (x + patterns[0].Width() <= 0 || x >= bitmap.Width() || y + patterns[0].Height() <= 0 ||
          y >= bitmap.Height()) {
        skipped.SetBlack(column, row);
      }
    });
  }

  // The shades are Gray-coded, one plane for each bit, the highest first.
  PlaneReader reader(segment.Rest(), is_mmr, neighbours);
  std::vector<Bitmap> planes;
  // Five patterns need bit_width(4) = 3 planes. A single pattern needs none, and each shade is
  // then 0.
  for (int left = std::bit_width(patterns.size() - 1); left > 0; --left) {
    Bitmap plane(grid.columns, grid.rows, budget);
    reader.Read(plane, skips_cells_outside ? &skipped : nullptr);
    // The plane before is already decoded, so the coded bits 1, 1, 0 become 1, 0, 0, which is
    // shade 4.
    if (!planes.empty()) plane.Draw(planes.back(), 0, 0, Combination::Xor, budget);
    planes.push_back(std::move(plane));
  }

  grid.ForEachCell([&](int column, int row, int64_t x, int64_t y) {
    size_t shade = 0;
    for (const Bitmap& plane : planes) shade = shade << 1 | plane.Pixel(column, row);
    // Three planes can spell 7 where there are only five patterns, so the shade is held to the
    // last one.
    bitmap.Draw(patterns[std::min(shade, patterns.size() - 1)], x, y, combination, budget);
  });
}

}  // namespace host::jbig2
