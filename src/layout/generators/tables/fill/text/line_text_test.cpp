/*
 * Builds lines from typed pages and checks how they are read, classified, numbered and joined into
 * words. TypedLines and ChineseLine put text on a page and turn its elements into row bands, which
 * the tests hand to the functions. The bands refer to elements of the page, so the page has to
 * live as long as they do. A small fake model stands in for the language model where gaps are
 * closed.
 */
#include "layout/generators/tables/fill/text/line_text.h"

#include <gmock/gmock.h>

#include "layout/framework/model_modules.h"
#include "layout/framework/recognize_context.h"
#include "layout/generators/tables/fill/measure/element_lines.h"
#include "layout/generators/tables/fill/text/line_kinds.h"
#include "layout/generators/tables/fill/text/page_parts.h"
#include "layout/generators/tables/fill/text/row_numbers.h"
#include "layout/generators/tables/fill/text/word_joining.h"
#include "testing/test_page.h"

namespace layout {
namespace {

using testing::ElementsAre;

// Lines as typed, moved to another place on the page.
class TypedLines {
 public:
  explicit TypedLines(const std::vector<std::string_view>& lines, float x = 20, float y = 700)
      : page_(600, 800) {
    for (const std::string_view line : lines) {
      page_.Typewriter({line}, {.x = x, .y = y});
      y -= 20;
    }
    rows = BuildRowBandsFromTextElements(page_.Elements());
  }

 private:
  // Declared before `rows`, though private, so that it is destroyed after the bands that point to
  // its elements.
  test::TestPage page_;

 public:
  std::vector<TableGridBand> rows;
};

// One line, each text at its place.
class ChineseLine {
 public:
  explicit ChineseLine(const std::vector<std::u16string_view>& pieces) : page_(600, 100) {
    float x = 20;
    for (const std::u16string_view piece : pieces) {
      page_.Ideographs(piece, {.x = x, .y = 50});
      // Ten for each character and 40 for the gap: after three characters at 20 the next piece
      // begins at 90. The gap must stay wide enough that pieces are not merged.
      x += 10 * static_cast<float>(piece.size()) + 40;
    }
    // at() throws if the page gave no line, where [] would read past the end.
    line = BuildRowBandsFromTextElements(page_.Elements()).at(0);
  }

 private:
  test::TestPage page_;

 public:
  TableGridBand line;
};

TEST(LineText, IsReadInOrderAndByPart) {
  const TypedLines page({"Name   Price   Stock"});
  ASSERT_EQ(page.rows.size(), 1u);
  TableGridBand line = page.rows[0];
  // Turns the order round to show that reading does not rely on it. The middle one of three
  // elements keeps its index, so elements[1] below is still "Price".
  std::ranges::reverse(line.elements);
  EXPECT_EQ(CollectBandText(line), u"NamePriceStock");
  const float second = BoxOf(*line.elements[1]).left;
  // Begins one unit early so that the whole first letter lies inside the range.
  EXPECT_EQ(GetBandTextInRange(line, {second - 1, 600}), u"PriceStock");
  // The text begins at 20, so this range holds none.
  EXPECT_EQ(CollectBandTextInRange(line, {0, 5}), std::nullopt);
  // The blank survives because it belongs to the text of one element; between elements none is
  // added.
  EXPECT_EQ(CollectBandText(TypedLines({"one word"}).rows[0]), u"one word");
}

TEST(LineText, IsLatinWhenNineTenthsAre) {
  const auto is_latin = [](std::string_view latin, std::u16string_view chinese) {
    test::TestPage page(600, 100);
    page.Text(latin, {.x = 20, .y = 50});
    page.Ideographs(chinese, {.x = 300, .y = 50});
    return AreBandsMostlyLatin1(BuildRowBandsFromTextElements(page.Elements()));
  };
  // "Prices:10" has nine characters. With one ideograph that makes 9 of 10, exactly nine tenths
  // and too few; a tenth Latin character makes it 10 of 11.
  EXPECT_TRUE(is_latin("Prices:10", u""));
  EXPECT_FALSE(is_latin("Prices:10", u"元"));
  EXPECT_TRUE(is_latin("Prices:100", u"元"));
  EXPECT_FALSE(AreBandsMostlyLatin1({}));
}

TEST(LineKinds, GoByTheWords) {
  struct Case {
    const char* what;
    bool (*test)(const TableGridBand&);
    std::vector<std::u16string_view> passes, fails;
  };
  // The pieces of a list form one line. In the failing lists of several pieces the first one is
  // right, which shows that a single wrong piece is enough.
  const Case cases[] = {
      {"chapter", IsChapterOrNameLabelBand, {u"第一章"}, {u"第十二章"}},
      {"name", IsChapterOrNameLabelBand, {u"姓名"}, {u"姓名："}},
      {"labels", AreBandPiecesParenthesised, {u"（甲）", u"（乙）"}, {u"（甲）", u"乙"}},
      {"audited", AreBandPiecesUnauditedLabels, {u"經審核", u"未經審核"}, {u"經審核", u"審核"}},
      {"unit", AreBandPiecesMillionsNotes, {u"（百萬元）", u"（百萬元）"}, {u"（百萬）"}},
      {"dates", IsBandDateRow, {u"２０２０年", u"２０２１年５月"}, {u"２０２０年", u"合計"}},
      {"number", IsBandTextAllDigits, {u"１２"}, {u"１二"}},
      {"one character", IsBandTextSingleChar, {u"一"}, {u"一二"}},
  };
  for (const Case& c : cases) {
    EXPECT_TRUE(c.test(ChineseLine(c.passes).line)) << c.what;
    EXPECT_FALSE(c.test(ChineseLine(c.fails).line)) << c.what;
    // A default line has neither elements nor extents. It guards against tests that hold for every
    // piece because there is none.
    EXPECT_FALSE(c.test(TableGridBand())) << c.what << ", empty";
  }
}

TEST(RowNumbers, CountUpAtTheStartOfRows) {
  struct Case {
    const char* what;
    std::vector<std::string_view> lines;
    bool letters, digits;
  };
  // Both functions run on each page, so a case for letters also shows that digits are not found.
  // Numbers may skip rows, but three among ten rows are too few. The last case counts up properly,
  // but its values exceed a 32-bit int.
  const Case cases[] = {
      {"letters", {"A   Bolt", "B   Nut", "C   Pin"}, true, false},
      {"one is missing", {"A   Bolt", "B   Nut", "D   Pin"}, false, false},
      {"words", {"A   Bolt", "BB   Nut", "C   Pin"}, false, false},
      {"numbers", {"9   Bolt", "10   Nut", "11   Pin"}, false, true},
      {"with text behind them", {"1. Bolt", "2. Nut", "3. Pin"}, false, true},
      {"wrapped rows between", {"1   Bolt", "    long", "2   Nut", "3   Pin"}, false, true},
      {"only at the top", {"1   a", "2   b", "3   c", "x", "x", "x", "x", "x", "x", "x"}, false, false},
      {"too long for a number", {"99999999997   a", "99999999998   b", "99999999999   c"}, false, false},
  };
  for (const Case& c : cases) {
    const TypedLines page(c.lines);
    EXPECT_EQ(AreRowsLetterNumbered(page.rows).count_up, c.letters) << c.what;
    EXPECT_EQ(AreRowsDigitNumbered(page.rows).count_up, c.digits) << c.what;
  }
  // Picks "wrapped rows between" by its index, so a case added before it would shift this. The row
  // without a number is left out: `rows` holds 0, 2 and 3, and `values` has an entry for each of
  // them.
  const RowNumbers numbers = AreRowsDigitNumbered(TypedLines(cases[5].lines).rows);
  EXPECT_THAT(numbers.values, ElementsAre(1, 2, 3));
  EXPECT_THAT(numbers.rows, ElementsAre(0, 2, 3));
}

TEST(PageParts, ContentsAndTitlesAreNoTable) {
  struct Case {
    const char* what;
    std::vector<std::string_view> lines;
    bool is_contents;
  };
  // The table differs from the first case by its missing dots alone, and the short dots show that
  // two are not enough. Two lines with long dots are too few, while a title is enough by itself.
  const Case cases[] = {
      {"dots", {"Introduction ........ 1", "Means ............... 4", "Ends ................ 9"}, true},
      {"its title", {"TableOfContents"}, true},
      {"dots up to one edge, with text between",
       {"Introduction ........ 1", "of the whole", "Means ............... 4", "and tools",
        "Ends ................ 9"},
       true},
      {"short dots",
       {"Introduction          .. 1", "Means                 .. 4", "Ends                  .. 9"},
       false},
      {"a table", {"Introduction          1", "Means                 4", "Ends                  9"}, false},
      {"two lines", {"Introduction ........ 1", "Means ............... 4"}, false},
  };
  // Wherever the origin is.
  for (const float x : {20.0f, -400.0f}) {
    for (const Case& c : cases)
      EXPECT_EQ(IsTableOfContentsRegion(TypedLines(c.lines, x).rows), c.is_contents) << c.what << " at " << x;
  }

  for (const float size : {20.0f, 13.0f}) {
    test::TestPage page(600, 800);
    // The start moves with the size, to 258 for 20 and about 273 for 13, which keeps the middle of
    // the word near 300, half the page width. The two runs therefore differ in size and not in
    // place.
    page.Text("Results", {.x = 300 - 2.1f * size, .y = 700, .size = size});
    page.Typewriter({"The text below the title runs", "on over the width of the page"}, {.x = 213, .y = 660});
    EXPECT_EQ(HasCentredLargeTextRows(BuildRowBandsFromTextElements(page.Elements())), size == 20) << size;
  }
}

// Knows Latin letters, and that "ab" is a word.
class FakeModel final : public CJXQDF_LM_Module {
 public:
  bool KnowsChar(char16_t c) override { return c >= 'a' && c <= 'z'; }
  bool IsOfSecondSort(char16_t) override { return false; }
  std::optional<Segmentation> Segment(std::u16string_view text) override {
    Segmentation words{{}, true};
    // Breaks after every second character but not at the end: "abcd" gives 2, "abcdef" gives 2 and
    // 4.
    for (size_t i = 2; i < text.size(); i += 2) words.breaks.push_back(static_cast<int>(i));
    return words;
  }
};

TEST(WordJoining, ClosesGapsInsideWords) {
  struct Case {
    const char* what;
    std::vector<std::string_view> line;
    int pieces;
  };
  const Case cases[] = {
      {"a word", {"a  b"}, 1},    {"two words", {"ab     cd"}, 2}, {"brackets", {"(  1  )"}, 1},
      {"a time", {"1  :  3"}, 1}, {"numbers", {"1  3"}, 2},
  };
  FakeModel model;
  // Holds a plain pointer to `model`, and the context of each page gets a pointer to this. Both
  // therefore stand outside the loop and outlive the pages.
  ModelModules models;
  models.language = &model;
  for (const Case& c : cases) {
    TypedLines page(c.line);
    TableGridBand& line = page.rows.at(0);
    const int before = line.cross_extents.Count();
    CJXQDFLR_RecognizeContext& context = line.elements[0]->GetRecognizeContext();
    // The first call must find no model and leave the line alone, because the second works on the
    // same line. Each case has a page of its own, so that no context brings models from the case
    // before.
    RefineBandIfModelPresent(context, line);
    EXPECT_EQ(line.cross_extents.Count(), before) << c.what << ", without a model";
    context.options.models = &models;
    RefineBandIfModelPresent(context, line);
    EXPECT_EQ(line.cross_extents.Count(), c.pieces) << c.what;
  }
  // The model does not know the comma, so it is cut off on both sides, at 4 and 5; the break at 2
  // comes from the model. With nothing after the comma no break is expected, not even the one at
  // 2.
  EXPECT_THAT(SplitTextByLanguageModel(model, u"abcd,ef"), ElementsAre(2, 4, 5));
  EXPECT_THAT(SplitTextByLanguageModel(model, u"abcd,"), ElementsAre());
}

}  // namespace
}  // namespace layout
