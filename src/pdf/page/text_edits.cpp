// What editors do to a text object.

#include <algorithm>
#include <cmath>

#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/text_object.h"

namespace {

constexpr float kItalicRadians = 0.27121299505233765f;
constexpr float kNegligibleScale = 0.000001f;

// Measures along the direction in which a text runs, in text space.
class Line {
 public:
  explicit Line(const CJXQPDF_TextObject& text) : is_vertical_(text.GetFont()->IsVerticalCIDFont()) {
    const CJXQ_Matrix matrix = text.GetTextMatrix();
    unit_ = is_vertical_ ? CJXQ_PointF{matrix.c, matrix.d} : CJXQ_PointF{matrix.a, matrix.b};
  }

  bool HasLength() const { return std::hypot(unit_.x, unit_.y) > kNegligibleScale; }
  float Step(CJXQ_PointF from, CJXQ_PointF to) const {  // between two points of user space
    const float square = unit_.x * unit_.x + unit_.y * unit_.y;
    return ((to.x - from.x) * unit_.x + (to.y - from.y) * unit_.y) / square;
  }
  float Place(const pdf::TextItemInfo& item) const { return is_vertical_ ? item.origin.y : item.origin.x; }

 private:
  bool is_vertical_;
  CJXQ_PointF unit_;
};

CJXQ_PointF OriginOf(const CJXQPDF_TextObject& text, int item_index) {
  return text.GetTextMatrix().Transform(text.GetItemInfo(item_index).origin);
}

bool HaveSameFillColor(const CJXQPDF_ColorState& a, const CJXQPDF_ColorState& b) {
  return a == b || (a && b && a->fill_color.IsEqual(b->fill_color));
}

// For text that runs up or down the page, the scale stands in b.
float SizeAlongLine(const CJXQPDF_TextObject& text) {
  const CJXQ_Matrix matrix = text.GetTextMatrix();
  return text.GetFontSize() * (std::abs(matrix.a) < kNegligibleScale ? matrix.b : matrix.a);
}

bool CanBeJoined(const CJXQPDF_TextObject& first, const CJXQPDF_TextObject& second, float spacing_limit) {
  if (!first.GetFont() || first.GetFont() != second.GetFont()) return false;
  const auto allows = [&](float spacing) { return spacing == 0 || spacing_limit < spacing; };
  const CJXQPDF_TextStateData& a = *first.text_state;
  const CJXQPDF_TextStateData& b = *second.text_state;
  return std::abs(SizeAlongLine(second) - SizeAlongLine(first)) < kNegligibleScale &&
         a.char_spacing == b.char_spacing && a.word_spacing == b.word_spacing && allows(a.word_spacing) &&
         allows(a.char_spacing) && HaveSameFillColor(first.color_state, second.color_state);
}

}  // namespace

bool CJXQPDF_TextObject::SetBold(bool bold) {
  constexpr float kBoldStroke = 0.028571f;  // of the font size
  const bool has_bold_face = GetFont() && GetFont()->GetFace().IsBold();
  if (bold == IsBold() || has_bold_face) return false;
  CJXQPDF_TextStateData& state = text_state.GetModify();
  state.render_mode = bold ? pdf::TextRenderMode::FillStroke : pdf::TextRenderMode::Fill;
  state.ctm = {};  // the pen is measured on the page
  const float size = GetTextMatrix().TransformDistance(GetFontSize());
  stroke_style.GetModify().line_width = bold ? size * kBoldStroke : 0;
  if (bold && color_state) color_state.GetModify().stroke_color = color_state->fill_color;
  if (bold && general_state) general_state.GetModify().stroke_alpha = general_state.GetFillAlpha();
  ForgetPaintedBox();
  return true;
}

bool CJXQPDF_TextObject::SetItalic(bool italic) {
  if (!GetFont() || GetFont()->GetFace().IsItalic() || italic == IsItalic()) return false;
  CJXQ_Matrix level = GetTextMatrix() * GetRotationMatrix(/*inverse=*/true);
  level.c = italic ? level.c * std::cos(kItalicRadians) + level.d * std::sin(kItalicRadians) : 0;
  const CJXQ_Matrix slanted = level * GetRotationMatrix(/*inverse=*/false);
  pdf::LinearMap& matrix = text_state.GetModify().matrix;
  matrix.c = slanted.c;
  matrix.d = slanted.d;
  rest_of_matrix_.c = rest_of_matrix_.d = 0;
  ForgetPaintedBox();
  return true;
}

void CJXQPDF_TextObject::NormalizeHorizontalFactor() {
  constexpr float kNegligibleFactor = 0.0001f;
  if (!text_state || std::abs(horizontal_factor) < kNegligibleFactor) return;
  text_state.GetModify().matrix.a /= horizontal_factor;
  rest_of_matrix_.a = 0;
  ForgetPaintedBox();
}

bool CJXQPDF_TextObject::SetCharsFromPositions(std::span<const CJXQPDF_CharPlacement> placements) {
  constexpr size_t kMostPlacements = 2047;
  if (!GetFont() || GetFontSize() == 0 || placements.size() > kMostPlacements) return false;
  const Line line(*this);
  if (!line.HasLength()) return false;

  items_.clear();
  adjustments_.clear();
  for (const CJXQPDF_CharPlacement& placement : placements) {
    if (!items_.empty()) items_.push_back({pdf::kKerningCode});
    items_.push_back({placement.code});
  }
  CalcPositions();
  if (placements.empty()) return true;

  // The kernings make up for what lies between the steps that are wanted and those of the font.
  for (int i = 1; i < std::ssize(placements); ++i) {
    const float own_step = line.Place(GetItemInfo(2 * i)) - line.Place(GetItemInfo(2 * i - 2));
    const float step = line.Step(placements[i - 1].origin, placements[i].origin);
    items_[2 * i - 1].position = (own_step - step) * 1000 / GetFontSize();
  }
  CalcPositions();
  const CJXQ_PointF first = OriginOf(*this, 0);
  SetPosition(
      {position_.x + placements[0].origin.x - first.x, position_.y + placements[0].origin.y - first.y});
  return true;
}

bool CJXQPDF_TextObject::RemoveChars(const std::set<int>& item_indices) {
  if (!GetFont() || item_indices.empty() || item_indices.size() >= items_.size()) return false;
  std::vector<CJXQPDF_CharPlacement> kept;
  for (int i = 0; i < CountItems(); ++i) {
    const uint32_t code = items_[i].code;
    if (items_[i].IsKerning() || item_indices.contains(i)) continue;
    if (kept.empty() && GetFont()->UnicodeFromCharCode(code).starts_with(u' ')) continue;
    kept.push_back({code, OriginOf(*this, i)});
  }
  return !kept.empty() && SetCharsFromPositions(kept);
}

bool CJXQPDF_TextObject::AppendTextObject(const CJXQPDF_TextObject& other, float spacing_limit) {
  if (&other == this || !CanBeJoined(*this, other, spacing_limit)) return false;
  const Line line(*this);
  const auto begin = std::ranges::find_if_not(other.items_, &pdf::TextItem::IsKerning);
  if (CountChars() == 0 || GetFontSize() == 0 || !line.HasLength()) return false;
  adjustments_.clear();
  if (begin == other.items_.end()) return true;

  while (items_.back().IsKerning()) items_.pop_back();
  const int last = CountItems() - 1, next = last + 2;
  const float step =
      line.Step(OriginOf(*this, last), OriginOf(other, static_cast<int>(begin - other.items_.begin())));
  items_.push_back({pdf::kKerningCode});
  items_.insert(items_.end(), begin, other.items_.end());
  CalcPositions();
  const float own_step = line.Place(GetItemInfo(next)) - line.Place(GetItemInfo(last));
  items_[last + 1].position = (own_step - step) * 1000 / GetFontSize();

  if (clip_path) clip_path.UniteRectClips(other.CalcTextBox());
  CalcPositions();
  return true;
}
