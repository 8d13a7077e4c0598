// What the lines of a text block are taken for, by all recognisers and organizers together.

#include <gtest/gtest.h>

#include "layout/elements/document_outline.h"
#include "layout/elements/text/span_text.h"
#include "layout/elements/tree/check_tree.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/document_memory.h"
#include "layout/processors/text_blocks/text_block_processor.h"
#include "testing/script_font.h"
#include "testing/test_block.h"

namespace layout {
namespace {

using test::TestBlock;
using test::TextStyle;
using Text = std::initializer_list<std::string_view>;

// Says yes whenever it is asked, so that a processor which heeds it stops at the first chance and
// has to be called again. Anything a step would keep in a local variable, and lose between two
// calls, then shows up as a different result.
class PauseAfterEachStep final : public IJXQDFLR_CallBack {
 public:
  bool NeedToPauseNow() override { return true; }
};

// "P:2 L(LI:1 LI:2 L(LI:1))": the tags of the blocks, with the number of lines that each holds itself.
std::string KindsBelow(const CJXQDFLR_StructureElement& element) {
  // Lines are counted and blocks are written down apart, so the result does not tell where a line
  // stood between two blocks.
  std::string kinds;
  int lines = 0;
  for (const CJXQDFLR_StructureElement* child : Children(element)) {
    if (child->Is(StructureType::kLine)) {
      ++lines;
    } else {
      const std::string inner = KindsBelow(*child);
      // An element with lines of its own yields a text that begins with a colon, which goes
      // straight behind the tag: ":2" makes "LI:2". One that holds blocks yields their tags, which
      // go into brackets: "LI:1 LI:1" makes "L(LI:1 LI:1)". One that holds neither is written as
      // its bare tag.
      const bool has_blocks = !inner.empty() && inner[0] != ':';
      kinds += (kinds.empty() ? "" : " ") + std::string(TagOf(child->GetType())) +
               (has_blocks ? "(" + inner + ")" : inner);
    }
  }
  // The count goes first, so a text block with a line left directly below it gives a text that
  // begins with a colon. None of the expected texts does, and so a line that no paragraph or item
  // has taken up makes the comparison fail.
  return lines > 0 ? ':' + std::to_string(lines) + kinds : kinds;
}

// Blanks may come and go where lines are joined or split, so they do not count when KindsOf
// compares the text. Takes out u' ' and no other kind of space.
CJXQ_WideString InkedTextOf(const CJXQDFLR_StructureElement& element) {
  CJXQ_WideString text = TextOf(element);
  std::erase(text, u' ');
  return text;
}

// Runs the whole processor on the block and describes what has become of it. The tree is changed
// in place: a test can look at the attributes of its elements afterwards, but needs a new block
// for another run.
std::string KindsOf(TestBlock& block, IJXQDFLR_CallBack* callback = nullptr) {
  // Must be read before the processor starts, since it rebuilds the tree that the text is taken
  // from.
  const CJXQ_WideString text = InkedTextOf(*block->element);
  CJXQDFLR_TextBlockProcessor step;
  step.Start({block->context, block->element});
  // Set by hand so that the loop calls Continue at least once. Whatever it returns other than
  // kToBeContinued ends the loop, a failure too, which the next check reports.
  Status status = kToBeContinued;
  while (status == kToBeContinued) status = step.Continue(callback);
  // These checks cannot be ASSERT_EQ, which returns without a value and so fits only functions
  // that return void.
  EXPECT_EQ(status, kFinished);
  EXPECT_EQ(CheckTree(*block->element), std::nullopt);
  // Holds for all tests that come through here: lines may be regrouped and split, but no character
  // may be lost, doubled or moved to another place.
  EXPECT_EQ(InkedTextOf(*block->element), text);
  return KindsBelow(*block->element);
}

// The tests on this fixture run once for each edition, which they hand to TestBlock by GetParam().
// Those of the plain suite BlockKinds run once, with the edition that TestBlock takes by itself.
class BlockKindsTest : public testing::TestWithParam<Edition> {};
INSTANTIATE_TEST_SUITE_P(Editions, BlockKindsTest, testing::ValuesIn(kEditions));

// An inner list stands beside the items of the outer one and not inside the item above it: in
// "L(LI:1 L(LI:1 LI:1) LI:1)" the outer list has three children. Several cases are there to hold
// others in check. Three lines behind "+" and "-" are a list, but a single "+ 5 apples" is a
// paragraph, and numbers such as 1987 or 3 at the head of a line of running text start no item.
TEST_P(BlockKindsTest, TellsListsFromText) {
  const struct {
    const char* what;
    // Does not own its strings. The array behind it lives as long as the table of cases, so a case
    // is used by reference here and not kept for later.
    Text lines;
    // In the notation of KindsBelow. The number behind LI or P counts lines, so "LI:2 LI:1" also
    // says which item the second line went to.
    const char* kinds;
  } cases[] = {
      {"numbered items",
       {"1. The first item is as long as a line can be,", "   and goes on with another one.",
        "2. The second item.", "3. The third item, which is the last one."},
       "L(LI:2 LI:1 LI:1)"},
      {"items in which a line ends with a sentence",
       {"(a)  Bring all the boats in before the night is on.",
        "     Leave the small ones where they are, and go on to",
        "     the harbour, where somebody is waiting for you.",
        "(b)  Close the gate, and bring me the keys."},
       "L(LI:3 LI:1)"},
      {"an item whose first line had no room for the long word below",
       {"7.1.1 The first item is as long as all the others are", "      and goes on.",
        "7.1.2 Make sure that nobody here forgets",
        "      internationalisation, which all the others do need", "      as well."},
       "L(LI:2 LI:3)"},
      {"items with a value beside their first line",
       {"1.1  Bring all the boats in before the night is          12   yes",
        "     over, and leave the smallest ones where", "     they are, for somebody is waiting.",
        "1.2  Close the gate, and bring me all of the keys         7   no",
        "     that hang beside the door."},
       "L(LI:3 LI:2)"},
      {"levels",
       {"\u2022 The first item of the outer list", "   \u2022 an item of the inner one",
        "   \u2022 and another inner item", "      \u2022 the innermost",
        "\u2022 The second item of the outer list", "\u2022 The third item of the outer list"},
       "L(LI:1 L(LI:1 LI:1 L(LI:1)) LI:1 LI:1)"},
      {"levels with labels of different sorts",
       {"1. Fruit", "   a) Apples", "      i. red ones", "         \u2022 sweet", "         \u2022 sour",
        "      ii. green ones", "   b) Pears", "2. Vegetables", "   \u2022 Roots", "   \u2022 Leaves",
        "3. Bread"},
       "L(LI:1 L(LI:1 L(LI:1 L(LI:1 LI:1) LI:1) LI:1) LI:1 L(LI:1 LI:1) LI:1)"},
      {"an item below a full line of an inner one",
       {"1. Fruit", "   \u2022 Apples", "   \u2022 Pears, which are the best while they are so hard",
        "2. Vegetables", "   \u2022 Leaves", "   \u2022 Roots, which can be kept in sand all the winter.",
        "3. Bread"},
       "L(LI:1 L(LI:1 LI:1) LI:1 L(LI:1 LI:1) LI:1)"},
      {"a single item that is labelled like those within it",
       {"1) Fruit", "   a) Apples", "   b) Pears"},
       "L(LI:1 L(LI:1 LI:1))"},
      {"a single item behind a bullet",
       {"Some text that comes before the item, and goes on in", "the next line.",
        "   \u2022 The only item, which is as long as the text", "     above it.",
        "More text follows, as long as the text that comes", "before the item."},
       "P:2 L(LI:2) P:2"},
      {"a short item behind a bullet",
       {"Some text that comes before the item, and goes on in", "the next line.", "   \u2022 No",
        "More text follows, as long as the text that comes", "before the item."},
       "P:2 L(LI:1) P:2"},
      {"a numbered title above items that are set in",
       {"2. What all of the members need", "Bring all these with you when the club meets at the",
        "harbour in the evening.", "   1. A rope.", "   2. A lamp.", "   3. A blanket."},
       "P:1 P:2 L(LI:1 LI:1 LI:1)"},
      {"an item whose text goes on with a number",
       {"\u2022 Who wants to stay in the hut books at least", "  4 full days, and brings his own bread.",
        "\u2022 The keys hang beside the door of the shed."},
       "L(LI:2 LI:1)"},
      {"an item whose text goes on with a number between those of the items",
       {"1. Who wants to stay in the hut books at least", "   2 full days, and brings his own bread.",
        "2. The keys hang beside the door of the shed."},
       "L(LI:2 LI:1)"},
      {"an item whose text goes on with the number of another one",
       {"8. Bring all the boats in before the night is on",
        "9. Whoever wants to stay in the hut tells number", "5 by the door, who has all the keys.",
        "10. Close the gate."},
       "L(LI:1 LI:2 LI:1)"},
      {"an item set in the middle",
       {"1. Who wants to stay in the hut for the night", "  tells all the others before the evening,",
        "    and brings his bread and a blanket.", "2. The keys hang beside the door of that shed."},
       "L(LI:3 LI:1)"},
      {"an item whose text goes on with a dash",
       {"1. Leaders of a group wear a cord of blue wool", "   - that of the last year - on their shoulder.",
        "2. Members wear none."},
       "L(LI:2 LI:1)"},
      {"items that end with commas",
       {"\u2022 a map of the coast,", "\u2022 a list of all the huts,", "\u2022 the report on the bridge."},
       "L(LI:1 LI:1 LI:1)"},
      {"what speaks for and against",
       {"+ faster than ever", "+ all languages", "- more memory"},
       "L(LI:1 LI:1 LI:1)"},
      {"the rest of a sum", {"+ 5 apples"}, "P:1"},
      {"answers behind a hyphen and a bracket",
       {"a-) red apples", "b-) green apples", "c-) pears"},
       "L(LI:1 LI:1 LI:1)"},
      {"paragraphs of a law",
       {"II - who has paid all that is due for the year; or", "III - who is a member for life."},
       "P:1 P:1"},
      {"a numbered heading above a paragraph",
       {"(3) Boats of the harbour that are for hire", "    Bring all the boats in before the night is on,",
        "and leave the smallest ones where they are, for", "somebody is waiting."},
       "P:1 P:3"},
      {"a heading above a list", {"2 Results", "   \u2022 Apples", "   \u2022 Pears"}, "P:1 L(LI:1 LI:1)"},
      {"a label on a line of its own",
       {"Some text that comes before the list, and is as", "long as the block is wide.", "1. One", "2. Two",
        "3. Three"},
       "P:2 L(LI:1 LI:1 LI:1)"},
      {"a year at the head of a line",
       {"The house stood at the end of the street since", "1987 and nobody had lived in it for all the time",
        "2003 people passed by it and did not wonder why."},
       "P:3"},
      {"titles of a law",
       {"\u00a7 12 Exceptions.", "Leave the small ones where they are, and go on to", "the harbour.",
        "\u00a7 13 Duties.", "Close the gate of the harbour, and bring all of the", "keys to me."},
       "P:1 P:2 P:1 P:2"},
      {"items that are set in, of which a line ends early",
       {"  (1) Bring all of the boats in before the night, and",
        "leave the smallest ones where they are, for", "somebody is waiting there.",
        "  (2) Close the gate of the harbour, and then bring", "all of the keys."},
       "L(LI:3 LI:2)"},
      {"the number of a house", {"35 rue de la Republique"}, "P:1"},
      {"ways to the station", {"8 minutes on foot", "12 minutes by bus from the harbour"}, "P:1 P:1"},
      {"a list of what is ordered",
       {"x bread, as dark as can be had in all the town", "x apples",
        "x milk of the farm beside the old mill"},
       "P:1 P:1 P:1"},
      {"a comment of a program",
       {"% Opens the gate of the harbour, and waits for", "% all the boats that are still out at the sea on",
        "% this evening."},
       "P:3"},
      {"items numbered without a dot",
       {"1 Bring all the boats in", "2 Close the gate", "3 Leave the keys here"},
       "L(LI:1 LI:1 LI:1)"},
      {"numbered lines of a program",
       {"257 TL := k", "258 if e is a read of T that somebody asked for", "259 T = i and Q is the cell"},
       "L(LI:1 LI:1 LI:1)"},
      {"leaders", {". . . . . . .", ". . . . . . ."}, "P:1 P:1"},
      {"arrows with their numbers", {"0\u2192", "1\u2192"}, "P:1 P:1"},
      {"a quantity at the head of a line",
       {"Take the bowl and put into it the flour and some",
        "3 kg of sugar, which is too much by far for those", "who like it less sweet than the cook does."},
       "P:3"},
  };
  // Has no state, so that one object serves all the runs.
  PauseAfterEachStep pause;
  for (const auto& c : cases) {
    // Each case runs without pauses and with as many as possible, and must come out the same. The
    // casts give both entries one type, without which the compiler could not tell what the list in
    // braces holds.
    for (IJXQDFLR_CallBack* callback : {(IJXQDFLR_CallBack*)nullptr, (IJXQDFLR_CallBack*)&pause}) {
      // Made anew inside the inner loop, because the first run has already turned the lines into
      // blocks.
      TestBlock block(GetParam());
      block.Type(c.lines);
      EXPECT_EQ(KindsOf(block, callback), c.kinds) << c.what;
    }
  }
}

// In its font, capitals have no Unicode.
TEST_P(BlockKindsTest, ListsHaveOneUnknownBullet) {
  // The same unknown sign in front of several lines can be a bullet, while two different ones
  // cannot: "A" and "A" before telephone numbers make a list, "A" and "B" make a paragraph of two
  // lines. A sign that also turns up in the midst of the text, or behind a comma, is tried in the
  // other cases.
  const struct {
    const char* what;
    Text lines;
    std::string kinds;
    // Size of the last line alone. The cases that leave it out have all lines in size 10, and the
    // formula ends with a line in size 9.
    float last_size = 10;
  } cases[] = {
      {"bullets", {"A +33 472070856", "A +33 611223344"}, "L(LI:1 LI:1)"},
      {"a formula in small type",
       {"A  the boats between B and C", "   and their crews", "A  the harbour of B"},
       "L(LI:2 LI:1)",
       9},
      {"a letter of a formula behind a comma",
       {"the boats, whose number is given as an n,", "A as the length of each, and the others of",
        "the town"},
       "P:3"},
      {"a telephone and a mobile", {"A +33 472070856", "B +33 611223344"}, "P:2"},
      {"letters that stand apart",
       {"t A e B C A o C B i A A e C B s", "t C a A B C i B A o B B a A C e", "t B i C B A e A C a B A o B"},
       "P:3"},
  };
  for (const auto& c : cases) {
    TestBlock block(GetParam());
    // Gives the three capitals code points from a private use area, which say nothing about what
    // the sign looks like. The recognisers therefore cannot know an "A" for a letter or for a
    // bullet.
    test::AddScriptFont(block.page(), "Signs",
                        {{'A', u"\U00100001"}, {'B', u"\U00100002"}, {'C', u"\U00100003"}});
    float y = 700;
    for (const std::string_view& line : c.lines) {
      // Finds the last line by its address, which works because the loop variable is a reference
      // into the list. With a copy the addresses would never match, and the last size would not be
      // used.
      const float size = &line == c.lines.end() - 1 ? c.last_size : 10;
      // One call for each line, since the size may change. Type returns the height at which the
      // next line goes on.
      y = block.Type({line}, {.x = 50, .y = y, .size = size, .font = "Signs"});
    }
    EXPECT_EQ(KindsOf(block), c.kinds) << c.what;
  }
}

// Both cases have the same numbers, indent and colour, and differ in the words of the middle line.
// A web address is taken as the second line of its item, whereas other blue words break up the
// list, and all three lines become paragraphs.
TEST_P(BlockKindsTest, WebAddressesBelongToTheirItemInAnyColour) {
  const struct {
    std::string_view blue_line;
    std::string kinds;
  } cases[] = {{"   https://boats.example/notes", "L(LI:2 LI:1)"}, {"   Not in summer", "P:1 P:1 P:1"}};
  for (const auto& c : cases) {
    TestBlock block(GetParam());
    float y = block.Type({"1. The notes on boats"});
    y = block.Type({c.blue_line}, {.x = 50, .y = y, .color = 0x0000FF});
    block.Type({"2. All the keys of the harbour"}, {.x = 50, .y = y});
    EXPECT_EQ(KindsOf(block), c.kinds) << c.blue_line;
  }
}

// "2.2 Crews" between the items of two sections, which stand further in.
TEST_P(BlockKindsTest, PartsHeadingsFromItems) {
  // Headings and items both begin with numbers, and no space is added between them. What sets them
  // apart is the size of 12, the left edge at 50 instead of 62, and the count, which begins again
  // at 1 below the second heading.
  TestBlock block(GetParam());
  float y = block.Type({"2.1. Boats of the harbour"}, {.x = 50, .y = 700, .size = 12});
  y = block.Type({"1. All boats are checked before the summer.", "2. Nobody may sleep in them."},
                 {.x = 62, .y = y});
  y = block.Type({"2.2. Crews of the boats"}, {.x = 50, .y = y, .size = 12});
  block.Type({"1. Each crew has a captain.", "2. Each captain has a lamp."}, {.x = 62, .y = y});
  EXPECT_EQ(KindsOf(block), "P:1 L(LI:1 LI:1) P:1 L(LI:1 LI:1)");
}

// The boxes of the lines overlap by more than a point.
TEST_P(BlockKindsTest, FindsItemsSetTight) {
  TestBlock block(GetParam());
  float y = 700;
  for (const std::string_view item :
       {"1. Bring all the boats in.", "2. Close the gate.", "3. Leave the keys here."}) {
    // The height that Type returns is not used here, as it would put the lines at their usual
    // distance.
    block.Type({item}, {.x = 50, .y = y});
    y -= 8.5f;
  }
  EXPECT_EQ(KindsOf(block), "L(LI:1 LI:1 LI:1)");
}

TEST_P(BlockKindsTest, FindsContents) {
  // Declared before the block, which gets a pointer to it. The checks at the end read from it what
  // the processor has written.
  DocumentMemory memory = DocumentMemory::WithAllStores();
  TestBlock block(GetParam());
  block.Type(
      {"1 Introduction ............................. 1", "  1.1 Reading .............................. 4",
       "  1.2 Writing .............................. 7", "2 The first part .......................... 12",
       "3 The second part ......................... 40", "4 The last part ........................... 99"});
  block->context->options.memory = &memory;
  // Spans get a baseline as wide as their box, so that it can be seen below what becomes of it
  // when a page number is cut out of the text.
  for (CJXQDFLR_StructureElement* span : CollectDescendants(*block->element, StructureType::kSpan))
    span->SetAttr(attr::kBaseline, BoxOf(*span));
  // The entries 1.1 and 1.2 are a contents of their own that stands beside the entries of the
  // outer one, as inner lists do.
  EXPECT_EQ(KindsOf(block), "TOC(TOCI:1 TOC(TOCI:1 TOCI:1) TOCI:1 TOCI:1 TOCI:1)");

  // The document has a single page, so the other numbers lead nowhere.
  const StructureList numbers = CollectDescendants(*block->element, StructureType::kReference);
  // Has to end the test when it fails, because front() of an empty list is undefined. The same
  // goes for the links and for the target that is looked up by name.
  ASSERT_EQ(numbers.size(), 1u);
  EXPECT_EQ(TextOf(*numbers.front()), u"1");
  // The baseline must have been cut along with the text, and reach from one side of the number to
  // the other, not over what stood beside it.
  EXPECT_EQ(numbers.front()->GetAttr(attr::kBaseline).Horizontal(), BoxOf(*numbers.front()).Horizontal());
  ASSERT_EQ(numbers.front()->GetDestLinks().size(), 1u);
  const auto& targets = memory.link_targets->destinations;
  const auto target = targets.find({.name = numbers.front()->GetDestLinks().front().name});
  ASSERT_NE(target, targets.end());
  // Pages are counted from zero here, so the printed 1 is page 0.
  EXPECT_EQ(target->second.page_index, 0);
  EXPECT_TRUE(target->second.from_contents);
  // The title has the number and the words of the entry, without the blank between them, the dots
  // and the page number.
  EXPECT_EQ(target->second.title, u"1Introduction");
}

// Without dots, the numbers at the end of the lines have to do, among them a Roman one. An entry
// that has none goes on in the next line: "Bridges and all that is known of them by" and "those
// who built them 12" are one entry, hence TOCI:2. Of all the entries a single one is numbered
// itself.
TEST_P(BlockKindsTest, ContentsWithoutLeaders) {
  TestBlock block(GetParam());
  block.Type(
      {"Preface                                   iii", "Houses                                      1",
       "Roads                                       7", "Bridges and all that is known of them by",
       "those who built them                       12", "4 Mills in which everybody of the village",
       "  had his corn ground                      30", "Forests                                    41",
       "Rivers                                     57"});
  EXPECT_EQ(KindsOf(block), "TOC(TOCI:1 TOCI:1 TOCI:1 TOCI:2 TOCI:2 TOCI:1 TOCI:1)");
}

// The lite edition never makes contents of a list.
TEST_P(BlockKindsTest, ListsBelowTheTitleOfContents) {
  TestBlock block(GetParam());
  block.Type({"                     Contents", "\u2022 A wheel", "\u2022 A chain", "\u2022 A bell",
              "\u2022 A lamp", "\u2022 A saddle", "\u2022 A pump", "\u2022 A basket"});
  // The block is made its own page. ConvertListToContents compares the size of the block with that
  // of this root, and leaves alone what is small in both directions.
  block->context->result_root = block->element;
  // The title is a caption inside the list in both editions. Making contents of a list changes the
  // types of the list and its items, but not that of a caption.
  EXPECT_EQ(KindsOf(block), GetParam() == Edition::Full
                                ? "TOC(Caption:1 TOCI:1 TOCI:1 TOCI:1 TOCI:1 TOCI:1 TOCI:1 TOCI:1)"
                                : "L(Caption:1 LI:1 LI:1 LI:1 LI:1 LI:1 LI:1 LI:1)");
}

// The three calls belong together and depend on their order. What the first heading leaves in the
// shared memory decides the level of the next: 16 gives H1, the smaller 13 gives H2, and 16 is H1
// again.
TEST(BlockKinds, HeadingsHaveTheLevelsOfTheirSizes) {
  DocumentMemory memory = DocumentMemory::WithAllStores();
  const auto kinds_of = [&](const char* heading, float size) {
    // A new block for each heading, as if it stood on a page of its own. The memory is all that
    // they have in common.
    TestBlock block;
    const float y = block.Type({heading}, {.x = 50, .y = 700, .size = size, .font = "Courier-Bold"});
    block.Type({"Some text that is below the heading, and goes on", "with one more line."},
               {.x = 50, .y = y});
    block->context->options.memory = &memory;
    return KindsOf(block);
  };
  EXPECT_EQ(kinds_of("Part 1. Beginning", 16), "H1:1 P:2");
  EXPECT_EQ(kinds_of("Part 2. Growing", 13), "H2:1 P:2");
  EXPECT_EQ(kinds_of("Part 3. Ending", 16), "H1:1 P:2");
}

// A file with a single bookmark has its other headings too.
TEST(BlockKinds, BookmarksDecideWhereTheyNameMostHeadings) {
  // With one heading of three named, the bookmark has no say, and its level 3 is not even used for
  // the heading that it names: all are H1. With two of three named, these two get level 3, and the
  // third is a plain paragraph although it looks the same.
  const struct {
    const char* what;
    std::array<int, 3> levels;  // of the bookmarks that name the headings
    const char* kinds;
  } cases[] = {
      {"one of three", {0, 3, 0}, "H1:1 P:2 H1:1 P:2 H1:1 P:2"},
      {"two of three", {3, 3, 0}, "H3:1 P:2 H3:1 P:2 P:1 P:2"},
  };
  for (const auto& c : cases) {
    DocumentMemory memory = DocumentMemory::WithAllStores();
    // The entry itself may be empty. That there is one, and that the outline is frozen, sets this
    // memory apart from the one in the tests on sizes.
    memory.outline->entries.emplace_back();
    memory.outline->is_frozen = true;
    TestBlock block;
    float y = 700;
    for (const std::string_view heading : {"1. Sun", "2. Moon", "3. Stars"}) {
      y = block.Type({heading}, {.x = 50, .y = y, .size = 14, .font = "Courier-Bold"});
      y = block.Type({"Some text that is below the heading, and goes on", "with one more line."},
                     {.x = 50, .y = y}) -
          12;
    }
    block->context->options.memory = &memory;
    for (int i = 0; i < 3; ++i) block->lines[3 * i]->element->SetOutlineLevel(c.levels[i]);
    EXPECT_EQ(KindsOf(block), c.kinds) << c.what;
  }
}

TEST(BlockKinds, HeadingsGoOnBelowTheirNumber) {
  // A second line belongs to the heading if its first word had no room in the line above. In the
  // last case "and" would have ended at the 23rd letter, while the text above runs to 46, so the
  // line was ended on purpose, and neither line is taken for a heading.
  const struct {
    const char* what;
    Text heading;
    const char* kinds;
  } cases[] = {
      {"what had no room", {"1.2   How all of the water came in", "and what was done"}, "P:3 H1:2 P:2"},
      {"a long word", {"1.2   How all that", "internationalisation began"}, "P:3 H1:2 P:2"},
      {"words that had room", {"1.2   How all of it", "and what was done"}, "P:3 P:2 P:2"},
  };
  for (const auto& c : cases) {
    DocumentMemory memory = DocumentMemory::WithAllStores();
    TestBlock block;
    float y = block.Type({"Some text that is above the heading, and goes",
                          "on with another line, which is just as long as", "the first."});
    // The gaps of 10 above and 6 below set the heading apart from the text, so that it is the
    // second line of the heading that decides.
    y = block.Type(c.heading, {.x = 50, .y = y - 10, .size = 12, .font = "Courier-Bold"});
    block.Type({"Some text that is below the heading, and goes", "on with one more line."},
               {.x = 50, .y = y - 6});
    block->context->options.memory = &memory;
    EXPECT_EQ(KindsOf(block), c.kinds) << c.what;
  }
}

// All cases share one memory and run in the order of the table, so a new case belongs behind those
// that it builds on. The first one makes size 14 an H1. Neither the place on the line nor the
// missing dot changes that, and a larger size does not push the level up, but 3.1 in size 12 is an
// H2. Captions and a date have numbers too and stay paragraphs.
TEST(BlockKinds, NumberedHeadingsThatLookAlikeHaveOneLevel) {
  DocumentMemory memory = DocumentMemory::WithAllStores();
  const struct {
    Text heading;
    float size, x;
    const char* kinds;
  } cases[] = {
      {{"1. Beginning"}, 14, 50, "H1:1 P:2"},
      {{"2. Sun"}, 14, 50, "H1:1 P:2"},
      {{"3. Centred"}, 14, 180, "H1:1 P:2"},
      {{"3.1 Smaller"}, 12, 50, "H2:1 P:2"},
      {{"4 With a plain space"}, 14, 50, "H1:1 P:2"},
      {{"5. Longer than a line of the text below, with", "the rest on a second line"}, 14, 50, "H1:2 P:2"},
      {{"Figure 5. A wheel"}, 14, 50, "P:1 P:2"},
      {{"Abbildung 5. Ein Rad"}, 14, 50, "P:1 P:2"},
      {{"Scheme 1. A wheel"}, 14, 50, "P:1 P:2"},
      {{"Table B12. Wheels"}, 14, 50, "P:1 P:2"},
      {{"6. Larger"}, 18, 50, "H1:1 P:2"},
      {{"12 May 2020"}, 14, 50, "P:1 P:2"},
  };
  for (const auto& c : cases) {
    TestBlock block;
    const float y = block.Type(c.heading, {.x = c.x, .y = 700, .size = c.size, .font = "Helvetica-Bold"});
    block.Type({"Some text that is below the heading, and goes on", "with one more line."},
               {.x = 50, .y = y});
    block->context->options.memory = &memory;
    // The first line of the heading names the case in the message.
    EXPECT_EQ(KindsOf(block), c.kinds) << *c.heading.begin();
    // Later steps go by what the line says of itself.
    const int is_numbered = block->lines.front()->element->GetAttr(attr::kTitleFlag)[1];
    // Compared with a bool, so it has to be exactly 1 for the headings and 0 for captions and the
    // date.
    EXPECT_EQ(is_numbered, c.kinds[0] == 'H') << *c.heading.begin();
  }
}

// Two numbered lines in the same type, with no gap between them, could pass for one heading of two
// lines. The number of the second one forbids that. No document memory is set here, and both come
// out with level 3.
TEST(BlockKinds, AHeadingHasOneNumber) {
  TestBlock block;
  float y = block.Type({"2 Results"}, {.x = 50, .y = 700, .size = 14, .font = "Courier-Bold"});
  y = block.Type({"2.1 Books"}, {.x = 50, .y = y, .size = 14, .font = "Courier-Bold"});
  block.Type({"Some text that is below the heading, and goes on", "with one more line."}, {.x = 50, .y = y});
  EXPECT_EQ(KindsOf(block), "H3:1 H3:1 P:2");
}

TEST_P(BlockKindsTest, LargeNumberedLinesAreNoItems) {
  TestBlock block(GetParam());
  float y = 700;
  // Numbers that follow each other would make a list if it were not for the size and the gaps of
  // 10 points above and below the text.
  for (const std::string_view title : {"1. Summary (draft)", "2. Results (final)"}) {
    y = block.Type({title}, {.x = 50, .y = y, .size = 14}) - 10;
    y = block.Type({"Leave the small ones where they are, and go on", "to the harbour."}, {.x = 50, .y = y}) -
        10;
  }
  // Leaves open whether the titles are headings or paragraphs, and asks only that there is no
  // item.
  EXPECT_EQ(KindsOf(block).find("LI"), std::string::npos);
}

// Short notes have little text beside their numbers.
TEST_P(BlockKindsTest, NumbersOfItemsMayBeSmall) {
  TestBlock block(GetParam());
  float y = 700;
  // The count starts at 7, as a list may go on from an earlier page.
  int number = 7;
  for (const std::string_view note : {"Miller. The rules of the harbour.", "Ibid.", "Fox. Boats. 1995.",
                                      "Ibid.", "The old harbour, its boats and crews."}) {
    // The number is raised by 3 points and drawn apart from its note, which starts 8 points
    // further right. Both must still end up in one line, or the items would not have one line
    // each.
    block.page().Text(std::to_string(number++), {.x = 50, .y = y + 3, .size = 6});
    block.page().Text(note, {.x = 58, .y = y});
    y -= 12;
  }
  EXPECT_EQ(KindsOf(block), "L(LI:1 LI:1 LI:1 LI:1 LI:1)");
}

TEST_P(BlockKindsTest, LargeTitlesBelongToNoListAbove) {
  TestBlock block(GetParam());
  float y = block.Type({"1. Boats", "2. Nets"}, {.x = 50, .y = 700, .size = 14});
  // The empty title stands for the first round, in which the text follows directly below "2.
  // Nets". In the second round "3. Ropes" comes first. It would continue the count, but is a
  // paragraph because of its large type; ShortItemsBelongToTheListAbove has the same words in the
  // size of the text.
  for (const std::string_view title : {"", "3. Ropes"}) {
    if (!title.empty()) y = block.Type({title}, {.x = 50, .y = y, .size = 14});
    y = block.Type({"Leave the small ones where they are, and go on", "to the harbour."},
                   {.x = 50, .y = y - 6}) -
        10;
  }
  EXPECT_EQ(KindsOf(block), "L(LI:1 LI:1) P:2 P:1 P:2");
}

TEST_P(BlockKindsTest, ItemsAreCountedAcrossOtherText) {
  TestBlock block(GetParam());
  float y = 700;
  for (const std::string_view item : {"1. Bring all the boats in before the night is on.",
                                      "2. Close the gate, and bring me all of the keys."}) {
    y = block.Type({item}, {.x = 50, .y = y});
    // Set in like the text of an item, but the gap of 10 points keeps it out. Item 2 is still
    // recognised by the 1 before the paragraph, and gets a list of its own, since other text
    // stands between them.
    y = block.Type({"Leave the small ones where they are, and go on", "to the harbour."},
                   {.x = 68, .y = y - 10}) -
        10;
  }
  EXPECT_EQ(KindsOf(block), "L(LI:1) P:2 L(LI:1) P:2");
}

TEST_P(BlockKindsTest, ItemsOfAListMayDifferInWeight) {
  TestBlock block(GetParam());
  float y = block.Type({"1. All boats must be back before the night"}, {.x = 50, .y = 700});
  y = block.Type({"Some text stands between the items, and is as long", "as they are."}, {.x = 50, .y = y});
  // Bold type might make a heading of a short numbered line. The count that began in plain type
  // above the text keeps these two items.
  block.Type({"2. Close the gate.", "3. Bring me the keys."}, {.x = 50, .y = y, .font = "Courier-Bold"});
  EXPECT_EQ(KindsOf(block), "L(LI:1) P:2 L(LI:1 LI:1)");
}

TEST_P(BlockKindsTest, ShortItemsBelongToTheListAbove) {
  // In both cases "3. Ropes" comes after "2. Nets" and a paragraph. It is an item where 1 and 2
  // have made a list directly below each other, and a title where "2. Nets" stood alone above its
  // text as well.
  const struct {
    const char* what;
    Text lines;
    const char* kinds;
  } cases[] = {
      {"a list that goes on", {"1. Boats", "2. Nets"}, "L(LI:1 LI:1) P:2 L(LI:1) P:2"},
      {"numbered titles", {"2. Nets"}, "P:1 P:2 P:1 P:2"},
  };
  for (const auto& c : cases) {
    TestBlock block(GetParam());
    float y = block.Type(c.lines, {.x = 50, .y = 700});
    for (const std::string_view item : {"", "3. Ropes"}) {
      if (!item.empty()) y = block.Type({item}, {.x = 50, .y = y});
      y = block.Type({"Leave the small ones where they are, and go on", "to the harbour."},
                     {.x = 68, .y = y - 10}) -
          10;
    }
    EXPECT_EQ(KindsOf(block), c.kinds) << c.what;
  }
}

TEST_P(BlockKindsTest, CentredItemsHaveOneLevel) {
  TestBlock block(GetParam());
  const std::string_view items[] = {"1. Boats and their crews", "2. Nets", "3. Ropes and tar", "4. Oars"};
  for (int i = 0; i < 4; ++i) {
    // A letter of Courier is 0.6 of the size wide, so half a line is 0.3 times the size for each
    // letter. "1. Boats and their crews" with 24 letters starts at 200 - 72 = 128, and "2. Nets"
    // with 7 letters at 200 - 21 = 179. These 51 points must not be taken for an inner level.
    const float x = 200 - 0.3f * 10 * static_cast<float>(items[i].size());  // Courier
    block.page().Text(items[i], {.x = x, .y = 700 - 14.0f * static_cast<float>(i), .size = 10});
  }
  EXPECT_EQ(KindsOf(block), "L(LI:1 LI:1 LI:1 LI:1)");
}

// As on slides.
TEST_P(BlockKindsTest, InnerItemsMayBeSmaller) {
  // The star marks the outermost items as well as the innermost, so the bullet alone does not tell
  // the level; the left edges at 50, 70 and 90 do. "Continuum" has to return to the list of
  // "Classical" after the innermost list is closed.
  TestBlock block(GetParam());
  float y = block.Type({"* Thermodynamics", "* Mechanics"}, {.x = 50, .y = 700, .size = 14});
  y = block.Type({"- Classical"}, {.x = 70, .y = y, .size = 12});
  y = block.Type({"* Lagrange", "* Hamilton"}, {.x = 90, .y = y});
  block.Type({"- Continuum", "- Celestial"}, {.x = 70, .y = y, .size = 12});
  EXPECT_EQ(KindsOf(block), "L(LI:1 LI:1 L(LI:1 L(LI:1 LI:1) LI:1 LI:1))");
}

TEST_P(BlockKindsTest, LettersWithTextBehindThemAreItems) {
  TestBlock block(GetParam());
  // Label and text are drawn apart at the same height. LI:2 says that they share a line, and that
  // one letter is enough for a list when there is text behind it, without a "b)" to follow.
  block.page().Text("a)", {.x = 50, .y = 700});
  block.Type({"Who brings the boats in? Write down why one of", "them is missing, and by whom"},
             {.x = 68, .y = 700});
  EXPECT_EQ(KindsOf(block), "L(LI:2)");
}

// The last item of a list on the page before, and the next chapter.
TEST_P(BlockKindsTest, ChineseHeadingsEndALetteredList) {
  TestBlock block(GetParam());
  // The list has a single label, and it is not the first of its count. Its second line starts
  // below the text and not below the label. The two headings, one with a Chinese numeral and one
  // with 2.1, must neither continue the item nor form a list themselves.
  block.page().Text("v.", {.x = 92, .y = 700});
  block.page().Ideographs(u"城市人民政府。研究新的发展问题国家已经", {.x = 112, .y = 700});
  block.page().Ideographs(u"河流经过森林和村庄流到大海去。", {.x = 112, .y = 680});
  block.page().Ideographs(u"二．发展问题", {.x = 50, .y = 650, .size = 15});
  block.page().Ideographs(u"2.1建设花园", {.x = 90, .y = 620, .size = 14});
  EXPECT_EQ(KindsOf(block), "L(LI:2) P:1 P:1");
}

TEST_P(BlockKindsTest, TextBelowTheLastItemIsNoPartOfIt) {
  // Each case has one sign that the text is new, and either is enough: a gap of 14 points with the
  // left edge of the bullets, or no gap with an edge 30 points further left.
  const struct {
    const char* what;
    float x, gap;
    const char* kinds;
  } cases[] = {
      {"below an empty line", 80, 14, "L(LI:1 LI:1) P:2"},
      {"further out", 50, 0, "L(LI:1 LI:1) P:2"},
  };
  for (const auto& c : cases) {
    TestBlock block(GetParam());
    const float y =
        block.Type({"\u2022 A map of the coast", "\u2022 A list of the huts in winter"}, {.x = 80, .y = 700});
    block.Type({"Members who want to come along write to the office", "before the end of May."},
               {.x = c.x, .y = y - c.gap});
    EXPECT_EQ(KindsOf(block), c.kinds) << c.what;
  }
}

TEST(BlockKinds, CaptionsInAListOfFiguresAreNoHeadings) {
  DocumentMemory memory = DocumentMemory::WithAllStores();
  memory.outline->entries.emplace_back();
  memory.outline->is_frozen = true;
  // Both lines are given the same outline level and flag. The caption stays a paragraph in spite
  // of them, and the line without a caption's number shows that they would otherwise make a
  // heading.
  for (const std::string_view text : {"Figure 1. A wheel", "The wheel"}) {
    TestBlock block;
    block.Type({text});
    block->context->options.memory = &memory;
    block->lines.front()->element->SetOutlineLevel(1);
    block->lines.front()->element->marks.outline_flag = 1;
    EXPECT_EQ(KindsOf(block), text[0] == 'F' ? "P:1" : "H1:1");
  }
}

TEST(BlockKinds, TellsOtherTextFromParagraphs) {
  // The second case is there for the first: type of one width does not make a listing by itself.
  // In the conversation a new speaker starts a new paragraph, and the line that goes on stays with
  // the one before.
  const struct {
    const char* what;
    Text lines;
    const char* kinds;
  } cases[] = {
      {"a listing",
       {"int Sum(int last) {", "  int sum = 0;", "  for (int i = 0; i < last; ++i) {", "    sum += i;", "  }",
        "  return sum;", "}"},
       "Code:7"},
      {"typed text",
       {"This was typed on a machine whose letters are all",
        "of one width, as one sees in old reports and in",
        "letters, and goes on for as many lines as a short",
        "program has, though it has no sign that one would",
        "find in a program, and no line that ends early as", "those of a program do"},
       "P:6"},
      {"a conversation",
       {"Anna: Shall we go out for a walk today, or do you", "think that it is going to rain?",
        "Ben: Let me finish this first, and then we can see."},
       "P:2 P:1"},
      {"numbers", {"12, 13-14", "7, 9", "15, 17-20"}, "P:1 P:1 P:1"},
      {"a list with its title",
       {"Index of parts", "1. A wheel", "2. A chain", "3. A bell"},
       "L(Caption:1 LI:1 LI:1 LI:1)"},
  };
  for (const auto& c : cases) {
    TestBlock block;
    block.Type(c.lines);
    EXPECT_EQ(KindsOf(block), c.kinds) << c.what;
  }
}

// The boxes of this font end at the ink, so that "run" is lower than "if".
TEST(BlockKinds, ListingsMayHaveLowLines) {
  TestBlock block;
  // Courier is one of the standard fonts of PDF, which need neither widths nor a font file in the
  // dictionary. The first argument is the name by which Type asks for it.
  block.page().AddFont("Typewriter",
                       "<</Type/Font/Subtype/Type1/Encoding/WinAnsiEncoding/BaseFont/Courier>>");
  block.Type({"for row in rows:", "  if row[0]:", "    sum += row[0]", "  run", "  end"},
             {.x = 50, .y = 700, .font = "Typewriter"});
  EXPECT_EQ(KindsOf(block), "Code:5");
}

TEST_P(BlockKindsTest, LinesBesideALargeLetterBelongToIt) {
  TestBlock block(GetParam());
  // The letter reaches over the two lines beside it, which start at 80, while those below start at
  // 50 again. It must not count as a line itself: P:4 is four lines of text, with the "O" in the
  // first.
  block.page().Text("O", {.x = 50, .y = 690, .size = 40});
  block.Type({"nce upon a time there was a king who had", "three daughters, and the youngest was so"},
             {.x = 80, .y = 700});
  block.Type({"beautiful that the sun itself wondered at her", "whenever it shone on her face."},
             {.x = 50, .y = 676});
  EXPECT_EQ(KindsOf(block), "P:4");
  EXPECT_EQ(Children(*block->element).front()->GetAttr(attr::kDropCap), 1);
}

// The columns are made by nothing but blanks in the typed lines. Each of the four lines is cut
// into four, and a piece becomes a line in a section of its own inside its cell, hence
// "TD(Sect:1)" sixteen times.
TEST(BlockKinds, FindsTablesOfText) {
  TestBlock block;
  block.Type({"Name        Height    Weight    Colour", "Oak         35 m      900 kg    brown",
              "Birch       25 m      650 kg    white", "Beech       40 m      720 kg    grey"});
  EXPECT_EQ(KindsOf(block),
            "Table(TR(TD(Sect:1) TD(Sect:1) TD(Sect:1) TD(Sect:1)) TR(TD(Sect:1) TD(Sect:1) TD(Sect:1) "
            "TD(Sect:1)) TR(TD(Sect:1) TD(Sect:1) TD(Sect:1) TD(Sect:1)) TR(TD(Sect:1) TD(Sect:1) "
            "TD(Sect:1) TD(Sect:1)))");
}

}  // namespace
}  // namespace layout
