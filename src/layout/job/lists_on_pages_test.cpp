// Whole pages with lists that could be taken for something else.

#include <gtest/gtest.h>

#include "layout/elements/tree/tree_walk.h"
#include "testing/test_page.h"

namespace layout {
namespace {

using test::TestPage;

// The items of all lists, such as "1.Boats|2.Crews/4.Nets|5.Ropes". Tables and printed contents are named.
void AddLists(const CJXQDFLR_StructureElement& element, std::string& lists) {
  // Stands before the checks of the type, so a leaf leaves no trace in the string, whatever its
  // type.
  if (element.IsLeaf()) return;
  if (element.Is(StructureType::kTable)) lists += "table";
  if (element.Is(StructureType::kContents)) lists += "contents";
  if (element.Is(StructureType::kListItem)) {
    // No bar at the very beginning or right behind a slash, which already parts this item from the
    // list before.
    if (!lists.empty() && lists.back() != '/') lists += '|';
    ForEachContentElement(element, [&](const CJXQDFLR_ContentElement& content) {
      if (content.IsText()) lists += content.GetText().UTF8Encode();
    });
    // The item's text is complete by now. Going on to the children would add separators, and
    // perhaps the same text again, for a list inside the item.
    return;
  }
  // The first list gets no slash, but one that follows a "table" or "contents" does, as the string
  // is no longer empty then.
  if (element.Is(StructureType::kList) && !lists.empty()) lists += '/';
  for (const CJXQDFLR_StructureElement* child : Children(element)) AddLists(*child, lists);
}

using RowsOfTexts = std::vector<std::vector<std::string_view>>;

// Draws each row 14 units below the last, from 350 down, with its cells at the given places, and
// returns what AddLists tells of the result. There must be at least as many places as cells in the
// longest row; a shorter row leaves the places on the right empty.
std::string ListsOf(const RowsOfTexts& rows, std::span<const float> places, Edition edition,
                    std::string_view font = "Helvetica") {
  TestPage page(400, 400, edition);
  float y = 350;
  for (const auto& row : rows) {
    for (size_t i = 0; i < row.size(); ++i) page.Text(row[i], {.x = places[i], .y = y, .font = font});
    y -= 14;
  }
  std::string lists;
  // The result of Recognize is a temporary that lives to the end of this statement, so the whole
  // walk has to happen within it.
  AddLists(*page.Recognize().root, lists);
  return lists;
}

TEST(ListsOnPages, StandSideBySide) {
  // Labels stand at 50 and 200, their texts 18 units to the right. A row of two cells uses the
  // left pair only.
  constexpr float kPlaces[] = {50, 68, 200, 218};
  struct Case {
    const char* what;
    RowsOfTexts rows;  // label, text, label, text
    std::string_view lists;
  };
  // The second and third case differ only in how the count runs. With 1 to 4 on the left and 5 to
  // 8 on the right there are two lists; with 1 and 2 in the same row each row is one item that
  // holds both texts. In the last case the rows below the columns make a third list. Expected
  // strings leave out the spaces between words.
  const Case cases[] = {
      {"bullets",
       {{"*", "Boats", "*", "Nets"},
        {"*", "Crews", "*", "Ropes"},
        {"*", "Sails", "*", "Tar"},
        {"*", "Oars", "*", "Salt"}},
       "*Boats|*Crews|*Sails|*Oars/*Nets|*Ropes|*Tar|*Salt"},
      {"the count goes on in the second column",
       {{"1.", "Boats", "5.", "Nets"},
        {"2.", "Crews", "6.", "Ropes"},
        {"3.", "Sails", "7.", "Tar"},
        {"4.", "Oars", "8.", "Salt"}},
       "1.Boats|2.Crews|3.Sails|4.Oars/5.Nets|6.Ropes|7.Tar|8.Salt"},
      {"the count goes on across",
       {{"1.", "Boats", "2.", "Nets"},
        {"3.", "Crews", "4.", "Ropes"},
        {"5.", "Sails", "6.", "Tar"},
        {"7.", "Oars", "8.", "Salt"}},
       "1.Boats2.Nets|3.Crews4.Ropes|5.Sails6.Tar|7.Oars8.Salt"},
      {"longer items below",
       {{"*", "Boats", "*", "Nets"},
        {"*", "Crews", "*", "Ropes"},
        {"*", "Sails", "*", "Tar"},
        {"*", "If a boat is missing, call the office before noon"},
        {"*", "Keep the gate closed, also on Sundays"}},
       "*Boats|*Crews|*Sails/*Nets|*Ropes|*Tar/"
       "*Ifaboatismissing,calltheofficebeforenoon|*Keepthegateclosed,alsoonSundays"},
  };
  for (const Edition edition : kEditions) {
    for (const Case& c : cases) {
      EXPECT_EQ(ListsOf(c.rows, kPlaces, edition), c.lists) << c.what;
    }
  }
}

// A program that prints a menu.
TEST(ListsOnPages, AreNoFramesOfSigns) {
  // Courier gives each character the same width, so the bars and stars at the right end stand
  // exactly below each other although the texts between them differ in length.
  constexpr float kPlaces[] = {50};
  const RowsOfTexts rows = {{"print | * [1] Boats of the harbour          * |\\n;"},
                            {"print | | [2] Crews                         | |\\n;"},
                            {"print | * [3] Sails and all other sheets    * |\\n;"},
                            {"print | | [4] Oars                          | |\\n;"},
                            {"print | * [5] Nets                          * |\\n;"},
                            {"print | | [6] Ropes                         | |\\n;"}};
  // The empty string rules out more than lists: a table or printed contents would have left its
  // name.
  for (const Edition edition : kEditions) EXPECT_EQ(ListsOf(rows, kPlaces, edition, "Courier"), "");
}

TEST(ListsOnPages, BeginWithLettersInOrder) {
  constexpr float kPlaces[] = {50};
  // Labels have to rise but may skip: B and D make a list. J before A falls, and U before U stays
  // the same, so neither pair does.
  const std::pair<RowsOfTexts, std::string_view> cases[] = {
      {{{"A. Boats of the harbour"}, {"B. Crews of the boats"}}, "A.Boatsoftheharbour|B.Crewsoftheboats"},
      {{{"B. Boats of the harbour"}, {"D. Crews of the boats"}}, "B.Boatsoftheharbour|D.Crewsoftheboats"},
      {{{"J. Miller has a boat."}, {"A. Baker has two boats."}}, ""},
      {{{"U.S. ships may land."}, {"U.K. ships may not land."}}, ""},
  };
  for (const Edition edition : kEditions) {
    for (const auto& [rows, lists] : cases) EXPECT_EQ(ListsOf(rows, kPlaces, edition), lists);
  }
}

TEST(ListsOnPages, KnowTheLinesThatBeginWithNumbers) {
  constexpr float kPlaces[] = {50};
  // In the letter 35 comes before 14, with a line without a number between them, and no list is
  // expected. Steps of ten are accepted as a count. The bare "3" has no text but is an item of its
  // own, which keeps 1 to 4 in one list. The answers stand between the questions, so each question
  // is a list of one item and the answers are in none.
  const struct {
    const char* what;
    RowsOfTexts rows;
    std::string_view lists;
  } cases[] = {
      {"the address and the date of a letter",
       {{"Ann Smith"}, {"35 Mill Lane"}, {"Old Town"}, {"14 May 2020"}},
       ""},
      {"items counted in tens",
       {{"10 Boats of the harbour"}, {"20 Crews of the boats"}, {"30 Nets of the crews"}},
       "10Boatsoftheharbour|20Crewsoftheboats|30Netsofthecrews"},
      {"an empty line of a program",
       {{"1 for each boat in the harbour"}, {"2 count its ropes"}, {"3"}, {"4 close the book"}},
       "1foreachboatintheharbour|2countitsropes|3|4closethebook"},
      {"questions below answers that fill their line",
       {{"1) Where do they go?"},
        {"a) to the upper meadows  b) into the barn"},
        {"2) Which hill is high?"},
        {"a) North  b) South"},
        {"3) What is a barn?"},
        {"a) a house  b) a boat"}},
       "1)Wheredotheygo?/2)Whichhillishigh?/3)Whatisabarn?"},
  };
  for (const Edition edition : kEditions) {
    for (const auto& c : cases) EXPECT_EQ(ListsOf(c.rows, kPlaces, edition), c.lists) << c.what;
  }
}

TEST(ListsOnPages, AreNoColumnsOfNumbers) {
  // Rows of two cells use 50 and 130; only the first case reaches 200.
  constexpr float kPlaces[] = {50, 130, 200};
  struct Case {
    const char* what;
    RowsOfTexts rows;
    std::string_view full, lite;
  };
  // The last two cases differ in two numbers only. 16, 12, 14, 8, 20 goes up and down and gives
  // nothing, while 6, 12, 14, 18, 20 rises all the way and is taken for the page numbers of
  // printed contents. The first two cases are tables for the full edition, whereas the lite one is
  // expected to find nothing in them.
  const Case cases[] = {
      {"two texts and a count",
       {{"Anna", "Pilot", "1"},
        {"Per", "Clerk", "2"},
        {"Ida", "Guard", "3"},
        {"Olav", "Diver", "4"},
        {"Kari", "Mate", "5"}},
       "table",
       ""},
      {"amounts",
       {{"Bolts", "28.12"}, {"Nuts", "96.20"}, {"Wood", "81.26"}, {"Nails", "1.47"}, {"Paint", "87.76"}},
       "table",
       ""},
      {"numbers that fall",
       {{"Bolts", "16"}, {"Nuts", "12"}, {"Wood", "14"}, {"Nails", "8"}, {"Paint", "20"}},
       "",
       ""},
      {"page numbers",
       {{"Bolts", "6"}, {"Nuts", "12"}, {"Wood", "14"}, {"Nails", "18"}, {"Paint", "20"}},
       "contents",
       "contents"},
  };
  for (const Case& c : cases) {
    EXPECT_EQ(ListsOf(c.rows, kPlaces, Edition::Full), c.full) << c.what;
    EXPECT_EQ(ListsOf(c.rows, kPlaces, Edition::Lite), c.lite) << c.what;
  }
}

// "Others: ____" above a heading, and questions with room for their answers.
TEST(ListsOnPages, EndAtBlanksToFillIn) {
  for (const Edition edition : kEditions) {
    TestPage page(400, 400, edition);
    float y = 350;
    // Each call moves y on, so the order of the calls is the order of the lines on the page. A
    // blank is a thin rule from blank_from to 350, one unit below the baseline; 0 means that the
    // line has none.
    const auto type = [&](std::string_view text, float blank_from) {
      page.Text(text, {.x = 50, .y = y, .font = "Helvetica"});
      if (blank_from > 0) page.Line({blank_from, y - 1}, {350, y - 1}, 0.5f);
      y -= 14;
    };
    type("* Boats and all that belongs to them", 0);
    type("* Others:", 110);
    type("Crews and captains", 0);
    type("Who is the captain?", 160);
    type("Where does he live?", 160);
    const auto result = page.Recognize();
    std::string blocks;
    // Tells all list items before all paragraphs, whatever their order on the page. Here both
    // orders agree, because the two items stand at the top.
    for (const StructureType type : {StructureType::kListItem, StructureType::kParagraph}) {
      for (const CJXQDFLR_StructureElement* block : CollectDescendants(*result.root, type)) {
        blocks += blocks.empty() ? "" : "|";
        ForEachContentElement(*block, [&](const CJXQDFLR_ContentElement& content) {
          if (content.IsText()) blocks += content.GetText().UTF8Encode();
        });
      }
    }
    // "Crews and captains" must not be drawn into the item above it, and the two questions must
    // not be joined to one paragraph.
    EXPECT_EQ(blocks,
              "*Boatsandallthatbelongstothem|*Others:|Crewsandcaptains|Whoisthecaptain?|Wheredoeshelive?");
  }
}

// Each of them alone below its picture.
TEST(ListsOnPages, GoOnBetweenPictures) {
  for (const Edition edition : kEditions) {
    TestPage page(400, 500, edition);
    float y = 450;
    for (const std::string_view item : {"1. Open the gate of the harbour, and wait for all the boats.",
                                        "2. Bring in all of them, one by one, as fast as it can be.",
                                        "3. Close the gate of the harbour before the night is on."}) {
      page.Text(item, {.x = 50, .y = y, .font = "Helvetica-Bold"});
      // The picture reaches from 20 to 100 units below the baseline of its item, and the next item
      // follows 30 units below the picture: for the first, 450, then 430 to 350, then 320.
      page.Image({80, 320, y - 100, y - 20}, 0x6080A0);
      y -= 130;
    }
    std::string lists;
    AddLists(*page.Recognize().root, lists);
    // Each item has two full stops, one in its label and one at its end, so three items make 6. A
    // text left out of the lists lowers the count; whether the items share one list is not asked.
    EXPECT_EQ(std::ranges::count(lists, '.'), 6) << lists;
  }
}

// As long as no line had room for the next word.
TEST(ListsOnPages, MayBeTypedWithWideSpacing) {
  for (const Edition edition : kEditions) {
    TestPage page(400, 400, edition);
    float y = 350;
    // Leading blanks only mark the lines that go on with an item. They are not drawn but turned
    // into an indent, from 50 to 62. Each line needs a character that is not blank, or substr
    // would throw.
    for (const std::string_view line :
         {"1. Open the gate of the harbour before the evening, and",
          "   wait for all the boats that are still out at the sea, if", "   there are any.",
          "2. Close the gate before the night is on, and bring the", "   keys to the captain."}) {
      page.Text(line.substr(line.find_first_not_of(' ')),
                {.x = line[0] == ' ' ? 62.0f : 50.0f, .y = y, .font = "Helvetica"});
      // Nearly twice the 14 units used in most of the other tests, and the same within an item as
      // between two, so the spacing does not show where an item ends.
      y -= 26;
    }
    std::string lists;
    AddLists(*page.Recognize().root, lists);
    // Five lines become two items, of three lines and of two. The single bar and the missing slash
    // show that both are in the same list.
    EXPECT_EQ(lists,
              "1.Openthegateoftheharbourbeforetheevening,andwaitforalltheboatsthatarestilloutatthesea,"
              "ifthereareany."
              "|2.Closethegatebeforethenightison,andbringthekeystothecaptain.");
  }
}

}  // namespace
}  // namespace layout
