#pragma once

// Another font for text whose own font lacks a character: fonts in files often hold only the glyphs that the
// file needs.

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class CJXQPDF_Font;
class CPWL_FontMap;

namespace pdf {

struct TextItem;

// Item codes and kernings, as a text object takes them.
struct EditedCodes {
  std::vector<std::uint32_t> codes;
  std::vector<float> kernings;  // kernings[i - 1] belongs to codes[i]
  bool operator==(const EditedCodes&) const = default;
};

// Returns kNoCharCode if the font has none, or no glyph for it.
std::uint32_t CodeInFont(CPWL_FontMap& fonts, const std::shared_ptr<CJXQPDF_Font>& font, char32_t character);
bool NeedsOtherFont(CPWL_FontMap& fonts, const std::shared_ptr<CJXQPDF_Font>& font, std::u16string_view text);
// Returns the name without the prefix of a subset.
std::string GetBaseFontName(const CJXQPDF_Font* font);
// A font that some documents name, but that nobody has, is known under another name.
std::string MapSurrogateFontName(std::string_view name);
// The family of the installed face of that name; empty if there is none.
std::u16string FindInstalledFamily(std::string_view name);
// Finds a font in which to type what the font of that name lacks. May return null.
std::shared_ptr<CJXQPDF_Font> ChooseFontForName(CPWL_FontMap& fonts, std::string_view name);
// Returns whether every character has the same code in both fonts.
bool CodesUnchanged(CPWL_FontMap& fonts, const std::shared_ptr<CJXQPDF_Font>& target,
                    const CJXQPDF_Font& source, std::span<const TextItem> items);
// Encodes the same characters for another font. Nothing if it lacks one of them. `caret`, an item, moves
// along.
std::optional<EditedCodes> ReencodeChars(CPWL_FontMap& fonts, const std::shared_ptr<CJXQPDF_Font>& target,
                                         const CJXQPDF_Font& source, std::span<const TextItem> items,
                                         int* caret = nullptr);

}  // namespace pdf
