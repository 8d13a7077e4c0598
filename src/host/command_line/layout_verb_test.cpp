/*
 * Runs the built pdfhost with its `layout` verb on small PDFs and compares what it prints. Each
 * test composes its document with a PdfBuilder, writes it as in.pdf into a ScratchFolder of its
 * own and then starts the program on that path. Streams are added before the page, because the
 * page's resources have to name what AddStream returned. Tests that care about reading order alone
 * go through TextsInTree; the others run the command themselves, since they need more options or
 * more of the output.
 */
#include <gmock/gmock.h>

#include "testing/files.h"
#include "testing/pdf_builder.h"

namespace {

// All texts of the first page's tree, one after the other.
std::string TextsInTree(const std::string& file) {
  const std::string tree = test::RunCommand(test::BuiltFile("pdfhost") + " layout " + file + " 1").output;
  constexpr std::string_view kKey = "\"text\": \"";
  std::string read;
  // `i` is moved past the key first, so the search in the loop's header starts inside the value
  // just read. A value ends at the next quotation mark, so the texts of these pages must not
  // contain one.
  for (size_t i = tree.find(kKey); i != tree.npos; i = tree.find(kKey, i)) {
    i += kKey.size();
    read += tree.substr(i, tree.find('"', i) - i);
  }
  return read;
}

TEST(LayoutVerb, PausingAtEveryQuestionGivesTheSameTreesInEveryPipeline) {
  test::PdfBuilder pdf;
  const std::string font = "/Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>";
  const std::string form = pdf.AddStream("/Subtype/Form/BBox[0 0 50 50]/Resources<<" + font + ">>",
                                         "0 0 40 0.5 re f BT /F 4 Tf 2 1 Td (in a form) Tj ET");
  // More objects than any stage takes in one go.
  std::string content;
  for (int line = 0; line < 40; ++line) {
    content += "1 0 0 1 0 4.5 cm /X Do BT /F 4 Tf 60 1 Td (left) Tj 60 0 Td (line " + std::to_string(line) +
               ") Tj ET ";
  }
  const std::string entries = "/Resources<<" + font + "/XObject<</X " + form + ">>>>" +
                              "/Annots[<</Subtype/Link/Rect[60 5 70 9]/Dest[1/Fit]>>]";
  pdf.AddPage(content, entries);
  // The matrix takes (x, y) to (200 - y, x), a quarter turn, which is why page 2 must report a
  // rotation of 90.
  pdf.AddPage("0 1 -1 0 200 0 cm " + content, entries);
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("in.pdf"), pdf.Build());

  for (const char* pipeline :
       {"", "--lite", "--lite --lite-mode 1", "--lite --lite-mode 2", "--lite --lite-mode 4"}) {
    SCOPED_TRACE(pipeline);
    const std::string command =
        test::BuiltFile("pdfhost") + " layout " + folder.Path("in.pdf") + " 1-2 --characters " + pipeline;
    const std::string at_once = test::RunCommand(command).output;
    // Without this check two runs that both failed with the same output would count as equal. The
    // text that ends in 39 is that of the last round.
    EXPECT_THAT(at_once, testing::AllOf(testing::HasSubstr("39\""),
                                        testing::HasSubstr(R"({"page": 2, "rotation": 90)")));
    EXPECT_EQ(test::RunCommand(command + " --pausing").output, at_once);
  }
}

TEST(LayoutVerb, TellsEveryLetterOfALigatureAndWhichRuleDecided) {
  test::PdfBuilder pdf;
  // \256 in the content is octal for AE, which the map turns into the three letters f, f and i.
  const std::string names = pdf.AddStream("",
                                          "1 begincodespacerange <00> <FF> endcodespacerange "
                                          "2 beginbfchar <63> <0063> <AE> <006600660069> endbfchar");
  pdf.AddPage(
      "BT /F 12 Tf 20 50 Td (c\\256) Tj ET",
      "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica/ToUnicode " + names + ">>>>>>");
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("in.pdf"), pdf.Build());
  const std::string command = test::BuiltFile("pdfhost") + " layout " + folder.Path("in.pdf") + " 1 --why";
  EXPECT_THAT(test::RunCommand(command).output,
              testing::AllOf(testing::HasSubstr(R"("text": "cffi")"),
                             testing::StartsWith("SeparateProcessor\n  Page ")));
}

// The page shows "(ב) אא" and "ﬁ".
TEST(LayoutVerb, TellsWhatBracketsAndLigaturesMean) {
  test::PdfBuilder pdf;
  const std::string letters = pdf.AddStream("",
                                            "1 begincodespacerange <00> <FF> endcodespacerange "
                                            "3 beginbfchar <61> <05D0> <62> <05D1> <66> <FB01> endbfchar");
  pdf.AddPage(
      "BT /F 12 Tf 20 50 Td (\\(b\\) aa) Tj 0 -40 Td (f) Tj ET",
      "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode " + letters + ">>>>>>");
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("in.pdf"), pdf.Build());
  // The line runs from right to left, so the letters that stand rightmost on the page come first.
  // TextsInTree puts nothing between texts, and the single code FB01 comes out as two letters.
  EXPECT_EQ(TextsInTree(folder.Path("in.pdf")), "אא(ב)fi");
}

// As TeX writes them.
TEST(LayoutVerb, ReadsBlanksWhereOnlyGapsPartTheWords) {
  test::PdfBuilder pdf;
  // The numbers are thousandths of the font size and are subtracted: -333 opens a gap of about 4
  // units at size 12, while 80 pulls the next letters back by 0.96.
  pdf.AddPage("BT /F 12 Tf 20 50 Td [(T) 80 (wo) -333 (o) 30 (f) -333 (them)] TJ ET",
              "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Times-Roman>>>>>>");
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("in.pdf"), pdf.Build());
  EXPECT_EQ(TextsInTree(folder.Path("in.pdf")), "Two of them");
}

TEST(LayoutVerb, KeepsWordsThatArePrintedTwiceWhole) {
  test::PdfBuilder pdf;
  // The second copy lies 0.3 to the right of the first, so their letters nearly coincide; "noon"
  // follows at x = 70.3.
  pdf.AddPage("BT /F 12 Tf 20 50 Td (Total) Tj 0.3 0 Td (Total) Tj 50 0 Td (noon) Tj ET",
              "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>");
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("in.pdf"), pdf.Build());
  EXPECT_EQ(TextsInTree(folder.Path("in.pdf")), "TotalnoonTotal");
}

}  // namespace
