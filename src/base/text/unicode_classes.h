/*
 * Turns the Unicode records of a character into small enums and yes-or-no answers. The general
 * category goes through ClassOf to a CharClass, whose bits also hold the major class, so that a
 * question about a whole group needs a mask and no list. Questions about scripts use fixed block
 * ranges, the script property or both, and the answers differ for punctuation and unassigned
 * codes. Nothing here keeps state. The types are in namespace base, while many of the functions
 * are global.
 */
#pragma once

// The questions that layout rules ask of single characters. All are inline: they sit in inner loops.

#include <cstdint>
#include <optional>

#include "base/text/unicode_records.h"

namespace base {

// Starts at 1 and ends at 7 to fit the low three bits of a CharClass. A new order here would need
// new numbers there.
enum class MajorClass : uint8_t { Letter = 1, Mark, Number, Punctuation, Symbol, Separator, Other };

// A general category, numbered so that the low three bits are its major class and bit 3 marks a
// letter that has case.
enum class CharClass : uint8_t {
  UpperLetter = 0x19,
  LowerLetter = 0x29,
  TitleLetter = 0x39,
  ModifierLetter = 0x41,
  OtherLetter = 0x51,
  NonSpacingMark = 0x12,
  SpacingMark = 0x22,
  EnclosingMark = 0x32,
  Digit = 0x13,
  LetterNumber = 0x23,
  OtherNumber = 0x33,
  Connector = 0x14,
  Dash = 0x24,
  OpenPunctuation = 0x34,
  ClosePunctuation = 0x44,
  InitialQuote = 0x54,
  FinalQuote = 0x64,
  OtherPunctuation = 0x74,
  MathSymbol = 0x15,
  CurrencySymbol = 0x25,
  ModifierSymbol = 0x35,
  OtherSymbol = 0x45,
  Space = 0x16,
  LineSeparator = 0x26,
  ParagraphSeparator = 0x36,
  Control = 0x17,
  Format = 0x27,
  Surrogate = 0x37,
  PrivateUse = 0x47,
  Unassigned = 0x57,
};

// Dash is 0x24, and 0x24 & 7 is 4, Punctuation.
constexpr MajorClass MajorOf(CharClass kind) { return static_cast<MajorClass>(static_cast<int>(kind) & 7); }
// LowerLetter, 0x29, has bit 3 set; OtherLetter, 0x51, has not, so ideographs and Hebrew letters
// have no case.
constexpr bool HasCase(CharClass kind) { return static_cast<int>(kind) & 8; }

constexpr CharClass ClassOf(GeneralCategory category) {
  using enum CharClass;
  // The place in the array is the value of the GeneralCategory, so the order must be that of its
  // enumerators. It is the alphabetical order of the two-letter category codes, from Cc, Cf and Cn
  // to Zs. An entry in the wrong place would still compile and give wrong classes.
  constexpr CharClass kClasses[] = {Control,
                                    Format,
                                    Unassigned,
                                    PrivateUse,
                                    Surrogate,  // C
                                    LowerLetter,
                                    ModifierLetter,
                                    OtherLetter,
                                    TitleLetter,
                                    UpperLetter,  // L
                                    SpacingMark,
                                    EnclosingMark,
                                    NonSpacingMark,  // M
                                    Digit,
                                    LetterNumber,
                                    OtherNumber,  // N
                                    Connector,
                                    Dash,
                                    ClosePunctuation,
                                    FinalQuote,
                                    InitialQuote,
                                    OtherPunctuation,
                                    OpenPunctuation,  // P
                                    CurrencySymbol,
                                    ModifierSymbol,
                                    MathSymbol,
                                    OtherSymbol,  // S
                                    LineSeparator,
                                    ParagraphSeparator,
                                    Space};  // Z
  return kClasses[static_cast<int>(category)];
}

// Both ends belong to the range.
constexpr bool InRange(char32_t c, char32_t first, char32_t last) { return c >= first && c <= last; }

enum class WidthGroup : uint8_t { Narrow, Wide, Ambiguous };
enum class ScriptGroup : int8_t { None = -1, Cjk, Other };

// No script, but counted like one by GetTrackedScriptCode.
inline constexpr Script kCjkCompatibilityForms{0xFE};

}  // namespace base

inline base::CharClass GetCharClass(char32_t c) { return base::ClassOf(GetUnicodeGeneralCategory(c)); }

inline base::WidthGroup WidthGroupOf(char32_t c) {
  using enum base::EastAsianWidth;
  const base::EastAsianWidth width = GetUnicodeEastAsianWidth(c);
  if (width == Fullwidth || width == Wide) return base::WidthGroup::Wide;
  // Halfwidth and neutral characters count as narrow too.
  return width == Ambiguous ? base::WidthGroup::Ambiguous : base::WidthGroup::Narrow;
}

// Narrower than WidthGroup::Wide: "Ａ" is fullwidth, but an ideograph such as "用" is only wide.
inline bool IsFullwidthChar(char32_t c) {
  return GetUnicodeEastAsianWidth(c) == base::EastAsianWidth::Fullwidth;
}

// Returns whether it is any kind of number: digits, Roman numerals, fractions.
inline bool IsNumberChar(char32_t c) { return base::MajorOf(GetCharClass(c)) == base::MajorClass::Number; }

// Returns whether it is a separator, a control or a format character; with `unknown_too`, also surrogates and
// private or unassigned codes.
inline bool IsSpaceChar(char32_t c, bool unknown_too = false) {
  const base::CharClass kind = GetCharClass(c);
  // Only the major class Other is left after this, so `unknown_too` can't turn a letter or a sign
  // into a space. A tab is a Control and U+200E a Format, so both count in any case.
  if (base::MajorOf(kind) != base::MajorClass::Other)
    return base::MajorOf(kind) == base::MajorClass::Separator;
  return kind == base::CharClass::Control || kind == base::CharClass::Format || unknown_too;
}

// Goes by blocks alone, without a lookup. The Arabic comma U+060C therefore counts, although its
// script is Common, and so does U+FEFF at the end of the last range.
constexpr bool IsArabicBlockChar(char32_t c) {
  return base::InRange(c, 0x600, 0x6FF) || base::InRange(c, 0x750, 0x77F) ||
         base::InRange(c, 0xFB50, 0xFDFF) || base::InRange(c, 0xFE70, 0xFEFF);
}

inline bool IsArabicChar(char32_t c) {
  return IsArabicBlockChar(c) || base::InRange(c, 0x870, 0x8FF) ||
         GetUnicodeScript(c) == base::Script::Arabic;
}

inline bool IsHebrewChar(char32_t c) {
  // The block takes in its unassigned codes; the script adds the presentation forms from U+FB1D
  // on, which lie outside it.
  return base::InRange(c, 0x590, 0x5FF) || GetUnicodeScript(c) == base::Script::Hebrew;
}
inline bool IsDevanagariChar(char32_t c) { return GetUnicodeScript(c) == base::Script::Devanagari; }
inline bool IsMyanmarChar(char32_t c) { return GetUnicodeScript(c) == base::Script::Myanmar; }
// A whole block, so the baht sign U+0E3F counts as well, although its script is Common.
constexpr bool IsThaiChar(char32_t c) { return base::InRange(c, 0xE00, 0xE7F); }
constexpr bool IsTibetanChar(char32_t c) { return base::InRange(c, 0xF00, 0xFFF); }
constexpr bool IsMongolianChar(char32_t c) { return base::InRange(c, 0x1800, 0x18AF); }

// Returns whether it is Chinese, Japanese or Korean.
constexpr bool IsCjkScript(base::Script script) {
  using enum base::Script;
  // Bopomofo is not among them, so ClassifyScriptCode puts it under Other.
  return script == Hangul || script == Hiragana || script == Katakana || script == Han;
}

constexpr base::ScriptGroup ClassifyScriptCode(base::Script script) {
  // Spaces, ASCII digits and much punctuation are Common, so they speak for neither group.
  if (script == base::Script::Common || script == base::Script::Unknown) return base::ScriptGroup::None;
  return IsCjkScript(script) ? base::ScriptGroup::Cjk : base::ScriptGroup::Other;
}

// The script, if it is one whose characters the glyph recognition counts.
inline std::optional<base::Script> GetTrackedScriptCode(char32_t c) {
  using enum base::Script;
  // Must come before the lookup: the script of these characters is Common, which is not in the
  // list below.
  if (base::InRange(c, 0xFE30, 0xFE4F)) return base::kCjkCompatibilityForms;
  const base::Script script = GetUnicodeScript(c);
  // Han and Latin are not in the list, so ideographs and Latin letters give nullopt.
  for (const base::Script tracked : {Cyrillic, Hebrew, Arabic, Devanagari, Tamil, Sinhala, Thai, Myanmar,
                                     Hangul, Mongolian, Hiragana, Katakana}) {
    if (script == tracked) return script;
  }
  return std::nullopt;
}

constexpr char32_t FullwidthDigitToAscii(char32_t c) {
  // "５" is U+FF15: 0xFF15 - 0xFF10 + 0x30 is 0x35, "5". Any other character comes back as it is.
  return base::InRange(c, U'０', U'９') ? c - U'０' + '0' : c;
}

namespace base {

inline MajorClass MajorClassOf(char32_t c) { return MajorOf(GetCharClass(c)); }
// Goes by the script, so "、" and fullwidth digits, which are Common, don't count.
inline bool IsCjk(char32_t c) { return IsCjkScript(GetUnicodeScript(c)); }

}  // namespace base
