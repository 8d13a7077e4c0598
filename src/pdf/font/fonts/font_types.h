#pragma once

// Small values that faces and PDF fonts share.

#include <array>
#include <cstdint>

namespace pdf {

constexpr int kNoGlyph = -1;
constexpr uint32_t kNoCharCode = 0xFFFFFFFF;
constexpr int kGlyphUnitsPerEm = 1000;

// Widths and boxes from files are kept within a thousand ems, so that arithmetic on them cannot overflow.
constexpr int ClampMetric(int64_t value) {
  constexpr int kLimit = 1000 * kGlyphUnitsPerEm;
  return value < -kLimit ? -kLimit : value > kLimit ? kLimit : static_cast<int>(value);
}

constexpr uint32_t kByteCodeCount = 256;
using EncodingTable = std::array<char16_t, kByteCodeCount>;  // 0 where a code has no character

// A box in glyph space: 1/1000 em, y upwards, so top lies above bottom.
struct GlyphBox {
  int left = 0;
  int top = 0;
  int right = 0;
  int bottom = 0;

  bool operator==(const GlyphBox&) const = default;
};

// The bits of a font descriptor's "Flags".
namespace font_flag {
constexpr uint32_t kFixedPitch = 0x1;
constexpr uint32_t kSerif = 0x2;
constexpr uint32_t kSymbolic = 0x4;
constexpr uint32_t kScript = 0x8;
constexpr uint32_t kNonSymbolic = 0x20;
constexpr uint32_t kItalic = 0x40;
constexpr uint32_t kAllCap = 0x10000;
constexpr uint32_t kSmallCap = 0x20000;
constexpr uint32_t kForceBold = 0x40000;
constexpr uint32_t kCompleteMetrics = 0x80000;  // ours: the descriptor has angle, heights and stem width
}  // namespace font_flag

constexpr int kNormalWeight = 400;
constexpr int kBoldWeight = 700;

// The scripts that a face is asked for, by the numbers that RTF and forms store.
enum class FontCharset : uint8_t {
  kAnsi = 0,
  kDefault = 1,
  kSymbol = 2,
  kShiftJis = 128,
  kHangul = 129,
  kGb2312 = 134,
  kBig5 = 136,
  kGreek = 161,
  kTurkish = 162,
  kVietnamese = 163,
  kHebrew = 177,
  kArabic = 178,
  kBaltic = 186,
  kCyrillic = 204,
  kThai = 222,
  kEastEuropean = 238,
};

// The predefined encodings of simple fonts.
enum class BaseEncoding : uint8_t {
  kBuiltIn = 0,  // the font program's own
  kWinAnsi = 1,
  kMacRoman = 2,
  kMacExpert = 3,
  kStandard = 4,
  kSymbol = 5,
  kZapfDingbats = 6,
  kPdfDoc = 7,
  kSymbolWithoutPrivateUse = 8,
};

enum class StandardFont : uint8_t {
  kCourier,
  kCourierBold,
  kCourierBoldOblique,
  kCourierOblique,
  kHelvetica,
  kHelveticaBold,
  kHelveticaBoldOblique,
  kHelveticaOblique,
  kTimesRoman,
  kTimesBold,
  kTimesBoldItalic,
  kTimesItalic,
  kSymbol,
  kZapfDingbats,
};
constexpr int kStandardFontCount = 14;

// Platform and encoding of the character maps that PDF prescribes for TrueType fonts.
struct CharmapIds {
  int platform = 0;
  int encoding = 0;

  bool operator==(const CharmapIds&) const = default;
};
constexpr CharmapIds kWindowsUnicode{3, 1};
constexpr CharmapIds kWindowsSymbol{3, 0};
constexpr CharmapIds kMacintoshRoman{1, 0};

// What the codes of one of a face's character maps mean.
enum class CharmapEncoding : uint8_t {
  kOther,
  kUnicode,
  kSymbol,
  kAppleRoman,
  kAdobeStandard,
  kAdobeExpert,
  kAdobeCustom,
  kLatin1,
  kGb2312,
  kBig5,
  kShiftJis,
  kJohab,
};

}  // namespace pdf
