/*
 * Answers questions about font families from fixed tables, without looking at what is installed. A
 * name's key is searched for words that tell the design, while its family must equal a table row
 * to count as a standard font or to have look-alikes. Charsets go through one table of scripts,
 * which gives the families for Chinese, Japanese and Korean as well as a typical character.
 * Nothing here keeps state, and the lists returned hold views of string literals, so they stay
 * valid for the whole run.
 */
#include "pdf/font/faces/look_alikes.h"

#include <algorithm>
#include <array>

#include "base/ascii.h"

namespace pdf {
namespace {

using enum StandardFont;

// A word may stand anywhere in the key, so one that contains another must come before it:
// "monotype" precedes "mono", or "monotypecorsiva" would pass for a typewriter face. Likewise
// "sans" precedes "serif" because of names like "sansserif".
struct DesignWord {
  std::u16string_view word;
  Design design;
};

// The first word found decides: "DejaVu Sans Mono" is a typewriter face, "Century Gothic" has no serifs. The
// last ones are Korean in the encoding of old files, which no font tells.
constexpr DesignWord kDesignWords[] = {
    {u"monotype", Design::kSerif},    {u"mono", Design::kTypewriter}, {u"courier", Design::kTypewriter},
    {u"consol", Design::kTypewriter}, {u"sans", Design::kSans},       {u"gothic", Design::kSans},
    {u"arial", Design::kSans},        {u"helvetica", Design::kSans},  {u"verdana", Design::kSans},
    {u"tahoma", Design::kSans},       {u"calibri", Design::kSans},    {u"segoe", Design::kSans},
    {u"trebuchet", Design::kSans},    {u"myriad", Design::kSans},     {u"hei", Design::kSans},
    {u"goth", Design::kSans},         {u"kaku", Design::kSans},       {u"meiryo", Design::kSans},
    {u"gulim", Design::kSans},        {u"dotum", Design::kSans},      {u"黑", Design::kSans},
    {u"ゴシック", Design::kSans},     {u"고딕", Design::kSans},       {u"serif", Design::kSerif},
    {u"times", Design::kSerif},       {u"georgia", Design::kSerif},   {u"garamond", Design::kSerif},
    {u"cambria", Design::kSerif},     {u"minion", Design::kSerif},    {u"century", Design::kSerif},
    {u"mincho", Design::kSerif},      {u"ryumin", Design::kSerif},    {u"ming", Design::kSerif},
    {u"song", Design::kSerif},        {u"sung", Design::kSerif},      {u"simsun", Design::kSerif},
    {u"kai", Design::kSerif},         {u"batang", Design::kSerif},    {u"myeongjo", Design::kSerif},
    {u"宋", Design::kSerif},          {u"楷", Design::kSerif},        {u"明", Design::kSerif},
    {u"바탕", Design::kSerif},        {u"명조", Design::kSerif},      {u"°íµñ", Design::kSans},
    {u"¹ÙÅÁ", Design::kSerif},        {u"¸íÁ¶", Design::kSerif},
};

struct NamedStandardFamily {
  std::u16string_view key;
  StandardFamily family;
};

// Families must match in full here, unlike the design words, so "arialblack" finds no row. Rows
// that leave out the second value keep `office_design` false.
constexpr NamedStandardFamily kStandardFamilies[] = {
    {u"helvetica", {kHelvetica}},   {u"helv", {kHelvetica}},
    {u"arial", {kHelvetica, true}}, {u"times", {kTimesRoman}},
    {u"timesroman", {kTimesRoman}}, {u"timesnewroman", {kTimesRoman, true}},
    {u"courier", {kCourier}},       {u"courierstd", {kCourier}},
    {u"couriernew", {kCourier}},  // as thin as Courier, which its office look-alike is not
    {u"symbol", {kSymbol}},         {u"zapfdingbats", {kZapfDingbats}},
    {u"dingbats", {kZapfDingbats}},
};

// An unused second place stays an empty view, which LookAlikesOf takes as the end of the row.
struct LookAlike {
  std::u16string_view family;
  std::array<std::u16string_view, 2> others;
};

constexpr LookAlike kLookAlikes[] = {
    {u"helvetica", {u"nimbussans", u"liberationsans"}},
    {u"arial", {u"liberationsans", u"nimbussans"}},
    {u"times", {u"nimbusroman", u"liberationserif"}},
    {u"timesnewroman", {u"liberationserif", u"nimbusroman"}},
    {u"courier", {u"nimbusmonops", u"liberationmono"}},
    {u"couriernew", {u"nimbusmonops", u"liberationmono"}},
    {u"symbol", {u"standardsymbolsps"}},
    {u"zapfdingbats", {u"d050000l"}},
    {u"arialnarrow", {u"liberationsansnarrow", u"nimbussansnarrow"}},
    {u"avantgarde", {u"urwgothic"}},
    {u"centurygothic", {u"urwgothic"}},
    {u"americantypewriter", {u"urwbookman"}},
    {u"bookman", {u"urwbookman"}},
    {u"bookmanoldstyle", {u"urwbookman"}},
    {u"palatino", {u"p052"}},
    {u"palatinolinotype", {u"p052"}},
    {u"bookantiqua", {u"p052"}},
    {u"newcenturyschlbk", {u"c059"}},
    {u"centuryschoolbook", {u"c059"}},
    {u"century", {u"c059"}},
    {u"zapfchancery", {u"z003"}},
    {u"monotypecorsiva", {u"z003"}},
    {u"calibri", {u"carlito"}},
    {u"cambria", {u"caladea"}},
    {u"georgia", {u"gelasio"}},
    {u"verdana", {u"dejavusans"}},
    {u"wingdings", {u"dejavusans"}},  // see WingdingsLookAlike
};

struct Script {
  FontCharset charset;
  char32_t typical_character;
  std::u16string_view sans = {};  // the families of the CJK scripts
  std::u16string_view serif = {};
};

// Only the Chinese, Japanese and Korean rows name families. IsCjk tells them by that, so giving
// another script a family here would make it count as CJK.
constexpr Script kScripts[] = {
    {FontCharset::kGb2312, U'们', u"notosanscjksc", u"notoserifcjksc"},
    {FontCharset::kBig5, U'們', u"notosanscjktc", u"notoserifcjktc"},
    {FontCharset::kShiftJis, U'あ', u"notosanscjkjp", u"notoserifcjkjp"},
    {FontCharset::kHangul, U'가', u"notosanscjkkr", u"notoserifcjkkr"},
    {FontCharset::kGreek, U'ά'},
    {FontCharset::kTurkish, U'ğ'},
    {FontCharset::kVietnamese, U'ơ'},
    {FontCharset::kHebrew, 0x05D0},
    {FontCharset::kArabic, 0x0627},
    {FontCharset::kBaltic, U'ė'},
    {FontCharset::kCyrillic, U'ж'},
    {FontCharset::kThai, U'ก'},
    {FontCharset::kEastEuropean, U'ř'},
};

const Script* ScriptOf(FontCharset charset) {
  const Script* script = std::ranges::find(kScripts, charset, &Script::charset);
  return script == std::end(kScripts) ? nullptr : script;
}

bool IsNarrow(std::u16string_view key) {
  return base::Contains(key, u"narrow") || base::Contains(key, u"condensed");
}

}  // namespace

Design GuessDesign(std::u16string_view key, uint32_t flags) {
  for (const auto& [word, design] : kDesignWords) {
    if (base::Contains(key, word)) return design;
  }
  // No word was found, so the flags decide. Fixed pitch wins over the serif flag, and with neither
  // the design is sans.
  if (flags & font_flag::kFixedPitch) return Design::kTypewriter;
  return flags & font_flag::kSerif ? Design::kSerif : Design::kSans;
}

std::optional<StandardFamily> StandardFamilyOf(const FaceName& name) {
  const auto* named = std::ranges::find(kStandardFamilies, name.family, &NamedStandardFamily::key);
  // The family can be plain "arial" while the key still says narrow. Such a face is refused, since
  // the standard fonts have normal widths.
  if (named == std::end(kStandardFamilies) || IsNarrow(name.key)) return std::nullopt;
  return named->family;
}

std::vector<std::u16string_view> LookAlikesOf(const FaceName& name) {
  // Zero flags leave the decision to the name: an unknown condensed face counts as sans and gets
  // the row of Arial Narrow, while "timescondensed" is serif and is looked up by its own family.
  const bool is_narrow_sans = IsNarrow(name.key) && GuessDesign(name.key, 0) == Design::kSans;
  const std::u16string_view family = is_narrow_sans ? u"arialnarrow" : std::u16string_view(name.family);
  const LookAlike* row = std::ranges::find(kLookAlikes, family, &LookAlike::family);
  if (row == std::end(kLookAlikes)) return {};
  // Stops at the first empty place: "calibri" gives one family, "arial" gives two.
  return {row->others.begin(), std::ranges::find(row->others, std::u16string_view())};
}

std::vector<std::u16string_view> CjkFamiliesFor(FontCharset charset, Design design) {
  const Script* script = ScriptOf(charset);
  if (!script) return {};
  // The other design follows as a second choice, and typewriter faces take the sans order. Ask
  // IsCjk first: a charset like Greek has a row without families and would give two empty names.
  if (design == Design::kSerif) return {script->serif, script->sans};
  return {script->sans, script->serif};
}

// Each list starts with the closest design and ends with a CJK family, for characters that the
// ones before it lack.
std::vector<std::u16string_view> BroadFamiliesFor(Design design) {
  switch (design) {
    case Design::kSerif:
      return {u"liberationserif", u"dejavuserif", u"dejavusans", u"notoserifcjksc"};
    case Design::kTypewriter:
      return {u"liberationmono", u"dejavusansmono", u"dejavusans", u"notosanscjksc"};
    case Design::kSans:
      break;
  }
  return {u"liberationsans", u"dejavusans", u"notosanscjksc"};
}

bool IsCjk(FontCharset charset) {
  const Script* script = ScriptOf(charset);
  return script && !script->sans.empty();
}

std::optional<char32_t> TypicalCharacterOf(FontCharset charset) {
  const Script* script = ScriptOf(charset);
  if (!script) return std::nullopt;
  return script->typical_character;
}

}  // namespace pdf
