/*
 * Renders one page again and again while the colour space, the pattern and the image behind it are
 * edited in place. The edits alone must leave the picture as it was. Releasing the pattern and the
 * image from their caches is enough for the same page to show them, whereas the new colour space
 * is looked for in a page loaded and parsed afresh.
 */
#include <gtest/gtest.h>

#include "base/bytes.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/cache/document_resource_cache.h"
#include "pdf/page/cache/page_image_cache.h"
#include "pdf/render/page/render_context.h"
#include "testing/pdf_builder.h"
#include "testing/test_rendering.h"

namespace {

TEST(ChangedResources, ShowOnceTheCacheHasForgottenThem) {
  constexpr uint32_t kOld = 0xFF0000, kNew = 0x00FF00;
  test::PdfBuilder pdf;
  // Objects are numbered from 3 in the order they are added; the page's resources and the lookups
  // below rely on that.
  pdf.Add("[/Indexed/DeviceRGB 0<FF0000>]");
  pdf.AddStream("/PatternType 1/PaintType 1/TilingType 1/BBox[0 0 9 9]/XStep 9/YStep 9/Resources<<>>",
                "1 0 0 rg 0 0 9 9 re f");
  // The pixel is FF0101, not quite kOld, so the comparison has to allow for a small difference.
  pdf.AddStream("/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceRGB", "\xFF\x01\x01");
  pdf.AddPage("/S cs 0 sc 0 0 50 50 re f /Pattern cs /P scn 50 0 50 50 re f q 50 0 0 50 100 0 cm /I Do Q",
              "/Resources<</ColorSpace<</S 3 0 R>>/Pattern<</P 4 0 R>>/XObject<</I 5 0 R>>>>");
  const test::TestDocument document(pdf.Build());
  CJXQPDF_Page page;
  const auto shows = [&](uint32_t space, uint32_t pattern, uint32_t image) {
    const CJXQ_DIBitmap picture = test::Render(page);
    return test::Shows(picture, {25, 25, space}) && test::Shows(picture, {75, 25, pattern}) &&
           test::Shows(picture, {125, 25, image});
  };
  page.Load(document.get(), document->GetPage(0), /*create_render_cache=*/true);
  page.ParseContent();
  ASSERT_TRUE(shows(kOld, kOld, kOld));

  CJXQPDF_Array* const space = document->GetIndirectObject(3)->AsArray();
  CJXQPDF_Stream* const pattern = document->GetIndirectObject(4)->AsStream();
  CJXQPDF_Stream* const image = document->GetIndirectObject(5)->AsStream();
  // Entry 3 of the array is the lookup table, here with the one colour that index 0 selects.
  space->SetAt(3, test::ParseObject("<00FF00>"));
  pattern->SetData(base::ToBytes(base::AsBytes("0 1 0 rg 0 0 9 9 re f")));
  image->SetData({0, 255, 0});
  EXPECT_TRUE(shows(kOld, kOld, kOld));

  CJXQPDF_DocPageData& cache = document->GetDocPageData();
  cache.ReleasePattern(pattern);
  page.GetRenderCache()->RemoveImage(image);
  EXPECT_TRUE(shows(kOld, kNew, kNew));

  cache.ReleaseColorSpace(space);
  CJXQPDF_Page again;
  again.Load(document.get(), document->GetPage(0));
  again.ParseContent();
  EXPECT_TRUE(test::Shows(test::Render(again), {25, 25, kNew}));
}

}  // namespace
