#pragma once

// The editor of several objects that are selected together. It passes each operation to the editors of the
// members and makes it one undo step, after which the same objects are selected.

#include <memory>
#include <optional>
#include <vector>

#include "editors/manager/editor_base.h"

class CJXQPDF_MixedEditor final : public IJXQPDF_EditorBase {
 public:
  using IJXQPDF_EditorBase::IJXQPDF_EditorBase;

  bool DrawTrackingOutline(CPDFSDK_ViewPage* page, Handle* handle, uint32_t color) override;

  bool ApplyEdits(Handle*) override { return true; }
  // Returns what all members have in common, if they are of one kind.
  bool QueryProperties(Handle* handle, editors::EditProperties& properties) override;
  // Runs a command on members of one kind, until it fails for one of them.
  bool ExecuteCommand(Handle* handle, const editors::EditCommand& command, CPDFSDK_ViewPage* page) override;
  bool DeleteObject(Handle* handle, bool flag = false) override;

  bool TrackMove(CPDFSDK_ViewPage* page, Handle* handle, CJXQ_PointF point, editors::Phase phase,
                 bool snaps) override;
  bool TrackResize(Handle* handle, CJXQ_PointF point, int grip, editors::Phase phase,
                   bool keep_ratio) override;
  bool TrackRotate(Handle* handle, CJXQ_PointF point, const CJXQ_FloatRect& rect, editors::Phase phase,
                   bool free) override;
  bool TrackRotateAngle(Handle* handle, float angle, const CJXQ_FloatRect& rect, editors::Phase phase,
                        bool free) override;

  bool SelectHandle(Handle* handle, bool flag) override;
  bool BeginTrack(Handle* handle) override;
  bool DeselectHandle(Handle* handle, bool flag) override;

  bool AlignToPage(Handle* handle, editors::PageAlignment alignment, editors::AlignmentReference to) override;
  // Command 7 makes the horizontal gaps equal, 8 the vertical ones.
  bool AlignByCommand(Handle* handle, int command, editors::AlignmentReference to) override;

 private:
  class Change;
  struct Member {
    HandlePtr handle;
    IJXQPDF_EditorBase* editor;
  };
  // These omit members whose kind has no editor.
  std::vector<Member> MembersOf(const CJXQPDF_MixedEditHandle& selection) const;
  std::vector<Member> MembersByLayer(CJXQPDF_MixedEditHandle& selection) const;
  std::vector<Member> WithEditors(std::vector<HandlePtr> handles) const;

  // Shows the outlines of the dragged members, and a rectangle around them.
  void ShowOutlines(Handle* handle, std::optional<CJXQ_FloatRect> around, bool draw);
  void AddOutlineOf(const Member& member);
  CJXQ_FloatRect RectAroundOutlines() const;
  // Shows the members turned by `rotation_` degrees about the centre of `rect`.
  void ShowMembersTurned(CJXQPDF_MixedEditHandle& selection, const CJXQ_FloatRect& rect, CJXQ_PointF pointer);
  void EndDrag(Handle* handle);
  void MoveMember(const Member& member, CJXQ_PointF by, bool snaps);

  enum class DragKind { Move, Resize, Rotate };
  template <class Release>
  bool FinishDrag(CJXQPDF_MixedEditHandle& selection, DragKind kind, Release release);
  void MoveSelectionToPage(CJXQPDF_MixedEditHandle& selection, CPDFSDK_ViewPage& target, CJXQ_PointF point,
                           bool snaps);
  bool QueryFirstText(const CJXQPDF_MixedEditHandle& selection, IJXQPDF_EditorBase& editor,
                      editors::EditProperties& properties) const;

  std::optional<CJXQ_PointF> drag_point_;  // the pointer as the members are told, which includes snapping
};
