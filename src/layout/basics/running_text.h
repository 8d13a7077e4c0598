#pragma once

// Is it running text? What the lengths of its lines tell, which each rule measures in its own way.

#include <algorithm>
#include <span>

namespace layout {

// Returns whether several lines, and most of them, are nearly as long as the text is wide.
inline bool IsRunningText(std::span<const float> lengths, float width) {
  constexpr float kFull = 0.75f;
  constexpr int kFewLines = 3;
  const auto full = std::ranges::count_if(lengths, [=](float length) { return length >= kFull * width; });
  return full > kFewLines && 2 * full > std::ssize(lengths);
}

// Returns whether rows leave less white between their texts than those of a table do. `length` is that of all
// texts together.
constexpr bool FillRowsAsText(float length, float width, int rows) {
  constexpr float kMostOfTable = 0.75f;
  return length > kMostOfTable * width * static_cast<float>(rows);
}

// Notes in the margin are smaller than the text beside them, and at most half as wide.
inline constexpr float kSizeOfMarginNotes = 0.92f, kWidthOfMarginNotes = 0.5f;

}  // namespace layout
