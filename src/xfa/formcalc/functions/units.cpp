// The functions of FormCalc that convert units of length.

#include <algorithm>

#include "base/ascii.h"
#include "xfa/formcalc/functions/groups.h"
#include "xfa/locale/canonical_value.h"

namespace {

using xfa::Value;

constexpr CJXQ_WideView kSpaces = u" \t\n\v\f\r";

std::u16string Lower(CJXQ_WideView text) {
  std::u16string lower(text);
  std::ranges::transform(lower, lower.begin(), base::ToAsciiLower<char16_t>);
  return lower;
}

CJXQ_WideView SkipAny(CJXQ_WideView text, CJXQ_WideView set) {
  // When the whole text consists of characters of the set, find_first_not_of gives npos. The clamp
  // turns that into an empty view, where substr would throw.
  return text.substr(std::min(text.find_first_not_of(set), text.size()));
}

bool IsNumberPart(char16_t c) { return base::IsAsciiDigit(c) || c == '-' || c == '.'; }

// Inches unless the letters behind a number say otherwise. Only the first ones count: "5 cx" are centimetres.
Value UnitType(CJXQ_WideString measurement) {
  const std::u16string lower = Lower(measurement);
  // The view points into lower, so lower has to live as long as the loop below.
  const CJXQ_WideView text = SkipAny(lower, kSpaces);
  enum { kStart, kNumber, kBehindNumber, kOther } state = kStart;
  for (size_t i = 0; i < text.size(); ++i) {
    const char16_t c = text[i];
    // A unit letter counts only if another character follows that is no part of a number. "5 cm"
    // is settled at its 'c', while "5c" falls through to kOther and ends as inches.
    const bool may_be_unit = i + 1 < text.size() && state != kOther && !IsNumberPart(text[i + 1]);
    if (base::IsAsciiSpace(c)) {
      if (state != kNumber && state != kBehindNumber) return u"in";
      state = kBehindNumber;
    } else if (IsNumberPart(c)) {
      // A second number behind a gap, as in "5 3cm", ends the search with inches.
      if (state == kBehindNumber) return u"in";
      state = kNumber;
    } else if (may_be_unit && c == 'c') {
      return u"cm";
    } else if (may_be_unit && c == 'p') {
      return u"pt";
    } else if (may_be_unit && c == 'm') {
      // Millimeters and millipoints begin alike, so the text ahead decides: "mp" and "millip" mean
      // millipoints, and what else gets here is millimeters.
      return text[i + 1] == 'p' || text.substr(i).starts_with(u"millip") ? u"mp" : u"mm";
    } else if (c != 'm' || i + 1 == text.size()) {
      state = kOther;
    }
  }
  return u"in";
}

struct Unit {
  CJXQ_WideView name, long_name;
  double per_inch;
};
// Inches must stay first, since UnitValue falls back on kUnits[0]. A conversion divides by one
// per_inch and multiplies by the other: 36 pt in inches are 36 / 72 * 1 = 0.5.
constexpr Unit kUnits[] = {{u"in", u"inches", 1},
                           {u"cm", u"centimeters", 2.54},
                           {u"mm", u"millimeters", 25.4},
                           {u"pt", u"points", 72},
                           {u"mp", u"millipoints", 72000}};

// The word behind a number; `number_part` is what the number may consist of.
const Unit* UnitBehind(CJXQ_WideView text, CJXQ_WideView number_part) {
  text = SkipAny(SkipAny(SkipAny(text, kSpaces), number_part), kSpaces);
  const std::u16string name = Lower(text.substr(0, text.find(u' ')));
  const Unit* const unit =
      std::ranges::find_if(kUnits, [&](const Unit& u) { return name == u.name || name == u.long_name; });
  // A text that ends with its number leaves an empty name, which matches no unit and gives null.
  return unit == std::end(kUnits) ? nullptr : unit;
}

double LeadingNumber(CJXQ_WideView text) {
  text = SkipAny(text, kSpaces);
  // Takes the longest run of characters that a number can have and shortens it from the end until
  // it reads as something other than 0. In "3em" the run is "3e"; an 'e' cannot end a number, so
  // "3" is read.
  size_t size = std::min(text.find_first_not_of(u"+-0123456789.eE"), text.size());
  // "3em" has no exponent.
  for (; size > 0; --size) {
    const CJXQ_WideView number = text.substr(0, size);
    if (base::IsAsciiDigit(number.back()) || number.back() == '.') {
      const double value = NumberTextToDouble(number);
      if (value != 0) return value;
    }
  }
  return 0;
}

// In the unit of the text, or in another one; inches if that is unknown.
Value UnitValue(CJXQ_WideString measurement, std::optional<CJXQ_WideString> target) {
  const Unit* const from = UnitBehind(measurement, u"0123456789.-");
  // Without a known unit the result is 0, whatever number leads the text: "5" gives 0, not 5
  // inches.
  if (!from) return 0;
  const Unit* to = target ? UnitBehind(*target, u"0123456789.") : from;
  if (!to) to = &kUnits[0];
  const double value = LeadingNumber(measurement);
  // Both pointers lead into kUnits, so comparing them compares the units. An unchanged unit
  // returns the number as it was read, without rounding.
  return from == to ? value : xfa::RoundToSureDigits(value / from->per_inch * to->per_inch);
}

constexpr xfa::FormCalcFunction kUnitFunctions[] = {
    xfa::Call<UnitType>(u"UnitType"),
    xfa::WithSettings(xfa::Call<UnitValue>(u"UnitValue")),
};

}  // namespace

std::span<const xfa::FormCalcFunction> xfa::GetUnitFunctions() { return kUnitFunctions; }
