#pragma once

#include <algorithm>
#include <optional>
#include <vector>

namespace editors {

// The pages that get a watermark, a background, or headers and footers.
struct PageRange {
  std::optional<int> first_number{}, last_number{};  // counted from 1
  bool odd_pages = true;
  bool even_pages = true;
  std::vector<int> indices{};  // counted from 0; if there are any, they alone decide
};

}  // namespace editors

inline bool PageRangeContains(const editors::PageRange& range, int page_index) {
  if (!range.indices.empty()) return std::ranges::count(range.indices, page_index) > 0;
  const int number = page_index + 1;
  if (number < range.first_number.value_or(number) || number > range.last_number.value_or(number))
    return false;
  return number % 2 != 0 ? range.odd_pages : range.even_pages;
}
