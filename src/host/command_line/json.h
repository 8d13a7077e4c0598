#pragma once

// Values as the verbs print them.

#include <string>
#include <string_view>

#include "base/geometry.h"

namespace host {

// The fewest digits that give the float back; JSON has no NaN or infinity, so those are 0.
std::string JsonNumber(float value);
std::string JsonString(std::u16string_view text);  // with its quotes
std::string JsonPoint(CJXQ_PointF point);          // [x, y]
std::string JsonBox(const CJXQ_FloatRect& box);    // [left, bottom, right, top]

// A further member of an object: `, "name": value`.
std::string JsonField(std::string_view name, std::string_view value);

}  // namespace host
