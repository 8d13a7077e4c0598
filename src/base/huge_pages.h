#pragma once

#include "base/bytes.h"

namespace base {

// Prepares a fresh block that is about to be filled: if it is very large, asks the system to supply it in
// huge pages, which saves a fault for every 4 KB. Smaller blocks mostly are memory that was in use before.
void AdviseHugePages(MutableByteSpan block);

}  // namespace base
