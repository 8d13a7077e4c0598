// Where the characters of a text object lie.

#include <algorithm>
#include <cmath>

#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/text_metrics.h"
#include "pdf/page/text_object.h"
#include "services/engine_context.h"

using pdf::ScaleToFontSize;

namespace {

constexpr float kBlankGlyphSize = 0.01f;  // in text space
constexpr float kLevelDegrees = 0.5f;

CJXQ_FloatRect ScaleBox(const CJXQ_FloatRect& thousandths, float font_size) {
  const float k = font_size / 1000;
  return {thousandths.left * k, thousandths.right * k, thousandths.bottom * k, thousandths.top * k};
}

// In text space, from the glyph's own origin.
CJXQ_FloatRect MeasureGlyph(const CJXQPDF_TextObject& text, uint32_t code, pdf::CharExtent extent) {
  CJXQPDF_Font& font = *text.GetFont();
  font.WidenAscentAndDescent(font.GetCharBox(code));
  CJXQ_FloatRect box =
      ScaleBox(pdf::GlyphBoxFromTextPosition(font, code, /*vertical=*/false), text.GetFontSize());
  if (extent == pdf::CharExtent::Font) {
    const CJXQ_FloatRect line = text.GetFontExtentBox(font);
    box.bottom = line.bottom;
    box.top = line.top;
  }
  return box;
}

CJXQ_FloatRect RectOfChar(const CJXQPDF_TextObject& text, const pdf::TextItem& item) {
  const bool vertical = text.GetFont()->IsVerticalCIDFont();
  CJXQ_FloatRect box =
      ScaleBox(pdf::GlyphBoxFromTextPosition(*text.GetFont(), item.code, vertical), text.GetFontSize());
  box.Translate(vertical ? 0 : item.position, vertical ? item.position : 0);
  return box;
}

// The nearest character from `index` on in steps of `step`.
std::optional<CJXQ_FloatRect> RectOfNearestChar(const CJXQPDF_TextObject& text, int index, int step) {
  for (; index >= 0 && index < text.CountItems(); index += step) {
    const pdf::TextItem& item = text.GetItems()[index];
    if (!item.IsKerning()) return RectOfChar(text, item);
  }
  return std::nullopt;
}

// Makes a box of level text as wide as its character's advance, so that neighbours meet.
void StretchToAdvance(pdf::TextCharBox& character, float advance) {
  CJXQ_FloatRect& box = character.box;
  if (!IsContextFeatureEnabled()) {
    box.left = character.origin.x;
  } else if (advance <= 0 && box.left < box.right) {
    advance = box.Width();
  }
  box.right = box.left + advance;
}

}  // namespace

float CJXQPDF_TextObject::GetCharAdvance(uint32_t code) const {
  return GetFont() ? CharWidth(*GetFont(), GetFontSize(), code) : 0;
}

CJXQ_FloatRect CJXQPDF_TextObject::GetFontExtentBox(const CJXQPDF_Font& font) const {
  return ScaleBox({0, 0, static_cast<float>(font.GetDescent()), static_cast<float>(font.GetAscent())},
                  GetFontSize());
}

CJXQ_FloatRect CJXQPDF_TextObject::CalcTextBox(const CJXQ_Matrix* matrix, pdf::CharExtent extent) const {
  if (!GetFont()) return {};
  const CJXQ_Matrix to_user = matrix ? *matrix : GetTextMatrix();
  std::optional<CJXQ_FloatRect> all;
  for (int i = 0; i < CountItems(); ++i) {
    if (items_[i].IsKerning()) continue;
    const pdf::TextItemInfo item = GetItemInfo(i);
    CJXQ_FloatRect box = MeasureGlyph(*this, item.code, extent);
    if (extent == pdf::CharExtent::Font) {
      box.left = 0;
      box.right = ScaleToFontSize(GetFont()->GetCharAdvance(item.code), GetFontSize());
    }
    if (std::abs(box.Width()) < kBlankGlyphSize) box.right = box.left + 1;
    box.Translate(item.origin.x, item.origin.y);
    box.Transform(to_user);
    if (all) box.Union(*all);
    all = box;
  }
  return all.value_or(CJXQ_FloatRect{});
}

std::optional<pdf::TextCharBox> CJXQPDF_TextObject::GetCharBox(int item_index, const CJXQ_Matrix* matrix,
                                                               pdf::CharExtent extent) const {
  const CJXQPDF_Font* font = GetFont();
  if (!font || item_index < 0 || item_index >= CountItems()) return std::nullopt;
  const pdf::TextItemInfo item = GetItemInfo(item_index);
  if (item.code == pdf::kKerningCode) return pdf::TextCharBox{item, {}, {}};

  CJXQ_FloatRect box = MeasureGlyph(*this, item.code, extent);
  if (std::abs(box.Height()) < kBlankGlyphSize) box.top = box.bottom + GetFontSize();
  if (std::abs(box.Width()) < kBlankGlyphSize) box.right = box.left + GetCharAdvance(item.code);
  box.Translate(item.origin.x, item.origin.y);

  const CJXQ_Matrix to_user = matrix ? *matrix : GetTextMatrix();
  pdf::TextCharBox character{item, to_user.TransformRect(box), to_user.Transform(item.origin)};
  if (!matrix) return character;
  if (font->IsVerticalCIDFont()) {
    character.origin = MakeRectCenterRotationMatrix(character.box, 270).Transform(character.origin);
  } else {
    StretchToAdvance(character, GetCharAdvance(item.code) * matrix->a);
  }
  return character;
}

std::optional<CJXQ_FloatRect> CJXQPDF_TextObject::GetCharRect(int item_index) const {
  if (!GetFont() || item_index < 0 || item_index >= CountItems()) return std::nullopt;
  if (!items_[item_index].IsKerning()) return RectOfChar(*this, items_[item_index]);

  const std::optional<CJXQ_FloatRect> before = RectOfNearestChar(*this, item_index, -1);
  const std::optional<CJXQ_FloatRect> after = RectOfNearestChar(*this, item_index, 1);
  if (before && after) return CJXQ_FloatRect{before->right, after->left, before->bottom, before->top};
  return before ? before : after;
}

std::optional<CJXQ_Quad> CJXQPDF_TextObject::GetRangeQuad(int first_item, int item_count,
                                                          const CJXQ_Matrix* matrix) const {
  if (!GetFont() || item_count <= 0 || first_item < 0 || item_count > CountItems() - first_item) {
    return std::nullopt;
  }
  // Turned text is measured level and turned back.
  CJXQ_Matrix level = matrix ? *matrix : GetTextMatrix();
  const float angle = VectorAngleDegrees({level.a, level.b});
  const bool is_turned = angle >= kLevelDegrees && angle <= 360 - kLevelDegrees;
  const CJXQ_FloatRect whole = is_turned ? CalcTextBox() : CJXQ_FloatRect{};
  if (is_turned) level.Concat(MakeRectCenterRotationMatrix(whole, angle, /*reverse=*/true));

  CJXQ_FloatRect covered;
  for (int i = first_item; i < first_item + item_count; ++i)
    covered.UnionNonEmpty(GetCharBox(i, &level)->box);
  CJXQ_Quad quad = CJXQ_Quad::FromRect(covered);
  if (!is_turned) return quad;

  quad.Transform(MakeRectCenterRotationMatrix(whole, angle));
  if (GetFont()->IsVerticalCIDFont()) std::ranges::rotate(quad.corners, quad.corners.begin() + 1);
  return quad;
}

std::optional<int> CJXQPDF_TextObject::HitTestChar(CJXQ_PointF point, const CJXQ_FloatRect& line) const {
  if (!GetFont() || items_.empty() || !line.ContainsPoint(point.x, point.y)) return std::nullopt;
  const CJXQ_Matrix to_user = GetTextMatrix();
  CJXQ_FloatRect previous;
  for (int i = 0; i < CountItems(); ++i) {
    if (items_[i].IsKerning()) continue;
    CJXQ_FloatRect box = to_user.TransformRect(RectOfChar(*this, items_[i]));
    box.bottom = line.bottom;
    box.top = line.top;
    if (previous.IsEmpty()) previous = box;
    const bool is_in_gap = previous.right <= point.x && point.x <= box.left;
    if (box.ContainsPoint(point.x, point.y) || is_in_gap || point.x < previous.left) return i;
    previous = box;
  }
  return point.x > previous.right ? std::optional(CountItems() - 1) : std::nullopt;
}

CJXQ_Matrix CJXQPDF_TextObject::GetRotationMatrix(bool inverse) const {
  const CJXQ_Matrix to_user = GetTextMatrix();
  return MakeRectCenterRotationMatrix(CalcTextBox(), VectorAngleDegrees({to_user.a, to_user.b}), inverse);
}
