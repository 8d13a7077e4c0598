#pragma once

// The directions in which the characters of a paragraph run, and from them the order in which a line shows
// them. Text is stored as it is read; Hebrew and Arabic show it from right to left.

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// Returns whether the character belongs to a right-to-left script.
bool IsRightToLeftChar(char16_t unit);

// Returns how a character looks in text that runs to the left: brackets face the other way there.
char32_t MirroredChar(char32_t c);

class CJXQPDF_Text_Layout {
 public:
  enum class Paragraph : uint8_t {
    RightToLeft,
    LeftToRight,    // also where the text begins with a Hebrew or Arabic word
    ByFirstLetter,  // that of its first strong character
  };

  // Without a right-to-left character all runs from left to right, whatever the paragraph.
  void Reorder(std::u16string_view text, Paragraph paragraph);
  void Clear() { levels_.clear(); }

  bool IsIdentity() const { return levels_.empty(); }
  bool IsRightToLeft(int index) const;
  // Returns whether the lines of the paragraph begin at the right.
  bool BeginsAtRight() const { return !IsIdentity() && paragraph_level_ % 2 == 1; }

  // The reverse: the characters of a displayed line in the order in which they are read. Its brackets face
  // as they do in the text.
  static std::vector<int> GetReadingOrder(std::u16string_view displayed,
                                          Paragraph paragraph = Paragraph::ByFirstLetter);

  // Returns a displayed line with its brackets as the text has them: in runs to the left they look the other
  // way on the page.
  static std::u16string TurnBrackets(std::u16string_view displayed, Paragraph paragraph);

  // Returns the direction of a displayed text: that of most letters. A single line may run to the left in
  // spite of them, when only so it is shown as it stands. `turns_brackets`: they face as they do on the page.
  static Paragraph DirectionOf(std::span<const std::u16string> lines, bool turns_brackets);

  // Fills `order` with the characters of a line from left to right; the line begins at `first`. The blanks at
  // its end stand where the paragraph ends its lines (Unicode Standard Annex 9, rule L1).
  void GetDisplayOrder(int first, int count, int blanks_at_end, std::vector<int>& order) const;

 private:
  uint8_t paragraph_level_ = 0;
  std::vector<uint8_t> levels_;  // of nested direction; odd ones run from right to left
};
