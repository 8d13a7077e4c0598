/*
 * Fits texts to masks in two ways. For display, ApplyMask walks the mask and draws characters from
 * the source, and FormatSpecial picks a mask by kind. For input, CheckAgainstMask tests a
 * committed value as a whole, or a typed change at the caret, where it rewrites the change and the
 * selection of the event so that the signs of the mask come along. SpecialKeystrokeMask supplies
 * bare digit masks for that input side. The two sides read some mask letters differently, so each
 * has its own matching function.
 */
#include "scripting/formats/masks.h"

#include <algorithm>
#include <iterator>

#include "base/ascii.h"

namespace scripting {
namespace {

constexpr size_t kDigitsWithAreaCode = 10;

bool FitsMask(char16_t c, char16_t mask) {
  // X ends up in the last branch and wants a letter or digit here, while MaskAcceptsChar lets X
  // take anything.
  return mask == u'9'   ? base::IsAsciiDigit(c)
         : mask == u'A' ? base::IsAsciiLetter(c)
                        : base::IsAsciiLetterOrDigit(c);
}

bool MaskAcceptsChar(char16_t c, char16_t mask) {
  switch (mask) {
    case u'9':
      return base::IsAsciiDigit(c);
    case u'A':
      return base::IsAsciiLetter(c);
    case u'O':
      return base::IsAsciiLetterOrDigit(c);
    case u'X':
      return true;
    default:
      return c == mask;
  }
}

bool IsMaskLetter(char16_t mask) {
  return std::u16string_view(u"9AOX").find(mask) != std::u16string_view::npos;
}

// Whether what is typed is meant as the sign that the mask has there. Any sign will do, but a letter or digit
// belongs behind it.
bool StandsForSign(char16_t typed, char16_t sign) {
  return !base::IsAsciiLetterOrDigit(typed) || base::ToAsciiLower(typed) == base::ToAsciiLower(sign);
}

// Some forms have notes for themselves in the place of a mask, such as "maxl:17".
bool IsLengthNote(std::u16string_view mask) {
  // A note such as "maxl:9" holds a 9, which would otherwise count as a mask letter and turn the
  // note into a real mask.
  constexpr std::u16string_view kStart = u"maxl:";
  return mask.starts_with(kStart) && std::ranges::all_of(mask.substr(kStart.size()), base::IsAsciiDigit);
}

}  // namespace

CJXQ_WideString ApplyMask(std::u16string_view mask, std::u16string_view source) {
  CJXQ_WideString result;
  char16_t (*change_case)(char16_t) = [](char16_t c) { return c; };
  size_t next = 0;
  for (const char16_t c : mask) {
    // The mask ends with the source, so no signs trail behind: "505" in "(999) 999-9999" gives
    // "(505".
    if (next >= source.size()) break;
    switch (c) {
      case u'?':
        result += change_case(source[next++]);
        break;
      case u'9':
      case u'A':
      case u'X':
        while (next < source.size() && !FitsMask(source[next], c)) ++next;
        if (next < source.size()) result += change_case(source[next++]);
        break;
      case u'*':
        std::ranges::transform(source.substr(next), std::back_inserter(result), change_case);
        next = source.size() - 1;
        break;
      case u'<':
        change_case = &base::ToAsciiLower<char16_t>;
        break;
      case u'>':
        change_case = &base::ToAsciiUpper<char16_t>;
        break;
      case u'=':
      case u'\\':
        break;
      default:
        result += c;
    }
  }
  return result;
}

CJXQ_WideString FormatSpecial(int kind, std::u16string_view value) {
  constexpr std::u16string_view kMasks[] = {u"99999", u"99999-9999", u"999-9999", u"999-99-9999"};
  if (kind < 0 || kind >= std::ssize(kMasks)) return {};
  // "505-555-0142" has ten digits and becomes "(505) 555-0142"; "5550142" has seven and becomes
  // "555-0142".
  const bool has_area_code = kind == 2 && std::ranges::count_if(value, [](char16_t c) {
                                            return base::IsAsciiDigit(c);
                                          }) >= std::ptrdiff_t{kDigitsWithAreaCode};
  return ApplyMask(has_area_code ? u"(999) 999-9999" : kMasks[kind], value);
}

std::u16string_view SpecialKeystrokeMask(int kind, size_t length) {
  constexpr size_t kDigitsWithoutAreaCode = 7;
  constexpr std::u16string_view kMasks[] = {u"99999", u"999999999", u"9999999999", u"999999999"};
  // An unknown kind gives an empty mask, which CheckAgainstMask accepts without looking at the
  // text.
  if (kind < 0 || kind >= std::ssize(kMasks)) return {};
  return kMasks[kind].substr(
      0, kind == 2 && length <= kDigitsWithoutAreaCode ? kDigitsWithoutAreaCode : kDigitsWithAreaCode);
}

MaskAnswer CheckAgainstMask(CPDFSDK_FieldActionData& event, std::u16string_view mask) {
  if (std::ranges::none_of(mask, IsMaskLetter) || IsLengthNote(mask) ||
      (event.will_commit ? event.value : event.change).empty())
    return MaskAnswer::Accepted;
  if (event.will_commit) {
    // A committed value must fill the whole mask, as the comparison also fails when the lengths
    // differ.
    return std::ranges::equal(event.value, mask, MaskAcceptsChar) ? MaskAnswer::Accepted
                                                                  : MaskAnswer::Invalid;
  }

  const std::ptrdiff_t selected = std::ptrdiff_t{event.selection_end} - event.selection_start;
  const size_t start = static_cast<size_t>(std::max(event.selection_start, 0));
  if (std::ssize(event.value) + std::ssize(event.change) - selected > std::ssize(mask) ||
      start + event.change.size() > mask.size()) {
    return MaskAnswer::TooLong;
  }
  CJXQ_WideString change;
  for (const char16_t typed : event.change) {
    // Evaluated anew at each use, because `change` grows; 0 means that the mask is used up.
    const auto next = [&] {
      return start + change.size() < mask.size() ? mask[start + change.size()] : u'\0';
    };
    while (next() && !IsMaskLetter(next()) && !StandsForSign(typed, next())) change += next();
    if (!next()) return MaskAnswer::TooLong;
    // With the mask "999-9999" and the caret behind "555", typing "0" gives the change "-0", and
    // typing "." gives "-".
    const char16_t written = IsMaskLetter(next()) ? typed : next();
    if (!MaskAcceptsChar(written, next())) return MaskAnswer::Refused;
    change += written;
  }
  // Signs that stand behind the caret already are not written twice.
  int end = std::max(event.selection_end, event.selection_start);
  // With "555-" and the caret at 3, typing "1" makes the change "-1". The replaced range then
  // grows over the old "-", and the result is "555-1".
  for (size_t i = 0; i < change.size() && end >= 0 && end < std::ssize(event.value); ++i) {
    const char16_t sign = mask[start + i];
    if (!IsMaskLetter(sign) && event.value[end] == sign) ++end;
  }
  if (std::ssize(event.value) + std::ssize(change) - (end - event.selection_start) > std::ssize(mask))
    return MaskAnswer::TooLong;
  // The event is written only from here on, so any answer but Accepted leaves it as it was.
  event.selection_end = end;
  event.change = change;
  return MaskAnswer::Accepted;
}

}  // namespace scripting
