#include "editors/section/word_order.h"

#include <gtest/gtest.h>

namespace {

// Alef is 5 units wide, beh 10. The mark stands on the alef at 25.
TEST(WordOrder, ArabicMarksStayWithTheLetterTheyStandOn) {
  constexpr char16_t kAlef = 0x627, kBeh = 0x628, kMark = 0x64B;
  const CJXQPVT_Word left{.character = kBeh, .x = 0, .width = 10, .font_size = 10},
      middle{.character = kAlef, .x = 24, .width = 5, .font_size = 10},
      right{.character = kBeh, .x = 60, .width = 10, .font_size = 10},
      mark{.character = kMark, .x = 25, .width = 0, .font_size = 10},
      before_letter{.character = kMark, .x = 29.5f, .width = 0, .font_size = 10};
  const struct {
    const char* what;
    std::vector<CJXQPVT_Word> drawn;
  } cases[] = {
      {"drawn with its letter", {mark, middle, right, left}},
      {"drawn with its letter, from where that ends", {before_letter, middle, right, left}},
      {"drawn before another letter", {middle, right, mark, left}},
      {"drawn last", {right, middle, left, mark}},
  };
  for (const auto& c : cases) {
    std::vector<CJXQPVT_Word> words = c.drawn;
    editors::OrderByClusters(words, [](const CJXQPVT_Word& word) { return word.x; });
    EXPECT_EQ(editors::TextOf(words), (std::u16string{kBeh, kMark, kAlef, kBeh})) << c.what;
  }
}

// Both letters are 10 wide. The last one's signs begin a little left of it.
TEST(WordOrder, ArabicMarksBehindTheirLettersAreNotThoseOfTheNextOne) {
  std::vector<CJXQPVT_Word> words = {{.character = u'د', .x = 20, .width = 10, .font_size = 10},
                                     {.character = 0x64E, .x = 21, .font_size = 10},
                                     {.character = u'ر', .x = 10, .width = 10, .font_size = 10},
                                     {.character = 0x651, .x = 9, .font_size = 10},
                                     {.character = 0x64C, .x = 9, .font_size = 10}};
  editors::OrderByClusters(words, [](const CJXQPVT_Word& word) { return word.x; });
  EXPECT_EQ(editors::TextOf(words), u"\u0651\u064Cر\u064Eد");
}

// The letters of formulas take two words each. These are scripts above each other, behind the letter at 0.
TEST(WordOrder, LettersOfTwoWordsStayWhole) {
  const std::u16string base = u"\U0001D447", upper = u"\U0001D457", lower = u"\U0001D45A";
  std::vector<CJXQPVT_Word> words;
  const auto draw = [&](const std::u16string& letter, float x, float width) {
    words.push_back({.character = letter[0], .code_point = 1, .x = x, .width = width});
    words.push_back({.character = letter[1], .x = x});
  };
  draw(base, 0, 10);
  draw(upper, 11, 3);
  draw(lower, 10, 6);
  editors::OrderByPlace(words);
  EXPECT_EQ(editors::TextOf(words), base + upper + lower);
}

// Seen from the left, both lines show the brackets around the Latin word.
TEST(WordOrder, BracketsAreReadAlikeWhetherNamedByLookOrMeaning) {
  for (const std::u16string_view shown : {u"םלועל (API) םולש", u"םלועל )API( םולש"}) {
    std::vector<CJXQPVT_Word> words;
    for (const char16_t letter : shown) words.push_back({.character = letter, .code_point = letter});
    editors::MirrorRtlRuns(words, CJXQPDF_Text_Layout::Paragraph::RightToLeft);
    EXPECT_EQ(editors::TextOf(words), u"םלועל )API( םולש");
  }
}

// The boxes of fonts that call themselves very tall overlap.
TEST(WordOrder, WhatLiesBelowALineIsNoPartOfIt) {
  const CJXQ_FloatRect title{20, 100, 80, 110};
  for (const bool is_below : {true, false}) {
    TextBoxBlock block;
    block.lines.resize(2);
    block.lines[0].rect = title;
    block.lines[1].rect = {2, is_below ? 90.0f : 18.0f, 72, 92};
    editors::SortLines(block);
    EXPECT_EQ(block.lines[0].rect == title, is_below);
  }
}

}  // namespace
