// Any bytes as a PDF file, whose first page is drawn small.

#include "pdf/render/page/optional_content.h"
#include "pdf/render/page/render_context.h"
#include "testing/fuzzed_page.h"
#include "testing/test_rendering.h"

// Judges optional content too, so its expressions and circles are reached. The input's size picks
// the bitmap format, Rgb32 if odd and Argb32 if even, so both are covered and the same input takes
// the same one again.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  constexpr int kSide = 128;
  test::WithFirstPage({data, size}, [size](CJXQPDF_Document& document, CJXQPDF_Page& page) {
    CJXQPDF_OCContext optional_content(document);
    const CJXQPDF_RenderOptions options{.OptionalContent = &optional_content};
    CJXQPDF_RenderContext context;
    context.Init(page);
    context.AddLayer(page, page.GetDisplayMatrix(0, 0, kSide, kSide));
    context.RenderIntoBitmap(*CJXQ_DIBitmap::Make(kSide, kSide, size % 2 ? DIB_Rgb32 : DIB_Argb32), nullptr,
                             &options);
  });
  return 0;
}
