/*
 * Installs the built program into a scratch prefix, builds the example project against that prefix
 * alone, and runs both programs on a page whose text is turned.
 */
#include <gtest/gtest.h>

#include "testing/files.h"
#include "testing/pdf_builder.h"

namespace {

TEST(Installation, GivesAnotherProgramAllThatItNeeds) {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
  GTEST_SKIP() << "the other program would need the sanitizer";
#endif
  const test::ScratchFolder folder;
  test::PdfBuilder pdf;
  pdf.AddPage("BT /F 9 Tf 20 100 Td (Some text that runs level on its page) Tj ET",
              "/Rotate 90/Resources<</Font<</F<</Subtype/Type1/BaseFont/Courier>>>>>>");
  test::WriteFile(folder.Path("turned.pdf"), pdf.Build());
  // The redirection holds for the whole shell, so the errors of each command in a chain reach the
  // output that a failed assertion prints.
  const auto run = [&](const std::string& command) {
    return test::RunCommand("exec 2>&1; cd " + folder.Path("") + " && " + command);
  };

  const test::CommandResult built =
      run("cmake --install " + test::BuiltFile("..") + " --prefix prefix && cmake -S " +
          (test::SourceRoot() / "examples").string() +
          " -B example -G Ninja -DCMAKE_PREFIX_PATH=$PWD/prefix && "
          "cmake --build example");
  ASSERT_EQ(built.status, 0) << built.output;
  // The text is level before /Rotate 90 turns the page clockwise. Another 270° clockwise makes it
  // upright, which the installed program below words as 90° counter-clockwise.
  EXPECT_EQ(run("example/turned_pages turned.pdf").output, "page 1: turn 270° clockwise\n");
  EXPECT_EQ(run("example/turned_pages missing.pdf").output, "missing.pdf: cannot be opened\n");
  EXPECT_EQ(run("prefix/bin/pdfhost scan turned.pdf").output,
            "page 1: turn 90° counter-clockwise\n1 page needs turning\n");
}

}  // namespace
