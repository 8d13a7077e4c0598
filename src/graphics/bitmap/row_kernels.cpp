// Compositing is one rule: a colour with alpha `a` over a pixel with alpha `b`, which is 255 where the
// target has none. CompositePixel spells it out for every layout and blend mode; normal painting on
// 32-bit pixels, which is nearly all that a page does, has a second form for four pixels at a time.

#include "graphics/bitmap/row_kernels.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <utility>

#include "graphics/bitmap/vectors.h"

namespace pdf {
namespace {

// Tells where a target keeps alpha: in a fourth byte of the pixel, in the separate dest_alpha row,
// or nowhere, in which case a pixel counts as fully opaque.
enum class AlphaPlace { None, InPixel, Plane };

// Channels is the number of bytes that take colour, Bytes the step from pixel to pixel. They
// differ only for the 32-bit RGB layouts, whose fourth byte needs handling of its own.
template <int Channels, int Bytes, AlphaPlace Place>
struct Layout {
  static constexpr int kChannels = Channels;
  static constexpr int kBytes = Bytes;
  static constexpr AlphaPlace kAlpha = Place;
};
using Rgb32Layout = Layout<3, 4, AlphaPlace::None>;
using Argb32Layout = Layout<3, 4, AlphaPlace::InPixel>;

template <class T>
constexpr T UniteAlphas(T first, T second) {
  // Two alphas cover what either covers: 128 with 128 gives 256 - 64 = 192. The product is at most
  // 65025, so this also holds in the 16-bit lanes that OverTransparentFour uses.
  return first + second - Div255(first * second);
}

int AlphaAt(const KernelRow& row, int x) {
  return row.coverage ? Div255(row.coverage[x] * row.alpha) : row.alpha;
}

// Solid is fixed at compile time, so row.colors may be null in solid kernels. Otherwise four bytes
// are read per pixel, even where the target takes only the first one or three.
template <bool Solid>
uint32_t ColorAt(const KernelRow& row, int x) {
  return Solid ? row.solid_color : Load(row.colors + 4 * x);
}

constexpr int ByteOf(uint32_t word, int index) { return word >> 8 * index & 0xFF; }

template <int Channels>
uint32_t BlendColors(const KernelRow& row, const uint8_t* pixel, uint32_t source) {
  uint32_t backdrop = 0;
  // Copies just the colour channels, so the last pixel of a 3-byte row is not read past its end,
  // and an alpha byte that CompositePixel has already updated stays out of the blend.
  std::memcpy(&backdrop, pixel, Channels);
  if (!IsSeparable(row.blend)) {
    // Grey and four-channel targets do not get the three-channel formula: Luminosity takes the
    // whole source, the other non-separable modes leave the backdrop as it is.
    if (Channels != 3) return row.blend == BlendType::Luminosity ? source : backdrop;
    // Non-separable modes weigh the channels differently, so their order matters. With rgb_order
    // both colours are swapped before the call and the result is swapped back; separable modes
    // need no such step.
    if (!row.rgb_order) return BlendNonSeparable(row.blend, source, backdrop);
    return SwapRedAndBlue(BlendNonSeparable(row.blend, SwapRedAndBlue(source), SwapRedAndBlue(backdrop)));
  }
  constexpr int kComplement = Channels == 4 ? 255 : 0;  // blend functions speak of light, not of ink
  uint32_t result = 0;
  for (int c = 0; c < Channels; ++c) {
    // XOR with 255 is 255 - value, so ink 0 goes in as light 255, and the result is turned back
    // into ink below. For other channel counts the XOR with 0 changes nothing.
    const int light =
        BlendChannel(row.blend, ByteOf(backdrop, c) ^ kComplement, ByteOf(source, c) ^ kComplement);
    result |= static_cast<uint32_t>(light ^ kComplement) << 8 * c;
  }
  return result;
}

// Needs an alpha above 0 where the layout stores alpha: then `stored` is at least `alpha`, and the
// division by it cannot meet 0. CompositeRow skips zero alphas for this reason too.
template <class L, bool Blends>
void CompositePixel(const KernelRow& row, int x, uint32_t color, int alpha) {
  uint8_t* pixel = row.dest + x * L::kBytes;
  int backdrop_alpha = 255;
  int weight = alpha;
  if constexpr (L::kAlpha != AlphaPlace::None) {
    uint8_t& stored = L::kAlpha == AlphaPlace::Plane ? row.dest_alpha[x] : pixel[3];
    backdrop_alpha = stored;
    // The old alpha has to be kept in backdrop_alpha first, since this overwrites it and the blend
    // below still needs it.
    stored = UniteAlphas(alpha, backdrop_alpha);
    // The source's share of the united alpha: 128 over a backdrop of 128 gives stored 192 and
    // weight 128 * 255 / 192 = 170. At 255 the division would return `alpha` itself.
    if (stored != 255) weight = alpha * 255 / stored;
  } else if constexpr (L::kBytes > L::kChannels) {
    pixel[3] = Mix<int>(pixel[3], 255, alpha);
  }
  const uint32_t blended = Blends ? BlendColors<L::kChannels>(row, pixel, color) : color;
  for (int c = 0; c < L::kChannels; ++c) {
    // A blend counts only as far as there is a backdrop: at backdrop alpha 0 the plain source
    // colour is used, at 255 the blended one.
    const int source = Blends ? Mix(ByteOf(color, c), ByteOf(blended, c), backdrop_alpha) : ByteOf(color, c);
    pixel[c] = Mix<int>(pixel[c], source, weight);
  }
}

template <class L, bool Blends, bool Solid>
void CompositeRow(const KernelRow& given) {
  const KernelRow row = given;  // bytes may alias anything: only a copy stays in registers
  for (int x = 0; x < row.width; ++x) {
    const int alpha = AlphaAt(row, x);
    const uint32_t color = ColorAt<Solid>(row, x);
    // Full alpha on an opaque target is a plain copy. Layouts with a spare fourth byte are left
    // out, because the copy would put the colour's fourth byte there.
    if (!Blends && L::kAlpha == AlphaPlace::None && L::kBytes == L::kChannels && alpha == 255) {
      std::memcpy(row.dest + x * L::kBytes, &color, L::kBytes);
    } else if (alpha != 0) {
      CompositePixel<L, Blends>(row, x, color, alpha);
    }
  }
}

// Coverage is all that a mask takes, so colours and blend mode are ignored, and a byte can grow
// but not shrink.
void UniteMaskRow(const KernelRow& given) {
  const KernelRow row = given;
  for (int x = 0; x < row.width; ++x) row.dest[x] = UniteAlphas<int>(row.dest[x], AlphaAt(row, x));
}

// Works on alternate bytes in 16-bit lanes, where the largest sum, 255 * 255 = 65025, still fits.
// Weights are 0 to 255, one per pixel, and are copied into both halves of each lane. The fourth
// byte is mixed like the others.
U32x4 MixFour(U32x4 from, U32x4 to, U32x4 weights) {
  const auto weight = U16x8(weights | weights << 16);
  const U16x8 even = Mix(U16x8(from) & 0xFF, U16x8(to) & 0xFF, weight);
  const U16x8 odd = Mix(U16x8(from) >> 8, U16x8(to) >> 8, weight);
  return U32x4(even | odd << 8);
}

bool AllOpaque(U32x4 pixels) {
  constexpr uint64_t kTwoAlphas = 0xFF000000FF000000;
  const auto halves = std::bit_cast<std::array<uint64_t, 2>>(pixels);
  // Both halves are joined by AND, so one alpha below 255 among the four pixels is enough to fail
  // the test.
  return (halves[0] & halves[1] & kTwoAlphas) == kTwoAlphas;
}

// This is CompositePixel's rule for stored alpha, four pixels at a time. A vector comparison
// yields -1 where it holds, so subtracting it turns a united alpha of 0 into a divisor of 1; the
// weight is then 0 and the pixel keeps its value.
U32x4 OverTransparentFour(U32x4 pixels, U32x4 colors, U32x4 alphas) {
  const auto united = I32x4(UniteAlphas(U16x8(alphas), U16x8(pixels >> 24)));
  // Exact: no quotient of such small numbers lies within a float's error of a whole number.
  const F32x4 weights = __builtin_convertvector(I32x4(alphas), F32x4) * 255.0f /
                        __builtin_convertvector(united - (united == 0), F32x4);
  // MixFour has also mixed the fourth bytes, which is wrong over a transparent backdrop, so they
  // are cut off and the united alphas put in their place.
  return (MixFour(pixels, colors, U32x4(__builtin_convertvector(weights, I32x4))) & 0xFFFFFF) | U32x4(united)
                                                                                                    << 24;
}

// `coverage` holds one byte for each of the four pixels, the lowest for the leftmost. A pixel
// whose byte is 0 gets back the value it had.
template <class L, bool Solid>
[[gnu::always_inline]] inline void PaintFour(const KernelRow& row, int x, uint32_t coverage) {
  if (coverage == 0) return;
  uint8_t* dest = row.dest + 4 * x;
  // Setting the colours' fourth byte to 255 lets MixFour raise the target's fourth byte towards
  // 255 by the same weight, as CompositePixel does.
  const U32x4 colors = (Solid ? U32x4{} + row.solid_color : Load<U32x4>(row.colors + 4 * x)) | kOpaqueBlack;
  if (!Solid && coverage == ~0U && row.alpha == 255) return Store(dest, colors);
  U32x4 alphas = SpreadBytes(coverage);
  if (row.alpha != 255) alphas = U32x4(Div255(U16x8(alphas) * row.alpha));
  const auto pixels = Load<U32x4>(dest);
  // Over opaque pixels the weight equals the alpha, so the costlier division is needed only if
  // some pixel is not opaque.
  const bool opaque = L::kAlpha == AlphaPlace::None || AllOpaque(pixels);
  Store(dest, opaque ? MixFour(pixels, colors, alphas) : OverTransparentFour(pixels, colors, alphas));
}

template <class L, bool Solid>
void PaintRow32(const KernelRow& given) {
  if (Solid && !given.coverage && given.alpha == 255) {
    return FillWords(given.dest, given.solid_color | kOpaqueBlack, given.width);
  }
  // PaintFour always loads and stores four whole pixels, which a narrower row does not have.
  if (given.width < 4) return CompositeRow<L, false, Solid>(given);

  const KernelRow row = given;
  const auto coverage_at = [&](int x) { return row.coverage ? Load(row.coverage + x) : ~0U; };
  // With width 10 the loop paints from 0 and 4, and the last group starts at 6. Its rest is 2, so
  // the coverage is masked with ~0U << 16, and pixels 6 and 7 are not painted twice.
  const int last = row.width - 4;
  for (int x = 0; x <= last; x += 4) PaintFour<L, Solid>(row, x, coverage_at(x));
  // The rest goes with pixels that are done, and whose coverage is blanked.
  if (const int rest = row.width % 4)
    PaintFour<L, Solid>(row, last, coverage_at(last) & ~0U << 8 * (4 - rest));
}

// Blending is normal painting with colours that were blended first, as far as the backdrop is opaque.
template <class L, bool Solid>
void BlendRow32(const KernelRow& row) {
  // Long rows go through in pieces, so that the two scratch buffers have a fixed size on the
  // stack.
  constexpr int kPixelsAtOnce = 256;
  std::array<uint8_t, 4 * kPixelsAtOnce> solid, blended;
  if (Solid) FillWords(solid.data(), row.solid_color, std::min(row.width, kPixelsAtOnce));
  KernelRow part = row;
  // Each piece overwrites `blended`, so this pointer stays valid for all of them; dest and
  // coverage move along instead.
  part.colors = blended.data();
  for (int left = 0; left < row.width; left += kPixelsAtOnce) {
    part.width = std::min(row.width - left, kPixelsAtOnce);
    part.dest = row.dest + 4 * left;
    if (row.coverage) part.coverage = row.coverage + left;
    const uint8_t* colors = Solid ? solid.data() : row.colors + 4 * left;
    BlendBytes(row.blend, blended.data(), part.dest, colors, 4 * part.width);
    // Same as the mix by backdrop_alpha in CompositePixel: where the target is not opaque, the
    // blended colour goes back towards the source, all the way at opacity 0. It has to happen
    // before PaintRow32 changes those alphas.
    for (int i = 0; L::kAlpha == AlphaPlace::InPixel && i < 4 * part.width; i += 4) {
      const uint32_t opacity = part.dest[i + 3];
      if (opacity == 255) continue;
      Store(&blended[i], MixFour(U32x4{Load(colors + i)}, U32x4{Load(&blended[i])}, U32x4{opacity})[0]);
    }
    // The kernel is never the solid one here, since blending makes even a single colour differ
    // from pixel to pixel.
    PaintRow32<L, false>(part);
  }
}

template <class L>
RowKernel KernelFor(BlendType blend, bool solid) {
  if constexpr (L::kChannels == 3 && L::kBytes == 4) {
    if (blend == BlendType::Normal) return solid ? PaintRow32<L, true> : PaintRow32<L, false>;
    // Non-separable modes fall through to CompositeRow, because BlendRow32 treats the bytes of a
    // row independently.
    if (IsSeparable(blend)) return solid ? BlendRow32<L, true> : BlendRow32<L, false>;
  } else if (blend == BlendType::Normal) {
    return solid ? CompositeRow<L, false, true> : CompositeRow<L, false, false>;
  }
  return solid ? CompositeRow<L, true, true> : CompositeRow<L, true, false>;
}

constexpr std::array<uint64_t, 256> kExpandedBits = [] {
  std::array<uint64_t, 256> table{};
  for (int byte = 0; byte < 256; ++byte) {
    // The highest bit becomes the lowest byte, which a little-endian store writes first: 0xA0,
    // with bits 0 and 2 set from the left, gives 0xFF00FF.
    for (int bit = 0; bit < 8; ++bit) table[byte] |= uint64_t{byte & 0x80 >> bit ? 0xFFU : 0} << 8 * bit;
  }
  return table;
}();

}  // namespace

RowKernel ChooseRowKernel(DIBFormat target, BlendType blend, bool solid_color) {
  switch (target) {
    case DIB_Mask8:
      return UniteMaskRow;
    case DIB_Pal8:
    case DIB_CmykPal8:
      return KernelFor<Layout<1, 1, AlphaPlace::None>>(blend, solid_color);
    case DIB_Pal8A:
      return KernelFor<Layout<1, 1, AlphaPlace::Plane>>(blend, solid_color);
    case DIB_Rgb24:
      return KernelFor<Layout<3, 3, AlphaPlace::None>>(blend, solid_color);
    case DIB_Rgb24A:
      return KernelFor<Layout<3, 3, AlphaPlace::Plane>>(blend, solid_color);
    case DIB_Rgb32:
      return KernelFor<Rgb32Layout>(blend, solid_color);
    case DIB_Argb32:
      return KernelFor<Argb32Layout>(blend, solid_color);
    case DIB_Cmyk32:
      return KernelFor<Layout<4, 4, AlphaPlace::None>>(blend, solid_color);
    case DIB_Cmyk32A:
      return KernelFor<Layout<4, 4, AlphaPlace::Plane>>(blend, solid_color);
    default:
      return nullptr;
  }
}

ByteRange FindOccupied(base::ByteSpan row) {
  const auto word_is_zero = [&](size_t at) {
    uint64_t word;
    std::memcpy(&word, &row[at], sizeof word);
    return word == 0;
  };
  // Each end moves by words, then by bytes. In 20 bytes where only byte 9 is set, begin goes to 8,
  // then 9; end goes to 12, then 10. If all are zero, begin meets end and the range is empty.
  size_t begin = 0, end = row.size();
  while (begin + sizeof(uint64_t) <= end && word_is_zero(begin)) begin += sizeof(uint64_t);
  while (begin < end && row[begin] == 0) ++begin;
  while (begin + sizeof(uint64_t) <= end && word_is_zero(end - sizeof(uint64_t))) end -= sizeof(uint64_t);
  while (begin < end && row[end - 1] == 0) --end;
  return {begin, end};
}

PDF_WIDE_LOOPS void MultiplyRows(uint8_t* out, const uint8_t* first, const uint8_t* second, int count) {
  for (int x = 0; x < count; ++x) out[x] = Div255<uint16_t>(first[x] * second[x]);
}

PDF_WIDE_LOOPS void ExtractAlpha(uint8_t* out, const uint8_t* pixels, int count) {
  for (int x = 0; x < count; ++x) out[x] = AlphaOf(Load(pixels + 4 * x));
}

// Single bits lead up to a byte boundary, whole bytes go through the table, and single bits
// finish. From bit 5, 20 bits are 3 single ones, two bytes and 1 more.
void ExpandBits(uint8_t* out, const uint8_t* bits, int first, int count) {
  int x = 0;
  for (; x < count && (first + x) % 8 != 0; ++x) out[x] = BitAt(bits, first + x) ? 255 : 0;
  for (const uint8_t* byte = bits + (first + x) / 8; x + 8 <= count; x += 8)
    Store(out + x, kExpandedBits[*byte++]);
  for (; x < count; ++x) out[x] = BitAt(bits, first + x) ? 255 : 0;
}

void FillBits(uint8_t* bits, int first, int count, bool set) {
  const int end = first + count;
  for (; first < end && first % 8 != 0; ++first) SetBitAt(bits, first, set);
  // Filling 15 bits from bit 3 sets bits 3 to 7 singly, byte 1 by memset, then bits 16 and 17. A
  // range that ends before a byte boundary leaves 0 bytes here.
  const int whole_bytes = (end - first) / 8;
  std::memset(bits + first / 8, set ? 0xFF : 0, whole_bytes);
  for (first += 8 * whole_bytes; first < end; ++first) SetBitAt(bits, first, set);
}

PDF_WIDE_LOOPS void FillWords(uint8_t* out, uint32_t word, int count) {
  for (int x = 0; x < count; ++x) Store(out + 4 * x, word);
}

}  // namespace pdf
