/*
 * Checks that copied content survives the way to the clipboard and back: the offsets in HTML
 * headers, the HTML of styled words, the choice between HTML and RTF, and the XML of notes. Most
 * tests build words from runs with WordsOfRichText, write them out, and examine the result or read
 * it back. Words carry indexes into a font map, so writing, reading and comparing within a test
 * share the one map of its Fonts object. Damaged XML has to be refused as a whole.
 */
#include <gtest/gtest.h>

#include "base/utf8.h"
#include "editors/clipboard/clipboard_data.h"
#include "editors/clipboard/html_envelope.h"
#include "editors/clipboard/rich_paste.h"
#include "editors/clipboard/section_xml.h"
#include "editors/clipboard/words_html.h"
#include "editors/html_paste/html_reader.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "testing/pdf_builder.h"
#include "testing/test_document.h"

namespace {

std::string OnePage() {
  test::PdfBuilder pdf;
  pdf.AddPage("", "");
  return pdf.Build();
}

// The map is built from the document, so the document must stay the first member: members are
// built in the order of their declaration and destroyed in reverse.
struct Fonts {
  test::TestDocument document{OnePage()};
  CPWL_FontMap map{*document};
};

// What the header's offsets cut out.
std::string FragmentOf(const std::string& html) {
  // Reads the ten digits after a name as a decimal number, so leading zeros do no harm. The
  // offsets count bytes, which is why callers pass UTF-8 and not the UTF-16 text that the builders
  // return.
  const auto offset = [&](std::string_view name) {
    return std::stoul(html.substr(html.find(name) + name.size(), 10));
  };
  // The two outer offsets are checked on each call: the HTML starts right at its root tag and ends
  // with the last byte of the text.
  EXPECT_EQ(html.substr(offset("StartHTML:"), 6), "<html>");
  EXPECT_EQ(offset("EndHTML:"), html.size());
  return html.substr(offset("StartFragment:"), offset("EndFragment:") - offset("StartFragment:"));
}

TEST(HtmlEnvelope, TheOffsetsCutOutTheFragment) {
  // Characters beyond ASCII make units and bytes differ: the fragment has 11 UTF-16 units but 16
  // UTF-8 bytes, and the head 14 units but 15 bytes. Offsets counted in units would cut at the
  // wrong places.
  const std::u16string fragment = u"<b>宋体 é</b>", head = u"<head>ü</head>";
  const std::string expected = Utf16ToUtf8String(fragment);
  EXPECT_EQ(FragmentOf(Utf16ToUtf8String(BuildHtmlClipboardText(head, fragment))), expected);
  EXPECT_EQ(FragmentOf(Utf16ToUtf8String(WrapSectionHtmlFragment(fragment))), expected);
  // This builder counts the line breaks around the fragment as part of it, unlike the two above.
  EXPECT_EQ(FragmentOf(Utf16ToUtf8String(CopyHtmlToClipboardFormat(head, fragment))),
            "\r\n" + expected + "\r\n");
  // Half a surrogate pair has no UTF-8 form and is dropped. The offsets must be those of the text
  // without it.
  EXPECT_EQ(FragmentOf(Utf16ToUtf8String(WrapSectionHtmlFragment(u"a\xD800"))), "a");

  // With nothing to copy, the fragment is just its two line breaks: 147 - 143 = 4 bytes. The text
  // is plain ASCII here, so its 183 units are also its bytes.
  const std::u16string empty = CopyHtmlToClipboardFormat(u"", u"");
  EXPECT_EQ(empty.size(), 183u);
  EXPECT_NE(empty.find(u"StartFragment:0000000143\r\nEndFragment:0000000147\r\n"), empty.npos);
}

TEST(CopiedHtml, ComesBackWithItsTextAndLooks) {
  Fonts fonts;
  // The texts are chosen to break a careless writer or reader: markup characters, quotes, a blank
  // at the end, two blanks in a row, and a literal "&lt;" that must not come back as "<".
  const std::vector<HtmlRun> runs = {
      {.font_family = u"Liberation Serif",
       .color = 0xFFC9211E,
       .font_size = 10.5f,
       .bold = true,
       .text = u"a <b> & "},
      {.font_family = u"Liberation Sans",
       .highlight_color = 0xFFFFFF00,
       .italic = true,
       .underline = true,
       .line_through = true,
       .text = u"\"two  blanks\""},
      {.font_family = u"Liberation Sans", .superscript = true, .text = u"&lt;"},
  };
  const std::vector<CJXQPVT_Word> words = editors::WordsOfRichText({.runs = runs}, {}, fonts.map);
  for (const bool all_looks : {true, false}) {
    const std::u16string html =
        all_looks ? editors::TextCopyHtml(words, fonts.map) : editors::GetWordsHtml(words, fonts.map);
    const CJXQPDF_HtmlPasteReader reader(html);
    EXPECT_EQ(reader.GetSourceKind(), HtmlSourceKind::SelfGenerated);
    const std::vector<HtmlRun> read = reader.ReadRuns();
    // Stops here if the counts differ, since the loop indexes both lists with the same i.
    ASSERT_EQ(read.size(), runs.size());
    for (size_t i = 0; i < runs.size(); ++i) {
      SCOPED_TRACE(i);
      EXPECT_EQ(read[i].text, runs[i].text);
      EXPECT_EQ(read[i].font_family, runs[i].font_family);
      EXPECT_EQ(read[i].color, runs[i].color);
      EXPECT_EQ(read[i].font_size, runs[i].font_size);
      EXPECT_EQ(read[i].bold, runs[i].bold);
      EXPECT_EQ(read[i].italic, runs[i].italic);
      // The looks below are asked only of TextCopyHtml; for GetWordsHtml the test leaves them
      // open.
      if (!all_looks) continue;
      EXPECT_EQ(read[i].highlight_color, runs[i].highlight_color);
      EXPECT_EQ(read[i].underline, runs[i].underline);
      EXPECT_EQ(read[i].line_through, runs[i].line_through);
      EXPECT_EQ(read[i].superscript, runs[i].superscript);
    }
  }
}

TEST(CopiedHtml, ParagraphsAreWholeWhereverTheirLinesEnd) {
  Fonts fonts;
  std::vector<CJXQPVT_Word> words =
      editors::WordsOfRichText({.runs = {{.font_size = 12, .text = u"a bc"}}}, {}, fonts.map);
  // The words are "a", a blank, "b" and "c". The blank is smaller than its neighbours, "b" starts
  // a new line of the same paragraph, and "c" starts a new paragraph. Only the last of these may
  // split the text.
  words[0].props.on_page = {.line_width = 50, .began_last_line = true};
  words[1].props.font_size = 4;  // joins two lines
  words[2].props.laid_out.line = 1;
  words[3].props.laid_out.section = 1;
  const std::u16string html = editors::GetWordsHtml(words, fonts.map);
  EXPECT_NE(html.find(u">a b<"), html.npos);
  // The second paragraph has to open right after the first one closes; 6 is the length of
  // "</div>".
  EXPECT_EQ(html.find(u"<div>", html.find(u"<div>") + 1), html.find(u"</div>") + 6);
}

// A document names its fonts as it likes.
TEST(CopiedHtml, BlanksBetweenStylesAreOrdinaryOnes) {
  Fonts fonts;
  const std::vector<CJXQPVT_Word> words =
      editors::WordsOfRichText({.runs = {{.font_size = 9, .text = u" Here is "},
                                         {.font_size = 12, .text = u"bold"},
                                         {.font_size = 9, .text = u" text "},
                                         {.font_size = 12, .text = u" b"}}},
                               {}, fonts.map);
  const std::u16string html = editors::GetWordsHtml(words, fonts.map);
  // HTML drops a blank at the start of a paragraph and merges neighbouring ones, so these become
  // U+00A0. The one before "Here" starts the text, and the one before the last "b" follows the
  // blank that ends " text ". The blanks around "text" touch letters on their other side and stay
  // ordinary.
  for (const char16_t* part : {u">\u00A0Here is <", u">bold<", u"> text <", u">\u00A0b<"})
    EXPECT_NE(html.find(part), html.npos) << Utf16ToUtf8String(part);
}

TEST(CopiedHtml, AFontsNameIsNoMarkup) {
  for (const char16_t* name : {u"\"><img src=x>", u"';background:url(http://x)", u"</font><script>"}) {
    // The name ends up inside a style attribute, so it must keep no character that could end the
    // value, the attribute or the tag.
    const std::u16string style = editors::StyleFontName(name);
    EXPECT_EQ(style.find_first_of(u"\"'<>;:()"), style.npos) << Utf16ToUtf8String(name);
  }
}

TEST(RichPaste, HtmlGoesBeforeRtf) {
  Fonts fonts;
  const std::u16string html = u"<html><body><b>h</b></body></html>";
  const std::string rtf = "{\\rtf1\\ansi{\\b r}\\par s}";
  struct Case {
    const char* what;
    std::u16string html;
    std::string rtf;
    editors::PasteFormat format;
    std::u16string text;
  };
  // The third case matters most: HTML is present but yields no text, so the RTF has to be used
  // instead of pasting nothing. The paragraph break of the RTF arrives as a single line feed.
  const Case cases[] = {{"both", html, rtf, editors::PasteFormat::Html, u"h"},
                        {"RTF", u"", rtf, editors::PasteFormat::Rtf, u"r\ns"},
                        {"HTML that says nothing", u"<html></html>", rtf, editors::PasteFormat::Rtf, u"r\ns"},
                        {"neither", u"", "", editors::PasteFormat::None, u""}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    const editors::RichText text = editors::ReadRichText(c.html, c.rtf);
    EXPECT_EQ(text.format, c.format);
    std::u16string all;
    for (const CJXQPVT_Word& word : editors::WordsOfRichText(text, {}, fonts.map)) all += word.character;
    EXPECT_EQ(all, c.text);
  }
}

TEST(RichPaste, EachCharacterGetsAFontThatHasIt) {
  Fonts fonts;
  const editors::RichText text{
      .runs = {{.font_family = u"Liberation Sans", .color = 0x00102030, .text = u"aΩ中\t\u00A0\U0010FFFF"}}};
  const std::vector<CJXQPVT_Word> words = editors::WordsOfRichText(text, {}, fonts.map);
  // Six characters go in and five words come out, because a character without any font is left out
  // rather than shown as a wrong glyph.
  ASSERT_EQ(words.size(), 5u);  // nobody has the last one
  EXPECT_NE(words[0].font_index, words[2].font_index);
  for (const CJXQPVT_Word& word : words) {
    EXPECT_TRUE(fonts.map.CoversChar(word.font_index, word.character));
    // The run's color has an alpha of 0, which would make the text invisible; the words get it
    // fully opaque.
    EXPECT_EQ(word.props.fill_color, 0xFF102030);
  }
  // The tab and the no-break space both become ordinary blanks.
  EXPECT_EQ(words[3].character, u' ');
  EXPECT_EQ(words[4].character, u' ');
}

// They are in Chinese fonts too, as wide as an ideograph.
TEST(RichPaste, QuotesAndDotsKeepTheFontOfTheirText) {
  Fonts fonts;
  const editors::RichText text{
      .runs = {{.font_family = u"Liberation Serif", .text = u"\u201Cdon\u2019t\u201D\u2026"}}};
  const std::vector<CJXQPVT_Word> words = editors::WordsOfRichText(text, {}, fonts.map);
  ASSERT_EQ(words.size(), 8u);
  // All words are compared with the "d" of "don't", a letter that the requested font surely has.
  for (const CJXQPVT_Word& word : words) EXPECT_EQ(word.font_index, words[1].font_index);
}

TEST(SectionXml, NotesKeepTheirTextAndLook) {
  Fonts fonts;
  SectionClipRecord note{
      .rect = {10, 110.25f, 20, 60}, .kind = SectionClipRecord::Kind::Note, .intent = "FreeText"};
  note.content.words = editors::WordsOfRichText(
      {.runs =
           {{.font_family = u"Liberation Sans", .color = 0xFF00FF00, .font_size = 9.5f, .text = u" a  <b>&"},
            {.font_family = u"Liberation Serif", .text = u"c "}}},
      {}, fonts.map);
  note.content.paragraphs = {{.alignment = pdf::TextAlignment::Right}};
  note.content.lines = {{.indent = 2.5f}};
  note.properties = {.flags = 0x5F,
                     .border_width = 1.5f,
                     .dash = {3, 2},
                     .text_color = 0x123456,
                     .opacity = 128,
                     .font_name = u"\"><img>",
                     .font_size = 10.5f,
                     .arrow_point = {-1.25f, 4}};
  const std::string xml = WriteSectionClipXml({&note, 1}, fonts.map);
  const std::optional<SectionClipRecord> read = ReadSectionClipXml(xml, fonts.map);
  ASSERT_TRUE(read) << xml;
  EXPECT_EQ(read->properties, note.properties);
  EXPECT_EQ(read->intent, note.intent);
  // Only the size of the rectangle is kept: 110.25 - 10 = 100.25 wide and 60 - 20 = 40 high. It
  // comes back with a corner at the origin, and its place is up to whoever pastes it.
  EXPECT_EQ(read->rect, (CJXQ_FloatRect{0, 100.25f, -40, 0}));
  EXPECT_EQ(read->content.paragraphs, note.content.paragraphs);
  EXPECT_EQ(read->content.lines, note.content.lines);
  ASSERT_EQ(read->content.words.size(), note.content.words.size() + 2);  // and the line's end
  for (size_t i = 0; i < note.content.words.size(); ++i) {
    EXPECT_EQ(read->content.words[i].character, note.content.words[i].character);
    EXPECT_EQ(read->content.words[i].font_index, note.content.words[i].font_index);
    EXPECT_EQ(read->content.words[i].props.font_size, note.content.words[i].props.font_size);
    // Colors are stored without alpha, which comes from the note's opacity instead: 128 is 0x80,
    // so 0xFF00FF00 returns as 0x8000FF00.
    EXPECT_EQ(read->content.words[i].props.fill_color,
              (note.content.words[i].props.fill_color & 0xFFFFFF) | 0x80000000);
  }

  // Expects the text to be there before replacing it. Otherwise a change in the writer would leave
  // a case undamaged without a clear message.
  const auto damaged = [&](std::string_view from, std::string_view to) {
    std::string text = xml;
    const size_t at = text.find(from);
    EXPECT_NE(at, text.npos) << from;
    return text.replace(at, from.size(), to);
  };
  // Elements nested this deep must be refused without using up the stack.
  std::string deep = "<data>";
  for (int i = 0; i < 100'000; ++i) deep += "<Annot>";
  for (const std::string& bad :
       {damaged("width=\"100.25\"", "width=\"1e38\""), damaged("width=\"100.25\"", "width=\"nan\""),
        damaged("opacity=\"128\"", ""), damaged("fontsize=\"9.5\"", "fontsize=\"x\""),
        damaged("<data", "<other"), xml.substr(0, xml.size() / 2), deep, std::string()}) {
    EXPECT_FALSE(ReadSectionClipXml(bad, fonts.map)) << bad.substr(0, 1000);
  }
}

// "|" stands for a line's end, "/" for a paragraph's.
TEST(SectionXml, ParagraphsStayApart) {
  Fonts fonts;
  // A break is two units, and its first one tells the kind: "\n\r" ends a line, "\r\n" a
  // paragraph.
  const auto text_of = [](const std::vector<CJXQPVT_Word>& words) {
    std::string text;
    for (size_t i = 0; i < words.size(); ++i) {
      const char16_t unit = words[i].character;
      const bool is_break = unit == u'\n' || unit == u'\r';
      text += is_break ? (unit == u'\n' ? '|' : '/') : static_cast<char>(unit);
      if (is_break) ++i;  // its other half
    }
    return text;
  };
  SectionClipRecord note{.kind = SectionClipRecord::Kind::Note};
  for (const char16_t unit : std::u16string_view(u"a\n\rb\n\r\r\n\n\r\r\nc")) {
    note.content.words.push_back({.character = unit, .code_point = unit});
    note.content.words.back().props.font_size = 10;
  }
  // The text has two paragraph ends and so three paragraphs, the middle one with an empty line.
  // Reading adds a line's end after "c", which is why the expected text has one more "|" than the
  // input.
  note.content.paragraphs.resize(3);
  const std::string xml = WriteSectionClipXml({&note, 1}, fonts.map);
  const std::optional<SectionClipRecord> read = ReadSectionClipXml(xml, fonts.map);
  ASSERT_TRUE(read) << xml;
  EXPECT_EQ(text_of(read->content.words), "a|b|/|/c|");

  // As other programs write it.
  const std::string line = "<line><words fontname=\"A\" color=\"0\" fontsize=\"9\">a</words></line>";
  // The number of alignments tells whether lines belong together: two lines with two items are two
  // paragraphs, two lines with one item are one.
  for (const auto& [alignments, text] :
       {std::pair("<item>0</item><item>0</item>", "a|/a|"), std::pair("<item>0</item>", "a|a|")}) {
    const auto foreign = ReadSectionClipXml(
        "<data><Annot><lines>" + line + line + "</lines><align>" + alignments + "</align></Annot></data>",
        fonts.map);
    ASSERT_TRUE(foreign);
    EXPECT_EQ(text_of(foreign->content.words), text);
  }
}

}  // namespace
