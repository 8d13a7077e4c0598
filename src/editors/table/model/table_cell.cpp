/*
 * Derives the rectangles of a cell from one stored rectangle, and keeps the list of what lies in
 * the cell. Borders straddle the stored rectangle, so half of each width lies outside it and half
 * inside; the content rectangle then takes off the paddings as well. The contents are weak
 * pointers: GetContents filters out those that are gone or removed, and the queries build on it,
 * while adding, sorting and repositioning work on the raw list.
 */
#include "editors/table/model/table_cell.h"

#include <algorithm>
#include <functional>

#include "editors/handles/edit_handle.h"

namespace {

// Moves each side of the rectangle inwards.
CJXQ_FloatRect Narrowed(CJXQ_FloatRect rect, const base::PerSide<float>& by) {
  return {rect.left + by.left, rect.right - by.right, rect.bottom + by.bottom, rect.top - by.top};
}

base::PerSide<float> HalfBorders(const base::PerSide<TableBorderSide>& sides) {
  return {sides.left.width / 2, sides.bottom.width / 2, sides.right.width / 2, sides.top.width / 2};
}

}  // namespace

CJXQ_FloatRect CJXQPDF_TableDataCell::GetOuterRect() const {
  const base::PerSide<float> half = HalfBorders(sides);
  // Narrowing by negative amounts widens: a left border 2 wide moves the left side out by 1.
  return Narrowed(rect_.Normalized(), {-half.left, -half.bottom, -half.right, -half.top});
}

CJXQ_FloatRect CJXQPDF_TableDataCell::GetInnerRect() const {
  return Narrowed(rect_.Normalized(), HalfBorders(sides));
}

CJXQ_FloatRect CJXQPDF_TableDataCell::GetContentRect() const {
  const CJXQ_FloatRect inner = GetInnerRect();
  const CJXQ_FloatRect content = Narrowed(inner, padding);
  return content.IsEmpty() ? inner : content;
}

CJXQ_FloatRect CJXQPDF_TableDataCell::GetContentBounds() const {
  CJXQ_FloatRect bounds;
  for (const auto& content : GetContents()) bounds.UnionNonEmpty(content->GetBoundingRect(false));
  if (!bounds.IsEmpty()) return bounds;
  constexpr float kHalf = 4;
  const CJXQ_PointF centre = rect_.Center();
  bounds = {centre.x - kHalf, centre.x + kHalf, centre.y - kHalf, centre.y + kHalf};
  // A cell narrower or lower than the 8 by 8 box gives its own sides instead: one 6 wide and 20
  // high yields a box 6 wide and 8 high.
  if (rect_.Width() < 2 * kHalf) bounds.left = rect_.left, bounds.right = rect_.right;
  if (rect_.Height() < 2 * kHalf) bounds.bottom = rect_.bottom, bounds.top = rect_.top;
  return bounds;
}

void CJXQPDF_TableDataCell::SetPadding(base::Side side, float value) {
  if (value >= 0) padding[side] = value;
}

void CJXQPDF_TableDataCell::SetAlignmentFlags(int flags) {
  using namespace editors::cell_alignment;
  const int horizontal = flags & kRight ? kRight : flags & kCentre ? kCentre : kLeft;
  const int vertical = flags & kBottom ? kBottom : flags & kTop ? kTop : kMiddle;
  alignment = horizontal | vertical;
}

int CJXQPDF_TableDataCell::GetBorderMask() const {
  int mask = 0;
  for (const base::Side side : base::kSides) mask |= sides[side].shown ? 1 << static_cast<int>(side) : 0;
  return mask;
}

CJXQPDF_TableDataCell::Handles CJXQPDF_TableDataCell::GetContents() const {
  Handles live;
  for (const auto& content : contents) {
    if (auto handle = content.lock(); handle && !handle->IsRemoved()) live.push_back(std::move(handle));
  }
  return live;
}

bool CJXQPDF_TableDataCell::HasDrawings() const {
  return std::ranges::any_of(GetContents(), [](const auto& content) {
    return content->IsPathHandle() || content->IsShadingHandle();
  });
}

void CJXQPDF_TableDataCell::AddContent(Handle& handle) {
  // Removing it first keeps a handle from being listed twice; one that is added again goes to the
  // end.
  RemoveContent(handle);
  contents.push_back(handle.weak_from_this());
  handle.cell_row = row;
  handle.cell_column = column;
}

bool CJXQPDF_TableDataCell::RemoveContent(const Handle& handle) {
  // An expired entry locks to null, which equals no handle, so it stays in the list.
  return std::erase_if(contents, [&](const auto& content) { return content.lock().get() == &handle; }) > 0;
}

int CJXQPDF_TableDataCell::GetContentObjectRange(bool lowest) const {
  int place = -1;
  for (const auto& content : GetContents()) {
    const int index = content->IsEmpty() ? -1 : content->GetObjectIndex(lowest);
    if (index >= 0) place = place < 0 ? index : lowest ? std::min(place, index) : std::max(place, index);
  }
  return place;
}

void CJXQPDF_TableDataCell::SortContentObjects() {
  struct Entry {
    std::weak_ptr<Handle> handle;
    CJXQ_FloatRect rect;
  };
  std::vector<Entry> entries;
  for (const auto& content : contents) {
    // Expired entries are dropped here, but removed ones that still live are kept for Undo.
    if (const auto handle = content.lock()) entries.push_back({content, handle->GetObjectRect(false)});
  }
  std::ranges::stable_sort(entries, std::greater(), [](const Entry& entry) { return entry.rect.top; });
  // Tops within the tolerance of the first entry form a line: 10 and 9.99995 go together, and
  // their left sides decide. Putting the tolerance into a single comparison would not give a
  // consistent order. The first entry differs from itself by 0, so a line has at least one entry
  // and the loop advances.
  for (auto line = entries.begin(); line != entries.end();) {
    constexpr float kSameTop = 0.0001f;
    const auto end = std::find_if(
        line, entries.end(), [&](const Entry& entry) { return line->rect.top - entry.rect.top >= kSameTop; });
    std::stable_sort(line, end, [](const Entry& a, const Entry& b) { return a.rect.left < b.rect.left; });
    line = end;
  }
  contents.clear();
  for (Entry& entry : entries) contents.push_back(std::move(entry.handle));
}

void CJXQPDF_TableDataCell::SetPosition(int new_row, int new_column) {
  row = new_row;
  column = new_column;
  for (const auto& content : contents) {
    const auto handle = content.lock();
    if (!handle) continue;
    handle->cell_row = row;
    handle->cell_column = column;
  }
}
