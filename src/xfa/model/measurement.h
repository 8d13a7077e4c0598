#pragma once

#include <optional>

#include "base/wide_string.h"

// Percent and em depend on what they are measured against, so they convert to nothing else.
enum class XfaUnit : int {
  kNone = 0,
  kPercent = 1,
  kAngle = 2,
  kEm = 3,
  kPoint = 4,
  kInch = 5,
  kPica = 6,
  kCentimetre = 7,
  kMillimetre = 8,
  kMillipoint = 9
};

// Returns the unit of a suffix as "mm", exactly; kNone for any other.
XfaUnit XfaGetMeasurementUnit(CJXQ_WideView suffix);

// A number with its unit, as in "12.7mm".
struct XfaMeasurement {
  float value = 0;
  XfaUnit unit = XfaUnit::kNone;

  bool operator==(const XfaMeasurement&) const = default;

  // A number and its suffix, without a blank between them. Whatever else follows the number gives kNone.
  static XfaMeasurement Parse(CJXQ_WideView text);
  CJXQ_WideString ToText() const;

  // Returns nothing unless both are lengths, or the unit is the same.
  std::optional<float> ConvertTo(XfaUnit target) const;
  float ToPoints() const { return ConvertTo(XfaUnit::kPoint).value_or(0.0f); }
};
