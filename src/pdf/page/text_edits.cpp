// What editors do to a text object.

#include <cfloat>
#include <cmath>

#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/text_metrics.h"
#include "pdf/page/text_object.h"

namespace {

constexpr float kBoldStrokeShare = 0.028571f;  // of the font size
constexpr float kItalicRadians = 0.27121299505233765f;
constexpr float kNegligibleFactor = 0.0001f;
constexpr float kNegligibleScale = 0.000001f;
constexpr size_t kMaxPlacements = 2047;

// For text that runs up or down the page, the scale stands in b.
float ScaleAlongLine(const CJXQ_Matrix& matrix, float negligible) {
  return std::abs(matrix.a) < negligible ? matrix.b : matrix.a;
}

float KerningForGap(float gap, float font_size) { return -1000 / font_size * gap; }

bool IsSpace(const CJXQPDF_Font& font, uint32_t code) {
  return font.UnicodeFromCharCode(code).starts_with(u' ');
}

bool HaveSameFillColor(const CJXQPDF_ColorState& a, const CJXQPDF_ColorState& b) {
  return a == b || (a && b && a->fill_color.IsEqual(b->fill_color));
}

bool CanBeJoined(const CJXQPDF_TextObject& first, const CJXQPDF_TextObject& second, float spacing_limit) {
  if (!first.GetFont() || first.GetFont() != second.GetFont()) return false;
  const auto size_of = [](const CJXQPDF_TextObject& text) {
    return text.GetFontSize() * ScaleAlongLine(text.GetTextMatrix(), kNegligibleScale);
  };
  const auto allows = [&](float spacing) { return spacing == 0 || spacing_limit < spacing; };
  const CJXQPDF_TextStateData& a = *first.text_state;
  const CJXQPDF_TextStateData& b = *second.text_state;
  return size_of(first) != 0 && std::abs(size_of(second) - size_of(first)) < kNegligibleScale &&
         a.char_spacing == b.char_spacing && a.word_spacing == b.word_spacing && allows(a.word_spacing) &&
         allows(a.char_spacing) && HaveSameFillColor(first.color_state, second.color_state);
}

}  // namespace

bool CJXQPDF_TextObject::SetBold(bool bold) {
  const bool has_bold_face = GetFont() && GetFont()->GetFace().IsBold();
  if (bold == IsBold() || has_bold_face) return false;
  text_state.GetModify().render_mode = bold ? pdf::TextRenderMode::FillStroke : pdf::TextRenderMode::Fill;
  stroke_style.GetModify().line_width = bold ? GetFontSize() * kBoldStrokeShare : 0;
  return true;
}

bool CJXQPDF_TextObject::SetItalic(bool italic) {
  if (italic == IsItalic()) return false;
  if (text_state.IsNull()) return true;
  CJXQ_Matrix level = GetTextMatrix() * GetRotationMatrix(/*inverse=*/true);
  if (italic) {
    level.Rotate(-kItalicRadians);
  } else {
    level.c = 0;
  }
  const float c = (level * GetRotationMatrix(/*inverse=*/false)).c;
  text_state.GetModify().matrix.c = c;
  return true;
}

void CJXQPDF_TextObject::NormalizeHorizontalFactor() {
  if (text_state && std::abs(horizontal_factor) >= kNegligibleFactor) {
    text_state.GetModify().matrix.a /= horizontal_factor;
  }
}

bool CJXQPDF_TextObject::SetCharsFromPositions(std::span<const CJXQPDF_CharPlacement> placements) {
  const CJXQPDF_Font* font = GetFont();
  if (!font || placements.size() > kMaxPlacements) return false;
  const CJXQPDF_TextStateData& state = *text_state;
  const CJXQ_Matrix make_level = GetRotationMatrix(/*inverse=*/true);
  const float scale = std::abs(ScaleAlongLine(GetTextMatrix() * make_level, FLT_EPSILON));
  if (scale == 0 || state.font_size == 0) return false;

  std::vector<pdf::TextItem> items;
  for (const CJXQPDF_CharPlacement& placement : placements) {
    if (!items.empty()) items.push_back({pdf::kKerningCode});
    items.push_back({placement.code});
  }
  const float correction = AverageWidthCorrection(*font, state.font_size, items);
  for (size_t i = 0; i + 1 < placements.size(); ++i) {
    const auto& [code, origin] = placements[i];
    const float step = make_level.Transform(placements[i + 1].origin).x - make_level.Transform(origin).x;
    float gap = step / scale - CharWidth(*font, state.font_size, code, correction) - state.char_spacing;
    if (code == ' ') gap -= state.word_spacing;
    items[2 * i + 1].position = KerningForGap(gap, state.font_size);
  }

  if (!placements.empty()) position_ = placements[0].origin;
  items_ = std::move(items);
  adjustments_.clear();
  CalcPositions();
  return true;
}

bool CJXQPDF_TextObject::RemoveChars(const std::set<int>& item_indices) {
  if (!GetFont() || item_indices.empty() || item_indices.size() >= items_.size()) return false;
  std::vector<CJXQPDF_CharPlacement> kept;
  for (int i = 0; i < CountItems(); ++i) {
    if (items_[i].IsKerning() || item_indices.contains(i)) continue;
    if (kept.empty() && IsSpace(*GetFont(), items_[i].code)) continue;
    kept.push_back({items_[i].code, GetCharBox(i)->origin});
  }
  return !kept.empty() && SetCharsFromPositions(kept);
}

bool CJXQPDF_TextObject::AppendTextObject(const CJXQPDF_TextObject& other, float spacing_limit) {
  if (&other == this || items_.empty() || !CanBeJoined(*this, other, spacing_limit)) return false;
  adjustments_.clear();
  if (other.items_.empty()) return true;

  const float scale = ScaleAlongLine(GetTextMatrix(), kNegligibleScale);
  const float step = other.GetCharBox(0)->origin.x - GetCharBox(CountItems() - 1)->origin.x;
  const float last_width = pdf::ScaleToFontSize(GetFont()->GetCharAdvance(items_.back().code), GetFontSize());
  const float gap = step / scale - last_width - text_state->char_spacing;
  items_.push_back({pdf::kKerningCode, KerningForGap(gap, GetFontSize())});
  items_.insert(items_.end(), other.items_.begin(), other.items_.end());

  if (clip_path) clip_path.UniteRectClips(other.CalcTextBox());
  CalcPositions();
  return true;
}
