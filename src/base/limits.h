#pragma once

// Every bound on what a file may ask of the engine: depths, counts, sizes and budgets of work.
// Include it in sources only, so that a new bound does not rebuild the world.

#include <cstddef>
#include <cstdint>

namespace base::limits {

// ---- Text and XML ----

// ---- Objects and file structure ----

// ---- Filters, codecs and encryption ----

// ---- Content streams and page objects ----

// ---- Functions, colour and images ----

// ---- Fonts and CMaps ----

// ---- Bitmaps and paths ----

// ---- Page rendering ----

// ---- Annotations and page text ----

// ---- Layout recognition ----

// ---- Orientation ----

}  // namespace base::limits
