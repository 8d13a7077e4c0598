/*
 * Draws small pages on which the fonts, angles and steps between characters are known, and
 * compares the writing direction found for their elements with what a reader would say. The
 * drawing helpers add text to a page that the caller owns; a table of cases then runs each drawing
 * on a fresh page for each edition. Pages from shared files go through a whole recognition job
 * before the same question is put to the result. The last tests look at the parts below that
 * answer: the core rectangle of a text element, and the bands into which a small bitmap of text
 * falls.
 */
#include "layout/elements/order/writing_direction.h"

#include <gtest/gtest.h>

#include <functional>

#include "layout/elements/order/text_bands.h"
#include "layout/elements/order/text_cores.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/job/page_context.h"
#include "pdf/page/page.h"
#include "testing/files.h"
#include "testing/test_document.h"
#include "testing/test_page.h"

namespace layout {
namespace {

using test::TestPage;
using Bands = CJXQDFLR_IntRangeSet;

constexpr WritingDirection kHorizontal = WritingDirection::kLeftToRight;
constexpr WritingDirection kVertical = WritingDirection::kVerticalRightToLeft;

// There are 21 characters, all different but for は and で, so a drawing of fewer than 22 is not
// taken for one repeated sign.
constexpr std::u16string_view kJapanese = u"吾輩は猫である名前はまだ無い何処で生れたか";

// Each character is an object of its own in a horizontal font, so that only the places tell the direction.
void Characters(TestPage& page, int columns, int rows, float column_step, float row_step, float size = 10) {
  // The index runs along the rows, and the text starts again after its last character. With 6
  // columns and steps of 18 and 10, index 7 is column 1 of row 1 and lands at x = 50 + 18 = 68, y
  // = 350 - 10 = 340.
  for (int index = 0; index < columns * rows; ++index) {
    page.Ideographs(
        kJapanese.substr(index % kJapanese.size(), 1),
        {.x = 50 + index % columns * column_step, .y = 350 - index / columns * row_step, .size = size});
  }
}

// Draws the same text four times, 18 apart. Upright lines follow each other down the page; with an
// angle the step goes to x instead, so that turned lines lie side by side and do not run into each
// other.
void Lines(TestPage& page, std::u16string_view text, float angle = 0) {
  for (const float step : {0, 18, 36, 54}) {
    page.Ideographs(text, {.x = 50 + (angle ? step : 0), .y = 300 - (angle ? 0 : step), .angle = angle});
  }
}

// Latin glyphs that read as Mongolian, which no installed face need have.
void Mongolian(TestPage& page, int lines) {
  // The map gives the codes of a to z the characters from U+1820 on: "m" is 0x6D, 12 after "a",
  // and so reads as U+182C. The glyphs drawn are still those of Courier.
  const std::string to_unicode = page.pdf.AddStream("", "1 beginbfrange <61> <7A> <1820> endbfrange");
  page.AddFont("Mongolian",
               page.pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode " + to_unicode + ">>"));
  // At 270 degrees the text runs down the page, and each further line stands 18 to the right of
  // the one before, the order in which Mongolian is read.
  for (int line = 0; line < lines; ++line) {
    page.Text("mongolbichig", {.x = 50.0f + 18 * line, .y = 300, .angle = 270, .font = "Mongolian"});
  }
}

// The first line stands furthest right and the others follow to its left, 18 apart, as vertical
// Japanese is read.
void VerticalLines(TestPage& page) {
  for (const float x : {200, 182, 164, 146, 128})
    page.Ideographs(kJapanese, {.x = x, .y = 350}, /*vertical=*/true);
}

TEST(WritingDirection, IsWhatAReaderSees) {
  struct Case {
    const char* what;
    WritingDirection direction;
    std::function<void(TestPage&)> draw;
  };
  // Where single characters are drawn, compare the steps with the size. At size 10, steps of 18
  // across and 10 down let the em squares touch within a column and leave 8 between columns, so
  // the text is vertical; 10 across and 18 down is the reverse. The number of rows and columns
  // must not decide: 15 columns of 6 characters are as vertical as 6 columns of 15.
  const Case cases[] = {
      {"no text", WritingDirection::kUndetermined,
       [](TestPage& page) {
         page.Box({0, 50, 0, 50});
       }},
      {"Latin", kHorizontal,
       [](TestPage& page) {
         // Single letters, each a text of its own, must not pass for a column: Latin stays
         // horizontal.
         page.Typewriter({"a", "b", "c", "d", "e"}, {.x = 50, .y = 300});
       }},
      {"Latin on its side", kHorizontal, [](TestPage& page) { Lines(page, u"sideways", 270); }},
      {"Arabic", kHorizontal, [](TestPage& page) { Lines(page, u"مرحبابالعالم"); }},
      {"Mongolian", kVertical, [](TestPage& page) { Mongolian(page, 4); }},
      {"one line of Mongolian", kVertical, [](TestPage& page) { Mongolian(page, 1); }},
      {"Japanese in lines", kHorizontal, [](TestPage& page) { Lines(page, kJapanese); }},
      {"Japanese lines, turned as a whole", kHorizontal, [](TestPage& page) { Lines(page, kJapanese, 270); }},
      {"a vertical font", kVertical, VerticalLines},
      {"a vertical font and an upright page number", kVertical,
       [](TestPage& page) {
         // The page number is the only upright Latin here, and must not outweigh five vertical
         // lines.
         VerticalLines(page);
         page.Text("12", {.x = 160, .y = 100});
       }},
      {"single characters in columns", kVertical, [](TestPage& page) { Characters(page, 6, 15, 18, 10); }},
      {"single characters in rows", kHorizontal, [](TestPage& page) { Characters(page, 15, 6, 10, 18); }},
      {"long columns of few rows", kVertical, [](TestPage& page) { Characters(page, 15, 6, 18, 10); }},
      {"many short rows", kHorizontal, [](TestPage& page) { Characters(page, 6, 15, 10, 18); }},
      {"columns with a Latin word on its side", kVertical,
       [](TestPage& page) {
         Characters(page, 6, 15, 18, 10);
         // The word continues the first column: the last character there stands at 350 - 14 * 10 =
         // 210, and the word runs down from 205.
         page.Text("neko", {.x = 52, .y = 205, .angle = 270});
       }},
      {"rows with a Latin word", kHorizontal,
       [](TestPage& page) {
         Characters(page, 15, 6, 10, 18);
         // The word continues the first row, whose last character starts at 50 + 14 * 10 = 190 and
         // ends at about 200.
         page.Text("neko", {.x = 205, .y = 350});
       }},
      {"one column", kVertical, [](TestPage& page) { Characters(page, 1, 8, 0, 10); }},
      {"two characters over each other", kHorizontal, [](TestPage& page) { Characters(page, 1, 2, 0, 10); }},
      {"a title of two columns", kVertical, [](TestPage& page) { Characters(page, 2, 6, 45, 30, 30); }},
      {"a column of ruled cells", kHorizontal,
       [](TestPage& page) {
         Characters(page, 1, 8, 0, 14);
         // The rule at y = 346 passes between the first character, at 350, and the second, at 336.
         // It marks the characters as contents of cells, each with a horizontal text of its own.
         page.Line({40, 346}, {120, 346});
       }},
      {"a column of one and the same sign", kHorizontal,
       [](TestPage& page) {
         // A sign that is merely repeated, like a mark in the rows of a table, makes no sentence
         // that could run down.
         for (const float y : {300, 286, 272, 258}) page.Ideographs(u"有", {.x = 50, .y = y});
       }},
  };
  for (const Edition edition : kEditions) {
    for (const Case& c : cases) {
      // The drawing adds to the page it is given, so each run needs a new one.
      TestPage page(400, 400, edition);
      c.draw(page);
      // A failure here does not stop the loop, and the name of the case is printed with it, but
      // not the edition.
      EXPECT_EQ(DetectGroupWritingDirection(page.Elements()), c.direction) << c.what;
    }
  }
}

TEST(WritingDirection, OfRealPages) {
  SKIP_WITHOUT_SHARED_FILES();
  const std::pair<std::string_view, WritingDirection> cases[] = {
      {"pdf-differences--VerticalText-64df21.pdf", kVertical},
      {"ptex-manual--jtexdoc_asciimw-cec55a.pdf", kHorizontal},
      {"pdfcpu--UserFont_Arabic-b84278.pdf", kHorizontal}};
  for (const auto& [name, direction] : cases) {
    // The page is loaded and parsed once for each document; the jobs of the different editions
    // then share it.
    const auto document = test::TestDocument::FromCorpus(name);
    CJXQPDF_Page page;
    page.Load(document.get(), document->GetPage(0));
    page.ParseContent({});
    for (const Edition edition : kEditions) {
      CJXQDFLR_RecognizeOptions options;
      options.version = edition;
      // The job gets pointers to the page and the options. Both are declared before it and so
      // outlive it.
      const auto job = CreatePageContext();
      Status status = job->Start(&page, &options);
      while (status == kToBeContinued) status = job->Continue(nullptr);
      // Without a finished job there is no result to look into, so this failure ends the test.
      ASSERT_EQ(status, kFinished);
      // The content at any depth is taken as one group, as if the page were a single block of
      // text.
      EXPECT_EQ(DetectGroupWritingDirection(GetContentElementsDeep(*job->GetResult())), direction) << name;
    }
  }
}

// A cell is as large as the mean font size, here no more than 0.01, so a span of 30000 would need
// at least three million cells a side. The answer must then be kUndetermined although there is
// text, while the grid itself is still returned. The third character adds a font size of zero.
TEST(WritingDirection, AbsurdSizesGetNoPicture) {
  TestPage page;
  page.Ideographs(u"中", {.x = 0, .y = 0, .size = 0.01f});
  page.Ideographs(u"文", {.x = 30000, .y = 30000, .size = 0.01f});
  page.Ideographs(u"字", {.size = 0});
  const GroupAnalysis analysis = AnalyseElementsToBitmap(page.Elements());
  EXPECT_EQ(analysis.direction, WritingDirection::kUndetermined);
  EXPECT_TRUE(analysis.grid);
}

TEST(TextCores, FollowTheDirectionOfTheText) {
  struct Case {
    std::u16string_view text;
    float angle;
    float width_share, height_share;
    bool is_sideways;
  };
  // The shares are parts of the element's box. A single ideograph keeps 0.75 both ways, since it
  // tells no direction; a longer text keeps its full length and 0.15 across, with the two swapped
  // when it is turned by 90 degrees. A turned Latin letter has a direction even alone and counts
  // as sideways, but a turned ideograph does not.
  const Case cases[] = {{u"中", 0, 0.75f, 0.75f, false},
                        {u"中文字", 0, 1, 0.15f, false},
                        {u"中文字", 90, 0.15f, 1, false},
                        {u"a", 270, 0.15f, 1, true},
                        {u"中", 270, 0.75f, 0.75f, false}};
  for (const Case& c : cases) {
    TestPage page;
    page.Ideographs(c.text, {.x = 100, .y = 100, .angle = c.angle});
    const CJXQDFLR_Rect box = BoxOf(page.Element(0));
    const TextCore core = ElementTextCoreRect(page.Element(0)).value();
    EXPECT_NEAR(core.rect.Width(), c.width_share * box.Width(), 0.01);
    EXPECT_NEAR(core.rect.Height(), c.height_share * box.Height(), 0.01);
    EXPECT_EQ(core.is_sideways, c.is_sideways);
  }
}

// Makes a bitmap from rows of characters, the top row being y = 0, in which '#' sets a pixel. The
// first row gives the width, so there must be at least one row and none may be longer than the
// first.
LayerBitmap Picture(std::vector<std::string_view> rows) {
  LayerBitmap bitmap = CreateLayerBitmap(rows[0].size(), rows.size());
  for (int y = 0; y < std::ssize(rows); ++y) {
    for (int x = 0; x < std::ssize(rows[y]); ++x) {
      if (rows[y][x] == '#') FillPixelRect(*bitmap, kKeyText, {x, y, 1, 1});
    }
  }
  return bitmap;
}

TEST(TextBands, AStrayPixelNeedNotJoinLines) {
  const LayerBitmap picture =
      Picture({"##########", "#.........", "##########", "..........", "#.........", "#........."});
  // Along Axis::X the bands are ranges of rows, with the end excluded. Without a third argument a
  // single pixel in row 1 is enough to join rows 0 and 2; only the empty row 3 separates.
  EXPECT_TRUE(SplitBitmapIntoBands(*picture, Axis::X).Equals({{0, 3}, {4, 6}}));
  // Now row 1, with one pixel of ten, parts its neighbours. Rows 4 and 5 hold no more than that,
  // but still form a band and are not lost.
  EXPECT_TRUE(SplitBitmapIntoBands(*picture, Axis::X, 10).Equals({{0, 1}, {2, 3}, {4, 6}}));
  // Rows 0 and 2 are dense but do not touch, so the longest run is one row.
  EXPECT_EQ(LongestDenseBand(*picture, {0, 3}, Axis::X), 1);
}

TEST(TextBands, LinesOfOneTextAreSimilar) {
  // Two lines, a block, and far from it another line.
  const LayerBitmap picture = Picture(std::vector<std::string_view>(6, "#.#.######....#"));
  // Along Axis::Y these are ranges of columns: {0, 1}, {2, 3}, {4, 10} and {14, 15}. Merging
  // changes the set it is given, so each way of merging gets a copy.
  const Bands columns = SplitBitmapIntoBands(*picture, Axis::Y);
  Bands blocks = columns, lines = columns;
  MergeSimilarBands(*picture, blocks, 3, Axis::Y, 6, BandPairs::kSimilar);
  MergeSimilarBands(*picture, lines, 3, Axis::Y, 6, BandPairs::kDistinct);
  // The two bands of width 1 join. The block, of width 6, is unlike its neighbours and stays
  // alone.
  EXPECT_TRUE(blocks.Equals({{0, 3}, {4, 10}, {14, 15}}));
  // Here the unlike neighbours join, from column 2 to the end, and the two equal lines at the
  // start stay apart.
  EXPECT_TRUE(lines.Equals({{0, 1}, {2, 15}}));

  EXPECT_FALSE(TextSplitIntoBlocks(*picture));
  // Three equal columns with gaps of three times their width count as blocks.
  EXPECT_TRUE(TextSplitIntoBlocks(*Picture({"#...#...#"})));
}

}  // namespace
}  // namespace layout
