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
    editors::OrderByClusters(words);
    EXPECT_EQ(editors::TextOf(words), (std::u16string{kBeh, kMark, kAlef, kBeh})) << c.what;
  }
}

}  // namespace
