#pragma once

#include <optional>
#include <string>

namespace host {

// Asks at the terminal, without showing what is typed. Nothing without a terminal, or when the input ends.
// Ctrl-C and Ctrl-Z work as anywhere else.
std::optional<std::string> AskForPassword(const std::string& question);

}  // namespace host
