#pragma once

#include <optional>

#include "pdf/core/objects/fwd.h"

// A tree of values by integer keys, such as the page labels. The root may be null.
class CJXQPDF_NumberTree {
 public:
  struct Entry {
    int key = 0;
    CJXQPDF_Object* value = nullptr;  // resolved; null if that fails
  };

  explicit CJXQPDF_NumberTree(const CJXQPDF_Dictionary* root) : root_(root) {}

  CJXQPDF_Object* LookupValue(int key) const;
  // The entry with this key, or else with the nearest lower one.
  std::optional<Entry> LookupAtOrBelow(int key) const;

 private:
  const CJXQPDF_Dictionary* root_;
};
