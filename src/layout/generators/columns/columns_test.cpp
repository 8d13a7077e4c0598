/*
 * Draws small pages in code and checks how they are divided. Some tests hand a single section to
 * Cut, which runs the dispatcher once and spells out the pieces; others run the whole recognition
 * and count sections, paragraphs or lines in its result, or read its text in order. Most of them
 * repeat each drawing for every edition and expect the same outcome. Tests that put a section
 * together by hand set the result root before they call Cut.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <ctime>

#include "layout/columnsplit/tables/found_tables.h"
#include "layout/elements/text/span_text.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/detected_box.h"
#include "layout/generators/columns/dispatcher.h"
#include "layout/generators/columns/splitters.h"
#include "testing/column_region.h"
#include "testing/test_region.h"

namespace layout {
namespace {

using test::Prepared;

// The first word of each section that a region is cut into: side by side with '|', one below the other with
// '/'.
std::string Cut(CJXQDFLR_StructureElement& section) {
  // Only one cut is made, and the pieces are not cut further. So a heading over two columns gives
  // "A / left", with both columns still together in the second piece.
  const RecipeRef recipe = MakeSectionRecipe(section);
  LayerList candidates;
  Attempt attempt(section, *recipe, candidates);
  if (!CJXQDFLR_ColumnSectGenerator_Dispatcher::Run(attempt)) return "whole";
  std::string sections;
  // The separator comes from the recipe and the order from its layers, so one string checks
  // direction, number and sequence of the pieces.
  for (const LayerRef& layer : recipe->layers) {
    if (!sections.empty()) sections += recipe->contents_kind == ContentsKind::kSideBySide ? " | " : " / ";
    // Without a blank, find returns npos and substr keeps the whole text, as for "&".
    const std::string text = layer->elements.front()->GetText().UTF8Encode();
    sections += text.substr(0, text.find(' '));
  }
  return sections;
}

TEST(Columns, AreCutWhereTheGuttersAreClear) {
  struct Case {
    const char* what;
    const char* sections;
    std::vector<std::string_view> drawing;
  };
  // Each string is a line of the drawing, and an empty one leaves a line blank. Gutters are blanks
  // at the same place in successive strings, so a changed word can open or close one.
  const Case cases[] = {
      {"a paragraph",
       "whole",
       {"An ordinary paragraph whose lines are", "all as long as the column is wide, but", "for the last."}},
      {"two columns",
       "left | right",
       {"left column has lines       right column has some",
        "and more lines and then     lines, too, which stand",
        "some lines more, until      at the same heights as",
        "it comes to its end         those on the left side"}},
      {"a heading over two columns",
       "A / left",
       {"          A most extraordinary headline", "", "", "",
        "left column has lines       right column has some",
        "and more lines and then     lines, too, which stand",
        "some lines more, until      at the same heights as",
        "it comes to its end         those on the left side"}},
      {"paragraphs that end at the same height",
       "left | right",
       {"left column has lines       right column has some",
        "and more lines and then     lines, too, which stand",
        "some lines more, until      at the same heights as",
        "a paragraph has ended.      those on the left side.", "",
        "The next one goes on in     That is chance, so that",
        "the same manner and has     nobody reads on at the",
        "lines as long as those      right before the left",
        "above, until it ends.       column is at its end."}},
      {"prices at the ends of their lines",
       "whole",
       {"Vanilla cake                      $60", "fluffy and white", "Espresso                          $60",
        "keeps you awake all night long", "Carrot cake with icing            $45"}},
      {"the strokes of a directory tree",
       "whole",
       {"`          fox.txt", "`          dog.txt", "`          lazy.txt", "`          quick.txt"}},
      {"many columns",
       "red | blue | green | white | black | brown | grey | pink",
       {"red      blue     green    white    black    brown    grey     pink",
        "sun      sky      leaf     snow     coal     earth    cloud    rose",
        "rose     sea      grass    milk     night    bear     stone    dawn",
        "brick    ice      frog     paper    ink      bread    ash      sweet",
        "apple    iris     moss     sugar    crow     wood     steel    skin",
        "wine     whale    pine     salt     tar      fox      mouse    shell",
        "fire     jay      lime     chalk    jet      nut      smoke    tongue"}},
  };
  for (const Case& c : cases) {
    for (const Edition edition : kEditions) {
      SCOPED_TRACE(c.what);
      // The order of painting is an input of its own, as text written in one go may be held
      // together. Here the columns are painted one after the other; LeaveRunningTextWhole paints
      // line by line.
      test::TestRegion drawn(c.drawing, {.edition = edition, .order = test::PaintingOrder::kColumnByColumn});
      EXPECT_EQ(Cut(drawn.section()), c.sections);
    }
  }
}

// The right column ends early; the left one goes on with a heading. Written line by line, as some programs
// do.
TEST(Columns, AHeadingInTheLongerOneDoesNotEndThem) {
  for (const Edition edition : kEditions) {
    test::TestPage page(420, 300, edition);
    for (int line = 0; line < 8; ++line) {
      // The left lines run from 280 down to 196. The right ones are set 6.5 lower, about half the
      // pitch of 12, so that the lines of the two columns are not level.
      const float y = 280 - 12 * static_cast<float>(line);
      page.Text("WORDS THAT FILL THEIR LINE", {.x = 20, .y = y});
      if (line < 5) page.Text("THOSE OF THE OTHER COLUMN", {.x = 210, .y = y - 6.5f});
    }
    // Between the left lines at 196 and 156, and well below the right column, whose last line is
    // at 225.5.
    page.Text("A HEADING", {.x = 20, .y = 172, .size = 13});
    for (int line = 0; line < 5; ++line) {
      page.Text("WORDS THAT FILL THEIR LINE", {.x = 20, .y = 156 - 12 * static_cast<float>(line)});
    }
    // Two sections are the two columns. A cut at the heading would make more of them.
    EXPECT_EQ(CollectDescendants(*page.Recognize().root, StructureType::kSection).size(), 2u);
  }
}

// Paragraphs end side by side. Then the left column has a picture. Written line by line again.
TEST(Columns, APictureOrAListInOneDoesNotEndThem) {
  for (const bool has_bullets : {false, true}) {
    for (const Edition edition : kEditions) {
      SCOPED_TRACE(has_bullets);
      test::TestPage page(420, 350, edition);
      // The numbers are left, right, bottom and top: the picture fills the left column from 221
      // down to 80, below its last line at 236.
      page.Image({30, 177, 80, 221});
      for (int line = 0; line < 7; ++line) {
        const float y = 320 - 14 * static_cast<float>(line);
        page.Text("its words fill the line", {.x = 30, .y = y, .size = 10});
        page.Text("as do those beside them", {.x = 190, .y = y, .size = 10});
      }
      for (int line = 0; line < 9; ++line) {
        // Nine lines from 212 down to 100, all beside the picture. The step from 236 to 212 is
        // larger than the pitch of 14 and ends the paragraph in both columns at the same height.
        const float y = 212 - 14 * static_cast<float>(line);
        if (has_bullets && line % 3 == 0) page.Text("o", {.x = 190, .y = y, .size = 10});
        page.Text(line == 8 ? "until its end" : "items of some words",
                  {.x = has_bullets ? 215.0f : 190, .y = y, .size = 10});
      }
      EXPECT_EQ(CollectDescendants(*page.Recognize().root, StructureType::kSection).size(), 2u);
    }
  }
}

// They are neither the ends of lines nor cells beside them. A number is no note.
TEST(Columns, SetNotesInTheMarginApart) {
  struct Case {
    const char* what;
    std::string_view note;
    std::vector<int> lines;  // beside which it stands
    size_t sections;
  };
  const Case cases[] = {
      {"one", "a note beside it", {3}, 2},
      {"many", "a note beside it", {0, 3, 7, 9}, 2},
      {"a number", "45", {11}, 1},
  };
  constexpr std::string_view kWords = "Text that fills its column from edge to edge, as running text does. ";
  for (const Case& c : cases) {
    for (const Edition edition : kEditions) {
      SCOPED_TRACE(c.what);
      test::TestPage page(500, 300, edition);
      for (int line = 0; line < 12; ++line) {
        const float y = 250 - 12 * static_cast<float>(line);
        // The note shares its baseline with the line and is painted just before it, so neither
        // height nor order sets it apart.
        if (std::ranges::count(c.lines, line)) page.Text(c.note, {.x = 370, .y = y, .size = 8});
        std::string text(kWords);
        // Each line starts five characters further on, so that the blanks between words do not
        // fall below each other and form gaps. The last shift is 55, which the 68 characters of
        // kWords allow; a shorter text would be rotated past its end.
        std::ranges::rotate(text, text.begin() + 5 * line);
        page.Text(text.substr(0, 50), {.x = 40, .y = y});
      }
      const CJXQDFLR_StructureElement& root = *page.Recognize().root;
      EXPECT_EQ(CollectDescendants(root, StructureType::kSection).size(), c.sections);
      // A note level with a line could also be read as a cell in a row, hence this second check.
      EXPECT_TRUE(CollectDescendants(root, StructureType::kTable).empty());
    }
  }
}

// Nine boxes, whose columns stand farther apart than their rows.
TEST(Columns, BoxesWithTextAreReadDownwardsIfTheirColumnsStandApart) {
  for (const Edition edition : kEditions) {
    test::TestPage page(595, 300, edition);
    for (int i = 0; i < 9; ++i) {
      // The boxes are 150 wide at a pitch of 180, and 57 high at a pitch of 71. That leaves 30
      // between the columns and 14 between the rows.
      const float left = 40 + 180 * static_cast<float>(i % 3), top = 280 - 71 * static_cast<float>(i / 3);
      page.Box({left, left + 150, top - 57, top}, {.fill = std::nullopt, .stroke = 0});
      for (int line = 0; line < 4; ++line) {
        // The number of the box begins each of its four lines, so that the text shows in which
        // order the boxes were read.
        page.Text(std::to_string(i) + " consetetur sadipscing elitr",
                  {.x = left + 6, .y = top - 12 - 10.4f * static_cast<float>(line), .size = 8.5f});
      }
    }
    std::string order = TextOf(*page.Recognize().root).UTF8Encode();
    // Only the digits are kept, and repeats in a row are merged: 0000 3333 6666 becomes 036.
    // Reading row by row would give 012345678. A box whose lines were torn apart would show its
    // digit more than once.
    std::erase_if(order, [](char c) { return c < '0' || c > '9'; });
    order.erase(std::unique(order.begin(), order.end()), order.end());
    EXPECT_EQ(order, "036147258");
  }
}

// Three paragraphs, the last two of which have a rule at their right with a hook at its upper end.
TEST(Columns, LeaveTextWholeBesideARuleInTheMargin) {
  constexpr std::string_view kWords = "Running text of some paragraphs that has a rule in its margin, ";
  for (const Edition edition : kEditions) {
    test::TestPage page(500, 300, edition);
    for (int line = 0; line < 15; ++line) {
      std::string text(kWords);
      std::ranges::rotate(text, text.begin() + 4 * line);
      // Every fifth line is short and ends a paragraph, and the next one begins 8 lower than the
      // pitch alone would put it. The shift of four characters a line keeps the blanks from lining
      // up; at most it is 56, within the 63 characters of kWords.
      page.Text(text.substr(0, line % 5 == 4 ? 30 : 54),
                {.x = 40, .y = 270 - 12 * static_cast<float>(line) - 8 * static_cast<float>(line / 5)});
    }
    // The rule starts at 214, between the first paragraph, which ends at 222, and the second,
    // which begins at 202. It goes down to 78, past the last line at 86. The hook reaches back to
    // 358, towards the text.
    page.Line({388, 214}, {388, 78}, 0.5f);
    page.Line({358, 214}, {388, 214}, 0.5f);
    EXPECT_EQ(CollectDescendants(*page.Recognize().root, StructureType::kSection).size(), 1u);
  }
}

// It begins further in than the line that it touches ends.
TEST(Columns, LeaveTheLastLineOverAPictureWithItsParagraph) {
  for (const Edition edition : kEditions) {
    test::TestPage page(600, 400, edition);
    page.Text("Unpack the archive with the scripts. Its folder should hold these three", {.x = 60, .y = 350});
    page.Text("files:", {.x = 60, .y = 332});
    // The top of the picture is at 331, only 1 below the baseline of "files:", so no gap is left
    // between the two, while the picture starts at 140, to the right of that word.
    page.Image({140, 440, 120, 331});
    page.Text("The first one holds the settings of the whole network, and none of the others",
              {.x = 60, .y = 100});
    page.Text("will run without it.", {.x = 60, .y = 82});
    const StructureList paragraphs = CollectDescendants(*page.Recognize().root, StructureType::kParagraph);
    // Two lines in the first paragraph mean that "files:" has stayed with the sentence it ends.
    EXPECT_EQ(CollectDescendants(*paragraphs.front(), StructureType::kLine).size(), 2u);
  }
}

// Wide blanks lie below each other by chance.
TEST(Columns, LeaveRunningTextWhole) {
  // In the second text the blanks take characters 12 to 14 of the first line and 14 to 16 of the
  // second. They share a single place, which is enough for a gap through both lines.
  const std::vector<std::string_view> texts[] = {
      {"2.2   Lists"},
      {"Lists often   occur", "in documents,   too."},
  };
  for (const auto& text : texts) {
    for (const Edition edition : kEditions) {
      SCOPED_TRACE(text.front());
      test::TestRegion drawn(text, {.edition = edition, .order = test::PaintingOrder::kLineByLine});
      EXPECT_EQ(Cut(drawn.section()), "whole");
    }
  }
}

// The larger word makes the line higher than one of plain text.
TEST(Columns, CutALineThatStandsAloneIfAsked) {
  // The same page serves both ways, and only the option differs: without it the line must stay
  // whole in spite of its gaps.
  for (const bool is_asked : {false, true}) {
    test::TestPage page(300, 50);
    page.Ideographs(u"\u6625\u590F", {.x = 10, .y = 20});
    page.Ideographs(u"\u79CB\u51AC", {.x = 60, .y = 20, .size = 20});
    page.Ideographs(u"\u663C\u591C", {.x = 140, .y = 20});
    // Cut works on a section of a tree, so the elements of the page are first wrapped in a leaf,
    // and that is hung below a root.
    CJXQDFLR_StructureElement& section = NewLeaf(page.context(), StructureType::kGroup, page.Elements());
    page.context().result_root = &NewGroup(page.context(), StructureType::kRoot, {&section});
    page.context().options.cut_single_lines = is_asked;
    EXPECT_EQ(Cut(section), is_asked ? "\u6625\u590F | \u79CB\u51AC | \u663C\u591C" : "whole");
  }
}

TEST(Columns, CutALineOfLatinTextIfAsked) {
  test::TestPage page(300, 50);
  page.Text("Questions", {.x = 10, .y = 20});
  page.Text("&", {.x = 100, .y = 20, .size = 30});
  page.Text("Answers", {.x = 160, .y = 20});
  // The option is set without a loop here, since the test before it covers the case in which it is
  // off.
  CJXQDFLR_StructureElement& section = NewLeaf(page.context(), StructureType::kGroup, page.Elements());
  page.context().result_root = &NewGroup(page.context(), StructureType::kRoot, {&section});
  page.context().options.cut_single_lines = true;
  EXPECT_EQ(Cut(section), "Questions | & | Answers");
}

// The label is level with the middle of two lines, whose blanks stand at the same places by chance.
TEST(Columns, ALabelStandsBesideLinesNotBetweenTheirWords) {
  for (const Edition edition : kEditions) {
    test::TestPage page(400, 60, edition);
    // The baseline at 24 lies midway between those of the two lines, 30 and 18, so the label is
    // level with neither of them.
    page.Text("Filing Status", {.x = 10, .y = 24, .font = "Times-Bold"});
    page.Text("One can own it and pay for their share of the house",
              {.x = 105, .y = 30, .font = "Times-Roman"});
    page.Text("One may own it but not pay for any share of the rest",
              {.x = 105, .y = 18, .font = "Times-Roman"});
    CJXQDFLR_StructureElement& section = NewLeaf(page.context(), StructureType::kGroup, page.Elements());
    page.context().result_root = &NewGroup(page.context(), StructureType::kRoot, {&section});
    // Two pieces only: the blanks between the words of the right-hand lines must not count as
    // further cuts.
    EXPECT_EQ(Cut(section), "Filing | One");
  }
}

// The rules of a form lie behind its labels, as the ground of these.
TEST(Columns, LabelsAreCutWhereStrokesStandBetweenThem) {
  for (const Edition edition : kEditions) {
    // With a foot at 10 the strokes reach down to the rule below the labels and close each cell.
    // With 24 they end above the baseline of the labels at 20, and no longer stand between them.
    for (const float foot : {10.0f, 24.0f}) {
      test::TestPage page(300, 50, edition);
      for (const float x : {10.0f, 104.0f, 160.0f, 290.0f}) page.Line({x, foot}, {x, 40});
      page.Line({10, 10}, {290, 10});
      page.Text("Your signature", {.x = 14, .y = 20});
      page.Text("Date", {.x = 108, .y = 20});
      page.Text("Place of birth", {.x = 164, .y = 20});
      ElementList rules = page.Elements();
      // Takes the text out of the list and leaves the strokes behind, so the call has to come
      // before both leaves are made. The section itself then contains no strokes.
      const ElementList labels = TakeElementsIf(rules, [](const auto& element) { return element.IsText(); });
      CJXQDFLR_StructureElement& ground = NewLeaf(page.context(), StructureType::kDecoration, rules);
      CJXQDFLR_StructureElement& section = NewLeaf(page.context(), StructureType::kGroup, labels);
      // This link is how the section gets at the strokes, as they lie in a leaf beside it and not
      // within it.
      section.SetAttr(attr::kBackgroundRef, &ground);
      page.context().result_root = &NewGroup(page.context(), StructureType::kRoot, {&ground, &section});
      EXPECT_EQ(Cut(section), foot == 10 ? "Your | Date | Place" : "whole");
    }
  }
}

// Many narrow strokes side by side paint a gradient.
TEST(Columns, TextOnAGradientStaysWhole) {
  test::TestPage page(300, 50);
  // 140 strokes at a distance of 2. As in the test before, strokes stand between the words, but
  // here they are no borders of cells, and the section must stay whole.
  for (float x = 10; x < 290; x += 2) page.Line({x, 10}, {x, 40});
  page.Text("Spring", {.x = 14, .y = 20});
  page.Text("questionnaire", {.x = 80, .y = 20});
  ElementList strokes = page.Elements();
  const ElementList title = TakeElementsIf(strokes, [](const auto& element) { return element.IsText(); });
  CJXQDFLR_StructureElement& ground = NewLeaf(page.context(), StructureType::kDecoration, strokes);
  CJXQDFLR_StructureElement& section = NewLeaf(page.context(), StructureType::kGroup, title);
  section.SetAttr(attr::kBackgroundRef, &ground);
  page.context().result_root = &NewGroup(page.context(), StructureType::kRoot, {&ground, &section});
  EXPECT_EQ(Cut(section), "whole");
}

// A table without rules, recognised by its looks, is cut out as a whole.
TEST(Columns, KeepBorderlessTablesTogether) {
  using namespace ColumnSplit;
  // The two empty strings set the table off from the text, and are not among the lines of the
  // region: 2 above, 3 rows and 2 below make the 7 that are asserted. Rows 2 to 4 are then the
  // table.
  test::TestRegion drawn({"Some text that stands above the table, and is", "as wide as the column.", "",
                          "Region         first         second", "North          12            15",
                          "South          7             181", "",
                          "The text goes on below the table, which was", "not a long one."});
  ColumnContext& region = Prepared(drawn.section());
  ASSERT_EQ(region.lines.size(), 7);
  const CJXQDFLR_FloatRange rows = region.lines[2].extent.United(region.lines[4].extent);
  // The detection is planted by hand, over the rows of the table and the full width of the region,
  // so the test depends on no detector.
  GetDetectionItems(region.job()) = {{CJXQDFLR_Rect::FromRanges(Axis::Y, rows, Along(region.box, Axis::X)), 1,
                                      CJXQDFLR_DetectedBox::kRuledTable}};
  // Called directly and not through the dispatcher, so that no other way to cut can take its
  // place.
  const ColumnSplitProposal cut = SplitAtBorderlessTable(region);
  // Has to be an ASSERT, as the cut is dereferenced below.
  ASSERT_TRUE(cut);
  std::string starts;
  size_t elements = 0;
  for (const auto& group : cut->groups) {
    starts += group.front()->GetText().UTF8Encode().substr(0, 6) + "/";
    elements += group.size();
  }
  EXPECT_EQ(starts, "Some t/Region/The te/");
  // As many elements as before: none was dropped on the way into the groups, or the sum would be
  // smaller.
  EXPECT_EQ(elements, region.elements.size());
}

// Peeled off one by one, each row would have all rows below it measured again: that took half a minute.
TEST(Columns, AFormOfManyRowsTakesNoMinutes) {
  constexpr int kRows = 400;
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
  // Instrumented builds run several times slower, so they get a wider limit.
  constexpr double kSeconds = 100;
#else
  constexpr double kSeconds = 10;  // ten times what it takes
#endif
  constexpr float kPitch = 20;
  for (const bool has_bars : {false, true}) {  // instead of rules
    test::TestPage page(595, kRows * kPitch + 100);
    for (int row = 0; row < kRows; ++row) {
      // The first row is at the top, at 8050, and the last at 70, on a page 8100 high.
      const float y = 50 + kPitch * static_cast<float>(kRows - row);
      // Bars are 14 high at a pitch of 20, which leaves a gap of 6 between rows. Their label lies
      // inside them, while a rule lies below its label.
      if (has_bars) page.Box({50, 400, y, y + 14}, {.fill = 0xC0D0F0});
      page.Text("Name and address", {.x = 55, .y = y + 3});
      if (!has_bars) page.Line({50, y}, {545, y}, 1);
    }
    // Started after the page is drawn, so that only recognition is timed. std::clock counts
    // processor time, so other load on the machine has little effect.
    const std::clock_t start = std::clock();
    const test::TestPage::Result result = page.Recognize();
    EXPECT_LT(static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC, kSeconds);
    // Each row has one text and one bar or rule, so 800 elements have to be found again in the
    // tree. It keeps speed from being bought by leaving rows out.
    EXPECT_EQ(CollectContentIndexRangesDeep(*result.root).TotalLength(), 2 * kRows);
  }
}

}  // namespace
}  // namespace layout
