#pragma once

#include <cstdint>

namespace pdf {

// A number for what the outermost EventScope of this thread handles: one action of the user. No other thread
// has the same. 0 outside scopes.
uint64_t GetEventNumber();

}  // namespace pdf
