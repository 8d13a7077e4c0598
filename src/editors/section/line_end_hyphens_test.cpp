#include "editors/section/line_end_hyphens.h"

#include <gtest/gtest.h>

namespace {

TEST(LineEndHyphens, StayWithWordsThatHaveThem) {
  const struct {
    std::u16string_view line, next_line;
    bool only_parts;
    std::u16string_view page = u"";
  } cases[] = {
      {u"the docu-", u"ment is", true},
      {u"(docu-", u"ments).3 They", true},
      {u"l\u2019infor-", u"mation", true},
      {u"docu\u00AD", u"ment", true},
      {u"the document", u"is", false},
      {u"by Jean-", u"Pierre", false},
      {u"pages 2-", u"3", false},
      {u"an e-", u"mail", false},
      {u"state-of-", u"the", false},
      {u"of-", u"the-art", false},
      {u"www.long-", u"name", false},
      {u"long-", u"name.org/a", false},
      {u"a well-", u"known", true},
      {u"a well-", u"known", false, u"A well-known fact"},
      {u"a well-", u"known", true, u"unwell-known"},
      {u"a bank-", u"advised", false, u"of a bank that"},
      {u"a frame-", u"work", true, u"a frame in the framework"},
      {u"der Daten-", u"schutz", true, u"die Daten sind"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << std::string(c.line.begin(), c.line.end()) << c.page.size());
    EXPECT_EQ(editors::PartsWordAtLineEnd(c.line, c.next_line, [&] { return std::u16string(c.page); }),
              c.only_parts);
  }
}

}  // namespace
