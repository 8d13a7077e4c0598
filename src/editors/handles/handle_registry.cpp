/*
 * Keeps the handles of each page in a list from the lowest layer to the topmost, and finds in it
 * what lies at a point, in a rectangle or next in the tab order. Hit tests walk the list from its
 * end, so that they meet the topmost handle first, and leave the exact test to the handle's
 * editor. The tables and the boxes of the page asked for last are cached, and changes of a list
 * are reported to OnListChanged. AddHandle appends without a look at the layer, so the order by
 * layer holds again only after SortPageByLayer or NormalizeLayers.
 */
#include "editors/handles/handle_registry.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <unordered_map>

#include "editors/manager/edit_manager.h"
#include "editors/section/section_edit.h"
#include "editors/table/model/table_edit_handle.h"
#include "pdf/page/form_object.h"
#include "pdf/page/page.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_object.h"
#include "pdf/sdk/page_view.h"

namespace {

// Smaller differences count as none, both between the sizes of boxes and between places in the tab
// order.
constexpr float kSamePlace = 0.0001f;

// A candidate is preferred if the present one is both wider and higher.
bool IsLarger(const CJXQ_FloatRect& best, const CJXQ_FloatRect& rect) {
  // A box of 100 by 20 gives way to one of 50 by 10, but not to one of 50 by 30, although that has
  // the smaller area.
  return best.Width() - rect.Width() >= kSamePlace && best.Height() - rect.Height() >= kSamePlace;
}

// Finds the smallest object around a point. Of equal ones it keeps the first, which is the topmost.
struct SmallestHit {
  void Offer(CJXQPDF_EditHandle& candidate, const CJXQ_FloatRect& rect) {
    // As long as the best box is empty, the next candidate is taken whatever its size.
    if (!best_rect.IsEmpty() && !IsLarger(best_rect, rect)) return;
    best = &candidate;
    best_rect = rect;
  }

  CJXQPDF_EditHandle* best = nullptr;
  CJXQ_FloatRect best_rect;
};

// Whether nothing below it shows through.
bool IsOpaque(const CJXQPDF_EditHandle& handle) {
  // A text never counts as opaque, since the page shows between its letters.
  const CJXQPDF_PageObject* const object = handle.IsTextHandle() ? nullptr : handle.GetPageObject();
  const CJXQPDF_PathObject* const path = object ? object->AsPath() : nullptr;
  // A path must be filled, because one that is only stroked hides nothing inside its outline. Any
  // transparency or other blend mode lets what is below show through.
  return object && (!path || path->IsFilled()) && object->general_state.GetFillAlpha() == 1 &&
         object->general_state.GetBlendMode() == BlendType::Normal;
}

// Returns the table with a ruling at the point, if `box` is that of something in it.
CJXQPDF_EditHandle* FindRulingAround(const CJXQPDF_EditManager& manager,
                                     const std::vector<CJXQPDF_EditHandle*>& tables,
                                     const CJXQ_FloatRect& box, CJXQ_PointF point) {
  constexpr float kLineWidth = 2;  // frames reach that far beyond the table
  const auto is_meant = [&](CJXQPDF_EditHandle* table) {
    // The box must lie within the table's own box, grown by the width of a line on each side. An
    // object that reaches further out is not part of the table, and keeps its hit.
    CJXQ_FloatRect around = table->GetBoundingRect(/*with_owner=*/false);
    around.Inflate(kLineWidth, kLineWidth);
    IJXQPDF_EditorBase* const editor = manager.GetEditorOf(table);
    return !table->IsRemoved() && around.ContainsRect(box) && editor && manager.CanEditHandle(table) &&
           editor->HitTableBorder(table, point);
  };
  const auto table = std::ranges::find_if(tables, is_meant);
  return table == tables.end() ? nullptr : *table;
}

// Whether a path fills a rectangle of the page but for its corners, which are this share of its sides.
bool FillsRect(const CJXQPDF_PathObject& path, const CJXQ_Matrix& form_to_page, CJXQ_FloatRect rect,
               float corner) {
  if (!path.IsFilled()) return false;
  // The path's own matrix comes first, then that of its form, if it has one.
  const CJXQ_Matrix to_page = path.matrix * form_to_page;
  // A negative amount shrinks the rectangle on each side. One of 80 by 20 with a share of 0.125
  // loses 10 on the left and right and 2.5 above and below, which leaves 60 by 15.
  rect.Inflate(-corner * rect.Width(), -corner * rect.Height());
  const auto fills = [&](float x, float y) {
    return path.path.PointInFill({x, y}, path.fill_rule, &to_page);
  };
  // Four points stand for the whole area. A path that fills only a thin rim misses them, as they
  // lie in its hole.
  return fills(rect.left, rect.bottom) && fills(rect.left, rect.top) && fills(rect.right, rect.bottom) &&
         fills(rect.right, rect.top);
}

// Whether a path with this box is the ground of the table cell at the point, and maybe of others. If not, it
// may be a logo, or a frame around some cells.
bool IsGroundOfCell(const std::vector<CJXQPDF_EditHandle*>& tables, const CJXQPDF_EditHandle& handle,
                    const CJXQ_FloatRect& box, CJXQ_PointF point) {
  constexpr float kMost = 0.5f;  // of the cell
  constexpr float kRoundCorner = 0.125f, kCornerOfOval = 0.33f, kRule = 1.5f;
  const CJXQPDF_PageObject* const object = handle.GetPageObject();
  const CJXQPDF_PathObject* const path = object ? object->AsPath() : nullptr;
  return path && std::ranges::any_of(tables, [&](const CJXQPDF_EditHandle* table) {
           // The cast needs a list of nothing but tables, as TablesOf returns it.
           const TableCellPtr cell = static_cast<const CJXQPDF_TableEditHandle*>(table)->CellAtPoint(point);
           if (!cell || table->IsRemoved()) return false;
           const CJXQ_FloatRect common = cell->GetRect().Intersected(box);
           // Arrows and ovals, too, if they are as large as the cell.
           CJXQ_FloatRect reach = box;
           reach.Inflate(kRule, kRule);
           // An oval as large as the cell misses the points at an eighth of the sides: measured
           // from the centre in half sides they are at 0.75, and 0.75² + 0.75² = 1.125 is more
           // than 1. At 0.33 they are at 0.34, and the sum of 0.23 is well inside. A smaller path
           // gets only the allowance for rounded corners.
           const float corner = reach.ContainsRect(cell->GetRect()) ? kCornerOfOval : kRoundCorner;
           // In a cell of 100 by 20 the common part must exceed 1000. A bar of 100 by 8 covers 800
           // and stays an object that can be hit.
           return common.Width() * common.Height() >
                      kMost * cell->GetRect().Width() * cell->GetRect().Height() &&
                  FillsRect(*path, handle.GetFormMatrix(), common, corner);
         });
}

}  // namespace

// Removes page after page, because handles may call the registry while they are destroyed.
EditHandleRegistry::~EditHandleRegistry() {
  while (!pages_.empty()) RemoveHandlesOfKind(pages_.begin()->first, {});
}

bool EditHandleRegistry::AddHandle(std::shared_ptr<CJXQPDF_EditHandle> handle, bool allow_duplicate) {
  if (!handle || !handle->IsValid()) return false;
  Handles& handles = pages_[handle->page];
  // A handle that is already listed counts as success, and the list stays as it is.
  if (!allow_duplicate && std::ranges::find(handles, handle) != handles.end()) return true;
  // Must come before the move, which leaves `handle` null.
  has_forms_ |= handle->form != nullptr;
  handles.push_back(std::move(handle));
  OnListChanged();
  return true;
}

void EditHandleRegistry::AddByLayer(const std::shared_ptr<CJXQPDF_EditHandle>& handle) {
  has_forms_ |= handle->form != nullptr;
  Handles& handles = pages_[handle->page];
  // This is a binary search, which relies on the order by layer.
  const auto on_layer = std::ranges::equal_range(handles, handle->layer, {}, &CJXQPDF_EditHandle::layer);
  if (std::ranges::find(on_layer, handle) != on_layer.end()) return OnListChanged();  // it has its place
  // The handle is listed, but not among those of its layer: the layer has changed since, and
  // sorting takes it to its new place.
  if (std::ranges::find(handles, handle) != handles.end()) return SortPageByLayer(handle->page);
  // It goes above the others of its layer: a new 3 among 1, 3, 3, 5 is inserted before the 5.
  handles.insert(std::ranges::upper_bound(handles, handle->layer, {}, &CJXQPDF_EditHandle::layer), handle);
  OnListChanged();
}

// The handles must not be null, and `page` must be their own page: RemoveHandle looks for a handle
// under the page that it names itself. Sorting also reports the change, so there is no call of
// OnListChanged here.
void EditHandleRegistry::AddHandles(const CPDFSDK_ViewPage* page, Handles new_handles) {
  has_forms_ |= std::ranges::any_of(new_handles, [](const auto& handle) { return handle->form; });
  Handles& handles = pages_[page];
  std::ranges::move(new_handles, std::back_inserter(handles));
  SortPageByLayer(page);
}

const EditHandleRegistry::Handles& EditHandleRegistry::GetPageHandles(const CPDFSDK_ViewPage* page) const {
  // Gives callers a list to refer to even for an unknown page, without making an entry for it.
  static const Handles kNone;
  const auto found = pages_.find(page);
  return found == pages_.end() ? kNone : found->second;
}

// Brings the stored matrices up to date after forms have moved. A handle outside of any form gets
// the default matrix.
void EditHandleRegistry::FollowForms() {
  if (!has_forms_) return;  // to undo a moved drawing is an event for each of its paths
  for (const auto& [page, handles] : pages_)
    for (const auto& handle : handles) handle->matrix = handle->GetFormMatrix();
}

bool EditHandleRegistry::RemoveHandle(const CJXQPDF_EditHandle* handle) {
  const auto page = handle ? pages_.find(handle->page) : pages_.end();
  if (page == pages_.end()) return false;
  const auto found = std::ranges::find(page->second, handle, &std::shared_ptr<CJXQPDF_EditHandle>::get);
  if (found == page->second.end()) return false;
  // This gives up the registry's share of the handle. If nobody else holds one, the handle is
  // destroyed here, and `handle` must not be used any more.
  page->second.erase(found);
  OnListChanged();
  return true;
}

void EditHandleRegistry::RemoveHandlesOfKind(const CPDFSDK_ViewPage* page,
                                             std::optional<editors::Kind> kind) {
  const auto found = pages_.find(page);
  if (found == pages_.end()) return;
  OnListChanged();
  Handles removed;  // keeps them until they are no longer in the registry
  if (kind) {
    Handles& handles = found->second;
    // The partition is stable, so the handles that remain keep their order by layer.
    const auto of_kind = std::stable_partition(handles.begin(), handles.end(),
                                               [&](const auto& handle) { return handle->kind != *kind; });
    removed.assign(std::move_iterator(of_kind), std::move_iterator(handles.end()));
    handles.erase(of_kind, handles.end());
  } else {
    removed = std::move(found->second);
    // The entry goes as well, not only its handles. The loop in the destructor ends because of
    // that.
    pages_.erase(found);
  }
}

CJXQPDF_EditHandle* EditHandleRegistry::FindHandle(const CPDFSDK_ViewPage* page,
                                                   const CJXQPDF_PageObject* object,
                                                   editors::Kind kind) const {
  const bool wants_text = kind == editors::Kind::Text || kind == editors::Kind::ScannedText;
  for (const auto& handle : GetPageHandles(page)) {
    // A null object must not match, because GetPageObject returns null for handles that have no
    // single object, and the first of these would be found.
    if (object && !(wants_text && handle->IsTextHandle()) && handle->GetPageObject() == object)
      return handle.get();
  }
  return nullptr;
}

CJXQPDF_EditHandle* EditHandleRegistry::FindHandle(const CPDFSDK_ViewPage* page,
                                                   const IJXQPDF_PageSectionEdit* section) const {
  for (const auto& handle : GetPageHandles(page)) {
    // A text has no section until it is edited. Without this test, null would find the first such
    // text.
    if (!section || !handle->IsTextHandle()) continue;
    if (static_cast<const CJXQPDF_TextEditHandle&>(*handle).section.get() == section) return handle.get();
  }
  return nullptr;
}

// ---- What lies here? ----

const std::vector<CJXQPDF_EditHandle*>& EditHandleRegistry::TablesOf(const CPDFSDK_ViewPage* page) const {
  // Only one page is remembered, so a call for another page builds the list anew. The pointers are
  // not owned, and the result must not be kept beyond a change of the handles.
  if (tables_ && tables_page_ == page) return *tables_;
  tables_page_ = page;
  // From here on the list exists, even if it stays empty. A page without tables is therefore
  // searched only once.
  tables_.emplace();
  for (const auto& handle : GetPageHandles(page)) {
    if (handle->IsTableHandle()) tables_->push_back(handle.get());
  }
  return *tables_;
}

const std::vector<CJXQ_FloatRect>& EditHandleRegistry::BoxesOf(const CPDFSDK_ViewPage* page) const {
  const Handles& handles = GetPageHandles(page);
  // Callers use one index for both lists: boxes[i] belongs to handles[i]. That is why the counts
  // must agree.
  if (boxes_page_ == page && boxes_.size() == handles.size()) return boxes_;
  boxes_page_ = page;
  boxes_.clear();
  boxes_.reserve(handles.size());
  for (const auto& handle : handles) boxes_.push_back(handle->GetBoundingRect(/*with_owner=*/false));
  return boxes_;
}

// Of texts that lie over each other it finds the smaller one, and not the watermark.
CJXQPDF_EditHandle* EditHandleRegistry::HitLine(CPDFSDK_ViewPage* page, CJXQ_PointF point) const {
  const Handles& handles = GetPageHandles(page);
  const std::vector<CJXQ_FloatRect>& boxes = BoxesOf(page);
  CJXQPDF_EditHandle* found = nullptr;
  float least_height = std::numeric_limits<float>::max();
  for (size_t i = handles.size(); i-- > 0;) {
    CJXQPDF_EditHandle& handle = *handles[i];
    // The box is a cheap test that spares most handles the questions to their editor.
    if (handle.IsTableHandle() || handle.IsRemoved() || !boxes[i].ContainsPoint(point.x, point.y)) continue;
    IJXQPDF_EditorBase* const editor = owner_.GetEditorOf(&handle);
    if (!editor || !owner_.CanEditHandle(&handle)) continue;
    // Whatever follows is further down and hidden by this object, so the search ends. A line that
    // was found above it remains the result.
    if (IsOpaque(handle) && editor->HitTestObject(&handle, point)) break;
    const float height = editor->HitLine(&handle, point);
    // A height of 0 means that no line is at the point. Of equally high lines the upper one stays,
    // as it was met first.
    if (height == 0 || height >= least_height) continue;
    found = &handle;
    least_height = height;
  }
  return found;
}

// The controls around a table may lie on another one, where the user means that.
bool EditHandleRegistry::IsOnOtherTable(CPDFSDK_ViewPage* page, const CJXQPDF_EditHandle& table,
                                        CJXQ_PointF point) const {
  const auto holds_point = [&](const CJXQPDF_EditHandle* handle) {
    return !handle->IsRemoved() && handle->GetObjectRect().ContainsPoint(point.x, point.y);
  };
  // At a point within its own box a table is never on another one. Past that test, the table can't
  // match itself in the list.
  return table.IsTableHandle() && !holds_point(&table) && std::ranges::any_of(TablesOf(page), holds_point);
}

bool EditHandleRegistry::IsImageShared(const CJXQPDF_EditHandle& handle) const {
  const int number = handle.GetImageObjNum();
  // Handles without an object number return -1. They must not be taken for uses of one image
  // because of that.
  return number != -1 && std::ranges::any_of(GetPageHandles(handle.page), [&](const auto& other) {
           return other.get() != &handle && other->kind == handle.kind && !other->IsRemoved() &&
                  other->GetImageObjNum() == number;
         });
}

// Looks for a line of text first, unless a path tool is in use. Then it goes from the top down: a
// hit on a frame decides at once, whereas hits inside objects are only gathered, and the smallest
// of these is returned if no frame is hit. A large picture on top thus doesn't keep one from
// reaching a small object that lies within its box.
CJXQPDF_EditHandle* EditHandleRegistry::HitTest(CPDFSDK_ViewPage* page, CJXQ_PointF point) const {
  // Who clicks on a word wants to type there, also where the frame of something else passes.
  CJXQPDF_EditHandle* const text = page && !editors::IsPathTool(*page) ? HitLine(page, point) : nullptr;
  if (text) return text;
  const Handles& handles = GetPageHandles(page);
  const std::vector<CJXQ_FloatRect>& boxes = BoxesOf(page);
  SmallestHit inside;
  for (size_t i = handles.size(); i-- > 0;) {
    CJXQPDF_EditHandle& handle = *handles[i];
    const CJXQ_FloatRect& box = boxes[i];
    // Tables skip the test of the box, because their controls lie outside of it.
    if (!handle.IsTableHandle() && !box.ContainsPoint(point.x, point.y)) continue;
    if (handle.IsRemoved()) continue;
    IJXQPDF_EditorBase* const editor = owner_.GetEditorOf(&handle);
    if (!editor || !owner_.CanEditHandle(&handle)) continue;
    // The pointer finds the table instead of the text in an empty cell.
    if (handle.GetOwner() && handle.IsTextHandle() && handle.IsEmpty()) continue;
    const bool is_inside = editor->HitTestObject(&handle, point);
    // Control points are asked for only where the point is not inside the object and the editor is
    // in the mode for them.
    const bool is_framed =
        editor->HitMoveArea(&handle, point) ||
        (!is_inside && editor->IsControlPointMode() && editor->HitControlPoint(&handle, point));
    // Where the ground of a cell ends, one means to drag the ruling.
    if ((is_framed || is_inside) && handle.IsPathHandle() && !editors::IsPathTool(*page)) {
      // This comes before the frame of the path is considered, since a cell's ground ends where
      // the ruling runs and would otherwise take the hit.
      if (CJXQPDF_EditHandle* const table = FindRulingAround(owner_, TablesOf(page), box, point))
        return table;
      // It lies in the way of who wants to type there.
      if (IsGroundOfCell(TablesOf(page), handle, box, point)) continue;
    }
    // A table whose controls lie over another table is passed over, so that the other one gets its
    // turn.
    if (is_framed && !IsOnOtherTable(page, handle, point)) return &handle;
    if (is_inside) inside.Offer(handle, box);
  }
  return inside.best;
}

// Finds tables only, and unlike HitTest also those that can't be edited, as it doesn't ask
// CanEditHandle. The area for moving and the border decide at once; of the tables around the point
// the smallest is returned.
CJXQPDF_EditHandle* EditHandleRegistry::HitTestTables(CPDFSDK_ViewPage* page, CJXQ_PointF point) const {
  const Handles& handles = GetPageHandles(page);
  SmallestHit inside;
  for (size_t i = handles.size(); i-- > 0;) {
    CJXQPDF_EditHandle& handle = *handles[i];
    if (!handle.IsTableHandle() || handle.IsRemoved()) continue;
    IJXQPDF_EditorBase* const editor = owner_.GetEditorOf(&handle);
    if (!editor) continue;
    // Here the whole table is skipped, while HitTest ignores only its frame.
    if (IsOnOtherTable(page, handle, point)) continue;
    if (editor->HitMoveArea(&handle, point)) return &handle;
    if (editor->HitTestObject(&handle, point)) {
      inside.Offer(handle, handle.GetBoundingRect(/*with_owner=*/false));
    } else if (editor->HitTableBorder(&handle, point)) {
      return &handle;
    }
  }
  return inside.best;
}

CJXQPDF_EditHandle* EditHandleRegistry::FindTableContaining(const CPDFSDK_ViewPage* page,
                                                            const CJXQPDF_EditHandle& handle) const {
  const CJXQ_FloatRect rect = handle.GetBoundingRect(/*with_owner=*/false);
  const std::vector<CJXQPDF_EditHandle*>& tables = TablesOf(page);
  // Searches from the end of the list, so that the topmost of several tables is found. The box
  // must lie in the table completely; an overlap is not enough.
  const auto table = std::find_if(tables.rbegin(), tables.rend(), [&](const CJXQPDF_EditHandle* each) {
    return !each->IsRemoved() && each->GetBoundingRect(/*with_owner=*/false).ContainsRect(rect);
  });
  return table == tables.rend() ? nullptr : *table;
}

EditHandleRegistry::Handles EditHandleRegistry::CollectInRect(const CPDFSDK_ViewPage* page,
                                                              const CJXQ_FloatRect& rect) const {
  Handles found;
  if (rect.IsEmpty()) return found;
  const Handles& handles = GetPageHandles(page);
  const std::vector<CJXQ_FloatRect>& boxes = BoxesOf(page);
  for (size_t i = 0; i < handles.size(); ++i) {
    // An overlap is enough here. The result keeps the order from the bottom to the top, and its
    // shared pointers keep the handles alive if the registry drops them meanwhile.
    if (boxes[i].Overlaps(rect) && !handles[i]->IsRemoved() && owner_.CanEditHandle(handles[i].get()))
      found.push_back(handles[i]);
  }
  return found;
}

// ---- What comes next? ----

CJXQPDF_EditHandle* EditHandleRegistry::GetTabNeighbour(const CPDFSDK_ViewPage* page,
                                                        const CJXQPDF_EditHandle* handle,
                                                        Neighbour which) const {
  const CJXQPDF_Page* const pdf_page = page ? page->PageViewGetPDFPage() : nullptr;
  if (!pdf_page) return nullptr;
  struct Entry {
    CJXQPDF_EditHandle* handle;
    CJXQ_FloatRect rect;
  };
  // Turns the boxes the way the view shows the page, so that rows and columns are those that the
  // user sees and not those of the unrotated page.
  const CJXQ_Matrix upright =
      MakeRectCenterRotationMatrix(pdf_page->GetBBox(), page->PageViewGetRotationDegrees(), /*reverse=*/true);
  std::vector<Entry> entries;
  for (const auto& each : GetPageHandles(page)) {
    if (each->IsRemoved() || !owner_.CanEditHandle(each.get())) continue;
    // What a cell contains is represented by its table, so that the tab order stops at the table
    // and not at each of its cells.
    CJXQPDF_EditHandle* const entry = each->GetOwner() ? each->GetOwner() : each.get();
    if (entry != each.get() && std::ranges::find(entries, entry, &Entry::handle) != entries.end())
      continue;  // another cell of this table
    entries.push_back({entry, upright.TransformRect(entry->GetBoundingRect(/*with_owner=*/false))});
  }
  // Sorts rows from the top. Objects of nearly equal height are in one row, which is no strict order:
  // std::sort can't be used.
  const auto comes_first = [](const Entry& a, const Entry& b) {
    const float higher = a.rect.top - b.rect.top;
    // Tops at 700 and 690 make two rows, with 700 first. If both are at 700, the one whose left
    // side is at 50 comes before the one at 200.
    return std::abs(higher) < kSamePlace ? b.rect.left - a.rect.left >= kSamePlace : higher > 0;
  };
  // Objects at the same place stay in the order of the list, the lower one first.
  std::ranges::stable_sort(entries, comes_first);
  if (entries.empty()) return nullptr;
  if (which == Neighbour::First) return entries.front().handle;
  if (which == Neighbour::Last) return entries.back().handle;
  const auto present = std::ranges::find(entries, handle, &Entry::handle);
  // The content of a cell has no entry of its own, so the neighbours of its table must be asked
  // for with the table's handle.
  if (present == entries.end()) return nullptr;
  const size_t count = entries.size();
  const size_t index = static_cast<size_t>(present - entries.begin());
  // Wraps around at both ends. Of three entries, the one after index 2 is 3 % 3 = 0, and the one
  // before index 0 is (0 + 3 - 1) % 3 = 2. Adding the count first keeps the unsigned index from
  // falling below zero.
  return entries[(which == Neighbour::Next ? index + 1 : index + count - 1) % count].handle;
}

// ---- Images, new texts, layers ----

void EditHandleRegistry::DiscardNewTextHandles(const CPDFSDK_ViewPage* page) {
  using namespace editors::handle_flag;
  for (const auto& handle : GetPageHandles(page)) {
    if (!handle->IsTextHandle() || !handle->Has(kNewText)) continue;
    ClearFlagBits(handle->flags, kNewText);
    // The handle is only marked and stays in the list, so the loop can go on and pointers to it
    // remain valid. From now on IsRemoved keeps it out of hit tests and the tab order.
    SetFlagBits(handle->flags, kDeleted);
  }
}

void EditHandleRegistry::SortPageByLayer(const CPDFSDK_ViewPage* page) {
  const auto found = pages_.find(page);
  // Mostly nothing has moved, and moving a million shared pointers about takes its time.
  if (found != pages_.end() && !std::ranges::is_sorted(found->second, {}, &CJXQPDF_EditHandle::layer)) {
    // Handles of equal layer must keep their order, on which NormalizeLayers relies for objects
    // that are off the page.
    std::ranges::stable_sort(found->second, {}, &CJXQPDF_EditHandle::layer);
  }
  // Reported even if the order was right already, because AddHandles has lengthened the list and
  // leaves the report to this call.
  OnListChanged();
}

// Numbers the layers anew by the places that the objects now have on the page, counting those
// within forms.
void EditHandleRegistry::NormalizeLayers(const CPDFSDK_ViewPage* page) {
  const CJXQPDF_Page* const pdf_page = page ? page->PageViewGetPDFPage() : nullptr;
  const auto found = pages_.find(page);
  if (!pdf_page || found == pages_.end()) return;
  // The loop below gives a handle without a place the layer of the one before it, so the old order
  // must be right first.
  SortPageByLayer(page);
  std::unordered_map<const CJXQPDF_PageObject*, int> places;
  for (const auto& object : pdf_page->GetObjects()) {
    // The number is the count of objects so far. A path, a form with two objects and an image get
    // 0, 1, 2 and 3, and 4. A form within a form gets a number, but its contents don't.
    places.emplace(object.get(), static_cast<int>(places.size()));
    const CJXQPDF_FormObject* const form = object->AsForm();
    if (!form || !form->form) continue;
    for (const auto& inner : form->form->GetObjects())
      places.emplace(inner.get(), static_cast<int>(places.size()));
  }
  const auto place_of = [&](const CJXQPDF_PageObject* object) {
    const auto place = places.find(object);
    return place == places.end() ? -1 : place->second;
  };
  int below = 0;  // what is off the page stays above what it lay on
  for (const auto& handle : found->second) {
    int place = -1;
    if (handle->IsTextHandle()) {
      for (const TextBoxLine& line :
           static_cast<const CJXQPDF_TextEditHandle&>(*handle).GetTextBoxRecord().lines) {
        // The topmost object of the text decides, and objects that are off the page count as -1.
        for (const auto& text : line.objects) place = std::max(place, place_of(text->object));
      }
    } else if (handle->GetPageObject()) {
      place = place_of(handle->GetPageObject());
    } else if (const int index = handle->GetObjectIndex(/*lowest=*/false); index >= 0) {
      // The index counts only the page's own objects, so it must be translated: in the example
      // above, the image has index 2 but place 4.
      place = place_of(pdf_page->GetObjectAtIndex(static_cast<size_t>(index)));
    }
    // Places of 0, -1 and 4 become layers 0, 0 and 4.
    handle->SetLayer(place < 0 ? below : place);
    below = handle->layer;
  }
  // The new layers may contradict the old order, for instance after an object was moved to the
  // front. The removed ones stay directly above their neighbour, as the sort is stable.
  SortPageByLayer(page);
}
