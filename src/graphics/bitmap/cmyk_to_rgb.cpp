/*
 * Turns four ink bytes into an opaque colour by interpolating in a table sampled at nine levels
 * per ink. CmykToRgb looks up a single pixel; CmykRowToBgr runs the same LookUp along a row and
 * skips it while the inks repeat. The table is constant, so calls share no state.
 */
#include "graphics/bitmap/cmyk_to_rgb.h"

#include <algorithm>
#include <array>
#include <cstdlib>

#include "graphics/bitmap/pixel_format.h"
#include "graphics/bitmap/vectors.h"

namespace {

// Red, green, blue at nine levels of each ink, 32 apart; black runs fastest.
constexpr int kLevels = 9;
constexpr int kLevelStep = 32;
constexpr uint8_t kCmykToRgbGrid[kLevels * kLevels * kLevels * kLevels * 3 + 1] = {
// one to read words
#include "graphics/bitmap/cmyk_grid.inc"
};
constexpr std::array<int, 4> kInkStride = {3 * kLevels * kLevels * kLevels, 3 * kLevels* kLevels, 3 * kLevels,
                                           3};

pdf::I32x4 GridEntry(int offset) { return pdf::I32x4(pdf::SpreadBytes(pdf::Load(kCmykToRgbGrid + offset))); }

// Takes the nearest entry and follows the slope along each ink from there.
pdf::Argb LookUp(const uint8_t* inks) {
  std::array<int, 4> beyond_level;
  int offset = 0;
  for (int ink = 0; ink < 4; ++ink) {
    // Rounds to the nearest level: ink 100 gives level 3 and 4 beyond it, ink 90 gives level 3 and
    // -6. From 240 up the level is 8 with a negative rest, so the neighbour is level 7 and stays
    // inside the grid.
    const int level = (inks[ink] + kLevelStep / 2) / kLevelStep;
    beyond_level[ink] = inks[ink] - level * kLevelStep;
    offset += level * kInkStride[ink];
  }
  const pdf::I32x4 nearest = GridEntry(offset);
  pdf::I32x4 sum = nearest * kLevelStep;
  for (int ink = 0; ink < 4; ++ink) {
    const int neighbour = beyond_level[ink] < 0 ? offset - kInkStride[ink] : offset + kInkStride[ink];
    sum += (GridEntry(neighbour) - nearest) * std::abs(beyond_level[ink]);
  }
  // The slopes of four inks add up, so the sum can leave the range of a byte.
  sum = (sum < 0 ? 0 : sum) / kLevelStep;
  sum = sum > 255 ? 255 : sum;
  return pdf::MakeArgb(255, sum[0], sum[1], sum[2]);
}

}  // namespace

pdf::Argb CmykToRgb(uint8_t cyan, uint8_t magenta, uint8_t yellow, uint8_t black) {
  const uint8_t inks[] = {cyan, magenta, yellow, black};
  return LookUp(inks);
}

namespace pdf {

PDF_WIDE_LOOPS void CmykRowToBgr(base::MutableByteSpan bgr, base::ByteSpan cmyk) {
  const size_t count = std::min(bgr.size() / 3, cmyk.size() / 4);
  // No ink is white, so this starting pair already agrees and blank paper needs no lookup.
  uint32_t last_inks = 0;
  Argb color = kOpaqueWhite;
  for (size_t i = 0; i < count; ++i) {
    const uint8_t* inks = cmyk.data() + 4 * i;
    if (Load(inks) != last_inks) {
      last_inks = Load(inks);
      color = LookUp(inks);
    }
    std::memcpy(bgr.data() + 3 * i, &color, 3);
  }
}

}  // namespace pdf
