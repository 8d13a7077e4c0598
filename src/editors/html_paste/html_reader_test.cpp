/*
 * Checks the reader of pasted HTML from the outside: small pages go in, and the runs and items
 * that come out are compared. Page builds the document, TextOf joins the runs to plain text, and
 * Show writes them in a compact form that tells where a run ends and how it looks. Several tests
 * go through a table of cases and print the input that failed. The last test feeds in huge and
 * badly nested pages; there the point is that reading ends and gives no table, not what the text
 * is.
 */
#include "editors/html_paste/html_reader.h"

#include <gtest/gtest.h>

#include "base/utf8.h"

namespace {

// Body and head go in as they are, so a test can leave tags open and have the parser close them.
std::u16string Page(std::u16string_view body, std::u16string_view head = u"") {
  return u"<html><head>" + std::u16string(head) + u"</head><body>" + std::u16string(body) + u"</body></html>";
}

// Each run between bars, behind the letters of its style.
std::string Show(const std::vector<HtmlRun>& runs) {
  std::string shown;
  // The letters come in this fixed order, however the tags are nested: d within s and then u shows
  // as "us|d". A plain run has just the bar.
  for (const HtmlRun& run : runs) {
    if (run.bold) shown += 'b';
    if (run.italic) shown += 'i';
    if (run.underline) shown += 'u';
    if (run.line_through) shown += 's';
    if (run.superscript) shown += '^';
    if (run.subscript) shown += '_';
    if (run.highlight_color) shown += 'h';
    shown += "|" + Utf16ToUtf8String(run.text);
  }
  return shown;
}
std::string TextOf(std::u16string_view body) {
  std::string text;
  // Nothing is put between the runs, so the line ends and blanks that a case expects have to be in
  // the runs themselves.
  for (const HtmlRun& run : CJXQPDF_HtmlPasteReader(Page(body)).ReadRuns())
    text += Utf16ToUtf8String(run.text);
  return text;
}

TEST(HtmlReader, TextHasTheLinesAndBlanksOfThePage) {
  struct Case {
    const char16_t* body;
    const char* text;
  };
  // Each cell gives a blank, but the one behind a row's last cell is gone: "h k", not "h k ". A br
  // at the end of a paragraph adds no second line end, while a paragraph with nothing but a br is
  // an empty line, hence "a\n\nb". Letters run on from z for 26 to aa for 27.
  const Case cases[] = {
      {u"bare text", "bare text"},
      {u"<p>a</p><p>b</p>", "a\nb"},
      {u"<p>a<br></p>\r\n<p><br></p>\n<p>b</p>", "a\n\nb"},
      {u"a<br>b<br><br>c<br>", "a\nb\n\nc"},
      {u"<h1>\n  Title</h1>text behind <b>two</b> <i>words</i>", "Title\ntext behind two words"},
      {u"<ul><li>one<li>two<ol><li>inner</ol></ul>", "• one\n• two\n1. inner"},
      {u"<ol start=9><li><p>nine</p><li><b>ten</b></ol>", "9. nine\n10. ten"},
      {u"<ul style='list-style: none'><li>one</ul><ul><li></ul>two", "one\ntwo"},
      {u"<ul style='list-style: outside none none'><li>one</ul>", "one"},
      {u"<ol type=a start=26><li>z<li>aa</ol><ol type=I><li>one<li value=9>nine</ol>",
       "z. z\naa. aa\nI. one\nIX. nine"},
      {u"<ol><li>1<li style='list-style-type:upper-alpha'>B</ol>", "1. 1\nB. B"},
      {u"lines\r\nof the\n\tsource ", "lines of the source"},
      {u"two&nbsp; blanks &amp; &lt;b&gt;", "two  blanks & <b>"},
      {u"<pre>a\n  b</pre>", "a\n  b"},
      {u"<span style=\"mso-spacerun:'yes'\">x  y</span>", "x  y"},
      {u"<table><caption>T</caption><thead><tr><th>h<th>k</thead><tr><td>1<td>2</table>end",
       "T\nh k\n1 2\nend"},
      {u"<style>p{}</style><script>x()</script>seen<!-- not --><![if !x]>too<![endif]>", "seentoo"},
      {u"<svg><text>drawn</text></svg><x-own>unknown</x-own>", "unknown"},
  };
  for (const Case& c : cases) EXPECT_EQ(TextOf(c.body), c.text) << Utf16ToUtf8String(c.body);
}

TEST(HtmlReader, StylesComeFromTagsRulesAndAttributes) {
  const std::u16string html = Page(
      u"<p class=x>a<b>b</b></p><em>c</em><s><u>d</u></s><sup>2</sup>"
      u"<span style='font-size:16px;font-weight:normal' class=x>e</span>"
      u"<font color=#c9211e face='A &amp; B' size=5>f</font><span "
      u"style='background:#ff0;color:Nonsense'>g</span>",
      u"<style><!-- @page { size: 1in }\n p.x, .y { font: ignored; color:red; font-family:\"Some Serif\", "
      u"serif }"
      u" .x { font-size: 9pt; font-weight: 700 } td p { color: blue } --></style>");
  const std::vector<HtmlRun> runs = CJXQPDF_HtmlPasteReader(html).ReadRuns();
  // The line end before c is a run of its own and already has the italics of the text behind it,
  // so c is runs[3] and e is runs[6]. The runs of a and b look alike but stay two.
  EXPECT_EQ(Show(runs), "b|ab|bi|\ni|cus|d^|2|e|fh|g");
  // Red comes from p.x, the size from .x. The rules for @page and "td p" are passed over, and so
  // is the property "font".
  EXPECT_EQ(runs[0].color, 0xFFFF0000);
  EXPECT_EQ(runs[0].font_family, u"Some Serif");
  EXPECT_EQ(runs[0].font_size, 9);
  // The style attribute beats the size and the weight of .x. A pixel counts about 0.752 points: 16
  // * 0.752 = 12.03.
  EXPECT_NEAR(runs[6].font_size, 12.03, 0.01);
  EXPECT_EQ(runs[7].color, 0xFFC9211E);
  EXPECT_EQ(runs[7].font_family, u"A & B");
  EXPECT_EQ(runs[7].font_size, 18);
  // A colour that cannot be read leaves that of the parent, here black.
  EXPECT_EQ(runs[8].color, 0xFF000000);
}

TEST(HtmlReader, SizesAreThoseThatAWebPageShows) {
  struct Case {
    const char16_t* body;
    float size;
  };
  // Text starts at 12 points, so 1.5em is 18. Percent and em count from the parent, but rem from
  // the start: 1.25 * 12 = 15, though the parent has 24. In the last case 2em counts from the
  // parent's 12 too, not from the 6 that the class has just set.
  const Case cases[] = {
      {u"<p style='font-size:1.5em'>x", 18},
      {u"<p style='font-size:85%'>x", 10.2f},
      {u"<p style='font-size:20pt'><b style='font-size:50%'>x", 10},
      {u"<p style='font-size:2em'><b style='font-size:1.25rem'>x", 15},
      {u"<p class=half style='font-size:2em'>x", 24},  // the last one holds
  };
  for (const Case& c : cases) {
    const std::u16string page = Page(c.body, u"<style>.half{font-size:50%}</style>");
    // With at(0), a page that gives no runs fails the test instead of reading past the end.
    EXPECT_NEAR(CJXQPDF_HtmlPasteReader(page).ReadRuns().at(0).font_size, c.size, 0.01)
        << Utf16ToUtf8String(c.body);
  }
}

TEST(HtmlReader, SeeThroughGroundsAreMixedWithThePaper) {
  // Black at 0.2 on white leaves 255 * 0.8 = 204, which is 0xCC. What comes out as white counts as
  // no highlight, however it was written.
  const std::pair<const char16_t*, std::optional<uint32_t>> cases[] = {
      {u"rgba(0, 0, 0, 0.2)", 0xFFCCCCCC},
      {u"rgba(255, 0, 0, 1)", 0xFFFF0000},
      {u"rgba(255, 255, 255, 0.5)", std::nullopt},
      {u"rgba(0, 0, 0, 0)", std::nullopt},
      {u"#f4f4f4", 0xFFF4F4F4},
      {u"white", std::nullopt},
  };
  for (const auto& [ground, shown] : cases) {
    const std::u16string page = Page(u"<b style='background-color:" + std::u16string(ground) + u"'>x</b>");
    EXPECT_EQ(CJXQPDF_HtmlPasteReader(page).ReadRuns().at(0).highlight_color, shown)
        << Utf16ToUtf8String(ground);
  }
}

TEST(HtmlReader, KnowsWhoHasWrittenIt) {
  struct Case {
    const char* html;
    HtmlSourceKind kind;
  };
  // Two cases have a SourceURL line in front. The class in the style sheet outweighs that line, so
  // the second one is no plain web page.
  const Case cases[] = {
      {"<head><meta name=ProgId content=ZelvoPDF><meta name=Generator content=\"tolvane zelvopdf\"></head>",
       HtmlSourceKind::SelfGenerated},
      {"<meta name=Generator content=\"Microsoft Word 15\"></head>", HtmlSourceKind::Word},
      {"<meta name=Generator content=\"Microsoft PowerPoint 15\"></head>", HtmlSourceKind::PowerPoint15},
      {"<meta name=Generator content=\"Microsoft PowerPoint 14\"></head>", HtmlSourceKind::PowerPoint},
      {"SourceURL:http://a/b.html\r\n<html>", HtmlSourceKind::WebPage},
      {"SourceURL:http://a/b\r\n<html><style>.zxj1{}</style>", HtmlSourceKind::ZxjDocument},
      {"<html><body>", HtmlSourceKind::Unknown},
  };
  for (const Case& c : cases) EXPECT_EQ(editors::DetectHtmlSource(c.html), c.kind) << c.html;
}

TEST(HtmlReader, TablesKeepTheirCellsSpansAndLooks) {
  const std::u16string html = Page(
      u"x<table border=1><col width=133><col width=66.5>"
      u"<thead><tr height=40><th colspan=2>Head</th></tr></thead>"
      u"<tr><td rowspan=9 bgcolor='#00ff00' style='border-top:none;border-left:2pt solid #0000ff'>"
      u"<p align=right>tall<p>low</td><td class=c valign=top>b</td></tr><tr><td "
      u"width='50%'>c</td></tr></table>y",
      u"<style>.c{background:yellow;border:3pt dashed rgb(1, 2, 3);font-size:20pt}</style>");
  const std::vector<HtmlPasteItem> items = CJXQPDF_HtmlPasteReader(html).ReadItems(612);
  ASSERT_EQ(items.size(), 4u);  // the line end behind the table is a run of its own
  const auto* const table = std::get_if<HtmlTable>(&items[1]);
  ASSERT_TRUE(table);
  ASSERT_EQ(table->rows.size(), 3u);
  // Pixels become points at about 0.752 each: a width of 133 gives 100, a height of 40 gives
  // 30.08.
  EXPECT_NEAR(table->column_widths.at(0), 100, 0.01);
  EXPECT_NEAR(table->row_heights.at(0), 30.08, 0.01);
  // A row holds only the cells that start in it. The tall cell reaches down into the last row, so
  // c is at index 0 there although it stands in the second column.
  const HtmlCell &head = table->rows[0][0], &tall = table->rows[1][0], &b = table->rows[1][1],
                 &c = table->rows[2][0];
  EXPECT_EQ(head.col_span, 2);
  EXPECT_EQ(Show(head.text_items), "b|Head");
  // Nine rows are asked for, but only two are left in the table.
  EXPECT_EQ(tall.row_span, 2);
  EXPECT_EQ(tall.background, 0xFF00FF00);
  EXPECT_EQ(tall.h_align, HtmlHAlign::Right);
  EXPECT_EQ(Show(tall.text_items), "|tall|\n|low");
  // The table's border=1 gives a cell the default border on the sides it says nothing about, such
  // as the right one here; "none" takes the top one away.
  EXPECT_FALSE(tall.borders.top.is_set);
  EXPECT_EQ(tall.borders.left, (HtmlBorder{.color = 0xFF0000FF, .width = 2, .is_set = true}));
  EXPECT_EQ(tall.borders.right, (HtmlBorder{.is_set = true}));
  EXPECT_EQ(b.background, 0xFFFFFF00);
  EXPECT_EQ(b.borders.top, (HtmlBorder{.color = 0xFF010203, .width = 3, .is_set = true}));
  EXPECT_EQ(b.v_align, HtmlVAlign::Top);
  EXPECT_EQ(b.text_items.at(0).font_size, 20);
  EXPECT_NEAR(c.rect.right, -192.48, 0.01);
  // This cell names no size. It gets 10.5, not the 12 that sizes in em count from outside of
  // tables.
  EXPECT_EQ(c.text_items.at(0).font_size, 10.5f);
}

TEST(HtmlReader, PicturesOfOtherPlacesAreOnlyNamed) {
  const auto items =
      CJXQPDF_HtmlPasteReader(Page(u"a<img src='data:image/png;base64,AAAA'><img src='file:///etc/passwd'>b"))
          .ReadItems(612);
  // Must stop the test on a mismatch, as the lines below index the items.
  ASSERT_EQ(items.size(), 4u);
  const auto &embedded = std::get<HtmlImage>(items[1]), &other = std::get<HtmlImage>(items[2]);
  EXPECT_TRUE(embedded.is_embedded);
  EXPECT_EQ(embedded.source, "AAAA");
  EXPECT_FALSE(other.is_embedded);
  EXPECT_EQ(other.width, 100);
}

TEST(HtmlReader, HostileTextEndsSoon) {
  const auto repeat = [](std::u16string_view part, int times) {
    std::u16string text;
    for (int i = 0; i < times; ++i) text += part;
    return text;
  };
  std::u16string fonts;
  // From '0', which is 48, up to 499 these are 452 tags. Their sizes differ because HTML reopens
  // formatting that is still open in each new paragraph, but at most three elements that are
  // alike. Reopened 200,000 times, they would make some 90 million elements.
  for (char16_t c = u'0'; c < 500; ++c) fonts += u"<font size=" + std::u16string(1, c) + u">";
  const struct {
    const char* what;
    std::u16string body;
  } cases[] = {
      {"nested", repeat(u"<div>", 400'000)},
      {"nested, with end tags of others", repeat(u"<div></x>", 200'000)},
      {"nested across", repeat(u"<b><div></b>", 200'000)},
      {"open styles for each paragraph", u"<p>" + fonts + repeat(u"</p><p>x", 200'000)},
      {"nothing but text", repeat(u"text ", 500'000)},
      {"tables without end", repeat(u"<table><tr><td>", 100'000)},
      {"cells", u"<table>" + repeat(u"<tr><td colspan=2147483647 rowspan=2147483647>x", 100'000)},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const CJXQPDF_HtmlPasteReader reader(Page(c.body));
    reader.ReadRuns();
    // Most of these bodies have no table at all. Those that do nest too deep or have too many
    // cells, and must not come out as tables either.
    for (const HtmlPasteItem& item : reader.ReadItems(612))
      EXPECT_FALSE(std::holds_alternative<HtmlTable>(item));
  }
  // Without a document there is nothing to walk; the call only has to return.
  CJXQPDF_HtmlPasteReader(u"no page").ReadRuns();
}

}  // namespace
