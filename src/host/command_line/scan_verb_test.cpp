/*
 * Runs the built pdfhost through a shell, in a scratch folder, and compares the text that it
 * prints. The fixture writes the documents: pages of text with growing rotations, or a page filled
 * by one picture. Most tests concern the verb "scan": its advice, limits, passwords, damaged files
 * and Ctrl-C. The others check the messages for files beside the document, the help, the linked
 * libraries and the layout trees. Messages are compared word for word in many places, so a change
 * of wording in the program has to be made here as well.
 */
#include <gmock/gmock.h>

#include "testing/files.h"
#include "testing/pdf_builder.h"

namespace {

class PageVerbs : public testing::Test {
 protected:
  // Each page has the next rotation.
  void WritePages(const char* name, int count) {
    test::PdfBuilder pdf;
    // Page 1 gets 0, page 2 gets 90 and page 4 gets 270; page 5 gets 360 and is upright again.
    for (int page = 0; page < count; ++page) {
      pdf.AddPage(
          "BT /F 10 Tf 20 100 Td (Hi) Tj ET 10 20 30 40 re f",
          "/Resources<</Font<</F<</Subtype/Type1/BaseFont/Courier>>>>>>/Rotate " + std::to_string(90 * page));
    }
    test::WriteFile(folder_.Path(name), pdf.Build());
  }

  // A page that is one white picture of `side` by `side` pixels, with so many of its bytes.
  void WriteScan(const char* name, int side, int bytes) {
    test::PdfBuilder pdf;
    // The sides are only declared: nothing makes them agree with the number of bytes, which is how
    // the damaged pictures are made.
    const std::string sides = std::to_string(side);
    const std::string picture = pdf.AddStream(
        "/Subtype/Image/ColorSpace/DeviceGray/BitsPerComponent 8/Width " + sides + "/Height " + sides,
        std::string(bytes, '\xFF'));
    pdf.AddPage("200 0 0 200 0 0 cm /I Do", "/Resources<</XObject<</I " + picture + ">>>>");
    test::WriteFile(folder_.Path(name), pdf.Build());
  }

  // Puts the built programs first on the path and joins stderr to stdout, so that errors and
  // results can be compared as one text.
  test::CommandResult Shell(const std::string& command) {
    return test::RunCommand("cd " + folder_.Path("") + "; PATH=" + test::BuiltFile("") +
                            ":$PATH; exec 2>&1; " + command);
  }

  const test::ScratchFolder folder_;
};

TEST_F(PageVerbs, ScanNamesTurnedPagesOrSaysWhyNot) {
  WritePages("one.pdf", 1);
  WritePages("four.pdf", 4);
  // The two names differ by one byte that is not valid UTF-8 on its own. If it were dropped on the
  // way, this upright page would be opened instead of the two pages below, and the answer would
  // differ.
  WritePages("caf.pdf", 1);
  WritePages("caf\xE9.pdf", 2);
  ASSERT_EQ(Shell("qpdf --encrypt secret owner 256 -- four.pdf locked.pdf && echo secret >key").status, 0);
  const std::string lost =
      "%PDF-1.7\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj 2 0 obj<</Type/Pages/Count 2/Kids[";
  // Both pages refer to objects that do not exist; in the next file the second page does exist, so
  // one of two can be read.
  test::WriteFile(folder_.Path("lost.pdf"), lost + "8 0 R 9 0 R]>>endobj trailer<</Root 1 0 R>>");
  test::WriteFile(folder_.Path("half.pdf"), lost +
                                                "8 0 R 3 0 R]>>endobj 3 0 obj<</Type/Page/Parent 2 0 R"
                                                "/MediaBox[0 0 9 9]>>endobj trailer<</Root 1 0 R>>");

  // 100 by 100 grey pixels need 10,000 bytes. The first picture has them all, the second has 200,
  // and the third declares 1,000,000 by 1,000,000 pixels for the same 10,000 bytes.
  WriteScan("blank.pdf", 100, 10'000);
  WriteScan("cut.pdf", 100, 200);
  WriteScan("huge.pdf", 1'000'000, 10'000);

  // Page 2 of four.pdf has /Rotate 90 and so needs three more clockwise quarter turns, shown as 3
  // or as one turn counter-clockwise. With --open the document goes through the second kind of
  // scan, which must give the same advice.
  const std::pair<std::string, std::string> cases[] = {
      {"one.pdf", "no page needs turning"},
      {"four.pdf",
       "page 2: turn 90° counter-clockwise\npage 3: turn 180°\npage 4: turn 90° clockwise\n3 pages need "
       "turning"},
      {"four.pdf --tsv --max-hits 2", "1\t3\n2\t2"},
      {"four.pdf --open --max-hits 1", "page 2: turn 90° counter-clockwise\nat least 1 page needs turning"},
      {"locked.pdf --tsv --password-file key", "1\t3\n2\t2\n3\t1"},
      {"locked.pdf", "pdfhost: locked.pdf: needs a password (--password-file)"},
      {"locked.pdf --password-file one.pdf", "pdfhost: locked.pdf: wrong password"},
      {"missing.pdf", "pdfhost: missing.pdf: cannot be opened: No such file or directory"},
      {"/dev/null", "pdfhost: /dev/null: cannot be opened: a pipe or device, not a file"},
      {"'caf\xE9.pdf'", "page 2: turn 90° counter-clockwise\n1 page needs turning"},
      {"lost.pdf", "pdfhost: lost.pdf: 2 of 2 pages could not be read"},
      {"lost.pdf --open", "pdfhost: lost.pdf: 2 of 2 pages could not be read"},
      {"blank.pdf", "no page needs turning"},
      {"cut.pdf", "pdfhost: cut.pdf: 1 of 1 page could not be read"},
      {"huge.pdf", "pdfhost: huge.pdf: 1 of 1 page could not be read"},
      {"half.pdf", "no page needs turning\npdfhost: half.pdf: 1 of 2 pages could not be read"},
      {"key one.pdf",
       "pdfhost: key: not a PDF file\none.pdf: no page needs turning\npdfhost: 1 of 2 files were not "
       "scanned"},
  };
  for (const auto& [arguments, lines] : cases) {
    const test::CommandResult result = Shell("pdfhost scan " + arguments);
    EXPECT_EQ(result.output, lines + "\n");
    // The expected status follows from the text: any line from "pdfhost:" itself means failure,
    // even after a summary.
    EXPECT_EQ(result.status, lines.find("pdfhost:") == lines.npos ? 0 : 1) << arguments;
  }
}

TEST_F(PageVerbs, FilesBesideTheDocumentAreNamedWhenTheyFail) {
  WritePages("one.pdf", 1);
  // No folder "missing" exists, so this step cannot write its picture, and the error must name the
  // picture and not the script.
  test::WriteFile(folder_.Path("draw"), R"({"do": "draw", "page": 1, "to": "missing/page.png"})");
  const std::pair<std::string, std::string> cases[] = {
      {"fill one.pdf . out.pdf", ".: cannot be opened: Is a directory"},
      {"play one.pdf . out.pdf", ".: cannot be opened: Is a directory"},
      {"play one.pdf missing out.pdf", "missing: cannot be opened: No such file or directory"},
      {"play one.pdf draw out.pdf", "cannot write missing/page.png: No such file or directory"},
  };
  for (const auto& [words, message] : cases)
    EXPECT_EQ(Shell("pdfhost " + words).output, "pdfhost: " + message + "\n") << words;
}

TEST_F(PageVerbs, APasswordFromAPipeServesAllFiles) {
  WritePages("one.pdf", 1);
  Shell("for f in a b; do qpdf --encrypt secret owner 256 -- one.pdf $f.pdf; done");
  // A pipe can be read only once, so the password must be kept from the first file for the second.
  EXPECT_EQ(Shell("echo secret | pdfhost scan a.pdf b.pdf --password-file /dev/stdin").output,
            "a.pdf: no page needs turning\nb.pdf: no page needs turning\n");
}

TEST_F(PageVerbs, HelpCanBeAskedForOneVerb) {
  const std::string about_info = Shell("pdfhost help info").output;
  EXPECT_THAT(about_info, testing::StartsWith("  pdfhost info FILE"));
  EXPECT_THAT(about_info, testing::Not(testing::HasSubstr("pdfhost scan")));
  // All three spellings must print the same text as "help info".
  for (const char* words : {"info -h", "info --help", "-h info"})
    EXPECT_EQ(Shell(std::string("pdfhost ") + words).output, about_info) << words;
  EXPECT_THAT(Shell("pdfhost help play").output, testing::HasSubstr(R"({"do": "click", "page": 1)"));
  EXPECT_THAT(Shell("pdfhost --version").output, testing::StartsWith("pdfhost 1"));
}

TEST_F(PageVerbs, CtrlCEndsAScanWithOneLine) {
  WritePages("long.pdf", 3000);
  // The inner shell prints its process id and then becomes pdfhost by exec, so the id belongs to
  // the scan. Reading one line of output first makes sure that the scan is under way, with its
  // handler installed, before the signal is sent.
  const test::CommandResult result = Shell(
      "sh -c 'echo $$; exec pdfhost scan long.pdf 2>&1' | { read id; read first; kill -INT $id; tail -n 2; "
      "}");
  EXPECT_THAT(result.output, testing::EndsWith("pdfhost: long.pdf: cancelled\n"));
  // Page 3000 is turned by 90 * 2999 degrees, the same as 270, so a scan that ran to the end would
  // have named it.
  EXPECT_THAT(result.output, testing::Not(testing::HasSubstr("page 3000")));
}

TEST_F(PageVerbs, OnlyScanPaysForQt) {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
  GTEST_SKIP() << "the sanitizers keep code that no run needs";
#endif
  // Finding libc.so shows that ldd did list libraries; without it, a failed command would pass as
  // free of Qt.
  EXPECT_THAT(Shell("ldd " + test::BuiltFile("pdfhost")).output,
              testing::AllOf(testing::HasSubstr("libc.so"), testing::Not(testing::HasSubstr("Qt"))));
}

TEST_F(PageVerbs, LayoutPrintsTheTreesOfUprightPages) {
  WritePages("two.pdf", 2);
  // Page 2 is turned by 90 degrees, yet must give the same upright tree as page 1. The path's box
  // runs from 10, 20 to 40, 60, and the page's box encloses both path and text.
  const std::string tree = R"(, "rotation": 0, "tree":
  {"kind": "Page", "box": [10, 20, 40, 106], "children": [
    {"kind": "text", "box": [20, 100, 32, 106], "text": "Hi"},
    {"kind": "path", "box": [10, 20, 40, 60]}]}}
)";
  // The sed command cuts off decimals, so the boxes are compared in whole units.
  EXPECT_EQ(Shell("pdfhost layout two.pdf 1-2 --after ParsingProcessor | sed 's/[.][0-9]*//g'").output,
            "{\"page\": 1" + tree + "{\"page\": 2" + tree);
  // An unknown step is answered with the list of those that exist.
  EXPECT_THAT(Shell("pdfhost layout two.pdf 1 --lite --after Nothing").output,
              testing::StartsWith("pdfhost: no step \"Nothing\"; there are: ParsingProcessor"));
}

}  // namespace
