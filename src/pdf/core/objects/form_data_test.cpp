#include <gmock/gmock.h>

#include "pdf/core/objects/fdf_document.h"
#include "testing/test_document.h"

namespace {

TEST(Fdf, IsReadAndWritten) {
  const std::string_view new_file =
      "%FDF-1.2\r\n1 0 obj\r\n<</FDF<<>>>>\r\nendobj\r\n\r\ntrailer\r\n<</Root 1 0 R>>\r\n%%EOF\r\n";
  const std::pair<std::string_view, std::string_view> cases[] = {
      {new_file, new_file},
      {"trailer<</Root<</FDF<<>>>>>>", new_file},
      {"trailer<</Root 1 0 R>>", ""},
      {"1 0 obj<<>> trailer<</Root 1 0 R>>", ""},
  };
  for (const auto& [input, output] : cases) {
    std::string text;
    if (const auto document = CJXQPDF_FDFDocument::ParseFDFMemory(base::AsBytes(input)))
      document->WriteFDF(text);
    EXPECT_EQ(text, output) << input;
  }
  std::string text;
  CJXQPDF_FDFDocument::CreateNewFDF()->WriteFDF(text);
  EXPECT_EQ(text, new_file);
}

}  // namespace
