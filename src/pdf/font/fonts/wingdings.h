#pragma once

#include <cstdint>

namespace pdf {

// A character of ordinary Unicode fonts that looks like the Wingdings sign with this code: a bullet for the
// pictures that have none, and 0 for a code without a sign.
char16_t WingdingsLookAlike(uint32_t code);

}  // namespace pdf
