#pragma once

#include <cstdint>
#include <string_view>

// The character collection that gives CIDs their meaning.
enum class CIDCharset : uint8_t { kUnknown = 0, kGB1 = 1, kCNS1 = 2, kJapan1 = 3, kKorea1 = 4, kUnicode = 5 };

namespace pdf {
// The "Ordering" of each collection, by CIDCharset.
inline constexpr std::string_view kOrderings[] = {"", "GB1", "CNS1", "Japan1", "Korea1", "UCS"};
}  // namespace pdf

constexpr CIDCharset CharsetFromOrdering(std::string_view ordering) {
  for (size_t i = 0; i < std::size(pdf::kOrderings); ++i) {
    if (pdf::kOrderings[i] == ordering) return static_cast<CIDCharset>(i);
  }
  return CIDCharset::kUnknown;
}
