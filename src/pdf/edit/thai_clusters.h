#pragma once

// Thai as it is typed. A syllable is a consonant with marks above, below and around it, which must follow in
// one order; what does not belong together is not taken.

#include <optional>
#include <string>
#include <string_view>

namespace pdf {

struct ThaiReplacement {
  int replaced = 0;  // characters before the caret
  std::u16string text;
};

}  // namespace pdf

class CJXQ_ThaiCluster {
 public:
  // Returns what typing the character behind `before` comes to; nothing if it is refused.
  static std::optional<pdf::ThaiReplacement> Compose(std::u16string_view before, char16_t typed);

 private:
  bool Add(std::u16string_view before, char16_t typed);
  // Reads the syllable that ends at the caret. False if it has no consonant.
  bool ScanBack(std::u16string_view before);
  bool AddVowel(char16_t vowel);
  bool AddTone(char16_t tone);
  std::u16string BuildText() const;

  // 0 where the syllable has none.
  char16_t lead_ = 0, base_ = 0, tone_ = 0, vowel_ = 0, second_vowel_ = 0;
  int replaced_ = 0;
};
