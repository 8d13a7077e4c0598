#pragma once

#include <cstdint>

namespace pdf {

// A bit of host::EngineOptions::features, for hosts that cannot show joined letters: text that is edited
// keeps a glyph of its own for each character.
inline constexpr uint16_t kEditWithoutShaping = 0x4000;

}  // namespace pdf
