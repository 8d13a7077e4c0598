/*
 * Tries the hyphen rules first on bare strings, with a made-up text as the words around, then on
 * whole pages built from content streams, where LineEndHyphens has to gather these words itself.
 * Lines are made by WordsOf, one word for each UTF-16 unit, so sizes of lines can be compared with
 * lengths of strings.
 */
#include "editors/section/line_end_hyphens.h"

#include <gtest/gtest.h>

#include <ctime>

#include "testing/test_content.h"

namespace {

std::vector<CJXQPVT_Word> WordsOf(std::u16string_view text) {
  std::vector<CJXQPVT_Word> words;
  for (const char16_t unit : text) words.push_back({.character = unit, .code_point = unit});
  return words;
}

TEST(LineEndHyphens, StayWithWordsThatHaveThem) {
  std::u16string lines;
  for (int i = 0; i < 20; ++i) lines += u"of a sentence that\r\ngoes on and on.\r\n";
  const struct {
    std::u16string_view line, next_line;
    bool only_parts;
    std::u16string text_around = {};
  } cases[] = {
      {u"docu\u00AD", u"ment", true},
      {u"the docu-", u"ment is", true, u"a document"},
      {u"(docu-", u"ments).3 They", true, u"documents"},
      {u"l\u2019infor-", u"mation", true, u"une information"},
      {u"THE DOCU-", u"MENT", true, u"a document"},
      {u"the docu-", u"ment is", true, u"the docu\uFFFEment is"},
      {u"an in-", u"ternational", true, u"a word in this line"},
      // One of its halves has a hyphen elsewhere too.
      {u"a well-", u"known", false, u"as well-read as"},
      {u"a well-", u"known", false, u"a half-known fact"},
      {u"of in-", u"come", true, u"in-house"},
      // No other line's end parts a word.
      {u"a life-", u"saving", false, lines},
      {u"of infor-", u"mation", true, lines + u"a docu\uFFFEment, the document"},
      // The text has it with its hyphen too.
      {u"a well-", u"being", false, u"of well-being and wellbeing"},
      {u"a half-", u"baked", false, u"a behalfbaked half-dozen"},
      {u"by Jean-", u"Pierre", false, u"jeanpierre"},
      {u"der NATO-", u"rat", false, u"natorat"},
      {u"pages 2-", u"3", false},
      {u"an e-", u"mail", false, u"email"},
      {u"state-of-", u"the", false, u"ofthe"},
      {u"of-", u"the-art", false, u"ofthe"},
      {u"www.long-", u"name", false, u"longname"},
      {u"long-", u"name.org/a", false, u"longname"},
      {u"the document", u"is", false},
  };
  for (const auto& c : cases) {
    // The length of the text around tells apart cases with the same line, such as the two with
    // “the docu-”.
    SCOPED_TRACE(testing::Message() << std::string(c.line.begin(), c.line.end()) << c.text_around.size());
    const pdf::HyphenatedWords words(c.text_around);
    EXPECT_EQ(editors::PartsWordAtLineEnd(
                  c.line, c.next_line, [&]() -> auto& { return words; }),
              c.only_parts);
  }
}

TEST(LineEndHyphens, HaveNoBlankBehindThemWhereTheirWordGoesOn) {
  const struct {
    std::u16string_view line, next_line;
    size_t removed;
  } cases[] = {
      {u"older regula- ", u"tion, which", 1}, {u"pages 206\u2013 ", u"231", 1},    {u"a docu-  ", u"ment", 2},
      {u"Haupt- ", u"und Nebensatz", 0},      {u"this is \u2013 ", u"as said", 0}, {u"the plan ", u"is", 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.line.begin(), c.line.end()));
    std::vector<CJXQPVT_Word> line = WordsOf(c.line);
    editors::RemoveBlankBehindHyphen(line, WordsOf(c.next_line));
    EXPECT_EQ(line.size(), c.line.size() - c.removed);
  }
}

TEST(LineEndHyphens, OfTheWordItselfTellNothing) {
  // “regula-” stands on this page just once, at the very line end in question. If that counted as
  // a use of the word with its hyphen, the mark would be missing.
  const test::TestContent page("BT /F 10 Tf (The older regula- ) Tj 0 -12 Td (tion is out of date. ) Tj ET");
  std::vector<CJXQPVT_Word> line = WordsOf(u"The older regula-");
  editors::LineEndHyphens().Mark(*page, line, WordsOf(u"tion is"));
  EXPECT_TRUE(line.back().props.HasStyle(pdf::word_style::kLineEndHyphen));
}

// Such as when all texts of a page are opened.
TEST(LineEndHyphens, AreFoundFastOnPagesThatHaveThousands) {
  std::string texts;
  for (int i = 0; i < 2000; ++i) texts += "(document) Tj 0 -9 Td ";
  const test::TestContent page("BT /F 10 Tf " + texts + "ET");
  // One object serves all calls, so what it keeps of the page can be used again. Reading 2000
  // texts in each of 1000 calls would mean two million.
  editors::LineEndHyphens hyphens;
  const std::clock_t start = std::clock();
  for (int i = 0; i < 1000; ++i) {
    // Made anew in each round, since Mark writes into it: a flag left from the round before would
    // hide a failure.
    std::vector<CJXQPVT_Word> line = WordsOf(u"a docu-");
    hyphens.Mark(*page, line, WordsOf(u"ment"));
    ASSERT_TRUE(line.back().props.HasStyle(pdf::word_style::kLineEndHyphen));
  }
  // Two seconds, in processor time as the C standard defines std::clock.
  EXPECT_LT(std::clock() - start, 2 * CLOCKS_PER_SEC);
}

}  // namespace
