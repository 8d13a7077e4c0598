/*
 * Tests the classifier from picture to answer, and its parts: the softmax, the checks on pixel
 * buffers and the making of the network's input. The tests with real pages need shared files and
 * are skipped without them; ReadTurnedPage supplies those pages in any of the four positions. The
 * remaining tests use tiny or drawn pictures whose results can be worked out by hand.
 */
#include "orientation/classifier/orientation_model.h"

#include <gmock/gmock.h>

#include <sstream>

#include "orientation/classifier/model_input.h"
#include "services/host_module.h"
#include "testing/files.h"

namespace orientation {
namespace {

using Format = ModelImage::Format;
using testing::FloatNear;
using testing::Pointwise;

constexpr int kSide = kModelInputSide;

base::Bytes ReadTurnedPage(const std::string& name, int clockwise_turns) {
  const std::string jpeg = test::ReadFile(test::SharedFile("orientation/pages/" + name));
  const auto decoder = host::Codecs().dct.CreateDecoder(base::AsBytes(jpeg), kSide, kSide, 1, true);
  base::Bytes pixels(kSide * kSide);
  for (int y = 0; y < kSide; ++y) {
    const base::ByteSpan row = decoder->GetScanline(y);
    for (int x = 0; x < kSide; ++x) {
      std::pair place(x, y);
      // One clockwise quarter turn takes (x, y) to (kSide - 1 - y, x): the top left corner moves
      // to the top right. Repeating it gives the other turns.
      for (int i = 0; i < clockwise_turns; ++i) place = {kSide - 1 - place.second, place.first};
      pixels[place.second * kSide + place.first] = row[x];
    }
  }
  return pixels;
}

ModelImage Image(int width, int height, Format format, base::ByteSpan pixels) {
  ModelImage image;
  // The stride follows from the buffer's size, so the rows must be equally long: 16 bytes in one
  // row give a stride of 16.
  EXPECT_TRUE(image.Set(width, height, format, pixels, pixels.size() / height));
  return image;
}

TEST(OrientationModel, TheStoredModelAgreesWithAnIndependentReader) {
  SKIP_WITHOUT_SHARED_FILES();
  const std::unique_ptr<JXQDFAIMODEL_Rotate> model = NewRotateModel();
  ASSERT_TRUE(model);

  std::istringstream table(test::ReadFile(test::SharedFile("orientation/expected.tsv")));
  std::string name;
  // Reads past the heading; the loop then overwrites the name.
  std::getline(table, name);
  int turns = 0, rows = 0;
  for (TurnScores expected;
       table >> name >> turns >> expected[0] >> expected[1] >> expected[2] >> expected[3]; ++rows) {
    const base::Bytes pixels = ReadTurnedPage(name, turns);
    EXPECT_THAT(model->Run(Image(kSide, kSide, Format::Grey, pixels)).value(),
                Pointwise(FloatNear(0.001f), expected))
        << name << " turned " << turns;
  }
  // The loop also ends at the first row it cannot parse, so the count catches a table that was
  // read only in part.
  EXPECT_EQ(rows, 64);
}

TEST(OrientationModel, TheStoredModelFindsEveryTurnOfAPage) {
  SKIP_WITHOUT_SHARED_FILES();
  for (int turns = 0; turns < 4; ++turns) {
    const base::Bytes pixels = ReadTurnedPage("00/00000.jpg", turns);
    const ModelImage image = Image(kSide, kSide, Format::Grey, pixels);
    EXPECT_EQ(CJXQDF_Rotate_Module::GetInstance().Run(image)->turns, turns);
    // The half turn adds two quarter turns: a page turned by 3 is seen as (3 + 2) % 4 = 1.
    EXPECT_EQ(CJXQDF_Rotate_Module::GetInstance().Run(image, View::HalfTurned)->turns, (turns + 2) % 4);
  }
}

TEST(OrientationModel, TakesOnePixelButNotNone) {
  const uint8_t pixel[] = {0};
  EXPECT_TRUE(CJXQDF_Rotate_Module::GetInstance().Run(Image(1, 1, Format::Grey, pixel)));
  EXPECT_FALSE(CJXQDF_Rotate_Module::GetInstance().Run({}));
}

TEST(OrientationModel, ProbabilityIsTheSoftmaxOfTheFirstBest) {
  const Classification even = MostProbable({0, 0, 0, 0});
  EXPECT_EQ(even.turns, 0);
  // The sum starts at 1e-6, so four equal scores give 1 / 4.000001, just under a quarter.
  EXPECT_LT(even.probability, 0.25f);
  EXPECT_NEAR(even.probability, 0.25f, 1e-6);
  EXPECT_EQ(MostProbable({0, 1, 200, 3}).turns, 2);
  // Exactly 1, because the other terms are too small beside e^200 to change the sum in double
  // precision.
  EXPECT_EQ(MostProbable({0, 1, 200, 3}).probability, 1);
}

TEST(ModelImage, RefusesPixelsThatDoNotHoldThePicture) {
  const base::Bytes pixels(20);
  ModelImage image;
  EXPECT_TRUE(image.Set(2, 2, Format::Argb32, pixels, 12));
  // The last row needs only its own 8 bytes: stride 12 takes 12 + 8 = 20 and fits, stride 13 would
  // take 21. The stride of 6 below is shorter than a row.
  EXPECT_FALSE(image.Set(2, 2, Format::Argb32, pixels, 13));
  EXPECT_FALSE(image.Set(2, 2, Format::Argb32, pixels, 6));
  // Two such strides wrap around to 0 in size_t, so a check that simply multiplied would let this
  // through.
  EXPECT_FALSE(image.Set(2, 3, Format::Grey, pixels, SIZE_MAX / 2 + 1));
  // A refused Set leaves the image empty, even though the first call had filled it.
  EXPECT_TRUE(image.IsEmpty());
}

TEST(ModelInput, LaysThePictureOnAWhiteSquare) {
  // Four columns: transparent, red, half-transparent black, blue. One row, so two of padding above it.
  const uint8_t pixels[] = {0, 0, 0, 0, 0, 0, 255, 255, 0, 0, 0, 102, 255, 0, 0, 255};
  Blob input;
  ModelInputMaker().Make(Image(4, 1, Format::Argb32, pixels), input);
  const auto color = [&](int column, int row) {
    // Takes the first pixel of one cell in a 4 by 4 grid over the square, each cell being one
    // pixel of the original.
    const int x = column * kSide / 4, y = row * kSide / 4;
    return std::vector{input.At(0, y, x), input.At(1, y, x), input.At(2, y, x)};
  };
  const auto is = [](float red, float green, float blue) {
    return Pointwise(FloatNear(1e-5f), {red, green, blue});
  };
  EXPECT_THAT(color(0, 2), is(1, 1, 1));
  EXPECT_THAT(color(1, 2), is(1, 0, 0));
  // Alpha 102 of 255 is 0.4, so black over white leaves 1 - 0.4 = 0.6.
  EXPECT_THAT(color(2, 2), is(0.6f, 0.6f, 0.6f));
  EXPECT_THAT(color(1, 1), is(1, 1, 1));
  EXPECT_THAT(color(1, 3), is(1, 1, 1));
  TurnByHalf(input);
  // The half turn moves the blue pixel from column 3, row 2 to column 0, row 1.
  EXPECT_THAT(color(0, 1), is(0, 0, 1));
}

TEST(ModelInput, ShrinkingKeepsAllInkOfAHairline) {
  constexpr int kWidth = 1500, kHeight = 2000;
  base::Bytes pixels(kWidth * kHeight, 255);
  for (int y = 0; y < kHeight; ++y) pixels[y * kWidth + 701] = 0;
  Blob input;
  ModelInputMaker().Make(Image(kWidth, kHeight, Format::Grey, pixels), input);
  float ink = 0;
  for (int x = 0; x < kSide; ++x) ink += 1 - input.At(0, 200, x);
  // The square has the longer side, 2000, so a line one pixel wide shrinks to kSide / 2000 of a
  // pixel. That ink may be spread over neighbours, hence the sum along the row; skipping source
  // pixels would lose it or exaggerate it.
  EXPECT_NEAR(ink, float{kSide} / kHeight, 1e-4);
}

}  // namespace
}  // namespace orientation
