#include "layout/elements/element_factory.h"

#include <gtest/gtest.h>

#include "layout/elements/path_element.h"
#include "layout/elements/region_elements.h"
#include "testing/files.h"
#include "testing/test_page.h"
#include "testing/test_tree.h"

namespace layout {
namespace {

// What poppler paints on the page, whose size is 200 by 200.
CJXQDFLR_Rect PaintedByPoppler(const test::TestPage& page) {
  constexpr int kSide = 200;
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("page.pdf"), page.File());
  const std::string picture = test::RunCommand("pdftoppm -gray -r 72 " + folder.Path("page.pdf")).output;
  const std::string pixels = picture.substr(picture.size() - kSide * kSide);
  CJXQDFLR_Rect painted;
  for (int i = 0; i < kSide * kSide; ++i) {
    if (pixels[i] != '\xFF') painted.AddPoint(i % kSide + 0.5f, kSide - i / kSide - 0.5f);
  }
  return painted;
}

TEST(ShadingBox, HoldsWhatIsPainted) {
  const std::string ramp = "/Function<</FunctionType 2/Domain[0 1]/N 1/C0[0]/C1[0.5]>>";
  const std::string mesh =
      "/BitsPerCoordinate 8/BitsPerComponent 8/BitsPerFlag 8/Decode[150 50 60 120 0 "
      "0.5]/Filter/ASCIIHexDecode";
  const std::string patch = "00 0000 0055 00AA 00FF 55FF AAFF FFFF FFAA FF55 FF00 AA00 5500 ";
  const struct {
    std::string entries;
    std::string data = {};
  } cases[] = {
      {"1/Domain[0 2 0 1]/Matrix[30 0 0 40 50 60]/BBox[0 0 90 200]/Function PLANE"},
      {"2/Coords[50 0 120 0]" + ramp},
      {"2/Coords[0 120 0 50]/Extend[true false]/Matrix[2 0 0 2 0 0]" + ramp},
      {"2/Coords[90 90 110 110]" + ramp},
      {"2/Coords[90 90 110 95]/BBox[20 60 180 140]" + ramp},
      {"2/Coords[110 90 90 95]/Extend[false true]/BBox[20 60 180 140]" + ramp},
      {"3/Coords[60 100 10 110 100 20]" + ramp},
      {"3/Coords[60 100 10 90 100 20]/Extend[true false]" + ramp},
      {"3/Coords[100 100 10 100 100 20]/Extend[false true]" + ramp},
      {"4" + mesh, "00 0000 00 00 FF00 80 00 FFFF FF"},
      {"5/VerticesPerRow 2" + mesh, "0000 00 FF00 80 00FF 80 FFFF FF"},
      {"6" + mesh, patch + "00 40 80 FF"},
      {"7" + mesh, patch + "5555 55AA AAAA AA55 00 40 80 FF"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.entries);
    test::TestPage page(200, 200, Edition::Lite);  // which does not look at the ink
    std::string entries = "/ColorSpace/DeviceGray/ShadingType " + c.entries;
    if (entries.ends_with("PLANE")) {
      entries.replace(entries.size() - 5, 5,
                      page.pdf.AddStream("/FunctionType 4/Domain[0 2 0 1]/Range[0 1]", "{pop pop 0}"));
    }
    page.AddResource("Shading", "S",
                     c.data.empty() ? "<<" + entries + ">>" : page.pdf.AddStream(entries, c.data));
    page.Draw("/S sh");
    const CJXQDFLR_Rect box = GetPageObjectCalcBox(page.Link(0)), painted = PaintedByPoppler(page);
    for (const Side side : base::kSides) EXPECT_NEAR(box.Edge(side), painted.Edge(side), 2);
  }
}

TEST(RegionElement, StandsForItsChildren) {
  test::TestTree tree;
  auto &first = tree.Box({10, 20, 10, 20}), &empty = tree.Box({0, 5e-7f, 0, 0}),
       &last = tree.Box({30, 40, 5, 15});
  auto& region = tree.context().New<CJXQDFLR_FormulaElement>(tree.context(), nullptr,
                                                             ElementList{&last, &empty, &first});
  EXPECT_EQ(region.GetPageObjectIndex(), first.GetPageObjectIndex());
  EXPECT_EQ(region.GetBBox(), (CJXQDFLR_Rect{10, 40, 5, 20}));
  EXPECT_EQ(region.TakeChildren(), (ElementList{&first, &empty, &last}));
  EXPECT_TRUE(region.GetBBox().IsNull());
}

TEST(RecognisedParts, TheirBandRunsAlongTheRow) {
  const struct {
    const char* what;
    CJXQDFLR_Rect second;
    bool horizontal;
  } cases[] = {{"beside", {10, 20, 0, 20}, true},
               {"an accent", {0, 10, 20, 22}, true},
               {"above", {0, 10, 20, 40}, false}};
  for (const auto& c : cases) {
    CJXQDFLR_ElementPartList parts;
    parts.Add({{0, 10, 0, 20}, {}, {}});
    parts.Add({c.second, {}, {}});
    const CJXQDFLR_Rect all = parts.GetUnionRect(), band = parts.GetCachedBand().value();
    const Axis axis = c.horizontal ? Axis::X : Axis::Y;
    EXPECT_EQ(Along(band, axis), Along(all, axis)) << c.what;
    EXPECT_NEAR(Across(band, axis).Center() / Across(all, axis).Length(), 0.2236f, 0.001f) << c.what;
  }
}

TEST(PaintingOrder, AnIndexJoinsRangesOverBridges) {
  test::TestTree tree;
  const CJXQDFLR_IntRangeSet ranges{{3, 6}, {14, 15}}, bridges{{1, 3}, {6, 9}, {12, 14}};
  std::string joins;
  for (int index = 0; index < 18; ++index)
    joins += IndexJoinsRangeSet(tree.Box(), ranges, bridges) ? 'x' : '.';
  EXPECT_EQ(joins, "xxxxxxxxxx.xxxxx..");
}

}  // namespace
}  // namespace layout
