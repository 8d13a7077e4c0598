#pragma once

// The directions in which the characters of a paragraph run, and from them the order in which a line shows
// them. Text is stored as it is read; Hebrew and Arabic show it from right to left.

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

// Whether the character belongs to a right-to-left script.
bool IsRightToLeftChar(char16_t unit);

class CJXQPDF_Text_Layout {
 public:
  enum class Paragraph : uint8_t {
    RightToLeft,
    ByFirstLetter,  // that of its first strong character
  };

  // Without a right-to-left character all runs from left to right, whatever the paragraph.
  void Reorder(std::u16string_view text, Paragraph paragraph);
  void Clear() { levels_.clear(); }

  bool IsIdentity() const { return levels_.empty(); }
  bool IsRightToLeft(int index) const;

  // The reverse: the characters of a displayed line in the order in which they are read, if the paragraph's
  // direction is that of its first letter.
  static std::vector<int> GetReadingOrder(std::u16string_view displayed);

  // Fills `order` with the characters of a line from left to right; the line begins at `first`.
  void GetDisplayOrder(int first, int count, std::vector<int>& order) const;

 private:
  std::vector<uint8_t> levels_;  // of nested direction; odd ones run from right to left
};
