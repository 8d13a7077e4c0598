#pragma once

// The XObjects and shadings that content may have shown before it was written anew. They stay in the
// resources, so that the change can be undone; a saved file has those that some content still names.
// Reached as `document.GetService<pdf::ReplacedContent>()`.

#include <cstdint>
#include <unordered_set>

#include "pdf/core/objects/fwd.h"

namespace pdf {

// The keys of "Resources" that hold what is painted.
inline constexpr const char* kPaintedResources[] = {"XObject", "Shading"};

class ReplacedContent {
 public:
  void AddResources(const CJXQPDF_Dictionary* resources);
  const std::unordered_set<uint32_t>& GetNumbers() const { return numbers_; }

 private:
  std::unordered_set<uint32_t> numbers_;
};

}  // namespace pdf
