#include "editors/section/line_end_hyphens.h"

#include <gtest/gtest.h>

#include <ctime>

#include "testing/test_content.h"

namespace {

TEST(LineEndHyphens, StayWithWordsThatHaveThem) {
  const struct {
    std::u16string_view line, next_line;
    bool only_parts;
    std::u16string_view text_around = u"";
  } cases[] = {
      {u"docu\u00AD", u"ment", true},
      {u"the docu-", u"ment is", true, u"a document"},
      {u"(docu-", u"ments).3 They", true, u"documents"},
      {u"l\u2019infor-", u"mation", true, u"une information"},
      {u"THE DOCU-", u"MENT", true, u"a document"},
      {u"the docu-", u"ment is", true, u"the docu\uFFFEment is"},
      {u"an in-", u"ternational", true, u"a word in this line"},
      // Its halves are words.
      {u"a well-", u"known", false, u"as well as"},
      {u"a well-", u"known", false, u"a half-known fact"},
      // The text has it with its hyphen too.
      {u"a well-", u"being", false, u"of well-being and wellbeing"},
      {u"on-", u"line", false, u"a nonlinear line"},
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
    SCOPED_TRACE(testing::Message() << std::string(c.line.begin(), c.line.end()) << c.text_around.size());
    EXPECT_EQ(editors::PartsWordAtLineEnd(c.line, c.next_line, [&] { return c.text_around; }), c.only_parts);
  }
}

// Such as when all texts of a page are opened.
TEST(LineEndHyphens, AreFoundFastOnPagesThatHaveThousands) {
  std::string texts;
  for (int i = 0; i < 2000; ++i) texts += "(document) Tj 0 -9 Td ";
  const test::TestContent page("BT /F 10 Tf " + texts + "ET");
  const auto words_of = [](std::u16string_view text) {
    std::vector<CJXQPVT_Word> words;
    for (const char16_t unit : text) words.push_back({.character = unit});
    return words;
  };
  editors::LineEndHyphens hyphens;
  const std::clock_t start = std::clock();
  for (int i = 0; i < 1000; ++i) {
    std::vector<CJXQPVT_Word> line = words_of(u"a docu-");
    hyphens.Mark(*page, line, words_of(u"ment"));
    ASSERT_TRUE(line.back().props.HasStyle(pdf::word_style::kLineEndHyphen));
  }
  EXPECT_LT(std::clock() - start, 2 * CLOCKS_PER_SEC);
}

}  // namespace
