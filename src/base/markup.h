#pragma once

// Text for HTML and XML.

#include <string>
#include <string_view>

// Prepares text for element content and for attribute values in quotes of either kind. Control characters,
// which no document may contain, are left out.
std::u16string EscapeMarkup(std::u16string_view text);
std::string EscapeMarkup(std::string_view utf8);
