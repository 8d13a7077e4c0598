/*
 * Checks scans, painting, grid boxes, layers and thumbnail classes on tiny pictures whose results
 * can be counted by hand. Most pictures are drawn as rows of characters, one for each pixel: T is
 * text, G graphic, # a rule, + text and rule together, and a dot is blank. Random pictures serve
 * where two ways of finding regions are compared. Some tests hand one mask or one layer list from
 * call to call, so the order of their steps is part of what they check.
 */
#include "layout/elements/layers/key_bitmap.h"

#include <gtest/gtest.h>

#include <random>

#include "layout/elements/layers/connected_region.h"
#include "layout/elements/layers/ruled_boxes.h"
#include "layout/elements/layers/section_layers.h"
#include "layout/elements/layers/thumbnail_statistics.h"
#include "testing/test_picture.h"

namespace layout {
namespace {

using test::KeyPicture, test::PictureRows, test::RowsOf;

// Joins neighbours of any colour, as a match for Regions, which looks only at whether a pixel has
// the mark.
bool BothPainted(Argb a, Argb b) { return IsPaintedPixel(a) && IsPaintedPixel(b); }

TEST(KeyBitmap, KindsLieOverEachOtherAndBoxesAreClipped) {
  // Rows are 8 pixels apart but only 6 wide, so each leaves two pixels that no operation may
  // touch.
  constexpr int kStride = 8;
  std::vector<Argb> pixels(kStride * 4, kKeyBlank);
  const KeyBitmap picture(pixels.data(), 6, 4, kStride);
  // Sticks out at the left and at the right; only the 6 pixels of row 1 are marked.
  picture.Mark({-3, 1, 99, 1}, kKeyRule);
  picture.Mark({1, 0, 2, 3}, kKeyText);

  EXPECT_TRUE(picture.Runs<IsRulePixel>(Axis::X, 1).Equals({{0, 6}}));
  // The box is clipped to the columns from 2 on. Of the text only column 2 is left, which spans
  // rows 0 to 2.
  EXPECT_TRUE(picture.Project<IsTextPixel>({2, -5, 99, 99}, Axis::Y).Equals({{0, 3}}));
  EXPECT_EQ(picture.At(2, 1), kKeyText | kKeyRule);
  // Six rule pixels and six text pixels share two, which makes 10.
  EXPECT_EQ(picture.Count<IsPaintedPixel>({-9, -9, 99, 99}), 10);
  // Counting the whole buffer gives the same 10, so nothing was written behind the rows' ends.
  EXPECT_EQ(std::ranges::count_if(pixels, IsPaintedPixel), 10);
}

TEST(KeyBitmap, FactsOfRowsAndColumns) {
  const LayerBitmap bitmap = KeyPicture({".#.##+T",  //
                                         "...#...",  //
                                         "G..#..."});
  const KeyBitmap picture = *bitmap;
  const RowFacts top = picture.FactsOfLines(Axis::X)[0];
  // The + counts as a rule too: pixels 1, 3, 4 and 5 make four, and the last three of them are the
  // longest run.
  EXPECT_EQ(std::tuple(top.rule.count, top.rule.longest_run, top.rule.extent),
            std::tuple(4, 3, CJXQDFLR_IntRange{1, 6}));
  // Painted pixels of different kinds form one run, here from 3 to 6.
  EXPECT_EQ(std::tuple(top.text.count, top.painted.longest_run), std::tuple(2, 4));
  EXPECT_TRUE(top.graphic.extent.IsNull());
  // Index 1 is column 3, as the box starts at column 2. Its rule pixel in row 0 lies above the box
  // and is left out, but positions still count from the picture's top.
  EXPECT_EQ(picture.FactsOfLines({2, 1, 99, 99}, Axis::Y)[1].rule.extent, (CJXQDFLR_IntRange{1, 3}));
  EXPECT_EQ(picture.FactsOfLine(Axis::Y, 0).graphic.extent, (CJXQDFLR_IntRange{2, 3}));
}

// Two different algorithms must agree.
TEST(KeyBitmap, RegionsAreThoseThatGrowFromSeeds) {
  // The fixed seed gives the same pictures in every run.
  std::mt19937 random(1);
  for (int round = 0; round < 60; ++round) {
    const Connectivity connectivity = round % 2 ? Connectivity::kBySides : Connectivity::kByCornersToo;
    const LayerBitmap bitmap = CreateLayerBitmap(17, 13), mask = CreateBitmapLike(*bitmap);
    const KeyBitmap picture = *bitmap;
    // The share of text pixels rises from 5 in 80 to 64 in 80, from scattered specks to pictures
    // that are nearly full.
    picture.ForEach(picture.Bounds(),
                    [&](Argb& pixel) { pixel = random() % 80 < 5u + round ? kKeyText : pixel; });

    CJXQDFLR_PickoutConnectedRegionDiff pickout(picture, *mask, {-5, -5, 99, 99}, BothPainted, connectivity);
    std::vector<std::pair<PixelRect, size_t>> grown, joined;
    // Seeds are tried in reading order, so grown regions come in the order that Regions promises
    // and the lists can be compared directly. A pixel of a region already taken must not yield it
    // again.
    for (int at = 0; at < 17 * 13; ++at) {
      if (pickout.Extract({at % 17, at / 17}))
        grown.emplace_back(pickout.GetRegionRect(), pickout.points().size());
    }
    for (const PixelRegion& region : picture.Regions<IsTextPixel>(picture.Bounds(), connectivity)) {
      joined.emplace_back(region.box, region.count);
    }
    // Two empty lists would agree without proving anything.
    ASSERT_FALSE(grown.empty());
    ASSERT_EQ(grown, joined) << round;
  }
}

TEST(ConnectedRegion, OnlyAHigherLevelTakesPixelsAgain) {
  const LayerBitmap picture = KeyPicture({"TT"}), mask = CreateBitmapLike(*picture);
  // The mask outlives each pickout, so every entry starts from what the entries before it have
  // taken. Level 1 succeeds once and fails when repeated, and 2 succeeds again. Reordering the
  // list changes the expected results.
  for (const auto& [level, taken] : {std::pair{0, false}, {1, true}, {1, false}, {2, true}, {256, false}}) {
    CJXQDFLR_PickoutConnectedRegionMono pickout(*picture, *mask, {0, 0, 2, 1}, IsTextPixel, level);
    EXPECT_EQ(pickout.Extract({0, 0}), taken) << level;
  }
}

TEST(LayerBitmap, PaintAddsUpAndMarginsAreTrimmed) {
  // A box of 40 by 20 with cells of 2 gives 20 by 10 pixels.
  LayerBitmap bitmap = CreateLayerBitmap({{0, 40, 0, 20}, 2});
  FillPixelRect(*bitmap, kKeyText, {3, 2, 2, 1});
  // Overlaps the first fill in column 4 alone, the pixel whose red is checked below.
  FillPixelRect(*bitmap, kKeyText, {4, 2, 2, 1});
  FillPixelRect(*bitmap, kKeyRule, {5, 2, 1, 2});
  PixelPoint offset{10, 10};
  ASSERT_TRUE(TrimBitmapMargins(bitmap, offset));
  // The paint starts at column 3 and row 2, which is added to the offset of 10 and 10.
  EXPECT_EQ(offset, (PixelPoint{13, 12}));
  EXPECT_EQ(RowsOf(*bitmap), (PictureRows{"TT+", "..#"}));
  // Two fills of 127 give 127 + 127 - 63 = 191.
  EXPECT_EQ(BitmapRedAt(*bitmap, 1, 0), 191);
  // The box ends at column 4, but the trimmed picture is only 3 wide.
  EXPECT_FALSE(CropBitmap(*bitmap, {1, 0, 3, 2}));

  bitmap = CreateLayerBitmap(20, 10);
  ASSERT_TRUE(TrimBitmapMargins(bitmap, offset = {}));
  // A blank picture shrinks to its last pixel, and the offset moves there.
  EXPECT_EQ(std::tuple(offset, bitmap->width(), bitmap->height()), std::tuple(PixelPoint{19, 9}, 1, 1));
}

// Strokes that would change nothing are passed over.
TEST(LayerBitmap, StrokesPaintAsFillsOneByOne) {
  constexpr PixelRect kWhole{10, 10, 4, 1}, kPart{11, 10, 2, 1};
  std::vector<KeyStroke> strokes;
  const auto add = [&](int count, const KeyStroke& stroke) { strokes.insert(strokes.end(), count, stroke); };
  // Nine fills bring the red channel to 255 and the tenth changes nothing, so the last two are
  // passed over.
  add(12, {kPart, kKeyText});
  // Lies in the same box but has another colour, so it must still be painted.
  add(1, {kPart, kKeyRule});
  // Has the colour that no longer changes the part, but reaches one pixel beyond it on both sides.
  // Skipping it would leave those pixels blank.
  add(2, {kWhole, kKeyText});
  const LayerBitmap painted = PaintStrokes(kWhole, strokes), expected = CreateLayerBitmap(4, 1);
  for (const KeyStroke& stroke : strokes)
    FillPixelRect(*expected, stroke.color, stroke.box.Moved({-10, -10}));
  for (int x = 0; x < 4; ++x) EXPECT_EQ(KeyBitmap(*painted).At(x, 0), KeyBitmap(*expected).At(x, 0)) << x;
}

TEST(SectionLayers, CutFromAPictureAndFoldedTogether) {
  const PictureRows rows = {"#####..",  //
                            "#...#..",  //
                            "#.T.#.G",  //
                            "#...#G.",  //
                            "#####.."};
  const LayerBitmap picture = KeyPicture(rows);
  LayerList layers = SplitBitmapIntoConnectedLayers(*picture);
  ASSERT_EQ(layers.size(), 2u);
  // The graphic pixels belong to the frame's layer: one touches the frame at its side, the other
  // hangs on by a corner. The text inside touches nothing and gets its own layer.
  EXPECT_EQ(RowsOf(layers[0]->picture())[2], "#...#.G");
  EXPECT_EQ(layers[1]->GetPixelRect(), (PixelRect{2, 2, 1, 1}));
  // Covers the text pixel a second time, together with the blank one to its left.
  layers.push_back(CJXQDFLR_SectRecipeLayerRef::CreateFromBitmapRect(*picture, {1, 2, 2, 1}));

  // The third finds its place taken by the second.
  EXPECT_TRUE(MergeNestedLayers(layers));
  ASSERT_EQ(layers.size(), 2u);
  EXPECT_EQ(RowsOf(layers[0]->picture()), rows);
  EXPECT_FALSE(MergeNestedLayers(layers));

  // Neighbours must now have the same colour, which parts the graphic pixels from the frame and
  // makes three regions.
  const auto same_color = [](Argb a, Argb b) { return a == b && IsPaintedPixel(a); };
  const LayerBitmap mask = CreateBitmapLike(*picture);
  layers = SplitBitmapIntoRegionLayers(*picture, *mask, same_color, 1, 0xFF00FF00);
  ASSERT_EQ(layers.size(), 3u);
  // The colour passed above has no red, and the text comes out blank; the graphic pixels in the
  // next layer remain.
  EXPECT_EQ(RowsOf(layers[1]->picture()), PictureRows{"."});
  EXPECT_EQ(RowsOf(layers[2]->picture()), (PictureRows{".G", "G."}));
  // The mask still holds what the first call took, so nothing is left for this one.
  EXPECT_TRUE(SplitBitmapIntoRegionLayers(*picture, *mask, same_color).empty());
}

TEST(SectionLayers, RunsFollowTheLines) {
  const LayerBitmap picture = KeyPicture({"TT.T",  //
                                          ".T.."});
  const auto runs = [&](WritingDirection direction) {
    std::vector<PixelRect> boxes;
    for (const LayerRef& layer :
         SplitBitmapIntoRunLayers(*picture, {BlockRotation::kUpright, direction}, IsTextPixel)) {
      boxes.push_back(layer->GetPixelRect());
    }
    return boxes;
  };
  // Horizontal lines give runs within rows, listed row by row.
  EXPECT_EQ(runs(WritingDirection::kLeftToRight),
            (std::vector<PixelRect>{{0, 0, 2, 1}, {3, 0, 1, 1}, {1, 1, 1, 1}}));
  // Vertical lines give runs within columns, so the two text pixels of column 1 form one run. The
  // list goes from the left column to the right, although the writing goes the other way.
  EXPECT_EQ(runs(WritingDirection::kVerticalRightToLeft),
            (std::vector<PixelRect>{{0, 0, 1, 1}, {1, 0, 1, 2}, {3, 0, 1, 1}}));
}

TEST(ThumbnailStatistics, ClassOfAPicture) {
  using enum ThumbnailClass;
  // Each case names one class per edition. They differ only for text on a picture that leaves
  // gaps. The last two cases differ in a single pixel, the frame's bottom right corner.
  const struct {
    const char* what;
    PictureRows rows;
    PerEdition<ThumbnailClass> expected;
  } cases[] = {
      {"blank", {".."}, {kUndecided, kUndecided}},
      {"a rule", {"#+##"}, {kRules, kRules}},
      {"too short for one", {"###"}, {kUndecided, kUndecided}},
      {"text on a picture that leaves gaps", {"**G*.."}, {kGraphics, kText}},
      {"a sparse drawing", {"G..#"}, {kGraphics, kGraphics}},
      {"text in a frame", {"#####", "#TTT#", "#TTT#", "#TTT#", "#TTT#", "#####"}, {kText, kText}},
      {"text in a cell", {"T####", "T#TT#", "T#TT#", "T####"}, {kUndecided, kUndecided}},
      {"text in a cell that is open", {"T####", "T#TT#", "T#TT#", "T###."}, {kText, kText}},
  };
  for (const auto& c : cases) {
    const LayerBitmap picture = KeyPicture(c.rows);
    for (const Edition edition : kEditions) {
      EXPECT_EQ(ClassifyThumbnailHistogram(BuildColorHistogram(*picture), *picture, edition),
                c.expected[edition])
          << c.what;
    }
  }
}

TEST(ThumbnailStatistics, TextColumnsBelowAFullRule) {
  // The first case is the model: two rows of text, a bar over the full width, and a gap that goes
  // on below it. The others each break one of these conditions.
  const struct {
    const char* what;
    PictureRows rows;
    bool expected;
  } cases[] = {
      {"the columns go on", {"TT..TT", "TT..TT", "GGGGGG", "T...TT"}, true},
      {"no columns below", {"TT..TT", "TT..TT", "GGGGGG", "T.T..."}, false},
      {"it closes the gap", {"TT...TT", "TT...TT", "GGGGGGG", "T..TT.."}, false},
      {"the bar is too high", {"TT..TT", "GGGGGG", "TT..TT", "T...TT"}, false},
      {"the bar is too short", {"TT..TT", "TT..TT", "GGGGG.", "T...TT"}, false},
  };
  for (const auto& c : cases) EXPECT_EQ(TextColumnsBelowFullRule(*KeyPicture(c.rows)), c.expected) << c.what;
}

TEST(RuledBoxes, GridWhoseTopRulingJutsOut) {
  const LayerBitmap picture = KeyPicture({"#######",  //
                                          ".#.#.#.",  //
                                          ".#####.",  //
                                          ".#.#.#.",  //
                                          ".#####."});
  // Pairs of position and length: columns 1, 3 and 5 hold rulings five pixels long.
  const RunMap columns = {{1, 5}, {3, 5}, {5, 5}};
  EXPECT_TRUE(IsGridBox(*picture, {{{0, 7}, {2, 5}, {4, 5}}, columns}));
  // Without the middle row only the top and bottom rulings are left, too few for a grid.
  EXPECT_FALSE(IsGridBox(*picture, {{{0, 7}, {4, 5}}, columns}));
  KeyBitmap(*picture).Mark({1, 1, 5, 1}, kKeyRule);  // now most rulings lie side by side
  EXPECT_FALSE(IsGridBox(*picture, {{{0, 7}, {1, 5}, {2, 5}, {4, 5}}, columns}));
}

}  // namespace
}  // namespace layout
