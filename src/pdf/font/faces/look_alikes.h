#pragma once

// What we know of font families: which resemble each other, and which serve a script. Families are
// named by their keys (see NormalizeFaceKey), the best first.

#include <optional>
#include <string_view>
#include <vector>

#include "pdf/font/faces/face_names.h"
#include "pdf/font/fonts/font_types.h"

namespace pdf {

enum class Design { kSans, kSerif, kTypewriter };

// Guesses by words in the name, else by the descriptor's flags.
Design GuessDesign(std::u16string_view key, uint32_t flags);

struct StandardFamily {
  StandardFont regular;
  bool office_design = false;  // Arial rather than Helvetica
};
std::optional<StandardFamily> StandardFamilyOf(const FaceName& name);

std::vector<std::u16string_view> LookAlikesOf(const FaceName& name);
std::vector<std::u16string_view> CjkFamiliesFor(FontCharset charset, Design design);
std::vector<std::u16string_view> BroadFamiliesFor(Design design);  // with many scripts

bool IsCjk(FontCharset charset);
std::optional<char32_t> TypicalCharacterOf(FontCharset charset);  // nothing for Western text

}  // namespace pdf
