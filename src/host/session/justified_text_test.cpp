// Justified paragraphs, and Korean ones, while somebody types into them.

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <map>

#include "host/session/scripted_host.h"
#include "pdf/form/controls/keys.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"
#include "testing/pdf_builder.h"
#include "testing/test_document.h"

namespace {

// At font size 10, widths of 600 thousandths make each character 6 units wide, blanks included. A
// full line of 40 thus runs from x = 50 to 290, and row n has its baseline at 500 - 12n. The
// clicks below aim 3 units above a baseline, to land within the letters.
constexpr float kLetter = 6, kLeft = 50, kTop = 500, kLeading = 12;  // all letters are as wide
constexpr size_t kFullLine = 40;                                     // letters

// Builds a page with a regular font F and a bold one B that share encoding and widths, so that
// bold text keeps to the same grid. The encoding is inserted as it is and may be a name or a whole
// dictionary. The width is a string so that a test can pass a fraction.
std::string PageWith(const std::string& content, const std::string& encoding,
                     const std::string& width = "600") {
  std::string widths;
  for (int code = 32; code < 127; ++code) widths += width + ' ';
  test::PdfBuilder pdf;
  const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Courier/Encoding" + encoding +
                                   "/FirstChar 32/LastChar 126/Widths[" + widths + "]>>");
  const std::string bold = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Courier-Bold/Encoding" + encoding +
                                   "/FirstChar 32/LastChar 126/Widths[" + widths + "]>>");
  pdf.AddPage(content, "/MediaBox[0 0 400 600]/Resources<</Font<</F " + font + "/B " + bold + ">>>>");
  return pdf.Build();
}

std::string Typewritten(const std::vector<std::string>& lines, bool is_justified) {
  std::string content;
  for (const std::string& line : lines) {
    // The last line is known by its address, not its text, so the loop has to go by reference.
    const bool is_full = is_justified && &line != &lines.back();
    // The missing room is shared out among the blanks by word spacing. "the dust had settled the
    // drivers began" has 38 characters and 6 blanks: 2 * 6 = 12 units are missing, 2 for each
    // blank, which becomes 8 wide. A line of more than 40 gets a negative spacing, which squeezes
    // its blanks. A line to be stretched needs at least one blank.
    const float room = (static_cast<float>(kFullLine) - static_cast<float>(line.size())) * kLetter;
    const float added = is_full ? room / static_cast<float>(std::ranges::count(line, ' ')) : 0;
    content += std::to_string(added) + " Tw (" + line + ") Tj T* ";
  }
  return content;
}

// What is passed as more continues the same text object, one line below the last one, since each
// line ends with T*. Its Td operands count from there, and the word spacing of the last line still
// holds.
std::string TypewrittenPage(const std::vector<std::string>& lines, bool is_justified,
                            const std::string& more = "", const std::string& encoding = "/WinAnsiEncoding") {
  return PageWith("BT /F 10 Tf 12 TL 50 500 Td " + Typewritten(lines, is_justified) + more + "ET", encoding);
}

// Small letters are Hebrew.
std::string HebrewPage(const std::vector<std::string>& lines) {
  std::string content = "BT /F 10 Tf ", letters;
  float y = kTop;
  for (const std::string& line : lines) {
    const bool is_last = &line == &lines.back();
    const float room = static_cast<float>(kFullLine - line.size()) * kLetter;
    // The last line is not stretched but moved to the right by its whole room, as Hebrew ends its
    // paragraphs at the left. "missing at all now" has 18 characters, so it begins at 50 + 22 * 6
    // = 182.
    const float added = is_last ? 0 : room / static_cast<float>(std::ranges::count(line, ' '));
    // A content stream places letters from left to right, so each line is written backwards to be
    // read from the right.
    content += std::to_string(added) + " Tw 1 0 0 1 " + std::to_string(kLeft + (is_last ? room : 0)) + ' ' +
               std::to_string(y) + " Tm (" + std::string(line.rbegin(), line.rend()) + ") Tj ";
    y -= kLeading;
  }
  // The codes from 97 on get the glyph names of Hebrew letters, starting with alef for "a".
  for (int i = 0; i < 26; ++i) letters += "/afii" + std::to_string(57664 + i);
  return PageWith(content + "ET", "<</BaseEncoding/WinAnsiEncoding/Differences[97" + letters + "]>>");
}

struct Line {
  std::string text;  // words with one blank between them
  // The right edge of the last letter, taking each letter to be kLetter wide.
  float end = 0;
  // These start beyond what a blank can be, so a line of a single word keeps 1000 and 0.
  float least_blank = 1000, widest_blank = 0;
  // The left edges of the letters, from left to right. Blanks have no entry, so indices count
  // letters only.
  std::vector<float> places;
};

// Reads the first page back from the document as a viewer would find it, so an edit has to be
// committed first. Letters are sorted by row and x, whatever their order in the content stream,
// and blanks are inferred from the gaps. The letters are character codes, not Unicode: Hebrew
// comes out as the small letters that stand for it, in visual order.
std::vector<Line> LinesOf(CJXQPDF_Document& document) {
  CJXQPDF_Page page;
  page.Load(&document, document.GetPage(0));
  page.ParseContent();
  std::map<int, std::map<float, char>> letters;  // from the top, by their places
  for (const auto& object : page.GetObjects()) {
    const CJXQPDF_TextObject* const text = object->AsText();
    for (int i = 0; text && i < text->CountItems(); ++i) {
      const pdf::TextItemInfo item = text->GetItemInfo(i);
      const CJXQ_PointF at = text->GetTextMatrix().Transform(item.origin);
      // Rounding to whole rows lets small shifts of a baseline pass. Written blanks are skipped,
      // since only the gap they leave is measured.
      if (item.code != pdf::kKerningCode && item.code != ' ')
        letters[static_cast<int>(std::lround((kTop - at.y) / kLeading))][at.x] = static_cast<char>(item.code);
    }
  }
  // Empty rows get no entry, so an index here is not a row number: a paragraph in row 7 below two
  // lines begins at index 2.
  std::vector<Line> lines;
  for (const auto& [row, line_letters] : letters) {
    Line& line = lines.emplace_back();
    for (const auto& [x, letter] : line_letters) {
      const float blank = x - line.end;
      // Gaps of up to one unit are letter spacing or rounding, not blanks; an ordinary blank
      // measures 6.
      if (!line.text.empty() && blank > 1) {
        line.text += ' ';
        line.least_blank = std::min(line.least_blank, blank);
        line.widest_blank = std::max(line.widest_blank, blank);
      }
      line.text += letter;
      line.places.push_back(x);
      line.end = x + kLetter;
    }
  }
  return lines;
}

// Commits and closes the page before it returns, so that callers can read the result with LinesOf
// at once. Tests that need other keys go through the same steps themselves.
void TypeAt(CJXQPDF_Document& document, CJXQ_PointF at, std::u16string_view text) {
  host::ScriptedHost host(document);
  host.ChooseTextTool();
  host.Click(0, at);
  host.Type(text);
  host.Commit();
  host.ClosePage(0);
}

using host::ScriptedHost;

// Lines of the changed range have to match in text and stretching; those above and below have to
// keep the exact places of their letters. Adding "red " makes 42 characters of 38, so "began"
// wraps and the change runs on to the last line. A single "x" makes 39, which fits, so that line
// alone is stretched anew.
TEST(JustifiedText, StaysSoWhereWordsChangeAndAsItWasElsewhere) {
  std::vector<std::string> herd = {"when the herd had crossed the river and",
                                   "the dust had settled the drivers began",
                                   "to count their animals again and found",
                                   "that three of the smallest ones were", "missing at all now."};
  const auto type = [](std::u16string_view text) { return [text](ScriptedHost& host) { host.Type(text); }; };
  const auto press = [](int key) { return [key](ScriptedHost& host) { host.Press(key); }; };
  const struct {
    const char* what;
    // The row that is clicked, which is also the first of the changed ones.
    size_t line;
    int letter;  // behind which the caret stands
    std::function<void(ScriptedHost&)> edit;
    std::vector<std::string> changed;  // lines; "<" ends those that nothing stretches
    // The last case replaces this with 37 characters and types at their end. "Nobody" would make
    // 44, so it wraps, and what was the last line becomes a full one that has to be stretched.
    const char* last_line = "missing at all now.";
  } cases[] = {
      {"a word",
       1,
       4,
       type(u"red "),
       {"the red dust had settled the drivers", "began to count their animals again and",
        "found that three of the smallest ones", "were missing at all now.<"}},
      {"a letter, for which there is room", 1, 4, type(u"x"), {"the xdust had settled the drivers began"}},
      {"a line that two long words leave empty",
       1,
       4,
       type(u"kindheartedness incomprehensibilities "),
       {"the kindheartedness<", "incomprehensibilities dust had settled",
        "the drivers began to count their animals", "again and found that three of the",
        "smallest ones were missing at all now.<"}},
      {"a new paragraph",
       3,
       18,
       press(pdf::key::kEnter),
       {"that three of the<", "smallest ones were missing at all now.<"}},
      {"a last line that another follows",
       4,
       37,
       type(u" Nobody cared."),
       {"missing at all now that they were up.", "Nobody cared.<"},
       "missing at all now that they were up."},
  };
  // In the case of the long words, "the kindheartedness" has 19 characters and the next word 21,
  // which makes 41 with the blank. The line therefore ends after 19, and its only blank would have
  // to take up 126 units, so it is expected to stay ordinary.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    herd.back() = c.last_line;
    const test::TestDocument document(TypewrittenPage(herd, /*is_justified=*/true));
    const std::vector<Line> before = LinesOf(*document);
    {
      ScriptedHost host(*document);
      host.ChooseTextTool();
      // The click lands just inside the first letter, so the caret stands at the start of the line
      // and each press of the right key passes one character.
      host.Click(0, {kLeft + 0.3f, kTop - kLeading * static_cast<float>(c.line) + 3});
      for (int i = 0; i < c.letter; ++i) host.Press(pdf::key::kRight);
      c.edit(host);
      host.Commit();
      host.ClosePage(0);
    }
    const std::vector<Line> after = LinesOf(*document);
    // The loop below must reach all expected lines; without this, missing ones at the end would go
    // unnoticed.
    ASSERT_GE(after.size(), c.line + c.changed.size());
    for (size_t i = 0; i < after.size(); ++i) {
      SCOPED_TRACE(after[i].text);
      // Lines outside the range are compared exactly, as they must not be laid out again.
      if (i < c.line || i >= c.line + c.changed.size()) {
        ASSERT_LT(i, before.size());
        EXPECT_EQ(after[i].places, before[i].places);
        continue;
      }
      const std::string& expected = c.changed[i - c.line];
      const bool is_stretched = expected.back() != '<';
      EXPECT_EQ(after[i].text + (is_stretched ? "" : "<"), expected);
      // A stretched line has to reach the old right edge with equal blanks. Another one has to
      // have ordinary blanks, if it has more than one word.
      if (is_stretched) {
        EXPECT_NEAR(after[i].end, before[0].end, 0.1);
        EXPECT_NEAR(after[i].widest_blank, after[i].least_blank, 0.1);
      } else if (after[i].widest_blank > 0) {
        EXPECT_NEAR(after[i].widest_blank, kLetter, 0.1);
      }
    }
  }
}

TEST(JustifiedText, OfTwoLinesIsKnownByItsStretchedBlanks) {
  for (const bool is_justified : {true, false}) {
    SCOPED_TRACE(is_justified);
    const test::TestDocument document(
        TypewrittenPage({"when the herd had crossed the wide river", "the drivers began"}, is_justified));
    const test::TestDocument stretched(
        TypewrittenPage({"when the herd had crossed the river", "the drivers began"}, is_justified));
    const auto second_line_of = [](CJXQPDF_Document& page) {
      {
        ScriptedHost host(page);
        host.ChooseTextTool();
        host.Click(0, {kLeft + 3, kTop - kLeading + 3});
        host.Press(pdf::key::kEnd);
        host.Type(u" to count all of them again");
        host.Commit();
        host.ClosePage(0);
      }
      return LinesOf(page)[1];
    };
    EXPECT_NEAR(second_line_of(*document).widest_blank, kLetter, 0.1) << "its blanks are not stretched";
    const Line line = second_line_of(*stretched);
    EXPECT_EQ(line.widest_blank > kLetter + 0.1f, is_justified);
    if (is_justified) {
      EXPECT_NEAR(line.end, kLeft + kFullLine * kLetter, 0.1);
    }
  }
}

// Its last line has no blank that tells how wide they are by nature.
TEST(JustifiedText, OfTwoLinesIsKnownByTheOthersOfItsColumn) {
  // The edited paragraph has only one full line, so wide blanks could also be its ordinary ones;
  // the paragraph below has to decide.
  const std::vector<std::string> others = {"the drivers who had come over the hill",
                                           "began to count them all again",
                                           "before it was dark and they slept", "by the fire."};
  // The spacing is worked out for 31 characters, but the line has 32: 9 * 6 / 6 = 9 units for each
  // blank bring its full stop just beyond the edge at 290.
  const float hanging = (static_cast<float>(kFullLine) - 31) * kLetter / 6;
  const struct {
    const char* what;
    bool is_justified;
    std::string others;
  } cases[] = {
      {"all are justified", true, Typewritten(others, true)},
      {"none is", false, Typewritten(others, false)},
      {"a full stop hangs over the edge", true,
       std::to_string(hanging) + " Tw (they slept by the fire at night.) Tj T* " + Typewritten(others, true)},
      {"only this one has wide blanks", true, Typewritten(others, false)},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // The other paragraph begins at 500 - 24 - 60 = 416, far enough below to be one of its own.
    const test::TestDocument document(TypewrittenPage({"when the herd had crossed the river", "again."},
                                                      c.is_justified, "0 -60 Td " + c.others));
    TypeAt(*document, {kLeft + 0.3f, kTop + 3}, u"so ");
    // With "so " the line has 38 characters: it ends at 290 if it is stretched and at 278 if not.
    const float room = kLeft + kFullLine * kLetter - LinesOf(*document)[0].end;
    EXPECT_EQ(std::abs(room) < 0.1f, c.is_justified);
  }
}

// Readers count the fractions of widths from where a text begins, the engine leaves them out.
TEST(JustifiedText, WordsThatWrapBeginAtTheEdge) {
  // A letter is 6.009 units wide here. In front of "and" stand 36 characters, so a place counted
  // from the start of the text would be off by 36 * 0.009 = 0.32, far more than the tolerance of
  // 0.05.
  const std::string lines = Typewritten({"when the herd had crossed the river and", "the men sat."}, true);
  const test::TestDocument document(
      PageWith("BT /F 10 Tf 12 TL 50 500 Td " + lines + "ET", "/WinAnsiEncoding", "600.9"));
  TypeAt(*document, {kLeft + 0.3f, kTop + 3}, u"so ");
  const Line second = LinesOf(*document)[1];
  EXPECT_EQ(second.text, "and the men sat.");
  EXPECT_NEAR(second.places[0], kLeft, 0.05);
}

// Typesetters also squeeze blanks, and may stretch those of all full lines alike.
TEST(JustifiedText, IsKnownByTheBlanksOfItsLastLine) {
  // In the first case both full lines have 39 characters and get nearly the same blanks, 6.86 and
  // 6.75 wide. In the second, the first line has 41, so its 8 blanks are squeezed to 5.25. Only
  // the ordinary blanks of the last line tell that these are not natural.
  const std::vector<std::string> cases[] = {
      {"when the herd had crossed the river and", "the dust had settled on the men who sat",
       "to count again."},
      {"when all of the herd had passed the river", "the drivers began to count them again."}};
  for (const std::vector<std::string>& lines : cases) {
    SCOPED_TRACE(lines[0]);
    const test::TestDocument document(TypewrittenPage(lines, /*is_justified=*/true));
    TypeAt(*document, {kLeft + 0.3f, kTop + 3}, u"so ");
    const std::vector<Line> after = LinesOf(*document);
    // The last line is left out, as it ends where its words do.
    for (size_t i = 0; i + 1 < after.size(); ++i)
      EXPECT_NEAR(after[i].end, kLeft + kFullLine * kLetter, 0.1) << after[i].text;
  }
}

// The bold term ends at 98 and the text goes on at 110, a gap of 12, while the blanks behind it
// are squeezed to 4. The line ends at 288. The click at 126.3 falls in front of "all", and the
// line has to keep its end although the gap does not match its blanks.
TEST(JustifiedText, StaysSoBehindTermWithWiderGap) {
  const test::TestDocument document(
      PageWith("BT /B 10 Tf 12 TL 50 500 Td (The herd) Tj /F 10 Tf 60 0 Td -2 Tw (is all that the men had to "
               "count) Tj -36 -12 Td 0 Tw (when it had crossed.) Tj ET",
               "/WinAnsiEncoding"));
  const float end = LinesOf(*document)[0].end;
  TypeAt(*document, {kLeft + 76.3f, kTop + 3}, u"now ");
  EXPECT_NEAR(LinesOf(*document)[0].end, end, 0.1);
}

// The codes of A, B and C show Hebrew letters, written backwards as they stand on the page. The
// parentheses around them are part of the text: balanced ones need no escape in a PDF string. The
// edit is one line above, so the wrapped word pushes this mixed line into a new layout.
TEST(JustifiedText, StaysSoAroundHebrewWords) {
  const test::TestDocument document(
      TypewrittenPage({"when the herd had crossed the river and", "the dust had settled the drivers began",
                       "to count (CBA) animals again and found", "that three of the smallest ones were",
                       "missing at all now."},
                      /*is_justified=*/true, "",
                      "<</BaseEncoding/WinAnsiEncoding/Differences[65/afii57664/afii57665/afii57666]>>"));
  TypeAt(*document, {kLeft + 0.3f, kTop - kLeading + 3}, u"red ");
  const std::vector<Line> after = LinesOf(*document);
  ASSERT_EQ(after.size(), 5u);
  for (size_t i = 0; i < 4; ++i) EXPECT_NEAR(after[i].end, kLeft + kFullLine * kLetter, 0.1) << after[i].text;
}

TEST(JustifiedText, HasStraightEdgesAlsoWhereItRunsToTheLeft) {
  const test::TestDocument document(
      HebrewPage({"when the herd had crossed the river and", "the dust had settled the drivers began",
                  "to count their animals again and found", "that three of the smallest ones were",
                  "missing at all now"}));
  const std::vector<Line> before = LinesOf(*document);
  // The three letters are alef, bet and gimel, which the font of HebrewPage has as "a", "b" and
  // "c".
  TypeAt(*document, {kLeft + 19 * kLetter, kTop - kLeading + 3}, u"\u05D0\u05D1\u05D2");
  const std::vector<Line> after = LinesOf(*document);
  ASSERT_EQ(after.size(), before.size());
  EXPECT_EQ(after[0].places, before[0].places);
  EXPECT_NE(after[1].text, before[1].text);
  // The right edge is where these lines begin, so it holds for the last one too. Only the left
  // edge may stay open there.
  for (const Line& line : after) {
    SCOPED_TRACE(line.text);
    EXPECT_NEAR(line.end, before[0].end, 0.1);
    EXPECT_TRUE(&line == &after.back() || std::abs(line.places[0] - kLeft) < 0.1f);
  }
}

// The copied line has 35 characters, and its blanks are 11 wide on the page. This width belongs to
// the paragraph, not to the text, so the copy has to arrive with blanks of 6.
TEST(JustifiedText, IsPastedWithOrdinaryBlanks) {
  const test::TestDocument document(TypewrittenPage(
      {"the dust had settled so the drivers", "began to count their animals again", "missing."},
      /*is_justified=*/true, "0 Tw 1 0 0 1 50 200 Tm (Found: ) Tj "));
  {
    ScriptedHost host(*document);
    host.ChooseTextTool();
    host.Click(0, {kLeft + 0.3f, kTop + 3});
    // Selects from the caret to the end of the line.
    host.Press(pdf::key::kEnd, pdf::kShiftKey);
    host.Press('C', pdf::kCtrlKey);
    host.Click(0, {kLeft + 0.3f, 203});
    host.Press(pdf::key::kEnd);
    host.Press('V', pdf::kCtrlKey);
    host.Commit();
    host.ClosePage(0);
  }
  // The target stands at y = 200, below all other text, so it is the last line.
  const Line pasted = LinesOf(*document).back();
  EXPECT_EQ(pasted.text, "Found: the dust had settled so the drivers");
  EXPECT_NEAR(pasted.widest_blank, kLetter, 0.1);
}

// The three long lines have 38 characters each and all end at 278, but with blanks of 6. An even
// right edge alone must not make a paragraph justified.
TEST(JustifiedText, RaggedLinesThatEndAtOnePlaceAreNone) {
  const test::TestDocument document(
      TypewrittenPage({"the dust had settled the drivers began", "to count their animals again and found",
                       "that three of the smallest ones we are", "missing."},
                      /*is_justified=*/false));
  TypeAt(*document, {kLeft + 4 * kLetter + 0.3f, kTop + 3}, u"red ");
  for (const Line& line : LinesOf(*document)) EXPECT_NEAR(line.widest_blank, kLetter, 0.1) << line.text;
}

// Each full line has its own room between the words, some before the blanks, not in them.
TEST(JustifiedText, StaysSoWhereRoomStandsBeforeItsBlanks) {
  std::string content = "BT /F 10 Tf 12 TL 50 500 Td ";
  for (const std::string line :
       {"when the herd had crossed the river and", "the dust had settled the drivers began",
        "to count their animals again and found", "that three were missing."}) {
    const size_t blanks = static_cast<size_t>(std::ranges::count(line, ' '));
    // TJ counts in thousandths of the font size: 38 characters and 6 blanks give 2 * 600 / 6 =
    // 200, which is 2 units for each blank. The last line, the one with a full stop, gets 0.
    const size_t room = line.ends_with('.') ? 0 : (kFullLine - line.size()) * 600 / blanks;
    std::string shown;
    // Each blank closes the string, moves on and opens the next one with the blank, so "the dust"
    // becomes (the)-200( dust). The blank itself keeps its natural width.
    for (const char letter : line)
      shown += letter == ' ' ? ")-" + std::to_string(room) + "( " : std::string(1, letter);
    content += "[(" + shown + ")]TJ T* ";
  }
  const test::TestDocument document(PageWith(content + "ET", "/WinAnsiEncoding"));
  const float end = LinesOf(*document)[0].end;
  TypeAt(*document, {kLeft + 0.3f, kTop - kLeading + 3}, u"red ");
  const std::vector<Line> after = LinesOf(*document);
  ASSERT_EQ(after.size(), 4u);
  EXPECT_EQ(after[1].text, "red the dust had settled the drivers");
  for (size_t i = 0; i < 3; ++i) {
    EXPECT_NEAR(after[i].end, end, 0.5) << after[i].text;
    EXPECT_NEAR(after[i].widest_blank, after[i].least_blank, 0.5) << after[i].text;
  }
}

// The blank behind the bullet is 6 + 12 = 18 wide, so the text begins at 50 + 24 = 74, in line
// with the rows below. Both full lines end at 272. What is typed into the second item has to get
// blanks of 6, not the 18 next to it.
TEST(JustifiedText, BlankBehindBulletIsNoMeasureForTheOthers) {
  const std::string bullet = "12 Tw (* ) Tj ";
  const test::TestDocument document(
      PageWith("BT /F 10 Tf 12 TL 50 500 Td " + bullet + "4.8 Tw (the dust had settled, the men) Tj T* " +
                   "1 0 0 1 74 488 Tm 0 Tw (began to count and to count again) Tj T* " +
                   "1 0 0 1 74 476 Tm (all that were there.) Tj 1 0 0 1 50 464 Tm " + bullet +
                   "0 Tw (three gone.) Tj ET",
               "/WinAnsiEncoding"));
  TypeAt(*document, {74.3f, 467}, u"all ");
  const Line item = LinesOf(*document).back();
  EXPECT_EQ(item.text, "* all three gone.");
  EXPECT_NEAR(item.least_blank, kLetter, 0.1);
  // Letter 3 is the last of "all" and letter 4 the first of "three". Their distance is one letter
  // and one ordinary blank, 12 units.
  EXPECT_NEAR(item.places[4] - item.places[3], 2 * kLetter, 0.1);
}

// The blank behind the bullet is as wide as the stretched ones, but the next lines begin below the text.
TEST(JustifiedText, TextBehindBulletStaysInLineWithItsNextLines) {
  // Bullet and blank take 6 + 10.8 units, so the text begins at 66.8, just where the next lines
  // do. Stretching the line anew must not change the blank behind the bullet, or the text would
  // move out of line with them.
  const test::TestDocument document(
      PageWith("BT /F 10 Tf 50 500 Td 4.8 Tw (* the dust had settled, the men) Tj 1 0 0 1 66.8 488 Tm "
               "7.2 Tw (began to count and to count) Tj 1 0 0 1 66.8 476 Tm 0 Tw (all of them.) Tj ET",
               "/WinAnsiEncoding"));
  TypeAt(*document, {67.1f, kTop + 3}, u"so ");
  const Line first = LinesOf(*document)[0];
  EXPECT_EQ(first.text, "* so the dust had settled, the men");
  EXPECT_NEAR(first.places[1], 66.8, 0.1);
}

TEST(JustifiedText, EndsWithLineThatIsShortAndHasMoreRoomBelow) {
  std::string content = "BT /F 10 Tf ";
  // The lambda keeps its own y, and the distance applies below the line that is added. The 1.2 for
  // the fourth line therefore opens the gap in front of "Everybody".
  auto add = [&, y = kTop](const std::string& line, float distance) mutable {
    const float room = line.ends_with('.') ? 0 : static_cast<float>(kFullLine - line.size()) * kLetter;
    content += std::to_string(room / static_cast<float>(std::ranges::count(line, ' '))) + " Tw 1 0 0 1 50 " +
               std::to_string(y) + " Tm (" + line + ") Tj ";
    y -= distance;
  };
  add("when the herd had crossed the river and", kLeading);
  add("the dust had settled the drivers began", kLeading);
  add("to count their animals again and found", kLeading);
  add("that three of the smallest ones are.", kLeading * 1.2f);
  add("Everybody went home when it was night", kLeading);
  add("and slept.", kLeading);
  const test::TestDocument document(PageWith(content + "ET", "/WinAnsiEncoding"));
  {
    ScriptedHost host(*document);
    host.ChooseTextTool();
    host.Click(0, {kLeft + 0.3f, kTop - 3 * kLeading + 3});
    // Deletes "that three ", which leaves 25 characters. "Everybody" would now fit in the line,
    // but it belongs to the next paragraph and has to stay there.
    for (int i = 0; i < 11; ++i) host.Press(pdf::key::kDelete);
    host.Commit();
    host.ClosePage(0);
  }
  EXPECT_EQ(LinesOf(*document)[3].text, "of the smallest ones are.");
}

// The first line is full with 40 characters and the others are indented to 74. "old " makes 44, so
// "small" wraps and has to begin at the indent, not at 50. There it makes 39 characters, which
// would end at 308, so "people" wraps in turn.
TEST(JustifiedText, GoesOnBelowHangingIndent) {
  const test::TestDocument document(
      PageWith("BT /F 10 Tf 50 500 Td (Smith and Miller: the history of a small) Tj "
               "24 -12 Td (group of animals among the people) Tj 0 -12 Td (from the north.) Tj ET",
               "/WinAnsiEncoding"));
  TypeAt(*document, {kLeft + 22 * kLetter + 0.3f, kTop + 3}, u"old ");
  const std::vector<Line> after = LinesOf(*document);
  ASSERT_EQ(after.size(), 3u);
  EXPECT_EQ(after[0].text, "Smith and Miller: the old history of a");
  EXPECT_EQ(after[1].text, "small group of animals among the");
  EXPECT_NEAR(after[1].places[0], kLeft + 24, 0.1);
  EXPECT_EQ(after[2].text, "people from the north.");
}

// Small letters are ideographs. The lines are half a letter wider than forty.
TEST(JustifiedText, LinesOfIdeographsAreFilledBetweenAllLetters) {
  constexpr float kWidth = (kFullLine + 0.5f) * kLetter;
  std::string content = "BT /F 10 Tf 12 TL 50 500 Td ", letters;
  for (const std::string line :
       {"abcdefghijklm opqrstuvwxyzab defghijklm", "nopqrstuvwx zabcdefghijklmnop rstuvwxy",
        "zabcdef hijklmnopqrst vwxyzabcdefghijkl", "mnopq stuvw yza"}) {
    // Each full line has two blanks, which share the room. The first has 39 characters, so 243 -
    // 234 = 9 units are missing and each blank gets 4.5. The last line is known by its length.
    const float room = line.size() < 30 ? 0 : kWidth - static_cast<float>(line.size()) * kLetter;
    content += std::to_string(room / 2) + " Tw (" + line + ") Tj T* ";
  }
  // The numbers 10 to 35 are put in as hexadecimal digits, so the names run from uni4E10 to
  // uni4E35 with gaps. Any ideographs will do, as long as they differ.
  for (int i = 0; i < 26; ++i) letters += "/uni4E" + std::to_string(10 + i);
  const test::TestDocument document(
      PageWith(content + "ET", "<</BaseEncoding/WinAnsiEncoding/Differences[97" + letters + "]>>"));
  {
    ScriptedHost host(*document);
    host.ChooseTextTool();
    host.Click(0, {kLeft + 0.3f, kTop + 3});
    for (int i = 0; i < 3; ++i) host.Press(pdf::key::kDelete);
    host.Commit();
    host.ClosePage(0);
  }
  const std::vector<Line> after = LinesOf(*document);
  ASSERT_EQ(after.size(), 4u);
  // Ideographs may be parted anywhere, so the three deleted letters make room for "nopq" from the
  // next line. That makes 40 characters, or 240 of the 243 units.
  EXPECT_EQ(after[0].text, "defghijklm opqrstuvwxyzab defghijklmnopq");
  EXPECT_NEAR(after[0].end, kLeft + kWidth, 0.1);
  // The 3 units left are spread over all 39 gaps, less than 0.1 each. Put into the two blanks
  // alone, they would widen each by 1.5.
  EXPECT_LT(after[0].widest_blank, kLetter + 0.3f);
}

// Small letters are ideographs, some of which stand closer to the next, as punctuation does.
TEST(JustifiedText, IdeographsWithoutBlanksFillTheirLines) {
  // A full line has 40 letters, less the 3 units by which the TJ number 300 draws two of them
  // together. It is 237 wide and ends at 287.
  std::string letters;
  for (int i = 0; i < 26; ++i) letters += "/uni4E" + std::to_string(10 + i);
  const test::TestDocument document(
      PageWith("BT /F 10 Tf 12 TL 50 500 Td [(abcdefghij) 300 (klmnopqrstuvwxyzabcdefghijklmn)] TJ T* "
               "[(op) 300 (qrstuvwxyzabcdefghijklmnopqrstuvwxyzab)] TJ T* "
               "[(cdefghijklmnopqrstuvwxyz) 300 (abcdefghijklmnop)] TJ T* (qrstuv) Tj ET",
               "<</BaseEncoding/WinAnsiEncoding/Differences[97" + letters + "]>>"));
  const float end = LinesOf(*document)[0].end;
  {
    ScriptedHost host(*document);
    host.ChooseTextTool();
    host.Click(0, {kLeft + 0.3f, kTop - kLeading + 3});
    for (int i = 0; i < 3; ++i) host.Press(pdf::key::kDelete);
    host.Commit();
    host.ClosePage(0);
  }
  const std::vector<Line> after = LinesOf(*document);
  ASSERT_EQ(after.size(), 4u);
  EXPECT_EQ(after[0].text, "abcdefghijklmnopqrstuvwxyzabcdefghijklmn") << "above the change";
  // After the deletion the line takes "cd" from the next one and has 39 letters, or 234 units. A
  // fortieth would need 240, so the 3 units left are spread between the letters to reach the old
  // end.
  EXPECT_EQ(after[1].text, "rstuvwxyzabcdefghijklmnopqrstuvwxyzabcd");
  EXPECT_NEAR(after[1].end, end, 0.1);
}

// Small letters are Hangul, and "Z" is their full stop.
TEST(KoreanText, KeepsWordsWholeOrPartsThemAsItDid) {
  // Korean can be set with whole words or with words parted at the end of a line, and only the
  // existing line ends tell which. A line that ends with a blank, or is followed by one, ends at a
  // word; one without a blank was cut within a word.
  const struct {
    const char* what;
    std::vector<std::string> lines;
    std::string first_line;  // behind a deletion
  } cases[] = {
      {"lines end at blanks",
       {"abcde fghij klmno pqrst uvwxy zabcd ", "efghijklmnop qrstuv wxyzab cdefgh jklm ", "nop."},
       "fghij klmno pqrst uvwxy zabcd"},
      {"a single one does, as those of the next paragraph",
       {"abcde fghij klmno pqrst uvwxy zabcd ", "efghijklmnopZ", "", "abcde fghij klmno pqrst uvwxy zabcd ",
        "fghij klmno pqrst uvwxy zabcd efghi ", "klmno pqrst uvwxy zabcd efghi jklmn ", "opqrZ"},
       "fghij klmno pqrst uvwxy zabcd"},
      {"and within words",
       {"abcde fghij klmno pqrst uvwxy zabcd ef", "ghijklmnop qrstuv wxyzab cdefgh jklm ", "nop."},
       "fghij klmno pqrst uvwxy zabcd efghijkl"},
      {"only the last one ends with a blank",
       {"abcde fghij klmno pqrst uvwxy zabcd ef", "ghijklmnop qrstuv wxyzab cdefgh jklmno", "pqrst uvwxyZ "},
       "fghij klmno pqrst uvwxy zabcd efghijkl"},
      {"a blank is written by itself",
       {"abcde fghij klmno pqrst uvwxy zabcd ef", "ghijklmnop qrstuv wxyzab cdefgh jklm) Tj ( ", "nop"},
       "fghij klmno pqrst uvwxy zabcd efghijkl"}};
  std::string letters;
  // The decimal numbers serve as hexadecimal digits here too, uniAC10 to uniAC35, all of which are
  // Hangul syllables.
  for (int i = 0; i < 26; ++i) letters += "/uniAC" + std::to_string(10 + i);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    std::string content = "BT /F 10 Tf 12 TL 50 500 Td ";
    // The string of the last case holds ") Tj (", which closes the line and shows its final blank
    // with an operator of its own.
    for (const std::string& line : c.lines) content += "(" + line + ") Tj T* ";
    const test::TestDocument document(PageWith(
        content + "ET", "<</BaseEncoding/WinAnsiEncoding/Differences[90/uni3002 97" + letters + "]>>"));
    {
      ScriptedHost host(*document);
      host.ChooseTextTool();
      host.Click(0, {kLeft + 0.3f, kTop + 3});
      // Deletes "abcde ", which leaves 29 characters of a line that holds 38 in the cases with
      // parted words. "efghijklmnop" needs 12 and a blank, so as a whole it stays below, and if it
      // may be parted, its first 8 letters come up.
      for (int i = 0; i < 6; ++i) host.Press(pdf::key::kDelete);
      host.Commit();
      host.ClosePage(0);
    }
    EXPECT_EQ(LinesOf(*document)[0].text, c.first_line);
  }
}

// Such as the answers of a form, behind which it has boxes.
TEST(JustifiedText, LeavesWhatStandsBehindGapOfItsLastLineInPlace) {
  // "began" wraps into the last line and pushes the dots to the right, but "Yes" and "No" stand
  // behind a wide gap, like a column of their own, and must not move.
  const test::TestDocument document(
      TypewrittenPage({"when the herd had crossed the river and", "the dust had settled the drivers began",
                       "count .  .  .  .  .      Yes   No"},
                      /*is_justified=*/true));
  const std::vector<float> before = LinesOf(*document)[2].places;
  TypeAt(*document, {kLeft + 0.3f, kTop - kLeading + 3}, u"red ");
  const Line last = LinesOf(*document)[2];
  EXPECT_EQ(last.text, "began count . . . . . Yes No");
  // The five letters of "Yes" and "No" are counted from the end, because "began" has added letters
  // in front.
  for (size_t i = 1; i <= 5; ++i)
    EXPECT_NEAR(last.places[last.places.size() - i], before[before.size() - i], 0.1);
}

// Some producers fill the lines between all letters.
TEST(JustifiedText, KeepsTheRoomBetweenItsLetters) {
  constexpr float kSpaced = kLetter + 0.5f;
  std::string content = "BT /F 10 Tf 12 TL 50 500 Td ";
  for (const std::string line : {"when the herd had crossed the river", "the dust had settled the drivers",
                                 "to count their animals again and", "that three were missing."}) {
    // Each letter takes 6.5 units. The first line has 35 characters, or 227.5 units, so 12.5 are
    // left for its 6 blanks, on top of their own spacing.
    const float room = kFullLine * kLetter - static_cast<float>(line.size()) * kSpaced;
    const float added = line.ends_with('.') ? 0 : room / static_cast<float>(std::ranges::count(line, ' '));
    content += std::to_string(added) + " Tw [";
    // Each letter stands in a string of its own, and -50 thousandths of 10 add half a unit behind
    // it. LinesOf takes this for no blank, as it is less than 1.
    for (const char letter : line) content += std::string("(") + letter + ")-50";
    content += "]TJ T* ";
  }
  const test::TestDocument document(PageWith(content + "ET", "/WinAnsiEncoding"));
  {
    ScriptedHost host(*document);
    host.ChooseTextTool();
    host.Click(0, {kLeft + 0.3f, kTop + 3});
    // Fourteen steps pass "when the herd ", so the backspace removes the blank in front of "had".
    for (int i = 0; i < 14; ++i) host.Press(pdf::key::kRight);
    host.Press(pdf::key::kBackSpace);
    host.Commit();
    host.ClosePage(0);
  }
  const Line line = LinesOf(*document)[0];
  EXPECT_EQ(line.text, "when the herdhad crossed the river");
  // Letters 10 and 11 are the "d" of "herd" and the "h" of "had", which now meet. They have to
  // stand as far apart as the others, with the added half unit.
  EXPECT_NEAR(line.places[11] - line.places[10], kSpaced, 0.1);
}

}  // namespace
