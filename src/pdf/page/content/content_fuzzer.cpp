// Any bytes as the content of a page that has one resource of every kind, and of a form on it.

#include <string>

#include "host/own_host.h"
#include "testing/test_content.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  host::InstallOwnHost();
  const std::string_view content = base::AsText({data, size});
  const std::string shading =
      "<</ShadingType 2/ColorSpace/DeviceGray/Coords[0 0 1 1]/Function<</FunctionType 2/Domain[0 1]/N 1>>>>";
  test::PdfBuilder pdf;
  // The form holds the same bytes as the page, so an input that shows X also runs as a form, and
  // may show itself there.
  const std::string form = pdf.AddStream("/Subtype/Form/BBox[0 0 9 9]", content);
  const test::TestContent page(content,
                               "/XObject<</X " + form + ">>/Shading<</S" + shading +
                                   ">>/Pattern<</P<</PatternType 2/Shading" + shading +
                                   ">>>>/ExtGState<</G<</ca .5/D[[1]0]/Font[/F 9]>>>>/Properties<</O<<>>>>"
                                   "/ColorSpace<</C[/Indexed/DeviceRGB 0<000000>]>>",
                               pdf, {.separate_forms = size % 2 == 0, .decode_inline_images = size % 3 == 0});
  // Copies are changed, not the page's own objects; the matrix swaps x and y.
  for (const auto& object : page->GetObjects()) object->Clone()->Transform({0, 1, 1, 0, 0, 0});
  // The size also picks the options: 6 bytes turn both on, 8 only separate forms, 9 only the
  // decoding of inline images, and 7 neither.
  return 0;
}
