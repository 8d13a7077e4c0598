#pragma once

// The list of generators, in the order in which they are tried.

#include <span>
#include <string_view>

#include "layout/generators/cascade.h"

namespace layout {

enum class Worth : uint8_t {
  kSkip,
  kLookFiner,  // undecided: the generator looks at a finer picture first
  kTry,
  kStop,  // the section can't be drawn: no generator is tried any more
};

enum class InFullEdition : uint8_t {
  kNever,
  kOutsideDrawings,  // not for parts of a chart or figure that a detection step has named
  kAlways,
};

// By the mode in which that edition runs: see LiteMode.
enum class InLiteEdition : uint8_t { kNever, kForPage, kForPageAndText, kAlways };

struct GeneratorRow {
  std::string_view name;  // for observers
  LRMode code;            // stored on a section that it takes; kNone stores nothing
  InFullEdition full;
  InLiteEdition lite;
  Worth (*worth_trying)(const Attempt&);  // cheap; looks at the section's picture
  bool (*run)(Attempt&);
  // Tells after kLookFiner whether the finer picture still looks right. The histogram is that of all of it.
  bool (*worth_finer_look)(const Attempt&, const ColorHistogram&, const KeyBitmap& finer_picture) = nullptr;
};

std::span<const GeneratorRow> GeneratorRows();

}  // namespace layout
