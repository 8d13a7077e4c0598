#include <gmock/gmock.h>

#include "testing/files.h"
#include "testing/pdf_builder.h"

namespace {

TEST(TextVerb, PrintsPagesWithTheFieldsThatShow) {
  const test::ScratchFolder folder;
  const std::string resources = "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>>>";
  test::PdfBuilder pdf;
  const std::string value = pdf.AddStream("/BBox[0 0 50 12]" + resources, "BT /F 10 Tf 0 2 Td (Joe) Tj ET");
  const std::string field = "/Subtype/Widget/AP<</N " + value + ">>";
  pdf.AddPage("BT /F 10 Tf 12 TL 20 150 Td (hy-) Tj (phen) ' (\\341) ' ET", resources);
  pdf.AddPage("BT /F 10 Tf 20 150 Td (Name:) Tj ET", resources + "/Annots[<</Rect[56 148 106 160]" + field +
                                                         ">> <</F 2/Rect[0 0 50 12]" + field + ">>]");
  test::WriteFile(folder.Path("in.pdf"), pdf.Build());
  const std::string command = test::BuiltFile("pdfhost") + " text " + folder.Path("in.pdf");

  EXPECT_EQ(test::RunCommand(command + " 2").output, "Name: Joe\n");
  for (const char* page : {"0", "3"}) {
    EXPECT_THAT(test::RunCommand(command + " " + page + " 2>&1").output,
                testing::EndsWith(std::string(": no page ") + page + "; it has 2, counted from 1\n"));
  }
  EXPECT_EQ(test::RunCommand(command).output, "hyphen\nÆ\n\fName: Joe\n\f");
}

}  // namespace
