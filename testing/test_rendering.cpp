/*
 * Draws a page on a white picture at one pixel for each unit, then checks single pixels of it. The
 * picture and the matrix round the page's size in the same way, so both agree on its extent. The
 * picture's rows count from the top, while probes count y from the bottom, so the check turns y
 * over.
 */
#include "testing/test_rendering.h"

#include <cstdlib>

#include "pdf/render/page/optional_content.h"
#include "pdf/render/page/render_context.h"

namespace test {

CJXQ_DIBitmap WhitePicture(const CJXQPDF_Page& page) {
  CJXQ_DIBitmap picture;
  picture.Create(base::RoundToInt(page.GetPageWidth()), base::RoundToInt(page.GetPageHeight()), DIB_Rgb32);
  picture.Clear(pdf::kOpaqueWhite);
  return picture;
}

CJXQ_Matrix PageToPicture(const CJXQPDF_Page& page) {
  return page.GetDisplayMatrix(0, 0, base::RoundToInt(page.GetPageWidth()),
                               base::RoundToInt(page.GetPageHeight()));
}

CJXQ_DIBitmap Render(CJXQPDF_Page& page, CJXQPDF_RenderOptions options, bool* has_lost_content) {
  CJXQPDF_OCContext for_viewing(*page.GetDocument());
  // The options are a copy, so the pointer to this local context never reaches the caller's.
  if (!options.OptionalContent) options.OptionalContent = &for_viewing;
  CJXQ_DIBitmap picture = WhitePicture(page);
  CJXQPDF_RenderContext context;
  context.Init(page);
  context.AddLayer(page, PageToPicture(page));
  context.RenderIntoBitmap(picture, nullptr, &options);
  if (has_lost_content) *has_lost_content = context.HasLostContent();
  return picture;
}

testing::AssertionResult Shows(const CJXQ_DIBitmap& picture, const Probe& probe) {
  // In a picture 10 high, y 0 reads row 9. The mask drops alpha, so only colour is compared.
  const pdf::Argb found = picture.GetPixel(probe.x, picture.height() - 1 - probe.y) & 0xFFFFFF;
  for (const auto channel : {pdf::RedOf, pdf::GreenOf, pdf::BlueOf}) {
    if (std::abs(channel(found) - channel(probe.rgb)) <= probe.tolerance) continue;
    return testing::AssertionFailure()
           << (testing::Message() << "at (" << probe.x << ", " << probe.y << "): " << std::hex << found
                                  << " instead of " << probe.rgb);
  }
  return testing::AssertionSuccess();
}

}  // namespace test
