// Any bytes as a PDF file, whose first page gets all that is ever done to a page: layout recognition, the
// classifier's picture, text extraction and the display of its annotations.

#include <algorithm>

#include "graphics/device/render_device.h"
#include "layout/elements/element_access.h"
#include "layout/job/page_context.h"
#include "orientation/page_image.h"
#include "orientation/page_statistics.h"
#include "pdf/annot/annotation_display.h"
#include "pdf/annot/annotation_list.h"
#include "pdf/page/page.h"
#include "pdf/text/text_page.h"
#include "testing/fuzzed_page.h"

namespace {

constexpr int kSide = 96;  // of pictures, in pixels

void ReadTree(const layout::IJXQDFLR_Element& element) {
  layout::BoxOf(element);
  if (const layout::CJXQDFLR_ContentElement* content = element.AsContentElement()) {
    if (content->IsText()) content->GetText();
  } else if (const auto& structure = *element.AsStructureElement(); structure.IsLeaf()) {
    for (const auto* child : layout::Content(structure)) ReadTree(*child);
  } else {
    for (const auto* child : layout::Children(structure)) ReadTree(*child);
  }
}

void Recognize(CJXQPDF_Page& page, layout::Edition edition) {
  layout::CJXQDFLR_RecognizeOptions options;
  options.version = edition;
  const std::unique_ptr<layout::IJXQDFLR_Context> job = layout::CreatePageContext();
  if (job->Start(&page, &options) == layout::kToBeContinued && job->Continue(nullptr) == layout::kFinished)
    ReadTree(*job->GetResult());
}

// The network is left out: it does the same work whatever the picture shows.
void MakeClassifierPicture(CJXQPDF_Page& page) {
  orientation::IsScannedImagePage(page);
  orientation::RenderPageForModel(page, kSide / std::max({page.GetPageWidth(), page.GetPageHeight(), 1.0f}));
}

void ReadText(CJXQPDF_Page& page, const TextPageOptions& options) {
  CJXQPDF_TextPage text(&page, options);
  text.ExtractPage();
  text.GetRangeText(0, pdf::kToTheEnd);
  text.GetRangeRects(0, pdf::kToTheEnd);
  text.GetTextInRect(page.GetBBox());
  text.StepCharIndex(text.HitTestChar(0, 0, page.GetPageWidth(), page.GetPageHeight()),
                     pdf::StepDirection::Up);
}

void DrawAnnotations(CJXQPDF_Page& page) {
  CJXQPDF_AnnotList list(page);
  CJXQ_GeDevice device;
  device.Create(kSide, kSide, DIB_Rgb32);
  AnnotListDisplay(list, device, {.user_matrix = page.GetDisplayMatrix(0, 0, kSide, kSide)});
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  test::WithFirstPage({data, size}, [size](CJXQPDF_Document&, CJXQPDF_Page& page) {
    Recognize(page, size % 2 ? layout::Edition::Full : layout::Edition::Lite);
    MakeClassifierPicture(page);
    ReadText(page, {.text_only = size % 3 == 0});
    DrawAnnotations(page);
  });
  return 0;
}
