/*
 * Decodes and encodes generic regions, whose pixels are coded one by one in a context of known
 * pixels nearby, or as fax rows. DecodeGenericSegment reads the flags and takes one of these ways,
 * while DecodeGenericRegion works on a decoder and contexts that its caller holds. For each row
 * DecodeRows chooses between a copy of the row above, the quick DecodeNominalRow and the general
 * DecodeAnyRow. EncodeGenericSegment builds its contexts with the same Neighbourhood, so that the
 * decoder meets the same estimates in the same order.
 */
#include "host/codecs/jbig2/generic_region.h"

#include <algorithm>
#include <utility>

#include "pdf/core/filters/fax.h"

namespace host::jbig2 {
namespace {

// With its movable pixels at their nominal places, a template is one unbroken stretch in each of three
// rows. The context holds them from the lowest bit up: this row, the row above, the one above that.
struct Shape {
  int own_count;
  int above_count;
  int above_ahead;  // how far the stretch reaches to the right
  int far_count;
  int far_ahead;
  // The flag for a repeated row has no context of its own: it shares this one with the pixels
  // whose surroundings look the same.
  unsigned repeated_row_context;
  std::array<Offset, 4> nominal;

  // Only for the two rows above. In shape 0, (3, -1) is bit 4 + 3 - 3 = 4, the lowest of the row
  // above, and (-2, -2) is bit 4 + 7 + 2 + 2 = 15, the highest of all.
  constexpr int BitOf(Offset pixel) const {
    return pixel.y == -1 ? own_count + above_ahead - pixel.x : own_count + above_count + far_ahead - pixel.x;
  }
};

constexpr Shape kShapes[] = {
    {4, 7, 3, 5, 2, 0x9B25, {{{3, -1}, {-3, -1}, {2, -2}, {-2, -2}}}},
    {3, 6, 3, 4, 2, 0x0795, {{{3, -1}}}},
    {2, 5, 2, 3, 1, 0x00E5, {{{2, -1}}}},
    {4, 6, 2, 0, 0, 0x0195, {{{2, -1}}}},
};

constexpr unsigned LowBits(int count) { return (1u << count) - 1; }

// Slides along a row, byte by byte and within a byte pixel by pixel.
template <unsigned kShapeNumber>
class Neighbourhood {
 public:
  // Loads the first bytes as the ones ahead, so NextByte() must run before the first Context().
  // For the top rows, Row() gives the white row.
  Neighbourhood(const Bitmap& bitmap, int y)
      : above_row_(bitmap.Row(y - 1)), far_row_(bitmap.Row(y - 2)), above_(*above_row_), far_(*far_row_) {}

  void NextByte() {
    // Reads one byte ahead; at the row's last byte that is the zero byte behind it.
    above_ = above_ << 8 | *++above_row_;
    far_ = far_ << 8 | *++far_row_;
  }

  // Whether all eight contexts are 0 if the byte's own pixels are white.
  bool IsAllWhite() const { return (((above_ | far_) >> 5 & LowBits(14)) | (own_ & LowBits(4))) == 0; }

  unsigned Context(int bit) const {
    return (own_ & LowBits(kShape.own_count)) |
           (above_ >> (15 - kShape.above_ahead - bit) & LowBits(kShape.above_count)) << kShape.own_count |
           (far_ >> (15 - kShape.far_ahead - bit) & LowBits(kShape.far_count))
               << (kShape.own_count + kShape.above_count);
  }

  void Push(unsigned pixel) { own_ = own_ << 1 | pixel; }
  // The last eight pushed, the newest in the lowest bit.
  uint8_t LastPixels() const { return own_; }

 private:
  static constexpr Shape kShape = kShapes[kShapeNumber];

  const uint8_t* above_row_;
  const uint8_t* far_row_;
  // The bytes before, at and after the present one.
  uint32_t above_;
  uint32_t far_;
  uint32_t own_ = 0;
};

// What nearly all files use.
template <unsigned kShapeNumber>
void DecodeNominalRow(ArithmeticDecoder& shared_decoder, Estimate* contexts, Bitmap& bitmap, int y) {
  ArithmeticDecoder decoder = shared_decoder;  // a copy can live in registers
  Neighbourhood<kShapeNumber> around(bitmap, y);
  uint8_t* out = bitmap.Row(y);
  int left = bitmap.Width();
  for (; left >= 8; left -= 8, ++out) {
    around.NextByte();
    // Leaves the output byte untouched, so the bitmap must come in white. Nothing is pushed
    // either: the low four bits of own_ are already 0, and no context looks further back.
    if (around.IsAllWhite() && decoder.SkipZeros(contexts[0], 8)) continue;
#pragma GCC unroll 8
    for (int bit = 0; bit < 8; ++bit) around.Push(decoder.Decode(contexts[around.Context(bit)]));
    *out = around.LastPixels();
  }
  // With 10 pixels, two are left; they move up by 6 bits, and the bits behind them become 0.
  if (left > 0) {
    around.NextByte();
    for (int bit = 0; bit < left; ++bit) around.Push(decoder.Decode(contexts[around.Context(bit)]));
    *out = around.LastPixels() << (8 - left);
  }
  // Without this the next row would start from the old place in the data.
  shared_decoder = decoder;
}

template <unsigned kShapeNumber>
void DecodeAnyRow(ArithmeticDecoder& decoder, Estimate* contexts, const GenericTemplate& neighbours,
                  const Bitmap* skipped, Bitmap& bitmap, int y) {
  constexpr Shape kShape = kShapes[kShapeNumber];
  Neighbourhood<kShapeNumber> around(bitmap, y);
  // Takes the context as if all pixels were at their nominal places, then replaces the bit of each
  // movable one by the pixel where it really lies.
  for (int x = 0; x < bitmap.Width(); ++x) {
    if (x % 8 == 0) around.NextByte();
    unsigned context = around.Context(x % 8);
    for (size_t i = 0; i < neighbours.CountMovablePixels(); ++i) {
      const Offset moved = neighbours.movable[i];
      const int bit = kShape.BitOf(kShape.nominal[i]);
      context = (context & ~(1u << bit)) | bitmap.Pixel(x + moved.x, y + moved.y) << bit;
    }
    // A skipped pixel is white and takes nothing from the coded data, but is still pushed, as
    // later contexts count on it.
    const unsigned pixel = skipped && skipped->Pixel(x, y) ? 0 : decoder.Decode(contexts[context]);
    around.Push(pixel);
    // Set at once, not by whole bytes, since a movable pixel may lie in this very row.
    if (pixel) bitmap.SetBlack(x, y);
  }
}

template <unsigned kShapeNumber>
void DecodeRows(ArithmeticDecoder& decoder, Contexts& contexts, const GenericTemplate& neighbours,
                const GenericOptions& options, Bitmap& bitmap) {
  constexpr Shape kShape = kShapes[kShapeNumber];
  const bool is_nominal = neighbours.movable == kShape.nominal && !options.skipped;
  bool repeats = false;
  for (int y = 0; y < bitmap.Height(); ++y) {
    // The coded bit says whether the state changes, not what it is: after 1, 0, 0 three rows are
    // repeated.
    if (options.marks_repeated_rows) repeats ^= decoder.Decode(contexts[kShape.repeated_row_context]);
    if (repeats) {
      // In the first row this copies the white row on top.
      std::copy_n(std::as_const(bitmap).Row(y - 1), bitmap.RowSize(), bitmap.Row(y));
    } else if (is_nominal) {
      DecodeNominalRow<kShapeNumber>(decoder, contexts.data(), bitmap, y);
    } else {
      DecodeAnyRow<kShapeNumber>(decoder, contexts.data(), neighbours, options.skipped, bitmap, y);
    }
  }
}

}  // namespace

GenericTemplate GenericTemplate::Nominal(unsigned shape) { return {shape, kShapes[shape].nominal}; }

// Each offset is two signed bytes, x first; the braces guarantee that order of reading. Entries
// that the shape does not use keep their nominal value, so the comparison in DecodeRows still
// holds.
GenericTemplate GenericTemplate::Read(unsigned shape, ByteReader& header) {
  GenericTemplate result = Nominal(shape);
  for (size_t i = 0; i < result.CountMovablePixels(); ++i)
    result.movable[i] = {header.Signed8(), header.Signed8()};
  return result;
}

size_t GenericTemplate::CountContexts() const {
  // Shape 0 has 4 + 7 + 5 = 16 bits and so 65536 contexts, shape 1 has 13 bits, shapes 2 and 3
  // have 10.
  return size_t{1} << (kShapes[shape].own_count + kShapes[shape].above_count + kShapes[shape].far_count);
}

void DecodeGenericRegion(ArithmeticDecoder& decoder, Contexts& contexts, const GenericTemplate& neighbours,
                         const GenericOptions& options, Bitmap& bitmap) {
  // One instance per shape, so that shifts and masks are constants in the inner loops.
  constexpr std::array kByShape = {DecodeRows<0>, DecodeRows<1>, DecodeRows<2>, DecodeRows<3>};
  // The rows index contexts without further checks, so the size must fit the shape.
  Require(contexts.size() == neighbours.CountContexts());
  kByShape[neighbours.shape](decoder, contexts, neighbours, options, bitmap);
}

void DecodeMmrRegion(pdf::BitCursor& bits, Bitmap& bitmap) {
  constexpr uint32_t kEndOfBlock = 0x001001;
  constexpr unsigned kEndOfBlockLength = 24;
  // Fax rows have 1 for white, so the row before the first is all ones, and SetRow inverts each
  // result.
  base::Bytes row(bitmap.RowSize()), reference(bitmap.RowSize(), 0xFF);
  // Data that ends early leaves the remaining rows as they were.
  for (int y = 0; y < bitmap.Height() && !bits.AtEnd() && bits.Peek(kEndOfBlockLength) != kEndOfBlock; ++y) {
    std::ranges::fill(row, 0xFF);
    CcittFaxDecode2D(bits, row, reference, bitmap.Width());
    bitmap.SetRow(y, row, /*invert=*/true);
    // The row just decoded becomes the reference for the next.
    row.swap(reference);
  }
  // The end mark may also follow a full bitmap. It is skipped and the cursor aligned, so that a
  // caller can read on behind the region.
  if (bits.Peek(kEndOfBlockLength) == kEndOfBlock) bits.Skip(kEndOfBlockLength);
  bits.AlignToByte();
}

void DecodeGenericSegment(ByteReader segment, Bitmap& bitmap) {
  Flags flags(segment.Unsigned(1));
  // Fax data follows the flags directly, without offsets of movable pixels.
  if (const bool is_mmr = flags.TakeBit(); is_mmr) {
    pdf::BitCursor bits(segment.Rest());
    return DecodeMmrRegion(bits, bitmap);
  }
  const unsigned shape = flags.Take(2);
  const GenericOptions options{.marks_repeated_rows = flags.TakeBit()};
  const bool has_twelve_movable_pixels = flags.TakeBit() && shape == 0;  // a later addition that PDF lacks
  Require(!has_twelve_movable_pixels);

  // The offsets stand in front of the coded data, so they must be read before Rest() is taken.
  const GenericTemplate neighbours = GenericTemplate::Read(shape, segment);
  ArithmeticDecoder decoder(segment.Rest());
  Contexts contexts(neighbours.CountContexts());
  DecodeGenericRegion(decoder, contexts, neighbours, options, bitmap);
}

base::Bytes EncodeGenericSegment(const Bitmap& bitmap) {
  constexpr uint8_t kShape0WithRepeatedRows = 0x08;
  const GenericTemplate neighbours = GenericTemplate::Nominal(0);
  ArithmeticEncoder encoder;
  Contexts contexts(neighbours.CountContexts());
  bool repeated = false;
  for (int y = 0; y < bitmap.Height(); ++y) {
    // The first row is compared with the white row on top, so a blank one counts as repeated.
    const bool repeats = std::equal(bitmap.Row(y), bitmap.Row(y) + bitmap.RowSize(), bitmap.Row(y - 1));
    // Codes the change of state, as DecodeRows expects: for rows A, A, A, B with A not blank,
    // repeats is 0, 1, 1, 0 and the bits are 0, 1, 0, 1.
    encoder.Encode(contexts[kShapes[0].repeated_row_context], repeats != std::exchange(repeated, repeats));
    Neighbourhood<0> around(bitmap, y);
    // A repeated row codes no pixels.
    for (int x = 0; !repeats && x < bitmap.Width(); ++x) {
      if (x % 8 == 0) around.NextByte();
      const unsigned pixel = bitmap.Pixel(x, y);
      encoder.Encode(contexts[around.Context(x % 8)], pixel);
      around.Push(pixel);
    }
  }

  // Flags, offsets, coded data: the order in which DecodeGenericSegment reads them.
  base::Bytes segment{kShape0WithRepeatedRows};
  for (const Offset pixel : neighbours.movable) {
    segment.push_back(pixel.x);
    segment.push_back(pixel.y);
  }
  base::Append(segment, encoder.Finish());
  return segment;
}

}  // namespace host::jbig2
