/*
 * Runs the built program's info verb through the shell on small files in a scratch folder and
 * compares output and exit status. The same page is read plain and encrypted; the other cases each
 * bring about one failure and expect one line.
 */
#include <gmock/gmock.h>

#include "testing/files.h"
#include "testing/pdf_builder.h"

namespace {

TEST(InfoVerb, PrintsPagesOrOneLineThatSaysWhyNot) {
  const test::ScratchFolder folder;
  test::PdfBuilder pdf;
  // The crop box sticks out of the media box, so the expected box is their overlap: left max(-5,
  // 0) = 0 and top min(300, 200) = 200. A turn of -90 is printed as 270.
  pdf.AddPage("", "/MediaBox[0 0 100 200]/CropBox[-5 10 50.5 300]/Rotate -90");
  test::WriteFile(folder.Path("plain.pdf"), pdf.Build());
  test::WriteFile(folder.Path("empty.pdf"), "%PDF-1.4\nnothing here");
  // This file has to unlock the document although it ends in a line break, which must not count as
  // part of the password.
  test::WriteFile(folder.Path("right"), "secret\r\n");
  test::WriteFile(folder.Path("wrong"), "guess\n");
  const std::string in_folder = "cd " + folder.Path("") + " && ";
  ASSERT_EQ(test::RunCommand(in_folder + "qpdf --encrypt secret owner 256 -- plain.pdf locked.pdf").status,
            0);

  const std::pair<std::string, std::string> cases[] = {
      {"plain.pdf", R"({"pages": 1, "encrypted": false, "boxes": [[0, 10, 50.5, 200]], "rotations": [270]})"},
      {"locked.pdf --password-file right",
       R"({"pages": 1, "encrypted": true, "boxes": [[0, 10, 50.5, 200]], "rotations": [270]})"},
      {"locked.pdf --password-file wrong", "pdfhost: locked.pdf: wrong password"},
      {"locked.pdf --password-file .", "pdfhost: .: cannot read the password: Is a directory"},
      {"locked.pdf", "pdfhost: locked.pdf: needs a password (--password-file)"},
      {"right", "pdfhost: right: not a PDF file"},
      {"empty.pdf", "pdfhost: empty.pdf: damaged beyond repair"},
      {"missing.pdf", "pdfhost: missing.pdf: cannot be opened: No such file or directory"},
      {"/dev/null", "pdfhost: /dev/null: cannot be opened: a pipe or device, not a file"},
  };
  const std::string program = test::BuiltFile("pdfhost");
  for (const auto& [arguments, line] : cases) {
    // Errors join the normal output, so one comparison covers JSON and messages.
    const test::CommandResult result = test::RunCommand(in_folder + program + " info " + arguments + " 2>&1");
    EXPECT_EQ(result.output, line + "\n");
    EXPECT_EQ(result.status, line.starts_with("pdfhost:") ? 1 : 0) << arguments;
  }
}

}  // namespace
