/*
 * Checks the scaler, the draw job and the transformer, either against values worked out by hand or
 * by making the same picture in two ways and comparing the results. Scaling is mostly asked for
 * through StretchTo, and from CJXQ_DIBScaler directly where pausing and the order of reading
 * matter. Noise gives repeatable input, SamePixels compares two bitmaps at once, and ForwardSource
 * fails a test whose scaler goes back to an earlier row.
 */
#include "graphics/bitmap/image_scaler.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "base/pause.h"
#include "graphics/bitmap/cmyk_to_rgb.h"
#include "graphics/bitmap/image_draw_job.h"
#include "graphics/bitmap/vectors.h"

namespace pdf {
namespace {

std::unique_ptr<CJXQ_DIBitmap> Noise(int width, int height, DIBFormat format) {
  // The fixed seed gives the same pixels on each run, so a failure can be repeated. Each number
  // drawn is cut to its low eight bits.
  std::mt19937 random(4);
  auto bitmap = CJXQ_DIBitmap::Make(width, height, format);
  for (uint8_t& byte : bitmap->GetWritableBuffer()) byte = random();
  return bitmap;
}

bool SamePixels(const CJXQ_DIBitmap& first, const CJXQ_DIBitmap& second) {
  return first.bounds() == second.bounds() && std::ranges::equal(first.GetBuffer(), second.GetBuffer());
}

TEST(ImageScaler, FiltersAlongBothAxes) {
  struct Case {
    const char* what;
    base::Bytes from;
    int length;
    ScaleOptions options;
    base::Bytes to;
  };
  // Three pixels shrunk to two give each result 1.5 source pixels: (0 + 90 / 2) / 1.5 = 30 and (90
  // / 2 + 240) / 1.5 = 190. Two grown to four have their centres at -0.25, 0.25, 0.75 and 1.25 of
  // the source, hence 0, 50, 150 and 200. Without smoothing, six to two takes the pixels under 1.5
  // and 4.5, which hold 2 and 5.
  const Case cases[] = {
      {"averages", {0, 100, 200, 250}, 2, {}, {50, 225}},
      {"shares the middle", {0, 90, 240}, 2, {}, {30, 190}},
      {"many taps", {0, 0, 0, 0, 0, 60, 6, 6, 6, 6, 6, 6}, 2, {}, {10, 6}},
      {"mirrors", {0, 90, 240}, -2, {}, {190, 30}},
      {"grows smoothly", {0, 200}, 4, {}, {0, 50, 150, 200}},
      {"grows in blocks", {0, 200}, 16, {}, {0, 0, 0, 0, 0, 0, 0, 0, 200, 200, 200, 200, 200, 200, 200, 200}},
      {"picks", {1, 2, 3, 4, 5, 6}, 2, {.no_smoothing = true}, {2, 5}},
      {"cubic overshoots and is clamped",
       {0, 0, 200, 200},
       8,
       {.bicubic = true},
       {0, 0, 0, 50, 150, 228, 209, 200}},
  };
  for (const Case& c : cases) {
    for (const DIBFormat format : {DIB_Pal8, DIB_Rgb24, DIB_Argb32, DIB_Rgb24A}) {
      const auto row = CJXQ_DIBitmap::Make(c.from.size(), 1, DIB_Pal8);
      std::ranges::copy(c.from, row->RowAt(0));
      // Converting a gray row keeps one expected value per pixel valid for the four formats.
      ASSERT_TRUE(row->ChangeFormat(format));
      const auto across = row->StretchTo(c.length, 1, c.options);
      // Swapping the axes turns the row into a column of the same values, so one table serves for
      // both directions.
      const auto down = row->SwapXY(false, false)->StretchTo(1, c.length, c.options);
      for (size_t i = 0; i < c.to.size(); ++i) {
        const Argb expected = MakeArgb(255, c.to[i], c.to[i], c.to[i]);
        EXPECT_EQ(across->GetPixel(i, 0), expected) << c.what << ", format " << format << ", column " << i;
        EXPECT_EQ(down->GetPixel(0, i), expected) << c.what << ", format " << format << ", row " << i;
      }
    }
  }
}

TEST(ImageScaler, InvisibleColorsDoNotBleed) {
  const auto bitmap = CJXQ_DIBitmap::Make(2, 1, DIB_Argb32);
  bitmap->SetPixel(0, 0, 0xFFFF0000);
  bitmap->SetPixel(1, 0, 0x0000FF00);
  // Colours count by their alpha. The green pixel has none, so red stays at full strength and just
  // the alpha is halved: 127.5, rounded to 0x80.
  EXPECT_EQ(bitmap->StretchTo(1, 1)->GetPixel(0, 0), 0x80FF0000);
}

TEST(ImageScaler, MixesPaletteColorsNotIndices) {
  for (const DIBFormat format : {DIB_Pal1, DIB_Pal8}) {
    const auto bitmap = CJXQ_DIBitmap::Make(4, 1, format);
    bitmap->SetPalette(std::vector<uint32_t>{0xFFFF0000, 0xFF0000FF});
    bitmap->SetPixel(2, 0, 0xFF0000FF);
    // Three red pixels and a blue one: 255 * 3 / 4 rounds to 0xBF and 255 / 4 to 0x40. A mean of
    // the indices 0, 0, 1, 0 could not give this mixture.
    EXPECT_EQ(bitmap->StretchTo(1, 1)->GetPixel(0, 0), 0xFFBF0040);
  }
}

TEST(ImageScaler, AClippedResultIsPartOfTheWhole) {
  const CJXQ_IntRect clip = {3, 2, 9, 7};
  for (const DIBFormat format : {DIB_Mask1, DIB_Pal8, DIB_Rgb24, DIB_Argb32}) {
    const auto source = Noise(37, 23, format);
    for (const auto& [width, height] : {std::pair{11, 9}, {-11, 50}, {60, -9}, {-37, -23}, {-70, -40}}) {
      for (const ScaleOptions options : {ScaleOptions{}, {.quick = true}, {.bicubic = true}}) {
        // Sampling positions have to follow from the full size, not from the clip, or this 6 by 5
        // cut would differ from the same pixels of the whole.
        EXPECT_TRUE(SamePixels(*source->StretchTo(width, height, options, &clip),
                               *source->StretchTo(width, height, options)->Clone(&clip)))
            << format << " to " << width << " x " << height;
      }
    }
  }
}

// Like a decoder, it would have to start again for a row that it has passed.
class ForwardSource : public CJXQ_DIBSource {
 public:
  explicit ForwardSource(const CJXQ_DIBitmap& bitmap) : bitmap_(bitmap) {
    SetLayout(bitmap.width(), bitmap.height(), bitmap.format());
  }
  base::ByteSpan GetScanline(int row) const override {
    // Rows may be skipped but must strictly increase; starting from -1 lets row 0 pass.
    EXPECT_GT(row, std::exchange(last_row_, row));
    // The copy replaces the one handed out before, so a scaler that kept an old span would not
    // find its row there.
    row_ = base::ToBytes(bitmap_.GetScanline(row));
    return row_;
  }

 private:
  const CJXQ_DIBitmap& bitmap_;
  mutable int last_row_ = -1;
  mutable base::Bytes row_;
};

TEST(ImageScaler, ReadsEachRowOnceAndPausesWithoutHarm) {
  struct Always : IJXQ_Pause {
    bool NeedToPauseNow() override { return true; }
  } always;
  const auto bitmap = Noise(1000, 1000, DIB_Pal1);
  // Shrinking, shrinking mirrored and growing mirrored. A negative height still has to read the
  // source downwards, or ForwardSource reports it.
  for (const int height : {333, -333, -1500}) {
    const ForwardSource source(*bitmap);
    CJXQ_BitmapStorer storer;
    CJXQ_DIBScaler scaler;
    ASSERT_TRUE(scaler.Start(storer, source, 300, height, {0, 0, 300, 1500}, {}));
    int pauses = 0;
    while (scaler.Continue(&always)) ++pauses;
    // At least 80 stops over 1000 source rows means that no more than about 12 rows, on average,
    // pass between two of them.
    EXPECT_GE(pauses, 80);
    EXPECT_TRUE(SamePixels(*storer.bitmap(), *bitmap->StretchTo(300, height)));
  }
}

TEST(ImageDrawJob, PutsEachQuarterWhereTheMatrixSays) {
  const auto picture = CJXQ_DIBitmap::Make(40, 20, DIB_Rgb24);
  const Argb colors[] = {0xFFFF0000, 0xFF00FF00, 0xFF0000FF, kOpaqueWhite};
  for (int i = 0; i < 4; ++i) picture->CompositeRect(i % 2 * 20, i / 2 * 10, 20, 10, colors[i]);

  for (const float degrees : {0, 90, 180, 270, 30, 200}) {
    for (const float mirror : {1, -1}) {
      // Centres the 60 by 36 picture on the origin, so that turning and mirroring happen about its
      // middle before it moves to (50, 50).
      CJXQ_Matrix matrix = {60 * mirror, 0, 0, 36, -30 * mirror, -18};
      matrix.Rotate(base::DegreesToRadians(degrees));
      matrix.Translate(50, 50);
      const auto target = CJXQ_DIBitmap::Make(100, 100, DIB_Argb32);
      const CJXQ_DeviceClip clip({28, 26, 100, 76});
      CJXQ_DIBDrawJob job;
      if (job.Start(*target, *picture, 200, {}, matrix, {}, {.clip = &clip})) job.Continue(nullptr);

      const auto color_at = [&](float x, float y) {
        const CJXQ_PointF point = matrix.Transform({x, y});
        return target->GetPixel(static_cast<int>(point.x), static_cast<int>(point.y));
      };
      SCOPED_TRACE(testing::Message() << degrees << " degrees, mirror " << mirror);
      for (int i = 0; i < 4; ++i) {
        // The samples lie 3.6 pixels from the centre along each side of the picture, since 0.06 *
        // 60 = 0.1 * 36 = 3.6. The upper quarters are at y = 0.6 because the first row lies at the
        // top of the unit square, y = 1.
        EXPECT_EQ(color_at(i % 2 == 0 ? 0.44f : 0.56f, i < 2 ? 0.6f : 0.4f), WithAlpha(colors[i], 200));
      }
      // 0.08 * 36 = 2.9 pixels beyond the picture's edge.
      EXPECT_EQ(color_at(0.5f, 1.08f), 0U);
      // One pixel left of the clip, where the upright picture, which spans 20 to 80, would
      // otherwise paint.
      EXPECT_EQ(target->GetPixel(27, 50), 0U);
    }
  }
}

TEST(ImageDrawJob, InksStayInks) {
  const auto picture = CJXQ_DIBitmap::Make(8, 8, DIB_Cmyk32);
  ASSERT_TRUE(picture->CompositeRect(0, 0, 8, 8, PaintColor::FromCmyk(0xFF004080, 255)));
  const auto draw = [&](DIBFormat format, const CJXQ_Matrix& matrix) {
    auto target = CJXQ_DIBitmap::Make(20, 20, format);
    CJXQ_DIBDrawJob job;
    if (job.Start(*target, *picture, 255, {}, matrix, {}, {})) job.Continue(nullptr);
    return target;
  };
  const CJXQ_Matrix upright = {16, 0, 0, 16, 2, 2}, slanted = {10, 10, -10, 10, 10, 0};
  for (const uint8_t ink : {255, 51}) {
    for (const CJXQ_Matrix& matrix : {upright, slanted}) {
      const auto inks = draw(DIB_Cmyk32, matrix);
      // Byte 40 is the first ink of pixel 10. On empty paper an alpha of 51 leaves 255 * 51 / 255
      // = 51 of a full ink, so `ink` is both the expected ink and the alpha expected on screen.
      EXPECT_EQ(inks->GetScanline(10)[40], ink);
      EXPECT_EQ(inks->GetScanline(10)[41], 0);
      EXPECT_EQ(inks->GetScanline(0)[0], 0);
      const Argb on_screen = draw(DIB_Argb32, matrix)->GetPixel(10, 10);
      EXPECT_EQ(AlphaOf(on_screen), ink);
      EXPECT_NEAR(GrayOf(on_screen), GrayOf(CmykWordToRgb(0xFF004080)), 2);
    }
    // Takes effect in the second round, which draws the same picture with alpha 51.
    ASSERT_TRUE(picture->MultiplyAlphaConst(51));
  }
}

TEST(ImageDrawJob, InksOfAPaletteStayInks) {
  for (const DIBFormat format : {DIB_CmykPal1, DIB_CmykPal8}) {
    const auto picture = CJXQ_DIBitmap::Make(8, 8, format);
    picture->SetPalette(std::vector<uint32_t>{0x11223344, 0});
    // In turn an unscaled, an enlarged, a quarter-turned and a slanted placement; pixel (9, 6)
    // lies inside each.
    for (const CJXQ_Matrix& matrix :
         {CJXQ_Matrix{8, 0, 0, 8, 2, 2}, CJXQ_Matrix{16, 0, 0, 16, 2, 2}, CJXQ_Matrix{0, 16, -16, 0, 18, 2},
          CJXQ_Matrix{10, 10, -10, 10, 10, 0}}) {
      const auto target = CJXQ_DIBitmap::Make(20, 20, DIB_Cmyk32);
      CJXQ_DIBDrawJob job;
      if (job.Start(*target, *picture, 255, {}, matrix, {}, {})) job.Continue(nullptr);
      EXPECT_EQ(Load(target->RowAt(6) + 4 * 9), 0x44332211U) << format << ", " << matrix.a;
    }
    ASSERT_TRUE(picture->MultiplyAlphaConst(51));
    EXPECT_EQ(picture->format(), DIB_Cmyk32A);
    // Fading changes the format but leaves the ink values as they were, as the alpha is kept apart
    // from them.
    EXPECT_EQ(Load(picture->RowAt(3) + 4 * 3), 0x44332211U);
  }
}

TEST(ImageTransformer, CornersTakeTheAlphaOfTheBorder) {
  const auto picture = CJXQ_DIBitmap::Make(5, 5, DIB_Argb32);
  picture->Clear(0x40000000);
  picture->SetPixel(2, 2, kOpaqueBlack);
  const PlacedBitmap turned = picture->TransformToWithEdgeAlpha({10, 10, -10, 10, 3, 4});
  EXPECT_EQ(std::pair(turned.left, turned.top), std::pair(-7, 4));
  // The 16 border pixels all have alpha 0x40, so their mean is 0x40 as well; the opaque centre
  // must not raise it.
  EXPECT_EQ(turned.bitmap->GetPixel(0, 0), 0x40FFFFFFU);
}

}  // namespace
}  // namespace pdf
