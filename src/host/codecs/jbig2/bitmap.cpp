/*
 * Stores bitmaps of one bit per pixel and combines them a byte at a time. The constructor pays the
 * budget before it allocates, so an oversized bitmap is charged first. SetRow and DrawWith mask a
 * row's last byte, which keeps the bits behind the last pixel 0. Draw clips, pays and picks the
 * operation for DrawWith, and Cut is a Draw into a new white bitmap.
 */
#include "host/codecs/jbig2/bitmap.h"

#include <algorithm>
#include <functional>

#include "base/limits.h"

namespace host::jbig2 {
namespace {

// What making or drawing even an empty bitmap costs, in pixels and in bytes.
constexpr uint64_t kOverhead = 64;

// The bits of the last byte that belong to a row which ends before `end`.
uint8_t LastByteMask(int end) { return 0xFF << (-end & 7); }

}  // namespace

Combination ToCombination(unsigned code) {
  Require(code <= static_cast<unsigned>(Combination::Replace));
  return static_cast<Combination>(code);
}

Bitmap::Bitmap(int64_t width, int64_t height, Budget& budget) {
  // Checked in 64 bits, before the sides are narrowed to int.
  Require(std::min(width, height) >= 0 && std::max(width, height) <= base::limits::kMaxJbig2Side);
  width_ = width;
  height_ = height;
  // Ten pixels take 2 bytes and the zero byte behind them, so 3. The one row more in bytes_ is the
  // white one above the first.
  stride_ = (width + 7) / 8 + 1;
  budget.SpendWork((width + 1) * height + kOverhead);
  budget.SpendMemory(stride_ * (height + 1) + kOverhead);
  bytes_.resize(stride_ * (height + 1));
}

void Bitmap::SetRow(int y, base::ByteSpan bytes, bool invert) {
  // Without pixels RowSize() is 0, and the masking below would write in front of the row.
  if (width_ == 0) return;
  uint8_t* const row = Row(y);
  const uint8_t flip = invert ? 0xFF : 0;
  std::ranges::transform(bytes.first(RowSize()), row, [flip](uint8_t byte) { return byte ^ flip; });
  // For a width of 10 the mask is 0xFF << 6, cut to 0xC0: two pixels stay.
  row[RowSize() - 1] &= LastByteMask(width_);
}

void Bitmap::FillBlack() {
  // The source is the white row on top, which inverts to black.
  for (int y = 0; y < height_; ++y) SetRow(y, std::span(bytes_).first(RowSize()), /*invert=*/true);
}

template <class Combine>
void Bitmap::DrawWith(const Bitmap& source, int x, int y, Combine combine) {
  const int left = std::max(x, 0), right = std::min(x + source.width_, width_);
  const int first = left >> 3, last = (right - 1) >> 3;
  const uint8_t first_mask = 0xFF >> (left & 7), last_mask = LastByteMask(right);
  // Also right for negative x: -3 gives a shift of 5 and first_source 1, so the first byte drawn
  // takes five pixels from source byte 0 and three from byte 1.
  const int shift = x & 7, first_source = first - (x >> 3);

  for (int row = std::max(y, 0), end = std::min(y + source.height_, height_); row < end; ++row) {
    const uint8_t* from = source.Row(row - y) + first_source;
    uint8_t* const to = Row(row);
    unsigned window = first_source > 0 ? from[-1] : 0;
    uint8_t mask = first_mask;
    for (int at = first; at <= last; ++at, mask = 0xFF) {
      if (at == last) mask &= last_mask;
      // May read one byte behind the source's pixels, which the zero byte there allows.
      window = window << 8 | *from++;
      // Flips just the bits that differ and lie under the mask; the rest of the byte stays.
      to[at] ^= (to[at] ^ combine(to[at], window >> shift)) & mask;
    }
  }
}

void Bitmap::Draw(const Bitmap& source, int64_t x, int64_t y, Combination combination, Budget& budget) {
  const int64_t columns = std::min<int64_t>(x + source.width_, width_) - std::max<int64_t>(x, 0);
  const int64_t rows = std::min<int64_t>(y + source.height_, height_) - std::max<int64_t>(y, 0);
  // Paid even if nothing is visible, so that endless empty draws still use up the budget.
  budget.SpendWork(kOverhead / 8);
  if (columns <= 0 || rows <= 0) return;
  budget.SpendWork((columns / 8 + 1) * rows);

  // The overlap is not empty here, so x and y lie near the bitmap and fit the int parameters of
  // DrawWith.
  switch (combination) {
    case Combination::Or:
      return DrawWith(source, x, y, std::bit_or<unsigned>());
    case Combination::And:
      return DrawWith(source, x, y, std::bit_and<unsigned>());
    case Combination::Xor:
      return DrawWith(source, x, y, std::bit_xor<unsigned>());
    case Combination::Xnor:
      return DrawWith(source, x, y, [](unsigned old, unsigned drawn) { return ~(old ^ drawn); });
    case Combination::Replace:
      return DrawWith(source, x, y, [](unsigned, unsigned drawn) { return drawn; });
  }
}

Bitmap Bitmap::Cut(int64_t x, int64_t y, int64_t width, int64_t height, Budget& budget) const {
  Bitmap part(width, height, budget);
  // Parts of the cut that lie outside this bitmap stay white.
  part.Draw(*this, -x, -y, Combination::Replace, budget);
  return part;
}

}  // namespace host::jbig2
