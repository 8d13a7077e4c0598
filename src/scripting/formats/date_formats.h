#pragma once

// Dates and times of a form: "11/23/2021" under "mm/dd/yyyy".

#include <optional>
#include <string_view>

#include "base/wide_string.h"
#include "scripting/formats/wall_time.h"

namespace scripting {

// The formats that forms name by a number. Other numbers stand for the first.
std::u16string_view BuiltInDateFormat(int number);
std::u16string_view BuiltInTimeFormat(int number);

// Returns nothing if the value is no date. What the format does not say is as `now`, and so is an empty
// value. A value that does not fit the format may still be a date in one of the usual orders.
std::optional<WallTime> ParseDateWithFormat(std::u16string_view value, std::u16string_view format,
                                            WallTime now);

// "Tue Aug 11 14:24:16 GMT+0800 2009". Nothing for other texts.
std::optional<WallTime> ParseDateGmtText(std::u16string_view value);

CJXQ_WideString FormatDateWithFormat(WallTime time, std::u16string_view format);

// Formats for util.printd, which has its own format: "mmm d, yyyy h:MM tt", also with directives such as
// "%j". Empty if it has an unknown directive or becomes longer than 63 characters.
CJXQ_WideString PrintDate(WallTime time, std::u16string_view format);

}  // namespace scripting
