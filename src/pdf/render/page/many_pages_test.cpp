// What counts when pages are drawn by the thousand: memory, and not waiting for other documents.

#include <gtest/gtest.h>
#include <malloc.h>

#include <algorithm>
#include <future>

#include "base/streams.h"
#include "pdf/core/file/file_parser.h"
#include "pdf/page/cache/page_image_cache.h"
#include "testing/test_rendering.h"

namespace {

// One byte for each pixel of 8-bit gray, so 10,000 bytes for an image.
constexpr size_t kImageBytes = 100 * 100;
// Both users of AddImage scale the image to 100 by 100 at the origin, so this point lies in its
// middle, and the gray sample 0x40 shows as 0x404040.
const test::Probe kOnImage{50, 50, 0x404040};

std::string AddImage(test::PdfBuilder& pdf) {
  return pdf.AddStream("/Subtype/Image/Width 100/Height 100/BitsPerComponent 8/ColorSpace/DeviceGray",
                       std::string(kImageBytes, '\x40'));
}

// No two pages share a font, an image or a pattern.
std::string DocumentOf(int page_count) {
  test::PdfBuilder pdf;
  for (int i = 0; i < page_count; ++i) {
    const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
    const std::string pattern =
        pdf.AddStream("/PatternType 1/PaintType 1/BBox[0 0 5 5]/XStep 5/YStep 5", "0 0 2 2 re f");
    // The text starts at height 150 and the pattern fills x from 120 to 140, so neither touches
    // the point that is probed inside the image.
    pdf.AddPage(
        "BT /F 10 Tf 9 150 Td (Hi) Tj ET /Pattern cs /P scn "
        "120 0 20 20 re f 100 0 0 100 0 0 cm /I Do",
        "/Resources<</Font<</F " + font + ">>/Pattern<</P " + pattern + ">>/XObject<</I " + AddImage(pdf) +
            ">>>>");
  }
  return pdf.Build();
}

testing::AssertionResult DrawsPage(CJXQPDF_Document& document, int index) {
  CJXQPDF_Page page;
  page.Load(&document, document.GetPage(index));
  page.ParseContent();
  return test::Shows(test::Render(page), kOnImage);
}

TEST(ManyPages, MemoryStaysFlat) {
  // The dictionaries that were read stay with the document, some 4,800 bytes. A kept font or image is more.
  constexpr size_t kAllowedForEachPage = 6000;
  // Large blocks that malloc maps on their own are counted in hblkhd and not in uordblks, so both
  // are needed.
  const auto bytes_in_use = [] { return mallinfo2().uordblks + mallinfo2().hblkhd; };
  const test::TestDocument document(DocumentOf(1000));
  size_t warmed_up = 0;
  for (int index = 0; index < 1000; ++index) {
    // What is set up once has settled by now. The other 700 pages may add 4,200,000 bytes, while
    // keeping one image of each would add 7,000,000 and fail.
    if (index == 300) warmed_up = bytes_in_use();
    ASSERT_TRUE(DrawsPage(*document, index));
  }
  EXPECT_LT(bytes_in_use(), warmed_up + 700 * kAllowedForEachPage);
}

// Each read lasts until another thread has opened and drawn another document.
class StallingFile final : public IJXQ_FileRead {
 public:
  // The future of std::async waits for its thread when destroyed. Kept here, a stalled thread
  // fails the expectation in ReadSource instead of blocking that read for good.
  mutable std::vector<std::future<bool>> others;

 private:
  int64_t SourceSize() const override { return std::ssize(bytes_); }
  bool ReadSource(base::MutableByteSpan buffer, int64_t offset) const override {
    // The other document has the same bytes but its own parser. If opening or drawing held a lock
    // shared by all documents during a read, this thread would wait for the reader and the reader
    // for it, until the 20 seconds are over.
    others.push_back(std::async(
        std::launch::async, [this] { return static_cast<bool>(DrawsPage(*test::TestDocument(bytes_), 0)); }));
    EXPECT_EQ(others.back().wait_for(std::chrono::seconds(20)), std::future_status::ready);
    std::copy_n(bytes_.begin() + offset, buffer.size(), buffer.begin());
    return true;
  }

  const std::string bytes_ = DocumentOf(3);
};

TEST(ManyPages, OneDocumentDoesNotHoldUpAnother) {
  const auto file = std::make_shared<StallingFile>();
  CJXQPDF_Parser parser;
  ASSERT_EQ(parser.StartParse(file), pdf::ParseStatus::Success);
  const size_t reads_to_open = file->others.size();
  EXPECT_TRUE(DrawsPage(*parser.GetDocument(), 1));
  // Drawing must have caused reads of its own, or the test would cover only the opening of a file.
  EXPECT_GT(file->others.size(), reads_to_open);
  for (std::future<bool>& drawn : file->others) EXPECT_TRUE(drawn.get());
}

// The limit has room for exactly one image. Without the flag it has no effect and both stay,
// 20,000 bytes. With the flag one stays, but drawing the second image twice keeps it as well,
// although the total then exceeds the limit.
TEST(ManyPages, ImagesBeyondTheCacheLimitAreKeptOnlyIfShownAgain) {
  struct Case {
    const char* content;
    uint32_t flags;
    size_t images_kept;
  };
  const Case cases[] = {
      {"/A Do /B Do", 0, 2},
      {"/A Do /B Do", pdf::render_flag::kLimitImageCache, 1},
      {"/A Do /B Do /B Do", pdf::render_flag::kLimitImageCache, 2},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.content);
    test::PdfBuilder pdf;
    const std::string first = AddImage(pdf), second = AddImage(pdf);
    const test::TestContent page(std::string("100 0 0 100 0 0 cm ") + c.content,
                                 "/XObject<</A " + first + "/B " + second + ">>", pdf);
    EXPECT_TRUE(
        test::Shows(test::Render(*page, {.flags = c.flags, .CacheByteLimit = kImageBytes}), kOnImage));
    EXPECT_EQ(page->GetRenderCache()->total_size(), c.images_kept * kImageBytes);
  }
}

}  // namespace
