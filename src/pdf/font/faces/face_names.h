#pragma once

// What can be read from the name of a font.

#include <string>
#include <string_view>

#include "base/byte_string.h"
#include "base/wide_string.h"

// "ABCDEF+Arial" gives "Arial"; a plus sign that follows no subset tag cuts off what is behind it.
CJXQ_WideString StripSubsetPrefix(std::u16string_view name);

// The form in which names are compared: lower case, without blanks, hyphens and commas.
CJXQ_WideString NormalizeFaceKey(std::u16string_view name, bool strip_style);

// Reads an entry of a TrueType font's "name" table: that for Macintosh, else the English one for Windows, of
// which only the low bytes count. Returns nothing if there is neither.
CJXQ_ByteString ReadTrueTypeName(std::string_view table, int name_id);

namespace pdf {

struct FaceName {
  std::u16string key;     // of the whole name: "timesnewromanpsbolditalicmt"
  std::u16string family;  // without style and maker: "timesnewroman"
  bool bold = false;
  bool italic = false;
};

FaceName ParseFaceName(std::u16string_view name);

}  // namespace pdf
