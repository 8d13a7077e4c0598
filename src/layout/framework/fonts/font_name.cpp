/*
 * Splits a font's name into a family and style bits by peeling known affixes off both of its ends.
 * ParseFontName runs the affix tables over one NameRest in a fixed order; a match shortens the
 * text and adds its bits, so an affix is found only once what stood outside it is gone. Makers'
 * marks then go back on and the rest is turned into UTF-8 where it can be recognised.
 * NormalizeFamilyName reduces that further to the form in which FamilyClass::Of searches the
 * sorted family table.
 */
#include "layout/framework/fonts/font_name.h"

#include <algorithm>
#include <span>

#include "base/ascii.h"
#include "base/code_page.h"
#include "base/text/unicode_classes.h"
#include "base/utf8.h"

namespace layout {
namespace {

using namespace font_style;

// Makers' marks that belong to the family. They come off with the style and are put back without the hyphen.
constexpr uint32_t kStartsWithMS = 0x80000, kStartsWithFA = 0x100000, kStartsWithTW = 0x200000;
constexpr uint32_t kEndsInMT = 0x400000, kEndsInMS = 0x800000, kEndsInDTC = 0x1000000;
// ParseFontName masks these bits out of its result, so they must stay clear of the public ones, of
// which kSubset, 0x40000, is the highest.
constexpr uint32_t kMakersMarks =
    kStartsWithMS | kStartsWithFA | kStartsWithTW | kEndsInMT | kEndsInMS | kEndsInDTC;

struct Affix {
  std::string_view text;
  // With 0 the affix is cut off, but nothing is learnt from it.
  uint32_t style = 0;
};

// clang-format off
constexpr Affix kFileEndings[] = {{".ttf"}, {"+FPEF"}};
constexpr Affix kBeginnings[] = {
    {"@", kVertical}, {"E-BX9-"}, {"E-BZ9-"}, {"E-FZ9-"}, {"E-HZ9-"}, {"E-XFZ9-"}, {"F-BZ9-"}, {"F-FZ9-"},
    {"H-HT9-"}, {"H-SS9-"}, {"HTJ-"}, {"O9-"}, {"SSJ-"}, {"SSF-"}, {"XBSJ-"}, {"ZDXJ-"}};
// The comma is part of the affix, so ",BoldItalic" does not end with ",Italic" and the order of
// the entries does not matter.
constexpr Affix kCommaStyles[] = {{",Bold", kBold}, {",Italic", kItalic}, {",BoldItalic", kBold | kItalic}};
constexpr Affix kUnderscoreStyles[] = {{"_Bold", kBold}, {"_Italic", kItalic}, {"_BoldItalic", kBold | kItalic}};
constexpr Affix kWeightsAfterCMap[] = {{"-Bold", kBold}, {"-Black", kBlack}};
constexpr Affix kCMapEndings[] = {
    {"-83pv-RKSJ-H", kJapanese}, {"-90pv-RKSJ-H", kJapanese}, {"-90pv-RKSJ-V", kJapanese | kVertical},
    {"-90msp-RKSJ-H", kJapanese}, {"-90msp-RKSJ-V", kJapanese | kVertical}, {"-WIN-RKSJ-H", kJapanese},
    {"-WING-RKSJ-H", kJapanese}, {"-ETen-B5-H", kTraditionalChinese},
    {"-ETen-B5-V", kTraditionalChinese | kVertical}, {"-Identity-H"}, {"--GB1-0", kSimplifiedChinese},
    {"--GBK1-0", kSimplifiedChinese}, {"-GBK-EUC-H", kSimplifiedChinese}};
constexpr Affix kEncodingEndings[] = {
    {"-SJIS", kJapanese}, {"-Big5", kTraditionalChinese}, {"-B5pc-H", kTraditionalChinese},
    {"-HK-BF", kTraditionalChinese}, {"-GB5", kSimplifiedChinese}, {"_GB2312", kSimplifiedChinese},
    {"-GBpc-EUC-H", kSimplifiedChinese}, {"_GBK", kSimplifiedChinese}};
// The hyphen must be the last character here and the first in kMakersEndings: WithMakersMarks
// drops it by its position.
constexpr Affix kMakersBeginnings[] = {{"MS-", kStartsWithMS}, {"FA-", kStartsWithFA}, {"TW-", kStartsWithTW}};
constexpr Affix kMakersEndings[] = {{"-DTC", kEndsInDTC}, {"-MT", kEndsInMT}, {"-MS", kEndsInMS}};
constexpr Affix kLastEndings[] = {{"-New"}, {"-1-U"}};

// A word has to stand at the very end of a name, so "굴림체" needs an entry of its own beside "굴림".
constexpr std::string_view kCjkFontWords[] = {
    "明朝", "ゴシック", "メイリオ", "体", "彩云", "宋", "楷", "书", "黑", "體", "書",
    "고딕", "돋움", "명조", "바탕", "굴림", "굴림체"};
// clang-format on

#include "layout/framework/fonts/font_name_endings.inc"

struct Family {
  std::string_view name;
  uint16_t word;
};

constexpr Family kFamilies[] = {
#include "layout/framework/fonts/font_families.inc"
};
// FamilyClass::Of searches by halves, which finds nothing reliable in an unsorted table. A row out
// of byte order stops the build here.
static_assert(std::ranges::is_sorted(kFamilies, {}, &Family::name));

// What is left of a name, and what has been learnt from the rest.
struct NameRest {
  // A view into the caller's string; nothing is copied before WithMakersMarks.
  std::string_view text;
  uint32_t style = 0;
};

enum class End { kFront, kBack };

// Cuts off the first affix that fits.
bool MatchAffixTable(std::span<const Affix> table, NameRest& name, End end = End::kBack) {
  // The first match ends the search, so an affix that another one ends with must come after that
  // longer one.
  for (const auto& [affix, style] : table) {
    if (end == End::kFront ? !name.text.starts_with(affix) : !name.text.ends_with(affix)) continue;
    // "Arial,Bold" has 10 characters and ",Bold" has 5, which leaves the first 5; "@SimSun" is cut
    // at the front and keeps the 6 after the "@".
    name.text = name.text.substr(end == End::kFront ? affix.size() : 0, name.text.size() - affix.size());
    name.style |= style;
    return true;
  }
  return false;
}

void DropSubsetTags(NameRest& name) {
  constexpr size_t kLetters = 6;
  // Tags can be stacked: "ABCDEF+GHIJKL+Arial" takes two rounds. The size is tested first because
  // the seventh character is read next; a name that is nothing but a tag ends up empty.
  while (name.text.size() > kLetters && name.text[kLetters] == '+' &&
         std::ranges::all_of(name.text.substr(0, kLetters), base::IsAsciiUpper)) {
    name.text.remove_prefix(kLetters + 1);
    name.style |= kSubset;
  }
}

std::string_view WithoutTrailing(std::string_view text, std::string_view characters) {
  // If the text holds nothing but these characters, npos + 1 wraps to 0 and the result is empty.
  return text.substr(0, text.find_last_not_of(characters) + 1);
}

// "SimSun12345" and "SimSun+ZABCDE-7" are both "SimSun".
std::string_view WithoutSerialNumbers(std::string_view text) {
  constexpr std::string_view kDigits = "0123456789";
  constexpr size_t kShortestSerial = 5;
  constexpr size_t kTagLength = std::string_view("+ZABCDE-").size();

  const std::string_view stem = WithoutTrailing(text, kDigits);
  // Five digits or more are a serial number; fewer may belong to the name, so "Univers55" stays
  // whole.
  if (text.size() - stem.size() >= kShortestSerial) return stem;
  // The tag counts only with digits after its last hyphen, and only if the stem is long enough to
  // hold its 8 characters.
  if (stem.size() == text.size() || stem.size() < kTagLength || !stem.ends_with('-')) return text;
  const size_t tag = stem.size() - kTagLength;
  // "SimSun+ZABCDE-7" has a stem of 14 characters, so the tag starts at 6 and "SimSun" is left. Of
  // the letters only the "Z" is checked.
  return stem.substr(tag).starts_with("+Z") ? stem.substr(0, tag) : text;
}

// "MS-" comes back as "MS" in front and "-MT" as "MT" behind, so "Arial-MT" becomes "ArialMT".
std::string WithMakersMarks(const NameRest& name) {
  std::string family(name.text);
  for (const auto& [mark, bit] : kMakersBeginnings) {
    if (name.style & bit) family.insert(0, mark.substr(0, mark.size() - 1));
  }
  for (const auto& [mark, bit] : kMakersEndings) {
    if (name.style & bit) family += mark.substr(1);
  }
  return family;
}

// The name does not say which code page it is in; the one that makes it a font's name is taken.
CJXQ_ByteString CjkNameInUtf8(std::string_view name) {
  // The byte is taken as unsigned because char may be signed, and then bytes from 0x80 on would be
  // negative and pass for ASCII.
  const bool is_ascii = std::ranges::all_of(name, [](unsigned char byte) { return byte < 0x80; });
  // Being valid UTF-8 is not enough, since bytes of another code page can happen to be valid too;
  // the name must also end like a font's.
  if (is_ascii || (base::IsValidUtf8(name) && EndsWithCjkFontWord(name))) return CJXQ_ByteString(name);
  // The same bytes can be decoded in several code pages, so the order decides: the first one that
  // yields a font word wins.
  for (const int code_page :
       {base::kGbkCodePage, base::kBig5CodePage, base::kKoreanCodePage, base::kShiftJisCodePage}) {
    CJXQ_ByteString decoded = CodePageDecode(code_page, name).UTF8Encode();
    if (EndsWithCjkFontWord(decoded)) return decoded;
  }
  // No code page fitted. The bytes go back unchanged, so the result need not be UTF-8.
  return CJXQ_ByteString(name);
}

}  // namespace

FontName ParseFontName(std::string_view full_name) {
  // The order matters: affixes are peeled off from the outside, as producers add them.
  NameRest name{full_name};
  DropSubsetTags(name);
  MatchAffixTable(kFileEndings, name);
  MatchAffixTable(kBeginnings, name, End::kFront);
  MatchAffixTable(kCommaStyles, name);
  MatchAffixTable(kUnderscoreStyles, name);
  // This weight stands outside the CMap: in "Arial-Identity-H-Bold" the "-Identity-H" is at the
  // end only after "-Bold" has gone.
  MatchAffixTable(kWeightsAfterCMap, name);
  // A name can carry two CMap endings; a third would stay.
  if (MatchAffixTable(kCMapEndings, name)) MatchAffixTable(kCMapEndings, name);
  MatchAffixTable(kEncodingEndings, name);
  name.text = WithoutSerialNumbers(name.text);
  MatchAffixTable(kVendorEndings, name);
  MatchAffixTable(kMakersBeginnings, name, End::kFront);
  MatchAffixTable(kMakersEndings, name);
  MatchAffixTable(kStyleEndings, name);
  MatchAffixTable(kLastEndings, name);
  // Earlier cuts can leave a separator bare at the end.
  name.text = WithoutTrailing(name.text, "-.");

  const std::string family = WithMakersMarks(name);
  // A name that starts with "FakeFont" gives an empty family, but keeps the style bits found on
  // the way.
  return {family.starts_with("FakeFont") ? CJXQ_ByteString() : CjkNameInUtf8(family),
          name.style & ~kMakersMarks};
}

FontName NormalizeFamilyName(std::string_view full_name) {
  FontName name = ParseFontName(full_name);
  std::string& family = name.family;
  // Without a comma or hyphen the search gives npos, and the minimum keeps the whole name. In
  // UTF-8 neither byte occurs inside a longer character, so none is split.
  family.resize(std::min(family.find_first_of(",-"), family.size()));
  std::erase(family, ' ');
  // These comparisons need the spaces gone and the name in UTF-8. "黑" is among the font words,
  // which lets a GBK spelling arrive here decoded.
  if (family == "微软雅黑") family = "MicrosoftYaHei";
  if (family == "NimbusRomNo9L") family = "NimbusRomanNo9L";
  return name;
}

FamilyClass FamilyClass::Of(std::string_view normalized_family) {
  // Finds the first name that is not less than the one sought, which may be a different family or
  // the end; hence both tests below. The match is exact, including case. For kUnknown all the
  // yes-or-no questions of FamilyClass answer false.
  const Family* found = std::ranges::lower_bound(kFamilies, normalized_family, {}, &Family::name);
  return FamilyClass(found != std::end(kFamilies) && found->name == normalized_family ? found->word
                                                                                      : kUnknown);
}

bool EndsWithCjkFontWord(std::string_view name) {
  return std::ranges::any_of(kCjkFontWords, [name](std::string_view word) { return name.ends_with(word); });
}

void RemoveSpaces(std::u16string& text) {
  std::erase_if(text, [](char16_t unit) { return IsSpaceChar(unit); });
}

void LowerCaseWithoutSpaces(std::u16string& text) {
  RemoveSpaces(text);
  std::ranges::transform(text, text.begin(), base::ToAsciiLower<char16_t>);
}

}  // namespace layout
