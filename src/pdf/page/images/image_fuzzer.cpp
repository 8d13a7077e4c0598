// The input is the text of an image's dictionary, with its colour space and functions, and after a NUL the
// data. References "3 0 R" to "5 0 R" lead to streams of the same data, and "6 0 R" to the image itself.

#include <stdexcept>

#include "host/own_host.h"
#include "pdf/page/images/pdf_image_source.h"
#include "testing/test_document.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  constexpr int kRowsToRead = 64;
  host::InstallOwnHost();
  const std::string_view input = base::AsText({data, size});
  const std::string_view dictionary = input.substr(0, input.find('\0'));
  const std::string_view samples = input.substr(std::min(dictionary.size() + 1, size));

  test::TestDocument document;
  for (const char* helper : {"<</N 3>>", "<</FunctionType 4/Domain[0 1]/Range[0 1 0 1 0 1]>>",
                             "<</Domain[0 1 0 1]/Range[0 1 0 1 0 1]/Size[2 3]/BitsPerSample 12>>"}) {
    document.Add(test::ParseStream(helper, samples));
  }
  const CJXQPDF_Stream* image = nullptr;
  try {
    image = document.Add(test::ParseStream(dictionary, samples, document.get()));
  } catch (const std::exception&) {
    return 0;
  }

  CJXQPDF_DIBSource source;
  if (!source.Load(*document, image)) return 0;
  for (int row = 0; row < std::min(source.height(), kRowsToRead); ++row) {
    source.GetPixelInScanline(source.GetScanline(row), source.width() - 1);
  }
  return 0;
}
