#pragma once

// Large first letters that hang down beside the first lines of their paragraph. Their line is as high as its
// other text.

#include <span>

#include "pdf/edit/text/section.h"

namespace pdf {

struct FirstLetter {
  float size;
  float depth;  // of its baseline, below any height that all of them share
  bool is_blank;
};

// Returns the first letter that stands beside a drop cap, which may have a quotation mark before it, or 0 if
// the text has none.
int FindTextBesideDropCap(std::span<const FirstLetter> letters);
int FindTextBesideDropCap(const CSection& section);

}  // namespace pdf
