/*
 * Sorts characters, texts and font names into charsets by fixed tables, and names a font for a
 * charset. CharsetOfChar does the basic work on one character, and CharsetOfText applies it along
 * a text until something other than Western turns up. Font names take a separate path: they are
 * reduced to a key and searched for known Chinese families. The functions keep no state between
 * calls but the list of family keys, which is built once.
 */
#include "pdf/form/fonts/character_sets.h"

#include <algorithm>
#include <string>
#include <vector>

#include "base/text/unicode_properties.h"
#include "base/utf8.h"

using pdf::FontCharset;

namespace {

// Both ends belong to the range, so a single character has the same first and last.
struct CharsetRange {
  char32_t first, last;
  FontCharset charset;
};

// The first that holds the character decides.
constexpr CharsetRange kCharsetRanges[] = {
    {0x4E00, 0x9FFF, FontCharset::kGb2312},   {0xE7C7, 0xE7F3, FontCharset::kGb2312},
    {0x3000, 0x303F, FontCharset::kGb2312},   {0x2000, 0x206F, FontCharset::kGb2312},
    {0x2E80, 0x2EFF, FontCharset::kGb2312},   {0x31C0, 0x31EF, FontCharset::kGb2312},
    {0x2F00, 0x2FDF, FontCharset::kGb2312},   {0x25A0, 0x25A0, FontCharset::kGb2312},
    {0xFF01, 0xFF01, FontCharset::kGb2312},   {0xFF08, 0xFF09, FontCharset::kGb2312},
    {0xFF0C, 0xFF0C, FontCharset::kGb2312},   {0xFF1A, 0xFF1B, FontCharset::kGb2312},
    {0xFF1F, 0xFF1F, FontCharset::kGb2312},   {0xFFE5, 0xFFE5, FontCharset::kGb2312},
    {0x3400, 0x4DBF, FontCharset::kBig5},     {0xF900, 0xFAFF, FontCharset::kBig5},
    {0x3040, 0x30FF, FontCharset::kShiftJis}, {0x31F0, 0x31FF, FontCharset::kShiftJis},
    {0xFF00, 0xFFEF, FontCharset::kShiftJis}, {0xAC00, 0xD7AF, FontCharset::kHangul},
    {0x1100, 0x11FF, FontCharset::kHangul},   {0x0370, 0x03FF, FontCharset::kGreek},
    {0x1F00, 0x1FFF, FontCharset::kGreek},    {0x0E00, 0x0E7F, FontCharset::kThai},
    {0x3130, 0x318F, FontCharset::kHangul},   {0x0600, 0x06FF, FontCharset::kArabic},
    {0xFB50, 0xFEFC, FontCharset::kArabic},   {0x0100, 0x024F, FontCharset::kEastEuropean},
    {0x0250, 0x02FF, FontCharset::kSymbol},   {0x0400, 0x04FF, FontCharset::kCyrillic},
    {0x0590, 0x05FF, FontCharset::kHebrew},   {0x20A0, 0x20CF, FontCharset::kSymbol},
    {0x2100, 0x218F, FontCharset::kSymbol},   {0x2200, 0x22FF, FontCharset::kSymbol},
    {0x2460, 0x24FF, FontCharset::kSymbol},   {0x27C0, 0x27EF, FontCharset::kSymbol},
    {0x2980, 0x2AFF, FontCharset::kSymbol},   {0x1E00, 0x1EFF, FontCharset::kVietnamese},
};

// Families go by Chinese or Latin names, so both kinds are listed. The order does not matter, as
// any match gives the same answer, and a short name also covers longer ones: "宋体" is found in
// "新宋体".
constexpr const char16_t* kChineseFamilies[] = {u"方正舒体",
                                                u"Adobe 宋体 Std L",
                                                u"Adobe 黑体 Std R",
                                                u"华文彩云",
                                                u"仿宋",
                                                u"方正兰亭超细",
                                                u"华文行楷",
                                                u"楷体",
                                                u"黑简体",
                                                u"宋体",
                                                u"细明体",
                                                u"新细明体",
                                                u"华文中宋",
                                                u"华文细黑",
                                                u"华文隶书",
                                                u"华文仿宋",
                                                u"华文新魏",
                                                u"新宋体",
                                                u"隶书",
                                                u"华文宋体",
                                                u"方正姚体",
                                                u"黑体",
                                                u"华文琥珀",
                                                u"华文楷体",
                                                u"幼圆",
                                                u"微软雅黑",
                                                u"等线",
                                                u"AdobeSongStd-Light",
                                                u"AdobeHeitiStd-Regular",
                                                u"STXinwei",
                                                u"Simsun(FounderExtended)",
                                                u"STHupo",
                                                u"STXihei",
                                                u"STXingkai",
                                                u"STLiti",
                                                u"SimSun",
                                                u"YouYuan",
                                                u"NSimSun",
                                                u"FZLTCXHJW--GB1-0",
                                                u"FZYTK--GBK1-0",
                                                u"FZSTK--GBK1-0",
                                                u"KaiTi",
                                                u"LiSu",
                                                u"SimHei",
                                                u"MicrosoftYaHei",
                                                u"FangSong",
                                                u"PMingLiU",
                                                u"MingLiU",
                                                u"STZhongsong",
                                                u"STFangsong",
                                                u"STSong",
                                                u"STCaiyun",
                                                u"FZShuSong",
                                                u"FZHei",
                                                u"方正书宋",
                                                u"方正黑体",
                                                u"shanhun",
                                                u"默陌山魂手迹",
                                                u"STKaiti",
                                                u"FZSY--SURROGATE-0",
                                                u"ArialUnicodeMS",
                                                u"默陌老屋手迹",
                                                u"laowu-Regular"};

// Spaces and case differ between spellings of one family. Without them "Microsoft YaHei" and
// "MicrosoftYaHei" both become "microsoftyahei".
std::u16string FamilyKey(std::u16string_view name) {
  std::u16string key;
  for (const char16_t unit : name) {
    if (unit != u' ') key += base::ToLowerCase(unit);
  }
  return key;
}

}  // namespace

// Three steps decide, in this order: ASCII is Western whatever came before, then a known previous
// charset is kept, and only then is the table asked.
FontCharset CharsetOfChar(char32_t character, FontCharset previous) {
  constexpr char32_t kLastAscii = 0x7E;
  if (character <= kLastAscii) return FontCharset::kAnsi;
  if (previous != FontCharset::kDefault) return previous;
  // Ranges overlap, so their order in the table matters. U+FF08 has an entry for GB2312 ahead of
  // the wide Shift-JIS range from U+FF00, while U+FF02 is found only in the latter.
  const auto range = std::ranges::find_if(kCharsetRanges, [character](const CharsetRange& candidate) {
    return character >= candidate.first && character <= candidate.last;
  });
  // What no range holds counts as Western, such as U+00E9.
  return range == std::end(kCharsetRanges) ? FontCharset::kAnsi : range->charset;
}

// In "aé中b" the search passes two Western characters and stops at "中" with GB2312; "b" is not
// looked at. An empty text gives character 0 and the Western charset.
pdf::TellingChar pdf::CharsetOfText(std::u16string_view text) {
  TellingChar found;
  for (size_t i = 0; i < text.size() && found.charset == FontCharset::kAnsi;) {
    // NextCodePoint moves `i` on, by two units for a surrogate pair, which is why the loop has no
    // increment of its own.
    found.character = base::NextCodePoint(text, i);
    found.charset = CharsetOfChar(found.character);
  }
  const bool is_numbered_mark =
      found.character >= 0x2460 && found.character <= 0x24FF;  // any font may have it
  // The table calls these marks symbols, which ended the search. For "①" the caller gets kDefault
  // instead, so the mark does not tie the text to a symbol font.
  if (is_numbered_mark) found.charset = FontCharset::kDefault;
  return found;
}

bool pdf::HasOwnProportions(FontCharset charset) {
  using enum FontCharset;
  // Lists the charsets that do not have their own proportions. Any other, such as Thai, Hebrew or
  // Hangul, gives true, and so would a charset added to the enum later unless it is entered here.
  constexpr FontCharset kShared[] = {kAnsi,       kDefault, kSymbol,   kGreek,       kTurkish,
                                     kVietnamese, kBaltic,  kCyrillic, kEastEuropean};
  return std::ranges::find(kShared, charset) == std::end(kShared);
}

FontCharset CharsetOfFontName(std::u16string_view name) {
  // Built on the first call and only read afterwards. The initialization of a local static is
  // thread-safe.
  static const std::vector<std::u16string> kKeys = [] {
    std::vector<std::u16string> keys;
    for (const char16_t* const family : kChineseFamilies) keys.push_back(FamilyKey(family));
    return keys;
  }();
  const std::u16string key = FamilyKey(name);
  // A family may stand anywhere in the name, so a subset prefix or a style does no harm:
  // "ABCDEF+SimSun,Bold" becomes "abcdef+simsun,bold", which contains "simsun". An empty name
  // contains no family and counts as Western.
  const bool is_chinese =
      std::ranges::any_of(kKeys, [&](const std::u16string& family) { return key.find(family) != key.npos; });
  return is_chinese ? FontCharset::kGb2312 : FontCharset::kAnsi;
}

// The names are literals, so the returned view stays valid however long the caller keeps it.
std::u16string_view DefaultFontNameForCharset(FontCharset charset) {
  switch (charset) {
    // Western text gets the same font as GB2312. That includes characters that CharsetOfChar found
    // in no range.
    case FontCharset::kAnsi:
    case FontCharset::kGb2312:
      return u"SimSun";
    case FontCharset::kThai:
      return u"Noto Sans Thai";
    case FontCharset::kBig5:
      return u"MingLiU";
    case FontCharset::kShiftJis:
      return u"MS Gothic";
    case FontCharset::kHangul:
      return u"Batang";
    case FontCharset::kArabic:
      return u"Noto Naskh Arabic";
    case FontCharset::kCyrillic:
    case FontCharset::kEastEuropean:
    case FontCharset::kSymbol:
      return u"Arial";
    // Greek, Hebrew and Vietnamese end here, though CharsetOfChar can return them, so callers must
    // be ready for an empty name.
    default:
      return {};
  }
}
