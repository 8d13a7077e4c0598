/*
 * Checks pages and their objects with small dictionaries and content streams, comparing the
 * outcome with values worked out by hand. The first tests load, parse and change whole pages; the
 * last two look at copies and artifact marks. Boxes are written as left, right, bottom, top, while
 * the PDF arrays give two corners.
 */
#include "pdf/page/page.h"

#include <gtest/gtest.h>

#include "pdf/page/form_object.h"
#include "pdf/page/path_object.h"
#include "testing/test_content.h"

namespace {

TEST(Page, FindsItsBoxAndRotation) {
  struct Case {
    const char* entries;
    CJXQ_FloatRect box;
    int rotation;
  };
  // An empty media box falls back to 612 by 792, swapped corners are sorted, and the crop box is
  // cut to the media box. Rotation is reduced to whole quarter turns: 450 gives 1, -90 gives 3, 89
  // gives 0.
  const Case cases[] = {
      {"", {0, 612, 0, 792}, 0},
      {"/MediaBox[0 0 0 500]/Rotate -90", {0, 612, 0, 792}, 3},
      {"/MediaBox[300 400 10 20]/Rotate 450", {10, 300, 20, 400}, 1},
      {"/CropBox[-10 -10 300 300]/Rotate 89", {0, 300, 0, 300}, 0},
      {"/CropBox[700 0 800 10]/Rotate 90.7", {}, 1},
      {"/Parent<</Parent<</MediaBox[0 0 5 6]/Rotate 180>>>>", {0, 5, 0, 6}, 2},
      {"/Parent 3 0 R", {0, 612, 0, 792}, 0},  // itself
  };
  CJXQPDF_Page page;  // loaded again and again: nothing of the case before may stay
  for (const Case& c : cases) {
    SCOPED_TRACE(c.entries);
    test::TestDocument document;
    page.Load(document.get(), document.Add("<<" + std::string(c.entries) + ">>")->AsDictionary());
    EXPECT_EQ(page.GetBBox(), c.box);
    EXPECT_EQ(page.GetRotation(), c.rotation);
    // An odd number of quarter turns swaps the sides: the third case, 290 by 380, is shown 380
    // wide.
    EXPECT_EQ(page.GetPageWidth(), c.rotation % 2 ? c.box.Height() : c.box.Width());
  }
}

TEST(Page, DisplayMatrixAddsItsTurnsToThoseOfThePage) {
  // The corners of the device box, starting at the lower left, with y growing downwards. Each
  // quarter turn moves a page corner one entry on.
  const CJXQ_PointF clockwise[] = {{5, 107}, {5, 7}, {205, 7}, {205, 107}};
  for (int rotation = 0; rotation < 4; ++rotation) {
    test::TestDocument document;
    CJXQPDF_Page page;
    // A box of 64 by 32 keeps ratios such as 200 / 64 = 3.125 exact in a float, as the exact
    // comparisons need.
    const std::string text = "<</MediaBox[10 20 74 52]/Rotate " + std::to_string(90 * rotation) + ">>";
    page.Load(document.get(), document.Add(text)->AsDictionary());
    for (int turns = -1; turns < 4; ++turns) {
      const CJXQ_Matrix matrix = page.GetDisplayMatrix(5, 7, 200, 100, turns);
      // Adding 4 keeps the index from going negative: rotation 0 with -1 turns gives 3, the lower
      // right corner.
      EXPECT_EQ(matrix.Transform({10, 20}), clockwise[(rotation + turns + 4) % 4]);
      EXPECT_EQ(matrix.Transform({10, 52}), clockwise[(rotation + turns + 5) % 4]);
    }
  }
}

TEST(Page, MakesItsObjectsAnewOnlyWhenAsked) {
  const test::TestContent page("0 0 1 1 re f 0 0 2 2 re f");
  // The flag marks the old object: a plain call keeps it, while a reparse makes new objects, which
  // start out visible.
  page[0].SetVisible(false);
  page->ParseContent();
  EXPECT_FALSE(page[0].IsVisible());
  page->ParseContent({}, /*reparse=*/true);
  EXPECT_TRUE(page[0].IsVisible());
  EXPECT_EQ(page.size(), 2);
}

TEST(Page, TellsOnceThatAnObjectEnds) {
  test::TestContent page("0 0 1 1 re f 0 0 2 2 re f 0 0 3 3 re f");
  std::vector<float> ended;
  for (const auto& object : page->GetObjects()) {
    object->SetDestroyCallback([&](CJXQPDF_PageObject& going) {
      EXPECT_FALSE(page->GetObjectIndex(&going));
      ended.push_back(going.AsPath()->GetBBox().right);
    });
  }
  page->GetObjectAtIndex(1)->Clone().reset();
  std::unique_ptr<CJXQPDF_PageObject> removed = page->RemoveObject(1);
  EXPECT_TRUE(ended.empty());
  removed.reset();
  // Ends the two objects still listed, in list order, hence 2, 1, 3. The new ones have no
  // callback, which matters because `ended` is destroyed before `page`.
  page->ParseContent({}, /*reparse=*/true);
  EXPECT_EQ(ended, (std::vector<float>{2, 1, 3}));
}

TEST(Page, FindsItsObjectsAfterManySearchesAndChanges) {
  std::string squares;
  for (int i = 0; i < 50; ++i) squares += "0 0 1 1 re f ";
  const test::TestContent page(squares);
  const auto expect_places = [&] {
    for (int round = 0; round < 50; ++round) {
      for (size_t i = 0; i < page->CountObjects(); ++i)
        ASSERT_EQ(page->GetObjectIndex(page->GetObjectAtIndex(i)), i);
    }
  };
  expect_places();
  std::unique_ptr<CJXQPDF_PageObject> removed = page->RemoveObject(7);
  EXPECT_EQ(page->GetObjectIndex(removed.get()), std::nullopt);
  expect_places();
  // Now the lookup table gives the answer; the same question above was answered by searching the
  // list.
  EXPECT_EQ(page->GetObjectIndex(removed.get()), std::nullopt);
  page->InsertObject(3, std::move(removed));
  expect_places();
  page->AppendObject(page->RemoveObject(0));
  expect_places();
  CJXQPDF_PageObject *const third = page->GetObjectAtIndex(2), *const last = page->GetObjectAtIndex(49);
  // The set has no order of its own; the result follows the list.
  const auto several = page->RemoveObjects({last, third});
  ASSERT_EQ(several.size(), 2);
  EXPECT_EQ(several[0].get(), third);
  expect_places();
}

TEST(PageObject, AChangedCopyLeavesItsSourceAlone) {
  test::PdfBuilder pdf;
  const std::string form = pdf.AddStream("/Subtype/Form", "0 0 4 4 re f");
  const test::TestContent page("0 0 2 2 re W n 0 0 3 3 re f BT /F 9 Tf (a) Tj ET /X Do /S sh",
                               "/XObject<</X " + form +
                                   ">>/Shading<</S<</ShadingType 2/ColorSpace/DeviceGray/Coords[0 0 1 1]"
                                   "/Function<</FunctionType 2/Domain[0 1]/N 1>>>>>>",
                               pdf);
  ASSERT_EQ(page.size(), 4);
  for (const auto& source : page->GetObjects()) {
    const CJXQ_FloatRect box = source->GetPaintedBox();
    const std::unique_ptr<CJXQPDF_PageObject> copy = source->Clone();
    copy->Transform({2, 0, 0, 2, 0, 0});
    EXPECT_EQ(copy->GetPaintedBox(),
              (CJXQ_FloatRect{2 * box.left, 2 * box.right, 2 * box.bottom, 2 * box.top}));
    // Takes the shading's box from its clip again, so a Transform of the copy that altered a
    // shared clip would show. For the form this call does nothing.
    source->RecalcBBox();
    EXPECT_EQ(source->GetPaintedBox(), box);
  }
}

TEST(PageObject, KnowsArtifactsByMarkOrElseByPieceInfo) {
  test::PdfBuilder pdf;
  const std::string form =
      pdf.AddStream("/Subtype/Form/PieceInfo<</ADBE_CompoundType<</Private/Watermark>>>>", "");
  // The form's own entry says Watermark. It counts without a mark or when the Artifact mark lacks
  // a Subtype; a Subtype such as Pagination overrides it. Case matters in the Subtype, and a Span
  // mark doesn't count.
  const std::pair<const char*, const char*> cases[] = {
      {"/X Do", "watermark"},
      {"/Artifact BMC /X Do", "watermark"},
      {"/Artifact<</Subtype/Pagination>>BDC /X Do", ""},
      {"/Artifact<</Subtype(Background)>>BDC /P BMC /X Do", "background"},
      {"/Artifact<</Subtype/Footer>>BDC 0 0 1 1 re f", "running"},
      {"/Artifact<</Subtype/header>>BDC 0 0 1 1 re f", ""},
      {"/Span<</Subtype/Header>>BDC 0 0 1 1 re f", ""},
  };
  for (const auto& [content, expected] : cases) {
    const test::TestContent page(content, "/XObject<</X " + form + ">>", pdf);
    // The kinds are strung together, so an object that counts as two of them fails.
    std::string kinds = page[0].IsWatermarkArtifact() ? "watermark" : "";
    if (page[0].IsBackgroundArtifact()) kinds += "background";
    if (page[0].IsHeaderFooterArtifact()) kinds += "running";
    EXPECT_EQ(kinds, expected) << content;
  }
}

}  // namespace
