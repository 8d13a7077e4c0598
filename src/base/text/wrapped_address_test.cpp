/*
 * Checks which words are taken as the rest of an address that was broken at the end of a line. The
 * address ends in a slash in each case, so the word and the text behind it decide.
 */
#include "base/text/wrapped_address.h"

#include <gtest/gtest.h>

#include "base/utf8.h"

namespace {

TEST(WrappedAddress, GoesOnWithWhatCannotStandInTheSentence) {
  struct Case {
    const char16_t *word, *behind;
    bool goes_on;
  };
  // "tools" ends its line and goes on with the address, while "Fax" in the same place is held back
  // by its capital. "my-first-steps" has two hyphens, one more than a word in a sentence may have.
  const Case cases[] = {
      {u"and", u" more", false},
      {u"tools", u"", true},
      {u"Fax", u"", false},
      {u"Fax:", u"", false},
      {u"E-mail:", u" a", false},
      {u"(see", u" below)", false},
      {u"well-known", u" places", false},
      {u"my-first-steps", u" is", true},
      {u"12", u" May", false},
      {u"2nd", u" edition", false},
      {u"2010-12", u" and", false},
      {u"2The", u" next", false},
      {u"A4", u" paper", false},
      {u"page12", u" is", true},
      {u"3292500.3330701", u" and", true},
      {u"10.1145/3292500", u" is", true},
      {u"list.html", u" is", true},
  };
  for (const Case& c : cases) {
    EXPECT_EQ(base::AddressGoesOnWith(u"https://example.org/", c.word, c.behind), c.goes_on)
        << Utf16ToUtf8String(c.word);
  }
}

}  // namespace
