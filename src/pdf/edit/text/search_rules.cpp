/*
 * Turns text into the form in which searches compare it, and decides which neighbours belong to
 * one word. Both work on characters alone, without fonts or layout.
 */
#include "pdf/edit/text/search_rules.h"

#include "base/text/presentation_forms.h"
#include "base/text/unicode_classes.h"
#include "base/text/unicode_properties.h"
#include "pdf/edit/text/line_breaking.h"
#include "pdf/font/fonts/thai_forms.h"

std::u16string pdf::AsTyped(std::u16string_view text, std::vector<size_t>* places) {
  std::u16string letters;
  std::vector<size_t> origins, kept;
  for (size_t i = 0; i < text.size(); ++i) {
    if (base::IsPresentationForm(text[i]) || base::IsInPlaceOfIdeograph(text[i])) {
      letters += DecomposeUnicodeChar(text[i]);
    } else {
      letters += text[i];
    }
    // Gives each unit just added the index i, so a ligature at 4 that becomes two letters leaves 4
    // twice.
    origins.resize(letters.size(), i);
  }
  std::u16string typed = ComposeThaiSaraAm(letters, &kept);
  if (places) {
    // The indices in kept count in letters, and origins leads from there back to text. Results are
    // appended; places is not cleared.
    for (const size_t place : kept) places->push_back(origins[place]);
  }
  return typed;
}

bool pdf::AreInOneWord(char32_t a, char32_t b) {
  const auto continues_word = [](char32_t c) {
    const base::CharClass kind = GetCharClass(c);
    const bool is_letter = base::MajorOf(kind) == base::MajorClass::Letter ||
                           base::MajorOf(kind) == base::MajorClass::Mark || kind == base::CharClass::Digit;
    return is_letter && !IsCJKChar(c) && !IsInScriptWithoutBlanks(c);
  };
  return continues_word(a) && continues_word(b);
}
