/*
 * Lets a selection of several objects be edited like one by passing actions on to the editors of
 * its members. During a drag, the press point, the outlines and the angle are gathered here; on
 * release, FinishDrag or MoveSelectionToPage makes the change, and EndDrag clears that state. Most
 * changes run inside a Change, which opens an undo group, calls the members' editors, and closes
 * the group and repaints when it goes out of scope. A step for the selection itself is recorded
 * along with those of the members, so it has to be added while the group is open.
 */
#include "editors/selection/selection_editor.h"

#include <algorithm>
#include <cmath>

#include "editors/manager/edit_manager.h"
#include "editors/objects/scanned_page.h"
#include "editors/section/turned_box.h"
#include "editors/selection/spacing.h"
#include "editors/text/text_undo.h"
#include "editors/undo/selection_undo.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"

namespace {

using editors::AlignmentReference;
using editors::Phase;
using editors::handle_flag::kDeleted;

CJXQPDF_MixedEditHandle* AsSelection(CJXQPDF_EditHandle* handle) {
  return handle && handle->IsMixedHandle() ? static_cast<CJXQPDF_MixedEditHandle*>(handle) : nullptr;
}

// Selecting, dragging and aligning need a valid selection; deleting, commands and queries make do
// with AsSelection.
CJXQPDF_MixedEditHandle* AsValidSelection(CJXQPDF_EditHandle* handle) {
  CJXQPDF_MixedEditHandle* selection = AsSelection(handle);
  return selection && selection->IsValid() ? selection : nullptr;
}

bool DiffersInAnEdge(const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) {
  // Floats near 100 lie about 0.000008 apart, so at such coordinates this amounts to a test for
  // equality.
  constexpr float kSame = 1e-6f;
  return std::fabs(a.left - b.left) >= kSame || std::fabs(a.right - b.right) >= kSame ||
         std::fabs(a.bottom - b.bottom) >= kSame || std::fabs(a.top - b.top) >= kSame;
}

CJXQ_FloatRect United(CJXQ_FloatRect rect, const CJXQ_FloatRect& other) {
  rect.UnionNonEmpty(other);
  return rect;
}

// Editors may replace an object that several pages share by a copy. This puts the copy into a stored
// selection.
void FollowExchange(CJXQPDF_MixedEditHandle::Snapshot& snapshot, const CJXQPDF_EditHandle& exchanged,
                    const CJXQPDF_MixedEditHandle& selection) {
  // The copy is found by elimination: it is the first member of the live selection that is neither
  // removed nor in the snapshot. So this has to run right after each single change, before another
  // exchange adds a second unknown handle. If there is none, the snapshot stays as it is.
  const auto known = [&](const std::shared_ptr<CJXQPDF_EditHandle>& handle) {
    return std::ranges::any_of(snapshot.members, [&](const auto& member) { return member.lock() == handle; });
  };
  for (const auto& handle : selection.GetMembers()) {
    if (handle->IsRemoved() || known(handle)) continue;
    for (auto& member : snapshot.members) {
      if (member.lock().get() == &exchanged) member = handle;
    }
    return;
  }
}

// Whether text `a` is read before text `b` on a page that is shown turned by these degrees.
bool IsReadBefore(const CJXQ_FloatRect& a, const CJXQ_FloatRect& b, float rotation) {
  // Each direction runs from one edge of the page as it is shown; lines come before the place in them.
  struct Position {
    float line, place;
  };
  // Both values grow in reading order, hence the signs. On an unturned page, a text with its top
  // at 700 gets line -700 and comes before one at 650 with -650. Any angle other than 0, 90 and
  // 180 is treated as 270.
  const auto position = [rotation](const CJXQ_FloatRect& rect) -> Position {
    if (editors::IsNearZero(rotation)) return {-rect.top, rect.left};
    if (editors::IsNearZero(rotation - 90)) return {rect.left, rect.bottom};
    if (editors::IsNearZero(rotation - 180)) return {rect.bottom, -rect.right};
    return {-rect.right, -rect.top};
  };
  const Position first = position(a), second = position(b);
  // Texts whose lines are nearer than the tolerance share a line, and the place decides. If that
  // is equal too, neither is read before the other.
  if (std::fabs(first.line - second.line) >= editors::kTolerance) return first.line < second.line;
  return second.place - first.place >= editors::kTolerance;
}

}  // namespace

// Makes a change of all members one undo step. At the end it restores the selection and repaints it once.
class CJXQPDF_MixedEditor::Change {
 public:
  // The snapshot and the old area are taken here, before a member has changed; the repaint and
  // RestoreSelection rely on them.
  Change(CJXQPDF_MixedEditor& editor, CJXQPDF_MixedEditHandle& selection)
      : editor_(editor),
        selection_(selection),
        snapshot_(selection.TakeSnapshot()),
        old_area_(selection.GetBoundingRect()) {
    editor_.BeginUndoGroup();
  }
  Change(const Change&) = delete;
  Change& operator=(const Change&) = delete;
  ~Change() {
    // Closes the group on every way out of the caller. The area covers both the old and the new
    // place, since the members have to vanish from one and appear in the other.
    editor_.EndUndoGroup(/*reverse_undo=*/true, /*last_item_last=*/true);
    if (snapshot_.page) {
      editor_.InvalidateArea(snapshot_.page, United(old_area_, selection_.GetBoundingRect()));
    }
  }

  // Calls `change` with one member after the other, as long as it succeeds.
  template <class Function>
  bool ForMembers(const std::vector<Member>& members, Function change) {
    std::vector<std::pair<const Member*, CJXQ_FloatRect>> placed;
    // Stops at the first member whose change fails; those after it stay untouched, and those
    // before it keep their change.
    const bool succeeded = std::ranges::all_of(members, [&](const Member& member) {
      const bool was_removed = member.handle->IsRemoved();
      const bool has_changed = change(member);
      // A member that has just been removed may have been exchanged for a copy, which the snapshot
      // must then name, or RestoreSelection would look for the old one.
      if (!was_removed && member.handle->IsRemoved()) FollowExchange(snapshot_, *member.handle, selection_);
      // The place is noted right after the member's own change, so that the loop below can tell
      // whether a later member has dragged it further. An underline that has moved by 10, and by
      // another 10 with its text, is put back to the first place.
      if (member.handle->IsPathHandle() || member.handle->IsImageHandle())
        placed.emplace_back(&member, member.handle->GetObjectRect());
      return has_changed;
    });
    // Texts have taken their bullets and underlines along, also those that are selected and had moved
    // already.
    for (const auto& [member, rect] : placed) {
      if (!member->handle->IsRemoved() && DiffersInAnEdge(member->handle->GetObjectRect(), rect))
        member->editor->Move(member->handle.get(), rect, /*bind_to_table=*/false, Undoable::Yes);
    }
    return succeeded;
  }

  // What the members' editors have done may have changed the selection.
  void RestoreSelection() { selection_.Restore(snapshot_); }
  // Has to be called while the Change lives, since its destructor closes the undo group. Restoring
  // the selection is not part of either: callers do that themselves before they measure `after`.
  void Record(const CJXQ_FloatRect& before, const CJXQ_FloatRect& after,
              SelectionChange effect = SelectionChange::None) {
    editor_.GetManager()->GetUndoRecorder().Record(
        std::make_unique<CJXQPDF_SelectionRedoUndo>(editor_, &selection_, before, after, effect));
  }

 private:
  CJXQPDF_MixedEditor& editor_;
  CJXQPDF_MixedEditHandle& selection_;
  CJXQPDF_MixedEditHandle::Snapshot snapshot_;
  const CJXQ_FloatRect old_area_;
};

// ---- Members ----

std::vector<CJXQPDF_MixedEditor::Member> CJXQPDF_MixedEditor::WithEditors(
    std::vector<HandlePtr> handles) const {
  std::vector<Member> members;
  if (!GetManager()) return members;
  members.reserve(handles.size());
  for (HandlePtr& handle : handles) {
    IJXQPDF_EditorBase* editor = GetManager()->GetEditorOf(handle.get());
    // Leaves out members that nobody edits, and any that would lead back to this editor, whose
    // calls would then go round in circles.
    if (editor && editor != this) members.push_back({std::move(handle), editor});
  }
  return members;
}

std::vector<CJXQPDF_MixedEditor::Member> CJXQPDF_MixedEditor::MembersOf(
    const CJXQPDF_MixedEditHandle& selection) const {
  return WithEditors(selection.GetMembers());
}

// MoveSelectionToPage depends on this order, as it hands out the new layers one after the other
// along it.
std::vector<CJXQPDF_MixedEditor::Member> CJXQPDF_MixedEditor::MembersByLayer(
    CJXQPDF_MixedEditHandle& selection) const {
  return WithEditors(selection.GetMembersByLayer());
}

bool CJXQPDF_MixedEditor::SelectHandle(Handle* handle, bool flag) {
  const auto* selection = AsValidSelection(handle);
  if (!selection) return false;
  // The answers of the members are not looked at; true only means that there was a valid
  // selection.
  for (const Member& member : MembersOf(*selection)) member.editor->SelectHandle(member.handle.get(), flag);
  return true;
}

bool CJXQPDF_MixedEditor::BeginTrack(Handle* handle) {
  const auto* selection = AsValidSelection(handle);
  if (!selection) return false;
  for (const Member& member : MembersOf(*selection)) member.editor->BeginTrack(member.handle.get());
  return true;
}

bool CJXQPDF_MixedEditor::DeselectHandle(Handle* handle, bool /*flag*/) {
  const auto* selection = AsValidSelection(handle);
  if (!selection) return false;
  for (const Member& member : MembersOf(*selection))
    member.editor->DeselectHandle(member.handle.get(), false);
  return true;
}

// ---- Drags ----

bool CJXQPDF_MixedEditor::DrawTrackingOutline(CPDFSDK_ViewPage* page, Handle* handle, uint32_t color) {
  // Having no page or no outlines is no failure: nothing is drawn, and the answer is still true.
  if (!handle) return false;
  if (page && !outlines_.empty()) PostOutlines(*page, outlines_, color);
  return true;
}

CJXQ_FloatRect CJXQPDF_MixedEditor::RectAroundOutlines() const {
  CJXQ_FloatRect around;
  for (const editors::Outline& outline : outlines_) {
    // Each outline is taken through its matrix, so a turned member counts with the area where it
    // is shown.
    around.UnionNonEmpty(outline.matrix.TransformRect(outline.rect));
  }
  return around;
}

void CJXQPDF_MixedEditor::AddOutlineOf(const Member& member) {
  // Has to follow the member's own drag step, since the editor is asked for its latest outline. A
  // member without one is simply not drawn.
  if (const auto outline = member.editor->GetLastOutline(member.handle.get())) outlines_.push_back(*outline);
}

void CJXQPDF_MixedEditor::ShowOutlines(Handle* handle, std::optional<CJXQ_FloatRect> around, bool draw) {
  // The frame of the whole selection goes in behind those of the members. FinishDrag relies on
  // this when it takes the last outline for the new place of the selection.
  outlines_.push_back({around.value_or(RectAroundOutlines()), {}});
  if (draw && GetManager()) {
    DrawTrackingOutline(GetManager()->GetLastPointerPage(), handle, editors::color::kOutline);
  }
}

void CJXQPDF_MixedEditor::EndDrag(Handle* handle) {
  press_point_.reset();
  drag_point_.reset();
  outlines_.clear();
  rotation_ = 0;
  // Resizing and turning pass null, which clears the state here but leaves the track rect of the
  // selection alone.
  if (handle) handle->SetTrackRect({});
}

template <class Release>
bool CJXQPDF_MixedEditor::FinishDrag(CJXQPDF_MixedEditHandle& selection, DragKind kind, Release release) {
  // Outlines exist only after a drag step, so a mere click changes nothing.
  if (outlines_.empty()) return false;
  const std::vector<Member> members = MembersByLayer(selection);
  const CJXQ_FloatRect before = selection.GetObjectRect();
  // A turn is judged by its angle, a move or a resize by whether the frame has left its old place.
  // All the reasons to give up are checked before the Change, so that no empty undo group is
  // opened.
  const bool has_moved = kind == DragKind::Rotate ? !editors::IsNearZero(rotation_)
                                                  : DiffersInAnEdge(outlines_.back().rect, before);
  if (members.empty() || !has_moved || editors::RefusesScannedPage(*this, selection)) return false;

  Change change(*this, selection);
  change.ForMembers(members, [&](const Member& member) {
    release(member);
    return true;
  });
  // Comes before the new rect is read, as the editors may have altered which members are selected.
  change.RestoreSelection();
  CJXQ_FloatRect after = selection.GetObjectRect();
  // The outlines are still there, because the callers run EndDrag only afterwards.
  if (kind == DragKind::Rotate) after.UnionNonEmpty(RectAroundOutlines());
  change.Record(before, after);
  return true;
}

bool CJXQPDF_MixedEditor::TrackMove(CPDFSDK_ViewPage* page, Handle* handle, CJXQ_PointF point, Phase phase,
                                    bool snaps) {
  auto* const selection = AsValidSelection(handle);
  if (!selection) {
    EndDrag(handle);
    return false;
  }
  const auto tell_members = [&](CJXQ_PointF where) {
    for (const Member& member : MembersOf(*selection)) {
      member.editor->TrackMove(page, member.handle.get(), where, phase, snaps);
      if (phase == Phase::Drag) AddOutlineOf(member);
    }
  };
  switch (phase) {
    case Phase::Press:
      // Both points start out equal. They drift apart once snapping moves the selection by another
      // distance than the pointer.
      press_point_ = drag_point_ = point;
      handle->SetTrackRect({});
      if (alignment_) alignment_->Reset();
      tell_members(point);
      return true;
    case Phase::Drag: {
      // The track rect is empty until the first drag step, which therefore starts from the place
      // of the objects; later steps go on from the rect of the step before.
      CJXQ_FloatRect rect = handle->track_rect.IsEmpty() ? handle->GetObjectRect() : handle->track_rect;
      const CJXQ_FloatRect old_rect = rect;
      // This is the way since the last step, not since the press, because press_point_ follows the
      // pointer below. Without a press it is zero.
      const CJXQ_PointF moved = point - press_point_.value_or(point);
      if (!alignment_) {
        rect.Translate(moved.x, moved.y);
      } else if (snaps) {
        alignment_->SnapMove(page, *handle, DrawnScale(), moved.x, moved.y, rect);
      } else {
        alignment_->PostGuides(*handle, DrawnScale(), moved.x, moved.y, rect);
      }
      const CJXQ_PointF stuck{rect.left - old_rect.left, rect.bottom - old_rect.bottom};
      // The members are told where the frame has gone, not where the pointer is. If the pointer
      // goes from 100 to 105 but snapping moves the frame by 7, they get 107, while press_point_
      // becomes 105.
      drag_point_ = snaps ? drag_point_.value_or(point) + stuck : point;
      handle->SetTrackRect(rect);
      press_point_ = point;
      outlines_.clear();
      tell_members(*drag_point_);
      // Without snapping the outlines are only gathered, not drawn, but FinishDrag still finds
      // them.
      ShowOutlines(handle, rect, snaps);
      return true;
    }
    case Phase::Release: {
      CPDFSDK_ViewPage* target = GetManager() ? GetManager()->GetLastPointerPage() : nullptr;
      // A release over another page moves the objects there; a release anywhere else ends as a
      // move on their own page.
      if (target && target != handle->page) {
        MoveSelectionToPage(*selection, *target, point, snaps);
      } else {
        FinishDrag(*selection, DragKind::Move, [&](const Member& member) {
          member.editor->TrackMove(handle->page, member.handle.get(), point, Phase::Release, snaps);
        });
      }
      // Only now, since both ways above still need the outlines and the track rects.
      EndDrag(handle);
      return true;
    }
    case Phase::Cancel:
      tell_members(point);
      EndDrag(handle);
      return true;
  }
  return false;
}

bool CJXQPDF_MixedEditor::TrackResize(Handle* handle, CJXQ_PointF point, int grip, Phase phase,
                                      bool keep_ratio) {
  auto* const selection = AsValidSelection(handle);
  if (!selection) {
    EndDrag(nullptr);
    return false;
  }
  if (phase == Phase::Press) press_point_ = point;
  if (phase == Phase::Drag) {
    // In a drag step, the ratio is that of the whole selection and is applied to the point itself.
    // The members are told not to keep a ratio, so none of them applies its own on top.
    if (keep_ratio && grip % 2 == 0) ConstrainAspect(handle->GetObjectRect(), grip, point);
    outlines_.clear();
  }
  if (phase == Phase::Release) {
    // The release goes through FinishDrag, so that the changes of all members become one undo
    // step; the other phases change only the state of the drag.
    FinishDrag(*selection, DragKind::Resize, [&](const Member& member) {
      member.editor->TrackResize(member.handle.get(), point, grip, Phase::Release, false);
    });
  } else {
    for (const Member& member : MembersOf(*selection)) {
      member.editor->TrackResize(member.handle.get(), point, grip, phase, false);
      if (phase == Phase::Drag) AddOutlineOf(member);
    }
  }
  // No rect is given, so the frame is drawn around the outlines that the members have just
  // reported.
  if (phase == Phase::Drag) ShowOutlines(handle, {}, true);
  if (phase == Phase::Release || phase == Phase::Cancel) EndDrag(nullptr);
  return true;
}

void CJXQPDF_MixedEditor::ShowMembersTurned(CJXQPDF_MixedEditHandle& selection, const CJXQ_FloatRect& rect,
                                            CJXQ_PointF pointer) {
  outlines_.clear();
  for (const Member& member : MembersOf(selection)) {
    // A member that cannot be turned gets no outline and does not count for the frame.
    if (!member.editor->CanRotate()) continue;
    // An editor adds up the angles that it is given, and members of one kind share theirs: start from zero.
    member.editor->TrackRotate(member.handle.get(), pointer, rect, Phase::Press, /*free=*/true);
    // The sign is reversed because an angle given to TrackRotateAngle is taken off, as in the one
    // below: starting from zero, -30 leads to 30.
    member.editor->TrackRotateAngle(member.handle.get(), -rotation_, rect, Phase::Drag, /*free=*/true);
    AddOutlineOf(member);
  }
  PostRotationAngle({.pointer = pointer,
                     .page_index = selection.page->PageViewGetPageIndex(),
                     .degrees = ShownAngle(static_cast<int>(rotation_))});
  ShowOutlines(&selection, {}, true);
}

bool CJXQPDF_MixedEditor::TrackRotate(Handle* handle, CJXQ_PointF point, const CJXQ_FloatRect& rect,
                                      Phase phase, bool /*free*/) {
  auto* const selection = AsValidSelection(handle);
  if (!selection) {
    EndDrag(nullptr);
    return false;
  }
  if (phase == Phase::Drag) {
    // Measured from the press point each time, which stays where it was during a turn, so the
    // steps do not add up rounding errors.
    rotation_ = AngleBetween(press_point_.value_or(point), point, rect.Center());
    ShowMembersTurned(*selection, rect, point);
    return true;
  }
  if (phase == Phase::Release) {
    FinishDrag(*selection, DragKind::Rotate, [&](const Member& member) {
      member.editor->TrackRotate(member.handle.get(), point, rect, Phase::Release, false);
    });
  } else {
    for (const Member& member : MembersOf(*selection)) {
      member.editor->TrackRotate(member.handle.get(), point, rect, phase, false);
    }
  }
  // Runs for a press as well, where it clears what an earlier drag has left. That is why the press
  // point is set only after it.
  EndDrag(nullptr);
  if (phase == Phase::Press) press_point_ = point;
  return true;
}

bool CJXQPDF_MixedEditor::TrackRotateAngle(Handle* handle, float angle, const CJXQ_FloatRect& rect,
                                           Phase phase, bool free) {
  auto* const selection = AsValidSelection(handle);
  if (!selection) return false;
  // The point is not needed here: FinishDrag decides by the angle that the drag steps have added
  // up in rotation_.
  if (phase == Phase::Release) return TrackRotate(handle, {}, rect, phase, free);
  if (phase != Phase::Drag) return false;
  // Steps add up and stay within one turn: from 350, an angle of -20 gives 370 and thus 10. The
  // sign is kept, so -370 becomes -10. Unless the turn is free, fractions are cut towards zero.
  rotation_ = std::fmod(rotation_ - angle, 360.0f);
  if (!free) rotation_ = std::trunc(rotation_);
  ShowMembersTurned(*selection, rect, {});
  return true;
}

void CJXQPDF_MixedEditor::MoveSelectionToPage(CJXQPDF_MixedEditHandle& selection, CPDFSDK_ViewPage& target,
                                              CJXQ_PointF point, bool snaps) {
  if (outlines_.empty() || editors::RefusesScannedPage(*this, selection)) return;
  CPDFSDK_ViewPage* const source = selection.page;
  std::vector<Member> members = MembersByLayer(selection);
  bool leaves_tables = false;
  // Tables do not go to a page that is shown turned. They leave the selection here, before the
  // snapshot is taken, so that the undo step does not name them; the user is told at the end.
  if (!editors::IsNearZero(target.PageViewGetRotationDegrees())) {
    leaves_tables = std::erase_if(members, [&](const Member& member) {
                      if (!member.handle->IsTableHandle()) return false;
                      selection.RemoveMember(member.handle.get());
                      return true;
                    }) > 0;
  }

  BeginUndoGroup();
  const CJXQPDF_MixedEditHandle::Snapshot before = selection.TakeSnapshot();
  const auto moved = std::make_shared<CJXQPDF_MixedEditHandle>(&target);
  // The copies go on top of everything on the target. If its highest layer is 12, three members
  // get 13, 14 and 15, and since they come sorted by layer, they keep their order among
  // themselves.
  int layer = GetManager()->GetLayerOrder().HighestLayer(&target);
  for (const Member& member : members) {
    Handle* const handle = member.handle.get();
    const int old_layer = handle->layer;
    // The handle bears the new layer only while the copy is made from it, and gets its old one
    // back below.
    handle->SetLayer(++layer);
    CJXQ_FloatRect place = handle->track_rect;
    // The frame of a text is larger than the text by a margin, which has to come off to get the
    // place of the text itself.
    if (handle->IsTextHandle()) place.Inflate(-editors::kFrameMargin.x, -editors::kFrameMargin.y);
    if (const HandlePtr copy = member.editor->MoveToPage(handle, place, &target)) {
      moved->ToggleMember(copy.get());
    }
    handle->SetLayer(old_layer);
    handle->SetTrackRect({});
    // Ends the member's own drag on the old page before the original goes. The deletion makes no
    // undo step of its own.
    member.editor->TrackMove(source, handle, point, Phase::Release, snaps);
    member.editor->Delete(handle, /*mark=*/false, Undoable::No);
  }
  auto undo = std::make_unique<CJXQPDF_MoveSelectionCrossPageRedoUndo>(*this, selection, before,
                                                                       moved->TakeSnapshot());
  // The first switch of the selection runs through the same code as a later redo, so both lead to
  // the same state.
  undo->Redo();
  GetManager()->GetUndoRecorder().Record(std::move(undo));
  EndUndoGroup(/*reverse_undo=*/true, /*last_item_last=*/true);
  SetPageModified(&target, true);
  SetPageModified(source, true);
  if (leaves_tables) {
    GetEnvironment().GetHost().HostNotifyUnsupported(pdf::UnsupportedEdit::TableOnTurnedPage);
  }
}

// ---- Commands ----

bool CJXQPDF_MixedEditor::DeleteObject(Handle* handle, bool /*flag*/) {
  auto* const selection = AsSelection(handle);
  if (!selection) return false;
  const std::vector<Member> members = MembersByLayer(*selection);
  // An empty selection counts as deleted, without an undo step or a notice.
  if (members.empty()) return true;
  if (editors::RefusesScannedPage(*this, *selection)) return false;
  {
    // The braces end the Change early: its destructor still uses the selection, so the group must
    // be closed and the page repainted before the listeners are told and the multiple selection is
    // reset.
    Change change(*this, *selection);
    const CJXQ_FloatRect rect = selection->GetObjectRect();
    for (const Member& member : members) {
      member.editor->Delete(member.handle.get(), /*mark=*/false, Undoable::Yes);
    }
    change.RestoreSelection();
    change.Record(rect, rect, SelectionChange::Removed);
  }
  NotifyChanged(nullptr);
  GetManager()->GetMultiSelection().Reset();
  return true;
}

bool CJXQPDF_MixedEditor::ExecuteCommand(Handle* handle, const editors::EditCommand& command,
                                         CPDFSDK_ViewPage* page) {
  auto* const selection = AsSelection(handle);
  // Only members of one kind can share a command; a mixed selection has no common editor and is
  // refused.
  const std::optional<editors::Kind> kind = selection ? selection->GetCommonKind() : std::nullopt;
  IJXQPDF_EditorBase* const editor = kind && GetManager() ? GetManager()->GetEditorByKind(*kind) : nullptr;
  if (!editor) return false;
  const std::vector<Member> members = MembersOf(*selection);
  if (members.empty()) return false;
  Handle* const first = members.front().handle.get();

  auto effect = SelectionChange::None;
  if (first->IsImageHandle()) {
    constexpr uint32_t kInsert = 0x1, kOfOneImage = 0x2 | 0x4, kDelete = 0x10, kAll = 0x7F;
    if (!(command.mask & kAll)) return false;
    // Deleting wins if several bits are set. Inserting concerns no member, so it is passed on
    // without one and returns before a Change is opened. A command for one image falls through to
    // all members when several are selected.
    if (command.mask & kDelete) {
      effect = SelectionChange::Removed;
    } else if (command.mask & kInsert) {
      return editor->ExecuteCommand(nullptr, command, page);
    } else if ((command.mask & kOfOneImage) && members.size() == 1) {
      NotifyChanged(first);
      return editor->ExecuteCommand(first, command, page);
    }
  }

  Change change(*this, *selection);
  // Declared after the Change, so it is destroyed first and no longer holds when the destructor of
  // the Change repaints.
  const editors::NoRefresh no_refresh(*this);
  if (first->IsTextHandle()) {
    // Goes into the group before any text is changed, while the selection is still the old one.
    GetManager()->GetUndoRecorder().Record(std::make_unique<CJXQPDF_TextSelectRedoUndo>(*editor, *selection));
  }
  const CJXQ_FloatRect before = selection->GetObjectRect();
  const bool succeeded = change.ForMembers(members, [&](const Member& member) {
    return editor->ExecuteCommand(member.handle.get(), command, page);
  });
  // After a deletion there is nothing to bring back. The step is recorded even if a member has
  // failed, because those before it have changed.
  if (effect == SelectionChange::None) change.RestoreSelection();
  change.Record(before, selection->GetObjectRect(), effect);
  return succeeded;
}

bool CJXQPDF_MixedEditor::QueryFirstText(const CJXQPDF_MixedEditHandle& selection, IJXQPDF_EditorBase& editor,
                                         editors::EditProperties& properties) const {
  if (!selection.page) return false;
  const float rotation = selection.page->PageViewGetRotationDegrees();
  HandlePtr first;
  CJXQ_FloatRect first_rect;
  for (const HandlePtr& handle : selection.GetMembers()) {
    if (!handle->IsTextHandle()) continue;
    const CJXQ_FloatRect rect = handle->GetBoundingRect(/*with_owner=*/false);
    // Keeps the earliest text so far in one pass. A text with an empty rect has no place to
    // compare, so it gives way to whichever comes next.
    if (first && !first_rect.IsEmpty() && !IsReadBefore(rect, first_rect, rotation)) continue;
    first = handle;
    first_rect = rect;
  }
  // The first text speaks for all of them. The answer is true even if no text is found, and the
  // properties then stay as they were.
  if (first) editor.QueryProperties(first.get(), properties);
  return true;
}

bool CJXQPDF_MixedEditor::QueryProperties(Handle* handle, editors::EditProperties& properties) {
  const auto* selection = AsSelection(handle);
  const std::optional<editors::Kind> kind = selection ? selection->GetCommonKind() : std::nullopt;
  IJXQPDF_EditorBase* const editor = kind && GetManager() ? GetManager()->GetEditorByKind(*kind) : nullptr;
  if (!editor) return false;
  const std::vector<HandlePtr> members = selection->GetMembers();
  const Handle& first = *members.front();
  if (first.IsTextHandle()) return QueryFirstText(*selection, *editor, properties);
  if (first.IsImageHandle())
    return members.size() == 1 && editor->QueryProperties(members[0].get(), properties);
  if (!first.IsPathHandle()) return true;

  // Paths have to agree: the properties of the first are kept as a copy, because each query writes
  // into the same object, and the first difference ends the search with false.
  std::unique_ptr<editors::EditProperties> of_first;
  for (const HandlePtr& member : members) {
    if (!editor->QueryProperties(member.get(), properties)) return false;
    if (!of_first) {
      of_first = properties.Clone();
    } else if (!properties.AgreesWith(*of_first)) {
      return false;
    }
  }
  return true;
}

// ---- Alignment ----

void CJXQPDF_MixedEditor::MoveMember(const Member& member, CJXQ_PointF by, bool snaps) {
  Handle* const handle = member.handle.get();
  CPDFSDK_ViewPage* const page = handle->page;
  // A release looks at the last pointer page, as TrackMove above does. Without this, it could be
  // taken for a move to the page over which the pointer happens to be.
  GetManager()->SetLastPointerPage(page);
  // Plays a whole drag that begins at the origin, so the end point is the distance itself.
  member.editor->TrackMove(page, handle, {}, Phase::Press, snaps);
  member.editor->TrackMove(page, handle, by, Phase::Drag, snaps);
  member.editor->TrackMove(page, handle, by, Phase::Release, snaps);
}

bool CJXQPDF_MixedEditor::AlignToPage(Handle* handle, editors::PageAlignment alignment,
                                      AlignmentReference to) {
  auto* const selection = AsValidSelection(handle);
  if (!selection) return false;
  const std::vector<Member> members = MembersOf(*selection);
  CJXQ_FloatRect reference;
  if (to == AlignmentReference::Selection) {
    reference = selection->GetBoundingRect();
  } else if (to == AlignmentReference::Page) {
    const CJXQPDF_Page* page = selection->GetPDFPage();
    if (!page) return false;
    reference = page->GetBBox();
  } else {
    // The last member is the one that the others follow, which takes at least two.
    if (members.size() < 2) return false;
    reference = members.back().handle->GetBoundingRect();
  }

  Change change(*this, *selection);
  // The reference is a copy taken before the first move, so all members are aligned to the same
  // place even if the one that it came from moves.
  const CJXQ_FloatRect before = United(selection->GetBoundingRect(), reference);
  change.ForMembers(members, [&](const Member& member) {
    CJXQ_PointF by;
    ApplyAlignDelta(alignment, reference, member.handle->GetBoundingRect(), by);
    MoveMember(member, by, /*snaps=*/false);
    return true;
  });
  change.RestoreSelection();
  change.Record(before, selection->GetBoundingRect());
  return true;
}

bool CJXQPDF_MixedEditor::AlignByCommand(Handle* handle, int command, AlignmentReference to) {
  constexpr int kSpaceHorizontally = 7, kSpaceVertically = 8;
  auto* const selection = AsValidSelection(handle);
  if (!selection || (command != kSpaceHorizontally && command != kSpaceVertically)) return false;
  const bool horizontal = command == kSpaceHorizontally;
  const bool within_page = to == AlignmentReference::Page;
  std::vector<Member> members = MembersOf(*selection);
  const CJXQPDF_Page* const page = selection->GetPDFPage();
  // On a page a single member can be placed. Among themselves it takes three, as two have only one
  // gap and nothing to even out.
  if (within_page ? members.empty() || !page : members.size() <= 2) return false;

  const auto extent = [horizontal](const CJXQ_FloatRect& rect) {
    return horizontal ? editors::Extent{rect.left, rect.right} : editors::Extent{rect.bottom, rect.top};
  };
  struct Item {
    Member member;
    editors::Extent extent;
  };
  std::vector<Item> items;
  for (Member& member : members) {
    // Measured before the member is moved into its item.
    const editors::Extent size = extent(member.handle->GetBoundingRect());
    items.push_back({std::move(member), size});
  }
  // Members that begin at the same place keep their order, so the outcome does not depend on
  // chance.
  std::ranges::stable_sort(items, {}, [](const Item& item) { return item.extent.begin; });
  std::vector<editors::Extent> extents;
  for (const Item& item : items) extents.push_back(item.extent);
  const editors::Extent page_extent = page ? extent(page->GetBBox()) : editors::Extent{};
  const std::vector<float> moves = editors::SpaceEvenly(extents, within_page ? &page_extent : nullptr);

  // The moves are in the sorted order, so the members have to be put into it as well.
  members.clear();
  for (Item& item : items) members.push_back(std::move(item.member));
  Change change(*this, *selection);
  const CJXQ_FloatRect before = selection->GetObjectRect();
  change.ForMembers(members, [&](const Member& member) {
    // The index comes from the address, which works only because ForMembers passes references to
    // the elements of this very vector, not copies.
    const size_t i = static_cast<size_t>(&member - members.data());
    // Without the page, the first member is the anchor and stays where it is.
    if (i > 0 || within_page)
      MoveMember(member, horizontal ? CJXQ_PointF{moves[i], 0} : CJXQ_PointF{0, moves[i]}, true);
    return true;
  });
  change.RestoreSelection();
  change.Record(before, selection->GetObjectRect());
  return true;
}
