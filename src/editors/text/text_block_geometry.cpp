// Moves, resizes and turns text blocks. The text is typeset again in its new box, instead of transforming its
// objects.

#include <algorithm>
#include <cmath>

#include "editors/manager/edit_manager.h"
#include "editors/section/text_converter.h"
#include "editors/text/text_command.h"
#include "editors/text/text_editor.h"
#include "editors/text/text_undo.h"
#include "editors/undo/object_undo.h"
#include "editors/undo/selection_undo.h"
#include "pdf/page/page.h"
#include "pdf/sdk/page_view.h"

using TextEditor = CJXQPDF_TextEditor;
using TextHandle = CJXQPDF_TextEditHandle;
using editors::IsNearZero;
using editors::Kind;
using editors::Phase;

namespace {

// Returns the box of the text within its frame.
CJXQ_FloatRect WithoutFrame(CJXQ_FloatRect rect) {
  // Normalises first, because a drag can carry one edge past the opposite one and the margin would
  // then be taken off in the wrong direction.
  rect.Normalize();
  rect.Inflate(-editors::kFrameMargin.x, -editors::kFrameMargin.y);
  return rect;
}

// The matrix turns about the centre of a rectangle, so a rectangle without width or height makes
// the point itself the pivot.
CJXQ_Matrix TurnAboutPoint(CJXQ_PointF centre, float degrees) {
  return MakeRectCenterRotationMatrix({centre.x, centre.x, centre.y, centre.y}, degrees);
}

}  // namespace

// A block's rectangle is kept in upright axes, as if it weren't turned. This matrix takes it to
// the page by turning about the centre of the page box, not of the block; `more` adds to the angle
// during a drag.
CJXQ_Matrix TextEditor::TurnOf(const Handle& handle, float more) {
  return MakeRectCenterRotationMatrix(handle.GetPDFPage()->GetBBox(), handle.GetRotation() + more);
}

// The reverse of `TurnOf`: takes a point on the page to the upright axes of the block, where its
// rectangle can be compared directly. Without a text block on a page the point is returned
// unchanged.
CJXQ_PointF TextEditor::MapPointToObject(Handle* handle, CJXQ_PointF point) const {
  const TextHandle* const block = AsTextHandle(handle);
  if (!block || !block->GetPDFPage()) return point;
  return MakeRectCenterRotationMatrix(block->GetPDFPage()->GetBBox(), block->GetRotation(), /*reverse=*/true)
      .Transform(point);
}

bool TextEditor::HitTestObject(Handle* handle, CJXQ_PointF point) {
  if (!AsTextHandle(handle) || IsNearZero(DrawnScale())) return false;
  CJXQ_FloatRect rect = handle->GetObjectRect();
  if (rect.IsEmpty()) return false;
  // The reach around the block shrinks as the page is enlarged, so it stays about the same on
  // screen, but never exceeds 5 units. At scale 4 it is 2; at scale 1 it would be 8 and is cut to
  // 5. The division relies on the check for a zero scale above.
  const float reach = std::min(8 / DrawnScale(), 5.0f);
  rect.Inflate(reach, reach);
  const CJXQ_PointF upright = MapPointToObject(handle, point);
  return rect.ContainsPoint(upright.x, upright.y);
}

// Returns the height of the line under the point, or 0 if the point is on no line.
float TextEditor::HitLine(Handle* handle, CJXQ_PointF point) {
  const TextHandle* const block = AsTextHandle(handle);
  if (!block) return 0;
  const CJXQ_PointF upright = MapPointToObject(handle, point);
  const auto height_at_point = [&](const CJXQ_FloatRect& rect) {
    return rect.ContainsPoint(upright.x, upright.y) ? rect.Height() : 0;
  };
  // While the section is live, its typeset lines are the current ones. Once the text is written
  // back, the recorded boxes of its page objects are used instead.
  if (block->section && !block->Has(editors::handle_flag::kWrittenBack)) {
    CJXQ_Edit& edit = block->section->GetEdit();
    CJXQ_Edit_Iterator it = edit.GetIterator();
    // The search gives a place in the text for the point, but that alone doesn't mean the point is
    // on the line, so the line's box is tested as well.
    it.SetAt(edit.SearchWordPlace(upright));
    const std::optional<CJXQPVT_Line> line = it.GetLine();
    return line ? height_at_point(
                      {line->x, line->x + line->width, line->y + line->descent, line->y + line->ascent})
                : 0;
  }
  for (const TextBoxLine& line : block->GetTextBoxRecord().lines) {
    for (const auto& text : line.objects) {
      if (const float height = height_at_point(text->box); height > 0) return height;
    }
  }
  return 0;
}

// The frame turns with the text, but its grip stays above the room that the text takes up.
bool TextEditor::HitRotateGrip(CPDFSDK_ViewPage* page, Handle* handle, CJXQ_PointF point) {
  const TextHandle* const block = AsTextHandle(handle);
  if (!page || !block || IsInTableCell(handle)) return false;
  // The point is used as it is on the page, because the bounding rectangle is in page axes too.
  const auto grip = RotateGripRect(*page, block->GetBoundingRect(/*with_owner=*/false), DrawnScale());
  return grip && grip->ContainsPoint(point.x, point.y);
}

// Turns the upright rectangle onto the page, then turns the result back about its own centre. The
// rectangle returned is thus centred where the block really lies. A block of 100 by 20 at 90
// degrees covers 20 by 100 on the page and comes back as 100 by 20.
std::optional<TextEditor::TurnedRect> TextEditor::GetUnrotatedRect(Handle* handle) const {
  const TextHandle* const block = AsTextHandle(handle);
  if (!block || !block->GetPDFPage()) return {};
  const CJXQ_FloatRect on_page = TurnOf(*block).TransformRect(block->GetObjectRect());
  const float angle = block->GetRotation();
  return TurnedRect{MakeRectCenterRotationMatrix(on_page, angle, /*reverse=*/true).TransformRect(on_page),
                    angle};
}

// ---- Drags ----

bool TextEditor::TrackMove(CPDFSDK_ViewPage* page, Handle* handle, CJXQ_PointF point, Phase phase,
                           bool snaps) {
  TextHandle* const block = AsTextHandle(handle);
  // Steps that are fully handled here return at once. What passes is either a drag step or, below
  // that branch, the release that makes the change.
  if (const auto done = BeginOrCancelDrag(block, point, phase)) return *done;
  if (phase == Phase::Drag) {
    if (!block->GetPDFPage() || !press_point_) return false;
    // Both points are brought to upright axes before subtracting, so the distance follows the
    // block's own axes even if it is turned.
    const CJXQ_PointF by = MapPointToObject(handle, point) - MapPointToObject(handle, *press_point_);
    const CJXQ_FloatRect rect = FollowPointer(page, *block, point, by, snaps);
    // The track rectangle is only a preview; the text isn't moved until the release reads it back.
    block->SetTrackRect(rect);
    PostOutline(block, {rect, TurnOf(*block)}, snaps);
    return true;
  }

  if (!SelectHandle(handle, /*notify=*/true)) {
    ResetDrag(handle);
    return false;
  }
  // An empty track rectangle means there is nothing to move, so no change is made and no undo item
  // is recorded, though the release still succeeds.
  if (!block->track_rect.IsEmpty()) {
    const CJXQ_FloatRect target = WithoutFrame(block->track_rect);
    CPDFSDK_ViewPage* const drop_page = GetManager() ? GetManager()->GetLastPointerPage() : nullptr;
    if (drop_page && drop_page != block->page) {
      // A drop on another page can't be a plain move, since the text has to become a new block
      // there.
      MoveToPage(handle, target, drop_page);
    } else {
      Move(handle, target, /*bind_to_table=*/handle == GetFocusHandle(), Undoable::Yes);
    }
  }
  ResetDrag(handle);
  return true;
}

bool TextEditor::TrackResize(Handle* handle, CJXQ_PointF point, int grip, Phase phase, bool keep_ratio) {
  TextHandle* const block = AsTextHandle(handle);
  if (const auto done = BeginOrCancelDrag(block, point, phase)) return *done;
  if (phase == Phase::Drag) {
    if (!block->GetPDFPage() || !press_point_ || !alignment_) return false;
    // Each step starts from the unchanged rectangle and the full distance from the press point, so
    // rounding errors don't build up over the drag.
    CJXQ_FloatRect rect = block->GetObjectRect();
    CJXQ_PointF dragged = MapPointToObject(handle, point);
    // The ratio is kept only for grips with even numbers. The pointer is corrected before the
    // distance is taken, so the track rectangle follows the corrected point.
    if (keep_ratio && grip % 2 == 0) ConstrainAspect(rect, grip, dragged);
    const CJXQ_PointF by = dragged - MapPointToObject(handle, *press_point_);
    alignment_->TrackResizeRect(*block, DrawnScale(), grip, by.x, by.y, rect);
    block->SetTrackRect(rect);
    PostOutline(block, {rect, TurnOf(*block)}, /*draw=*/true);
    return true;
  }
  // A grip may have been dragged past the opposite edge, which leaves the rectangle inverted until
  // it is normalised.
  const CJXQ_FloatRect target = block->track_rect.Normalized();
  if (!target.IsEmpty() && SelectHandle(handle, /*notify=*/true)) {
    // The present plate rectangle is passed as the start, so that undo can restore the box itself
    // and not only the extent of the text.
    Resize(handle, block->section->GetEdit().GetPlateRect(), WithoutFrame(target), /*bind_to_table=*/true,
           Undoable::Yes);
  }
  ResetDrag(handle);
  return true;
}

// Shows the block turned by `rotation_` about the centre of `pivot`, without changing the text.
// Unless the turn is free, `rotation_` is adjusted as well, so the release applies exactly what
// was shown.
void TextEditor::DragTurn(Handle& handle, const CJXQ_FloatRect& pivot, bool free,
                          std::optional<CJXQ_PointF> pointer) {
  const float angle = handle.GetRotation();
  const float total = angle + rotation_;
  const float whole = std::trunc(total);
  // Drops the fraction of the final angle, not of the turn. A block at 10 degrees turned by 32.7
  // would end at 42.7; the whole part is 42, so `rotation_` becomes 32.
  if (!free) rotation_ -= total - whole;  // the final rotation is a whole number of degrees
  const CJXQ_FloatRect rect = handle.GetObjectRect();
  // `moved` takes the rectangle to the page at its old angle and then turns it about the pivot;
  // `turned` stands for the upright axes of the new angle. Going through the inverse of the latter
  // cancels the rotation, so `target` is the same box shifted, which the outline then turns as a
  // whole.
  const CJXQ_Matrix moved = TurnOf(handle) * TurnAboutPoint(pivot.Center(), rotation_);
  const CJXQ_Matrix turned = TurnOf(handle, rotation_);
  const CJXQ_FloatRect target = (moved * turned.InverseOrIdentity()).TransformRect(rect);
  handle.SetTrackRect(target);
  if (!free) {
    PostRotationAngle({.pointer = pointer.value_or(CJXQ_PointF{}),
                       .page_index = handle.page->PageViewGetPageIndex(),
                       .degrees = ShownAngle(static_cast<int>(whole))});
  }
  PostOutline(&handle, {target, turned}, /*draw=*/true);
}

bool TextEditor::TrackRotate(Handle* handle, CJXQ_PointF point, const CJXQ_FloatRect& rect, Phase phase,
                             bool free) {
  TextHandle* const block = AsTextHandle(handle);
  if (const auto done = BeginOrCancelDrag(block, point, phase)) return *done;
  if (phase == Phase::Drag) {
    if (!block->GetPDFPage()) return false;
    // The angle is measured afresh from the press point at each step. Without a press point both
    // ends are the same point, so nothing turns.
    rotation_ = AngleBetween(press_point_.value_or(point), point, rect.Center());
    DragTurn(*block, rect, free, point);
    return true;
  }
  // A turn of nearly zero changes nothing and records no undo item.
  if (!IsNearZero(rotation_) && SelectHandle(handle, /*notify=*/true)) {
    ClearFlagBits(block->flags, editors::handle_flag::kNewText);
    Rotate(handle, rotation_, rect, WithoutFrame(block->GetObjectRect()), /*bind_to_table=*/true,
           Undoable::Yes);
  }
  ResetDrag(handle);  // keeps the angle, which other members of the selection need too
  return true;
}

// Turns by steps instead of by pointer positions: each drag step takes `angle` from the turn so
// far, and no pointer position is posted.
bool TextEditor::TrackRotateAngle(Handle* handle, float angle, const CJXQ_FloatRect& rect, Phase phase,
                                  bool free) {
  TextHandle* const block = AsTextHandle(handle);
  if (!block || !block->GetPDFPage()) return false;
  if (phase == Phase::Drag) {
    rotation_ -= angle;
    DragTurn(*block, rect, free, {});
    return true;
  }
  if (phase != Phase::Release) return false;
  // The release shares the path of a pointer drag. That path leaves `rotation_` standing, so it
  // has to be cleared here or the next series of steps would start from the old turn.
  TrackRotate(handle, {}, rect, phase, free);
  rotation_ = 0;
  return true;
}

// ---- Changes ----

void TextEditor::FinishChange(TextHandle& handle, const CJXQ_FloatRect& area, float angle,
                              std::unique_ptr<IJXQPDF_EditUndoRedo> item, Kind kind, bool bind_to_table,
                              Undoable undoable) {
  // The common end of Move, Resize and Rotate, called once the section has its new box. With
  // `Undoable::No`, as a change made without its own undo step, `item` is dropped when the
  // function returns.
  handle.section->NotifyChanged();
  handle.section->TakeCompanionsAlong();
  handle.section->EndPushes();
  if (undoable == Undoable::No) handle.section->ForgetUndoneChanges();
  if (undoable == Undoable::Yes) {
    // Must stay in scope until the item is recorded, so that the undo step is made under this
    // table binding.
    const editors::TableBinding binding(*this, handle, bind_to_table);
    RecordTextUndo(handle, handle.page, std::move(item), kind);
  }
  // `area` is given in axes turned by `angle`. In batch mode nothing is invalidated here.
  if (!IsBatchMode()) InvalidateArea(handle.page, area, angle);
}

// Only the left and top of `target` matter; its size is ignored, because a move keeps the size of
// the box.
bool TextEditor::Move(Handle* handle, const CJXQ_FloatRect& target, bool bind_to_table, Undoable undoable) {
  TextHandle* const block = WithSection(handle);
  if (!block) return false;
  Section& section = *block->section;
  // Starts as the old extent and later takes in the new one, so that both the place left and the
  // place reached are redrawn.
  CJXQ_FloatRect area = block->GetObjectRect();
  const CJXQ_FloatRect old_rect = section.GetRect();
  // The distance is measured on the text but applied to the box around it. If the text starts at
  // 110 in a box that starts at 100 and the target is 150, the box moves by 40 and starts at 140.
  CJXQ_FloatRect plate = section.GetEdit().GetPlateRect();
  section.RememberOpening();
  {
    const editors::NoRefresh no_refresh(*this);
    // Moves the whole box, not only the text in it, so that lines are broken at the same places.
    plate.Translate(target.left - old_rect.left, target.top - old_rect.top);
    section.SetPlateRect(plate, /*refresh=*/true);
  }
  area.UnionNonEmpty(block->GetObjectRect());
  auto item = std::make_unique<CJXQPDF_ObjMoveUndoAction>(*this, *block, old_rect, target, bind_to_table);
  FinishChange(*block, area, block->GetRotation(), std::move(item), block->kind, bind_to_table, undoable);
  return true;
}

// Sets the box to `to` and typesets the text in it again; `from` is only kept for undo.
bool TextEditor::Resize(Handle* handle, const CJXQ_FloatRect& from, const CJXQ_FloatRect& to,
                        bool bind_to_table, Undoable undoable) {
  TextHandle* const block = WithSection(handle);
  if (!block) return false;
  Section& section = *block->section;
  CJXQ_FloatRect area = block->GetObjectRect();
  section.RememberOpening();
  // Not over the next cell. What is undone or redone keeps the room that its long words have.
  if (IsInTableCell(handle) && undoable == Undoable::Yes) section.SetRunsOn(Section::RunsOn::Nothing);
  // Has to be taken before the box changes, because typesetting replaces the lines that undo needs
  // to bring back.
  pdf::TypesetState lines;
  if (undoable == Undoable::Yes) lines = section.GetEdit().GetTypesetState();
  // A new box is kept at least one letter wide. With a letter size of 12, a box from 100 to 105 is
  // widened to end at 112. The undo item gets this widened box, so redo arrives at the same
  // result.
  CJXQ_FloatRect plate = to;
  // Undo may restore the original box, which may be narrower.
  if (undoable == Undoable::Yes) plate.right = std::max(plate.right, plate.left + section.GetLetterSize());
  {
    const editors::NoRefresh no_refresh(*this);
    section.SetPlateRect(plate, /*refresh=*/true);
  }
  area.UnionNonEmpty(block->GetObjectRect());
  auto item = std::make_unique<CJXQPDF_TextResizeRedoUndo>(*this, *block, from, plate, bind_to_table,
                                                           std::move(lines));
  FinishChange(*block, area, block->GetRotation(), std::move(item), block->kind, bind_to_table, undoable);
  return true;
}

// Turns the block about the centre of `centre`, which may lie outside it, as when several blocks
// turn together.
bool TextEditor::Rotate(Handle* handle, float degrees, const CJXQ_FloatRect& centre,
                        const CJXQ_FloatRect& text_rect, bool bind_to_table, Undoable undoable) {
  TextHandle* const block = WithSection(handle);
  if (!block || !block->GetPDFPage()) return false;
  Section& section = *block->section;
  CJXQ_FloatRect area = block->GetBoundingRect();
  const CJXQ_FloatRect old_plate = section.GetEdit().GetPlateRect();
  const CJXQ_Matrix turn = TurnAboutPoint(centre.Center(), degrees);
  // Adding 360 before the remainder keeps the angle from 0 up to 360 for turns of up to a full
  // circle either way: 10 with a turn of -30 gives 340, and 350 with a turn of 20 gives 10.
  const float angle = std::fmod(section.GetAngle() + degrees + 360, 360.0f);
  // A change without undo brings the box it wants and gets exactly that one. Otherwise, or if that
  // box is empty, it is computed from the old box.
  CJXQ_FloatRect plate = text_rect;
  if (undoable == Undoable::Yes || text_rect.IsEmpty()) {
    // Where the box lies once it is turned, in the axes that it has then.
    const CJXQ_FloatRect& box = block->GetPDFPage()->GetBBox();
    // Reads left to right: old upright axes to the page, the turn about the pivot, then back to
    // upright axes at the new angle. It relies on the block's present rotation, so it must be done
    // before `SetAngle`.
    plate = (TurnOf(*block) * turn * MakeRectCenterRotationMatrix(box, angle, /*reverse=*/true))
                .TransformRect(old_plate);
  }
  section.RememberOpening();
  {
    const editors::NoRefresh no_refresh(*this);
    section.SetAngle(angle);
    section.TransformTextBox(plate, turn, Undoable::No);
    // Set again so that the block ends at exactly the angle worked out above, whatever
    // transforming the box does to it.
    section.SetAngle(angle);
  }
  area.UnionNonEmpty(block->GetBoundingRect());
  auto item =
      std::make_unique<CJXQPDF_ObjRotateUndoAction>(*this, *block, degrees, centre, bind_to_table, old_plate);
  // The angle is 0 because the bounding rectangles in `area` are already in page axes, unlike the
  // upright rectangles in Move and Resize.
  FinishChange(*block, area, 0, std::move(item), Kind::Text, bind_to_table, undoable);
  return true;
}

// Makes a copy on the other page instead of moving the block itself. Returns the copy, or null if
// the page can't be used or no copy could be made; nothing has changed then.
IJXQPDF_EditorBase::HandlePtr TextEditor::MoveToPage(Handle* handle, const CJXQ_FloatRect& target,
                                                     CPDFSDK_ViewPage* page) {
  if (!page || !page->PageViewGetPDFPage()) return nullptr;
  const HandlePtr copy = CreateEditHandle(handle);
  if (!copy) return nullptr;
  TextHandle& block = static_cast<TextHandle&>(*copy);
  CPDFSDK_ViewPage* const source = handle->page;
  block.SetPage(page);
  // Not undoable on its own, because the single item recorded below covers the whole move. The
  // page must be set first, so that the copy is placed and redrawn there.
  Move(copy.get(), target, /*bind_to_table=*/false, Undoable::No);
  block.section->NotifyChanged();
  if (GetManager()) {
    EditHandleLayerOrder& order = GetManager()->GetLayerOrder();
    // Outside a batch the copy goes above everything else on its new page. The layer is set before
    // sorting, which depends on it.
    if (!IsBatchMode()) copy->SetLayer(order.HighestLayer(page) + 1);
    order.AddAndSort(copy);
  }
  // One item joins two deletions, of the original and of the copy, so that undo and redo can
  // exchange one block for the other in a single step.
  RecordTextUndo(*handle, page,
                 std::make_unique<CJXQPDF_MoveTextCrossPageRedoUndo>(
                     *this, *handle, *copy, std::make_unique<CJXQPDF_TextDeleteRedoUndo>(*this, *handle),
                     std::make_unique<CJXQPDF_TextDeleteRedoUndo>(*this, *copy)),
                 copy->kind);
  // The page that the text left has changed too, though the item was recorded for the page it
  // arrived on.
  SetPageModified(source, true);
  MarkDirty(source, handle->kind);
  return copy;
}

// Returns true only if the layer really changed; a block already at the front that is brought to
// the front records nothing.
bool TextEditor::ChangeLayer(Handle* handle, editors::LayerMove move) {
  if (!AsTextHandle(handle) || !GetManager() || !SelectHandle(handle, /*notify=*/true)) return false;
  TextHandle& block = static_cast<TextHandle&>(*handle);
  EditHandleLayerOrder& order = GetManager()->GetLayerOrder();
  const int before = block.layer;
  const auto change = [&] {
    switch (move) {
      case editors::LayerMove::BringToFront:
        return order.BringToFront(block);
      case editors::LayerMove::SendToBack:
        return order.SendToBack(block);
      case editors::LayerMove::SendBackward:
        return order.SendBackward(block);
      case editors::LayerMove::BringForward:
        return order.BringForward(block);
    }
    return false;
  };
  if (!change() || block.layer == before) return false;
  // Kept for the undo item, since the next call overwrites it.
  const int position_before = block.section->GetObjectPosition();
  // Its objects no longer belong where they were taken from.
  block.section->SetObjectPosition(1, /*initial=*/false);
  block.section->NotifyChanged();
  ClearFlagBits(block.flags, editors::handle_flag::kNewText);
  // Recorded after the change, as the item needs the layer both before and after it.
  RecordTextUndo(block, block.page,
                 std::make_unique<CJXQPDF_TextLayerEditRedoUndo>(*this, block, order, before, block.layer,
                                                                 position_before),
                 Kind::Text);
  InvalidateArea(block.page, block.GetBoundingRect());
  return true;
}
