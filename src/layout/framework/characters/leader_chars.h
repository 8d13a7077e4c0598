#pragma once

// The characters of which leaders, and rules set as text, are made.

#include <algorithm>
#include <string_view>

namespace layout {

// Both ascend.
inline constexpr std::u32string_view kDotLeaders =
    U".\u00B7\u02D9\u0387\u16EB\u2022\u2024\u2025\u2026\u2027\u2219\u22C5\u2504\u2505\u2508\u2509\u25CF\u2E31"
    U"\u2E33\u30FB\uA78F\uFBB2\uFBB3\uFE52\uFF0E\uFF65";
inline constexpr std::u32string_view kDashLeaders =
    U"-_|\u06D4\u2010\u2011\u2012\u2013\u2014\u2015\u2043\u2500\u2501\u2502\u2503\u2506\u2507\u250A\u250B"
    U"\u4E00\uFF3F\uFF5C";

// Returns 0 for an index outside the list.
constexpr char32_t GetDotLeaderChar(int index) {
  return index >= 0 && index < std::ssize(kDotLeaders) ? kDotLeaders[index] : 0;
}

constexpr bool IsDotLeaderChar(char32_t c) { return std::ranges::binary_search(kDotLeaders, c); }
constexpr bool IsDashLeaderChar(char32_t c) { return std::ranges::binary_search(kDashLeaders, c); }
constexpr bool IsLeaderChar(char32_t c) { return IsDotLeaderChar(c) || IsDashLeaderChar(c); }

}  // namespace layout
