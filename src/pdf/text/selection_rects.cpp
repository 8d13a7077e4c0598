// The rectangles that cover a range of characters, and the characters that lie in a rectangle.

#include <algorithm>
#include <cmath>
#include <span>

#include "pdf/page/text_object.h"
#include "pdf/text/text_page.h"

using pdf::CharRange;
using pdf::SelectionRect;

namespace {

constexpr float kLeastGlyphSize = 0.01f;
constexpr float kLevelDegrees = 0.5f;

bool Shows(const PageCharRecord& record) {
  return !record.IsGenerated() && record.box.Width() >= kLeastGlyphSize &&
         record.box.Height() >= kLeastGlyphSize;
}

// Gathers characters into one rectangle for each merged line.
class RectBuilder {
 public:
  explicit RectBuilder(const pdf::TextBoxTable& lines) : lines_(lines) {}

  void Add(const PageCharRecord& record) {
    if (!Shows(record)) return;
    if (last_ && last_->text_object != record.text_object) {
      CloseObject();
      if (!lines_.OnSameLine(last_->text_object, record.text_object)) CloseRect();
    }
    if (!last_ || last_->text_object != record.text_object) first_item_ = last_item_ = record.item_index;
    first_item_ = std::min(first_item_, record.item_index);
    last_item_ = std::max(last_item_, record.item_index);
    open_.rect.UnionNonEmpty(record.box);
    last_ = &record;
  }

  std::vector<SelectionRect> Finish() {
    if (last_) {
      CloseObject();
      CloseRect();
    }
    return std::move(rects_);
  }

 private:
  void CloseObject() {
    const float angle = VectorAngleDegrees({last_->matrix.a, last_->matrix.b});
    const bool is_level = angle < kLevelDegrees || angle > 360 - kLevelDegrees;
    const std::optional<CJXQ_Quad> quad =
        first_item_ == last_item_ && is_level
            ? CJXQ_Quad::FromRect(last_->box)
            : last_->text_object->GetRangeQuad(first_item_, last_item_ - first_item_ + 1, &last_->matrix);
    if (quad) pdf::AccumulateQuad(open_.quad, *quad);
  }

  void CloseRect() {
    if (const auto line = lines_.GetLineQuad(last_->text_object))
      open_.quad.MergeAligned(*line, /*across_only=*/true);
    rects_.push_back(std::exchange(open_, {}));
  }

  const pdf::TextBoxTable& lines_;
  std::vector<SelectionRect> rects_;
  SelectionRect open_;
  const PageCharRecord* last_ = nullptr;
  int first_item_ = 0, last_item_ = 0;  // of the last record's object
};

}  // namespace

std::vector<SelectionRect> CJXQPDF_TextPage::GetRangeRects(int start, int count) const {
  if (start < 0) return {};
  const CharRange range = Clamped(start, count);
  RectBuilder builder(box_table_);
  for (const PageCharRecord& record : std::span(chars_.records).subspan(range.start, range.count))
    builder.Add(record);
  return builder.Finish();
}

CJXQ_WideString CJXQPDF_TextPage::GetTextInRect(const CJXQ_FloatRect& rect) const {
  CJXQ_WideString text;
  float baseline = 0;
  bool follows_inside = false, has_skipped_text = false;
  for (const PageCharRecord& record : chars_.records) {
    const bool inside = rect.ContainsRect(record.box);
    if (inside) {
      if (has_skipped_text && record.origin.y != baseline && !text.empty() && text.back() != u'\n')
        text += u"\r\n";
      if (record.unicode != 0) text += record.unicode;
      baseline = record.origin.y;
      has_skipped_text = false;
    } else if (record.unicode != u' ') {
      has_skipped_text = true;
    } else if (follows_inside) {
      text += u' ';
    }
    follows_inside = inside;
  }
  return text;
}
