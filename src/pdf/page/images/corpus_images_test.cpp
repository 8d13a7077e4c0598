// Real images against poppler's pdfimages.

#include <gtest/gtest.h>

#include <cstdio>
#include <set>
#include <sstream>

#include "graphics/bitmap/bitmap.h"
#include "graphics/bitmap/image_files.h"
#include "pdf/page/images/image_resource.h"
#include "testing/files.h"
#include "testing/picture_files.h"
#include "testing/test_document.h"

namespace {

// Greater than any real difference, which is at most 255, so a missing picture or one of another
// size never passes as a match.
constexpr int kOtherSize = 999;

struct Comparison {
  std::string listing;  // the image's line in "pdfimages -list"
  int difference;       // the greatest of any channel
  bool matches;
};

// If there is no image to load, both pixel pointers stay null and GreatestDifference answers
// kOtherSize.
pdf::DecodedImage Decode(CJXQPDF_Document& document, uint32_t number) {
  const auto image = document.LoadImage(pdf::As<CJXQPDF_Stream>(document.GetIndirectObject(number)));
  if (!image) return {};
  // This changes the dictionary of the document in memory, so later decoding of the same object
  // from that document lacks the entry too.
  if (image->is_mask()) image->GetDict()->RemoveFor("Decode");  // pdfimages does not look at a stencil's
  return image->LoadDIBSource();
}

// Masks count as grey, white where they paint.
int GreatestDifference(const CJXQ_DIBSource* ours, const CJXQ_DIBSource* theirs) {
  if (!ours || !theirs || ours->bounds() != theirs->bounds()) return kOtherSize;
  // One format for both lets pictures of any depth share the loop below. It reads 3 * width bytes
  // of each row and so leaves the padding out.
  const auto a = ours->CloneAsFormat(DIB_Rgb24);
  const auto b = theirs->CloneAsFormat(DIB_Rgb24);
  int greatest = 0;
  for (int y = 0; y < a->height(); ++y) {
    const uint8_t* row_a = a->RowAt(y);
    const uint8_t* row_b = b->RowAt(y);
    for (int i = 0; i < 3 * a->width(); ++i) greatest = std::max(greatest, std::abs(row_a[i] - row_b[i]));
  }
  return greatest;
}

// Runs pdfimages twice over the same pages, once for the list and once for the PNG files. The
// numbers agree between the two runs, so the image listed as 7 is found in i-007.png.
std::vector<Comparison> CompareImages(const std::string& name, int first_page, int last_page) {
  const test::TestDocument document = test::TestDocument::FromCorpus(name);
  const test::ScratchFolder folder;
  const std::string arguments = " -q -f " + std::to_string(first_page) + " -l " + std::to_string(last_page) +
                                " '" + test::CorpusFile(name).string() + "' ";
  // The first two lines of the list are headings, which tail skips.
  std::istringstream lines(
      test::RunCommand("timeout 60 pdfimages -list" + arguments + "| tail -n +3").output);
  test::RunCommand("timeout 60 pdfimages -png" + arguments + folder.Path("i"));

  std::vector<Comparison> comparisons;
  // Pairs of object number and whether it is a mask. An image 12 and its mask are listed under the
  // same number and are both compared, as {12, false} and {12, true}, but a second use of image 12
  // is skipped.
  std::set<std::pair<uint32_t, bool>> seen;
  for (std::string line; std::getline(lines, line);) {
    int number = 0;
    char type[16], encoding[16], file[32];
    uint32_t object = 0;  // inline images have none, and masks that of their image
    // Fields with an asterisk are read but not counted, which leaves four. An inline image has no
    // number in the object column, so fewer are converted and the line is passed over.
    if (std::sscanf(line.c_str(), "%*d %d %15s %*d %*d %*s %*d %*d %15s %*s %u", &number, type, encoding,
                    &object) != 4)
      continue;
    // Covers "mask" and "smask", whose pixels are in the mask of the decoded image. A "stencil" is
    // an image in its own right and is compared by its bitmap.
    const bool is_mask = std::string_view(type).ends_with("mask");
    if (!seen.emplace(object, is_mask).second) continue;

    const pdf::DecodedImage ours = Decode(*document, object);
    std::snprintf(file, sizeof file, "i-%03d.png", number);
    const int difference = GreatestDifference((is_mask ? ours.mask : ours.bitmap).get(),
                                              LoadBitmapFromFile(folder.Path(file)).get());
    // Matches "jpeg" and "jpx", where decoders may round differently, so 3 levels are allowed.
    // "jbig2" does not match and has to be exact.
    const bool is_lossy = std::string_view(encoding).starts_with("jp");
    comparisons.push_back({line, difference, difference <= (is_lossy ? 3 : 0)});
  }
  return comparisons;
}

TEST(CorpusImages, HaveThePixelsThatPopplerFinds) {
  SKIP_WITHOUT_SHARED_FILES();
  const std::pair<const char*, int> pages[] = {
      {"sample-files--imagemagick-images-0f2076.pdf", 4},      // JPEG with a profile
      {"tabula-java--us-010-8494d0.pdf", 2},                   // palette, and a fax image as mask
      {"pdfplumber--issue-71-duplicate-chars-c0f450.pdf", 2},  // soft masks
      {"pdfjs--bitmap-template1-customat-9fbdff.pdf", 1},      // JBIG2
      {"itext-java--RGBJpxF2-f2b5bf.pdf", 1},                  // JPEG 2000 in a spot colour
  };
  for (const auto& [name, page] : pages) {
    const std::vector<Comparison> comparisons = CompareImages(name, page, page);
    // Without this, a run of pdfimages that lists nothing would pass, as the loop would have
    // nothing to check.
    EXPECT_FALSE(comparisons.empty()) << name;
    for (const Comparison& c : comparisons)
      EXPECT_TRUE(c.matches) << name << c.listing << ": " << c.difference;
  }
}

// Poppler takes the alpha of these for colour, so the pixels are spelt out.
TEST(CorpusImages, Jpeg2000BringsItsOwnSoftMask) {
  SKIP_WITHOUT_SHARED_FILES();
  const test::TestDocument document = test::TestDocument::FromCorpus("pdfjs--jpx_smaskindata-a82813.pdf");
  const struct {
    uint32_t object;
    pdf::Argb first_pixel;
    std::optional<pdf::Rgb8> matte;
  } cases[] = {{6, 0xFF800000, {{0, 0, 0}}}, {7, 0xFF8080FF, {{0, 0, 255}}}, {8, 0xFFFF0000, {}}};
  for (const auto& c : cases) {
    const pdf::DecodedImage image = Decode(*document, c.object);
    // Stops the test here if there is no mask, since it is dereferenced below.
    ASSERT_TRUE(image.mask) << c.object;
    EXPECT_EQ(test::PixelsOf(*image.bitmap)[0], c.first_pixel);
    EXPECT_EQ(test::PixelsOf(*image.mask)[0], 0xFF808080);
    EXPECT_EQ(image.matte, c.matte);
  }
}

// Takes minutes, and only reports: CalRGB and CMYK are converted differently on purpose, and pdfimages
// loses count behind some inline images.
TEST(CorpusImages, DISABLED_SurveyOfAllFiles) {
  for (const auto& entry : std::filesystem::directory_iterator(test::CorpusFile(""))) {
    const std::string name = entry.path().filename();
    if (entry.path().extension() != ".pdf") continue;
    // Caught for each file, so that one broken document does not end the survey.
    try {
      // The high last page stands for the end of the document.
      for (const Comparison& c : CompareImages(name, 1, 9999)) {
        std::printf("%s %d %s %s\n", c.matches ? "same" : "DIFF", c.difference, name.c_str(),
                    c.listing.c_str());
      }
    } catch (const std::exception&) {
      std::printf("cannot open %s\n", name.c_str());
    }
  }
}

}  // namespace
