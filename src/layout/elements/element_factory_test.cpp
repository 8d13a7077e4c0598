/*
 * Checks how single elements, regions and recognised parts are measured, mostly by drawing a small
 * page and questioning the elements found on it. The shading test compares the computed box with
 * what poppler paints from the same page, while tests about boxes and painting indices build a
 * TestTree instead. Rectangles are written left, right, bottom, top, with y growing upwards.
 */
#include "layout/elements/element_factory.h"

#include <gtest/gtest.h>

#include "layout/elements/path_element.h"
#include "layout/elements/region_elements.h"
#include "layout/elements/tree/tree_walk.h"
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
  // At 72 dpi a pixel is one point, so the picture ends in 40000 gray bytes behind its header.
  // With less output the subtraction wraps round and substr throws.
  const std::string pixels = picture.substr(picture.size() - kSide * kSide);
  CJXQDFLR_Rect painted;
  for (int i = 0; i < kSide * kSide; ++i) {
    // Rows come from the top down while page space counts upwards: pixel 399, the last of the
    // second row, becomes the point (199.5, 198.5).
    if (pixels[i] != '\xFF') painted.AddPoint(i % kSide + 0.5f, kSide - i / kSide - 0.5f);
  }
  return painted;
}

TEST(ShadingBox, HoldsWhatIsPainted) {
  // The gray stops at 0.5, because white parts of the ramp would not count as painted.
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
    // The function is a stream in the page's own file, so it can only be filled in once the page
    // exists. It returns 0 everywhere, which paints the whole domain black.
    if (entries.ends_with("PLANE")) {
      entries.replace(entries.size() - 5, 5,
                      page.pdf.AddStream("/FunctionType 4/Domain[0 2 0 1]/Range[0 1]", "{pop pop 0}"));
    }
    page.AddResource("Shading", "S",
                     c.data.empty() ? "<<" + entries + ">>" : page.pdf.AddStream(entries, c.data));
    page.Draw("/S sh");
    const CJXQDFLR_Rect box = GetPageObjectCalcBox(page.Link(0)), painted = PaintedByPoppler(page);
    // Painted edges lie on pixel centres, half a point inside the true edge, and the tolerance has
    // to absorb that.
    for (const Side side : base::kSides) EXPECT_NEAR(box.Edge(side), painted.Edge(side), 2);
  }
}

TEST(RegionElement, StandsForItsChildren) {
  test::TestTree tree;
  // The middle box is all but empty and lies at the origin. If it counted, the region's left and
  // bottom edges would both be 0.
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
  // Without line boxes, rows are counted from the boxes. The accent adds only 2 to a part 20 tall
  // and stays in its row; the equal box above makes a second row and turns the default band
  // upright.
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
    // Across the line the parts begin at 0 in each case, so this quotient is the baseline share
    // itself, 1 / 4.473118.
    EXPECT_NEAR(Across(band, axis).Center() / Across(all, axis).Length(), 0.2236f, 0.001f) << c.what;

    const CJXQDFLR_Rect upright = parts.GetBand(BlockOrientation()).value();
    EXPECT_EQ(upright.Horizontal(), all.Horizontal()) << c.what;
    EXPECT_EQ(parts.GetCachedBand(), upright) << c.what;
  }
}

TEST(PaintingOrder, AnIndexJoinsRangesOverBridges) {
  test::TestTree tree;
  const CJXQDFLR_IntRangeSet ranges{{3, 6}, {14, 15}}, bridges{{1, 3}, {6, 9}, {12, 14}};
  std::string joins;
  // Each new box takes the next painting index. Ranges end before their second number: 0 joins 3
  // because 1 and 2 are bridged, and 9 joins over 6 to 8, but 10 fails since neither 9 nor 11 is
  // bridged.
  for (int index = 0; index < 18; ++index)
    joins += IndexJoinsRangeSet(tree.Box(), ranges, bridges) ? 'x' : '.';
  EXPECT_EQ(joins, "xxxxxxxxxx.xxxxx..");
}

TEST(ContentElement, KnowsItsClipsAndThoseOfTheFormsAround) {
  using Rect = CJXQDFLR_Rect;
  test::TestPage page;
  const std::string form = "/Subtype/Form/BBox[0 0 100 100]";
  const std::string inner = page.pdf.AddStream(form, "0 0 30 100 re W n 10 10 40 40 re f");
  page.AddResource("XObject", "Outer",
                   page.pdf.AddStream(form + "/Resources<</XObject<</Inner " + inner + ">>>>",
                                      "0 20 100 80 re W n /Inner Do"));
  page.Draw("2 0 0 2 0 0 cm 15 0 85 100 re W n /Outer Do");
  page.Text("HHHH", {.x = 10, .y = 10});
  page.Draw("0 0 20 200 re W n 2 0 0 2 0 0 cm BT /Courier 5 Tf 5 5 Td (HHHH) Tj ET");

  const CJXQDFLR_ContentElement& box = page.Element(0);
  // The element spans 20 to 100 both ways on the page, and the clip inside its own form ends at x
  // = 30 * 2 = 60. Clips from further out are not applied, or the left edge would be 30.
  EXPECT_EQ(box.GetClippedBBox(), (Rect{20, 60, 20, 100}));
  // These are the clips under which the forms are drawn: x from 15 * 2 = 30 on the page, y from 20
  // * 2 = 40 in the outer form.
  EXPECT_EQ(box.GetEnclosingFormsClipRect(), (Rect{30, 200, 40, 200}));
  const auto forms = CollectEnclosingForms(box);
  ASSERT_EQ(forms.size(), 2u);
  EXPECT_EQ(forms[0]->GetParent(), forms[1]);
  EXPECT_EQ(CollectEnclosingForms(box, forms[1]).size(), 1u);

  const CJXQDFLR_ContentElement &whole = page.Element(1), &cut = page.Element(2);
  EXPECT_EQ(whole.GetClippedBBox(), whole.GetBBox());
  EXPECT_TRUE(whole.GetEnclosingFormsClipRect().IsNull());
  // The clip at x = 20 was set before the scaling. In object space its edge is 20 / 2 - 5 = 5,
  // since the text starts at 5.
  for (const auto& [space, right] : {std::pair(Space::kPage, 20), std::pair(Space::kObject, 5)}) {
    EXPECT_FLOAT_EQ(cut.GetClippedBBox(space).right, right);
    EXPECT_FLOAT_EQ(cut.GetClippedFontClippedBBox(space).right, right);
  }
}

TEST(ContentElement, IsHiddenWhenItCannotCoverOtherContent) {
  const std::pair<const char*, bool> cases[] = {
      {"/ca 1", false}, {"/ca 0.83", false}, {"/ca 0.81", true}, {"/CA 0.1", false}, {"/BM/Multiply", true}};
  for (const Edition edition : kEditions) {
    for (const auto& [state, hidden] : cases) {
      test::TestPage page(200, 200, edition);
      page.AddResource("ExtGState", "G", "<<" + std::string(state) + ">>");
      page.Draw("/G gs 10 10 m 190 10 l 10 190 l f");
      const CJXQDFLR_ContentElement& triangle = page.Element(0);
      // This square lies inside the triangle's bounding box but beyond its slanted edge, where x +
      // y = 200, so nothing is painted there whatever the state.
      EXPECT_TRUE(triangle.LetsContentShowThroughIn({140, 180, 140, 180}))
          << state;  // and that says nothing of the whole
      EXPECT_EQ(triangle.LetsContentShowThrough(), hidden) << state;
      EXPECT_TRUE(triangle.LetsContentShowThroughIn({140, 180, 140, 180})) << state;
    }
  }
}

TEST(ContentElement, CoreOfSlantedTextIsNarrowOnceLevelled) {
  test::TestPage page;
  page.Text("HHHHHHHH", {.x = 50, .y = 50, .angle = 30});
  page.Text("HHHHHHHH", {.x = 50, .y = 50});
  const CJXQDFLR_Rect level = GetElementCoreBox(page.Element(1), {}, false);
  EXPECT_NEAR(level.Height(), page.Element(1).GetBBox().Height() / 10, 0.001);
  for (const bool whole_advance : {false, true}) {
    // Both texts start at (50, 50), so turning the slanted one back by 30 degrees about that point
    // must lay its band on the level one.
    const CJXQDFLR_Rect core = GetElementCoreBox(page.Element(0), {{30, {{50, 50}}}}, whole_advance);
    for (const Side side : base::kSides) EXPECT_NEAR(core.Edge(side), level.Edge(side), 0.01);
  }
}

TEST(ContentElement, AnswersForItsOwnAnnotationOrTheOneThatItDraws) {
  // The markup column covers links as well as text markup, so a link answers yes there and a
  // square no.
  const struct {
    const char* entries;
    bool has_appearance, link, markup, underline, hidden;
  } cases[] = {
      {"/Subtype/Link", false, true, true, false, false},
      {"/Subtype/Underline", true, false, true, true, false},
      {"/Subtype/Squiggly", true, false, true, false, false},
      {"/Subtype/Square", true, false, false, false, false},
      {"/Subtype/Link/F 32", false, true, true, false, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.entries);
    test::TestPage page;
    const std::string look = page.pdf.AddStream("/Subtype/Form/BBox[0 0 50 10]", "0 0 50 1 re f");
    page.page_entries = "/Annots[<</Rect[10 10 60 20]" + (c.has_appearance ? "/AP<</N " + look + ">>" : "") +
                        c.entries + ">>]";
    const ElementList content = GetContentElementsDeep(*page.Recognize().root);
    ASSERT_EQ(content.size(), 1u);
    EXPECT_EQ(content[0]->IsPath(), c.has_appearance);
    EXPECT_EQ(IsLinkAnnotElement(*content[0]), c.link);
    EXPECT_EQ(IsLinkOrMarkupAnnotElement(*content[0]), c.markup);
    EXPECT_EQ(IsUnderlineAnnotElement(*content[0]), c.underline);
    EXPECT_EQ(IsAnnotElementHidden(*content[0]), c.hidden);
  }
}

}  // namespace
}  // namespace layout
