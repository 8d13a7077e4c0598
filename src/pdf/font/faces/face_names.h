#pragma once

// What can be read from the name of a font.

#include <string>
#include <string_view>

#include "base/wide_string.h"

// "ABCDEF+Arial" gives "Arial"; a plus sign that follows no subset tag cuts off what is behind it.
CJXQ_WideString StripSubsetPrefix(std::u16string_view name);

// The form in which names are compared: lower case, without blanks, hyphens and commas.
CJXQ_WideString NormalizeFaceKey(std::u16string_view name, bool strip_style);

namespace pdf {

struct FaceName {
  std::u16string key;     // of the whole name: "timesnewromanpsbolditalicmt"
  std::u16string family;  // without style and maker: "timesnewroman"
  bool bold = false;
  bool italic = false;
};

FaceName ParseFaceName(std::u16string_view name);

}  // namespace pdf
