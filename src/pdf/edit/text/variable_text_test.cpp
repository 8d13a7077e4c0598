/*
 * Lays out short texts in a font with fixed letter widths and compares line breaks, positions,
 * places and edits with numbers that can be worked out by hand. TypewriterText prepares provider,
 * plate and font size; Set takes a text through to a finished layout, and Lines and Word read it
 * back through the iterator. Tests with properties for single words fill the text through
 * InsertText or InsertWords instead. After an edit, RearrangeAll has to run before lines or
 * positions are read again. The ReadingOrder tests need no plate and drive CJXQPDF_Text_Layout
 * directly, from the order on the page to the order of reading and back.
 */
#include "pdf/edit/text/variable_text.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>

#include "testing/typewriter_fonts.h"

namespace {

using Place = CJXQPVT_WordPlace;
using pdf::TextAlignment;

// Ten units high, so a letter takes five.
struct TypewriterText : CJXQPDF_VariableText {
  explicit TypewriterText(float width, bool several_lines = true) {
    // The fonts member is declared last but is ready here, since members are built before the
    // constructor's body runs.
    SetProvider(&fonts);
    // The order is left, right, bottom, top, and y grows upwards, so the first line begins at 100.
    SetPlateRect({0, width, 0, 100});
    SetFontSize(10);
    SetMultiLine(several_lines);
    SetAutoReturn(several_lines);
  }

  // Plate, alignment and automatic size are set before this call, because RearrangeAll at its end
  // lays the text out with them. It returns the object so that a check can follow in the same
  // expression.
  TypewriterText& Set(std::u16string_view text) {
    Initialize();
    SetText(text);
    RearrangeAll();
    return *this;
  }

  // A bar between lines, a slash between sections.
  std::u16string Lines() {
    std::u16string all;
    // Starting from the head of the first section keeps a mark from appearing before the first
    // word.
    CJXQPVT_WordPlace last{0, 0, -1};
    for (auto it = GetIterator(); it.NextWord();) {
      if (it.GetAt().section != last.section)
        all += u'/';
      else if (it.GetAt().line != last.line)
        all += u'|';
      last = it.GetAt();
      // A place may hold no word, such as the head of a paragraph, and then adds only its mark.
      if (const auto word = it.GetWord()) all += word->character;
    }
    return all;
  }

  // Where the word with this index stands.
  CJXQPVT_Word Word(int index) {
    auto it = GetIterator();
    // Index 0 is the place before the first word, so word i stands at i + 1. A paragraph break
    // takes an index too: in "abcd\nef", Word(5) is the e. Asking for a place without a word
    // throws from value().
    it.SetAtIndex(index + 1);
    return it.GetWord().value();
  }

  test::TypewriterFonts fonts;
};

TEST(VariableText, LinesOfSmallGlyphsMayBeLower) {
  struct TallFont : test::TypewriterFonts {
    // In thousandths of the font size: at size 10 the ascent is 15, and with 2 below the base line
    // a line is 17 high.
    int GetFontAscent(int) override { return 1500; }
    pdf::GlyphBox GetCharBBox(int, char32_t c, uint32_t) override {
      return {.left = 0, .top = c == U'.' ? 100 : 1400, .right = 400, .bottom = 0};
    }
  } tall;
  // With glyph boxes, three dots bring the line down from 17 to 10, the font size. A single L,
  // with its top at 1400, is enough to keep all 17.
  const std::pair<std::u16string_view, float> cases[] = {{u"...", 10}, {u".L.", 17}};
  for (const auto& [text, height] : cases) {
    TypewriterText lines(100);
    lines.SetProvider(&tall);
    EXPECT_NEAR(lines.Set(text).GetContentRect().Height(), 17, 0.01);
    lines.SetGlyphBoxMetrics(true);
    EXPECT_NEAR(lines.RearrangeAll().Height(), height, 0.01);
  }
}

TEST(VariableText, LinesEndBetweenWords) {
  // A plate of 20 holds four letters of five. A blank at the end of a line does not count: "ab "
  // takes 15 on a plate of 10. Chinese letters take ten, so three fit into 35, but the comma would
  // then begin a line and therefore takes the letter before it along. Of the seven letters in the
  // last Thai case six would fit, yet the line ends after four, where the word does.
  const struct {
    float width;
    const char16_t *text, *lines;
  } cases[] = {
      {25, u"ab cd", u"ab cd"},
      {20, u"ab cd", u"ab |cd"},  // the blank stays at the end of its line
      {10, u"ab cd", u"ab |cd"},  // and hangs over it
      {30, u"abc,def", u"abc,|def"},
      {25, u"abcdefgh", u"abcde|fgh"},  // no place to break
      {20, u"a (cd", u"a |(cd"},        // never behind an opening bracket
      {50, u"paid 1,000.50 now", u"paid |1,000.50 |now"},
      {50, u"on 12/31/2024", u"on |12/31/2024"},
      {50, u"in the U.S.A.", u"in the |U.S.A."},
      {45, u"and/or (s)he", u"and/or |(s)he"},
      {50, u"and/or child(ren)", u"and/or |child(ren)"},
      {40, u"a well-known e\u0301t\u00E9", u"a well-|known |e\u0301t\u00E9"},
      {35, u"5 \u20AC100.5 a", u"5 |\u20AC100.5 |a"},
      {40, u"paid 10 \u20AC", u"paid |10 \u20AC"},
      {35, u"\u5929\u6C14\u597D\uFF0C\u6211",
       u"\u5929\u6C14|\u597D\uFF0C\u6211"},  // a comma comes after its word
      {30, u"\u5929\u3008\u6C14\u3009", u"\u5929|\u3008\u6C14\u3009"},
      {45, u"\u5929\u300C\u6C14\u597D\u300D\u3002", u"\u5929\u300C\u6C14|\u597D\u300D\u3002"},
      {3, u"a\u3042b", u"a|\u3042|b"},  // one word is wider than the plate
      {20, u"a\r\nb\n\rc", u"a/b/c"},
      {25, u"\u6D4B\u8BD5\u6587", u"\u6D4B\u8BD5|\u6587"},
      {15, u"a \U0001F600b", u"a |\U0001F600b"},
      {20, u"\u043F\u043E \u043F\u043E\u043B", u"\u043F\u043E |\u043F\u043E\u043B"},
      {20, u"\u0E01\u0E02\u0E01\u0E02\u0E01", u"\u0E01\u0E02\u0E01\u0E02|\u0E01"},  // no blanks between words
      {30, u"\u0E20\u0E32\u0E29\u0E32\u0E44\u0E17\u0E22",
       u"\u0E20\u0E32\u0E29\u0E32|\u0E44\u0E17\u0E22"},  // "language" and "Thai"
  };
  for (const auto& c : cases) {
    TypewriterText text(c.width);
    EXPECT_EQ(text.Set(c.text).Lines(), c.lines);
  }
}

TEST(VariableText, KeepsWordsWholeWhereTheyHaveRoom) {
  TypewriterText text(25);
  // The plate is 25 wide, but a word may run on to 40. "abcdefgh" takes exactly 40 and stays
  // whole; "klmnopqrs" would take 45 and is cut after its eighth letter.
  text.SetWordRoom(40);
  EXPECT_EQ(text.Set(u"abcdefgh ij klmnopqrs").Lines(), u"abcdefgh |ij |klmnopqr|s");
}

TEST(VariableText, StandsWhereAlignmentPutsIt) {
  // The plate is 120 wide and starts at 7. "abcd" takes 20 and leaves 100, so it starts at 7, 57
  // or 107; "ef" takes 10 and leaves 110, which gives 7, 62 or 117.
  const std::pair<TextAlignment, std::pair<float, float>> cases[] = {
      {TextAlignment::Left, {7, 7}}, {TextAlignment::Centre, {57, 62}}, {TextAlignment::Right, {107, 117}}};
  for (const auto& [alignment, starts] : cases) {
    TypewriterText text(120);
    text.SetPlateRect({7, 127, 100, 300});
    text.SetAlignment(alignment);
    text.SetLineLeading(0.5f);
    text.Set(u"abcd\nef");
    EXPECT_EQ(text.Word(0).x, starts.first);
    EXPECT_EQ(text.Word(5).x, starts.second);
    // The base line lies 8 below the top of its line, so 300 becomes 292. Two lines of 10 and the
    // 5 between them end at 275.
    EXPECT_EQ(text.Word(0).y, 292);
    EXPECT_EQ(text.Word(5).y, 277);  // a line of ten, and half of one between them
    EXPECT_EQ(text.GetContentRect().bottom, 275);
  }
}

TEST(VariableText, TakesTheLargestSizeThatFits) {
  // One line is bounded by width and height: "abc" is 1.5 times its size wide, so 30 allows
  // exactly 20. Sizes stay between 4 and 144, even where 4 is too large. With several lines, size
  // 10 puts "ab cd" and "ef" into 30 by 20, and a plate with plenty of room still gets only 12. An
  // empty text is sized by height alone.
  const struct {
    float width, height;
    bool several_lines;
    const char16_t* text;
    float size;
  } cases[] = {
      {1000, 15, false, u"abc", 14}, {30, 100, false, u"abc", 20},    {1000, 1000, false, u"abc", 144},
      {1, 1, false, u"abc", 4},      {30, 20, true, u"ab cd ef", 10}, {500, 500, true, u"abc", 12},
      {50, 16, false, u"", 14},
  };
  for (const auto& c : cases) {
    TypewriterText text(c.width, c.several_lines);
    // Replaces the plate of the constructor, whose height is fixed at 100.
    text.SetPlateRect({0, c.width, 0, c.height});
    text.SetAutoFontSize(true);
    EXPECT_EQ(text.Set(c.text).GetFontSize(), c.size) << c.width << " x " << c.height;
  }
}

TEST(VariableText, ACombCentresEachWordInItsCell) {
  TypewriterText text(100, false);
  // Five cells of 20. Aligned to the right, three letters fill the last three cells, from 40 on:
  // the middle of the first is 50, less half a letter makes 47.5. Letters beyond the fifth cell
  // are dropped.
  text.SetCharArray(5);
  text.SetAlignment(TextAlignment::Right);
  text.Set(u"abc");
  EXPECT_EQ(text.Word(0).x, 47.5f);
  EXPECT_EQ(text.Word(2).x, 87.5f);
  EXPECT_EQ(text.Set(u"abcdefgh").Lines(), u"abcde");
}

TEST(VariableText, PlacesLeadThroughTheText) {
  TypewriterText text(20);
  text.Set(u"ab cd\nef");
  std::vector<Place> forwards, backwards;
  for (Place at = text.GetBeginWordPlace(); at != text.GetEndWordPlace(); at = text.GetNextWordPlace(at))
    forwards.push_back(at);
  // Steps back before it stores, so it leaves out the end and takes in the beginning, just as the
  // loop above does. Only then can the two lists be equal.
  for (Place at = text.GetEndWordPlace(); at != text.GetBeginWordPlace();)
    backwards.insert(backwards.begin(), at = text.GetPrevWordPlace(at));
  EXPECT_EQ(forwards, backwards);
  EXPECT_EQ(forwards.size(), 9u);  // the second line's head is a place too

  // Seven characters and the paragraph break. That makes nine indexes for ten places, since the
  // head of a wrapped line shares its index with the end of the line before.
  EXPECT_EQ(text.GetTotalWords(), 8);
  for (int i = 0; i <= text.GetTotalWords(); ++i)
    EXPECT_EQ(text.WordPlaceToWordIndex(text.WordIndexToWordPlace(i)), i);
  // Word numbers run on through the lines of a section. The head of the second line becomes either
  // the blank that ends the first line, word 2, or the c that follows, word 3.
  EXPECT_EQ(text.AdjustLineHeader({0, 1, -1}, true), (Place{0, 0, 2}));
  EXPECT_EQ(text.AdjustLineHeader({0, 1, -1}, false), (Place{0, 1, 3}));
}

TEST(VariableText, EditsJoinAndSplitParagraphs) {
  TypewriterText text(200);
  text.Set(u"ab\ncd");
  // Splits behind the a; the place returned is the head of the new paragraph, which now begins
  // with b.
  Place at = text.InsertSection({0, 0, 0});
  EXPECT_EQ(at, (Place{1, 0, -1}));
  text.RearrangeAll();
  EXPECT_EQ(text.Lines(), u"a/b/cd");
  // At the head of a paragraph there is no word to delete, so it is joined to the one before, and
  // the place moves behind the b. DeleteWord at the end of a paragraph joins the next one from the
  // other side and stays where it is.
  EXPECT_EQ(text.DeletePrevWord({2, 0, -1}), (Place{1, 0, 0}));
  EXPECT_EQ(text.DeleteWord({0, 0, 0}), (Place{0, 0, 0}));
  text.RearrangeAll();
  EXPECT_EQ(text.Lines(), u"abcd");

  text.Set(u"ab\ncd\nef");
  // The range begins behind its first place and includes its last: b, both breaks, cd and e go,
  // and a and f meet.
  text.DeleteWords({{0, 0, 0}, {2, 0, 0}});
  text.RearrangeAll();
  EXPECT_EQ(text.Lines(), u"af");

  text.SetLimitChar(5);
  // Two characters are there already, so only three of the seven go in, the tab as a blank. Once
  // the text is full, InsertWord returns the place it was given.
  at = text.InsertText({0, 0, 0}, u"1\t34567");
  text.RearrangeAll();
  EXPECT_EQ(text.Lines(), u"a1 3f");
  EXPECT_EQ(text.InsertWord(at, {.character = u'x'}), at);

  // Zero lifts the limit. The place below lies beyond the text and is brought back to its end.
  text.SetLimitChar(0);
  text.InsertWord({9, 0, 4}, {.character = u'x'});
  text.RearrangeAll();
  EXPECT_EQ(text.Lines(), u"a1 3fx") << "behind the last paragraph";
}

TEST(VariableText, ASurrogatePairIsOneCharacter) {
  TypewriterText text(200);
  text.Set(u"a\U0001F600b");
  EXPECT_EQ(text.Word(1).code_point, U'\U0001F600');
  // The first half carries the whole width and the second none, so the pair counts once although
  // it takes two indexes.
  EXPECT_EQ(text.Word(1).width, 10);
  EXPECT_EQ(text.Word(2).width, 0);
  EXPECT_EQ(text.Word(1).font_index, 1);
  // With skip_clusters a step crosses both halves, and deleting from either side removes both.
  // Otherwise half a pair would be left in the text.
  EXPECT_EQ(text.GetNextWordPlace({0, 0, 0}, /*skip_clusters=*/true), (Place{0, 0, 2}));
  EXPECT_EQ(text.GetPrevWordPlace({0, 0, 2}, /*skip_clusters=*/true), (Place{0, 0, 0}));
  EXPECT_EQ(text.DeletePrevWord({0, 0, 2}), (Place{0, 0, 0}));
  text.RearrangeAll();
  EXPECT_EQ(text.Lines(), u"ab");

  // Halves that arrive one after the other, as from a keyboard, become one character at the next
  // layout, shown by the second font being chosen.
  Place at = text.InsertWord({0, 0, 0}, {.character = 0xD83D});
  text.InsertWord(at, {.character = 0xDE00});
  text.RearrangeAll();
  EXPECT_EQ(text.Word(1).font_index, 1);
  text.DeleteWord({0, 0, 0});
  text.RearrangeAll();
  EXPECT_EQ(text.Lines(), u"ab");
}

// What was typed is what is read, whatever the order on the line.
TEST(VariableText, HebrewRunsToTheLeft) {
  // The first letter decides for all.
  const struct {
    const char16_t* text;
    // Left edges in typed order. In the second text the line of 45 begins at the right, with the
    // first letter at 40, but the digits of 12 still run from 20 to 25 and abc from 0 to 10.
    std::array<float, 9> places;
  } cases[] = {{u"abc 12 \u05D0\u05D1", {0, 5, 10, 15, 20, 25, 30, 40, 35}},
               {u"\u05D0\u05D1 12 abc", {40, 35, 30, 20, 25, 15, 0, 5, 10}}};
  for (const auto& c : cases) {
    TypewriterText text(200);
    text.Set(c.text);
    EXPECT_EQ(text.Lines(), c.text);
    for (int i = 0; i < 9; ++i) EXPECT_EQ(text.Word(i).x, c.places[i]) << i;
  }
  // A point in the middle of a word leads back to it.
  TypewriterText text(200);
  text.Set(cases[1].text);
  const float y = text.Word(0).y;
  // The first letter covers 40 to 45 and is read from the right: 41 is in its left half, so the
  // place is behind it, while 44 is before it. In abc, which runs to the right, the halves mean
  // the opposite.
  EXPECT_EQ(text.SearchWordPlace({41, y}), (Place{0, 0, 0}));
  EXPECT_EQ(text.SearchWordPlace({1, y}), (Place{0, 0, 5}));
  EXPECT_EQ(text.SearchWordPlace({4, y}), (Place{0, 0, 6}));

  EXPECT_EQ(text.SearchWordPlace({36, y}), (Place{0, 0, 1}));
  EXPECT_EQ(text.SearchWordPlace({39, y}), (Place{0, 0, 0}));
  EXPECT_EQ(text.SearchWordPlace({44, y}), (Place{0, 0, -1}));

  // Each line is ordered by itself.
  TypewriterText narrow(20);
  // Lines are broken in typed order, after the blank, and only then turned. Turning the whole
  // paragraph first would put its end on the upper line.
  narrow.Set(u"\u05D0\u05D1 \u05D2\u05D3");
  EXPECT_GT(narrow.Word(0).x, narrow.Word(1).x);
  EXPECT_GT(narrow.Word(0).y, narrow.Word(3).y);
  EXPECT_EQ(narrow.Word(4).x, 0);
  EXPECT_EQ(narrow.Word(1).x, 0);  // the blank hangs over
}

// Lines as they stand on a page, from left to right.
TEST(ReadingOrder, WhatWasReadIsShownAsItStood) {
  using Layout = CJXQPDF_Text_Layout;
  const std::u16string lines[] = {
      u"תומגוד Design Pattern(s) שומיש", u"(הנשי אסרג) OWASP TOP 10", u"Injection (הקרזה)",
      u"קרפ (word(s) and more) ףוסבו",   u"(דחא) םולש (םיינש)",       u"The word םולש (peace) is Hebrew",
  };
  for (const std::u16string& line : lines) {
    SCOPED_TRACE(testing::Message() << &line - lines);
    // The line still has its brackets as drawn. Once they are turned to what they mean, the same
    // direction must be found without turning.
    const Layout::Paragraph direction = Layout::DirectionOf({&line, 1}, /*turns_brackets=*/true);
    const std::u16string meant = Layout::TurnBrackets(line, direction);
    EXPECT_EQ(Layout::DirectionOf({&meant, 1}, /*turns_brackets=*/false), direction);
    std::u16string read, shown;
    for (const int index : Layout::GetReadingOrder(meant, direction)) read += meant[index];
    Layout layout;
    layout.Reorder(read, direction);
    std::vector<int> order;
    layout.GetDisplayOrder(0, static_cast<int>(read.size()), 0, order);
    // Within a run to the left an opening bracket is drawn as a closing one, so such characters
    // are mirrored before they are compared with the page.
    for (const int index : order)
      shown += layout.IsRightToLeft(index) ? static_cast<char16_t>(MirroredChar(read[index])) : read[index];
    EXPECT_EQ(shown, line);
  }
}

TEST(ReadingOrder, ALineFromTheLeftMayBeginWithAHebrewWord) {
  using Layout = CJXQPDF_Text_Layout;
  const std::pair<std::u16string, std::u16string> cases[] = {{u"בא az דג", u"אב az גד"},
                                                             {u"az (דג בא) bz", u"az (אב גד) bz"}};
  for (const auto& [shown, read] : cases) {
    std::u16string text, shown_again;
    // The direction is given here, not found. The Hebrew words beside az are each turned where
    // they stand; the two in brackets form one run and change places as well.
    for (const int index : Layout::GetReadingOrder(shown, Layout::Paragraph::LeftToRight))
      text += shown[index];
    EXPECT_EQ(text, read);
    Layout layout;
    layout.Reorder(text, Layout::Paragraph::LeftToRight);
    std::vector<int> order;
    layout.GetDisplayOrder(0, static_cast<int>(text.size()), 0, order);
    for (const int index : order) shown_again += text[index];
    EXPECT_EQ(shown_again, shown);
  }
}

TEST(VariableText, AClickLandsOnTheNearestGap) {
  TypewriterText text(20);
  text.Set(u"ab cd");
  // The lines cover 90 to 100 and 80 to 90. The middle of a letter decides: the a ends at 5, so 2
  // falls before it and 3 behind it. Points outside the text go to its nearest end.
  const std::pair<CJXQ_PointF, Place> cases[] = {{{-5, 200}, {0, 0, -1}}, {{2, 95}, {0, 0, -1}},
                                                 {{3, 95}, {0, 0, 0}},    {{9, 95}, {0, 0, 1}},
                                                 {{3, 85}, {0, 1, 3}},    {{50, -20}, {0, 1, 4}}};
  for (const auto& [point, place] : cases) EXPECT_EQ(text.SearchWordPlace(point), place) << point.x;
  EXPECT_EQ(text.GetDownWordPlace({0, 0, 1}, {9, 95}), (Place{0, 1, 4}));
  EXPECT_EQ(text.GetUpWordPlace({0, 1, 3}, {4, 85}), (Place{0, 0, 0}));
}

TEST(VariableText, RichWordsKeepTheirPropertiesAndHeights) {
  TypewriterText text(25);
  text.SetRichText(true);
  text.Initialize();
  text.SetSecProps(0, {.alignment = TextAlignment::JustifySpaces});
  const CJXQPVT_WordProps large{.font_index = 0, .font_size = 10, .fill_color = 0xFFFF0000};
  CJXQPVT_WordProps raised = large;
  raised.script_kind = pdf::ScriptKind::Superscript;
  raised.script_scale = 0.5f;
  // The place returned is behind the last c, which is where the raised 2 has to follow.
  const Place at = text.InsertText({0, 0, -1}, u"a b cccc", pdf::FontCharset::kAnsi, {.words = &large});
  text.InsertWord(at, {.character = u'2', .props = &raised});
  text.RearrangeAll();
  EXPECT_EQ(text.Lines(), u"a b |cccc2");
  EXPECT_EQ(text.Word(0).props.fill_color, 0xFFFF0000);
  EXPECT_EQ(text.Word(8).font_size, 5);
  EXPECT_EQ(text.Word(8).width, 2.5f);
  EXPECT_EQ(text.Word(8).y, text.Word(7).y + 4);
  // The second line is 20 + 2.5 wide and "a b" only 15, so its blank takes the missing 7.5 and b
  // moves from 10 to 17.5.
  EXPECT_EQ(text.Word(2).x, 17.5f);  // stretched to the width of the second line
}

TEST(VariableText, ALetterOfAPageStaysWhereItsFirstHalfStood) {
  TypewriterText text(100);
  text.SetRichText(true);
  text.Initialize();
  const CJXQPVT_WordProps second{.font_index = 0, .font_size = 10};
  CJXQPVT_WordProps first = second;
  first.extra_advance = 3;
  const std::u16string letter = u"\U0001D447";
  text.InsertWords({0, 0, -1}, std::array<pdf::NewWord, 3>{{{.character = letter[0], .props = &first},
                                                            {.character = letter[1], .props = &second},
                                                            {.character = u'a', .props = &second}}});
  text.RearrangeAll();
  // The pair is ten wide and the 3 extra of its first half count, though the second half has other
  // properties.
  EXPECT_EQ(text.Word(2).x, 13);
}

TEST(VariableText, StretchedLinesAreAsWideAsTheWidestWhateverTheyWereBefore) {
  for (const int scale : {100, 50}) {
    SCOPED_TRACE(scale);
    const float unit = static_cast<float>(scale) / 100;
    TypewriterText text(30 * unit);
    text.SetRichText(true);
    text.Initialize();
    const CJXQPVT_WordProps props{.font_index = 0, .font_size = 10, .horz_scale = scale};
    text.InsertText({0, 0, -1}, u"a b cccccc", pdf::FontCharset::kAnsi, {.words = &props});
    using enum TextAlignment;
    // The line "a b" grows from 15 to 30, which moves b from 10 to 25. Repeated and mixed steps
    // show that no stretch is added to an earlier one, and Left has to bring back 10.
    const std::pair<TextAlignment, float> steps[] = {
        {JustifySpaces, 25}, {JustifySpaces, 25}, {Distribute, 25}, {JustifySpaces, 25}, {Left, 10}};
    for (const auto& [alignment, b] : steps) {
      text.SetSecProps(0, {.alignment = alignment});
      text.RearrangeAll();
      EXPECT_NEAR(text.Word(2).x, b * unit, 0.01f) << static_cast<int>(alignment);
    }
  }
}

TEST(VariableText, JustifiedHebrewEndsAtTheRight) {
  using enum TextAlignment;
  for (const TextAlignment alignment : {JustifySpaces, Distribute}) {
    TypewriterText text(30);
    text.SetRichText(true);
    text.Initialize();
    const CJXQPVT_WordProps props{.font_index = 0, .font_size = 10};
    text.InsertText({0, 0, -1}, u"\u05D0 \u05D1 \u05D2\u05D2\u05D2\u05D2\u05D2\u05D2 \u05D3",
                    pdf::FontCharset::kAnsi, {.words = &props});
    text.SetSecProps(0, {.alignment = alignment});
    text.RearrangeAll();
    // The positions below mean something only if the text has broken into three lines.
    ASSERT_EQ(text.Word(11).place.line, 2);
    EXPECT_NEAR(text.Word(0).x, 25, 0.01f);
    EXPECT_NEAR(text.Word(11).x, 25, 0.01f) << "the last line";
  }
}

TEST(VariableText, LettersJoinAgainOnceTheyAreShown) {
  TypewriterText text(500);
  struct Joining : test::TypewriterFonts {
    std::vector<int> GetJoinedWidths(int, std::u16string_view letters) override {
      return std::vector(letters.size(), 300);
    }
  } fonts;
  text.SetProvider(&fonts);
  text.SetPasswordChar(u'*');
  text.Set(u"\u0633\u0644\u0645");
  text.SetPasswordChar(0);
  // Three joined letters of 3 each. Widths kept from the asterisks, or from single letters, would
  // give another sum.
  EXPECT_FLOAT_EQ(text.RearrangeAll().Width(), 9);
}

// Only what has changed is set again.
TEST(VariableText, TypingIntoALongTextIsFast) {
  TypewriterText text(500);
  std::u16string long_text;
  // Paragraphs of 499 letters and blanks, each closed by a break.
  for (int i = 0; i < 100'000; ++i) long_text += i % 500 == 499 ? u'\n' : i % 7 == 6 ? u' ' : u'a';
  text.Set(long_text);
  struct Counting : test::TypewriterFonts {
    int GetCharWidth(int, char32_t, uint32_t) override { return ++asked, 500; }
    int asked = 0;
  } fonts;
  text.SetProvider(&fonts);
  text.RearrangeAll();
  const int for_all = fonts.asked;
  text.InsertWord({100, 0, 5}, {.character = u'x'});
  text.RearrangeAll();
  // Counts questions to the font instead of time, so the speed of the machine does not matter. The
  // bound allows about ten for each letter of the one changed paragraph; the check after it proves
  // that the full layout did ask this provider.
  EXPECT_LT(fonts.asked - for_all, 5'000);
  EXPECT_GT(fonts.asked, 100'000);
}

}  // namespace
