/*
 * Checks the character tables and the text helpers that rest on them. The stored records are
 * compared with ICU over the whole code space, while classes, folding, bidirectional runs and Han
 * variants are checked by chosen examples. RunsOf drives the run cutter for both tests of runs,
 * which differ in their policy for neutral characters.
 */
#include <gmock/gmock.h>

#include "base/text/bidi_runs.h"
#include "base/text/han_variants.h"
#include "base/text/unicode_properties.h"
#include "tools/unicode_tables/icu_records.h"

namespace base {
namespace {

TEST(UnicodeRecords, AgreeWithIcuOnEveryCodePoint) {
  for (char32_t c = 0; c <= 0x10FFFF; ++c) {
    const UnicodeRecord record = GetUcdRecord(c);
    // Plain numbers let the record be compared with ICU's as one array, and a failure prints all
    // five fields.
    const std::array<int, 5> stored = {int(record.category), record.combining_class, int(record.bidi_class),
                                       int(record.width), int(record.script)};
    // An assertion rather than an expectation, so that a wrong table stops at its first bad code
    // point instead of reporting up to 0x110000 of them.
    ASSERT_EQ(stored, ::unicode_tables::RecordFromIcu(c)) << std::hex << uint32_t{c};
  }
}

// The comparison with ICU sees numbers only, so an enumerator in the wrong place would pass it.
// These cases tie the names to characters whose properties are known. The last one lies beyond
// Unicode and has to read as unassigned.
TEST(UnicodeClasses, NamesMatchTheStoredNumbers) {
  struct Case {
    char32_t c;
    CharClass kind;
    Script script;
    BidiClass bidi;
    WidthGroup width;
  };
  const Case cases[] = {
      {'A', CharClass::UpperLetter, Script::Latin, BidiClass::L, WidthGroup::Narrow},
      {'(', CharClass::OpenPunctuation, Script::Common, BidiClass::ON, WidthGroup::Narrow},
      {U'»', CharClass::FinalQuote, Script::Common, BidiClass::ON, WidthGroup::Narrow},
      {'+', CharClass::MathSymbol, Script::Common, BidiClass::ES, WidthGroup::Narrow},
      {0xAD, CharClass::Format, Script::Common, BidiClass::BN, WidthGroup::Ambiguous},
      {0x300, CharClass::NonSpacingMark, Script::Inherited, BidiClass::NSM, WidthGroup::Ambiguous},
      {0x660, CharClass::Digit, Script::Arabic, BidiClass::AN, WidthGroup::Narrow},
      {0x3000, CharClass::Space, Script::Common, BidiClass::WS, WidthGroup::Wide},
      {U'一', CharClass::OtherLetter, Script::Han, BidiClass::L, WidthGroup::Wide},
      {0xE000, CharClass::PrivateUse, Script::Unknown, BidiClass::L, WidthGroup::Ambiguous},
      {0x1FA70, CharClass::OtherSymbol, Script::Common, BidiClass::ON, WidthGroup::Wide},
      {0x1FAD0, CharClass::Unassigned, Script::Unknown, BidiClass::ON, WidthGroup::Narrow},  // Unicode 13
      {0xFFFFFFFF, CharClass::Unassigned, Script::Unknown, BidiClass::ON, WidthGroup::Narrow},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(uint32_t{c.c});
    EXPECT_EQ(GetCharClass(c.c), c.kind);
    EXPECT_EQ(GetUnicodeScript(c.c), c.script);
    EXPECT_EQ(GetUnicodeBidiClass(c.c), c.bidi);
    EXPECT_EQ(WidthGroupOf(c.c), c.width);
  }
}

TEST(UnicodeClasses, ControlsAreSpacesAndPrivateCodesOnRequest) {
  // In Unicode's terms these are a control, a space separator, a line separator and two format
  // characters, so a test for separators alone would miss three of them.
  for (const char32_t c : {0x09, 0xA0, 0x2028, 0x200B, 0xFEFF}) EXPECT_TRUE(IsSpaceChar(c)) << uint32_t{c};
  EXPECT_FALSE(IsSpaceChar(0xE000));
  EXPECT_TRUE(IsSpaceChar(0xE000, true));
  // The second argument adds private-use codes and nothing else: a hyphen stays a visible
  // character.
  EXPECT_FALSE(IsSpaceChar('-', true));
}

TEST(UnicodeProperties, MirrorsBeforeItTakesTheVerticalForm) {
  EXPECT_EQ(GetUnicodeCharProps('(', true, false), ')');
  // Unicode does not count the curly quotation marks as mirrored characters, but the table here
  // turns them as well.
  EXPECT_EQ(GetUnicodeCharProps(0x201C, true, false), 0x201D);
  EXPECT_EQ(GetUnicodeCharProps(0xFF08, false, true), 0xFE35);
  // U+FF08 first becomes U+FF09, whose vertical form is U+FE36. Without the mirror step it is
  // U+FE35, as in the case above.
  EXPECT_EQ(GetUnicodeCharProps(0xFF08, true, true), 0xFE36);
  EXPECT_EQ(GetUnicodeCharProps('a', true, true), 'a');
}

TEST(UnicodeProperties, FoldsToWhatPeopleType) {
  const std::pair<char16_t, std::u16string_view> cases[] = {{'A', u"A"},         {u'é', u"e"},
                                                            {u'ấ', u"a"},        {u'ﬁ', u"fi"},
                                                            {u'Ａ', u"A"},       {u'½', u"1/2"},
                                                            {u'①', u"1"},        {0x2126, u"\u03A9"},
                                                            {0x1E9B, u"\u017F"}, {u'㌀', u"アパート"},
                                                            {u'が', u"が"},      {u'한', u"한"},
                                                            {u'≠', u"≠"},        {0xFEF5, u"\u0644\u0622"},
                                                            {0xFFEE, u"○"}};
  for (const auto& [c, folded] : cases) EXPECT_EQ(DecomposeUnicodeChar(c), folded) << int{c};
  // One unit can grow to eighteen, so callers can't count on a text keeping its length.
  EXPECT_EQ(DecomposeUnicodeChar(0xFDFA).size(), 18u);
  // Unicode decomposes U+FE70 into a space and U+064B. Only the first unit is tested for a mark,
  // so this also shows that the table leaves out the space. U+FE8D is a form of a letter, alef.
  EXPECT_TRUE(HasArabicMarkDecomposition(0xFE70));
  EXPECT_FALSE(HasArabicMarkDecomposition(0xFE8D));
}

// Feeds the text one unit at a time. When AppendChar returns true, a finished run is waiting and
// is collected before the next unit goes in.
std::vector<BidiRun> RunsOf(std::u16string_view text,
                            CJXQ_BidiChar::Neutrals policy = CJXQ_BidiChar::Neutrals::StandAlone) {
  CJXQ_BidiChar cutter;
  cutter.SetPolicy(policy);
  std::vector<BidiRun> runs;
  for (const char16_t c : text) {
    if (cutter.AppendChar(c)) runs.push_back(cutter.GetBidiInfo());
  }
  // No character follows the last run to finish it, so it has to be asked for. Empty text yields
  // no run here.
  if (cutter.EndChar()) runs.push_back(cutter.GetBidiInfo());
  return runs;
}

TEST(BidiRuns, NeutralsStandAlone) {
  using enum BidiDirection;
  using Runs = std::vector<BidiRun>;
  // A run is its direction, start and length. Text that begins with a letter still reports an
  // empty neutral run first, and the digit joins the Latin letter before it.
  EXPECT_EQ(RunsOf(u"a1 \u05D0"),
            (Runs{{Neutral, 0, 0}, {LeftToRight, 0, 2}, {Neutral, 2, 1}, {RightToLeft, 3, 1}}));
  EXPECT_EQ(RunsOf(u""), Runs());
}

TEST(BidiRuns, NeutralsJoinTheRunBeforeThem) {
  using enum BidiDirection;
  // The blank joins "a1" to make three characters, and no empty run comes first. In the second
  // case nothing stands before the blank, so it remains a neutral run of its own.
  const std::pair<std::u16string_view, std::vector<BidiRun>> cases[] = {
      {u"a1 \u05D0!", {{LeftToRight, 0, 3}, {RightToLeft, 3, 2}}},
      {u" a", {{Neutral, 0, 1}, {LeftToRight, 1, 1}}},
  };
  for (const auto& [text, runs] : cases) EXPECT_EQ(RunsOf(text, CJXQ_BidiChar::Neutrals::JoinTheRun), runs);
}

TEST(HanVariants, PairsFormsOfOneCharacterEitherWay) {
  EXPECT_TRUE(IsVariantPair(U'了', U'瞭'));
  EXPECT_TRUE(IsVariantPair(U'瞭', U'了'));
  EXPECT_TRUE(IsVariantPair(U'龟', U'龜'));
  // A character pairs with itself if it has variants at all.
  EXPECT_TRUE(IsVariantPair(U'了', U'了'));
  EXPECT_FALSE(IsVariantPair(U'一', U'一'));  // has one form only
  // Both have variants, but of different characters, so having some is not enough.
  EXPECT_FALSE(IsVariantPair(U'龟', U'瞭'));
  EXPECT_FALSE(IsVariantPair('a', 'a'));
}

}  // namespace
}  // namespace base
