/*
 * Converts between the Thai that fonts and their maps contain and the standard spelling. One
 * function looks up single shifted forms in a table; the other two join or split SARA AM by
 * walking back over the marks that stand above the last consonant. They are inverses for a
 * NIKHAHIT placed directly after the consonant.
 */
#include "pdf/font/fonts/thai_forms.h"

#include <algorithm>

namespace {

constexpr char16_t kSaraAa = 0x0E32;
constexpr char16_t kSaraAm = 0x0E33;
constexpr char16_t kNikhahit = 0x0E4D;

struct ThaiForms {
  char16_t standard;
  char16_t shifted[9];  // where fonts keep its lowered, left-shifted or tailless glyphs
};

constexpr ThaiForms kThaiForms[] = {
    {0x0E0D, {0x0E60, 0xF70F}},
    {0x0E10, {0x0E63, 0xF700}},
    {0x0E31, {0x0E61, 0xF710, 0xF884}},
    {0x0E34, {0x0E64, 0xF701, 0xF885}},
    {0x0E35, {0x0E65, 0xF702, 0xF886}},
    {0x0E36, {0x0E66, 0xF703, 0xF887}},
    {0x0E37, {0x0E67, 0xF704, 0xF788}},
    {0x0E38, {0x0E3C, 0xF718}},
    {0x0E39, {0x0E3D, 0xF719}},
    {0x0E3A, {0x0E3E, 0xF71A}},
    {0x0E47, {0x0E68, 0x0E6F, 0x0E76, 0xF712, 0xF889}},
    {0x0E48, {0x0E69, 0x0E70, 0x0E77, 0xF705, 0xF70A, 0xF713, 0xF88A, 0xF88B, 0xF88C}},
    {0x0E49, {0x0E6A, 0x0E71, 0x0E78, 0xF706, 0xF70B, 0xF714, 0xF88D, 0xF88E, 0xF88F}},
    {0x0E4A, {0x0E6B, 0x0E72, 0x0E79, 0xF707, 0xF70C, 0xF715, 0xF890, 0xF891, 0xF892}},
    {0x0E4B, {0x0E6C, 0x0E73, 0x0E7A, 0xF708, 0xF70D, 0xF716, 0xF893, 0xF894, 0xF895}},
    {0x0E4C, {0x0E6D, 0x0E74, 0x0E7B, 0xF709, 0xF70E, 0xF717, 0xF896, 0xF897, 0xF898}},
    {0x0E4D, {0x0E6E, 0x0E75, 0x0E7C, 0xF711, 0xF899}},
};

bool StandsAbove(char16_t unit) { return IsThaiCombiningChar(unit) && !IsThaiBelowVowel(unit); }

}  // namespace

char16_t NormalizeThaiPresentationForm(char16_t unit) {
  // Besides saving the search, this keeps unit 0 from matching the zeros that pad the shorter rows
  // of the table.
  if (!IsThaiBlockChar(unit) && !IsPrivateUseChar(unit)) return unit;
  for (const ThaiForms& forms : kThaiForms) {
    if (std::ranges::find(forms.shifted, unit) != std::end(forms.shifted)) return forms.standard;
  }
  return unit;
}

std::u16string ComposeThaiSaraAm(std::u16string_view text, std::vector<size_t>* places) {
  std::u16string result;
  for (size_t i = 0; i < text.size(); ++i) {
    // Only the marks directly before SARA AA are searched, so a NIKHAHIT on an earlier letter is
    // left alone. For 0E19 0E4D 0E49 0E32 the result is 0E19 0E49 0E33, with places 0, 2, 3.
    const auto marks = text[i] == kSaraAa
                           ? std::find_if_not(result.rbegin(), result.rend(), StandsAbove).base()
                           : result.end();
    const auto nikhahit = std::find(marks, result.end(), kNikhahit);
    const bool is_sara_am = nikhahit != result.end();
    if (is_sara_am) {
      // Runs before the erasure below, which invalidates the iterator. The index fits only if
      // `places` was empty at the call, as it isn't cleared here.
      if (places) places->erase(places->begin() + (nikhahit - result.begin()));
      result.erase(nikhahit);
    }
    result += is_sara_am ? kSaraAm : text[i];
    if (places) places->push_back(i);
  }
  return result;
}

CJXQ_WideString DecomposeThaiSaraAm(std::u16string_view text) {
  CJXQ_WideString result;
  for (const char16_t unit : text) {
    if (unit != kSaraAm) {
      result += unit;
      continue;
    }
    // Turns 0E19 0E49 0E33 into 0E19 0E4D 0E49 0E32. A vowel below the line ends the walk back, so
    // the NIKHAHIT goes after it.
    result.insert(std::find_if_not(result.rbegin(), result.rend(), StandsAbove).base(), kNikhahit);
    result += kSaraAa;
  }
  return result;
}
