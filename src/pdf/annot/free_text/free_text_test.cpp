#include <gtest/gtest.h>

#include "base/utf8.h"
#include "base/xml_reader.h"
#include "pdf/annot/annotation_list.h"
#include "pdf/annot/appearance/standard_appearances.h"
#include "pdf/annot/free_text/callout.h"
#include "pdf/annot/free_text/rich_content.h"
#include "pdf/page/form.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"
#include "testing/pdf_builder.h"
#include "testing/test_document.h"

namespace {

std::string FontName(int index) { return index == 0 ? "Liberation \"Sans\" & Co" : ""; }

TEST(RichContent, ReadsBackWhatItHasWritten) {
  std::vector<CJXQPVT_Word> words;
  const auto add = [&](std::u16string_view text, int paragraph, uint32_t color, uint32_t style = 0) {
    for (const char16_t character : text) {
      CJXQPVT_Word& word = words.emplace_back();
      word.character = character;
      word.place = {.section = paragraph, .line = static_cast<int>(words.size()), .word = 0};
      word.props.font_index = paragraph;
      word.props.font_size = 10.5f;
      word.props.fill_color = color;
      word.props.style_flags = style;
    }
  };
  add(u"a<\x1", 0, 0xFFFF0000, pdf::word_style::kUnderline | pdf::word_style::kStrikeOut);
  add(u"\U0001F600", 0, 0xFFFF0000, pdf::word_style::kSyntheticBold | pdf::word_style::kSyntheticItalic);
  add(u"z", 2, 0xFF000000);  // behind an empty one

  const std::string written = WriteRichContent(words, FontName);
  EXPECT_TRUE(
      written.ends_with("<p dir = \"ltr\"><span style=\"text-align:left;font-size:10.5pt;font-style:normal;"
                        "font-weight:normal;color:#000000;font-family:SimSun;\">&#122;</span></p></body>"))
      << written;
  const auto read = ReadRichContent(written);
  ASSERT_TRUE(read && read->size() == 5);
  EXPECT_EQ((*read)[1].character, u'<');
  EXPECT_EQ((*read)[0].font_family, u"Liberation \"Sans\" & Co");
  EXPECT_EQ((*read)[0].color, 0xFFFF0000);
  EXPECT_TRUE((*read)[0].underline && (*read)[0].line_through);
  EXPECT_FALSE((*read)[0].bold || (*read)[0].italic);
  EXPECT_TRUE((*read)[2].bold && (*read)[2].italic && !(*read)[2].underline);
  EXPECT_EQ((std::u16string{(*read)[2].character, (*read)[3].character}), u"\U0001F600");
  EXPECT_EQ((*read)[3].paragraph, 0);
  EXPECT_EQ((*read)[4].paragraph, 2);
  EXPECT_EQ((*read)[4].font_size, 10.5f);
}

TEST(RichContent, TakesStylesFromTheElementsAround) {
  const auto text = ReadRichContent(
      "<body style=\"font-size:9pt;color:#102030\"><div>no</div>"
      "<p>a<b>no</b><span style=\"font-size: 10pt;font-weight:bold\">b</span>"
      "<span style=\"background-color:#ff0000;color:#0000ff\">x<sup>2</sup></span></p></body>");
  ASSERT_TRUE(text && text->size() == 3);
  EXPECT_EQ((*text)[0].font_size, 9);
  EXPECT_EQ((*text)[1].font_size, 12);  // a number that begins with a blank is none
  EXPECT_EQ((*text)[1].color, 0xFF102030);
  EXPECT_TRUE((*text)[1].bold);
  EXPECT_EQ((*text)[2].character, u'2');
  EXPECT_EQ((*text)[2].vertical_align, 1);
  EXPECT_EQ((*text)[2].color, 0xFFFF0000);
  for (const char* wrong : {"", "<html><body><p>a</p></body></html>", "plain"})
    EXPECT_FALSE(ReadRichContent(wrong)) << wrong;
}

TEST(DefaultStyle, IsReadAsOtherProgramsWriteIt) {
  const struct {
    const char* text;
    const char* font;
    float size;
    const char* alignment;
    int color;
  } cases[] = {
      {"font: Helvetica 12pt; text-align:left; color:#FF0000", "Helvetica", 12, "left", 0xFF0000},
      {"font: Times New Roman 12.5pt", "Times New Roman", 12.5f, "", -1},
      {"font: bold 'Helvetica',sans-serif 9.0pt;color: #010203 ", "bold Helvetica", 9, "", 0x010203},
      {"font:;color:#123456789", "", 0, "", 0},
      {";;:x;font", "", 0, "", -1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    const pdf::DefaultStyle style = ParseDefaultStyle(c.text);
    EXPECT_EQ(style.font_name, c.font);
    EXPECT_EQ(style.font_size, c.size);
    EXPECT_EQ(style.text_align, c.alignment);
    EXPECT_EQ(style.color ? static_cast<int>(*style.color) : -1, c.color);
  }
}

TEST(Callout, LineLeavesTheSideThatTheTipLiesOn) {
  const CJXQ_FloatRect box{100, 200, 50, 70};
  const struct {
    CJXQ_PointF tip, attach, knee;
  } cases[] = {
      {{160, 60}, {200, 60}, {210, 60}}, {{150, 60}, {100, 60}, {90, 60}},  {{20, 10}, {100, 60}, {90, 60}},
      {{120, 10}, {150, 50}, {150, 40}}, {{250, 10}, {200, 60}, {210, 60}}, {{200, 90}, {150, 70}, {150, 80}},
      {{250, 90}, {200, 60}, {210, 60}}, {{20, 60}, {100, 60}, {90, 60}},
  };
  for (const auto& c : cases) {
    const auto [attach, knee] = pdf::ComputeCalloutKnee(box, c.tip, 10);
    EXPECT_EQ(attach, c.attach) << c.tip.x << " " << c.tip.y;
    EXPECT_EQ(knee, c.knee) << c.tip.x << " " << c.tip.y;
  }
}

TEST(Callout, ANewBoxComesBackOntoThePageAndClearOfTheTip) {
  const CJXQ_FloatRect page{0, 300, 0, 400};
  const CJXQ_PointF tip{290, 5};
  for (int turns = 0; turns < 4; ++turns) {
    SCOPED_TRACE(turns);
    CJXQ_FloatRect box = pdf::MakeDefaultCalloutBox(pdf::OffsetCalloutAnchor(tip, turns), turns);
    EXPECT_FALSE(box.ContainsPoint(tip.x, tip.y));
    pdf::FitBoxIntoPage(page, tip, box);
    EXPECT_TRUE(page.ContainsRect(box));
    EXPECT_FALSE(box.ContainsPoint(tip.x, tip.y));
  }
  CJXQ_FloatRect endless{-1e30f, 1e30f, 0, 10};
  EXPECT_TRUE(pdf::FitBoxIntoPage(page, tip, endless));
}

// What a page shows of a free text that has no appearance, as "x y colour text" of each text object.
std::vector<std::string> ShownTexts(const std::string& entries) {
  test::PdfBuilder pdf;
  pdf.AddPage("", "/Annots[<</Subtype/FreeText/Rect[100 100 200 160]/Border[0 0 0]" + entries + ">>]");
  const test::TestDocument document(pdf.Build());
  CJXQPDF_Page page;
  page.Load(document.get(), document->GetPage(0));
  CJXQPDF_AnnotList list(page);
  pdf::StandardAppearances().ShowMissingAppearances(list);
  const auto form = AnnotGetAppearanceForm(*list.GetAnnots()[0], page);
  std::vector<std::string> lines;
  for (const auto& object : form->GetObjects()) {
    const CJXQPDF_TextObject* const text = object->AsText();
    if (!text) continue;
    char place[64];
    std::snprintf(place, sizeof place, "%.0f %.0f %06x ", text->GetPosition().x, text->GetPosition().y,
                  text->color_state->fill_color.GetRGB()->AsRgbWord());
    lines.push_back(place + std::string(WideStringToUtf8(text->GetUnicodeText())));
  }
  return lines;
}

TEST(FreeText, ShowsItsContentsWithoutAStoredAppearance) {
  using Texts = std::vector<std::string>;
  const std::string red = "/DA(/Helv 10 Tf 1 0 0 rg)";
  EXPECT_EQ(ShownTexts(red + "/Contents(One\rtwo)"), (Texts{"100 151 ff0000 One", "100 139 ff0000 two"}));
  // Turned, it runs up along its left side.
  EXPECT_EQ(ShownTexts(red + "/Contents(One)/Rotate 90"), Texts{"109 100 ff0000 One"});

  const std::string rich =
      "/RC(<body style=\"font-size:10pt;color:#00FF00\"><p>One <span "
      "style=\"color:#0000FF\">two</span></p></body>)";
  EXPECT_EQ(ShownTexts(red + rich), (Texts{"100 151 00ff00 One ", "122 151 0000ff two"}));
  // Somebody has changed only the plain text.
  EXPECT_EQ(ShownTexts(red + rich + "/Contents(Three)"), Texts{"100 151 ff0000 Three"});
}

}  // namespace
