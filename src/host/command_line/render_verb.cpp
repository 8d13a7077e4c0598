#include <algorithm>
#include <filesystem>

#include "graphics/bitmap/bitmap.h"
#include "host/command_line/opened_document.h"
#include "host/command_line/png_writer.h"
#include "host/command_line/shown_pages.h"
#include "host/command_line/verbs.h"
#include "pdf/annot/annotation_display.h"
#include "pdf/annot/annotation_list.h"
#include "pdf/annot/appearance/standard_appearances.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/page.h"
#include "pdf/render/page/optional_content.h"
#include "pdf/render/page/render_context.h"
#include "pdf/render/page/render_options.h"

namespace host {
namespace {

int PixelsFor(float points, float scale) {
  constexpr float kRoundingNoise = 0.001f;
  return std::max(base::CeilToInt(points * scale - kRoundingNoise), 1);
}

// The picture is a whole number of pixels large; the page keeps its scale and lies at the top left.
CJXQ_Matrix PageToPicture(const CJXQPDF_Page& page, float scale) {
  return page.GetPageMatrix() * CJXQ_Matrix{scale, 0, 0, -scale, 0, page.GetPageHeight() * scale};
}

}  // namespace

void RunRender(const Arguments& arguments) {
  const std::vector<std::string>& operands = arguments.Operands();
  const float scale = ParsePositive(operands[2], "SCALE");
  std::error_code missing;
  if (std::filesystem::equivalent(operands[0], operands[3], missing))
    throw Failure(operands[3] + ": is the document itself, and would be lost");
  const OpenedDocument opened(operands[0], arguments);
  CJXQPDF_Document& document = opened.Document();

  ShownPages pages(opened);
  const int index = pages.PageIndex(operands[1]);
  CJXQPDF_Page& page = *pages.Load(index);
  CJXQ_DIBitmap picture;
  if (!picture.Create(PixelsFor(page.GetPageWidth(), scale), PixelsFor(page.GetPageHeight(), scale),
                      DIB_Rgb32)) {
    throw Failure("the page is too large to be drawn at this scale");
  }
  page.ParseContent();

  CJXQPDF_OCContext optional_content(document);
  CJXQPDF_RenderOptions options;
  options.flags = pdf::render_flag::kThirdPixelText;
  options.OptionalContent = &optional_content;
  CJXQPDF_AnnotList annotations(page);
  pdf::StandardAppearances().ShowMissingAppearances(annotations);
  CJXQPDF_RenderContext context;
  context.Init(page);
  context.AddLayer(page, PageToPicture(page, scale));
  AnnotListDisplay(annotations, context, {.user_matrix = PageToPicture(page, scale), .options = &options});
  context.RenderIntoBitmap(picture, nullptr, &options);

  if (!WritePng(std::move(picture), operands[3])) throw Failure("cannot write " + operands[3]);
  if (context.HasLostContent()) opened.FailIfIncomplete({&index, 1});
}

}  // namespace host
