// What a text object says, and whether it can be seen.

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/text_object.h"

namespace {

// A text of just one of these codes holds a place for an editor, and counts as visible.
constexpr uint32_t kPlaceholderCodes[] = {0xFFFFFFFE, 0xFFFFFFFD};

char16_t FirstUnitOf(const CJXQPDF_Font& font, uint32_t code) {
  const CJXQ_WideString text = font.UnicodeFromCharCode(code);
  return text.empty() ? u'\0' : text[0];
}

// Some fonts call the dots of leaders blanks.
bool IsBlank(const CJXQPDF_Font& font, const pdf::TextItem& item) {
  constexpr std::u16string_view kBlanks = u" \t\n\f\r";
  if (item.IsKerning()) return true;
  if (kBlanks.find(FirstUnitOf(font, item.code)) == std::u16string_view::npos) return false;
  const pdf::GlyphBox ink = font.GetCharBox(item.code);
  return ink.left == ink.right || ink.bottom == ink.top;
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

bool CJXQPDF_TextObject::HasVisibleText(const CJXQ_FloatRect& rect) const {
  if (items_.size() == 1 && std::ranges::count(kPlaceholderCodes, items_[0].code) > 0) return true;
  const CJXQPDF_Font* font = GetFont();
  if (!IsVisible() || !font) return false;
  if (!pdf::Fills(text_state->render_mode) && !pdf::Strokes(text_state->render_mode)) return false;
  if (std::ranges::all_of(items_, [&](const pdf::TextItem& item) { return IsBlank(*font, item); }))
    return false;

  const std::optional<CJXQ_FloatRect> window = clip_path.GetWindow();
  return !window || (!window->IsEmpty() && window->Overlaps(rect.IsEmpty() ? CalcTextBox() : rect));
}
