#include <gtest/gtest.h>

#include "base/byte_string.h"
#include "base/number_text.h"
#include "base/utf8.h"
#include "pdf/edit/xhtml/rich_content.h"

namespace {

std::string FontName(int index) { return index == 0 ? "Liberation Sans & Co" : ""; }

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
  words[1].props.script_kind = pdf::ScriptKind::Subscript;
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
  EXPECT_EQ((*read)[0].font_family, u"Liberation Sans & Co");
  EXPECT_EQ((*read)[0].color, 0xFFFF0000);
  EXPECT_TRUE((*read)[0].underline && (*read)[0].line_through);
  EXPECT_FALSE((*read)[0].bold || (*read)[0].italic);
  EXPECT_EQ((*read)[1].vertical_align, 2);
  EXPECT_TRUE((*read)[2].bold && (*read)[2].italic && !(*read)[2].underline);
  EXPECT_EQ((std::u16string{(*read)[2].character, (*read)[3].character}), u"\U0001F600");
  EXPECT_EQ((*read)[3].paragraph, 0);
  EXPECT_EQ((*read)[4].paragraph, 2);
  EXPECT_EQ((*read)[4].font_size, 10.5f);
}

// The letters of a text, and before each that looks otherwise than the last one what is new.
std::string Described(std::string_view markup) {
  std::string text, last_look;
  int paragraph = 0;
  for (const RichCharStyle& now : ReadRichContent(markup).value_or(std::vector<RichCharStyle>())) {
    for (; paragraph < now.paragraph; ++paragraph) text += '|';
    std::string look = "<" + std::string(WideStringToUtf8(now.font_family)) + FloatToChars(now.font_size);
    if (now.bold) look += 'B';
    if (now.italic) look += 'I';
    if (now.underline) look += 'U';
    if (now.line_through) look += 'S';
    if (now.vertical_align != 0) look += now.vertical_align == 1 ? '^' : 'v';
    if (now.text_align == 1) look += '=';
    if (now.color != 0) look += CJXQ_ByteString::Format("#%06x", now.color & 0xFFFFFF);
    look += '>';
    if (look != last_look) text += last_look = look;
    text += static_cast<char>(now.character);
  }
  return text;
}

TEST(RichContent, ReadsTheHabitsOfManyPrograms) {
  const struct {
    const char *markup, *text;
  } cases[] = {
      {"<p>a<b>b<i>c</i></b><u>d<s>e</s></u></p>", "<12>a<12B>b<12BI>c<12U>d<12US>e"},
      {"<p style=\"font-size: 10pt; text-align:center\">a <span style='color: red;text-align:left'>b</span> "
       "c</p>",
       "<10=>a <10=#ff0000>b<10=> c"},
      {"<p><span style=\"background-color:#00ff00;color:#F80\">x<sup>2</sup><sub>i</sub></span></p>",
       "<12#ff8800>x<12^#ff8800>2<12v#ff8800>i"},
      {"\n  <p>one\n    two</p>\n  <p/><p>a<br/>b</p>\n", "<12>one two||a|b"},
      {"<p style=\"font:italic bold 8pt 'Times New Roman',serif\">a<span "
       "style=\"font-weight:normal\">b</span></p>",
       "<Times New Roman8BI>a<Times New Roman8I>b"},
      {"<p>&lt;&amp;&#65;</p>", "<12><&A"},
      {"<p>a<span style='vertical-align:-0.0pt'>b</span><span style='vertical-align:-2pt'>c</span></p>",
       "<12>ab<12v>c"},
  };
  for (const auto& c : cases)
    EXPECT_EQ(Described("<?xml version=\"1.0\"?><body>" + std::string(c.markup) + "</body>"), c.text)
        << c.markup;
  for (const char* wrong : {"", "<html><body><p>a</p></body></html>", "plain"})
    EXPECT_FALSE(ReadRichContent(wrong)) << wrong;
}

TEST(RichText, TakesLittleRoomHoweverLongTheStyleAroundItsWords) {
  std::string markup = "<body><p style=\"";
  for (int i = 0; i < 4000; ++i) markup += "color:red;";
  markup += "\">";
  for (int i = 0; i < 1000; ++i) markup += "<b>x</b>";
  const std::optional<pdf::RichText> rich = pdf::ReadRichText(markup + "</p></body>");
  ASSERT_TRUE(rich);
  EXPECT_EQ(rich->text, std::u16string(1000, u'x'));
  size_t size = 0;
  for (const std::string& style : rich->styles) size += style.size();
  EXPECT_LT(size, 10'000'000);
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

}  // namespace
