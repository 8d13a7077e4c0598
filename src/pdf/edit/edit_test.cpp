/*
 * Drives the edit engine with keys, clicks and calls, and compares text, caret, selection and
 * geometry with what is expected. TestEdit measures with typewriter fonts, so places can be worked
 * out by hand; RichEdit uses the fonts of a test document, for scripts, styles and lists. Its
 * Describe() turns the whole text into a string, which lets tests compare states across Undo and
 * Redo. Tables of cases make a new edit for each row, apart from a few tests that go on with the
 * same one.
 */
#include "pdf/edit/edit.h"

#include <gmock/gmock.h>

#include <random>

#include "base/utf8.h"
#include "pdf/edit/thai_clusters.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "testing/test_document.h"
#include "testing/typewriter_fonts.h"

namespace {

// Ten units high, so that a letter takes five.
struct TestEdit : CJXQ_Edit {
  // The top of the text is at y = 100 and each line is ten high, so y = 95 hits the first line and
  // y = 85 the second. A width of 20 holds four letters. The text is set last, when the settings
  // that decide its layout are in place.
  explicit TestEdit(float width, std::u16string_view text = {}, bool rich = false) {
    SetProvider(&fonts);
    SetPlateRect({0, width, 0, 100});
    SetFontSize(10);
    SetMultiLine(true);
    SetAutoReturn(true);
    EnableScroll(true);
    SetRichText(rich);
    Initialize();
    SetText(text);
  }
  std::u16string Text() const { return std::u16string(std::u16string_view(GetText())); }

  test::TypewriterFonts fonts;
};

TEST(Edit, KeysMoveThroughWrappedLines) {
  // "ab cd" would need 25 of the 20 units, so the lines are "ab ", "cd " and "ef", beginning at
  // indexes 0, 3 and 6.
  TestEdit edit(20, u"ab cd ef");  // a line for each word
  edit.MoveRight();
  edit.MoveRight();
  edit.MoveRight();  // behind the blank, which is the head of the next line
  EXPECT_EQ(edit.GetCaretIndex(), 3);
  edit.MoveDown();
  EXPECT_EQ(edit.GetCaretIndex(), 6);
  edit.MoveLeft(/*shift=*/true);
  edit.MoveLeft(/*shift=*/true);
  EXPECT_EQ(edit.GetSelText(), u"d ");
  // The selection runs from 4 to 6. Home is expected to go to its beginning, 4, and not to the
  // head of the line, which is 3.
  edit.MoveHome();
  EXPECT_EQ(edit.GetCaretIndex(), 4);
}

TEST(Edit, BackspaceTakesAwayAFirstParagraphThatIsEmpty) {
  TestEdit edit(100, u"ab\rcd", /*rich=*/true);
  // The second paragraph gets an alignment of its own, so that the test can tell which of the two
  // paragraphs survives: it has to be the one with the text.
  edit.GetVariableText().SetSecProps(1, {.alignment = pdf::TextAlignment::Centre});
  edit.SetSelByIndex(0, 2);
  edit.Clear();
  // The first Backspace removes the empty paragraph. The second one stands at the very beginning
  // and must change nothing.
  for (int i = 0; i < 2; ++i) {
    edit.Backspace();
    EXPECT_EQ(edit.Text(), u"cd");
    EXPECT_EQ(edit.GetVariableText().GetSecProps(0)->alignment, pdf::TextAlignment::Centre);
  }
  // A single Undo brings the two paragraphs back, so the second Backspace must not have left a
  // step of its own. The first paragraph is aligned left again, as it was before.
  edit.Undo();
  EXPECT_EQ(edit.GetSectionCount(), 2);
  EXPECT_EQ(edit.GetVariableText().GetSecProps(0)->alignment, pdf::TextAlignment::Left);
}

TEST(Edit, BackspaceLeavesRowsInPlace) {
  // Both texts begin with an empty paragraph, which Backspace would usually remove. Words with a
  // wide gap between them look like a row of columns and stay where they are, so two sections
  // remain. Behind a label such as "1." the same gap means nothing special, and one section is
  // left.
  for (const auto& [text, sections] : {std::pair(u"\rab      cd", 2), std::pair(u"\r1.      cd", 1)}) {
    TestEdit edit(100, text, /*rich=*/true);
    edit.SetSelByIndex(0, 0);
    edit.Backspace();
    EXPECT_EQ(edit.GetSectionCount(), sections) << Utf16ToUtf8String(text);
  }
}

// Index 3 is both the end of the first line and the head of the second, so the caret has to
// remember on which line it stands. Each case gets to the end of the first line in its own way,
// and "x" has to follow "ab" there, giving "abx cd ef" and not "ab xcd ef". In the last case
// Shift+End selects "ab" without the blank, which therefore stays.
TEST(Edit, TextTypedAtTheEndOfAWrappedLineDoesNotJoinTheNextLine) {
  const struct {
    const char* what;
    void (*go)(CJXQ_Edit&);
    std::u16string_view text;
  } cases[] = {
      {"End", [](CJXQ_Edit& edit) { edit.MoveEnd(); }, u"abx cd ef"},
      {"click",
       [](CJXQ_Edit& edit) {
         // The line "ab " ends at x = 15, so 19 is to the right of its text but still on the
         // plate.
         edit.OnMouseDown({19, 95}, false, false);
       },
       u"abx cd ef"},
      {"Up",
       [](CJXQ_Edit& edit) {
         // The caret comes from the end of the second line, and Up has to bring it to the end of
         // the first.
         edit.OnMouseDown({19, 85}, false, false), edit.MoveUp();
       },
       u"abx cd ef"},
      {"instead of the line", [](CJXQ_Edit& edit) { edit.MoveEnd(/*shift=*/true); }, u"x cd ef"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    TestEdit edit(20, u"ab cd ef");  // a line for each word
    edit.MoveHome(/*shift=*/false, /*control=*/true);
    c.go(edit);
    edit.InsertText(u"x");
    EXPECT_EQ(edit.Text(), c.text);
  }
}

// Lines of eight letters.
TEST(Edit, AHyphenForTheEndOfALineOnlyShowsThere) {
  TestEdit edit(40, {}, /*rich=*/true);
  std::vector<CJXQPVT_Word> words;
  for (const char16_t letter : std::u16string_view(u"ab docu-ment")) {
    words.push_back({.character = letter, .code_point = letter, .props = {.font_index = 0, .font_size = 10}});
    // Only this hyphen carries the flag. An ordinary one would also show in the middle of a line.
    if (letter == u'-') words.back().props.style_flags = pdf::word_style::kLineEndHyphen;
  }
  edit.InsertWords(words);
  EXPECT_EQ(edit.Text(), u"ab docu-ment");
  // "ab docu-" fills the eight places of the first line, so the break falls right behind the
  // hyphen and it shows.
  EXPECT_EQ(edit.GetTotalLines(), 2);
  edit.SetCaretByIndex(0);
  edit.InsertText(u"xxxx ", pdf::FontCharset::kDefault, nullptr, &words[0].props);
  // With five more letters the lines are "xxxx ab " and "document", both eight long. The hyphen is
  // now inside a line and is missing from the text, though the word for it still exists, as Undo
  // shows.
  EXPECT_EQ(edit.Text(), u"xxxx ab document");
  EXPECT_EQ(edit.GetTotalLines(), 2);
  edit.Undo();
  EXPECT_EQ(edit.Text(), u"ab docu-ment");
  edit.Redo();

  // No key seems to do nothing.
  edit.SetCaretByIndex(14);
  // The hidden hyphen still counts as an index: "u" ends at 12, the hyphen at 13 and "m" at 14.
  // Two steps to the left pass "m" and "u" and end at 11, so no step may be spent on the hyphen
  // alone.
  edit.MoveLeft();
  edit.MoveLeft();
  EXPECT_EQ(edit.GetCaretIndex(), 11);
  edit.MoveRight();
  // The caret is behind "u" again, on whichever side of the hyphen. Backspace has to take the
  // visible "u" and not the hyphen.
  edit.Backspace();
  EXPECT_EQ(edit.Text(), u"xxxx ab docment");
}

TEST(Edit, ADoubleClickSelectsAWholeWord) {
  // Words end where the script changes, but digits stay with the ideographs that count them, as in
  // a year or a date. Points, commas, colons and hyphens belong to a number only between its
  // digits: the comma inside "2,829.75" is selected with it, the one behind it is not.
  const struct {
    std::u16string_view text;
    int letter;  // that is clicked
    std::u16string_view word;
  } cases[] = {
      {u"die Größe, слово", 6, u"Größe"},
      {u"die Größe, слово", 13, u"слово"},
      {u"слово 中文", 6, u"中文"},
      {u"2024年度の予算、", 5, u"2024年度"},
      {u"、9月24日中秋节", 4, u"9月24日"},
      {u"、9月24日中秋节", 10, u"中秋节"},
      {u"東京へようこそ", 5, u"へようこそ"},
      {u"로 신체에 입은", 4, u"신체에"},
      {u"の、データを", 3, u"データ"},
      {u"in 2024.", 4, u"2024"},
      {u"EUR 2,829.75, net", 4, u"2,829.75"},
      {u"EUR 2,829.75, net", 9, u"2,829.75"},
      {u"on 2024-05-12", 7, u"2024-05-12"},
      {u"from 9:30-", 7, u"9:30"},
      {u"A4.5 sheets", 1, u"A4.5"},
      {u"PDFملف", 1, u"PDF"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(Utf16ToUtf8String(c.text));
    TestEdit edit(200, c.text);
    // A letter is 5 wide, so this point is 2 units inside the chosen one: letter 9 is hit at x =
    // 47. In "EUR 2,829.75, net" that is the decimal point, which has to select the whole number
    // too.
    edit.SelectWordAtPoint({5 * static_cast<float>(c.letter) + 2, 95});
    EXPECT_EQ(edit.GetSelText(), c.word);
  }
}

// Gaps part words where there are no blanks. All letters may have one.
TEST(Edit, ADoubleClickTellsSpacedLettersFromWords) {
  const struct {
    float letter_gap, word_gap;
    std::u16string_view word;
  } cases[] = {{0, 3, u"ab"}, {3, 8, u"ab"}, {3, 3, u"abcd"}};
  // A gap of 3 parts words where the other letters have none, but not where all have 3. There only
  // a clearly wider one does, such as 8.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.letter_gap);
    TestEdit edit(200, {}, /*rich=*/true);
    std::vector<CJXQPVT_Word> words;
    for (const char16_t letter : std::u16string_view(u"abcd")) {
      // The gap follows its letter, so the one behind "b" is what may part "ab" from "cd".
      const float gap = letter == u'b' ? c.word_gap : c.letter_gap;
      words.push_back({.character = letter,
                       .code_point = letter,
                       .props = {.font_index = 0, .font_size = 10, .extra_advance = gap}});
    }
    edit.InsertWords(words);
    edit.SelectWordAtPoint({2, 95});
    EXPECT_EQ(edit.GetSelText(), c.word);
  }
}

// TeX draws "´" over the letter before or behind it. All letters are 5 wide here.
TEST(Edit, ADoubleClickTakesAccentsWithTheirLetters) {
  constexpr std::u16string_view kText = u"a\u00B4b";
  const struct {
    float behind_first, behind_accent;
    std::u16string_view word;
  } cases[] = {{-7, 2, kText},  // over "a", and further left than that ends
               {2, -7, kText},  // over "b", and begins further right
               {0, 0, u"a"}};   // beside both
  for (const auto& c : cases) {
    SCOPED_TRACE(c.behind_first);
    TestEdit edit(200, {}, /*rich=*/true);
    std::vector<CJXQPVT_Word> words;
    for (const char16_t letter : kText) {
      // With -7 behind "a", which ends at 5, the accent reaches from -2 to 3, and 2 more put "b"
      // at 5, where it would be without an accent. With 2 and then -7 the accent reaches from 7 to
      // 12 and "b" again from 5 to 10. With no gaps the accent has 5 to 10 for itself and belongs
      // to neither letter.
      const float gap = words.empty() ? c.behind_first : words.size() == 1 ? c.behind_accent : 0;
      words.push_back({.character = letter,
                       .code_point = letter,
                       .props = {.font_index = 0, .font_size = 10, .extra_advance = gap}});
    }
    edit.InsertWords(words);
    edit.SelectWordAtPoint({1, 95});
    EXPECT_EQ(edit.GetSelText(), c.word);
  }
}

// Text with the fonts of a document, which grow with it.
class RichEdit : public CJXQ_Edit {
 public:
  // The font map is built from the document, so document_ has to be declared before fonts_:
  // members are initialised in the order of their declaration.
  explicit RichEdit(const CJXQ_FloatRect& plate, bool rich = true) : fonts_(*document_) {
    SetFontMap(&fonts_);
    SetPlateRect(plate);
    SetFontSize(10);
    SetMultiLine(true);
    SetAutoReturn(true);
    SetRichText(rich);
    Initialize();
  }

  // All that a saved text would keep.
  std::string Describe() {
    // Two texts count as equal when these strings are. Whatever is not written here, such as the
    // caret or the selection, is not compared, and places are rounded to two decimals. A property
    // that Undo has to restore must be added here to be tested.
    std::string all;
    const auto add = [&](const char* format, auto... values) {
      all += std::string_view(CJXQ_ByteString::Format(format, values...));
    };
    for (int i = 0; i < GetSectionCount(); ++i) {
      const auto props = GetVariableText().GetSecProps(i).value();
      add("\n%d: align %d list %d spacing %g", i, static_cast<int>(props.alignment), props.list_kind,
          props.line_spacing);
      const std::vector<CJXQPVT_LineProps> lines = GetSectionLineProps(i).value();
      for (const CJXQPVT_LineProps& line : lines) add(" [%g %g]", line.indent, line.spacing);
      auto it = GetVariableText().GetIterator();
      // Word -1 is the place in front of the section's first word, so the first NextWord() reaches
      // word 0. The loop ends when the iterator enters the next section.
      for (it.SetAt({i, 0, -1}); it.NextWord() && it.GetAt().section == i;) {
        const auto word = it.GetWord();
        if (!word) continue;
        const CJXQPVT_WordProps& look = word->props;
        add(" %x@%.2f,%.2f/%d/%d/%g/%x/%x/%g%s", word->character, word->x, word->y, look.font_index,
            static_cast<int>(look.char_code), look.font_size, look.fill_color, look.style_flags,
            look.extra_advance, word->continues_cluster ? "+" : "");
      }
    }
    return all;
  }

 private:
  test::TestDocument document_;
  CPWL_FontMap fonts_;
};

// As a word processor does with exact distances between lines, but for letters that would touch.
TEST(Edit, TextThatIsThereStaysWhereItIsWhenTallerLettersAreTyped) {
  RichEdit edit({0, 70, 0, 400});
  edit.GetVariableText().SetKeepsLineHeights(true);
  edit.SetText(u"One line and another, and a third one");
  const auto baselines = [&] {
    std::vector<float> all;
    // The line is read before the step to the next, so the first one is included. The loop ends
    // only through the return.
    for (auto it = edit.GetVariableText().GetIterator();;) {
      all.push_back(it.GetLine()->y);
      if (!it.NextLine()) return all;
    }
  };
  const std::vector<float> before = baselines();
  ASSERT_EQ(before.size(), 3u);
  const float distance = before[0] - before[1];
  const struct {
    const char* what;
    std::u16string_view text;
    float size;
    int index;
    // Index of the first line that moves down; the lines from there on have to move and those
    // above must stay.
    int first_moved;  // 3: none
  } cases[] = {
      {"an ideograph in the first line", u"\u6F22", 10, 3, 3},
      {"an ideograph in the last line", u"\u6F22", 10, 37, 3},
      {"a larger letter in the first line", u"x", 20, 3, 3},
      {"a much larger one in the second", u"M", 40, 14, 1},
      {"one that reaches down to the last", u"g", 40, 3, 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    edit.SetCaretByIndex(c.index);
    // The letter takes the look of the word at the caret and differs only in its size, so nothing
    // else can move the lines.
    CJXQPVT_WordProps props = edit.GetCaretWord()->props;
    props.font_size = c.size;
    const std::string text_before = edit.Describe();
    ASSERT_TRUE(edit.InsertText(c.text, pdf::FontCharset::kDefault, nullptr, &props));
    const std::vector<float> after = baselines();
    for (int i = 0; i < 3; ++i) EXPECT_EQ(after[i] < before[i], i >= c.first_moved) << i;
    edit.Backspace();
    // Once the tall letter is gone, the lines have to return to their old places without any Undo.
    // This is also why `before` holds for all cases.
    EXPECT_EQ(edit.Describe(), text_before);
    // One step is for the Backspace and one for the insertion.
    edit.Undo();
    edit.Undo();
    EXPECT_EQ(edit.Describe(), text_before);
  }

  // Another size for all of the text is another matter.
  edit.SelectAll();
  const CJXQPVT_WordProps larger{.font_size = 20};
  edit.SetSelWordProps(pdf::TextProperty::kFontSize, larger);
  // Sizes go from 10 to 20 for the whole text, so the distance has to double although line heights
  // are otherwise kept.
  EXPECT_FLOAT_EQ(baselines()[0] - baselines()[1], 2 * distance);
}

// TeX draws the accent first and the letter below it.
TEST(Edit, AccentsStayOnTheirLettersInAnotherSize) {
  TestEdit edit(100, {}, /*rich=*/true);
  std::vector<CJXQPVT_Word> words;
  for (const char16_t letter : std::u16string_view(u"h\u00B4e"))
    words.push_back({.character = letter, .code_point = letter, .props = {.font_index = 0, .font_size = 10}});
  words[1].props.extra_advance = -5;  // the width of a letter
  edit.InsertWords(words);
  edit.SelectAll();
  edit.SetRichFontSize(20);
  std::vector<float> places;
  for (auto it = edit.GetVariableText().GetIterator(); it.NextWord();) places.push_back(it.GetWord()->x);
  ASSERT_EQ(places.size(), 3u);
  // At size 10 the accent begins at 5, and its gap of -5 puts "e" at 5 too. At size 20 letters are
  // 10 wide and both have to begin at 10, so the gap must grow to -10. If it stayed at -5, "e"
  // would begin at 15.
  EXPECT_FLOAT_EQ(places[1], places[2]);
}

// Where two lines of a page were joined, a small blank is widened to the others.
TEST(Edit, AWidenedBlankStaysLikeTheOthersInAnotherSize) {
  TestEdit edit(400, {}, /*rich=*/true);
  edit.InsertText(u"on an elk");
  std::vector<CJXQPVT_Word> words = edit.GetAllWords();
  words[5].props.font_size = 4;
  // The extra advance makes up for what the smaller size takes away. For a blank 5 wide at size
  // 10, size 4 leaves 2, and 5 * (1 - 4 / 10) = 3 is added.
  words[5].props.extra_advance = words[2].width * (1 - 4 / words[2].font_size);
  edit.SelectAll();
  edit.InsertWords(words);
  for (const float size : {15.0f, 7.0f}) {
    SCOPED_TRACE(size);
    edit.SelectAll();
    edit.SetSelWordProps(pdf::TextProperty::kFontSize, {.font_size = size});
    words = edit.GetAllWords();
    // The filling must not be kept on top of the new size: at 15 a blank is 7.5 wide, and 3 more
    // would make it 10.5. The second round shrinks the text, starting from what the first one
    // left.
    EXPECT_NEAR(words[5].width, words[2].width, 0.01);
  }
}

TEST(Edit, WordsStayBoldAndItalicInAnotherFamily) {
  using namespace pdf::word_style;
  // The chosen fonts are regular ones, so bold and italic have to be imitated when the old font
  // had them in its own face. Within one family it is different: going from Helvetica-Bold to
  // Helvetica asks for the regular face, and no style is added.
  const struct {
    const char16_t *old_font, *font;
    uint32_t styles;
  } cases[] = {{u"Helvetica-Bold", u"Times New Roman", kSyntheticBold},
               {u"Times New Roman Bold Italic", u"Helvetica", kSyntheticBold | kSyntheticItalic},
               {u"Helvetica", u"Times New Roman", 0},
               {u"Helvetica-Bold", u"Helvetica", 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(Utf16ToUtf8String(c.old_font));
    RichEdit edit({0, 200, 0, 400});
    const auto font = [&](const char16_t* name) {
      return edit.GetFontMap()->FontIndexForName(name, pdf::FontCharset::kDefault);
    };
    const CJXQPVT_WordProps old_look{.font_index = font(c.old_font), .font_size = 10};
    edit.SetText(u"word", pdf::FontCharset::kDefault, nullptr, &old_look);
    edit.SelectAll();
    edit.SetSelWordProps(pdf::TextProperty::kFont, {.font_index = font(c.font)});
    const CJXQPVT_WordProps look = edit.GetAllWords()[0].props;
    EXPECT_EQ(look.font_index, font(c.font));
    EXPECT_EQ(look.style_flags & (kSyntheticBold | kSyntheticItalic), c.styles);
  }
}

// TeX draws the accent first and the letter below it. Above capitals it is raised, which another font undoes:
// there it stays beside its letter, where it is seen.
TEST(Edit, AccentsStayOnSmallLettersInAnotherFont) {
  // The offset is that of the accent from the baseline: 0 for one at its usual height, and -2.2
  // for one that was moved for a capital.
  for (const float offset : {0.0f, -2.2f}) {
    SCOPED_TRACE(offset);
    RichEdit edit({0, 200, 0, 400});
    const CJXQPVT_WordProps look{.font_index = 0, .font_size = 10};
    edit.SetText(u"h\u00B4e", pdf::FontCharset::kDefault, nullptr, &look);
    std::vector<CJXQPVT_Word> words = edit.GetAllWords();
    // This puts the middle of "e" under the middle of the accent, whatever their widths are. If
    // the accent is 4 wide and "e" 6, the gap is -5: "e" begins 1 to the left of the accent, and
    // both have their middle at 2.
    words[1].props.extra_advance = -(words[1].width + words[2].width) / 2;
    words[1].props.baseline_offset = offset;
    edit.SelectAll();
    edit.InsertWords(words);
    edit.SelectAll();
    const int font = edit.GetFontMap()->FontIndexForName(u"Courier", pdf::FontCharset::kDefault);
    edit.SetSelWordProps(pdf::TextProperty::kFont, {.font_index = font});
    words = edit.GetAllWords();
    ASSERT_EQ(words[1].font_index, font);
    // The width of a word includes its extra advance, so that is taken off to get the width of the
    // accent alone.
    const float accent_width = words[1].width - words[1].props.extra_advance;
    const float distance = words[2].x + words[2].width / 2 - (words[1].x + accent_width / 2);
    // Courier's letters are all equally wide, so two that stand side by side have their middles
    // one width apart. With no offset, the middles have to coincide. The tolerance is 1 unit.
    EXPECT_NEAR(distance, offset == 0 ? 0 : accent_width, 1);
  }
}

TEST(Edit, AWordThatGetsAnotherFontKeepsItsSizeAndColour) {
  RichEdit edit({0, 200, 0, 400});
  const CJXQPVT_WordProps look{.font_index = 0, .font_size = 30, .fill_color = 0xFF123456};
  edit.SetText(u"word", pdf::FontCharset::kDefault, nullptr, &look);
  const int font = edit.GetFontMap()->FontIndexForName(u"Courier", pdf::FontCharset::kDefault);
  // Indexes count from 1 here, so 2 is the word that GetAllWords() returns at 1. Only the font is
  // given; the size and colour left at their defaults must not replace those of the word.
  edit.SetWordPropsByIndex({{2, {.font_index = font}}});
  const CJXQPVT_WordProps changed = edit.GetAllWords()[1].props;
  EXPECT_EQ(changed.font_index, font);
  EXPECT_EQ(changed.font_size, 30);
  EXPECT_EQ(changed.fill_color, look.fill_color);
}

TEST(Edit, ABlankThatIsLeftAloneKeepsItsHeightWhenThatIsDoneAgain) {
  RichEdit edit({0, 200, 0, 400});
  edit.SetText(u"Large \nbelow");
  edit.SetSelByIndex(0, 2);
  edit.SetRichFontSize(30);
  edit.SetCaretByIndex(5);
  // Index 5 is behind "Large", so Enter leaves the blank alone at the head of a new paragraph. How
  // high that line is has no letter to go by, and Redo has to arrive at the same height as the
  // first time.
  edit.InsertReturn();
  const std::string text = edit.Describe();
  edit.Undo();
  edit.Redo();
  EXPECT_EQ(edit.Describe(), text);
}

// Pieces for the random edits below. They cover text in both directions, letters that join, Thai
// marks above and below a letter, characters of two units, ideographs and a paragraph end.
constexpr std::u16string_view kScripts[] = {u"plain words",
                                            u"\u05E9\u05DC\u05D5\u05DD 123",
                                            u"\u0645\u0631\u062D\u0628\u0627",
                                            u"\u0644\u0627 \u0633\u0644\u0627\u0645",
                                            u"\u0E01\u0E34\u0E19\u0E19\u0E49\u0E33",
                                            u"\U0001F600\U0001F680",
                                            u"\u03B1\u03B2\u03B3",
                                            u"\u65B9\u5411",
                                            u"a\nb",
                                            u"7"};

TEST(Edit, LinesThatDrewCloserDoSoAgainThoughTheTextWasEnteredElsewhereSince) {
  TestEdit edit(20, u"ab cd", /*rich=*/true);
  edit.GetVariableText().SetKeepsLineHeights(true);
  // A depth of 35 is too little for the four lines of ten that follow, so the lines have to move
  // closer together.
  edit.GetVariableText().SetDepth(35);
  edit.SetSelByIndex(5, 5);
  edit.InsertText(u" ef gh");
  const float height = edit.GetContentRect().Height();
  edit.Undo();
  // With this depth the lines would have room for their full height. Redo still has to give the
  // closer lines that the insertion once made, not lay the text out for the new depth.
  edit.GetVariableText().SetDepth(1000);
  edit.Redo();
  EXPECT_LT(height, 40);  // of four lines
  EXPECT_FLOAT_EQ(edit.GetContentRect().Height(), height);
}

TEST(Edit, UndoAndRedoLeadThroughAllTexts) {
  RichEdit edit({0, 200, 0, 400});  // it fills up now and then
  edit.SetLimitChar(600);
  edit.SetText(u"The first\ntext \u0645\u0631\u062D\u0628\u0627\n\u0E17\u0E35\u0E48 end");
  // The preparations are kept out of the history, so that undoing everything ends at the state
  // described in `first`. Calls that may add a step belong between the two switches.
  edit.EnableUndo(false);
  edit.SetSelByIndex(1, 3);
  edit.SetRichFontSize(8);
  CJXQPVT_WordProps raised = edit.GetAllWords()[1].props;  // above the middle of its line, as on some pages
  raised.baseline_offset = 1.5f;
  edit.SetWordPropsByIndex({{2, raised}, {3, raised}});
  edit.EnableUndo(true);
  const std::string first = edit.Describe();

  // The seed is fixed, so a failure comes back in the next run.
  std::mt19937 random(5);
  const auto below = [&](int end) { return static_cast<int>(random() % end); };
  const auto change = [&](pdf::TextProperty property, const CJXQPVT_WordProps& props) {
    edit.SetRichTextProp(property, nullptr, &props);
  };
  // Each entry is equally likely, so inserting text, which is listed twice, happens twice as often
  // as the others. That keeps the text from being deleted faster than it grows.
  const std::function<void()> edits[] = {
      [&] { edit.InsertText(kScripts[below(std::size(kScripts))]); },
      [&] { edit.InsertText(kScripts[below(std::size(kScripts))]); },
      [&] {
        const std::u16string_view text = kScripts[below(std::size(kScripts))];
        // This is a single UTF-16 unit, which may be half of an emoji or a Thai mark without its
        // letter.
        edit.InsertWord(text[below(static_cast<int>(text.size()))]);
      },
      [&] { edit.InsertReturn(); },
      [&] { edit.Backspace(); },
      [&] { edit.Delete(); },
      [&] { edit.Clear(); },
      [&] { edit.InsertWords(edit.GetSelectionWords()); },
      [&] { change(pdf::TextProperty::kFontSize, {.font_size = static_cast<float>(6 + below(6))}); },
      [&] { change(pdf::TextProperty::kColor, {.fill_color = static_cast<uint32_t>(random())}); },
      [&] { change(pdf::TextProperty::kBold, {.style_flags = below(2) * pdf::word_style::kSyntheticBold}); },
      [&] {
        change(pdf::TextProperty::kItalic, {.style_flags = below(2) * pdf::word_style::kSyntheticItalic});
      },
      [&] { edit.SetRichAlignment(static_cast<pdf::TextAlignment>(below(5))); },
      [&] { edit.SetIndent(static_cast<float>(below(20)), CJXQ_Edit::IndentMode::Set, below(2)); },
      [&] { edit.SetLineSpacing(1 + 0.1f * static_cast<float>(below(4))); },
      [&] { edit.SetBulletsOrList(below(10) ? 0 : 13 + below(6)); },
      [&] {
        edit.SetTextFormat({.mask = pdf::text_format::kFontSize | pdf::text_format::kUnderline,
                            .size_mode = below(3),
                            .font_size = 2,
                            .underline = below(2) == 0});
      },
  };
  for (int i = 0; i < 5000; ++i) {
    const int words = edit.GetTotalWords();
    // A third of the edits get a new selection of up to eleven words, a third a new caret, and the
    // rest go on where the last one ended. The last kind matters because successive typing and
    // deleting may be treated together.
    if (below(3) == 0) {
      const int begin = below(words + 1);
      edit.SetSelByIndex(begin, std::min(begin + below(12), words));
    } else if (below(2) == 0) {
      edit.SetCaretByIndex(below(words + 1));
    }
    edits[below(std::size(edits))]();
  }
  const std::string last = edit.Describe();
  int steps = 0;
  while (edit.Undo()) ++steps;
  // Guards against a history that is nearly empty, with which the comparisons would prove little.
  EXPECT_GT(steps, 2000);
  EXPECT_EQ(edit.Describe(), first);
  while (edit.Redo()) --steps;
  // As many steps have to be redone as were undone, and not one more.
  EXPECT_EQ(steps, 0);
  EXPECT_EQ(edit.Describe(), last);
}

TEST(Edit, TypedTextLooksLikeWhatItReplacesOrWhatStandsBesideIt) {
  const struct {
    const char* what;
    void (*type)(CJXQ_Edit&);
    std::string_view sizes;  // of the words "ab", "cd" and, on a line of its own, "e"
  } cases[] = {
      {"behind a word", [](CJXQ_Edit& edit) { edit.SetCaretByIndex(2), edit.InsertWord(U'x'); }, "111223"},
      {"at the beginning", [](CJXQ_Edit& edit) { edit.SetCaretByIndex(0), edit.InsertText(u"x"); }, "111223"},
      {"over a selection", [](CJXQ_Edit& edit) { edit.SetSelByIndex(2, 4), edit.InsertText(u"xy"); },
       "11223"},
      {"over what was cleared",
       [](CJXQ_Edit& edit) { edit.SetSelByIndex(2, 4), edit.Clear(), edit.InsertWord(U'x'); }, "1123"},
      {"for a letter",
       [](CJXQ_Edit& edit) { edit.SetCaretByIndex(3), edit.Backspace(), edit.InsertWord(U'x'); }, "11223"},
      {"on a new line",
       [](CJXQ_Edit& edit) { edit.MoveEnd(false, true), edit.InsertReturn(), edit.InsertWord(U'x'); },
       "112233"},
      {"where nothing is left", [](CJXQ_Edit& edit) { edit.DeleteAll(), edit.InsertWord(U'x'); }, "9"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    TestEdit edit(100, {}, /*rich=*/true);
    // Size 9 is used by no word below, so it shows where the typed text fell back to this look.
    // That may happen only when nothing is left to copy from.
    edit.SetTypingLook({.font_index = 0, .font_size = 9});
    std::vector<CJXQPVT_Word> words;
    // Sizes serve as names for the words: "ab" has 1, "cd" has 2 and "e" has 3. Behind "b" a typed
    // letter takes 1. Where "cd" was selected or has just been cleared it takes 2, although "b"
    // stands right beside it.
    for (const auto& [letter, size] :
         {std::pair(u'a', 1), {u'b', 1}, {u'c', 2}, {u'd', 2}, {u'\r', 2}, {u'e', 3}})
      words.push_back(
          {.character = letter, .props = {.font_index = 0, .font_size = static_cast<float>(size)}});
    edit.InsertWords(words);
    c.type(edit);
    std::string sizes;
    for (auto it = edit.GetIterator(); it.NextWord();) {
      if (const auto word = it.GetWord()) sizes += std::to_string(static_cast<int>(word->font_size));
    }
    EXPECT_EQ(sizes, c.sizes);
  }
}

// The page's last line would end there, its gap open there, and its glyph be drawn there once more.
TEST(Edit, NewWordsTakeTheLookOfAWordFromAPageButNotItsPlace) {
  const struct {
    const char* what;
    void (*add)(CJXQ_Edit&, const CJXQPVT_WordProps& look);
  } cases[] = {
      {"typed",
       [](CJXQ_Edit& edit, const CJXQPVT_WordProps& look) {
         edit.SetTypingLook(look);
         edit.InsertText(u"xy");
       }},
      {"given that look",
       [](CJXQ_Edit& edit, const CJXQPVT_WordProps& look) {
         edit.InsertText(u"xy", pdf::FontCharset::kDefault, nullptr, &look);
       }},
      {"in place of the word",
       [](CJXQ_Edit& edit, const CJXQPVT_WordProps&) {
         edit.ReplaceRange({0, 0, 0}, {0, 0, 0}, u"xy");
       }},
      {"a number", [](CJXQ_Edit& edit, const CJXQPVT_WordProps&) { edit.SetBulletsOrList(13, 0); }},
  };
  using namespace pdf::word_style;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    RichEdit edit({0, 400, 0, 400});
    // The word has a look that may be passed on, here its underline, and marks that describe only
    // its own place on the page. The new words must take the first and leave the second.
    const CJXQPVT_WordProps of_page{
        .font_index = edit.GetFontMap()->FontIndexForName(u"Helvetica", pdf::FontCharset::kDefault),
        .font_size = 10,
        .style_flags = kUnderline | kOtherText | kFixedWidth,
        .on_page = {.glyph = 7, .line_width = 50, .began_last_line = true}};
    edit.InsertWords({{.character = u'a', .code_point = u'a', .props = of_page}});
    c.add(edit, of_page);
    int count = 0;
    for (const CJXQPVT_Word& word : edit.GetAllWords()) {
      if (word.character == u'a') continue;
      EXPECT_EQ(word.props.on_page, pdf::WordOnPage());
      // A list number is marked as a label, which is right for it, so this flag is left out of the
      // comparison. Of the others only the underline may remain.
      EXPECT_EQ(word.props.style_flags & ~kListLabel, kUnderline);
      ++count;
    }
    // Both "xy" and the number "1." have two characters. The count makes sure that the loop has
    // checked something.
    EXPECT_EQ(count, 2);
  }
}

TEST(Edit, RichTextShrinksAsItIsTypedAndGrowsBack) {
  TestEdit edit(60, {}, /*rich=*/true);
  edit.SetMultiLine(false);
  edit.SetAutoReturn(false);
  edit.SetTypingLook({.font_index = 0, .font_size = 10});
  edit.SetAutoFit(true);
  const auto sizes = [&] {
    std::vector<float> all;
    for (auto it = edit.GetIterator(); it.NextWord();) all.push_back(it.GetWord()->font_size);
    return all;
  };
  // The two sizes differ, so the test can tell whether shrinking keeps their proportion.
  edit.InsertWords({{.character = u'a', .props = {.font_index = 0, .font_size = 20}},
                    {.character = u'b', .props = {.font_index = 0, .font_size = 10}}});
  for (int i = 0; i < 20; ++i) {
    EXPECT_TRUE(edit.InsertWord(U'x'));
    EXPECT_LE(edit.GetContentRect().Width(), 60);
  }
  // At full size the text would be 10 + 5 + 20 * 5 = 115 wide. To fit into 60, size 10 has to
  // shrink to about 5.2, and size 20 to twice that.
  EXPECT_LT(sizes().back(), 6);
  EXPECT_NEAR(sizes()[0], 2 * sizes().back(), 0.01f);
  const std::vector<float> full = sizes();
  while (edit.GetTotalWords() > 2) edit.Backspace();
  // The original sizes have to come back without rounding errors that add up over the many steps.
  EXPECT_THAT(sizes(), testing::Pointwise(testing::FloatNear(0.01f), {20, 10}));

  while (edit.GetTotalWords() < 22) edit.Undo();
  EXPECT_THAT(sizes(), testing::Pointwise(testing::FloatNear(0.01f), full));
  edit.SelectAll();
  edit.Clear();
  edit.Undo();
  EXPECT_THAT(sizes(), testing::Pointwise(testing::FloatNear(0.01f), full));
}

TEST(Edit, TextReadsBackAsItWasTyped) {
  const std::u16string_view texts[] = {u"Größe €5",
                                       u"Ελληνικά",
                                       u"น้ำมัน",
                                       u"مرحبا بالعالم 12",
                                       u"页面方向。",
                                       u"a😀🚀b",
                                       u"abc 123 שלום 456 ועוד (ab) 7",
                                       u"first\r\nשורה שנייה 12\r\nthird"};
  for (const std::u16string_view text : texts) {
    SCOPED_TRACE(Utf16ToUtf8String(text));
    RichEdit edit({0, 60, 0, 400});
    for (const char16_t unit : text) {
      // Enter alone makes a paragraph end, which reads back as both characters, so the carriage
      // return is not typed.
      if (unit == u'\r') continue;
      EXPECT_TRUE(unit == u'\n' ? edit.InsertReturn() : edit.InsertWord(unit));
    }
    EXPECT_EQ(edit.GetText(), text);

    // A clipboard or a page holds the words as they are seen.
    const std::vector<CJXQPVT_Word> words = edit.GetAllWords(/*in_page_order=*/true);
    RichEdit copy({0, 60, 0, 400});
    copy.SetRichContent(words, std::vector<CJXQPVT_SecProps>(3), {});
    EXPECT_EQ(copy.GetText(), text);
  }

  // Seen from left to right, in a line that is mostly Hebrew.
  std::vector<CJXQPVT_Word> seen;
  // The units come as they are seen from left to right, so each Hebrew word is spelt backwards
  // while "abc" and "12" are not. Read from the right, the line begins with the last word and ends
  // with "abc".
  for (const char16_t unit : std::u16string_view(u"abc םלוע 12 םולש")) {
    seen.push_back({.character = unit, .props = {.font_index = 0, .font_size = 10}});
  }
  RichEdit page({0, 400, 0, 400});
  page.SetRichContent(seen, std::vector<CJXQPVT_SecProps>(1), {});
  EXPECT_EQ(page.GetText(), u"שלום 12 עולם abc");

  // A line that begins with an English word, at its right end.
  std::vector<CJXQPVT_Word> mail;
  for (const char16_t unit : std::u16string_view(u"-ל וא abc")) {
    mail.push_back({.character = unit, .props = {.font_index = 0, .font_size = 10}});
  }
  mail.insert(mail.end(), seen.begin(), seen.end());
  page.SetRichContent(mail, std::vector<CJXQPVT_SecProps>(1), {});
  std::u16string shown;
  // Here the way back is tested: after the text has been put into reading order, its page order
  // has to be the order in which the letters were given.
  for (const CJXQPVT_Word& word : page.GetAllWords(/*in_page_order=*/true)) shown += word.character;
  EXPECT_EQ(shown.substr(0, mail.size()), u"-ל וא abcabc םלוע 12 םולש");
}

// Emojis are two units each, of which the first is also seen first.
TEST(Edit, EmojisOfHebrewLinesStayWhole) {
  std::vector<CJXQPVT_Word> seen;
  for (const char16_t unit : std::u16string_view(u"םימ 🚀😎 םיל"))
    seen.push_back({.character = unit, .props = {.font_index = 0, .font_size = 10}});
  RichEdit page({0, 400, 0, 400});
  page.SetRichContent(seen, std::vector<CJXQPVT_SecProps>(1), {});
  // The two emojis change places like other characters of the line, but the two units within each
  // must not, as they would no longer form a character.
  EXPECT_EQ(page.GetText(), u"לים 😎🚀 מים");
}

TEST(Edit, ArrowKeysGoWhereTheyPoint) {
  const std::u16string_view texts[] = {u"שלום לכולם", u"יש 12 ספרים ב-Ulm כאן", u"The word שלום is Hebrew",
                                       u"סוף (end)"};
  // At 400 each text fits on one line; at 40 a line holds eight letters, so the caret also has to
  // cross from line to line.
  for (const float width : {400.f, 40.f}) {
    for (const std::u16string_view text : texts) {
      SCOPED_TRACE(testing::Message() << Utf16ToUtf8String(text) << " in " << width);
      TestEdit edit(width, text);
      // Hebrew letters lie above "z" in Unicode. Such a text begins at its right end, and the left
      // arrow leads onwards in it.
      const bool begins_at_right = text[0] > u'z';
      edit.SetCaretByIndex(0);
      std::set<int> visited;
      for (size_t i = 0; i < 2 * text.size(); ++i) {
        const CJXQ_PointF before = edit.GetCaretLine().head;
        begins_at_right ? edit.MoveLeft() : edit.MoveRight();
        const CJXQ_PointF after = edit.GetCaretLine().head;
        // A press that changes the line, or that does nothing at the end of the text, has no
        // direction to check.
        const bool is_beside = after.y == before.y && after.x != before.x;
        EXPECT_TRUE(!is_beside || (after.x < before.x) == begins_at_right) << i;
        visited.insert(edit.GetCaretIndex());
      }
      // The texts mix directions, and where these meet the caret may skip an index. For a text of
      // ten letters, seven different places are enough.
      EXPECT_GE(visited.size(), text.size() * 3 / 4) << "each letter can be reached";
      // All the way back.
      for (size_t i = 0; i < 2 * text.size(); ++i) begins_at_right ? edit.MoveRight() : edit.MoveLeft();
      EXPECT_EQ(edit.GetCaretIndex(), 0);
    }
  }
  TestEdit edit(400, u"שלום");
  edit.SetCaretByIndex(1);
  // Index 1 is behind the first letter, which stands at the right end. Two steps to the left lead
  // to index 3, so the second and third letters are selected.
  edit.MoveLeft(/*shift=*/true);
  edit.MoveLeft(/*shift=*/true);
  EXPECT_EQ(edit.GetSelText(), u"לו");
  edit.MoveRight();
  // In Hebrew the right end of a selection is its lower index, so the right arrow returns to 1 and
  // not to 3.
  EXPECT_EQ(edit.GetCaretIndex(), 1) << "the right end of what was selected";
}

// What is typed in front of Hebrew stays in front of it.
TEST(Edit, NumbersKeepTheirPlaceBesideHebrew) {
  RichEdit edit({0, 400, 0, 100}, /*rich=*/false);
  edit.SetText(u"שלום");
  // Digits and blanks have no strong direction and may be shown on either side of their
  // neighbours. However they are shown, each key has to insert behind the one before it.
  for (const char16_t unit : std::u16string_view(u"abc 123 ")) edit.InsertWord(unit);
  EXPECT_EQ(edit.GetText(), u"abc 123 שלום");
}

TEST(Edit, ThaiKeysFormSyllables) {
  // A key may be refused, as a vowel sign without a consonant is, simply be added, or change what
  // is already there: a tone mark takes the place of the sign it cannot stand beside, and typing
  // the same leading vowel twice makes another vowel.
  const struct {
    const char16_t* before;
    char16_t typed;
    const char16_t* after;  // null: refused
  } cases[] = {
      {u"", u'ิ', nullptr}, {u"ก", u'ิ', u"กิ"},       {u"ก็", u'่', u"ก่"},     {u"เ", u'เ', u"แ"},
      {u"กํ", u'า', u"กํา"}, {u"กาะ", u'ะ', nullptr}, {u"กุ", u'่', u"กุ่"},     {u"ฤ", u'ๅ', u"ฤๅ"},
      {u"เกิ", u'้', u"เกิ้"}, {u"เ", u'๑', nullptr},   {u"ab", u'ก', u"abก"},
  };
  for (const auto& c : cases) {
    std::u16string text = c.before;
    const auto typed = CJXQ_ThaiCluster::Compose(text, c.typed);
    ASSERT_EQ(typed.has_value(), c.after != nullptr) << Utf16ToUtf8String(text);
    if (!typed) continue;
    // Compose() tells how many units at the end give way and what comes instead. For the vowel
    // typed twice, one unit goes and one comes.
    text.resize(text.size() - typed->replaced);
    EXPECT_EQ(text + typed->text, c.after);
  }
}

TEST(Edit, TellsWhatAReplacementDidToTheText) {
  struct Reports : IJXQ_Edit_OprNotify {
    void OnReplaceRange(const Place& a, const Place& b) override { Add("replace", a, b); }
    void OnInsertText(const Place& a, const Place& b) override { Add("insert", a, b); }
    void OnClear(const Place& a, const Place& b) override { Add("clear", a, b); }
    void Add(const char* what, const Place& a, const Place& b) {
      told += std::string(what) + " " + std::to_string(a.word) + ".." + std::to_string(b.word) + ";";
    }
    std::string told;
  };
  // "bcd" is selected, between word 0 and word 3, as words are counted from 0 and a place is
  // behind its word. Three new letters just replace them. Of five, three replace and two are
  // reported as inserted, from 3 to 5. With one, the other two are reported as cleared, from 1 to
  // 3.
  const std::pair<const char16_t*, const char*> cases[] = {
      {u"xyz", "replace 0..3;"}, {u"12345", "replace 0..3;insert 3..5;"}, {u"x", "replace 0..1;clear 1..3;"}};
  for (const auto& [text, told] : cases) {
    TestEdit edit(200, u"abcdef");
    Reports reports;
    edit.SetOprNotify(&reports);
    // Reports to this interface have to be switched on apart from setting it.
    edit.EnableOprNotify(true);
    edit.SetSelByIndex(1, 4);
    edit.InsertText(text);
    EXPECT_EQ(reports.told, told);
  }
}

TEST(Edit, ScrollsToTheCaretAndShrinksToFit) {
  TestEdit edit(50, u"");
  edit.SetMultiLine(false);
  edit.SetAutoReturn(false);
  edit.InsertText(u"0123456789abcdef");  // eighty wide
  // The text is 80 wide and the plate 50, so it scrolls by 30 to show the caret at the right edge.
  // Caret places are scrolled ones, which is why that is 50 and not 80.
  EXPECT_EQ(edit.GetScrollPos().x, 30);
  EXPECT_EQ(edit.GetCaretLine().head.x, 50);
  edit.MoveHome();
  EXPECT_EQ(edit.GetScrollPos().x, 0);

  TestEdit note(50, u"");
  note.EnableScroll(false);
  note.SetMultiLine(false);
  note.SetAutoReturn(false);
  note.SetAutoFit(true);
  for (int i = 0; i < 16; ++i) note.InsertWord('x');
  // Sixteen letters fit into 50 at a size of 50 / 80 * 10 = 6.25. Scrolling is off for this edit,
  // so shrinking is the only way.
  EXPECT_LT(note.GetFontSize(), 6.5f);
  EXPECT_LE(note.GetContentRect().Width(), 50);
  while (note.GetTotalWords() > 5) note.Backspace();
  // Five letters are 25 wide at size 10, so the full size fits again and has to come back exactly.
  EXPECT_EQ(note.GetFontSize(), 10);
}

TEST(Edit, FindsWordsAcrossLines) {
  RichEdit edit({0, 60, 0, 400});
  edit.SetText(u"an exam-\nple, Example; examples");
  using namespace pdf::find_option;
  // The three are "exam-ple" across the paragraphs, "Example" and the beginning of "examples".
  // Matching case leaves out the second, whole words the third.
  EXPECT_EQ(edit.FindAll(u"example", 0).size(), 3u);
  EXPECT_EQ(edit.FindAll(u"example", kMatchCase).size(), 2u);
  const auto words = edit.FindAll(u"example", kWholeWords);
  ASSERT_EQ(words.size(), 2u);
  // A match over two lines has a rectangle on each.
  EXPECT_EQ(words[0].rects.size(), 2u);
}

TEST(Edit, ReplacesWordsInAnyScript) {
  using namespace pdf::find_option;
  // Letters of any script, also accented ones, keep a whole word from ending, but ideographs and
  // Hangul beside Latin letters don't. A ligature counts as the letters it stands for and is
  // replaced only as a whole: "office" may be found, while "off" ends and "ice" begins inside it,
  // so the text stays.
  const struct {
    std::u16string_view text, wanted;
    int options;
    std::u16string_view result;
  } cases[] = {
      {u"\u0414\u043E\u043C \u0414\u041E\u041C \u0434\u043E\u043C\u0430", u"\u0434\u043E\u043C", kWholeWords,
       u"x x \u0434\u043E\u043C\u0430"},
      {u"m\u00E1quina, m", u"m", kWholeWords, u"m\u00E1quina, x"},
      {u"\u6771\u4EACPDF\u3092", u"PDF", kWholeWords, u"\u6771\u4EACx\u3092"},
      {u"\uD55C\uAE00PDF\uB97C", u"PDF", kWholeWords, u"\uD55C\uAE00x\uB97C"},
      {u"an o\uFB03ce", u"office", 0, u"an x"},  // a ligature of three letters
      {u"an o\uFB03ce", u"o\uFB03", 0, u"an xce"},
      {u"an o\uFB03ce", u"off", 0, u"an o\uFB03ce"},
      {u"an o\uFB03ce", u"ice", 0, u"an o\uFB03ce"},
      {u"\u0627\uFEF7\u0648\u0644", u"\u0627\u0644\u0623\u0648\u0644", 0, u"x"},
      {u"\u2F47\u66DC", u"\u65E5", 0, u"x\u66DC"},  // a radical
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(Utf16ToUtf8String(c.text));
    RichEdit edit({0, 400, 0, 400});
    edit.SetText(c.text);
    CJXQPVT_WordPlace start = edit.GetVariableText().GetBeginWordPlace();
    // The place is carried from call to call, and the loop ends when nothing is found behind it.
    while (edit.FindAndReplaceNext(start, {0, 400, 0, 400}, c.wanted, u"x", c.options, nullptr)) {
    }
    EXPECT_EQ(edit.GetText(), c.result);
  }
}

TEST(Edit, FindsSaraAmAlsoWhereItIsStoredAsTwoLetters) {
  // The same syllable in three spellings: the vowel as two characters, with the tone mark behind
  // or in front of the first of them, and as one character. Each spelling has to find each other
  // one, and the replacement must take all of its units, leaving no mark behind.
  const std::u16string_view stored[] = {u"\u0E19\u0E4D\u0E49\u0E32", u"\u0E19\u0E49\u0E4D\u0E32",
                                        u"\u0E19\u0E49\u0E33"};
  for (const std::u16string_view water : stored) {
    SCOPED_TRACE(Utf16ToUtf8String(water));
    for (const std::u16string_view wanted : stored) {
      RichEdit edit({0, 60, 0, 400});
      edit.SetText(u"a" + std::u16string(water) + u"b");
      CJXQPVT_WordPlace start = edit.GetVariableText().GetBeginWordPlace();
      EXPECT_EQ(edit.FindAll(wanted, 0).size(), 1u);
      EXPECT_TRUE(edit.FindAndReplaceNext(start, {0, 60, 0, 400}, wanted, u"x", 0, nullptr));
      EXPECT_EQ(edit.GetText(), u"axb");
    }
  }
}

TEST(Edit, ReplacesMatchAfterMatchInsideAnArea) {
  RichEdit edit({0, 60, 0, 400});
  edit.SetText(u"an exam-\nple, Example; examples");
  CJXQPVT_WordPlace start = edit.GetVariableText().GetBeginWordPlace();
  // This strip at the top is only as high as the font size, and the first match runs on into the
  // next paragraph, so no match lies within it.
  EXPECT_FALSE(edit.FindAndReplaceNext(start, {0, 60, 390, 400}, u"example", u"x", 0, nullptr));
  // The new text contains the wanted one, so the search has to go on behind it, or the loop would
  // never end.
  while (edit.FindAndReplaceNext(start, {0, 60, 0, 400}, u"example", u"example 1", 0, nullptr)) {
  }
  // The match that is split between two paragraphs is left as it is, although FindAll() counts it.
  // In "examples" the "s" stays behind the new text.
  EXPECT_EQ(edit.GetText(), u"an exam-\r\nple, example 1; example 1s");
  edit.Undo();
  // Each replacement is a step of its own, so one Undo takes back only the last.
  EXPECT_EQ(edit.GetText(), u"an exam-\r\nple, example 1; examples");
  EXPECT_EQ(edit.GetRangeUnicodeText(edit.GetWholeWordRange()), edit.GetText());
}

TEST(Edit, TellsWhereItsLettersStandAndWhichWayTheyRun) {
  TestEdit edit(400, u"ab\n\u05D0");
  std::u16string letters;
  for (const pdf::CharacterBox& box : edit.GetTextWithRects()) letters += box.character;
  EXPECT_EQ(letters, u"ab\n\u05D0");
  // "b" is the second letter, from 5 to 10, on the first line, from 90 to 100. The values stand
  // for left, right, bottom and top.
  EXPECT_EQ(edit.GetTextWithRects()[1].rect, (CJXQ_FloatRect{5, 10, 90, 100}));
  edit.SetSelByIndex(0, 2);
  // The first two indexes cover only "ab"; the Hebrew letter is in the next paragraph.
  EXPECT_FALSE(edit.SelectionHasRightToLeft());
  edit.SelectAll();
  EXPECT_TRUE(edit.SelectionHasRightToLeft());
}

TEST(Edit, FurtherTextGoesToTheEndOfTheFirstParagraph) {
  TestEdit edit(400, u"ab\ncd", /*rich=*/true);
  const std::vector<CJXQPVT_Word> words{{.character = u'x', .props = {.font_index = 0, .font_size = 10}}};
  // Without replacing, the words go behind "ab" and not behind "cd", the end of the text. With it,
  // both paragraphs give way to the new word.
  edit.AppendRichWords(words, {}, {}, /*replace_all=*/false, /*paint=*/true);
  EXPECT_EQ(edit.Text(), u"abx\r\ncd");
  edit.AppendRichWords(words, {}, {}, /*replace_all=*/true, /*paint=*/true);
  EXPECT_EQ(edit.Text(), u"x");
}

// Somebody erased the second label by hand.
TEST(Edit, AListTakesBackOnlyItsOwnLabels) {
  RichEdit edit({0, 400, 0, 400});
  edit.SetText(u"one.\ntwo (2) end.");
  edit.SetBulletsOrList(15);
  EXPECT_EQ(edit.GetText(), u"A.one.\r\nB.two (2) end.");
  // A paragraph end counts as one index: "A.one." takes 6, the end makes 7, and "B." ends at 9.
  // The two keys therefore erase just the label.
  edit.SetCaretByIndex(9);
  edit.Backspace();
  edit.Backspace();
  edit.SetBulletsOrList(0);
  // The first label goes. The second paragraph has none any more, so nothing may be cut from it,
  // neither its first two letters nor "(2)", which only looks like a label.
  EXPECT_EQ(edit.GetText(), u"one.\r\ntwo (2) end.");
}

TEST(Edit, EnterBeginsTheNextItemOfAList) {
  // Enter continues a list only where its labels are seen to count on: behind 8 and 9 comes 10,
  // but behind 3 and 7 nothing is offered. Items below move on by one, past labels of another form
  // between them. "i" is a Roman one before "ii" but a letter after "h". On an empty item Enter
  // removes the label instead, and the items below close the gap.
  const struct {
    std::u16string_view text, behind, result;  // "x" is typed after Enter
  } cases[] = {
      {u"Bring:\n\u2022 Tea\n\u2022 Figs", u"Tea", u"Bring:\r\n\u2022 Tea\r\n\u2022 x\r\n\u2022 Figs"},
      {u"Bring:\n\u2022 Tea", u"Bring:", u"Bring:\r\nx\r\n\u2022 Tea"},
      {u"8. Tea\n9. Figs", u"Figs", u"8. Tea\r\n9. Figs\r\n10. x"},
      {u"- Tea\n- Figs", u"Figs", u"- Tea\r\n- Figs\r\n- x"},
      {u"a) Tea\nb) Figs", u"Figs", u"a) Tea\r\nb) Figs\r\nc) x"},
      {u"\u2022 Tea\n\u2022 ", u"\n\u2022 ", u"\u2022 Tea\r\nx"},  // leaves the list
      {u"3. May\n7. June", u"June", u"3. May\r\n7. June\r\nx"},
      {u"8. Tea\n9. Figs\na) dry\n10. Ale\n1. Else", u"Figs",
       u"8. Tea\r\n9. Figs\r\n10. x\r\na) dry\r\n11. Ale\r\n1. Else"},
      {u"i. Tea\nii. Figs\niii. Ale", u"Tea", u"i. Tea\r\nii. x\r\niii. Figs\r\niv. Ale"},
      {u"h) Tea\ni) Figs", u"Figs", u"h) Tea\r\ni) Figs\r\nj) x"},
      {u"1. Tea\n2. \n3. Figs", u"2. ", u"1. Tea\r\nx\r\n2. Figs"},
      {u"- said he", u"he", u"- said he\r\nx"},
      {u"\u2751 Tea", u"Tea", u"\u2751 Tea\r\n\u2751 x"},
      {u"\u30FB\u8336\n\u30FB\u6C34", u"\u6C34", u"\u30FB\u8336\r\n\u30FB\u6C34\r\n\u30FBx"},
      {u"3.8. Tea\n3.9. Figs\n3.10. Ale", u"Tea", u"3.8. Tea\r\n3.9. x\r\n3.10. Figs\r\n3.11. Ale"},
      {u"1. Tea\n2. Figs\n2.1 dry\n3. Ale", u"Tea", u"1. Tea\r\nx\r\n2. Figs\r\n2.1 dry\r\n3. Ale"},
      {u"3.5 kg Figs\n2 kg Tea", u"Figs", u"3.5 kg Figs\r\nx\r\n2 kg Tea"},
      {u"\u00A7 1 Tea\n\u00A7 2 Figs", u"Figs", u"\u00A7 1 Tea\r\n\u00A7 2 Figs\r\nx"},
      {u"(a) Tea\n(b) Figs\n- dry\n(c) Ale", u"Tea", u"(a) Tea\r\n(b) x\r\n(c) Figs\r\n- dry\r\n(d) Ale"},
      {u"(1)\u3000\u8336\n(2)\u3000\u6C34", u"\u8336", u"(1)\u3000\u8336\r\n(2)\u3000x\r\n(3)\u3000\u6C34"},
  };
  // Each case runs twice, with the key itself and with a carriage return as a word, and both have
  // to behave alike.
  for (size_t i = 0; i < 2 * std::size(cases); ++i) {
    const auto& c = cases[i / 2];
    SCOPED_TRACE(Utf16ToUtf8String(c.text));
    RichEdit edit({0, 400, 0, 400});
    edit.SetText(c.text);
    const std::string before = edit.Describe();
    // The caret goes behind the given passage. Its place in the string serves as the index,
    // because "\n" is one unit there and a paragraph end one index.
    edit.SetCaretByIndex(static_cast<int>(c.text.find(c.behind) + c.behind.size()));
    if (i % 2 == 0) {
      edit.InsertReturn();
    } else {  // as the editor of page content types it
      edit.InsertWords({{.character = u'\r'}});
    }
    edit.InsertText(u"x");
    EXPECT_EQ(edit.GetText(), c.result);
    const std::string after = edit.Describe();
    // Two steps suffice: one for "x", and one for Enter with the new label and all renumbering. If
    // those were steps of their own, the text would not be back yet.
    edit.Undo();
    edit.Undo();
    EXPECT_EQ(edit.Describe(), before);
    edit.Redo();
    edit.Redo();
    EXPECT_EQ(edit.Describe(), after);
  }
}

// '\n' stands for Enter and '\b' for BackSpace.
TEST(Edit, ALabelTypedOrTakenBackReplacesTheOfferedOne) {
  // After Enter a label is offered, and one that is typed must take its place: "2. " typed where
  // "2. " is offered may not give "2. 2. ". What only resembles a label, like "A. Smith" in a
  // numbered list, stays as text behind the offered one.
  const struct {
    std::u16string_view text, behind, typed, result;
  } cases[] = {
      {u"", u"", u"1. Tea\n2. Figs\n3. Ale", u"1. Tea\r\n2. Figs\r\n3. Ale"},
      {u"", u"", u"- Tea\n- Figs\n- Ale", u"- Tea\r\n- Figs\r\n- Ale"},
      {u"", u"", u"\u2022Tea\n\u2022Figs", u"\u2022Tea\r\n\u2022Figs"},
      {u"", u"", u"1. Tea\na) hot\nb) cold\n2. Figs\n3. Ale\n- dark",
       u"1. Tea\r\na) hot\r\nb) cold\r\n2. Figs\r\n3. Ale\r\n- dark"},
      {u"", u"", u"1. Tea\n2. Figs\n2.1 dry\n2.2 fresh\n3. Ale",
       u"1. Tea\r\n2. Figs\r\n2.1 dry\r\n2.2 fresh\r\n3. Ale"},
      {u"", u"", u"A. Tea\n1. hot\n2. cold\nB. Figs", u"A. Tea\r\n1. hot\r\n2. cold\r\nB. Figs"},
      {u"", u"", u"\u00A7 1 Tea\n- hot\n- cold\n\u00A7 2 Figs",
       u"\u00A7 1 Tea\r\n- hot\r\n- cold\r\n\u00A7 2 Figs"},
      {u"1. Tea\n2. Figs", u"Figs", u"\nA. Smith", u"1. Tea\r\n2. Figs\r\n3. A. Smith"},
      {u"1. Tea\n2. Figs", u"Figs", u"\n5.5 kg", u"1. Tea\r\n2. Figs\r\n3. 5.5 kg"},
      {u"1. 1. floor\n2. 2. floor", u"2. floor", u"\n3. floor", u"1. 1. floor\r\n2. 2. floor\r\n3. 3. floor"},
      {u"1. Tea\n2. Figs\n3. Ale", u"Tea", u"\n- hot", u"1. Tea\r\n- hot\r\n2. Figs\r\n3. Ale"},
      {u"1. Tea\n2. Figs\n4. Ale", u"Tea", u"\n\b", u"1. Tea\r\n\r\n2. Figs\r\n4. Ale"},
      {u"1. Tea\n2. Figs", u"Tea", u"\nx\b\b\b\b", u"1. Te\r\n2. Figs"},
      {u"1. Tea, hot\n2. Figs", u"Tea, ", u"\n\b", u"1. Tea, \r\nhot\r\n2. Figs"},
      {u"1. Tea, hot\n2. Figs", u"Tea, ", u"\n\b\b", u"1. Tea, hot\r\n2. Figs"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(Utf16ToUtf8String(c.typed));
    RichEdit edit({0, 400, 0, 400});
    edit.SetText(c.text);
    const std::string before = edit.Describe();
    edit.SetCaretByIndex(static_cast<int>(c.text.find(c.behind) + c.behind.size()));
    // For "\nx\b\b\b\b" behind "1. Tea", Enter offers "2. " and makes Figs the third. The four
    // BackSpaces then take "x", the whole label, the paragraph end and the "a". "1. Te" is left,
    // and Figs is number 2 again.
    for (const char16_t unit : c.typed) {
      if (unit == u'\n') {
        edit.InsertReturn();
      } else if (unit == u'\b') {
        edit.Backspace();
      } else {
        // Letters arrive one at a time, so a typed label is complete only after several calls.
        edit.InsertText({&unit, 1});
      }
    }
    EXPECT_EQ(edit.GetText(), c.result);
    const std::string after = edit.Describe();
    while (edit.Undo()) continue;
    EXPECT_EQ(edit.Describe(), before);
    while (edit.Redo()) continue;
    EXPECT_EQ(edit.Describe(), after);
  }
}

// '<' stands for BackSpace and '>' for Delete.
TEST(Edit, ItemsBelowADeletedOneAreCountedOn) {
  // While the emptied paragraph is there, the numbers below stay, as something may be typed into
  // it. They move up only when it goes too. Lists that have a gap already, or contain numbers such
  // as "2.1", are not counted anew, nor are lines that end in page numbers.
  const struct {
    std::u16string_view text, selected, keys, result;
  } cases[] = {
      {u"1. Tea\n2. Figs\n3. Ale\n4. Rye", u"2. Figs", u">", u"1. Tea\r\n\r\n3. Ale\r\n4. Rye"},
      {u"1. Tea\n2. Figs\n3. Ale\n4. Rye", u"2. Figs", u"><", u"1. Tea\r\n2. Ale\r\n3. Rye"},
      {u"1. Tea\n2. Figs\n3. Ale\n4. Rye", u"2. Figs", u">>", u"1. Tea\r\n2. Ale\r\n3. Rye"},
      {u"1. Tea\n2. Figs\n3. Ale\n4. Rye", u"2. Figs", u">x<<", u"1. Tea\r\n2. Ale\r\n3. Rye"},
      {u"1. Tea\n2. Figs\n3. Ale\n4. Rye", u"2. Figs", u">x", u"1. Tea\r\nx\r\n3. Ale\r\n4. Rye"},
      {u"1. Tea\n2. Figs\n3. Ale\n4. Rye", u"Figs", u"><<<<", u"1. Tea\r\n2. Ale\r\n3. Rye"},
      {u"1. Tea\n2. Figs\n3. Ale\n4. Rye", u"2. Figs\n3. Ale\n", u">", u"1. Tea\r\n2. Rye"},
      {u"1. Tea\n2. Figs\n3. Ale\n4. Rye", u"\n2. Figs", u">", u"1. Tea\r\n2. Ale\r\n3. Rye"},
      {u"1. Tea\n2. Figs\n3. Ale\n4. Rye", u"\n2. ", u">", u"1. TeaFigs\r\n3. Ale\r\n4. Rye"},
      {u"Bring:\n1. Tea\n2. Figs", u"1. Tea", u"><", u"Bring:\r\n1. Figs"},
      {u"i. Tea\nii. Figs\na) dry\niii. Ale", u"i. Tea\n", u">", u"i. Figs\r\na) dry\r\nii. Ale"},
      {u"1. Tea\n2. Figs\n2.1 dry\n3. Ale", u"1. Tea\n", u">", u"2. Figs\r\n2.1 dry\r\n3. Ale"},
      {u"1. Tea\n2. Figs\n4. Ale", u"2. Figs", u"><", u"1. Tea\r\n4. Ale"},
      {u"1. Tea ..... 3\n2. Figs ..... 4\n3. Ale ..... 9", u"1. Tea ..... 3\n", u">",
       u"2. Figs ..... 4\r\n3. Ale ..... 9"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(Utf16ToUtf8String(c.selected) + ' ' + Utf16ToUtf8String(c.keys));
    RichEdit edit({0, 400, 0, 400});
    edit.SetText(c.text);
    const std::string before = edit.Describe();
    const int begin = static_cast<int>(c.text.find(c.selected));
    edit.SetSelByIndex(begin, begin + static_cast<int>(c.selected.size()));
    for (const char16_t key : c.keys) {
      // The first key only clears the selection, whichever it is, so "><" is one clearing and one
      // BackSpace. With "Figs" selected, "><<<<" clears the word, then takes the three characters
      // of "2. " and the paragraph end.
      if (edit.IsSelected()) {
        edit.Clear();
      } else if (key == u'<') {
        edit.Backspace();
      } else if (key == u'>') {
        edit.Delete();
      } else {
        edit.InsertText({&key, 1});
      }
    }
    EXPECT_EQ(edit.GetText(), c.result);
    const std::string after = edit.Describe();
    while (edit.Undo()) continue;
    EXPECT_EQ(edit.Describe(), before);
    while (edit.Redo()) continue;
    EXPECT_EQ(edit.Describe(), after);
  }
}

TEST(Edit, LabelsOfAPageGiveWayToNewOnes) {
  RichEdit edit({0, 400, 0, 400});
  edit.SetText(u"\u2022 Tea\n\u2022 Figs\n5 pounds");
  edit.SetBulletsOrList(13);
  // The bullets are replaced together with the blanks behind them. "5 pounds" is text that begins
  // with a number, not a label, so it keeps its 5 and gets "3." in front.
  EXPECT_EQ(edit.GetText(), u"1.Tea\r\n2.Figs\r\n3.5 pounds");
}

TEST(Edit, EveryKindOfBulletShowsAndGoes) {
  for (int kind = 2; kind <= 10; ++kind) {
    SCOPED_TRACE(kind);
    RichEdit edit({0, 400, 0, 400});
    edit.SetText(u"one.");
    edit.SetBulletsOrList(kind);
    // "one." has four characters, so the bullet is a single one.
    EXPECT_EQ(edit.GetText().size(), 5u);
    // A bullet that none of the fonts can draw might have no width, so this checks that it is
    // seen.
    EXPECT_GT(edit.GetWordRect({0, 0, 0}).Width(), 1);
    edit.SetBulletsOrList(0);
    EXPECT_EQ(edit.GetText(), u"one.");
  }
}

TEST(Edit, LabelsKeepTheirGapInAnotherFont) {
  RichEdit edit({0, 400, 0, 400});
  edit.SetText(u"one.\ntwo.");
  edit.SetBulletsOrList(13);
  // Word 1 is the point of "1.", the last character of the label, and its extra advance is the gap
  // before the text.
  const float gap = edit.GetAllWords()[1].props.extra_advance;
  edit.SelectAll();
  const int font = edit.GetFontMap()->FontIndexForName(u"Courier", pdf::FontCharset::kDefault);
  edit.SetSelWordProps(pdf::TextProperty::kFont, {.font_index = font});
  EXPECT_EQ(edit.GetAllWords()[1].props.extra_advance, gap);
  // After the change of font the numbers still have to be known as labels. Otherwise the bullets
  // would be put in front of them, and they would stay when the list is taken away.
  edit.SetBulletsOrList(3);
  edit.SetBulletsOrList(0);
  EXPECT_EQ(edit.GetText(), u"one.\r\ntwo.") << "no old label stays";
}

TEST(Edit, LabelsStandApartFromTextThatRunsToTheLeft) {
  // A bullet and a number are each tried on text that is already there and on an empty paragraph
  // into which the Hebrew is typed later. In the second case the direction is known only after the
  // label has been made.
  for (const auto& [kind, is_begun_first] : {std::pair(9, false), {13, false}, {9, true}, {13, true}}) {
    SCOPED_TRACE(testing::Message() << kind << is_begun_first);
    RichEdit edit({0, 400, 0, 400});
    if (!is_begun_first) edit.SetText(u"\u05D0\u05D1");
    edit.SetBulletsOrList(kind);
    if (is_begun_first) edit.InsertText(u"\u05D0\u05D1");
    // The sign is the label's first character. For "1." the letter is word 2 and the sign word 0.
    // For a bullet alone the sign is -1, where no word stands, so GetWordRect() takes the next
    // one, the bullet.
    const int letter = static_cast<int>(edit.GetText().find(u'\u05D0')), sign = letter - 2;
    // The label stands to the right of such text, so the gap runs from the letter's right side to
    // the label's left.
    EXPECT_GT(edit.GetWordRect({0, 0, sign}).left - edit.GetWordRect({0, 0, letter}).right, 3);
    edit.SetBulletsOrList(0);
    EXPECT_EQ(edit.GetText(), u"\u05D0\u05D1");
  }
}

TEST(Edit, ASecretCannotBeUndone) {
  TestEdit edit(200);
  edit.InsertText(u"old");
  edit.SetPasswordChar(u'*');
  edit.InsertText(u"secret");
  edit.SetPasswordChar(0);
  // Undoing must not bring the hidden text back once it is shown in clear, so no step may be left,
  // not even the one for "old" from before.
  EXPECT_FALSE(edit.CanUndo());
}

// Scripts of a form may answer every change with a text of their own.
TEST(Edit, AnOwnerMaySetTheTextWhileItIsUndone) {
  struct Owner : IJXQ_Edit_Notify {
    // This answers from within a report. It does not call itself again, as no second report is
    // made while one is under way.
    void OnContentRect(const CJXQ_FloatRect&) override { edit->SetText(u"own"); }
    CJXQ_Edit* edit;
  } owner;
  TestEdit edit(200);
  edit.InsertText(u"typed");
  // The pointer has no value until here, so it has to be set before the owner is made known to the
  // edit.
  owner.edit = &edit;
  edit.SetNotify(&owner);
  // The step being undone is still in use when SetText() replaces the text, so it has to stay
  // valid until Undo returns. Afterwards the owner's text stands and the old steps, which no
  // longer fit it, are gone.
  EXPECT_TRUE(edit.Undo());
  EXPECT_EQ(edit.GetText(), u"own");
  EXPECT_FALSE(edit.CanUndo());
  EXPECT_TRUE(edit.IsModified());
}

}  // namespace
