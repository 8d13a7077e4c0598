/*
 * Reads measurements such as "12.7mm", writes them back and converts between units, all by one
 * table of suffixes. Lengths convert by way of points, and a unit with 0 points there is no
 * length.
 */
#include "xfa/model/measurement.h"

#include <algorithm>
#include <iterator>

#include "base/number_text.h"

namespace {

struct Unit {
  CJXQ_WideView suffix;
  XfaUnit unit;
  double points;  // 0 if it is no length
};

// The factors have single precision, as the forms that were made with them.
constexpr Unit kUnits[] = {{u"mm", XfaUnit::kMillimetre, 2.8346457f},
                           {u"pt", XfaUnit::kPoint, 1},
                           {u"in", XfaUnit::kInch, 72},
                           {u"cm", XfaUnit::kCentimetre, 28.346457f},
                           {u"pc", XfaUnit::kPica, 12},
                           {u"mp", XfaUnit::kMillipoint, 0.001f},
                           {u"em", XfaUnit::kEm, 0},
                           {u"%", XfaUnit::kPercent, 0}};

const Unit* FindUnit(XfaUnit unit) {
  const Unit* found = std::ranges::find(kUnits, unit, &Unit::unit);
  return found == std::end(kUnits) ? nullptr : found;
}

}  // namespace

XfaUnit XfaGetMeasurementUnit(CJXQ_WideView suffix) {
  const Unit* found = std::ranges::find(kUnits, suffix, &Unit::suffix);
  return found == std::end(kUnits) ? XfaUnit::kNone : found->unit;
}

XfaMeasurement XfaMeasurement::Parse(CJXQ_WideView text) {
  if (text.starts_with(u'=')) text.remove_prefix(1);
  if (text.empty()) return {};
  size_t used = 0;
  const float value = WideStringToFloat(text, &used);
  // The rest must equal a suffix exactly, so "5mmx" keeps its 5 but has no unit. The minimum keeps
  // the start within the text.
  return {value, XfaGetMeasurementUnit(text.substr(std::min(used, text.size())))};
}

CJXQ_WideString XfaMeasurement::ToText() const {
  CJXQ_WideString text = CJXQ_WideString::Format(u"%.8g", value);
  // A unit that is not in the table, such as kAngle, leaves the number alone.
  if (const Unit* known = FindUnit(unit)) text += known->suffix;
  return text;
}

std::optional<float> XfaMeasurement::ConvertTo(XfaUnit target) const {
  // Comes first so that percent, em and plain numbers still convert to themselves.
  if (unit == target) return value;
  const Unit* from = FindUnit(unit);
  const Unit* to = FindUnit(target);
  if (!from || !to || from->points == 0 || to->points == 0) return std::nullopt;
  // 2in are 2 * 72 = 144 points, and 144 / 28.346457 gives about 5.08cm.
  const float points = static_cast<float>(value * from->points);
  return static_cast<float>(points / to->points);
}
