/*
 * Decides whether a font can show given characters, picks another when it can't, and moves the
 * items of a text object over to that other font. Codes are looked up through the font map, which
 * first gives the font an index. Names are compared as normalized keys with those of the installed
 * faces. Re-encoding goes from a code of the old font to Unicode and on to a code of the new one,
 * and one character without a code makes all of it fail.
 */
#include "editors/page_objects/substitute_fonts.h"

#include <algorithm>

#include "base/utf8.h"
#include "pdf/font/faces/face_names.h"
#include "pdf/font/faces/system_fonts.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/page/text_object.h"

namespace pdf {
namespace {

constexpr std::string_view kUsualFamily = "SimSun";

// One code may stand for several characters, such as a ligature.
bool AppendCodes(CPWL_FontMap& fonts, const FontPtr& target, std::u16string_view text,
                 std::vector<std::uint32_t>& codes) {
  // NextCodePoint() moves i on, by two units for a surrogate pair, so the loop has no step of its
  // own.
  for (size_t i = 0; i < text.size();) {
    const std::uint32_t code = CodeInFont(fonts, target, base::NextCodePoint(text, i));
    if (code == kNoCharCode) return false;
    codes.push_back(code);
  }
  // A code without any Unicode text can't be carried over, so it fails too.
  return !text.empty();
}

}  // namespace

std::uint32_t CodeInFont(CPWL_FontMap& fonts, const FontPtr& font, char32_t character) {
  const int index = fonts.GetOrAddFont(font);
  return fonts.CoversChar(index, character) ? fonts.GetCharCodeInFont(index, character) : kNoCharCode;
}

bool NeedsOtherFont(CPWL_FontMap& fonts, const FontPtr& font, std::u16string_view text) {
  return !font || !fonts.CoversText(fonts.GetOrAddFont(font), text);
}

std::string GetBaseFontName(const CJXQPDF_Font* font) {
  if (!font) return {};
  const std::string_view name = font->GetBaseFont();
  // "ABCDEF+Arial" gives "Arial". A plus at the very start is no prefix, and the name then stays
  // whole.
  const size_t plus = name.find('+');
  return std::string(plus == std::string_view::npos || plus == 0 ? name : name.substr(plus + 1));
}

std::string MapSurrogateFontName(std::string_view name) {
  return std::string(name == "Simsun(FounderExtended)" ? "FZSY--SURROGATE-0" : name);
}

std::u16string FindInstalledFamily(std::string_view name) {
  const CJXQ_WideString key =
      NormalizeFaceKey(CJXQ_WideString::FromLocal(MapSurrogateFontName(name)), /*strip_style=*/false);
  if (key.empty()) return {};
  for (const InstalledFace& face : InstalledFaces()) {
    const auto has = [&](const std::vector<std::u16string>& keys) {
      return std::ranges::find(keys, std::u16string_view(key)) != keys.end();
    };
    // The name of a single face matches as well as that of a family, but the family is what is
    // returned. The first match in the list wins.
    if (has(face.family_keys) || has(face.name_keys)) return face.family;
  }
  return {};
}

FontPtr ChooseFontForName(CPWL_FontMap& fonts, std::string_view name) {
  const std::u16string family = FindInstalledFamily(name);
  // The installed face of that very name is most likely what lacks the character.
  const bool is_itself =
      NormalizeFaceKey(family, false) == NormalizeFaceKey(CJXQ_WideString::FromLocal(name), false);
  // The font chosen may still lack the character, so callers have to test it again.
  const std::u16string chosen =
      family.empty() || is_itself ? CJXQ_WideString::FromLocal(MapSurrogateFontName(kUsualFamily)) : family;
  return fonts.GetFontByIndex(fonts.FontIndexForName(chosen, FontCharset::kDefault));
}

bool CodesUnchanged(CPWL_FontMap& fonts, const FontPtr& target, const CJXQPDF_Font& source,
                    std::span<const TextItem> items) {
  // A ligature that becomes two codes counts as changed, even if both can be shown.
  return std::ranges::all_of(items, [&](const TextItem& item) {
    if (item.IsKerning()) return true;
    std::vector<std::uint32_t> codes;
    return AppendCodes(fonts, target, source.UnicodeFromCharCode(item.code), codes) && codes.size() == 1 &&
           codes[0] == item.code;
  });
}

std::optional<EditedCodes> ReencodeChars(CPWL_FontMap& fonts, const FontPtr& target,
                                         const CJXQPDF_Font& source, std::span<const TextItem> items,
                                         int* caret) {
  EditedCodes result;
  const int old_caret = caret ? *caret : -1;
  for (int i = 0; i < static_cast<int>(items.size()); ++i) {
    // With a ligature "fi" before the caret at 1, two codes are stored by now, so the caret
    // becomes 2. It may have moved even if a later item fails, so callers pass a copy.
    if (i == old_caret) *caret = static_cast<int>(result.codes.size());
    if (items[i].IsKerning()) {
      result.codes.push_back(kKerningCode);
    } else if (!AppendCodes(fonts, target, source.UnicodeFromCharCode(items[i].code), result.codes)) {
      return std::nullopt;
    }
    result.kernings.resize(result.codes.size());
    // If an item became several codes, the others have got 0 from resize().
    result.kernings.back() = items[i].IsKerning() ? items[i].position : 0;
  }
  // A caret behind the last item goes to the new end. Without a caret, old_caret is -1 and this is
  // never true.
  if (old_caret >= static_cast<int>(items.size())) *caret = static_cast<int>(result.codes.size());
  if (!result.kernings.empty()) result.kernings.erase(result.kernings.begin());
  return result;
}

}  // namespace pdf
