/*
 * Builds small forms from markup and checks how their text is read, broken into lines, edited and
 * given room. Text of a draw or field becomes a `ShownText`, which `TextLayout` turns into a box
 * of lines and pieces, and the tests compare these with fixed places. `TypedTextBox` and
 * `FieldMeasure` are tested on the same ground: the one adds a caret, the other the sizes of a
 * field and its parts. Many expected numbers rest on the letter widths of Arial at 10pt, so
 * another font or size would change them.
 */
#include "xfa/text/text_layout.h"

#include <gtest/gtest.h>

#include <cmath>

#include "pdf/core/objects/document.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "testing/test_form.h"
#include "xfa/text/field_parts.h"
#include "xfa/text/typed_text.h"

namespace {

struct TextOfForm {
  explicit TextOfForm(const std::string& content)
      : form("<subform name='f'><draw name='d'>" + content + "</draw></subform>"),
        draw(*form.CopyTemplate().FindChildByName(u"f")->FindChildByName(u"d")) {}

  // Members are built in the order of their declaration: `draw` is found through `form`, and
  // `fonts` takes `pdf`. Neither may move in front of what it is built from.
  test::TestForm form;
  CXFA_Node& draw;
  CJXQPDF_Document pdf;
  CPWL_FontMap fonts{pdf};
};

TEST(ShownText, RichTextKeepsItsLooksAndBlanks) {
  // Blanks and line breaks in the markup shrink to one blank, so the two blanks behind "Two"
  // become one and "bold\n words" becomes "bold words". The span with `xfa-spacerun` keeps both of
  // its blanks.
  TextOfForm text(
      "<font typeface='Arial' size='10pt'/><para hAlign='right' lineHeight='14pt'/><value><exData "
      "contentType='text/html'><body xmlns='http://www.w3.org/1999/xhtml'><p>Two  <b>bold\n words</b><span "
      "style='xfa-spacerun:yes'>  </span></p><p "
      "style='text-align:center;font-size:50%'>small<br/>lines</p></body>"
      "</exData></value>");
  const xfa::ShownText shown = xfa::ReadShownText(text.draw);
  ASSERT_EQ(shown.paragraphs.size(), 2u);
  // A "!" closes each bold span and a "|" each other one, so the string shows where spans end as
  // well as how they look.
  std::string first;
  for (const xfa::TextSpan& span : shown.paragraphs[0].spans)
    first += std::string(span.text.UTF8Encode()) + (span.look.bold ? "!" : "|");
  EXPECT_EQ(first, "Two |bold words!  |");
  // The first paragraph has no style of its own and takes the alignment from the draw's `para`.
  // The second one's style goes before it.
  EXPECT_EQ(shown.paragraphs[0].alignment, XfaEnum::kRight);
  EXPECT_EQ(shown.paragraphs[1].alignment, XfaEnum::kCenter);
  // The 50% counts from the draw's font size: half of 10pt is 5.
  EXPECT_EQ(shown.paragraphs[1].spans.back().look.size, 5);

  const xfa::TextBox box = xfa::TextLayout(text.fonts).Layout(shown, 500.0f);
  // One line comes from the first paragraph and two from the second, which holds a line break.
  ASSERT_EQ(box.lines.size(), 3u);
  // The line height of 14pt holds for the small text too: 3 * 14 = 42.
  EXPECT_EQ(box.height, 42);
}

TEST(ShownText, ShowsAFieldsValueWithoutTextAroundIt) {
  // The span is empty and names the field by its id, so the text has to come from the value of
  // that field. A paragraph with nothing but such a span must not count as empty.
  test::TestForm form(
      "<subform name='f'><draw name='d'><value><exData contentType='text/html'><body "
      "xmlns='http://www.w3.org/1999/xhtml' xmlns:xfa='http://www.xfa.org/schema/xfa-data/1.0/'><p><span "
      "xfa:embed='#year'/></p></body></exData></value></draw>"
      "<field name='y' id='year'><value><text>2024</text></value></field></subform>");
  const CXFA_Node& draw = *form.CopyTemplate().FindChildByName(u"f")->FindChildByName(u"d");
  const xfa::ShownText shown = xfa::ReadShownText(draw);
  // Stops the test here if nothing was read, as the next line takes the first paragraph and its
  // last span.
  ASSERT_FALSE(shown.IsEmpty());
  EXPECT_EQ(shown.paragraphs[0].spans.back().text, u"2024");
}

TEST(ShownText, HighLettersAreLargeAndNarrow) {
  TextOfForm text("<font size='10pt' fontVerticalScale='200%' fontHorizontalScale='80%'/>");
  const xfa::CharLook look = xfa::MakeShownText(text.draw, u"a").paragraphs[0].spans[0].look;
  // The vertical scale goes into the font size, 10 * 200% = 20. That also doubles the width, so
  // the horizontal scale makes up for it: 80% / 200% = 40%.
  EXPECT_EQ(look.size, 20);
  EXPECT_EQ(look.horizontal_scale, 40);
}

TEST(TextLayout, BreaksLinesWhereTheWidthEnds) {
  TextOfForm text("<font typeface='Arial' size='10pt'/>");
  xfa::TextLayout layout(text.fonts);
  const xfa::ShownText shown = xfa::MakeShownText(text.draw, u"The quick brown fox jumps over the lazy dog");
  // Without a width no line is broken, so this is the width of the whole sentence. The next layout
  // takes a share of it, which keeps the test from depending on exact letter widths.
  const float whole = layout.Layout(shown, std::nullopt).width;
  EXPECT_NEAR(whole, 200, 20);
  // At about 120 of 200, "The quick brown fox" fits on the first line and "jumps" has to begin the
  // second. Two lines of 12 each make the height of 24.
  const xfa::TextBox halves = layout.Layout(shown, whole * 0.6f);
  ASSERT_EQ(halves.lines.size(), 2u);
  EXPECT_EQ(halves.height, 24);
  EXPECT_EQ(halves.lines[1].pieces[0].text.substr(0, 5), u"jumps");
}

// Each line's pieces, with their places where these are not 0.
std::string Describe(const xfa::TextBox& box) {
  std::string text;
  for (const xfa::TextLineBox& line : box.lines) {
    // Comparing addresses tells the first line, and below the first piece, without a counter.
    // Lines are parted by "|" and pieces by a blank.
    text += &line == &box.lines[0] ? "" : "|";
    for (const xfa::TextPiece& piece : line.pieces) {
      // Places are rounded to whole points, so a piece at 8.6 reads "@9". One that rounds to 0 or
      // less gets no mark.
      const long x = std::lround(piece.x);
      text += &piece == &line.pieces[0] ? "" : " ";
      text += piece.text.UTF8Encode() + (x > 0 ? "@" + std::to_string(x) : "");
    }
  }
  return text;
}

TEST(TextLayout, PutsLinesWhereTheFormShowedThem) {
  struct Case {
    const char* what;
    std::string paragraphs;
    float width;
    const char* lines;
  };
  // A no-break space inside a run of blanks. The first case shows that a line may end behind it
  // all the same.
  const std::string run = "<span style='xfa-spacerun:yes'>\u00A0</span>";
  const std::string tab = "<span style='xfa-tab-count:1'>     </span>";
  // The text with the W's is laid out at two widths: at 96.5 it stays on one line, at 90 it
  // breaks. In the tab case, dots stand at multiples of 10 up to the stop at 40. Blanks at the
  // right end don't count for the alignment: five W's take about 47, so they begin at 100 - 47 =
  // 53. Right-to-left pieces hold their characters in drawing order, so the Hebrew bracket is
  // mirrored and comes first, and the five Arabic letters become four signs, as lam and alef join
  // into one.
  const Case cases[] = {
      {"a run of blanks, where a line may end", "<p>more than" + run + "$98,560</p>", 60,
       "more than |$98,560"},
      {"a line end at the end", "<p>a<br/></p><p><br/></p><p>b</p>", 60, "a||b"},
      {"punctuation stays with its word", "<p>Form W-2G, if any</p>", 45, "Form |W-2G, if |any"},
      {"hardly too wide: letters stood closer together", "<p>WWWWW WWWWW</p>", 96.5, "WWWWW WWWWW"},
      {"too wide", "<p>WWWWW WWWWW</p>", 90, "WWWWW |WWWWW"},
      {"a hanging indent", "<p style='text-indent:-9pt'>more than that</p>", 50, "more than |that@9"},
      {"dots up to a tab stop",
       "<p style='xfa-tab-stops:left leader (dots page 10pt) 40pt'>a" + tab + "b</p>", 60,
       "a .@30 .@20 .@10 b@40"},
      {"blanks at the right end", "<p style='text-align:right'>WWWWW" + run + run + "</p>", 100,
       "WWWWW  @53"},
      {"Hebrew, drawn from the left", "<p>\u05D0\u05D1</p>", 60, "\u05D1\u05D0"},
      {"a bracket that opens behind Hebrew", "<p>\u05D0(</p>", 60, ") \u05D0@3"},
      {"joined Arabic letters", "<p>\u0628\u0644\u0627\u0628\u0628</p>", 60, "\uFE90\uFE91\uFEFC\uFE91"},
      {"a character that the font lacks", "<p>\u25B6</p>", 60, "\u25B6"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    TextOfForm text(
        "<font typeface='Arial' size='10pt'/><value><exData contentType='text/html'><body "
        "xmlns='http://www.w3.org/1999/xhtml'>" +
        c.paragraphs + "</body></exData></value>");
    const xfa::TextBox box = xfa::TextLayout(text.fonts).Layout(xfa::ReadShownText(text.draw), c.width);
    EXPECT_EQ(Describe(box), c.lines);
    // Each piece must name a font that has its first character. This matters for the last case,
    // where the piece can't stay with a font that lacks the sign.
    for (const xfa::TextLineBox& line : box.lines) {
      for (const xfa::TextPiece& piece : line.pieces)
        EXPECT_NE(text.fonts.GetCharCodeInFont(piece.font_index, piece.text[0]), pdf::kNoCharCode);
    }
  }
}

TEST(TypedTextBox, TextsEndWhereTheyAreReadTo) {
  TextOfForm text("<font typeface='Arial' size='10pt'/><para hAlign='right'/>");
  xfa::TextLayout layout(text.fonts);
  // The room reaches from 10 to 90 across and from 10 to 22 down, so the point at a height of 15
  // below lies inside the line.
  const xfa::Box room{10, 10, 80, 12};
  for (const bool is_hebrew : {false, true}) {
    SCOPED_TRACE(is_hebrew);
    const CJXQ_WideString typed = is_hebrew ? u"\u05D0\u05D1\u05D2" : u"abc";
    // Anchor and caret are the same, so nothing is selected and the caret alone decides what the
    // box reports.
    const auto place = [&](size_t caret) {
      return xfa::TypedTextBox(layout, text.draw, {typed, caret, caret}, room);
    };
    const float start = place(0).GetCaret().x, end = place(3).GetCaret().x;
    // Offset 0 is where reading starts: at the left end of "abc", but at the right end of the
    // Hebrew letters. Both texts are aligned to the right, so one of the two carets touches the
    // room's right side and the other stands a text width before it.
    EXPECT_NEAR(is_hebrew ? start : end, room.Right(), 0.01f);
    EXPECT_NEAR(is_hebrew ? end : start, room.Right() - place(0).GetLines().width, 0.01f);
    // Finding the offset undoes the caret: a point at the place of offset 0 must lead back to 0 in
    // both directions of reading, although the box was made with its caret at 3.
    EXPECT_EQ(place(3).FindOffset({start, 15}), 0u);
  }
}

TEST(FieldMeasure, FieldsGrowWithTheirTextAndHaveRoomForTheirCaption) {
  struct Case {
    const char* what;
    std::string field;
    float height;
    xfa::Box value;
  };
  const std::string font = "<font typeface='Arial' size='10pt'/>";
  // Closes the caption too, so each case opens the caption with its own attributes and appends
  // this.
  const std::string caption = "<value><text>C</text></value></caption>";
  // The value gets what the caption leaves: 100 - 40 = 60 wide beside a caption on the left, and
  // 15 further down below one on top, where the heights add up to 15 + 10 = 25. The check box
  // keeps its own size of 8 and is centered in the height: (20 - 8) / 2 = 6.
  const Case cases[] = {
      {"one line", "<field name='d' w='100pt'>" + font + "</field>", 10, {0, 0, 100, 10}},
      {"at least so high", "<field name='d' w='100pt' minH='30pt'>" + font + "</field>", 30, {0, 0, 100, 30}},
      {"caption on the left",
       "<field name='d' w='100pt' h='20pt'><caption reserve='40pt'>" + caption + "</field>",
       20,
       {40, 0, 60, 20}},
      {"caption on top",
       "<field name='d' w='100pt'>" + font + "<caption placement='top' reserve='15pt'>" + caption +
           "</field>",
       25,
       {0, 15, 100, 10}},
      {"a check box next to its caption",
       "<field name='d' w='100pt' h='20pt'><ui><checkButton size='8pt'/></ui><para vAlign='middle'/><caption "
       "placement='right' reserve='50pt'>" +
           caption + "</field>",
       20,
       {0, 6, 8, 8}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    test::TestForm form("<subform name='f'>" + c.field + "</subform>");
    CXFA_Node& field = *form.CopyTemplate().FindChildByName(u"f")->FindChildByName(u"d");
    CJXQPDF_Document pdf;
    CPWL_FontMap fonts(pdf);
    xfa::FieldMeasure measure(fonts);
    // The parts depend on the measured size, as some cases give no height, so measuring comes
    // first.
    const xfa::Size size = measure.MeasureField(field, {}, {});
    EXPECT_NEAR(size.height, c.height, 0.01);
    const xfa::Box value = measure.GetParts(field, size).value;
    EXPECT_NEAR(value.x, c.value.x, 0.01);
    EXPECT_NEAR(value.y, c.value.y, 0.01);
    EXPECT_NEAR(value.width, c.value.width, 0.01);
    EXPECT_NEAR(value.height, c.value.height, 0.01);
  }
}

}  // namespace
