#pragma once

// What a font's name tells: "ABCDEF+Arial-BoldMT" is a bold subset of the family "ArialMT".

#include <cstdint>
#include <string>
#include <string_view>

#include "base/byte_string.h"

namespace layout {

// The bits of FontName::style.
namespace font_style {
inline constexpr uint32_t kThin = 0x1;
inline constexpr uint32_t kExtraLight = 0x2;
inline constexpr uint32_t kLight = 0x4;  // also "Book" and "Demi"
inline constexpr uint32_t kRegular = 0x8;
inline constexpr uint32_t kMedium = 0x10;
inline constexpr uint32_t kSemiBold = 0x20;
inline constexpr uint32_t kBold = 0x40;
inline constexpr uint32_t kExtraBold = 0x80;
inline constexpr uint32_t kBlack = 0x100;
inline constexpr uint32_t kExtraBlack = 0x200;
inline constexpr uint32_t kCondensed = 0x400;
inline constexpr uint32_t kNarrow = 0x800;
inline constexpr uint32_t kExtended = 0x1000;
inline constexpr uint32_t kSimplifiedChinese = 0x2000;
inline constexpr uint32_t kTraditionalChinese = 0x4000;
inline constexpr uint32_t kJapanese = 0x8000;
inline constexpr uint32_t kItalic = 0x10000;
inline constexpr uint32_t kVertical = 0x20000;
inline constexpr uint32_t kSubset = 0x40000;

inline constexpr uint32_t kAnyBold = kSemiBold | kBold | kExtraBold | kBlack | kExtraBlack;
}  // namespace font_style

struct FontName {
  CJXQ_ByteString family;
  uint32_t style = 0;
};

// Takes off the affixes that it knows. A Chinese, Japanese or Korean name comes out as UTF-8.
FontName ParseFontName(std::string_view name);

// The same, then cut at the first comma or hyphen, without spaces, and in the spelling of the family table.
FontName NormalizeFamilyName(std::string_view name);

// What is known of a family by its name alone.
class FamilyClass {
 public:
  static FamilyClass Of(std::string_view normalized_family);

  // Bits 0-1: fixed pitch, proportional; 2-3: sans-serif, serif; 4-6: text, script, decorative;
  // 7-10: light, regular, bold, black; 11-12: solid, outline.
  uint16_t word() const { return word_; }
  bool IsSymbol() const { return word_ == kSymbol; }
  bool IsFixedPitch() const { return IsDescribed() && (word_ & kPitch) == kFixedPitch; }
  bool IsBold() const { return IsDescribed() && ((word_ & kWeight) == kBold || (word_ & kWeight) == kBlack); }

 private:
  static constexpr uint16_t kSymbol = 0xFFFD, kUnknown = 0xFFFE;
  static constexpr uint16_t kPitch = 0x3, kFixedPitch = 0x1;
  static constexpr uint16_t kWeight = 0x780, kBold = 0x200, kBlack = 0x400;

  explicit FamilyClass(uint16_t word) : word_(word) {}
  bool IsDescribed() const { return word_ < kSymbol; }

  uint16_t word_;
};

// Returns whether UTF-8 text ends like the name of a Chinese, Japanese or Korean font.
bool EndsWithCjkFontWord(std::string_view name);

void RemoveSpaces(std::u16string& text);
void LowerCaseWithoutSpaces(std::u16string& text);  // only ASCII letters change

}  // namespace layout
