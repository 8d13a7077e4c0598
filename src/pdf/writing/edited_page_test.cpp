// What an editor adds to a page, as other programs find it in the saved file.

#include <gmock/gmock.h>

#include "base/file_stream.h"
#include "graphics/bitmap/bitmap.h"
#include "graphics/bitmap/image_files.h"
#include "host/codecs/own_codecs.h"
#include "host/file_writer.h"
#include "pdf/font/fonts/cid_font.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/text_object.h"
#include "pdf/writing/content_generator.h"
#include "pdf/writing/edited_font_writer.h"
#include "pdf/writing/page_object_factories.h"
#include "testing/files.h"
#include "testing/picture_files.h"
#include "testing/test_rendering.h"

namespace {

using test::TestContent;
using testing::ContainsRegex;
using testing::HasSubstr;

// Each test fills a page in memory, has its content generated, saves it as a.pdf in the scratch
// folder and judges it by what command-line tools report. Run reads the file as it was last saved,
// so a change to the page is seen only after another Save.
class EditedPage : public testing::Test {
 protected:
  // Save ends with a qpdf check, and Run counts any exit status but zero as a failure, so a
  // damaged file fails the test even where the later readers would tolerate it.
  void Save(const TestContent& page) {
    ASSERT_TRUE(host::SaveDocument(page.document(), folder_.Path("a.pdf")));
    Run("qpdf --check a.pdf");
  }

  // In the folder of the saved file. Complaints are part of the answer.
  std::string Run(const std::string& command) {
    // The parentheses make the redirection cover a whole chain or pipeline. Without them it would
    // catch the complaints of the last command alone.
    const auto [status, output] = test::RunCommand("cd " + folder_.Path("") + " && (" + command + ") 2>&1");
    EXPECT_EQ(status, 0) << command << "\n" << output;
    return output;
  }

  void AddPicture(const TestContent& page, pdf::PictureFile kind, const std::string& name,
                  std::string_view bytes, const CJXQ_FloatRect& rect) {
    test::WriteFile(folder_.Path(name), bytes);
    const std::string exchange = folder_.Path("exchange");  // a program may use one file for all pictures
    test::WriteFile(exchange, bytes);
    auto image = CreateImageObject(page.document(), kind, CreateFileReadFromPath(exchange), rect, 0);
    // The file is overwritten as soon as the image exists. An image that went back to the path
    // when saving would pick up this text instead of its picture.
    test::WriteFile(exchange, "the next picture");
    ASSERT_TRUE(image);
    page->AppendObject(std::move(image));
  }

  test::ScratchFolder folder_;
};

// Twenty units high, in a font of its own.
const CJXQPDF_TextObject& AddChinese(const TestContent& page, std::u16string_view text, CJXQ_PointF origin,
                                     bool vertical) {
  const auto font = CreateCIDFontFromSubstitute(
      page.document(),
      {.name = u"Noto Sans CJK SC", .charset = pdf::FontCharset::kGb2312, .vertical = vertical});
  font->AddFlags(pdf::font_state::kGlyphIdCodes | pdf::font_state::kWidthsFromFace);
  auto line = std::make_unique<CJXQPDF_TextObject>();
  CJXQPDF_TextStateData& state = line->text_state.Emplace();
  state.font = font;
  state.font_size = 20;
  line->general_state.Emplace();
  std::vector<uint32_t> codes;
  // Each UTF-16 unit becomes one code, so the text must do without surrogate pairs.
  for (const char16_t unit : text) codes.push_back(font->CharCodeFromUnicode(unit));
  line->SetCharCodesFromVectors(codes);
  line->SetPosition(origin);
  const CJXQPDF_TextObject& object = page->AppendObject(std::move(line));
  // This comes after the loop that asks for the codes, as it writes what the font has learnt by
  // then.
  EXPECT_TRUE(FinalizeEditedFont(*font));
  return object;
}

TEST_F(EditedPage, ChineseTextAndPicturesAreFoundWhole) {
  const TestContent page("BT /F 12 Tf 10 180 Td (Before) Tj ET");
  AddChinese(page, u"这一页需要旋转。", {10, 150}, false);
  AddPicture(page, pdf::PictureFile::Png, "in.png",
             test::TinyPng{.color_type = 2, .row = "FF00000000FF"}.Build(),
             CJXQ_FloatRect::FromCorners(10, 10, 90, 50));
  const auto white = test::WhitePicture(*page);
  const std::string jpeg(base::AsText(host::kJpegCodec.Encode(white, 80).value()));
  // The rectangle measures 72 by 72 units, which is one inch each way, so the resolution found
  // below equals the picture's size in pixels.
  AddPicture(page, pdf::PictureFile::Jpeg, "in.jpg", jpeg, CJXQ_FloatRect::FromCorners(100, 10, 172, 82));
  ASSERT_TRUE(CJXQPDF_ContentGenerator(&*page).GenerateContent());
  Save(page);

  EXPECT_THAT(Run("pdffonts a.pdf"), ContainsRegex("NotoSansCJK.* CID Type 0C +Identity-H +yes"));
  EXPECT_EQ(Run("pdftotext -raw -nopgbrk a.pdf -"), "Before\n这一页需要旋转。\n");
  // Eight characters of 20 units each start at 10 and so end at 10 + 8 × 20 = 170.
  EXPECT_THAT(Run("pdftotext -bbox a.pdf -"), ContainsRegex(R"(xMin="10\.0[^>]*xMax="170\.0[^>]*>这)"));
  EXPECT_THAT(Run("pdfimages -list a.pdf"), ContainsRegex("jpeg .* 200 +200 "));  // pixels for each inch
  // With -j a JPEG comes out byte for byte, so cmp shows that it was not encoded anew. A PPM file
  // ends with its pixels: the last six bytes are the red and the blue one of the PNG row.
  EXPECT_EQ(Run("pdfimages -j a.pdf out && cmp in.jpg out-001.jpg && tail -c 6 out-000.ppm"),
            test::FromHex("FF00000000FF"));
}

TEST_F(EditedPage, PhotosStandUprightInOtherReaders) {
  const TestContent page("");
  for (const test::CornerPhoto& photo : test::kPhotosOfAllTurns) {
    // The orientation also picks the place: each photo gets a square of 20 units of its own, and
    // none covers another.
    const float left = 20.0f * photo.orientation;
    AddPicture(page, pdf::PictureFile::Jpeg, "in.jpg", photo.Build(), {left, left + 20, 0, 20});
  }
  ASSERT_TRUE(CJXQPDF_ContentGenerator(&*page).GenerateContent());
  Save(page);

  // At 72 dots per inch one pixel is one unit, so places on the page serve as places in the
  // picture.
  Run("pdftoppm -r 72 -png -singlefile a.pdf out");
  const auto picture = LoadBitmapFromFile(folder_.Path("out.png"));
  ASSERT_TRUE(picture);
  for (const test::CornerPhoto& photo : test::kPhotosOfAllTurns) {
    // Rows of pixels count from the top and page heights from the bottom, so the squares from 0 to
    // 20 are the last 20 rows.
    const int left = 20 * photo.orientation, bottom = picture->height();
    EXPECT_EQ(test::CornerPhoto::CornersOf(*picture, {left, bottom - 20, left + 20, bottom}), photo.corners);
  }
}

TEST_F(EditedPage, VerticalTextRunsDownFromItsOrigin) {
  const TestContent page("");
  const CJXQ_FloatRect box = AddChinese(page, u"竖排文字", {100, 180}, true).GetPaintedBox();
  // The origin of vertical text is the middle of the top edge of the first character. Four
  // characters of 20 units reach from 180 down to 100, and half a width to the left of 100 is 90.
  EXPECT_NEAR(box.bottom, 100, 3);
  EXPECT_NEAR(box.left, 90, 3);
  ASSERT_TRUE(CJXQPDF_ContentGenerator(&*page).GenerateContent());
  Save(page);

  EXPECT_THAT(Run("pdffonts a.pdf"), ContainsRegex("CID Type 0C +Identity-V +yes"));
  EXPECT_THAT(Run("pdftotext a.pdf -"), HasSubstr("竖排文字"));
  // Without smoothing a pixel is black or white, and a gray picture has one byte for each, so the
  // zero bytes are the inked pixels.
  const auto ink_in = [&](const std::string& area) {
    return std::ranges::count(Run("pdftoppm -r 72 -gray -aa no " + area + " a.pdf"), '\0');
  };
  // The first area is the place of the fourth character. The second is the whole column, heights
  // 180 to 100 on a page 200 high; an empty area means the full page, so equal counts show that
  // there is no ink elsewhere.
  EXPECT_GT(ink_in("-x 90 -y 80 -W 20 -H 20"), 30);
  EXPECT_EQ(ink_in("-x 90 -y 20 -W 20 -H 80"), ink_in(""));
}

TEST_F(EditedPage, OldTextSurvivesWhenItsFontBecomesComposite) {
  test::PdfBuilder pdf;
  // Code 79 is O and gets the width 1200, while codes outside the array get 600. Places that stay
  // the same thus show that these widths, not those of the face, outlive the change.
  const std::string font_entry = pdf.Add(
      "<</Type/Font/Subtype/TrueType/BaseFont/Arial/Encoding<</BaseEncoding/WinAnsiEncoding"
      "/Differences[1/rcaron]>>/FirstChar 79/Widths[1200]/FontDescriptor<</Flags 32/MissingWidth 600>>>>");
  // The form has no resources of its own and uses the font of the page. Its codes are read through
  // the changed font dictionary too.
  const std::string form =
      pdf.AddStream("/Subtype/Form/BBox[0 0 200 200]", "BT /F 12 Tf 9 9 Td (Deep) Tj ET");
  // Word spacing applies to code 32 only where that is a code of one byte, so the gap of 9 would
  // vanish if the codes grew to two bytes. The octal escape is code 1, the rcaron from
  // Differences.
  const TestContent page("BT /F 12 Tf 9 Tw 9 99 Td (Old wo\\1ds) Tj ET /X Do",
                         "/Font<</F " + font_entry + ">>/XObject<</X " + form + ">>", pdf);
  const auto words_and_places = [&] {
    Save(page);
    // The sed command keeps the words with their left and right edges and drops yMin and yMax,
    // which depend on the font's ascent and descent.
    return Run(R"(pdftotext -bbox a.pdf - | sed -n '/<word/s/ yM..="[^"]*"//gp')");
  };
  const std::string before = words_and_places();
  ASSERT_THAT(before, HasSubstr("wořds"));

  CJXQPDF_Font& font = *page.Text(0).GetFont();
  font.AddUnicodeForCode('a', u'a');  // whose glyph has the number that is the code of "D"
  // The number 68 is the code of D and the glyph of a. A font that mixed up codes and glyph
  // numbers would give one for the other.
  EXPECT_EQ(font.DecodeText("Da"), u"Da");
  ASSERT_TRUE(FinalizeEditedFont(font));
  ASSERT_TRUE(CJXQPDF_ContentGenerator(&*page).GenerateContent());
  EXPECT_EQ(words_and_places(), before);
  EXPECT_THAT(Run("pdffonts a.pdf"), ContainsRegex("CID TrueType +Custom +yes"));
  // Either a glyph name or a number other than 0 will do, since glyph 0 stands for a missing
  // character.
  EXPECT_THAT(Run("mutool draw -q -F trace a.pdf"), ContainsRegex("unicode=\"ř\" glyph=\"(rcaron|[1-9])"));

  const test::TestDocument saved(test::ReadFile(folder_.Path("a.pdf")));
  CJXQPDF_Page reopened;
  reopened.Load(saved.get(), saved->GetPage(0));
  reopened.ParseContent();
  const CJXQPDF_Font& composite = *reopened.GetObjectAtIndex(0)->AsText()->GetFont();
  EXPECT_EQ(composite.DecodeText("Da\1"), u"Dař");
  EXPECT_EQ(composite.GlyphForCharCode('D').index, font.GlyphForCharCode('D').index);
  // The test teaches the font a and not D, yet the outline of D must be in the embedded program,
  // because the old text uses it.
  EXPECT_TRUE(composite.GetFace().GlyphHasInk(composite.GlyphForCharCode('D').index));
}

}  // namespace
