// What a text object says and how it looks.

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/text_object.h"

namespace {

// The slant, as run over rise, that passes for an imitated italic.
constexpr float kLeastItalicSlant = 0.25f;
// Both bounds are exclusive: a slant of 3 in 10 passes, 2 in 10 does not.
constexpr float kGreatestItalicSlant = 0.35f;

// A text of just one of these codes holds a place for an editor, and counts as visible.
constexpr uint32_t kPlaceholderCodes[] = {0xFFFFFFFE, 0xFFFFFFFD};

char16_t FirstUnitOf(const CJXQPDF_Font& font, uint32_t code) {
  const CJXQ_WideString text = font.UnicodeFromCharCode(code);
  // Zero stands for a code without Unicode. Of a ligature that maps to several units only the
  // first is seen.
  return text.empty() ? u'\0' : text[0];
}

// For a CID font without Unicode the face may still know the glyph's character.
char16_t GuessUnitOf(const CJXQPDF_Font& font, uint32_t code) {
  const char16_t unit = FirstUnitOf(font, code);
  if (unit != 0 || !font.AsCIDFont()) return unit;
  const int glyph = font.GlyphForCharCode(code).index;
  return glyph >= 0 ? static_cast<char16_t>(font.GetFirstFaceCode(glyph)) : u'\0';
}

// Some fonts call the dots of leaders blanks.
bool IsBlank(const CJXQPDF_Font& font, const pdf::TextItem& item) {
  constexpr std::u16string_view kBlanks = u" \t\n\f\r";
  if (item.IsKerning()) return true;
  if (kBlanks.find(FirstUnitOf(font, item.code)) == std::u16string_view::npos) return false;
  const pdf::GlyphBox ink = font.GetCharBox(item.code);
  // A box without width or height has no ink. A code that maps to a space but has a real box
  // counts as visible.
  return ink.left == ink.right || ink.bottom == ink.top;
}

uint32_t FillArgb(const CJXQPDF_TextObject& text) {
  if (text.color_state.IsNull()) return 0;
  // The fraction is cut off, so an alpha of 0.5 becomes 127.
  const auto alpha = static_cast<uint32_t>(std::clamp(text.general_state.GetFillAlpha(), 0.0f, 1.0f) * 255);
  return alpha << 24 | text.color_state->fill_color.GetRGB().value_or(pdf::Rgb8{}).AsRgbWord();
}

}  // namespace

CJXQ_WideString CJXQPDF_TextObject::GetUnicodeText() const {
  CJXQ_WideString text;
  if (!GetFont()) return text;
  for (const pdf::TextItem& item : items_) {
    if (!item.IsKerning()) text += GetFont()->UnicodeFromCharCode(item.code);
  }
  return text;
}

CJXQ_WideString CJXQPDF_TextObject::GetUnicodeTextEscaped(bool escape) const {
  CJXQ_WideString text;
  if (!GetFont()) return text;
  for (const pdf::TextItem& item : items_) {
    if (item.IsKerning()) continue;
    // A character that cannot be resolved still adds a zero unit, which keeps units and characters
    // in step as long as nothing is escaped.
    const char16_t unit = GuessUnitOf(*GetFont(), item.code);
    if (escape && (unit == u'<' || unit == u'>')) {
      text += unit == u'<' ? u"&lt;" : u"&gt;";
    } else {
      text += unit;
    }
  }
  return text;
}

CJXQPDF_TextStyleInfo CJXQPDF_TextObject::GetStyleInfo() const {
  return {.font_name = GetFont() ? GetFont()->GetDisplayFontName() : CJXQ_WideString(u"SimSun"),
          .font_size = GetTextMatrix().TransformDistance(GetFontSize()),
          .color = FillArgb(*this),
          .bold = IsBold(),
          .italic = IsItalic()};
}

bool CJXQPDF_TextObject::IsBold() const {
  // Text that is filled and stroked counts as bold whatever its line width.
  return GetFont() &&
         (GetFont()->GetFace().IsBold() || text_state->render_mode == pdf::TextRenderMode::FillStroke);
}

bool CJXQPDF_TextObject::IsItalic() const {
  if (!GetFont()) return false;
  if (GetFont()->GetFace().IsItalic()) return true;
  // The turn is taken out first; otherwise text running up the page would have its direction
  // mistaken for a slant.
  const CJXQ_Matrix level = GetTextMatrix() * GetRotationMatrix(/*inverse=*/true);
  // Guards the division below, and written this way it also rejects NaN.
  if (!(level.d > FLT_EPSILON)) return false;
  const float slant = std::abs(level.c) / level.d;
  return slant > kLeastItalicSlant && slant < kGreatestItalicSlant;
}

bool CJXQPDF_TextObject::HasVisibleText(const CJXQ_FloatRect& rect) const {
  // Comes before the checks for font, visibility and render mode, so a placeholder passes without
  // them.
  if (items_.size() == 1 && std::ranges::count(kPlaceholderCodes, items_[0].code) > 0) return true;
  const CJXQPDF_Font* font = GetFont();
  if (!IsVisible() || !font) return false;
  if (!pdf::Fills(text_state->render_mode) && !pdf::Strokes(text_state->render_mode)) return false;
  // This also holds for an empty list, so a text without items is not visible.
  if (std::ranges::all_of(items_, [&](const pdf::TextItem& item) { return IsBlank(*font, item); }))
    return false;

  const std::optional<CJXQ_FloatRect> window = clip_path.GetWindow();
  // Without a window nothing is clipped. An empty window hides everything.
  return !window || (!window->IsEmpty() && window->Overlaps(rect.IsEmpty() ? CalcTextBox() : rect));
}
