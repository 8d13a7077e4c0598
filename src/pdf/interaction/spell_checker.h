#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace pdf {

// Knows the words of the user's language.
class SpellChecker {
 public:
  virtual ~SpellChecker() = default;
  virtual bool IsCorrect(std::u16string_view word) = 0;
  virtual std::vector<std::u16string> GetSuggestions(std::u16string_view word) = 0;
};

}  // namespace pdf
