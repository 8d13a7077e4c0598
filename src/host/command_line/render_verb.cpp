// `pdfhost render`: draws pages into image files.

#include <algorithm>
#include <filesystem>
#include <optional>

#include "graphics/bitmap/bitmap.h"
#include "host/command_line/opened_document.h"
#include "host/command_line/output_file.h"
#include "host/command_line/png_writer.h"
#include "host/command_line/shown_pages.h"
#include "host/command_line/verbs.h"
#include "host/picture_size.h"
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

constexpr std::string_view kEnding = ".png";

// The picture is a whole number of pixels large; the page keeps its scale and lies at the top left.
CJXQ_Matrix PageToPicture(const CJXQPDF_Page& page, float scale) {
  // Flips the vertical axis after the page's own matrix: for a page 100 high at scale 2, y = 100
  // lands on row 0 and y = 0 on 200.
  return page.GetPageMatrix() * CJXQ_Matrix{scale, 0, 0, -scale, 0, page.GetPageHeight() * scale};
}

// Of several pages each has its own file: page.png becomes page-08.png, page-09.png, page-10.png.
std::string NameFor(int index, const PageRange& pages, const std::string& output) {
  if (pages.first == pages.last) return output;
  const std::string number = std::to_string(index + 1);
  // Pads to the width of the last page's number. For pages 8 to 10, index 7 gives "8", and 2 - 1 =
  // 1 zero is put before it. No index exceeds the last, so the subtraction cannot wrap round.
  const std::string padding(std::to_string(pages.last + 1).size() - number.size(), '0');
  // Cutting off the ending relies on RunRender, which lets several pages through only with a name
  // that ends in .png.
  return output.substr(0, output.size() - kEnding.size()) + "-" + padding + number + std::string(kEnding);
}

// The lambda gives the picture away, so it can serve one call only. It returns true without a
// condition because WritePng reports failure by throwing.
void WritePicture(CJXQ_DIBitmap picture, const std::string& output) {
  WriteOutput(output, [&](const std::string& path) {
    WritePng(std::move(picture), path);
    return true;
  });
}

// False if a limit on hostile files has left out part of the page.
bool RenderPage(CJXQPDF_Document& document, CJXQPDF_Page& page, float scale, const std::string& output) {
  CJXQ_DIBitmap picture;
  // Comes before parsing and before any output is opened, so a scale that is too large costs
  // little and leaves no file behind.
  if (!picture.Create(PixelsFor(page.GetPageWidth(), scale), PixelsFor(page.GetPageHeight(), scale),
                      DIB_Rgb32)) {
    throw Failure("the page is too large to be drawn at this scale");
  }
  page.ParseContent();

  // The options point to this context and are themselves passed by address, so both must live
  // until RenderIntoBitmap has run.
  CJXQPDF_OCContext optional_content(document);
  CJXQPDF_RenderOptions options;
  options.flags = pdf::render_flag::kThirdPixelText;
  options.OptionalContent = &optional_content;
  CJXQPDF_AnnotList annotations(page);
  pdf::StandardAppearances().ShowMissingAppearances(annotations);
  CJXQPDF_RenderContext context;
  context.Init(page);
  context.AddLayer(page, PageToPicture(page, scale));
  // Uses the same matrix as the page's layer, so that annotations stay in place on the page.
  AnnotListDisplay(annotations, context, {.user_matrix = PageToPicture(page, scale), .options = &options});
  context.RenderIntoBitmap(picture, nullptr, &options);

  // The picture is written even if content was lost; the result only lets the caller report the
  // page.
  WritePicture(std::move(picture), output);
  return !context.HasLostContent();
}

}  // namespace

// Draws a range of pages, each into its own file. The output name and the scale are checked before
// the document is opened. A page that cannot be loaded or drawn in full does not stop the loop; it
// is noted and reported after the last page, when the other files are already written.
void RunRender(const Arguments& arguments) {
  const std::vector<std::string>& operands = arguments.Operands();
  const std::string& output = operands[3];
  const float scale = ParsePositive(operands[2], "SCALE");
  if (output != "-" && !output.ends_with(kEnding))
    throw Failure(output + ": the picture is a PNG, so its name must end in .png");
  const OpenedDocument opened(operands[0], arguments);

  ShownPages pages(opened);
  const PageRange range = pages.Pages(operands[1]);
  if (output == "-" && range.first != range.last) throw Failure("standard output takes one page only");
  std::vector<int> incomplete_pages;
  std::optional<int> lost_page;
  for (int index = range.first; index <= range.last; ++index) {
    const std::string name = NameFor(index, range, output);
    std::error_code missing;
    // Compares the files themselves and not their names, so a link to the document is caught too.
    // For an output that does not exist yet the call sets the error code and returns false, which
    // lets it pass.
    if (std::filesystem::equivalent(operands[0], name, missing))
      throw Failure(name + ": is the document itself, and would be lost");
    CJXQPDF_Page* const page = pages.Load(index);
    if (!page) {
      // Keeps the first lost page only; later ones do not replace it.
      lost_page = lost_page.value_or(index);
    } else if (!RenderPage(opened.Document(), *page, scale, name) || pages.IsCutShort(index)) {
      // The page has been drawn and written by now, whichever of the two conditions led here.
      incomplete_pages.push_back(index);
    }
  }
  if (lost_page) opened.FailIfLost(*lost_page);
  opened.FailIfIncomplete(incomplete_pages);
}

}  // namespace host
