#include "editors/clipboard/page_text_runs.h"

#include <algorithm>
#include <cmath>

#include "base/utf8.h"
#include "pdf/edit/font_map.h"
#include "pdf/font/fonts/pdf_font.h"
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

std::vector<PageChar> CharsOf(const TextObjAttr& text) {
  const CJXQPDF_Font& font = *text.object->GetFont();
  const float scale = std::abs(text.object->GetFontSize()) *
                      std::hypot(text.upright_matrix.a, text.upright_matrix.b) / pdf::kGlyphUnitsPerEm;
  std::vector<PageChar> characters;
  for (int i = 0; i < text.object->CountItems(); ++i) {
    const std::optional<pdf::TextCharBox> box = text.object->GetCharBox(i, &text.upright_matrix);
    if (!box || box->item.code == pdf::kKerningCode) continue;
    PageChar next{.text = std::u16string(std::u16string_view(font.UnicodeFromCharCode(box->item.code))),
                  .box = box->box,
                  .x = box->origin.x,
                  .advance = static_cast<float>(font.GetCharAdvance(box->item.code)) * scale};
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

// Other programs can't have it, or would not know its characters.
bool NeedsOtherFont(const CJXQPDF_Font& font) {
  return font.AsType3Font() || font.IsCIDFontWithoutUnicode() || !font.HasUnicodeMapping();
}

// Returns the size, in tenths of a point, at which a text has its width in another font, too.
float SizeToFit(const CJXQPDF_Font& other, float size, float width, float natural_width, bool bold) {
  constexpr float kBoldIsWider = 0.97143f;
  const float ratio = natural_width > 0 ? std::min(width / natural_width, 1.0f) : 1;
  const float fitting = std::trunc(ratio * size * 10) / 10;
  return bold && !other.GetFace().IsBold() ? fitting * kBoldIsWider : fitting;
}

std::vector<PageTextRun> RunsOf(const CJXQPDF_Page& page, const TextObjAttr& text,
                                const std::vector<PageChar>& characters) {
  const CJXQ_Matrix to_page = MakeRectCenterRotationMatrix(page.GetBBox(), text.angle);
  const CJXQPDF_TextStyleInfo style = text.object->GetStyleInfo();
  std::vector<PageTextRun> runs;
  for (const PageChar& character : characters) {
    runs.push_back({.run = {.font_family = std::u16string(std::u16string_view(style.font_name)),
                            .color = style.color,
                            .font_size = text.font_size,
                            .bold = style.bold,
                            .italic = style.italic,
                            .kerning = character.gap_after,
                            .text = character.text},
                    .box = to_page.TransformRect(character.box)});
  }
  return runs;
}

std::vector<PageTextRun> JoinedIfEven(const CJXQPDF_Page& page, const TextObjAttr& text,
                                      const std::vector<PageChar>& characters,
                                      std::vector<PageTextRun> runs) {
  if (runs.size() < 2 || !StandEvenly(characters)) return runs;
  for (size_t i = 1; i < runs.size(); ++i) runs.front().run.text += runs[i].run.text;
  runs.resize(1);
  runs.front().box = MakeRectCenterRotationMatrix(page.GetBBox(), text.angle).TransformRect(text.box);
  return runs;
}

}  // namespace

std::vector<PageTextRun> ExtractTextRuns(const CJXQPDF_Page& page, const TextObjAttr& text) {
  if (!text.object || !text.object->GetFont()) return {};
  const std::vector<PageChar> characters = CharsOf(text);
  return JoinedIfEven(page, text, characters, RunsOf(page, text, characters));
}

std::vector<PageTextRun> ExtractSubstitutedTextRuns(const CJXQPDF_Page& page, IJXQ_Edit_FontMap& fonts,
                                                    const TextObjAttr& text) {
  if (!text.object || !text.object->GetFont()) return {};
  const std::vector<PageChar> characters = CharsOf(text);
  std::vector<PageTextRun> runs = RunsOf(page, text, characters);

  // A text may need several fonts.
  std::vector<int> chosen;
  float natural_width = 0;
  int font = fonts.FontIndexForName(text.object->GetFont()->GetDisplayFontName(), pdf::FontCharset::kDefault);
  for (size_t i = 0; i < characters.size(); ++i) {
    HtmlRun& run = runs[i].run;
    if (run.text.empty()) return {};
    size_t index = 0;
    const char32_t character = base::NextCodePoint(run.text, index);
    font = fonts.GetCharFontIndex(character, pdf::FontCharset::kDefault, font);
    const pdf::FontPtr other = fonts.GetFontByIndex(font);
    const uint32_t code = other ? fonts.GetCharCodeInFont(font, character) : pdf::kNoCharCode;
    if (code == pdf::kNoCharCode) return {};
    const float advance =
        static_cast<float>(other->GetCharAdvance(code)) * text.font_size / pdf::kGlyphUnitsPerEm;
    natural_width += advance + characters[i].gap_after;
    run.font_family = std::u16string(std::u16string_view(other->GetDisplayFontName()));
    run.font_size = SizeToFit(*other, text.font_size, characters[i].advance, advance, run.bold);
    chosen.push_back(font);
  }
  if (std::ranges::count(chosen, font) != std::ssize(chosen)) return runs;
  for (PageTextRun& run : runs) {
    run.run.font_size = SizeToFit(*fonts.GetFontByIndex(font), std::trunc(text.font_size), text.box.Width(),
                                  natural_width, run.run.bold);
  }
  return JoinedIfEven(page, text, characters, std::move(runs));
}

std::vector<PageTextRun> TextRunsOf(const CJXQPDF_Page& page, IJXQ_Edit_FontMap& fonts,
                                    const TextObjAttr& text) {
  if (text.object && text.object->GetFont() && NeedsOtherFont(*text.object->GetFont())) {
    if (std::vector<PageTextRun> runs = ExtractSubstitutedTextRuns(page, fonts, text); !runs.empty())
      return runs;
  }
  return ExtractTextRuns(page, text);
}

}  // namespace editors
