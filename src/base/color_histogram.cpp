/*
 * Reduces a picture to at most 256 colours by counting its pixels in 4096 cells. Build ranks the
 * cells that occur, makes the leading ones the palette and gives each occurring cell the index of
 * its closest entry.
 */
#include "base/color_histogram.h"

#include <algorithm>
#include <span>
#include <vector>

namespace {

constexpr uint32_t kOpaqueBlack = 0xFF000000;

// Spreads 12 bits over 0xAARRGGBB, each component in the high half of its byte: 0x053 becomes
// 0xFF005030.
constexpr uint32_t ColorOf(uint32_t code) {
  return kOpaqueBlack | (code & 0xF00) << 12 | (code & 0xF0) << 8 | (code & 0xF) << 4;
}

constexpr int SquaredDistance(int code, int other) {
  int sum = 0;
  for (const int shift : {0, 4, 8}) {
    const int difference = (code >> shift & 0xF) - (other >> shift & 0xF);
    sum += difference * difference;
  }
  return sum;
}

}  // namespace

void CJXQ_ColorHistogramPalette::AddRow(base::ByteSpan pixels, size_t bytes_per_pixel) {
  for (size_t i = 0; i + 3 <= pixels.size(); i += bytes_per_pixel) {
    ++counts_[Code(pixels[i + 2], pixels[i + 1], pixels[i])];
  }
}

void CJXQ_ColorHistogramPalette::Build() {
  std::vector<uint16_t> codes;
  for (uint16_t code = 0; code < kCodes; ++code) {
    if (counts_[code] > 0) codes.push_back(code);
  }
  // Stable, so equal counts stay in ascending code order.
  std::ranges::stable_sort(codes, std::greater(), [this](uint16_t code) { return counts_[code]; });
  const std::span chosen = std::span(codes).first(std::min(codes.size(), palette_.size()));

  palette_.fill(kOpaqueBlack);
  std::ranges::transform(chosen, palette_.begin(), ColorOf);
  for (const uint16_t code : codes) {
    // A chosen code is at distance 0 from itself and so gets its own entry; ties go to the earlier
    // one.
    const auto nearest =
        std::ranges::min_element(chosen, {}, [code](int entry) { return SquaredDistance(code, entry); });
    indices_[code] = static_cast<uint8_t>(nearest - chosen.begin());
  }
}
