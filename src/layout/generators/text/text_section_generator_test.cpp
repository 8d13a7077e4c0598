/*
 * Writes small pages, runs the text section generator on them and compares the rows or layers that
 * come out. TakeSection() prepares by hand what the generator needs: one section with all elements
 * of the page, and a recipe with a grid and a picture. LinesOfPage() sends the page through the
 * whole recognition instead and reads the lines from the finished tree. Tests with a parameter run
 * once for each edition. On these pages y grows upwards, so a lower line has a smaller y.
 */
#include "layout/generators/text/text_section_generator.h"

#include <gmock/gmock.h>

#include "layout/elements/layers/layer_bitmap.h"
#include "layout/elements/layers/thumbnail_color.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/text/span_text.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/generators/text/accents.h"
#include "testing/test_page.h"

namespace layout {
namespace {

using test::TestPage;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using Texts = std::vector<std::string>;

// The generator tried on all that a page shows.
struct Outcome {
  bool is_taken = false;
  StructureType type = StructureType::kNone;
  Texts layers;  // of a section that was cut into layers
  Texts rows;    // of a text block
  // In degrees, to be compared with the angle at which the text was written.
  int rotation = 0;
};

// With a star for each element that is no text.
std::string TextOfLayer(const CJXQDFLR_SectRecipeLayer& layer) {
  std::string text = TextOf(layer.elements).UTF8Encode();
  // The stars follow all the text, wherever the graphics stand: words with two strokes below them
  // give "words**".
  for (const CJXQDFLR_ContentElement* element : layer.elements) {
    if (!element->IsText()) text += '*';
  }
  return text;
}

Outcome TakeSection(TestPage& page) {
  const ElementList elements = page.Elements();
  CJXQDFLR_StructureElement& section = NewLeaf(page.context(), StructureType::kGroup, elements);
  const RecipeRef recipe = MakeCounted<CJXQDFLR_SectRecipe>();
  // The mean font size serves as the cell. A page that holds a drawing alone has none, and the
  // default size steps in.
  recipe->canvas->grid = {BoxOf(elements), MeanFontSize(elements).value_or(kDefaultFontSize)};
  TrimmedBitmap picture = RenderElementsToTrimmedBitmap(recipe->canvas->grid, elements);
  // The picture is trimmed and need not begin where the grid does, so its offset has to be kept
  // with it.
  recipe->canvas->offset = picture.offset;
  recipe->bitmap = std::move(picture.bitmap);

  LayerList candidates;
  Attempt attempt(section, *recipe, candidates);
  Outcome outcome;
  outcome.is_taken = CJXQDFLR_TextSectionGenerator().Run(attempt);
  outcome.type = recipe->type;
  outcome.rotation = recipe->attributes.GetAttr(attr::kRotation);
  size_t held = 0;
  for (const LayerRef& layer : recipe->layers) {
    const CJXQDFLR_IntRange rows = layer->attributes.GetAttr(attr::kRowColSpan).rows;
    // A layer without a row span is a piece cut from the section; one with a span belongs to a row
    // of a text block.
    if (rows.IsNull()) {
      outcome.layers.push_back(TextOfLayer(*layer));
    } else {
      // The end is one past the last row, and max() keeps a later layer of an upper row from
      // shortening the list. Layers of the same row are joined in their order. A row that no layer
      // fills stays an empty string, which a comparison then shows.
      outcome.rows.resize(std::max<size_t>(outcome.rows.size(), rows.end));
      outcome.rows[rows.begin] += TextOfLayer(*layer);
    }
    // Summed over all layers, so an element that is lost, or held by two layers, changes the
    // total. After a refusal the total must be 0: no layer may have kept an element.
    held += std::ranges::count_if(Content(section), [&](const CJXQDFLR_ContentElement* element) {
      return layer->ContainsByRange(*element);
    });
  }
  EXPECT_EQ(held, outcome.is_taken ? Content(section).size() : 0) << "each element belongs to one layer";
  return outcome;
}

class TextSectionTest : public testing::TestWithParam<Edition> {};
INSTANTIATE_TEST_SUITE_P(, TextSectionTest, testing::ValuesIn(kEditions),
                         [](const auto& info) { return info.param == Edition::Full ? "Full" : "Lite"; });

const Texts kLines = {"The quick brown fox jumps over", "the lazy dog, and then goes on",
                      "to do it once again.", "A new paragraph has begun"};

// With little space their cells touch, and the lines come from characters.
TEST_P(TextSectionTest, LinesAreTheSameAtAnySpacingAndTurn) {
  // Angles a few degrees beside a quarter turn, such as 2, 183 and 357, are expected back as they
  // are, not rounded to it.
  for (const float angle : {0, 2, 5, 90, 180, 183, 270, 357}) {
    for (const float spacing : {0.95f, 1.2f, 1.5f, 2.0f, 3.0f}) {
      SCOPED_TRACE(testing::Message() << spacing << " at " << angle);
      TestPage page(400, 400, GetParam());
      CJXQ_Matrix turn;
      turn.Rotate(base::DegreesToRadians(angle));
      for (size_t i = 0; i < kLines.size(); ++i) {
        // The step down to line i is turned about the origin and then moved to the middle of the
        // page, so the lines keep their distance at any angle. At spacing 1.2 the second line lies
        // 12 lower when upright, and 12 to the right at 90 degrees.
        const CJXQ_PointF place = turn.Transform({0, -10 * spacing * i});
        page.Text(kLines[i], {.x = 200 + place.x, .y = 200 + place.y, .angle = angle});
      }
      const Outcome outcome = TakeSection(page);
      EXPECT_EQ(outcome.type, StructureType::kSection);
      EXPECT_EQ(outcome.rows, kLines);
      EXPECT_EQ(outcome.rotation, angle);
    }
  }
}

TEST_P(TextSectionTest, WordsOfALineShareARow) {
  TestPage page(400, 400, GetParam());
  // In the first two lines a wide gap ends at the same place, eight letters in, as it would
  // between columns of a table. The words must still form rows.
  page.Typewriter({"Name    of the  thing", "and     what  it costs", "in  all    shops."},
                  {.x = 20, .y = 300});
  // Wide gaps leave no space in the result, while single spaces within a piece stay: "Name", "of
  // the" and "thing" give "Nameof thething".
  EXPECT_THAT(TakeSection(page).rows, ElementsAre("Nameof thething", "andwhatit costs", "inallshops."));
}

TEST_P(TextSectionTest, UnderscoresStayInTheirWords) {
  TestPage page(400, 400, GetParam());
  // The underscore stands among letters, so IsBlankToWriteOn() fails at the "c" and the text keeps
  // its own box.
  page.Text("call my_name now", {.x = 20, .y = 300});
  page.Text("or another one", {.x = 20, .y = 288});
  EXPECT_THAT(TakeSection(page).rows, ElementsAre("call my_name now", "or another one"));
}

TEST_P(TextSectionTest, TextThatDisturbsIsPeeledOff) {
  struct Case {
    const char* what;
    test::TextStyle style;
    bool is_peeled_off;
  };
  // A slant of 8 degrees is still read with the rest, one of 30 is not. The huge word has 15 times
  // the size of the letters beside it, 90 to 6.
  const Case cases[] = {
      {"a little askew", {.x = 20, .y = 250, .angle = 8}, false},
      {"slanted", {.x = 20, .y = 250, .angle = 30}, true},
      {"huge", {.x = 20, .y = 160, .size = 90}, true},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    TestPage page(400, 400, GetParam());
    page.Typewriter({"a", "b", "c", "d", "e", "f", "g", "h", "i"}, {.x = 20, .y = 380, .size = 6});
    page.Text("NOTE", c.style);
    const Outcome outcome = TakeSection(page);
    EXPECT_EQ(outcome.layers, c.is_peeled_off ? Texts({"abcdefghi", "NOTE"}) : Texts());
    // The nine letters make nine rows, and a word that stays makes the tenth. Once it is peeled
    // off there are two layers and no rows at all.
    EXPECT_THAT(outcome.rows, SizeIs(c.is_peeled_off ? 0 : 10));
  }
}

// Its foot may reach below the text beside it.
TEST_P(TextSectionTest, LargeInitialJoinsTheFirstLineBesideIt) {
  // The second and third lines begin right below the first at 42, and 4 further left, nearer to
  // the initial, at 38. The initial stands lower than the baselines at 292 and 280, so it is
  // beside both lines, but must join the upper one.
  for (const float second_line : {42, 38}) {
    TestPage page(400, 400, GetParam());
    page.Text("A", {.x = 20, .y = 276, .size = 34});
    page.Typewriter({"nd so there was long ago"}, {.x = 42, .y = 292});
    page.Typewriter({"a king who had a daughter", "of great beauty and pride"}, {.x = second_line, .y = 280});
    page.Typewriter({"She would not marry any one"}, {.x = 20, .y = 256});
    EXPECT_THAT(TakeSection(page).rows,
                ElementsAre("And so there was long ago", "a king who had a daughter",
                            "of great beauty and pride", "She would not marry any one"))
        << second_line;
  }
}

// Too small for a large initial, and yet it covers more than half of the second line.
TEST_P(TextSectionTest, ATallSignInTheMarginLeavesTwoLinesApart) {
  TestPage page(400, 400, GetParam());
  // The sign is nearly twice as large as the text, and its baseline lies 8 below that of the first
  // line. It must go to that line without pulling the second one into the same row.
  page.Text("§", {.x = 20, .y = 284, .size = 19});
  page.Typewriter({"Here is a note for the reader who knows", "the history of the programs"},
                  {.x = 42, .y = 292});
  EXPECT_THAT(TakeSection(page).rows,
              ElementsAre("§Here is a note for the reader who knows", "the history of the programs"));
}

TEST_P(TextSectionTest, VerticalLinesFollowFromRightToLeft) {
  TestPage page(400, 400, GetParam());
  // The columns stand at 300, 284 and 268, each 16 to the left of the one before, and the rows are
  // expected in that order. This takes the road on which MakeThumbnail() picks a frame of columns.
  page.Ideographs(u"吾輩は猫である", {.x = 300, .y = 300}, /*vertical=*/true);
  page.Ideographs(u"名前はまだ無い", {.x = 284, .y = 300}, /*vertical=*/true);
  page.Ideographs(u"どこで生れたか", {.x = 268, .y = 300}, /*vertical=*/true);
  EXPECT_THAT(TakeSection(page).rows, ElementsAre("吾輩は猫である", "名前はまだ無い", "どこで生れたか"));
}

// Nothing ties the low marks to the high ones but that one text holds them.
TEST_P(TextSectionTest, TextThatIsCutKeepsAllItsCharacters) {
  TestPage page(400, 400, GetParam());
  page.Ideographs(u"＿　＿＂　＂＿", {.x = 40, .y = 310});
  page.Ideographs(u"無理", {.x = 40, .y = 296});
  // The seven characters of the first text, two wide spaces among them, come back as three in the
  // high row and four in the low one.
  EXPECT_THAT(TakeSection(page).rows, ElementsAre("＂　＂", "＿　＿＿", "無理"));
}

TEST_P(TextSectionTest, SignsWrittenAloneStayInTheirLine) {
  TestPage page(400, 400, GetParam());
  page.Typewriter({"Registered", "as ours"}, {.x = 20, .y = 300});
  // Ten letters of 6 end at 80, so this small sign begins 1 behind its word, raised by 3. The dot
  // stands likewise: the seven characters of "as ours" end at 62, and it begins at 63.
  page.Text("®", {.x = 81, .y = 303, .size = 6});
  page.Text("·", {.x = 63, .y = 288});
  EXPECT_THAT(TakeSection(page).rows, ElementsAre("Registered®", "as ours·"));
}

// In this font, "n" is a square.
TEST_P(TextSectionTest, SmallBulletsStayInTheirLine) {
  TestPage page(400, 400, GetParam());
  float y = 300;
  for (const char* item : {"Lecture halls", "Every Monday", "Exams"}) {
    // The bullet has half the size of its item and hangs 1 lower, with a gap between them. It must
    // neither make a row nor turn the list into two columns.
    page.Text("n", {.x = 20, .y = y - 1, .size = 6, .font = "ZapfDingbats"});
    page.Text(item, {.x = 34, .y = y, .size = 12});
    y -= 18;
  }
  EXPECT_THAT(TakeSection(page).rows, ElementsAre("■Lecture halls", "■Every Monday", "■Exams"));
}

TEST_P(TextSectionTest, AnAccentStaysWithItsCapital) {
  TestPage page(400, 400, GetParam());
  page.Text("The songs of", {.x = 20, .y = 300});
  // Shares its left edge with the capital E and stands 3 higher. It was painted first, and the
  // expected row has it before the letter.
  page.Text("´", {.x = 98, .y = 303});
  page.Text("Edith Piaf", {.x = 98, .y = 300});
  page.Text("are known to all", {.x = 20, .y = 284});
  EXPECT_THAT(TakeSection(page).rows, ElementsAre("The songs of´Edith Piaf", "are known to all"));
}

// Over a small letter an accent stands lower than the tall ones of the same word.
TEST(LooseAccents, AreFoundOverAllLetters) {
  for (const std::string_view word : {"Edith", "all"}) {
    TestPage page(400, 400);
    page.Text("´", {.x = 98, .y = word == "all" ? 299 : 303.0f});
    page.Text(word, {.x = 98, .y = 300});
    ElementList text = page.Elements();
    // The accent is taken out of the list that is passed in, which leaves the word alone in
    // `text`.
    EXPECT_EQ(TakeLooseAccents(text, ReadingFrame()).size(), 1) << word;
    EXPECT_EQ(text.size(), 1);
  }
}

// The letter ka, and the vowel sign u: a comma drawn below the line.
TEST_P(TextSectionTest, VowelSignsBelowTheLineBelongToIt) {
  TestPage page(400, 400, GetParam());
  // Changes what the codes mean as text, not what is drawn: the page still shows the "k" and the
  // comma of Courier, with their shapes and widths.
  const std::string to_unicode = page.pdf.AddStream("", "2 beginbfchar <6B> <0915> <2C> <0941> endbfchar");
  page.AddFont("Hindi",
               page.pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode " + to_unicode + ">>"));
  for (const float y : {300, 284, 268}) {
    page.Text("kkkkkkkk", {.x = 20, .y = y, .font = "Hindi"});
    // Stands below the third letter, at 20 + 2 * 6 = 32, and 3 under the baseline. A sign that did
    // not find its line would add a row to the three expected.
    page.Text(",", {.x = 32, .y = y - 3, .font = "Hindi"});
    page.Text("kkkkkkkk", {.x = 74, .y = y, .font = "Hindi"});
  }
  EXPECT_THAT(TakeSection(page).rows, SizeIs(3));
}

TEST_P(TextSectionTest, GraphicsStandInTheRowOfTheirWordsOrBetweenRows) {
  struct Case {
    const char* what;
    // Given as left, right, bottom and top.
    std::vector<CJXQDFLR_Rect> boxes;
    Texts rows;  // none when they make layers, or the section is refused
  };
  // A letter is 6 wide; its line's box reaches from 3 below the baseline to 7 above it.
  const Case cases[] = {
      {"underline", {{20, 98, 297.5f, 298}}, {"A few short words*", "in lines of text", "to draw beside"}},
      {"underline in two pieces",
       {{20, 60, 281.5f, 282}, {60, 98, 281.5f, 282}},
       {"A few short words", "in lines of text**", "to draw beside"}},
      {"strike-out", {{20, 98, 286.5f, 287}}, {"A few short words", "in lines of text*", "to draw beside"}},
      {"highlight", {{38, 74, 282, 293}}, {"A few short words", "in lines of text*", "to draw beside"}},
      {"rule far below",
       {{20, 120, 240, 240.5f}},
       {"A few short words", "in lines of text", "to draw beside", "*"}},
      {"picture below",
       {{20, 100, 200, 250}},
       {"A few short words", "in lines of text", "to draw beside", "*"}},
  };
  // The underline ends 2 below the baseline at 300 and joins that row. The rule far below ends at
  // 240.5, which is 27.5 under the last baseline at 268, and so gets a row of its own.
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    TestPage page(400, 400, GetParam());
    page.Text("A few short words", {.x = 20, .y = 300});
    page.Text("in lines of text", {.x = 20, .y = 284});
    page.Text("to draw beside", {.x = 20, .y = 268});
    for (const CJXQDFLR_Rect& box : c.boxes) page.Box(box, {.fill = 0x336699});
    EXPECT_EQ(TakeSection(page).rows, c.rows);
  }
}

// It is nearer to the line above than many underlines.
TEST_P(TextSectionTest, TheBarOverALetterStandsInItsRow) {
  TestPage page(400, 400, GetParam());
  page.Text("All boats are in the set", {.x = 50, .y = 300, .font = "Times-Roman"});
  page.Text("that", {.x = 50, .y = 288, .font = "Times-Roman"});
  // Lies about 4 below the baseline of the first line and about 8 above that of the "X". By
  // distance it could underline the first line, yet its star is expected in the second row.
  page.Box({68, 75.2f, 295.8f, 296.2f});
  page.Text("X is closed in", {.x = 68, .y = 288, .font = "Times-Roman"});
  page.Text("by the sea, or by a lake", {.x = 50, .y = 276, .font = "Times-Roman"});
  EXPECT_THAT(TakeSection(page).rows,
              ElementsAre("All boats are in the set", "thatX is closed in*", "by the sea, or by a lake"));
}

TEST_P(TextSectionTest, BothRowsOfALongFractionJoinItsLine) {
  TestPage page(400, 400, GetParam());
  page.Text("f(y) =", {.x = 20, .y = 300, .size = 12, .font = "Helvetica"});
  // The rows of the fraction have baselines 11.6 apart, 305.6 and 294, as far as two lines of
  // running text might be. The bar between them, and the words to the left at 300, make it one
  // line.
  page.Text("a+b+c+d+e+f+g+h", {.x = 60, .y = 305.6f, .size = 9, .font = "Helvetica"});
  page.Text("k+l+m+n+o+p+q", {.x = 62, .y = 294, .size = 9, .font = "Helvetica"});
  page.Box({58, 140, 303, 303.5f});
  EXPECT_THAT(TakeSection(page).rows, SizeIs(1));
}

// The stop is level with the denominators.
TEST_P(TextSectionTest, ShortFractionsAndTheStopBehindThemJoinTheirLine) {
  TestPage page(400, 400, GetParam());
  page.Text("Take", {.x = 20, .y = 300, .size = 12, .font = "Helvetica"});
  // The two digits are 16.2 apart, more than their font size of 12. The short bar lies between
  // them, and words at the height of 300 stand on both sides.
  page.Text("3", {.x = 52, .y = 308.4f, .size = 12, .font = "Helvetica"});
  page.Text("4", {.x = 52, .y = 292.2f, .size = 12, .font = "Helvetica"});
  page.Box({50, 61, 303.4f, 303.9f});
  page.Text("of the flour", {.x = 65, .y = 300, .size = 12, .font = "Helvetica"});
  page.Text(".", {.x = 122, .y = 300, .size = 12, .font = "Helvetica"});
  EXPECT_THAT(TakeSection(page).rows, SizeIs(1));
}

// Limits of a sum come into its line, but not what only lies below it.
TEST_P(TextSectionTest, ARuleFarBelowASumStaysApart) {
  TestPage page(400, 400, GetParam());
  page.Ideographs(u"∑", {.x = 20, .y = 300});
  page.Text("of all that there is", {.x = 32, .y = 300});
  // Begins under the sum sign, as a limit would, but almost 60 below the baseline, and so must
  // keep its own row.
  page.Box({20, 120, 240, 240.5f});
  EXPECT_THAT(TakeSection(page).rows, ElementsAre("∑of all that there is", "*"));
}

TEST_P(TextSectionTest, DrawingsBesideSeveralLinesStandApart) {
  const auto draw_lines = [](TestPage& page) {
    for (int i = 0; i < 6; ++i) page.Text("Line " + std::to_string(i), {.x = 40, .y = 300.0f - 16 * i});
  };
  // The three curves reach from 310 down to 220 and so pass all six lines, whose baselines run
  // from 300 to 220. They are split off as one layer, hence the three stars together.
  TestPage brace(400, 400, GetParam());
  draw_lines(brace);
  for (const char* curve : {"30 310 m 20 310 30 280 20 280 c", "20 280 m 30 280 20 250 30 250 c",
                            "30 250 m 20 250 30 220 20 220 c"}) {
    brace.Path(curve, {.fill = std::nullopt, .stroke = 0});
  }
  EXPECT_THAT(TakeSection(brace).layers, ElementsAre("Line 0Line 1Line 2Line 3Line 4Line 5", "***"));

  TestPage box(400, 400, GetParam());
  draw_lines(box);
  box.Line({100, 250}, {130, 250});
  box.Line({130, 250}, {130, 290});
  box.Line({130, 290}, {100, 290});
  box.Line({100, 290}, {100, 250});
  EXPECT_FALSE(TakeSection(box).is_taken);

  TestPage drawing(400, 400, GetParam());
  // Without any text the section fails at the check for upright text, before a thumbnail is made.
  drawing.Box({20, 200, 100, 270});
  EXPECT_FALSE(TakeSection(drawing).is_taken);
}

// Text of annotations, as it comes from the page.
Texts LinesOfPage(TestPage& page) {
  Texts lines;
  for (const CJXQDFLR_StructureElement* line :
       CollectDescendants(*page.Recognize().root, StructureType::kLine)) {
    // The lines come back without spaces, even those within one text, so the expected texts are
    // written without them too.
    lines.push_back(TextOf(*line).UTF8Encode());
  }
  return lines;
}

TEST_P(TextSectionTest, TheValueOfAFieldStandsInItsLineAndACommentApart) {
  TestPage page(400, 400, GetParam());
  // Seven spaces leave the line free from 62 to 104. "Rome" is 24 wide and fills 72 to 96 of that.
  page.Typewriter({"Born in       in the year", "of the great flood, which"}, {.x = 20, .y = 300});
  const std::string font = page.pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Courier>>");
  const auto field = [&](std::string_view text, std::string_view rect) {
    // Both rectangles have the size of the form's box, 60 by 12, so the text is not scaled. It is
    // written 3 above the bottom: for a rectangle that begins at 297 its baseline is 300, that of
    // the first line.
    return "<</Subtype/FreeText/Rect" + std::string(rect) + "/AP<</N " +
           page.pdf.AddStream(
               "/Type/XObject/Subtype/Form/BBox[0 0 60 12]/Resources<</Font<</F " + font + ">>>>",
               "BT /F 10 Tf 0 3 Td (" + std::string(text) + ") Tj ET") +
           ">>>>";
  };
  page.page_entries =
      "/Annots[" + field("Rome", "[72 297 132 309]") + field("Why?", "[300 291 360 303]") + "]";
  EXPECT_THAT(LinesOfPage(page), ElementsAre("BorninRomeintheyear", "ofthegreatflood,which", "Why?"));
}

TEST_P(TextSectionTest, DotsOverJapaneseTextBelongToItsLine) {
  TestPage page(400, 400, GetParam());
  page.Ideographs(u"\u65E5\u672C\u8A9E\u6587", {.x = 20, .y = 300, .size = 10});
  page.Ideographs(u"\u91CD\u8981\u306A\u70B9", {.x = 20, .y = 284, .size = 10});
  // Each character is 10 wide, so the dots stand over the first two of the lower line. They are 8
  // above its baseline and also 8 below that of the upper one, so the distance between baselines
  // does not decide.
  for (const float x : {20.0f, 30.0f}) page.Ideographs(u"\u30FB", {.x = x, .y = 292, .size = 6});
  EXPECT_THAT(LinesOfPage(page), SizeIs(2));
}

// The letter kaf, and the vowel sign fatha: an apostrophe drawn above the line.
TEST_P(TextSectionTest, ArabicSignsAboveTheLineBelongToIt) {
  TestPage page(400, 400, GetParam());
  const std::string to_unicode = page.pdf.AddStream("", "2 beginbfchar <6B> <0643> <27> <064E> endbfchar");
  page.AddFont("Arabic",
               page.pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode " + to_unicode + ">>"));
  for (const float y : {300, 280}) page.Text("kkkkkkkk", {.x = 20, .y = y, .font = "Arabic"});
  // Both signs are 5 above the baseline of the upper line and must add no line to it.
  for (const float x : {27, 48}) page.Text("'", {.x = x, .y = 305, .font = "Arabic"});
  // At 80 below the lower line it is too far away to join, which makes the third line.
  page.Text("'", {.x = 20, .y = 200, .font = "Arabic"});  // has no line but its own
  EXPECT_THAT(LinesOfPage(page), SizeIs(3));
}

// High marks, painted apart, beside letters that are all low.
TEST_P(TextSectionTest, QuotationMarksBelongToTheLineOfTheirWords) {
  for (const char* mark : {"“", "‘", "”", "’", "\"", "'"}) {
    TestPage page(400, 400, GetParam());
    page.Text("Every big fly likes jelly", {.x = 20, .y = 300, .font = "Helvetica"});
    page.Text("more sauce", {.x = 20, .y = 290, .font = "Helvetica"});
    // Stands between the two halves of the middle line. The lines are just 10 apart, and the first
    // has letters that reach down, so a high mark comes close to it; a fourth line would mean that
    // the mark was left alone.
    page.Text(mark, {.x = 74, .y = 290, .font = "Helvetica"});
    page.Text("as we see", {.x = 81, .y = 290, .font = "Helvetica"});
    page.Text("by its light body, they say", {.x = 20, .y = 280, .font = "Helvetica"});
    EXPECT_THAT(LinesOfPage(page), SizeIs(3)) << mark;
  }
}

// They are too high for the row of their words. Above a heading, small type is a line.
TEST_P(TextSectionTest, RaisedLettersStayInTheirLine) {
  const struct {
    const char* raised;
    float x, y, size;
    Texts rows;
  } cases[] = {
      {"st", 27, 5.5f, 7, {"1stofall,here", "isthenextline"}},
      {"AR", 118, 13, 7, {"AR", "1ofall,here", "isthenextline"}},
  };
  // The "st" fits between the "1", which ends at 26, and the words at 38, and is raised by 5.5: it
  // joins them. The "AR" begins 2 behind "here" but is raised by 13, and is expected as a line
  // above.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.raised);
    TestPage page(400, 400, GetParam());
    page.Text("1", {.x = 20, .y = 300});
    page.Text("of all,", {.x = 38, .y = 300});
    page.Text("here", {.x = 92, .y = 300});
    page.Text("is the next line", {.x = 20, .y = 288});
    page.Text(c.raised, {.x = c.x, .y = 300 + c.y, .size = c.size});
    EXPECT_EQ(LinesOfPage(page), c.rows);
  }
}

// Its rows are further apart than in running text, and its signs stand apart like columns.
TEST_P(TextSectionTest, ADisplayedFormulaWithFractionsIsOneLine) {
  struct Part {
    // Says how long the bar of a fraction is, and where the next part begins: 4 behind it.
    float width;
    const char *text, *denominator = nullptr, *index = nullptr;
  };
  const struct {
    std::vector<Part> parts;
    const char* line;
  } cases[] = {
      {{{7, "F", nullptr, "P"}, {7, "="}, {22, "f - 1", "f + 1"}}, "FP=f-1f+1"},
      {{{5, "y"}, {6, "a", "b"}}, "yab"},
      {{{5, "y"}, {6, "a", "b"}, {3, ","}}, "yab,"},
      {{{14, "y ="}, {22, "x + 1", "x - 1"}, {14, "x +"}, {39, "a + b + c", "n"}, {3, "."}},
       "y=x+1x-1x+a+b+cn."},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.line);
    TestPage page(400, 400, GetParam());
    float x = 100;
    for (const Part& part : c.parts) {
      // A numerator stands 6.8 above the common baseline at 260 and its denominator 6.9 below,
      // which puts the two 13.7 apart, with the bar between them. A part without denominator
      // stands on the baseline itself.
      page.Text(part.text, {.x = x, .y = part.denominator ? 266.8f : 260, .font = "Helvetica"});
      if (part.denominator) {
        page.Box({x, x + part.width, 262.3f, 262.7f});
        page.Text(part.denominator, {.x = x, .y = 253.1f, .font = "Helvetica"});
      }
      // Lowered by 3.5, and set 4.5 from the left edge of its letter, so it overlaps the width of
      // the "F".
      if (part.index) page.Text(part.index, {.x = x + 4.5f, .y = 256.5f, .size = 7, .font = "Helvetica"});
      x += part.width + 4;
    }
    // One line is expected, read part by part from the left, with a numerator before its
    // denominator and an index behind its letter.
    EXPECT_THAT(LinesOfPage(page), ElementsAre(c.line));
  }
}

// From 98 lines on a text comes in blocks.
TEST_P(TextSectionTest, LongTextComesInBlocks) {
  for (const int count : {97, 98}) {
    TestPage page(400, 2000, GetParam());
    // With 12 between lines the 98th stands at 1900 - 97 * 12 = 736, so even the longer text fits
    // on the page.
    for (int i = 0; i < count; ++i) page.Text("Line " + std::to_string(i), {.x = 20, .y = 1900 - 12.0f * i});
    const Outcome outcome = TakeSection(page);
    // One line more changes the result: 97 lines give a row each and no separate layer, while 98
    // give seven layers without a row span, and rows up to the sixteenth.
    EXPECT_THAT(outcome.layers, SizeIs(count == 97 ? 0 : 7));
    EXPECT_THAT(outcome.rows, SizeIs(count == 97 ? 97 : 16));
  }
}

}  // namespace
}  // namespace layout
