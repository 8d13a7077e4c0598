#pragma once

#include <utility>
#include <vector>

#include "testing/test_page.h"

namespace test {

// A font in which some ASCII letters stand for those of another script: for scripts that the fonts of a test
// machine may lack. The glyphs are those of Courier.
inline void AddScriptFont(TestPage& page, std::string_view name,
                          const std::vector<std::pair<char, std::u16string_view>>& letters) {
  const auto hex = [](unsigned value, int digits) {
    char text[8];
    std::snprintf(text, sizeof text, "%0*X", digits, value);
    return std::string(text);
  };
  std::string map =
      "1 begincodespacerange <00> <FF> endcodespacerange " + std::to_string(letters.size()) + " beginbfchar ";
  for (const auto& [letter, text] : letters) {
    map += "<" + hex(static_cast<unsigned char>(letter), 2) + "> <";
    for (const char16_t unit : text) map += hex(unit, 4);
    map += "> ";
  }
  page.AddFont(name, "<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode " +
                         page.pdf.AddStream("", map + "endbfchar") + ">>");
}

}  // namespace test
