/*
 * Holds the items of a text object, places them along the line and measures what they paint. The
 * setters fill items_ with characters and kernings in reading order; CalcPositions then turns
 * advances, spacings and kernings into a distance for each character, and the queries and
 * MeasurePaintedBox read those distances. SetSegments and SetCharCodesFromWide leave that step to
 * the caller. adjustments_ runs parallel to items_ by item index, so a change to one list must be
 * matched in the other. The painted box is kept between calls, hence the care about when it is
 * measured, moved or forgotten.
 */
#include "pdf/page/text_object.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "pdf/font/fonts/cid_font.h"
#include "pdf/page/text_metrics.h"

using pdf::ScaleToFontSize;
using pdf::TextItem;

namespace {

// Where the search for a text's extent starts, from both sides.
constexpr float kFarAway = 10000;

bool HasItem(size_t count, int index) { return index >= 0 && static_cast<size_t>(index) < count; }

// -1 when there are fewer characters.
int ItemIndexOfChar(std::span<const TextItem> items, int char_index) {
  for (int i = 0; i < std::ssize(items); ++i) {
    // Only characters count down, as a kerning ends the test before the decrement. In H, kerning,
    // H the character 1 is item 2. A negative index finds nothing.
    if (!items[i].IsKerning() && char_index-- == 0) return i;
  }
  return -1;
}

pdf::CharAndKerning CharAndKerningAt(std::span<const TextItem> items, size_t index) {
  // Only the item right behind the character is looked at. An empty string in a "TJ" array can
  // leave two kernings in a row, and then the second is not reported.
  const bool is_kerned = index + 1 < items.size() && items[index + 1].IsKerning();
  return {items[index].code, is_kerned ? items[index + 1].position : 0};
}

// Word spacing belongs to the one-byte code 32, not to whatever looks like a space.
bool TakesWordSpacing(const CJXQPDF_Font& font, uint32_t code) {
  if (code != ' ') return false;
  // A CID font may read the code 32 from two bytes, and such a character gets no word spacing.
  return font.GetKind() != FontKind::kCID || font.AsCIDFont()->GetCharSizeForEdit(code) == 1;
}

}  // namespace

CJXQ_Matrix CJXQPDF_TextObject::GetTextMatrix() const {
  CJXQ_Matrix matrix =
      (text_state ? text_state->matrix : pdf::LinearMap{}).ToMatrix(position_.x, position_.y);
  if (horizontal_factor != 0) matrix.a *= horizontal_factor;
  return matrix;
}

void CJXQPDF_TextObject::SetPosition(CJXQ_PointF position) {
  // The box has to be fetched before position_ changes: if it is measured only now, it is measured
  // from the old position, and the shift below would otherwise count twice.
  CJXQ_FloatRect box = GetPaintedBox();
  box.Translate(position.x - position_.x, position.y - position_.y);
  SetPaintedBox(box);
  // Each axis is compared with the old position, so these lines must precede the assignment.
  if (position_.x != position.x) rest_of_matrix_.e = 0;
  if (position_.y != position.y) rest_of_matrix_.f = 0;
  position_ = position;
}

void CJXQPDF_TextObject::Transform(const CJXQ_Matrix& matrix) {
  const CJXQ_Matrix moved = GetTextMatrix() * matrix;
  text_state.GetModify().matrix = pdf::LinearMap::Of(moved);
  position_ = {moved.e, moved.f};
  rest_of_matrix_ = {0, 0, 0, 0, 0, 0};
  // The distances do not depend on the matrix, but with a font this also drops the painted box,
  // which does.
  CalcPositions();
}

CJXQ_FloatRect CJXQPDF_TextObject::GetBBox(const CJXQ_Matrix* matrix) const {
  const CJXQ_Matrix combined = matrix ? GetTextMatrix() * *matrix : GetTextMatrix();
  return CalcTextBox(&combined);
}

void CJXQPDF_TextObject::CopyFrom(const CJXQPDF_PageObject& other) {
  // `other` must be a text object.
  const CJXQPDF_TextObject& source = *other.AsText();
  position_ = source.position_;
  rest_of_matrix_ = source.rest_of_matrix_;
  items_ = source.items_;
  adjustments_ = source.adjustments_;
  content_marks = source.content_marks;
}

bool CJXQPDF_TextObject::KeepItems(int first, int end) {
  GetPaintedBox();  // measures it, while all items are there
  const int count = CountItems();
  // `end` is limited first, so that `first` can be limited by it: asking for [3, 1) of five items
  // gives [1, 1), which leaves none. The distances are not computed anew, which is why the
  // remaining characters stay in place.
  end = std::clamp(end, 0, count);
  first = std::clamp(first, 0, end);
  const auto cut = [&](auto& list) {
    list.resize(end);
    list.erase(list.begin(), list.begin() + first);
  };
  cut(items_);
  // A list shorter than `end` is filled up with zero adjustments by the resize, so the erase stays
  // within it. An empty list stays empty.
  if (!adjustments_.empty()) cut(adjustments_);
  return CountItems() != count;
}

int CJXQPDF_TextObject::CountChars() const {
  return CountItems() - static_cast<int>(std::ranges::count_if(items_, &TextItem::IsKerning));
}

pdf::TextItemInfo CJXQPDF_TextObject::GetItemInfo(int item_index) const {
  if (!HasItem(items_.size(), item_index)) return {};
  const TextItem& item = items_[item_index];
  const CJXQPDF_Font* font = GetFont();
  if (item.IsKerning() || !font || !font->IsVerticalCIDFont()) return {item.code, {item.position, 0}};

  const CJXQPDF_CIDFont& cid_font = *font->AsCIDFont();
  const pdf::VerticalOrigin origin = cid_font.GetVertOrigin(cid_font.CIDFromCharCode(item.code));
  // In vertical writing the distance runs along y, and the glyph's vertical origin is taken off
  // both axes. With size 10, a distance of -15 and an origin of (500, 880), the result is (-5,
  // -23.8).
  return {
      item.code,
      {-ScaleToFontSize(origin.x, GetFontSize()), item.position - ScaleToFontSize(origin.y, GetFontSize())}};
}

pdf::TextItemInfo CJXQPDF_TextObject::GetCharInfo(int char_index) const {
  return GetItemInfo(ItemIndexOfChar(items_, char_index));
}

pdf::CharAndKerning CJXQPDF_TextObject::GetCharCodeAndKerning(int char_index) const {
  const int index = ItemIndexOfChar(items_, char_index);
  return index < 0 ? pdf::CharAndKerning{} : CharAndKerningAt(items_, index);
}

std::vector<uint32_t> CJXQPDF_TextObject::GetCharCodes() const {
  std::vector<uint32_t> codes;
  codes.reserve(items_.size());
  for (const TextItem& item : items_) {
    if (!item.IsKerning()) codes.push_back(item.code);
  }
  return codes;
}

std::vector<pdf::CharAndKerning> CJXQPDF_TextObject::GetCharCodesAndKernings() const {
  std::vector<pdf::CharAndKerning> chars;
  for (size_t i = 0; i < items_.size(); ++i) {
    if (!items_[i].IsKerning()) chars.push_back(CharAndKerningAt(items_, i));
  }
  return chars;
}

void CJXQPDF_TextObject::SetSegments(std::span<const pdf::TextSegment> segments) {
  items_.clear();
  adjustments_.clear();
  const CJXQPDF_Font* font = GetFont();
  if (!font) return;

  size_t count = 0;
  // Room for the codes of each segment and one kerning behind them.
  for (const pdf::TextSegment& segment : segments) count += font->CountCharCodes(segment.text) + 1;
  items_.reserve(count);
  for (const auto& [text, kerning] : segments) {
    for (size_t offset = 0; offset < text.size();) items_.push_back({font->ReadNextCharCode(text, offset)});
    // A kerning ahead of the first character is dropped, so the list never starts with one.
    if (!items_.empty()) items_.push_back({pdf::kKerningCode, kerning});
  }
  // Whenever there are items, the last is the kerning of the last segment. [(H) -1000 (HH)] thus
  // ends up as H, kerning, H, H.
  if (!items_.empty()) items_.pop_back();
}

void CJXQPDF_TextObject::SetCharCodesFromWide(std::span<const pdf::WideTextSegment> segments) {
  items_.clear();
  adjustments_.clear();
  for (const auto& [text, kerning] : segments) {
    // No font is needed here. A character outside the basic plane becomes two codes, one for each
    // surrogate.
    for (const char16_t unit : text) items_.push_back({unit});
    if (!items_.empty()) items_.push_back({pdf::kKerningCode, kerning});
  }
  if (!items_.empty()) items_.pop_back();
}

void CJXQPDF_TextObject::SetCharCodes(std::span<const uint32_t> codes, std::span<const float> kernings) {
  adjustments_.clear();
  SetCharCodesFromVectors(codes, kernings);
}

void CJXQPDF_TextObject::SetCharCodesFromVectors(std::span<const uint32_t> codes,
                                                 std::span<const float> kernings) {
  items_.resize(codes.size());
  for (size_t i = 0; i < codes.size(); ++i) {
    // For the codes A, kKerningCode, B and the kernings 50, 0 the middle item gets 50. The value
    // given to a character is overwritten by CalcPositions if there is a font.
    items_[i] = {codes[i], i > 0 && i <= kernings.size() ? kernings[i - 1] : 0};
  }
  CalcPositions();
}

CJXQ_PointF CJXQPDF_TextObject::CalcPositions(float horizontal_scale) {
  const CJXQPDF_Font* font = GetFont();
  if (!font) return {};
  const CJXQPDF_TextStateData& state = *text_state;
  const float size = state.font_size;
  // The average is taken over the whole text, so it has to be known before the first character is
  // placed.
  const float correction = AverageWidthCorrection(*font, size, items_);

  float position = 0;
  for (TextItem& item : items_) {
    if (item.IsKerning()) {
      // Kernings count backwards: -1000 at size 10 moves the next character 10 further on.
      position -= ScaleToFontSize(item.position, size);
      continue;
    }
    item.position = position;
    position += CharWidth(*font, size, item.code, correction);
    if (TakesWordSpacing(*font, item.code)) position += state.word_spacing;
    position += state.char_spacing;
  }
  ForgetPaintedBox();
  // The scale goes into the returned movement only; the stored distances stay unscaled, and
  // vertical text ignores it. The spacing after the last character is part of the movement.
  return font->IsVerticalCIDFont() ? CJXQ_PointF{0, position} : CJXQ_PointF{position * horizontal_scale, 0};
}

CJXQ_FloatRect CJXQPDF_TextObject::MeasurePaintedBox() const {
  const CJXQPDF_Font* font = GetFont();
  if (!font) return {};
  const CJXQPDF_TextStateData& state = *text_state;
  const float size = state.font_size;
  const bool vertical = font->IsVerticalCIDFont();

  // x runs along the line, in text space; y across it, in thousandths of the font size.
  CJXQ_FloatRect extent{kFarAway, -kFarAway, kFarAway, -kFarAway};
  for (const TextItem& item : items_) {
    if (item.IsKerning()) continue;
    CJXQ_FloatRect glyph = pdf::GlyphBoxFromTextPosition(*font, item.code, vertical);
    // Swaps the axes so that the loop can treat both directions alike; the extent is swapped back
    // after it.
    if (vertical) glyph = {glyph.bottom, glyph.top, glyph.left, glyph.right};
    extent.UpdateRect(item.position + ScaleToFontSize(glyph.left, size), glyph.bottom);
    extent.UpdateRect(item.position + ScaleToFontSize(glyph.right, size), glyph.top);
  }
  extent.bottom = ScaleToFontSize(extent.bottom, size);
  extent.top = ScaleToFontSize(extent.top, size);
  if (vertical) extent = {extent.bottom, extent.top, extent.left, extent.right};

  CJXQ_FloatRect box = GetTextMatrix().TransformRect(extent);
  // The line width applies after the matrix, so a width of 4 adds 2 on each side whatever the
  // text's scale.
  if (pdf::Strokes(state.render_mode) && stroke_style) {
    box.Inflate(stroke_style->line_width / 2, stroke_style->line_width / 2);
  }
  return box;
}

void CJXQPDF_TextObject::SetItemAdjustments(std::vector<pdf::TextItemAdjustment> adjustments) {
  adjustments_ = std::move(adjustments);
}

pdf::TextItemAdjustment CJXQPDF_TextObject::GetItemAdjustment(int item_index) const {
  // The shorter list sets the limit, so an item without an adjustment gets zero. The -1 for a
  // missing character fails here, too.
  if (!HasItem(std::min(items_.size(), adjustments_.size()), item_index)) return {};
  return adjustments_[item_index];
}

pdf::TextItemAdjustment CJXQPDF_TextObject::GetCharAdjustment(int char_index) const {
  return GetItemAdjustment(ItemIndexOfChar(items_, char_index));
}

bool CJXQPDF_TextObject::HasItemOffsets() const {
  for (size_t i = 0; i < std::min(items_.size(), adjustments_.size()); ++i) {
    const CJXQ_PointF offset = adjustments_[i].offset;
    if (!items_[i].IsKerning() && std::max(std::abs(offset.x), std::abs(offset.y)) > FLT_EPSILON) return true;
  }
  return false;
}
