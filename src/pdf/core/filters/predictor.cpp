/*
 * Undoes and applies the row predictions that make samples compress better. Predictor::Create
 * checks the dimensions, and UndoRow then restores one row with the help of the restored row above
 * it. TIFF rows depend only on themselves, while a PNG row starts with a byte that names its
 * filter. UndoAll does this for a whole buffer in place, and PredictPngRows goes the opposite way.
 * Rows have to be undone from top to bottom, because a PNG filter may refer to the restored row
 * above.
 */
#include "pdf/core/filters/predictor.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>

#include "base/limits.h"
#include "pdf/core/filters/decode_stream.h"

namespace pdf {
namespace {

// Values from 10 on all mean PNG; which filter applies is told by each row and not by this number.
constexpr int kFirstPngPredictor = 10;

// The order matters: UndoRow casts the first byte of a row, 0 to 4, to this type.
enum class PngFilter : uint8_t { None, Sub, Up, Average, Paeth };

// Picks the neighbour nearest to left + above - above_left; the differences are simplified so that
// this sum is never formed. For 10, 20 and 12 it would be 18, with distances 8, 2 and 6, so above
// wins. Ties go to left first, then to above, as PNG demands.
int Paeth(int left, int above, int above_left) {
  const int to_left = std::abs(above - above_left);
  const int to_above = std::abs(left - above_left);
  const int to_above_left = std::abs(left + above - 2 * above_left);
  const int nearer = to_above <= to_above_left ? above : above_left;
  return to_left <= std::min(to_above, to_above_left) ? left : nearer;
}

// For the usual pixel sizes the neighbours to the left stay in registers.
template <size_t kPixelSize, class Predict>
size_t AddToWholePixels(base::MutableByteSpan row, const uint8_t* above, Predict predict) {
  // Zeros stand for the missing pixel in front of the row.
  std::array<int, kPixelSize> left{}, above_left{};
  size_t at = 0;
  for (; at + kPixelSize <= row.size(); at += kPixelSize) {
#pragma GCC unroll 4
    for (size_t i = 0; i < kPixelSize; ++i) {
      const int up = above[at + i];
      // Cut to a byte at once, because the next pixel predicts from the stored value and not from
      // the full sum.
      left[i] = (row[at + i] + predict(left[i], up, above_left[i])) & 0xFF;
      row[at + i] = left[i];
      above_left[i] = up;
    }
  }
  // Tells the caller where an incomplete last pixel begins.
  return at;
}

// Pixel sizes other than 1, 3 and 4 leave `at` at 0, so the two loops at the end do the whole row.
// Otherwise they only finish what the fast path left.
template <class Predict>
void AddPredictions(base::MutableByteSpan row, const uint8_t* above, size_t pixel_size, Predict predict) {
  size_t at = 0;
  if (pixel_size == 1) at = AddToWholePixels<1>(row, above, predict);
  if (pixel_size == 3) at = AddToWholePixels<3>(row, above, predict);
  if (pixel_size == 4) at = AddToWholePixels<4>(row, above, predict);
  // The first pixel has no neighbours to the left. The row may be shorter than one pixel if the
  // data were cut.
  for (; at < std::min(pixel_size, row.size()); ++at) row[at] += predict(0, above[at], 0);
  for (; at < row.size(); ++at) row[at] += predict(row[at - pixel_size], above[at], above[at - pixel_size]);
}

void AddLeft(base::MutableByteSpan row, size_t pixel_size) {
  // The prediction ignores the row above, but its bytes are still loaded, so the row itself is
  // passed as readable memory of the right length.
  AddPredictions(row, row.data(), pixel_size, [](int left, int, int) { return left; });
}

void AddAbove(base::MutableByteSpan row, const uint8_t* above) {
  using Block = uint8_t __attribute__((vector_size(16)));
  size_t at = 0;
  for (Block sum, addend; at + sizeof(Block) <= row.size(); at += sizeof(Block)) {
    // Copied with memcpy because the rows need not be aligned to 16 bytes. The vector addition
    // wraps in each byte separately.
    std::memcpy(&sum, &row[at], sizeof(Block));
    std::memcpy(&addend, above + at, sizeof(Block));
    sum += addend;
    std::memcpy(&row[at], &sum, sizeof(Block));
  }
  for (; at < row.size(); ++at) row[at] += above[at];
}

void UndoPngRow(PngFilter filter, base::MutableByteSpan row, const uint8_t* above, size_t pixel_size) {
  switch (filter) {
    case PngFilter::Sub:
      return AddLeft(row, pixel_size);
    case PngFilter::Up:
      return AddAbove(row, above);
    case PngFilter::Average:
      // Computed as int, so that 200 and 100 give 150 and do not wrap before the division.
      return AddPredictions(row, above, pixel_size, [](int left, int up, int) { return (left + up) / 2; });
    case PngFilter::Paeth:
      return AddPredictions(row, above, pixel_size,
                            [](int left, int up, int up_left) { return Paeth(left, up, up_left); });
    // None and unknown filter bytes leave the row as it is stored.
    default:
      return;
  }
}

void AddLeftWords(base::MutableByteSpan row, size_t pixel_size) {
  for (size_t at = pixel_size; at + 2 <= row.size(); at += 2) {
    // The two bytes are added as one number, since a carry has to reach the upper one: 0x00FF +
    // 0x0001 = 0x0100. An odd byte at the end stays unchanged.
    const uint64_t sum =
        base::BigEndian(row.subspan(at, 2)) + base::BigEndian(row.subspan(at - pixel_size, 2));
    row[at] = sum >> 8;
    row[at + 1] = sum;
  }
}

// For samples of 1, 2 or 4 bits.
void AddLeftSamples(base::MutableByteSpan row, size_t bits, size_t colors, size_t columns) {
  const unsigned mask = (1u << bits) - 1;
  // The first sample lies in the top bits: with 2 bits, sample 5 is in byte 1 at shift 8 - 2 - 2 =
  // 4.
  const auto shift = [&](size_t sample) { return 8 - bits - sample * bits % 8; };
  const auto value = [&](size_t sample) { return row[sample * bits / 8] >> shift(sample) & mask; };
  // Leaves the padding bits behind the last column alone, and stops early in a row that was cut.
  const size_t count = std::min(colors * columns, row.size() * 8 / bits);
  for (size_t sample = colors; sample < count; ++sample) {
    const unsigned sum = (value(sample) + value(sample - colors)) & mask;
    // Flips only the bits that differ between the old and the new value, so the other samples in
    // the byte keep theirs.
    row[sample * bits / 8] ^= (value(sample) ^ sum) << shift(sample);
  }
}

}  // namespace

std::optional<Predictor> Predictor::Create(const PredictorParameters& parameters) {
  if (!CheckDimensions(parameters.colors, parameters.bits_per_component, parameters.columns))
    return std::nullopt;
  // The leading 64-bit 1 makes the whole product 64 bits wide. Adding 7 rounds up to whole bytes.
  const uint64_t row_size =
      (uint64_t{1} * parameters.colors * parameters.bits_per_component * parameters.columns + 7) / 8;
  if (row_size == 0 || row_size > base::limits::kMaxCodecRowBytes) return std::nullopt;
  return Predictor(parameters, row_size);
}

// The pixel size is rounded up as well: three colours of 2 bits count as 1 byte, three of 16 bits
// as 6. PNG filters look back by whole bytes even if a pixel is smaller.
Predictor::Predictor(const PredictorParameters& parameters, size_t row_size)
    : parameters_(parameters),
      row_size_(row_size),
      pixel_size_((parameters.colors * parameters.bits_per_component + 7) / 8),
      is_png_(parameters.predictor >= kFirstPngPredictor) {}

size_t Predictor::UndoRow(base::ByteSpan stored, base::ByteSpan above, uint8_t* row) const {
  if (stored.empty()) return 0;
  // Read before the samples are moved, since `row` may start at the same byte as `stored`.
  const auto filter = static_cast<PngFilter>(stored.front());
  const base::ByteSpan samples = stored.subspan(is_png_ ? 1 : 0);
  // In UndoAll source and target overlap, which memcpy would not allow.
  std::memmove(row, samples.data(), samples.size());
  if (!is_png_) {
    UndoTiffRow({row, samples.size()});
  } else if (above.empty()) {
    // The first row is predicted from zeros. The temporary row lives until the call returns.
    UndoPngRow(filter, {row, samples.size()}, base::Bytes(samples.size()).data(), pixel_size_);
  } else {
    UndoPngRow(filter, {row, samples.size()}, above.data(), pixel_size_);
  }
  return samples.size();
}

void Predictor::UndoTiffRow(base::MutableByteSpan row) const {
  const int bits = parameters_.bits_per_component;
  if (bits == 16) return AddLeftWords(row, pixel_size_);
  if (bits == 1 || bits == 2 || bits == 4)
    return AddLeftSamples(row, bits, parameters_.colors, parameters_.columns);
  // With 8 bits the pixel size equals the number of colours, so each byte is added to the same
  // colour of the pixel before.
  AddLeft(row, pixel_size_);
}

void Predictor::UndoAll(base::Bytes& data) const {
  size_t size = 0;
  base::ByteSpan above;
  // Restored PNG rows are a byte shorter than stored ones, so writing never overtakes reading.
  // `above` points into the part already restored, which later rows do not touch.
  for (base::ByteSpan rest = data; !rest.empty();) {
    const base::ByteSpan stored = rest.first(std::min(rest.size(), StoredRowSize()));
    uint8_t* const row = data.data() + size;
    above = {row, UndoRow(stored, above, row)};
    size += above.size();
    rest = rest.subspan(stored.size());
  }
  // Comes last, because the spans used in the loop point into `data`.
  data.resize(size);
}

base::Bytes PredictPngRows(base::ByteSpan samples, size_t row_size, size_t pixel_size) {
  base::Bytes output;
  // One more byte for each row; `row_size` must not be 0.
  output.reserve(samples.size() + samples.size() / row_size);
  base::Bytes above(row_size);
  // Samples behind the last whole row are not written.
  for (; samples.size() >= row_size; samples = samples.subspan(row_size)) {
    output.push_back(static_cast<uint8_t>(PngFilter::Paeth));
    for (size_t at = 0; at < row_size; ++at) {
      const int left = at < pixel_size ? 0 : samples[at - pixel_size];
      const int above_left = at < pixel_size ? 0 : above[at - pixel_size];
      // The difference wraps as the reader's sum does: 5 - 10 is stored as 251, and 251 + 10 gives
      // 5 again in a byte.
      output.push_back(static_cast<uint8_t>(samples[at] - Paeth(left, above[at], above_left)));
    }
    std::ranges::copy(samples.first(row_size), above.begin());
  }
  return output;
}

}  // namespace pdf
