#pragma once

// The values of style declarations and of attributes, as HTML on a clipboard has them. What cannot be read
// says nothing; lengths are points, and a number without a known unit counts pixels.

#include <optional>
#include <string>
#include <string_view>

#include "base/css_values.h"
#include "editors/html_paste/html_items.h"

namespace editors {

using base::CleanFontFamily;
using base::Declarations;
using base::IsBoldWeight;
using base::ParseColor;
using base::ReadNumber;
using base::TrimBlanks;

// A colour, as ParseColor reads it, for what lies behind text: white paper is no colour there.
std::optional<uint32_t> ParseBackground(std::string_view value);
float ParseFontSize(std::string_view value, float parent_size);
std::optional<float> FontSizeOfNumber(std::string_view value);  // of <font size="1"> to "7"
// A share of the page, as in "50%", is negative: minus the width that it allows at most.
float LengthToPoints(std::string_view value, float page_width);
HtmlHAlign ParseHAlign(std::string_view value);
HtmlVAlign ParseVAlign(std::string_view value);
HtmlParaAlign ParseParaAlign(std::string_view value);
HtmlTextTransform ParseTextTransform(std::string_view value);
std::u16string ApplyTextTransform(std::u16string text, HtmlTextTransform transform);

// Reads "1px solid #808080", in any order. False for "none", and the border is as it was.
bool ParseBorder(std::string_view value, HtmlBorder& border);

}  // namespace editors
