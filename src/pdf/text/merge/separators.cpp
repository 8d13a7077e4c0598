// What keeps two pieces of text apart although they lie close: a rule between them, or a picture drawn
// between them.

#include <algorithm>

#include "pdf/page/page_objects.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_object.h"
#include "pdf/text/merge/merge_geometry.h"
#include "pdf/text/merge/placed_objects.h"
#include "pdf/text/merge/text_box_merge.h"

namespace {

// Beyond these the tests are left out.
constexpr size_t kCrowdedPageObjects = 1500;
constexpr size_t kMaxPaths = 1500;
constexpr size_t kMaxObjectsBetween = 50;
constexpr size_t kMaxBlockingRects = 50;

constexpr float kGrazingWidth = 1;  // how far a blocking rectangle may reach into a text

bool IsGroundOf(const CJXQ_FloatRect& path, const CJXQ_FloatRect& text) {
  return pdf::OverlapBothWays(path, text, pdf::kCoveringOverlap) || path.ContainsRect(text);
}

// The ground of some words in the middle of a line, such as a sample of code. In tables the next cell's text
// is further away.
bool IsGroundWithinLine(const CJXQ_FloatRect& path, const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) {
  constexpr float kWidestBlank = 0.5f, kLowest = 0.7f, kHighest = 2;  // in heights of the text
  const float height = std::max(a.Height(), b.Height());
  const CJXQ_FloatRect line = pdf::United(a, b);
  return pdf::ShareRow(a, b) && pdf::HorizontalGap(a, b) < kWidestBlank * height &&
         path.Height() > kLowest * height && path.Height() < kHighest * height && path.Width() > height &&
         path.left > line.left - height && path.right < line.right + height;
}

bool PathSeparates(const CJXQ_FloatRect& path, const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) {
  if (!path.Overlaps(pdf::United(a, b)) || (IsGroundOf(path, a) && IsGroundOf(path, b)) ||
      IsGroundWithinLine(path, a, b))
    return false;
  const bool touches_a = path.Overlaps(a), touches_b = path.Overlaps(b);
  if (!touches_a && !touches_b) return true;
  if (touches_a && touches_b) return !pdf::ShareRow(a, b);
  // A frame around one of them.
  return std::min(a.top, b.top) <= path.top && path.bottom <= std::max(a.bottom, b.bottom) &&
         path.left <= std::max(a.left, b.left) && std::min(a.right, b.right) <= path.right;
}

// Rows may be so low that a rule of their table runs through the room that the font claims above its letters.
bool RuleSeparatesRows(const CJXQ_FloatRect& rule, const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) {
  const auto [lower, upper] = std::minmax({a.Center().y, b.Center().y});
  const float y = rule.Center().y;
  return rule.Width() > rule.Height() && lower < y && y < upper && !pdf::ShareRow(a, b) &&
         rule.left <= std::max(a.left, b.left) && std::min(a.right, b.right) <= rule.right;
}

}  // namespace

void CPDFSDK_TextObjMerge::IndexPaths() {
  if (HasMode(pdf::merge_mode::kReading) || paths_.size() > kMaxPaths) return;
  constexpr float kThickness = 0.5f;  // of a line that has none
  std::vector<CJXQ_FloatRect> boxes;
  for (const MergePathRect& record : paths_) boxes.emplace_back(record.rect).Inflate(kThickness, kThickness);
  path_index_.emplace(std::move(boxes));
}

bool CPDFSDK_TextObjMerge::SeparatorBetween(const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) const {
  if (!path_index_) return false;
  const auto separates = [&](size_t i) {
    return PathSeparates(paths_[i].rect, a, b) && !claimed_paths_.contains(paths_[i].path);
  };
  return std::ranges::any_of(grid_rules_,
                             [&](const CJXQ_FloatRect& rule) {
                               return PathSeparates(rule, a, b) || RuleSeparatesRows(rule, a, b);
                             }) ||
         path_index_->FindFirst(pdf::United(a, b), 0, separates);
}

bool CPDFSDK_TextObjMerge::ObjectBetweenInContentOrder(const TextObjAttr& a, const TextObjAttr& b) const {
  if (HasMode(pdf::merge_mode::kReading) || !page_ || page_->CountObjects() > kCrowdedPageObjects)
    return false;
  const std::optional<size_t> index_a = page_->GetObjectIndex(a.object),
                              index_b = page_->GetObjectIndex(b.object);
  if (!index_a || !index_b) return false;
  const auto [first, last] = std::minmax(*index_a, *index_b);
  if (last - first > kMaxObjectsBetween) return false;

  const float text_height = std::max(a.box.Height(), b.box.Height());
  for (size_t i = first + 1; i < last; ++i) {
    const CJXQPDF_PageObject& object = *page_->GetObjectAtIndex(i);
    if (object.IsText()) continue;
    const CJXQPDF_PathObject* path = object.AsPath();
    if (!path) return true;
    if (claimed_paths_.contains(path)) continue;
    const CJXQ_Matrix upright = UprightRotation(*page_, VectorAngleDegrees({path->matrix.a, path->matrix.b}));
    const CJXQ_FloatRect box = pdf::BoxOfPathUnder(*path, upright);
    if (pdf::AtMost(text_height, box.Height()) && !IsGroundWithinLine(box, a.box, b.box)) return true;
  }
  return false;
}

bool CPDFSDK_TextBoxMerge::RectListSeparates(const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) const {
  if (blocking_rects_.size() > kMaxBlockingRects) return false;
  return std::ranges::any_of(blocking_rects_, [&](const CJXQ_FloatRect& rect) {
    return rect.Overlaps(pdf::United(a, b)) && pdf::AtMost(rect.Intersected(a).Width(), kGrazingWidth) &&
           pdf::AtMost(rect.Intersected(b).Width(), kGrazingWidth) &&
           !pdf::AtMost(rect.right, std::min(a.right, b.right)) &&
           !pdf::AtMost(std::max(a.left, b.left), rect.left);
  });
}
