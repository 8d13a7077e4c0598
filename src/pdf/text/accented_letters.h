#pragma once

#include <map>
#include <span>
#include <string>
#include <unordered_map>

#include "pdf/page/fwd.h"
#include "pdf/text/merge/placed_objects.h"

namespace pdf {

class GlyphTables;

// Returns the letter that the two show together, such as "é" for "e" and "´"; 0 where Unicode has no such
// letter.
char16_t JoinAccent(char16_t letter, char16_t accent);

// The letters of a page whose accents are glyphs of their own, as TeX paints them: "´" and "e" are one "é".
// Vowel signs of Arabic and Hebrew that were painted as texts of their own follow their letter.
class AccentedLetters {
 public:
  // What an item says that holds such a letter or an accent. Nothing is left of the accent.
  using OfObject = std::map<int, std::u16string>;

  AccentedLetters() = default;
  // `texts` are in drawing order.
  AccentedLetters(std::span<const PlacedText> texts, GlyphTables& glyphs);

  bool empty() const { return objects_.empty(); }
  // Returns null for an object without any.
  const OfObject* In(const CJXQPDF_TextObject* object) const {
    const auto found = objects_.find(object);
    return found == objects_.end() ? nullptr : &found->second;
  }
  // Returns whether all characters of the object are accents of letters in others.
  bool IsOnlyAccents(const CJXQPDF_TextObject& object) const;

 private:
  void JoinAccents(std::span<const PlacedText> texts, GlyphTables& glyphs);
  void JoinVowelSigns(std::span<const PlacedText> texts, GlyphTables& glyphs);

  std::unordered_map<const CJXQPDF_TextObject*, OfObject> objects_;
};

// Whether the item is an accent that its letter already has.
inline bool IsJoinedAccent(const AccentedLetters::OfObject* accented, int item) {
  if (!accented) return false;
  const auto found = accented->find(item);
  return found != accented->end() && found->second.empty();
}

}  // namespace pdf
