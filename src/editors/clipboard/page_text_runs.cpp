#include "editors/clipboard/page_text_runs.h"

#include <algorithm>
#include <cmath>

#include "editors/section/typing_properties.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"

namespace editors {
namespace {

struct PageChar {
  std::u16string text;
  CJXQ_FloatRect box;
  float x = 0, advance = 0;
  float gap_after = 0;  // before the next character
};

float AdvanceOf(const CJXQPDF_Font& font, uint32_t code, float size) {
  return static_cast<float>(font.GetCharAdvance(code)) * size / 1000;
}

std::vector<PageChar> CharsOf(const TextObjAttr& text, const CJXQPDF_Font& font) {
  std::vector<PageChar> characters;
  for (int i = 0; i < text.object->CountItems(); ++i) {
    const std::optional<pdf::TextCharBox> box = text.object->GetCharBox(i, &text.upright_matrix);
    if (!box || box->item.code == pdf::kKerningCode) continue;
    PageChar next{.text = std::u16string(std::u16string_view(font.UnicodeFromCharCode(box->item.code))),
                  .box = box->box,
                  .x = box->origin.x,
                  .advance = AdvanceOf(font, box->item.code, text.font_size)};
    if (!characters.empty()) {
      PageChar& last = characters.back();
      last.gap_after = next.x - last.x - last.advance;
    }
    characters.push_back(std::move(next));
  }
  return characters;
}

bool StandEvenly(const std::vector<PageChar>& characters) {
  constexpr float kSameGap = 0.001f;
  for (size_t i = 1; i + 1 < characters.size(); ++i) {
    if (std::abs(characters[i].gap_after - characters[0].gap_after) > kSameGap) return false;
  }
  return true;
}

bool NeedsOtherFont(const CJXQPDF_Font& font) {
  return font.GetKind() == FontKind::kType3 || font.IsCIDFontWithoutUnicode() || !font.HasUnicodeMapping();
}

// Returns the size, in tenths of a point, at which the text has the same width in another font.
float SizeToFit(const CJXQPDF_Font& other, float size, float width, float natural_width, bool bold) {
  constexpr float kBoldIsWider = 0.97143f;
  const float ratio = natural_width > 0 ? std::min(width / natural_width, 1.0f) : 1;
  const float fitting = std::trunc(ratio * size * 10) / 10;
  return bold && !other.GetFace().IsBold() ? fitting * kBoldIsWider : fitting;
}

}  // namespace

std::vector<PageTextRun> TextRunsOf(const CJXQPDF_Page& page, const TextObjAttr& text, CPWL_FontMap& fonts) {
  const CJXQPDF_Font* const font = text.object ? text.object->GetFont() : nullptr;
  if (!font) return {};
  const std::vector<PageChar> characters = CharsOf(text, *font);
  if (characters.empty()) return {};
  const CJXQ_Matrix to_page = MakeRectCenterRotationMatrix(page.GetBBox(), text.angle);
  const CJXQPDF_TextStyleInfo style = text.object->GetStyleInfo();
  const HtmlRun look{.font_family = std::u16string(std::u16string_view(font->GetDisplayFontName())),
                     .color = style.colour,
                     .font_size = text.font_size,
                     .bold = style.bold,
                     .italic = style.italic};

  std::vector<PageTextRun> runs;
  for (const PageChar& character : characters) {
    runs.push_back(
        {.run = look, .box = to_page.TransformRect(character.box), .letter_spacing = character.gap_after});
    runs.back().run.text = character.text;
  }
  const bool is_even = StandEvenly(characters);
  if (NeedsOtherFont(*font)) {
    // Chooses the font for each character first, since a text may need several.
    std::vector<int> chosen;
    float natural_width = 0;
    int last = fonts.FontIndexForName(look.font_family, pdf::FontCharset::kDefault);
    for (size_t i = 0; i < characters.size(); ++i) {
      CJXQPVT_WordProps props{.font_index = last};
      HtmlRun& run = runs[i].run;
      if (run.text.empty() || !ChooseFont(fonts, run.text.front(), props)) {
        chosen.push_back(-1);
        continue;
      }
      chosen.push_back(last = props.font_index);
      const pdf::FontPtr other = fonts.GetFontByIndex(last);
      const float advance = AdvanceOf(*other, props.char_code, text.font_size);
      natural_width += advance + characters[i].gap_after;
      run.font_family = std::u16string(std::u16string_view(other->GetDisplayFontName()));
      run.font_size = SizeToFit(*other, text.font_size, characters[i].advance, advance, look.bold);
    }
    if (!is_even || chosen.front() < 0 || std::ranges::count(chosen, chosen.front()) != std::ssize(chosen))
      return runs;
    runs.front().run.font_size = SizeToFit(*fonts.GetFontByIndex(last), std::trunc(text.font_size),
                                           text.box.Width(), natural_width, look.bold);
  } else if (!is_even) {
    return runs;
  }
  for (size_t i = 1; i < runs.size(); ++i) runs.front().run.text += runs[i].run.text;
  runs.resize(1);
  runs.front().box = to_page.TransformRect(text.box);
  return runs;
}

}  // namespace editors
