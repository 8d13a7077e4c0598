#pragma once

// Hyphens at the ends of lines: some belong to their word, others only part it where the line was full.

#include <optional>
#include <set>
#include <string>
#include <string_view>

class CJXQPDF_Page;

namespace pdf {

// What the words of a text tell of such hyphens.
class HyphenatedWords {
 public:
  // The text is as CJXQPDF_TextPage has it.
  explicit HyphenatedWords(std::u16string_view text);

  // Returns whether the word of these halves, which a line's end parts, is written with a hyphen.
  bool HaveHyphenBetween(std::u16string_view first_half, std::u16string_view second_half) const;

 private:
  void AddWord(std::u16string word);
  bool HasWordFrom(const std::u16string& beginning) const;

  std::set<std::u16string> words_;  // in small letters; of "well-known" also "well-", "-known", "known"
  bool breaks_words_ = false;       // at the ends of lines
};

// The words around the pages of one document.
class WordsOfPages {
 public:
  // Of the page and those beside it.
  const HyphenatedWords& Around(CJXQPDF_Page& page);

 private:
  // Of the last pages that were asked about: reading takes long, and a few words that have changed since do
  // no harm.
  std::optional<HyphenatedWords> words_;
  int first_page_ = -1;
};

}  // namespace pdf
