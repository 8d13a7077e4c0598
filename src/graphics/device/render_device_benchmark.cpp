// What pages spend their time on, at the size of A4 at 100 dpi.

#include <benchmark/benchmark.h>

#include <random>

#include "graphics/bitmap/cmyk_to_rgb.h"
#include "graphics/device/render_device.h"
#include "graphics/raster/path_data.h"
#include "graphics/raster/stroke_style.h"

namespace {

// 210 mm / 25.4 * 100 is about 827, and 297 mm gives 1169.
constexpr int kWidth = 827, kHeight = 1169;

// A new bitmap is all zeros, which is transparent in ARGB, so it is cleared to give the drawing an
// opaque ground.
std::unique_ptr<CJXQ_GeDevice> WhitePage(DIBFormat format = DIB_Argb32) {
  auto device = std::make_unique<CJXQ_GeDevice>();
  device->Create(kWidth, kHeight, format);
  device->GetBitmap().Clear(pdf::kOpaqueWhite);
  return device;
}

std::unique_ptr<CJXQ_DIBitmap> Noise(int width, int height, DIBFormat format) {
  // The generator has its default seed, so each run gets the same bytes and timings can be
  // compared.
  std::minstd_rand random;
  auto bitmap = CJXQ_DIBitmap::Make(width, height, format);
  for (uint8_t& byte : bitmap->GetWritableBuffer()) byte = random();
  return bitmap;
}

// A thousand closed curves of about `size` pixels.
std::vector<CJXQ_PathData> Blobs(int size) {
  std::minstd_rand random;
  std::vector<CJXQ_PathData> blobs(1000);
  for (CJXQ_PathData& blob : blobs) {
    // Keeps each blob on the page, provided that the size is below kWidth. With 300, left is at
    // most 526 and x adds at most 299.7, which ends at 825.7 of 827.
    const float left = random() % (kWidth - size), top = random() % (kHeight - size);
    const auto x = [&] { return left + static_cast<float>(random() % 1000 * size) / 1000; };
    const auto y = [&] { return top + static_cast<float>(random() % 1000 * size) / 1000; };
    blob.MoveTo(x(), y());
    for (int i = 0; i < 4; ++i) blob.CurveTo(x(), y(), x(), y(), x(), y());
    blob.CloseFigure();
  }
  return blobs;
}

// The page isn't cleared between rounds; the paint is opaque, so later rounds paint the same
// colour over the same places.
void Fills(benchmark::State& state) {
  const auto page = WhitePage();
  const std::vector<CJXQ_PathData> blobs = Blobs(state.range());
  for (auto _ : state) {
    for (const auto& blob : blobs)
      page->DrawPath(blob, nullptr, nullptr, 0xFF204060, {}, {pdf::FillRule::Winding});
  }
}
BENCHMARK(Fills)->Arg(10)->Arg(300);

void Strokes(benchmark::State& state) {
  const auto page = WhitePage();
  const std::vector<CJXQ_PathData> blobs = Blobs(state.range());
  const CJXQ_StrokeStyleData pen;
  for (auto _ : state) {
    // The empty mode has no fill rule, so only the pen draws.
    for (const auto& blob : blobs) page->DrawPath(blob, nullptr, &pen, {}, 0xFF204060, {});
  }
}
BENCHMARK(Strokes)->Arg(10)->Arg(300);

void Glyphs(benchmark::State& state, DIBFormat format) {
  const auto page = WhitePage(format);
  const auto glyph = Noise(7, 10, DIB_Mask8);
  std::vector<pdf::PlacedMask> text;
  // A grid of 100 columns and 50 rows. The last glyph starts at (792, 980) and ends at (799, 990),
  // still on the page, and with 8 pixels for a width of 7 neighbours don't overlap. The list only
  // borrows the glyph, which must live through the loop.
  for (int i = 0; i < 5000; ++i) text.push_back({glyph.get(), i % 100 * 8, i / 100 * 20});
  for (auto _ : state) page->DrawMasks(text, pdf::kOpaqueBlack);
}
BENCHMARK_CAPTURE(Glyphs, argb, DIB_Argb32);
BENCHMARK_CAPTURE(Glyphs, rgb24, DIB_Rgb24);

void Layer(benchmark::State& state, BlendType blend) {
  const auto page = WhitePage();
  const auto layer = Noise(kWidth, kHeight, DIB_Argb32);
  // This page has no backdrop, so each blend mode goes straight to the driver's DrawBitmap.
  for (auto _ : state) page->DrawBitmapWithBlend(*layer, 0, 0, blend);
}
BENCHMARK_CAPTURE(Layer, normal, BlendType::Normal);
BENCHMARK_CAPTURE(Layer, multiply, BlendType::Multiply);
BENCHMARK_CAPTURE(Layer, soft_light, BlendType::SoftLight);

void Picture(benchmark::State& state, DIBFormat format, int width, const CJXQ_Matrix& matrix) {
  const auto page = WhitePage();
  // Multiplying first keeps the page's proportions in whole numbers: 2480 * 1169 / 827 is 3505.
  // Dividing first would turn a width of 595 into a height of 0.
  const auto scan = Noise(width, width * kHeight / kWidth, format);
  for (auto _ : state) {
    // Null means that no work remains after the start, so there is nothing to continue.
    if (const auto job = page->StartTransformedBitmap(*scan, 255, pdf::kOpaqueBlack, matrix)) {
      page->ContinueTransformedBitmap(*job, nullptr);
    }
  }
}
// Maps the unit square onto the whole page and turns it over, as y runs downwards: (0, 0) goes to
// (0, 1169) and (1, 1) to (827, 0).
constexpr CJXQ_Matrix kUpright = {kWidth, 0, 0, -kHeight, 0, kHeight};
// The width sets the scaling: 2480 gives about three source pixels for each page pixel across and
// 4960 about six, while 595 is enlarged.
BENCHMARK_CAPTURE(Picture, bits_300dpi, DIB_Pal1, 2480, kUpright);
BENCHMARK_CAPTURE(Picture, bits_600dpi, DIB_Pal1, 4960, kUpright);
BENCHMARK_CAPTURE(Picture, gray_300dpi, DIB_Pal8, 2480, kUpright);
BENCHMARK_CAPTURE(Picture, rgb_300dpi, DIB_Rgb24, 2480, kUpright);
BENCHMARK_CAPTURE(Picture, rgb_72dpi, DIB_Rgb24, 595, kUpright);
BENCHMARK_CAPTURE(Picture, argb_150dpi, DIB_Argb32, 1240, kUpright);
BENCHMARK_CAPTURE(Picture, rgb_quarter_turn, DIB_Rgb24, 1240, CJXQ_Matrix{0, kHeight, kWidth, 0, 0, 0});
// The skew takes the corner (1, 1) to (855, 20) and (1, 0) to (827, 1189), slightly beyond the
// page, so clipping takes part too.
BENCHMARK_CAPTURE(Picture, rgb_skewed, DIB_Rgb24, 1240, CJXQ_Matrix{kWidth, 20, 28, -kHeight, 0, kHeight});

void Inks(benchmark::State& state) {
  // All 966,763 pixels of a page lie in one row, so a single call converts them; the output takes
  // three bytes for each.
  const auto inks = Noise(kWidth * kHeight, 1, DIB_Cmyk32);
  base::Bytes colors(3 * kWidth * kHeight);
  for (auto _ : state) pdf::CmykRowToBgr(colors, inks->GetBuffer());
}
BENCHMARK(Inks);

}  // namespace
