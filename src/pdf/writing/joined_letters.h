#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "pdf/font/fonts/fwd.h"

namespace pdf {

// Whether an Arabic letter is joined to the one before it, and to the one behind it.
struct Joints {
  bool before = false, behind = false;
  bool operator==(const Joints&) const = default;
};

// The glyph of one letter, or of those that a ligature draws.
struct JoinedGlyph {
  uint32_t code = 0;
  int letters = 1;
};

// The Arabic letters of an embedded font. Subsets have often lost the tables that tell which glyph a letter
// takes among its neighbours; then its strokes tell, which end where the next glyph goes on.
class JoinedLetters {
 public:
  explicit JoinedLetters(const CJXQPDF_Font& font);

  // Returns the glyphs of a word; nothing if the font lacks one of them. `codes` are those that show its
  // letters at present. They stay wherever they are joined as they should be.
  std::vector<JoinedGlyph> ShapeWord(std::u16string_view word, const std::vector<uint32_t>& codes) const;

 private:
  struct Form {
    uint32_t code;
    Joints joints;
  };
  std::optional<uint32_t> FindCode(std::u16string_view letters, std::optional<Joints> joints,
                                   uint32_t present) const;

  std::map<std::u16string, std::vector<Form>> forms_;
};

}  // namespace pdf
