/*
 * Checks the command-line parser through its public interface: where options may stand, which
 * misuse throws Failure, and which words are refused as numbers.
 */
#include "host/command_line/arguments.h"

#include <gmock/gmock.h>

namespace host {
namespace {

using Words = std::vector<std::string_view>;
using testing::ElementsAre;

TEST(Arguments, OptionsStandAnywhereUntilTwoDashes) {
  const Arguments arguments("FILE... [--tsv] [--open] [--max-hits N]",
                            Words{"a.pdf", "--max-hits", "3", "b.pdf", "--tsv", "--", "--open"});
  EXPECT_THAT(arguments.Operands(), ElementsAre("a.pdf", "b.pdf", "--open"));
  EXPECT_EQ(arguments.Value("--max-hits"), "3");
  EXPECT_TRUE(arguments.Has("--tsv"));
  EXPECT_FALSE(arguments.Has("--open"));
  // Only the first "=" splits the word, so a later one belongs to the value.
  EXPECT_EQ(Arguments("FILE [--max-hits N]", Words{"a.pdf", "--max-hits=a=b"}).Value("--max-hits"), "a=b");
}

TEST(Arguments, RefusesWhatTheUsageDoesNotAllow) {
  constexpr std::string_view kUsage = "FILE [PAGE] [--open] [--password-file F]";
  EXPECT_NO_THROW(Arguments(kUsage, Words{"a.pdf"}));
  EXPECT_NO_THROW(Arguments(kUsage, Words{"a.pdf", "1"}));
  // In order: too few operands, too many, a missing value, an undeclared option, and a switch
  // given a value.
  for (const Words& words : {Words{}, Words{"a", "1", "2"}, Words{"a", "--password-file"},
                             Words{"a", "--tsv"}, Words{"a", "--open=yes"}}) {
    EXPECT_THROW(Arguments(kUsage, words), Failure) << testing::PrintToString(words);
  }
}

TEST(Arguments, NumbersMustBeWholeWordsInRange) {
  EXPECT_EQ(ParseCount("1", "PAGE"), 1);
  EXPECT_EQ(ParsePositive("0.5", "SCALE"), 0.5f);
  // The last word is a whole number but overflows int; "1e99" below does the same to float.
  for (const char* word : {"", "0", "-1", "3x", "1.5", "99999999999"})
    EXPECT_THROW(ParseCount(word, "PAGE"), Failure) << word;
  for (const char* word : {"", "0", "nan", "inf", "1e99"})
    EXPECT_THROW(ParsePositive(word, "SCALE"), Failure) << word;
}

}  // namespace
}  // namespace host
