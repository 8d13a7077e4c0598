/*
 * Runs the built pdfhost on small PDFs and compares what its text, find and links verbs print.
 * Each test adds objects and pages to a PdfBuilder, writes in.pdf into a scratch folder and passes
 * a whole command line to the shell, so that arguments, messages and output are tested together.
 * The expected strings follow from positions in the content streams: a Courier character at 10
 * points is 6 points wide, which decides where words, spaces and page edges fall.
 */
#include <gmock/gmock.h>

#include <regex>

#include "testing/files.h"
#include "testing/pdf_builder.h"

namespace {

TEST(TextVerb, PrintsPagesWithTheFieldsThatShow) {
  const test::ScratchFolder folder;
  const std::string resources = "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>>>";
  test::PdfBuilder pdf;
  const std::string value = pdf.AddStream("/BBox[0 0 50 12]" + resources, "BT /F 10 Tf 0 2 Td (Joe) Tj ET");
  const std::string field = "/Subtype/Widget/AP<</N " + value + ">>";
  // This widget has a value but no appearance stream, so the 42 in the output has to come from V.
  const std::string without_look =
      pdf.Add("<</Subtype/Widget/FT/Tx/T(age)/V(42)/DA(/Helv 10 Tf)/Rect[120 146 160 162]>>");
  pdf.AddToCatalog("/AcroForm<</Fields[" + without_look + "]>>");
  // The escapes are the bytes E1, 0C and 09. The first is Æ in the standard encoding; the form
  // feed is expected as U+FFFD, so that it cannot be taken for the end of a page, and the tab as a
  // space.
  pdf.AddPage("BT /F 10 Tf 12 TL 20 150 Td (hy-) Tj (phen) ' (\\341\\014\\011b) ' ET", resources);
  // The first Rect is 50 by 12 like the BBox, so nothing is scaled. "Name:" runs from 20 to 50 and
  // Joe starts at 56, one character further, hence one space. The second widget has the same
  // appearance but is hidden by flag 2, so Joe comes out once.
  pdf.AddPage("BT /F 10 Tf 20 150 Td (Name:) Tj ET", resources + "/Annots[<</Rect[56 148 106 160]" + field +
                                                         ">> <</F 2/Rect[0 0 50 12]" + field + ">> " +
                                                         without_look + "]");
  test::WriteFile(folder.Path("in.pdf"), pdf.Build());
  const std::string command = test::BuiltFile("pdfhost") + " text " + folder.Path("in.pdf");

  EXPECT_EQ(test::RunCommand(command + " 2").output, "Name: Joe 42\n");
  const std::pair<const char*, const char*> wrong[] = {
      {"0", "PAGE must be a whole number from 1 up, not \"0\"\n"},
      {"3", ": no page 3; it has 2\n"},
      {"2-", "LAST must be a whole number from 1 up, not \"\"\n"},
      {"2-1", "LAST comes before PAGE\n"},
  };
  for (const auto& [pages, message] : wrong)
    EXPECT_THAT(test::RunCommand(command + " " + pages + " 2>&1").output, testing::EndsWith(message))
        << pages;
  EXPECT_EQ(test::RunCommand(command).output, "hyphen\nÆ\uFFFD b\n\fName: Joe 42\n\f");
  EXPECT_EQ(test::RunCommand(command + " 1-2").output, test::RunCommand(command).output);
}

TEST(TextVerb, KeepsTheHyphensThatBelongToWords) {
  const test::ScratchFolder folder;
  test::PdfBuilder pdf;
  const std::string resources = "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>>>";
  pdf.AddPage(
      "BT /F 10 Tf 12 TL 20 150 Td (mid-) Tj (April, IMPOR-) ' (TANT, hy-) ' (phen, a well-) ' (known, "
      "well-known "
      "pier,) ' (joe@lake-) ' (side.example, a.org/on-) ' (line, low-) ' (lying) ' ET",
      resources);
  // Only page 1 is printed, but this page is the one place where "low-lying" stands within a line.
  // The expected text keeps that hyphen, while "hy-" and "phen" become one word.
  pdf.AddPage("BT /F 10 Tf 20 150 Td (a low-lying pier) Tj ET", resources);
  test::WriteFile(folder.Path("in.pdf"), pdf.Build());
  EXPECT_EQ(test::RunCommand(test::BuiltFile("pdfhost") + " text " + folder.Path("in.pdf") + " 1").output,
            "mid-April, IMPORTANT, hyphen, a well-known, well-known pier,\njoe@lake-side.example, "
            "a.org/on-line, low-lying\n");
}

TEST(TextVerb, ReadsSignsBetweenTheWordsThatWerePaintedApart) {
  const test::ScratchFolder folder;
  test::PdfBuilder pdf;
  // "so" covers 20 to 32, and -1400 at 10 points moves on by 14, so "yes" covers 46 to 64. Td
  // counts from the start of the line, which puts "?" at 32; 26 points after its end at 38 comes
  // "." at 64.
  pdf.AddPage("BT /F 10 Tf 20 150 Td [(so) -1400 (yes)] TJ 12 0 Td [(?) -2600 (.)] TJ ET",
              "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>>>");
  test::WriteFile(folder.Path("in.pdf"), pdf.Build());
  EXPECT_EQ(test::RunCommand(test::BuiltFile("pdfhost") + " text " + folder.Path("in.pdf") + " 1").output,
            "so? yes.\n");
}

TEST(TextVerb, LeavesOutWhatThePageDoesNotShow) {
  const test::ScratchFolder folder;
  test::PdfBuilder pdf;
  const std::string off = pdf.Add("<</Type/OCG/Name(Old)>>"), on = pdf.Add("<</Type/OCG/Name(New)>>");
  pdf.AddToCatalog("/OCProperties<</OCGs[" + off + " " + on + "]/D<</OFF[" + off + "]>>>>");
  const std::string font = "/Font<</F<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>";
  const auto add_form = [&](const std::string& layer, const std::string& text) {
    return pdf.AddStream("/Subtype/Form/BBox[0 0 200 200]/OC " + layer + "/Resources<<" + font + ">>",
                         "BT /F 10 Tf 20 100 Td (" + text + ") Tj ET");
  };
  const std::string forms = "/X " + add_form(off, "gone") + "/Y " + add_form(on, "form");
  // "before" starts at -15, so its "f" covers -3 to 3 and is the first letter kept; "behind"
  // starts at 185, and its "h", from 197 to 203, is the last. A letter that is partly on the page
  // counts as shown. The dots one point in size must leave no line.
  pdf.AddPage(
      "BT /F 10 Tf 20 150 Td /OC /A BDC (old) Tj EMC 0 -12 Td /OC /B BDC (new) Tj EMC "
      "-35 -12 Td (before) Tj 200 0 Td (behind) Tj 300 0 Td (outside) Tj ET /X Do /Y Do "
      "BT /F 1 Tf 20 60 Td (. .) Tj ET",
      "/Resources<<" + font + "/Properties<</A " + off + "/B " + on + ">>/XObject<<" + forms + ">>>>");
  test::WriteFile(folder.Path("in.pdf"), pdf.Build());
  const std::string command = test::BuiltFile("pdfhost") + " text " + folder.Path("in.pdf") + " 1";
  EXPECT_EQ(test::RunCommand(command).output, "new\nfore beh\nform\n");
}

TEST(TextVerb, FindsWordsAndAddresses) {
  const test::ScratchFolder folder;
  const std::string resources = "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>>>";
  test::PdfBuilder pdf;
  pdf.AddPage("BT /F 10 Tf 20 150 Td (Other cats) Tj ET", resources);
  pdf.AddPage("BT /F 10 Tf 12 TL 20 150 Td (See the) Tj (cat at www.a.org.) ' ET", resources);
  test::WriteFile(folder.Path("in.pdf"), pdf.Build());
  struct Case {
    const char *verb, *rest, *output;  // with "#" for each box
  };
  const Case cases[] = {
      {"find", "cat", "{\"page\": 1, \"boxes\": [#]}\n{\"page\": 2, \"boxes\": [#]}\n"},
      {"find", "cat --whole-words", "{\"page\": 2, \"boxes\": [#]}\n"},
      {"find", "see --match-case", ""},
      {"find", "'the cat'", "{\"page\": 2, \"boxes\": [#, #]}\n"},
      {"find", "''", "pdfhost: PHRASE is empty\n"},
      {"links", "", "{\"page\": 2, \"url\": \"http://www.a.org\", \"boxes\": [#]}\n"},
      {"links", "1", ""},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(std::string(c.verb) + " " + c.rest);
    const std::string command =
        test::BuiltFile("pdfhost") + " " + c.verb + " " + folder.Path("in.pdf") + " " + c.rest + " 2>&1";
    // Takes four numbers without a sign, so a box with a negative coordinate stays as it is and
    // fails the comparison.
    const std::regex box(R"(\[[0-9.]+(, [0-9.]+){3}\])");
    EXPECT_EQ(std::regex_replace(test::RunCommand(command).output, box, "#"), c.output);
  }
}

}  // namespace
