/*
 * Finds the properties of a code point by way of two block tables and a record number, which picks
 * a packed record of five bytes. GetUcdRecord casts these bytes straight to the enums, so the
 * order of the enumerators has to match the stored numbers. The accessors at the end each keep one
 * field of its result.
 */
#pragma once

// What Unicode 12.0 says of a character: three table reads, nothing to set up.

#include <cstdint>

namespace base {

// clang-format off
enum class GeneralCategory : uint8_t {
  Cc, Cf, Cn, Co, Cs, Ll, Lm, Lo, Lt, Lu, Mc, Me, Mn, Nd, Nl, No, Pc, Pd, Pe, Pf, Pi, Po, Ps, Sc, Sk, Sm, So, Zl, Zp, Zs
};

enum class BidiClass : uint8_t {
  L, LRE, LRO, R, AL, RLE, RLO, PDF, EN, ES, ET, AN, CS, NSM, BN, B, S, WS, ON, LRI, RLI, FSI, PDI
};

enum class EastAsianWidth : uint8_t { Fullwidth, Halfwidth, Wide, Narrow, Ambiguous, Neutral };

// Those that rules ask for; tools/unicode_tables lists all 153 in their order.
enum class Script : uint8_t {
  Common, Latin, Greek, Cyrillic, Armenian, Hebrew, Arabic, Syriac, Thaana, Devanagari, Bengali, Gurmukhi,
  Gujarati, Oriya, Tamil, Telugu, Kannada, Malayalam, Sinhala, Thai, Lao, Tibetan, Myanmar, Georgian, Hangul,
  Ethiopic, Cherokee, CanadianAboriginal, Ogham, Runic, Khmer, Mongolian, Hiragana, Katakana, Bopomofo, Han, Yi,
  // The explicit numbers skip scripts that have no name here. A record may still hold such a
  // number, as the underlying type admits it.
  Inherited = 40, Unknown = 102
};
// clang-format on

struct UnicodeRecord {
  GeneralCategory category;
  uint8_t combining_class;
  BidiClass bidi_class;
  EastAsianWidth width;
  Script script;
};

namespace unicode_tables {

using PackedRecord = uint8_t[5];
extern const uint8_t kBlockOf256[];
extern const uint16_t kBlockOf8[], kRecordNumber[];
extern const PackedRecord kRecords[];

}  // namespace unicode_tables

}  // namespace base

// What lies beyond Unicode reads as unassigned.
inline base::UnicodeRecord GetUcdRecord(char32_t c) {
  using namespace base::unicode_tables;
  constexpr char32_t kLastUnassigned = 0x10FFFF;
  // U+10FFFF is a noncharacter and stays unassigned for good. Without this step a larger value
  // would index past the first table.
  if (c > kLastUnassigned) c = kLastUnassigned;
  // For U+05D3, entry 5 of the first table names a group of 32. Entry 26 of that group names a
  // group of 8, whose entry 3 is the record number.
  const PackedRecord& fields =
      kRecords[kRecordNumber[kBlockOf8[kBlockOf256[c >> 8] * 32 + (c >> 3 & 31)] * 8 + (c & 7)]];
  return {base::GeneralCategory{fields[0]}, fields[1], base::BidiClass{fields[2]},
          base::EastAsianWidth{fields[3]}, base::Script{fields[4]}};
}

inline base::GeneralCategory GetUnicodeGeneralCategory(char32_t c) { return GetUcdRecord(c).category; }
inline base::BidiClass GetUnicodeBidiClass(char32_t c) { return GetUcdRecord(c).bidi_class; }
inline base::EastAsianWidth GetUnicodeEastAsianWidth(char32_t c) { return GetUcdRecord(c).width; }
inline base::Script GetUnicodeScript(char32_t c) { return GetUcdRecord(c).script; }
