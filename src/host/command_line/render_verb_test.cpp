/*
 * Runs the built pdfhost program on small documents made for each test, and judges it by its
 * output, its exit status and the files it leaves. One test covers geometry, pixels and refused
 * outputs, the other the naming of files and writing to standard output. Pictures are read back
 * through the bitmap loader, so the PNG writer is tested along with the drawing.
 */
#include <gmock/gmock.h>

#include "graphics/bitmap/image_files.h"
#include "testing/files.h"
#include "testing/test_rendering.h"

namespace {

TEST(RenderVerb, WritesTheCroppedAndTurnedPageOrNothing) {
  const test::ScratchFolder folder;
  test::PdfBuilder pdf;
  // The crop box is 100 by 50 and the turn makes it 50 by 100. Of the red rectangle only x 10 to
  // 20 and y 20 to 30 lie inside it, a square of 10 by 10 in one corner.
  pdf.AddPage("1 0 0 rg 0 0 20 30 re f", "/CropBox[10 20 110 70]/Rotate 90");
  pdf.AddPage("0 0 1 rg 11000 0 1000 1 re f", "/MediaBox[0 0 12000 1]");
  test::WriteFile(folder.Path("in.pdf"), pdf.Build());
  const std::string program = test::BuiltFile("pdfhost");
  const std::string out = folder.Path("out.png");
  const auto render = [&](const std::string& page_and_scale) {
    return test::RunCommand(program + " render " + folder.Path("in.pdf") + " " + page_and_scale + " " + out +
                            " 2>&1");
  };

  // At this scale the page would be 500,000 by 1,000,000 pixels.
  EXPECT_EQ(render("1 10000").output, "pdfhost: the page is too large to be drawn at this scale\n");
  EXPECT_FALSE(std::filesystem::exists(out));

  const std::string nowhere = folder.Path("missing/out.png");
  EXPECT_EQ(
      test::RunCommand(program + " render " + folder.Path("in.pdf") + " 1 1 " + nowhere + " 2>&1").output,
      "pdfhost: cannot write " + nowhere + ": No such file or directory\n");

  ASSERT_EQ(render("1 2").status, 0);
  EXPECT_TRUE(test::ReadFile(out).ends_with("IEND\xAE\x42\x60\x82"));
  const auto turned = LoadBitmapFromFile(out);
  ASSERT_TRUE(turned);
  EXPECT_EQ(turned->bounds(), (CJXQ_IntRect{0, 0, 100, 200}));
  // At scale 2 the red square covers 20 by 20 pixels; these two points lie on either side of its
  // inner corner.
  EXPECT_TRUE(test::Shows(*turned, {19, 180, 0xFF0000}));
  EXPECT_TRUE(test::Shows(*turned, {20, 179, 0xFFFFFF}));

  const std::string document = folder.Path("in.pdf"), before = test::ReadFile(document);
  const std::string link = folder.Path("link.png");
  std::filesystem::create_symlink("in.pdf", link);
  // The document and the .jpg are refused for their ending, the link because it leads to the
  // document. In each case the document must keep its bytes.
  for (const std::string& output : {document, link, folder.Path("picture.jpg")}) {
    EXPECT_EQ(test::RunCommand(program + " render " + document + " 1 1 " + output + " 2>&1").status, 1);
    EXPECT_EQ(test::ReadFile(document), before);
  }
  EXPECT_FALSE(std::filesystem::exists(folder.Path("picture.jpg")));

  // 12,000 units at scale 2 make 24,000 pixels, so an RGB row takes 72,001 bytes.
  ASSERT_EQ(render("2 2").status, 0);  // rows longer than a stored block
  const auto wide = LoadBitmapFromFile(out);
  ASSERT_TRUE(wide);
  EXPECT_TRUE(test::Shows(*wide, {23999, 0, 0x0000FF}));
}

TEST(RenderVerb, SeveralPagesGetNumberedFilesAndAPipeGetsOne) {
  const test::ScratchFolder folder;
  test::PdfBuilder pdf;
  for (int page = 0; page < 10; ++page) pdf.AddPage("", "/MediaBox[0 0 9 9]");
  test::WriteFile(folder.Path("in.pdf"), pdf.Build());
  const auto run = [&](const std::string& rest) {
    return test::RunCommand("cd " + folder.Path("") + "; " + test::BuiltFile("pdfhost") + " render in.pdf " +
                            rest);
  };
  // The pattern lists all PNG files in the folder, so a stray one would show up as well.
  EXPECT_EQ(run("9-10 1 page.png && echo *.png").output, "page-09.png page-10.png\n");
  // Compares with the file that the run before has written, so the two runs must stay in this
  // order.
  EXPECT_EQ(run("10 1 - | cmp - page-10.png && echo same").output, "same\n");
}

}  // namespace
