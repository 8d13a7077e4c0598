#pragma once

#include <string>
#include <string_view>

std::string Base64Encode(std::string_view bytes);

// Passes over everything that is no digit of Base64, and ends at the first "=".
std::string Base64Decode(std::string_view text);
