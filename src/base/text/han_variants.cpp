/*
 * Answers both questions from one constant table by binary search, so its entries must be sorted
 * by `simplified`.
 */
#include "base/text/han_variants.h"

#include <algorithm>

namespace base {
namespace {

constexpr HanVariant kHanVariants[] = {
#include "base/text/han_variants.inc"
};

}  // namespace

std::span<const HanVariant> CollectVariantEntries(char32_t simplified) {
  const auto found = std::ranges::equal_range(kHanVariants, simplified, {},
                                              [](const HanVariant& v) -> char32_t { return v.simplified; });
  return {found.begin(), found.end()};
}

bool IsVariantPair(char32_t a, char32_t b) {
  std::span<const HanVariant> entries = CollectVariantEntries(a);
  // `a` may be the traditional form, which need not have entries of its own; without entries for
  // either, the answer is no.
  if (entries.empty()) entries = CollectVariantEntries(b);
  return std::ranges::any_of(entries, [=](const HanVariant& v) {
    return (v.simplified == a || v.traditional == a) && (v.simplified == b || v.traditional == b);
  });
}

}  // namespace base
