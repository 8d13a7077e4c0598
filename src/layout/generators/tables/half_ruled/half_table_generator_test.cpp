/*
 * Draws small tables as characters or as page objects, runs the half-ruled generator on them, and
 * checks both its verdict and the layers it leaves in the recipe. An empty list of expected parts
 * doubles as the expectation that Run returns false. Each case gets a newly built table for each
 * entry of kEditions, so no run sees the rulings or layers of another, and the outcome must be the
 * same in all of them.
 */
#include "layout/generators/tables/half_ruled/half_table_generator.h"

#include <gmock/gmock.h>

#include "testing/test_table.h"

namespace layout {
namespace {

using test::TestTable;
using testing::ElementsAre;
using testing::ElementsAreArray;

// The texts of each layer that has any. Each element of the section must be in one of the layers.
std::vector<std::string> TextsOfSection(TableRegion& region) {
  std::vector<std::string> texts;
  ElementList shared;
  for (const LayerRef& layer : region.recipe().layers) {
    std::string text;
    for (CJXQDFLR_ContentElement* element : layer->elements) {
      // Texts are joined in the order in which the layer holds its elements, so an expected string
      // also fixes that order.
      if (element->IsText()) text += (text.empty() ? "" : " ") + element->GetText().UTF8Encode();
      shared.push_back(element);
    }
    if (!text.empty()) texts.push_back(text);
  }
  // The match counts duplicates: an element that two layers share fails here just as one that no
  // layer took. Layers without text add nothing to the result but are still counted.
  EXPECT_THAT(shared, testing::UnorderedElementsAreArray(Content(region.section())));
  return texts;
}

TEST(HalfTableGenerator, MakesCellsOrPartsTheSection) {
  struct Case {
    const char* what;
    std::vector<std::string_view> drawing;
    std::vector<std::string> parts;  // none: it is no such table
  };
  // One string for each text means that cells were cut. Where the section was only split, a string
  // holds a whole part: "Sales" stands alone, and the ten texts of the frame below it make one
  // string.
  const Case cases[] = {
      {"no lines at the sides",
       {"----------+----------+----------", "  north   |  south   |  west",
        "----------+----------+----------", "  12      |  15      |  17", "----------+----------+----------",
        "  22      |  25      |  27", "----------+----------+----------"},
       {"north", "south", "west", "12", "15", "17", "22", "25", "27"}},
      {"a text above the frame",
       {"Sales", "", "+----------+----------+", "| north    | south    |", "+----------+----------+",
        "| 12       | 15       |", "+----------+----------+", "| 22       | 25       |",
        "+----------+----------+", "| 32       | 35       |", "+----------+----------+",
        "| 42       | 45       |", "+----------+----------+"},
       {"Sales", "north south 12 15 22 25 32 35 42 45"}},
      {"one table below the other",
       {"+----------+----------+", "| north    | south    |", "+----------+----------+",
        "| 12       | 15       |", "+----------+----------+", "", "", "", "+----------+----------+",
        "| east     | west     |", "+----------+----------+", "| 22       | 25       |",
        "+----------+----------+"},
       {"north south 12 15", "east west 22 25"}},
      {"paragraphs between rules",
       {"------------------------------", "  Some words that go on until", "  the next rule, and then a bit",
        "  more, so that they fill it.", "------------------------------", "  Other words that say as much",
        "  as the first ones did, which", "  is not a lot.", "------------------------------"},
       {}},
      {"columns that only the text shows",
       {"------------------------------", "  Name          2021     2022", "------------------------------",
        "  Bolt            12       15", "  Nut              7        9", "  Screw           31       33",
        "------------------------------"},
       {"Name", "2021", "2022", "Bolt", "12", "15", "Nut", "7", "9", "Screw", "31", "33"}},
      {"a rule above text", {"--------------------", "some words  and others", "and more  below"}, {}},
  };
  for (const Case& c : cases) {
    for (const Edition edition : kEditions) {
      SCOPED_TRACE(c.what);
      TestTable table(c.drawing, {.edition = edition}, TableKind::kHalfRuled);
      const bool taken = CJXQDFLR_BorderHalfTableGenerator::Run(table.region.attempt);
      // A wrong verdict does not stop the loop, and the layers are read only after a success.
      EXPECT_EQ(taken, !c.parts.empty());
      if (taken) {
        EXPECT_THAT(TextsOfSection(table.region), ElementsAreArray(c.parts));
      }
    }
  }
}

// Speakers, each with a picture and some lines, below each other between rules. These are no rows of a table.
TEST(HalfTableGenerator, NeedsRowsAndColumns) {
  for (const Edition edition : kEditions) {
    test::TestPage page(600, 400, edition);
    // The rules are 180 apart, and each speaker begins 15 below one. The first picture spans 235
    // to 335 and the last of its nine lines stands at 229, so nothing touches the rule at 200. The
    // gap from 130 to 145 between picture and text looks like one between columns.
    for (const float y : {380.0f, 200.0f, 20.0f}) page.Line({40, y}, {560, y});
    for (const float top : {365.0f, 185.0f}) {
      page.Text("Ann Miller", {.x = 40, .y = top - 10});
      page.Image({40, 130, top - 130, top - 30}, 0x336699);
      for (int line = 0; line < 9; ++line)
        page.Text("has led the office since it moved here, and knows all of its work",
                  {.x = 145, .y = top - 40 - 12 * static_cast<float>(line)});
    }
    test::PageTable table(page, TableKind::kHalfRuled);
    EXPECT_FALSE(CJXQDFLR_BorderHalfTableGenerator::Run(table.attempt));
  }
}

}  // namespace
}  // namespace layout
