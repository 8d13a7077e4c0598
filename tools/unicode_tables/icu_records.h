#pragma once

// A character's record as ICU knows it, in our numbering. The generator stores these; a test checks
// that the stored tables give them back.

#include <unicode/uchar.h>

#include <array>
#include <map>
#include <sstream>
#include <string>

namespace unicode_tables {

// The values of a property in the order of our numbers.
inline constexpr char kCategories[] =
    "Cc Cf Cn Co Cs Ll Lm Lo Lt Lu Mc Me Mn Nd Nl No Pc Pd Pe Pf Pi Po Ps Sc Sk Sm So Zl Zp Zs";
inline constexpr char kBidiClasses[] =
    "L LRE LRO R AL RLE RLO PDF EN ES ET AN CS NSM BN B S WS ON LRI RLI FSI PDI";
inline constexpr char kWidths[] = "F H W Na A N";
inline constexpr char kScripts[] =
    "Common Latin Greek Cyrillic Armenian Hebrew Arabic Syriac Thaana Devanagari Bengali Gurmukhi "
    "Gujarati Oriya Tamil Telugu Kannada Malayalam Sinhala Thai Lao Tibetan Myanmar Georgian Hangul "
    "Ethiopic Cherokee Canadian_Aboriginal Ogham Runic Khmer Mongolian Hiragana Katakana Bopomofo Han Yi "
    "Old_Italic Gothic Deseret Inherited Tagalog Hanunoo Buhid Tagbanwa Limbu Tai_Le Linear_B Ugaritic "
    "Shavian Osmanya Cypriot Braille Buginese Coptic New_Tai_Lue Glagolitic Tifinagh Syloti_Nagri "
    "Old_Persian Kharoshthi Balinese Cuneiform Phoenician Phags_Pa Nko Sundanese Lepcha Ol_Chiki Vai "
    "Saurashtra Kayah_Li Rejang Lycian Carian Lydian Cham Tai_Tham Tai_Viet Avestan Egyptian_Hieroglyphs "
    "Samaritan Lisu Bamum Javanese Meetei_Mayek Imperial_Aramaic Old_South_Arabian Inscriptional_Parthian "
    "Inscriptional_Pahlavi Old_Turkic Kaithi Batak Brahmi Mandaic Chakma Meroitic_Cursive "
    "Meroitic_Hieroglyphs Miao Sharada Sora_Sompeng Takri Unknown Bassa_Vah Caucasian_Albanian Duployan "
    "Elbasan Grantha Khojki Khudawadi Linear_A Mahajani Manichaean Mende_Kikakui Modi Mro Nabataean "
    "Old_North_Arabian Old_Permic Pahawh_Hmong Palmyrene Pau_Cin_Hau Psalter_Pahlavi Siddham Tirhuta "
    "Warang_Citi Ahom Anatolian_Hieroglyphs Hatran Multani Old_Hungarian SignWriting Adlam Bhaiksuki "
    "Marchen Newa Osage Tangut Masaram_Gondi Nushu Soyombo Zanabazar_Square Dogra Gunjala_Gondi "
    "Hanifi_Rohingya Makasar Medefaidrin Old_Sogdian Sogdian Elymaic Nandinagari Nyiakeng_Puachue_Hmong "
    "Wancho ";

template <UProperty kProperty>
int OurNumber(const char* names, char32_t c) {
  static const std::map<int, int> numbers = [names] {
    std::map<int, int> numbers;
    std::istringstream words(names);
    for (std::string name; words >> name;)
      numbers.emplace(u_getPropertyValueEnum(kProperty, name.c_str()), numbers.size());
    return numbers;
  }();
  return numbers.at(u_getIntPropertyValue(c, kProperty));
}

// The layout rules were tuned with Unicode 12.0: what came later reads as unassigned.
inline bool IsInUnicode12(char32_t c) {
  UVersionInfo age;
  u_charAge(c, age);
  return u_isdefined(c) && (age[0] < 12 || (age[0] == 12 && age[1] == 0));
}

// Category, combining class, bidirectional class, East Asian width, script.
inline std::array<int, 5> RecordFromIcu(char32_t c) {
  if (!IsInUnicode12(c)) return {2, 0, 18, 5, 102};  // Cn, ON, N, Unknown
  return {OurNumber<UCHAR_GENERAL_CATEGORY>(kCategories, c), u_getCombiningClass(c),
          OurNumber<UCHAR_BIDI_CLASS>(kBidiClasses, c), OurNumber<UCHAR_EAST_ASIAN_WIDTH>(kWidths, c),
          OurNumber<UCHAR_SCRIPT>(kScripts, c)};
}

}  // namespace unicode_tables
