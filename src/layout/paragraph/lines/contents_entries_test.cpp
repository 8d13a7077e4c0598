/*
 * Puts short lines into test blocks and checks which of them become entries of a table of
 * contents, and with what page number. Most tests go the whole way: text goes into a TestBlock,
 * and the block's first line is read back. Two are more direct: a line marked as a link is handed
 * to IsNoContentsEntry with a number made by hand, and IsCodeText gets bare strings. The tests
 * that build blocks run once for each value of kEditions, with a fresh block for each case so that
 * no line influences another.
 */
#include "layout/paragraph/lines/contents_entries.h"

#include <gtest/gtest.h>

#include "layout/elements/page_labels.h"
#include "layout/framework/document_memory.h"
#include "testing/test_block.h"

namespace layout {
namespace {

using test::TestBlock;

class ContentsEntriesTest : public testing::TestWithParam<Edition> {};
INSTANTIATE_TEST_SUITE_P(Editions, ContentsEntriesTest, testing::ValuesIn(kEditions));

TEST_P(ContentsEntriesTest, PageNumberOfLine) {
  constexpr int kNone = -1;
  const struct {
    const char* text;
    int number;
    // Checked apart from the number: "civil" and "12345" stand behind a leader that is found, and
    // still give no page number.
    bool has_leader = false;
  } cases[] = {
      {"Introduction ........... 12", 12, true},
      {"Introduction . . . . . . . . . . 12", 12, true},
      {"Introduction______________12", 12, true},
      {"2.4 Some words ......... 17", 17, true},
      {"Introduction          12", 12},
      {"Summary of all the results ......... A12", 12, true},
      {"Preface to the book ......... 3-12", 3, true},
      {"Preface ........... iii", 3, true},
      {"All of it ........... civil", kNone, true},
      {"No number at all ........", kNone, true},
      {"Introduction ........... 12345", kNone, true},
      {"Introduction ........... 0123", kNone, true},
      // They end with a number, and are something else.
      {"12 3", kNone},
      {"[12] Smith J, Title, 1998", kNone},
      {"if (a == b) return c + 1", kNone},
      {"A) 12         B) 34", kNone},
      {"jan.2020", kNone},
      {"- 12 -", kNone},
      {"the value of x < 5", kNone},
      {"Total:         5", kNone},
      {"x = y   3", kNone},
      {"See (the other one on page 12)", kNone},
      {"it ran on GPT-3", kNone},
      {"The old mill, built in 1901", kNone},
      {"The old mill (1901)", kNone},
      {"a line of words", kNone},
  };
  for (const auto& c : cases) {
    TestBlock block(GetParam());
    block.Type({c.text});
    const CJXQDFLR_StatisticLine& line = *block->lines[0];
    // The number counts only when the line is an entry, so a refused line compares as -1 whatever
    // its contents_info holds.
    EXPECT_EQ(line.is_contents_entry ? line.contents_info.number : kNone, c.number) << c.text;
    EXPECT_EQ(line.has_leader, c.has_leader) << c.text;
  }
}

// Of a document whose pages are numbered i, ii, iii, A-1.
TEST_P(ContentsEntriesTest, PageLabelsAndRomanNumbers) {
  const struct {
    const char* text;
    int number;
    const char* title;
  } cases[] = {{"Preface ...........  ii", 2, "Preface"},
               {"Preface              iii", 3, "Preface"},
               {"Tables ............  A-1", 4, "Tables"},
               {"Part ii", -1, ""}};
  DocumentMemory memory = DocumentMemory::WithAllStores();
  for (const char16_t* label : {u"i", u"ii", u"iii", u"A-1"}) {
    // Taken before the entry is added: "i" is stored with the texts "0" and "1", and "A-1" with
    // "3" and "4". This is why "A-1" is expected to give page 4.
    const int index = static_cast<int>(memory.page_labels->entries.size());
    const auto text_of = [](int number) { return CJXQ_WideString::FromLatin1(std::to_string(number)); };
    memory.page_labels->entries.push_back({label, text_of(index), text_of(index + 1)});
  }
  memory.page_labels->has_custom_labels = true;
  // The length of "iii" and "A-1". It is set by hand because the entries are pushed directly; a
  // longer label in the list above needs a greater value here.
  memory.page_labels->longest_label = 3;
  for (const auto& c : cases) {
    TestBlock block(GetParam());
    // The labels are attached before the text is typed and the line read. The memory is declared
    // outside the loop and so outlives the blocks that point to it.
    block.page().options.memory = &memory;
    block.Type({c.text});
    const CJXQDFLR_StatisticLine& line = *block->lines[0];
    EXPECT_EQ(line.contents_info.number, c.number) << c.text;
    const TociInfo* stored = line.element->FindAttr(attr::kTociInfo);
    // A line without the attribute compares as an empty title, as "Part ii" expects.
    EXPECT_EQ(stored ? stored->title.UTF8Encode() : CJXQ_ByteString(), c.title) << c.text;
  }
}

TEST_P(ContentsEntriesTest, LinkedWebAddressHasNoPageNumber) {
  for (const auto& [text, is_none] : {std::pair{"Chapter12", false}, {"https://example.org/top10", true}}) {
    TestBlock block(GetParam());
    block.Type({text});
    CJXQDFLR_StatisticLine& line = *block->lines[0];
    // For a link, only the reasons that come before the link test in IsNoContentsEntry can refuse
    // the number. The web address meets one of them, "Chapter12" none.
    line.is_link = true;
    TrailingNumber number;
    number.verdict = CJXQDFLR_TxtRcgr_TOC_PageNumber::kAfterWord;
    EXPECT_EQ(IsNoContentsEntry(line, number), is_none) << text;
  }
}

TEST_P(ContentsEntriesTest, NumberComesFirstInHebrew) {
  const struct {
    // The last two rows differ from the first in one thing each: Latin letters behind the leader,
    // or a title of only four letters.
    const char16_t* text;
    int number;
  } cases[] = {{u"12........תוכןעניינים", 12},
               {u"١٢........المحتويات", 12},
               {u"12........abcdefgh", -1},
               {u"12........תוכן", -1}};
  for (const auto& c : cases) {
    TestBlock block(GetParam());
    block.page().Ideographs(c.text, {.x = 50, .y = 700});
    const CJXQDFLR_StatisticLine& line = *block->lines[0];
    EXPECT_EQ(line.is_known_contents_entry ? line.contents_info.number : -1, c.number)
        << CJXQ_WideString(c.text).UTF8Encode();
  }
}

TEST(ContentsEntries, Code) {
  // In turn: a keyword at the start, "=", "#" at the start, a comma before a digit, "def" as a
  // mere prefix, and a square bracket.
  for (const char16_t* text : {u"returnx", u"a=b", u"#include", u"f(a,1)", u"definitions", u"x[i]"})
    EXPECT_TRUE(IsCodeText(text)) << CJXQ_WideString(text).UTF8Encode();
  // The colon is followed by a letter, and the "=" stands behind a character beyond ASCII, where
  // the search has already stopped.
  for (const char16_t* text : {u"", u"atitle:one", u"章=节", u"plain"})
    EXPECT_FALSE(IsCodeText(text)) << CJXQ_WideString(text).UTF8Encode();
}

}  // namespace
}  // namespace layout
