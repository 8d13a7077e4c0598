// The rectangles that cover a range of characters, and the characters that lie in a rectangle.

#include <algorithm>
#include <cmath>
#include <span>

#include "pdf/page/text_object.h"
#include "pdf/text/text_page.h"

using pdf::CharRange;
using pdf::SelectionRect;

namespace {

using Records = std::span<const PageCharRecord>;

constexpr float kLeastGlyphSize = 0.01f;
constexpr float kLevelDegrees = 0.5f;

// Generated characters, and boxes under 0.01 in width or height, add no area to a rectangle.
bool Shows(const PageCharRecord& record) {
  return !record.IsGenerated() && record.box.Width() >= kLeastGlyphSize &&
         record.box.Height() >= kLeastGlyphSize;
}

bool Intersect(const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) { return !a.Intersected(b).IsEmpty(); }

// Gathers characters into one rectangle for each merged line.
class RectBuilder {
 public:
  RectBuilder(const pdf::TextBoxTable& lines, bool lists_indexes)
      : lines_(lines), lists_indexes_(lists_indexes) {}

  // Records must come in page order and outlive the builder, which keeps a pointer to the last one
  // shown.
  void Add(const PageCharRecord& record, int index) {
    if (!Shows(record)) {
      // A generated blank has no area but is listed with the open rectangle. Between two lines it
      // goes to the first, because that one is closed only when the next visible character
      // arrives.
      if (lists_indexes_ && record.IsGenerated() && record.unicode == u' ')
        open_.char_indexes.push_back(index);
      return;
    }
    // The old object's quad has to be added before its item range is reset below. A new object on
    // the same line goes on with the same rectangle.
    if (last_ && last_->text_object != record.text_object) {
      CloseObject();
      if (!lines_.OnSameLine(last_->text_object, record.text_object)) CloseRect();
    }
    if (!last_ || last_->text_object != record.text_object) first_item_ = last_item_ = record.item_index;
    // Right-to-left runs are stored in reading order, so item indexes may fall: 5, 4, 3 gives
    // first 3 and last 5.
    first_item_ = std::min(first_item_, record.item_index);
    last_item_ = std::max(last_item_, record.item_index);
    open_.rect.UnionNonEmpty(record.box);
    if (lists_indexes_) open_.char_indexes.push_back(index);
    last_ = &record;
  }

  std::vector<SelectionRect> Finish() {
    // A range without any visible character gives no rectangle, even if blanks were listed.
    if (last_) {
      CloseObject();
      CloseRect();
    }
    return std::move(rects_);
  }

 private:
  void CloseObject() {
    const float angle = VectorAngleDegrees({last_->matrix.a, last_->matrix.b});
    // Angles wrap around at 360, so 0.2 and 359.8 degrees both count as level.
    const bool is_level = angle < kLevelDegrees || angle > 360 - kLevelDegrees;
    // A single level item is covered by its own box; several items, or turned text, need the quad
    // of the item range.
    const std::optional<CJXQ_Quad> quad =
        first_item_ == last_item_ && is_level
            ? CJXQ_Quad::FromRect(last_->box)
            : last_->text_object->GetRangeQuad(first_item_, last_item_ - first_item_ + 1, &last_->matrix);
    if (quad) pdf::AccumulateQuad(open_.quad, *quad);
  }

  void CloseRect() {
    // Here last_ is still a record of the line being closed, since Add moves it on only
    // afterwards.
    if (const auto line = lines_.GetLineQuad(last_->text_object))
      open_.quad.MergeAligned(*line, /*across_only=*/true);
    rects_.push_back(std::exchange(open_, {}));
  }

  const pdf::TextBoxTable& lines_;
  const bool lists_indexes_;
  std::vector<SelectionRect> rects_;
  SelectionRect open_;
  const PageCharRecord* last_ = nullptr;
  int first_item_ = 0, last_item_ = 0;  // of the last record's object
};

std::vector<SelectionRect> BuildRects(Records records, CharRange range, RectBuilder builder,
                                      const CJXQ_FloatRect& clip = {}) {
  for (int i = range.start; i < range.End(); ++i) {
    // An empty clip, which is the default, lets every record of the range through.
    if (clip.IsEmpty() || Intersect(clip, records[i].box)) builder.Add(records[i], i);
  }
  return builder.Finish();
}

// With `takes_space`, a space goes with the character before it.
std::vector<CharRange> FindSegments(Records records, bool takes_space,
                                    base::FunctionRef<bool(const PageCharRecord&)> is_inside) {
  std::vector<CharRange> segments;
  bool follows_inside = false;
  for (int i = 0; i < std::ssize(records); ++i) {
    const bool inside = is_inside(records[i]);
    // Only one space is taken, as follows_inside is false after it. With a character inside at 3
    // and blanks outside at 4 and 5, the segment is start 3, count 2.
    if (inside || (takes_space && follows_inside && records[i].unicode == u' ')) {
      if (segments.empty() || segments.back().End() != i) segments.push_back({i, 0});
      ++segments.back().count;
    }
    follows_inside = inside;
  }
  return segments;
}

std::vector<CharRange> FindContained(Records records, const CJXQ_FloatRect& rect, bool takes_space) {
  return FindSegments(records, takes_space,
                      [&](const PageCharRecord& record) { return rect.ContainsRect(record.box); });
}

// Covers the gaps as well: segments at 2 with count 3 and at 9 with count 2 give start 2, count 9,
// including characters outside the rectangle.
CharRange FirstToLast(std::span<const CharRange> segments) {
  if (segments.empty()) return {};
  return {segments.front().start, segments.back().End() - segments.front().start};
}

}  // namespace

// ComputeRangeRects calls this while it holds cache_mutex_, which matters to anyone who would add
// a lock here.
std::vector<SelectionRect> CJXQPDF_TextPage::GetRangeRects(int start, int count) const {
  if (start < 0) return {};
  return BuildRects(chars_.records, Clamped(start, count), {box_table_, /*lists_indexes=*/false});
}

std::vector<SelectionRect> CJXQPDF_TextPage::GetRectsWithCharIndexes(int start, int count) const {
  if (start < 0) return {};
  const std::lock_guard lock(cache_mutex_);
  return BuildRects(chars_.records, Clamped(start, count), {box_table_, /*lists_indexes=*/true});
}

std::vector<SelectionRect> CJXQPDF_TextPage::GetClippedRects(const CJXQ_FloatRect& clip) const {
  return BuildRects(chars_.records, {0, CountRecords()}, {box_table_, /*lists_indexes=*/false}, clip);
}

CJXQ_WideString CJXQPDF_TextPage::GetTextInRect(const CJXQ_FloatRect& rect) const {
  CJXQ_WideString text;
  float baseline = 0;
  bool follows_inside = false, has_skipped_text = false;
  for (const PageCharRecord& record : chars_.records) {
    const bool inside = rect.ContainsRect(record.box);
    if (inside) {
      // A break is added only where text outside the rectangle was passed over and the baseline
      // has changed. With a rectangle around the left of two columns, "AB", the skipped right
      // column and "CD" on the next line give "AB", a break and "CD". Lines that follow each other
      // inside get no extra break.
      if (has_skipped_text && record.origin.y != baseline && !text.empty() && text.back() != u'\n')
        text += u"\r\n";
      if (record.unicode != 0) text += record.unicode;
      baseline = record.origin.y;
      has_skipped_text = false;
    } else if (record.unicode != u' ') {
      has_skipped_text = true;
    } else if (follows_inside) {
      // A blank that sticks out of the rectangle is kept if the character just before it is
      // inside.
      text += u' ';
    }
    follows_inside = inside;
  }
  return text;
}

CharRange CJXQPDF_TextPage::CountCharsInRect(const CJXQ_FloatRect& rect) const {
  if (rect.IsEmpty()) return {};
  return FirstToLast(FindContained(chars_.records, rect, /*takes_space=*/false));
}

// The center of the box decides, so characters cut by the edge count if their middle is inside.
CharRange CJXQPDF_TextPage::CountCharsCenteredInRect(const CJXQ_FloatRect& rect) const {
  if (rect.IsEmpty()) return {};
  return FirstToLast(FindSegments(chars_.records, /*takes_space=*/true, [&](const PageCharRecord& record) {
    return rect.ContainsPoint(record.box.Center().x, record.box.Center().y);
  }));
}

std::optional<int> CJXQPDF_TextPage::GetRectBaselineAngle(const CJXQ_FloatRect& rect) const {
  const CharRange range = FirstToLast(FindContained(chars_.records, rect, /*takes_space=*/true));
  // Looks back from the end for a character with a box, so that trailing blanks without one do not
  // set the angle. A single character gives no direction and ends in nullopt.
  for (int last = range.End() - 1; last > range.start; --last) {
    if (chars_.records[last].box.IsEmpty()) continue;
    const float angle = VectorAngleDegrees(chars_.records[last].origin - chars_.records[range.start].origin);
    // Reverses the sense of rotation and stays within 0 to 359: 90 becomes 270, and 0 gives 360 %
    // 360 = 0.
    return (360 - base::RoundToInt(angle)) % 360;
  }
  return std::nullopt;
}

// Returns -1 without records or for a negative start, and then leaves the rectangles of the call
// before in place. Otherwise GetCachedRect reads the new ones by index.
int CJXQPDF_TextPage::ComputeRangeRects(int start, int count) {
  if (!HasRecords() || start < 0) return -1;
  const std::lock_guard lock(cache_mutex_);
  cached_rects_ = GetRangeRects(start, count);
  return static_cast<int>(cached_rects_.size());
}

int CJXQPDF_TextPage::ComputeRectSegments(const CJXQ_FloatRect& corners, bool contain) {
  // Cleared before the early return, so that GetRectSegment finds nothing after a -1.
  cached_segments_.clear();
  if (!HasRecords()) return -1;
  const CJXQ_FloatRect rect = corners.Normalized();
  const auto reaches_in = [&](const PageCharRecord& record) {
    // The origin is tested too, so that a character whose box is empty can still be hit.
    return Intersect(rect, record.box) || rect.ContainsPoint(record.origin.x, record.origin.y);
  };
  cached_segments_ = contain ? FindContained(chars_.records, rect, /*takes_space=*/true)
                             : FindSegments(chars_.records, /*takes_space=*/true, reaches_in);
  return static_cast<int>(cached_segments_.size());
}

// Returns a copy made under the lock, so a later ComputeRangeRects cannot change it in the
// caller's hands.
std::optional<SelectionRect> CJXQPDF_TextPage::GetCachedRect(int index) const {
  const std::lock_guard lock(cache_mutex_);
  return index >= 0 && index < std::ssize(cached_rects_) ? std::optional(cached_rects_[index]) : std::nullopt;
}

std::optional<int> CJXQPDF_TextPage::GetCachedRectBaselineAngle(int index) const {
  const std::optional<SelectionRect> cached = GetCachedRect(index);
  return cached ? GetRectBaselineAngle(cached->rect) : std::nullopt;
}

std::optional<CharRange> CJXQPDF_TextPage::GetRectSegment(int index) const {
  return index >= 0 && index < std::ssize(cached_segments_) ? std::optional(cached_segments_[index])
                                                            : std::nullopt;
}
