#pragma once

#include <cstdlib>
#include <ranges>

namespace test {

// The seeds of a test that makes random edits: 1 to `count`. Whoever looks for rarer faults sets the
// environment variable of this name to a greater count, and RANDOM_FROM to another first seed.
inline auto RandomSeeds(const char* variable, unsigned count) {
  const auto read = [](const char* name, unsigned otherwise) {
    const char* const text = std::getenv(name);
    return text ? static_cast<unsigned>(std::strtoul(text, nullptr, 10)) : otherwise;
  };
  const unsigned first = read("RANDOM_FROM", 1);
  return std::views::iota(first, first + read(variable, count));
}

}  // namespace test
