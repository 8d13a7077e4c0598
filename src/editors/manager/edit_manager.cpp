/*
 * Carries out focus, hover, selection, the life of a page and the display of frames for the
 * editing of page content. Work on a page goes through its handles in registry_, and each handle
 * is passed to the editor that GetEditorOf finds for its kind. focus_ and hover_ are weak pointers
 * into the same handles, so they are locked before use and may turn out empty. Most operations
 * open an EditScope; pages whose frames need an update gather in stale_frames_ and are shown by
 * ShowFrames when the outermost scope ends. Before a page goes, its editing must end, then its
 * content is written, and only then are its handles removed.
 */
#include "editors/manager/edit_manager.h"

#include <algorithm>

#include "editors/manager/format_state.h"
#include "editors/manager/page_session.h"
#include "editors/section/section_edit.h"
#include "pdf/page/page.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/form_host.h"
#include "pdf/sdk/page_turns.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"

using editors::EditScope;
using editors::Kind;
using editors::NoRefresh;
using editors::Phase;
using editors::SectionOf;
using pdf::EditNotice;
namespace handle_flag = editors::handle_flag;

namespace {

bool IsContentMode(const CPDFSDK_ViewPage& page) {
  return page.GetSDKDocument().GetEditMode() == pdf::EditMode::Content;
}

// Looks one level up only: a text in a table counts through its direct owner.
bool IsTableOrInTable(const CJXQPDF_EditHandle& handle) {
  const CJXQPDF_EditHandle* const owner = handle.GetOwner();
  return handle.IsTableHandle() || (owner && owner->IsTableHandle());
}

// Scanned kinds are reported like their plain counterparts, so three handles of Kind::ScannedImage
// give Images and one gives Image. Tables have no singular here; GetSelectionKind answers for a
// single table before it gets this far.
pdf::SelectionKind SelectionOf(Kind kind, size_t count) {
  using pdf::SelectionKind;
  const bool is_one = count == 1;
  switch (kind) {
    case Kind::Text:
    case Kind::ScannedText:
      return is_one ? SelectionKind::Text : SelectionKind::Texts;
    case Kind::Image:
    case Kind::ScannedImage:
      return is_one ? SelectionKind::Image : SelectionKind::Images;
    case Kind::Path:
      return is_one ? SelectionKind::Path : SelectionKind::Paths;
    case Kind::Shading:
      return is_one ? SelectionKind::Shading : SelectionKind::Shadings;
    case Kind::Table:
      return SelectionKind::Tables;
    default:
      return SelectionKind::None;
  }
}

}  // namespace

// ---- The lock, and what happens when an event has ended ----

EditScope::EditScope(CJXQPDF_EditManager& manager) : lock_(manager.GetMutex()), manager_(manager) {
  // Only the outermost scope resets the flag. A nested scope must leave it alone, or it would undo
  // what the running event has set.
  if (manager_.scopes_++ == 0) manager_.keeps_boxes_ = false;
}

// The members are destroyed after this body, so the lock is still held while frames are shown and
// the count goes down.
EditScope::~EditScope() {
  if (manager_.scopes_ == 1) {
    // Boxes are forgotten before the frames are shown, since an object may have moved during the
    // event. An event that sets keeps_boxes_ spares this work.
    if (!manager_.keeps_boxes_) {
      manager_.registry_.ForgetBoxes();
      manager_.registry_.FollowForms();
    }
    // The set is emptied before the loop, and scopes_ is still 1. A refresh requested by
    // ShowFrames therefore goes into the new set, without disturbing the loop or starting a
    // recursion, and waits for the end of the next outermost scope.
    for (CPDFSDK_ViewPage* const page : std::exchange(manager_.stale_frames_, {})) manager_.ShowFrames(*page);
  }
  --manager_.scopes_;
}

// Both ends of the range belong to it: tools 22 and 25 are path tools, 21 and 26 are not.
bool editors::IsPathTool(const CPDFSDK_ViewPage& page) {
  const int present = page.GetSDKDocument().GetEditTool();
  return present >= tool::kFirstForPaths && present <= tool::kLastForPaths;
}

// A text that no longer exists needs no reset, because its weak pointer locks to null.
void editors::TextCaretState::ResetForPage(const CPDFSDK_ViewPage* page) {
  const auto text = text_.lock();
  if (text && text->page == page) text_.reset();
}

// Takes the caret from the text but keeps text_, so the state still names the same text
// afterwards. A handle without a section is left as it is.
void editors::TextCaretState::HideCaret(CJXQPDF_EditDrawDevice& device) {
  const auto text = text_.lock();
  CJXQPDF_PageSectionEdit* const section = text ? SectionOf(*text) : nullptr;
  if (!section) return;
  section->SetFocus(false);
  device.InvalidateArea(text->page, text->GetBoundingRect());
}

// ---- Making ----

CJXQPDF_EditManager::CJXQPDF_EditManager(CPDFDoc_Environment& environment)
    : CJXQPDF_EditDrawDevice(environment),
      undo_recorder_(environment),
      clipboard_(std::make_unique<EditClipboard>(*this)),
      multi_selection_(std::make_shared<CJXQPDF_MixedEditHandle>()),
      format_state_(std::make_unique<CJXQPDF_EditFormatState>(*this)),
      session_(std::make_unique<editors::PageSession>(*this)) {
  // Called in the body because editors_ and the other members are fully constructed only by then.
  CreateEditors();
}

CJXQPDF_EditManager::~CJXQPDF_EditManager() {
  focus_.reset();
  hover_.reset();
}

CJXQPDF_EditManager& FormFillEnvGetEditManager(CPDFDoc_Environment& environment) {
  // Held over both the check and the creation, so that two threads can't each make a manager.
  const std::lock_guard lock(environment.GetMutex());
  constexpr pdf::PageEditorKind kKind = pdf::PageEditorKind::Content;
  if (!environment.GetPageEditor(kKind))
    environment.SetPageEditor(kKind, std::make_unique<CJXQPDF_EditManager>(environment));
  // A cast to a reference throws std::bad_cast if an editor of another class is registered under
  // this kind.
  return dynamic_cast<CJXQPDF_EditManager&>(*environment.GetPageEditor(kKind));
}

std::recursive_mutex& CJXQPDF_EditManager::GetMutex() const { return GetEnvironment().GetMutex(); }

// Null has two causes: a value beyond the array, or a slot that SetEditor has not filled.
IJXQPDF_EditorBase* CJXQPDF_EditManager::GetEditorByKind(Kind kind) const {
  const auto index = static_cast<size_t>(kind);
  return index < editors_.size() ? editors_[index].get() : nullptr;
}

// The kind must be below kKindCount, as the index is not checked here. An editor that was in the
// slot is destroyed.
void CJXQPDF_EditManager::SetEditor(Kind kind, std::unique_ptr<IJXQPDF_EditorBase> editor) {
  editors_[static_cast<size_t>(kind)] = std::move(editor);
}

// ---- Permissions: ISO 32000-1, table 22 ----

bool CJXQPDF_EditManager::MayModify() const {
  // The table counts its bits from 1, so 0x8 is bit 4 and the 0x10 below is bit 5.
  return GetEnvironment().EnvGetSDKDocument().CheckPermission(0x8);
}
bool CJXQPDF_EditManager::MayCopy() const {
  return GetEnvironment().EnvGetSDKDocument().CheckPermission(0x10);
}

// There are three answers: false without a usable page, true while the host has locked editing, so
// that the event counts as used, and nothing when the handler should go on.
std::optional<bool> CJXQPDF_EditManager::AnswerAtOnce(const CPDFSDK_ViewPage* page) const {
  if (!page || !page->PageViewGetPDFPage()) return false;
  return GetEnvironment().GetHost().IsEditLocked() ? std::optional(true) : std::nullopt;
}

// ---- Focus, hover, selection ----

bool CJXQPDF_EditManager::CanEditHandle(Handle* handle) const {
  if (!handle || !handle->IsValid()) return true;
  const IJXQPDF_EditorBase* const editor = GetEditorOf(handle);
  return !editor || editor->CanEdit(handle);
}

bool CJXQPDF_EditManager::IsPageModified(const CPDFSDK_ViewPage* page) const {
  // A plain lock is enough here. An EditScope would forget boxes and show frames at its end,
  // although this only reads.
  const std::lock_guard lock(GetMutex());
  return std::ranges::any_of(editors_,
                             [&](const auto& editor) { return editor && editor->GetPageModified(page); });
}

// Works in two halves: the old focus is taken down completely, then the new one is set up. A null
// handle runs only the first half, after which the host is told that nothing is selected.
void CJXQPDF_EditManager::SetFocusHandle(Handle* handle, bool force) {
  const EditScope scope(*this);
  // The caret is given only in content mode. The editor selects the text before the section gets
  // the focus.
  const auto give_text_focus = [&] {
    CJXQPDF_PageSectionEdit* const section = SectionOf(*handle);
    if (!section || !handle->page || !IsContentMode(*handle->page)) return;
    // An undone change may have left it at rest.
    if (IJXQPDF_EditorBase* const editor = GetEditorOf(handle))
      editor->SelectHandle(handle, /*notify=*/false);
    section->SetFocus(true);
  };
  // The shared pointer keeps the old handle alive to the end, even if an editor lets go of it on
  // the way.
  const auto old = focus_.lock();
  CJXQ_FloatRect area;
  CPDFSDK_ViewPage* area_page = nullptr;
  // The handle has the focus already, so nothing is taken down. Its flag and caret are restored,
  // since either may have been lost in the meantime.
  if (old && old.get() == handle) {
    if (force) GetEnvironment().GetHost().HostSelectionChanged(GetSelectionKind());
    SetFlagBits(handle->flags, handle_flag::kFocus);
    give_text_focus();
    if (handle->IsMixedHandle()) InvalidateArea(handle->page, handle->GetBoundingRect());
    return;
  }
  if (old) {
    area = old->GetBoundingRect().Normalized();
    area.Inflate(0.5f, 0.5f);
    area_page = old->page;
    if (old->IsMixedHandle() || old->IsTableHandle()) old->Reset();
    if (IJXQPDF_EditorBase* const editor = GetEditorOf(old.get())) editor->SetEditing(old.get(), false);
    ClearFlagBits(old->flags, handle_flag::kActive | handle_flag::kFocus);
    // area can describe one page only. If the new focus is on another page, or there is none, the
    // old area is sent off now; on the same page it is joined with the new one and repainted once
    // at the end.
    if (!handle || handle->page != area_page) {
      InvalidateArea(area_page, area);
      RefreshPageFrames(area_page);
      area = {};
      area_page = nullptr;
    }
    if (old->IsValid() && old->IsTextHandle()) format_state_->EditFormatRebuild(old.get());
    focus_.reset();
    PostNotice(EditNotice::HideSelection);
    PostNotice(EditNotice::FocusOverlayGone);
  }
  if (handle) {
    if (!GetEditorOf(handle) || !handle->page) return;
    SetFlagBits(handle->flags, handle_flag::kFocus);
    give_text_focus();
    area_page = handle->page;
    area.UnionNonEmpty(handle->GetBoundingRect());
    focus_ = handle->weak_from_this();
  }
  RefreshPageFrames(area_page);
  // GetSelectionKind reads focus_, so this must come after the new focus has been stored.
  GetEnvironment().GetHost().HostSelectionChanged(GetSelectionKind());
  if (!area.IsEmpty()) InvalidateArea(area_page, area);
}

// Pass false for refresh where the caller refreshes the page itself or is about to give it up.
void CJXQPDF_EditManager::ClearHover(bool refresh) {
  const EditScope scope(*this);
  const auto hover = hover_.lock();
  if (!hover) return;
  ClearFlagBits(hover->flags, handle_flag::kHover);
  if (hover->IsImageHandle()) PostNotice(EditNotice::HideHover);
  if (IsTableOrInTable(*hover)) PostNotice(EditNotice::TableHoverGone);
  hover_.reset();
  if (refresh) RefreshPageFrames(hover->page);
}

void CJXQPDF_EditManager::DropFocus(CPDFSDK_ViewPage* page, bool keep_hover) {
  const EditScope scope(*this);
  const auto focus = focus_.lock();
  // Taken before anything is deselected, because the focus is gone by the time the area is
  // invalidated below.
  const CJXQ_FloatRect area = focus ? focus->GetBoundingRect() : CJXQ_FloatRect{};
  CPDFSDK_ViewPage* const area_page = focus ? focus->page : nullptr;
  // Each text that goes back to the page names its area: undo may have left several open.
  DeselectAllOnPage(page);
  {
    const NoRefresh no_refresh(*this);
    SetFocusHandle(nullptr);
    if (!keep_hover) ClearHover(/*refresh=*/false);
    if (clip_editing_) EndClipEditing();
  }
  PostNotice(EditNotice::HideSelection);
  PostNotice(EditNotice::FocusOverlayGone);
  if (focus && (focus->IsTextHandle() || focus->IsTableHandle() || focus->IsMixedHandle()))
    InvalidateArea(area_page, area);
  RefreshPageFrames(page);
}

void CJXQPDF_EditManager::FocusSelection() {
  if (!multi_selection_->IsEmpty()) {
    // The same mixed handle may keep the focus while its members change. Without force, the host
    // would not hear of the new selection.
    SetFocusHandle(multi_selection_.get(), /*force=*/true);
  } else {
    multi_selection_->Reset();
  }
}

// Returns true even if no object matched. False means only that the page can't be used or that a
// path tool is chosen.
bool CJXQPDF_EditManager::SelectAllOnPage(CPDFSDK_ViewPage* page, std::optional<Kind> kind) {
  if (!page || !page->PageViewGetPDFPage() || editors::IsPathTool(*page)) return false;
  const EditScope scope(*this);
  DropFocus(page, /*keep_hover=*/false);
  {
    const NoRefresh no_refresh(*this);
    multi_selection_->Reset();
    multi_selection_->SetPage(page);
    // Text and image kinds match loosely: a request for Kind::Text also takes scanned texts, and
    // one for Kind::ScannedImage also takes plain images. Other kinds must match exactly.
    const auto is_wanted = [&](const Handle& handle) {
      if (!kind || handle.kind == *kind) return true;
      if (*kind == Kind::Text || *kind == Kind::ScannedText) return handle.IsTextHandle();
      return (*kind == Kind::Image || *kind == Kind::ScannedImage) && handle.IsImageHandle();
    };
    // Walks over a copy, so the loop stays valid if an editor changes the handles of the page.
    for (const auto& handle : EditHandleRegistry::Handles(registry_.GetPageHandles(page))) {
      // Objects with an owner are left out, as they are reached through it. Hidden handles count
      // as removed and drop out too.
      if (handle->IsRemoved() || handle->GetOwner() || handle->Has(handle_flag::kNewText) ||
          !is_wanted(*handle))
        continue;
      IJXQPDF_EditorBase* const editor = GetEditorOf(handle.get());
      if (!editor || !editor->SelectHandle(handle.get(), false) || !CanEditHandle(handle.get())) continue;
      editor->SetEditing(handle.get(), false);
      multi_selection_->AddMember(handle.get());
    }
    FocusSelection();
  }
  InvalidateArea(page, {});
  return true;
}

// Leaves focus_ untouched. Callers that want the focus gone as well must also call SetFocusHandle
// with null.
bool CJXQPDF_EditManager::DeselectAllOnPage(CPDFSDK_ViewPage* page) {
  if (!page) return false;
  const EditScope scope(*this);
  const EditHandleRegistry::Handles handles = registry_.GetPageHandles(page);
  for (const bool tables : {false, true}) {  // tables last, since their layout depends on their contents
    for (const auto& handle : handles) {
      IJXQPDF_EditorBase* const editor = GetEditorOf(handle.get());
      if (editor && handle->IsTableHandle() == tables) editor->DeselectHandle(handle.get(), false);
    }
  }
  return true;
}

pdf::SelectionKind CJXQPDF_EditManager::GetSelectionKind() const {
  const auto focus = focus_.lock();
  if (!focus) return pdf::SelectionKind::None;
  // Text in a table is reported as Table, but an image in a table is still an Image, because only
  // text handles are checked for an owner.
  if (focus->IsTableHandle() || (focus->IsTextHandle() && IsTableOrInTable(*focus)))
    return pdf::SelectionKind::Table;
  if (!focus->IsMixedHandle()) return SelectionOf(focus->kind, 1);
  const auto& selection = static_cast<const CJXQPDF_MixedEditHandle&>(*focus);
  const std::optional<Kind> common = selection.GetCommonKind();
  // The count decides between singular and plural: a mixed selection that holds one path gives
  // Path, and one with four paths gives Paths. Without a common kind it is Mixed.
  return common ? SelectionOf(*common, selection.CountMembers()) : pdf::SelectionKind::Mixed;
}

// ---- The life of a page ----

void CJXQPDF_EditManager::OpenPage(CPDFSDK_ViewPage& page) { session_->Open(page); }

bool CJXQPDF_EditManager::IsTextDecoration(const CPDFSDK_ViewPage& page,
                                           const CJXQPDF_PageObject& object) const {
  return session_->IsTextDecoration(page, object);
}

// Hidden objects are on the page all the same, although their handles count as removed.
EditHandleRegistry::Handles CJXQPDF_EditManager::ShowHidden(CPDFSDK_ViewPage* page) {
  // The list lets a caller hide the same handles again, as WriteEditedPages does. ReleasePage
  // ignores it, since the handles are about to go.
  EditHandleRegistry::Handles hidden;
  for (const auto& handle : registry_.GetPageHandles(page)) {
    if (handle->Has(handle_flag::kHidden)) hidden.push_back(handle);
  }
  for (const auto& handle : hidden) ClearFlagBits(handle->flags, handle_flag::kHidden);
  return hidden;
}

bool CJXQPDF_EditManager::ToggleHidden(CPDFSDK_ViewPage* page) {
  if (!page || !registry_.HasPage(page)) return false;
  const EditScope scope(*this);
  // The call itself gives hidden handles back, and an empty result means there were none, so
  // everything is hidden instead. If 3 of 10 handles are hidden, this call shows the 3 and the
  // next one hides all 10.
  if (ShowHidden(page).empty()) {
    SetFocusHandle(nullptr);
    DeselectAllOnPage(page);  // what is being edited goes back onto the page
    for (const auto& handle : registry_.GetPageHandles(page))
      SetFlagBits(handle->flags, handle_flag::kHidden);
  }
  registry_.ForgetBoxes();
  RefreshPageFrames(page);
  return true;
}

bool CJXQPDF_EditManager::WriteEditedPages() {
  const EditScope scope(*this);
  bool all_written = true;
  GetEnvironment().EnvGetSDKDocument().ForEachPageView([&](CPDFSDK_ViewPage& page) {
    // A page without an entry in the registry has no handles, so there is nothing of it to write.
    if (!registry_.HasPage(&page)) return;
    // The handles must not count as removed during the write, so the flag is lifted and set again
    // right after it.
    const EditHandleRegistry::Handles hidden = ShowHidden(&page);
    // Write stands on the left of the && so that it runs for each page, even after an earlier one
    // has failed.
    all_written = session_->Write(page) && all_written;
    for (const auto& handle : hidden) SetFlagBits(handle->flags, handle_flag::kHidden);
  });
  return all_written;
}

// Changes must be written before the page is closed. They can't be undone afterwards.
bool CJXQPDF_EditManager::ReleasePage(CPDFSDK_ViewPage* page) {
  if (!page || !page->PageViewGetPDFPage()) return false;
  const EditScope scope(*this);
  {
    const NoRefresh no_refresh(*this);
    if (registry_.HasPage(page)) {
      // The order matters: hidden objects must count as present, and texts being edited must be
      // back on the page, before the content is written.
      ShowHidden(page);
      ForgetPage(page);
      session_->Write(*page);
    }
    // These are plain pointers, which would dangle once the page is closed.
    if (last_page_ == page) last_page_ = nullptr;
    if (press_page_ == page) press_page_ = nullptr;
    for (const auto& handle : EditHandleRegistry::Handles(registry_.GetPageHandles(page))) {
      if (IJXQPDF_EditorBase* const editor = GetEditorOf(handle.get())) editor->CommitHandle(handle.get());
    }
    // Emptied while the handles are still registered, so that the selection doesn't outlast its
    // members on this page.
    if (multi_selection_->page == page) multi_selection_->Reset();
    registry_.RemoveHandlesOfKind(page, {});
    for (const auto& editor : editors_) {
      if (editor) editor->ForgetPage(page);
    }
    caret_.ResetForPage(page);
    session_->Close(*page);
  }
  // The steps above may have noted the page for a refresh. The scope is still open, so without
  // this its end would call ShowFrames on a page that is being closed.
  stale_frames_.erase(page);
  return true;
}

namespace {

// What Suspend takes from a page and Resume gives back. Callers hold it as a pointer to void, so
// Resume must be given only what Suspend returned.
struct SuspendedHandles {
  EditHandleRegistry::Handles handles;
  editors::PageSession::Decorations decorations;
  std::shared_ptr<void> loans;
};

}  // namespace

std::shared_ptr<void> CJXQPDF_EditManager::Suspend(CPDFSDK_ViewPage& page) {
  // Null means that there was nothing to put aside, and Resume accepts it and does nothing.
  if (!registry_.HasPage(&page)) return nullptr;
  const EditScope scope(*this);
  const NoRefresh no_refresh(*this);
  registry_.DiscardNewTextHandles(&page);
  ForgetPage(&page);
  if (multi_selection_->page == &page) multi_selection_->Reset();
  caret_.ResetForPage(&page);
  auto suspended = std::make_shared<SuspendedHandles>();
  // This copy shares ownership of the handles, which keeps them alive when the registry drops them
  // below.
  suspended->handles = registry_.GetPageHandles(&page);
  suspended->decorations = session_->Close(page);
  suspended->loans = editors::ObjectLoan::Detach(*page.PageViewGetPDFPage());
  registry_.RemoveHandlesOfKind(&page, {});
  InvalidateArea(&page, {});
  return suspended;
}

void CJXQPDF_EditManager::Resume(CPDFSDK_ViewPage& page, const std::shared_ptr<void>& suspended) {
  if (!suspended) return;
  const EditScope scope(*this);
  // The contents are moved out, so a suspended state serves for one Resume only.
  auto& handles = *std::static_pointer_cast<SuspendedHandles>(suspended);
  editors::ObjectLoan::Attach(*page.PageViewGetPDFPage(), handles.loans);
  registry_.AddHandles(&page, std::move(handles.handles));
  session_->Reopen(page, std::move(handles.decorations));
}

// Ends editing on one page but keeps its handles registered. Focus and hover on other pages stay.
bool CJXQPDF_EditManager::ForgetPage(CPDFSDK_ViewPage* page) {
  if (!page || !page->PageViewGetPDFPage()) return false;
  const EditScope scope(*this);
  const NoRefresh no_refresh(*this);
  if (const auto focus = focus_.lock(); focus && focus->page == page) {
    // Must come before the focus is cleared, because CancelTracking finds the object being dragged
    // through the focus.
    CancelTracking();
    SetFocusHandle(nullptr);
  }
  if (const auto hover = hover_.lock(); hover && hover->page == page) ClearHover(/*refresh=*/false);
  return DeselectAllOnPage(page);
}

bool CJXQPDF_EditManager::EndInteraction() {
  const EditScope scope(*this);
  const NoRefresh no_refresh(*this);
  CancelTracking();
  caret_.HideCaret(*this);
  return true;
}

void CJXQPDF_EditManager::EndEditing(CPDFSDK_ViewPage& page) {
  // In content mode only the running interaction and new texts are dropped, and the focus may
  // stay. In other modes everything on the page is deselected and loses focus and hover.
  if (IsContentMode(page)) {
    OnToolLeft(&page);
    return;
  }
  EndInteraction();
  DeselectAllOnPage(&page);  // names the areas of the texts that go back to the page
  ForgetPage(&page);
}

bool CJXQPDF_EditManager::OnToolLeft(CPDFSDK_ViewPage* page) {
  if (!page) return false;
  const EditScope scope(*this);
  const NoRefresh no_refresh(*this);
  CancelTracking();
  registry_.DiscardNewTextHandles(page);
  was_tool_changed_ = false;
  return true;
}

bool CJXQPDF_EditManager::OnToolChanged(CPDFSDK_ViewPage*) {
  const EditScope scope(*this);
  const Handle* const focus = GetFocusHandle();
  // A focused text keeps its focus when the tool changes; any other focus is given up.
  if (!focus || !focus->IsTextHandle()) {
    SetFocusHandle(nullptr);
    ClearHover(/*refresh=*/false);
  }
  was_tool_changed_ = true;
  return true;
}

void CJXQPDF_EditManager::PostTrackingEnded() const {
  for (const EditNotice notice :
       {EditNotice::HideGuides, EditNotice::HideAngle, EditNotice::HideHover, EditNotice::HideOutlines})
    PostNotice(notice);
}

bool CJXQPDF_EditManager::CancelTracking() {
  const EditScope scope(*this);
  Handle* const focus = GetFocusHandle();
  // The cancel is sent before the fields below are reset, while they still describe the drag.
  if (focus && focus->page) Track(*focus->page, {}, 0, Phase::Cancel);
  button_down_ = false;
  drag_ = editors::DragKind::None;
  drag_index_ = -1;
  SetCursor(0);
  if (clip_editing_) EndClipEditing();
  PostTrackingEnded();
  DropBand();
  return true;
}

void CJXQPDF_EditManager::DropBand() {
  band_ = editors::Band::None;
  band_rect_ = {};
}

// ---- Showing ----

void CJXQPDF_EditManager::Draw(CPDFSDK_ViewPage& page, CJXQ_RenderDevice& device,
                               const CJXQ_Matrix& page_to_device, const CJXQPDF_RenderOptions& options) {
  const EditScope scope(*this);
  // Returns before OpenPage, so such a page gets no handles from being drawn.
  if (GetEnvironment().GetPageTurns().HasOther(page, pdf::PageEditorKind::Content)) return;
  OpenPage(page);
  const float scale = GetViewScale();
  StoreDrawnScale(scale);
  const editors::Painting painting{device, page_to_device, options};
  const auto focus = focus_.lock();
  for (const auto& handle : EditHandleRegistry::Handles(registry_.GetPageHandles(&page))) {
    // The focused handle is left for later, so that it is drawn after the other texts.
    if (handle == focus || !handle->IsTextHandle() || handle->IsRemoved() || !CanEditHandle(handle.get()))
      continue;
    // All text handles, scanned ones included, are drawn by the editor for Kind::Text.
    if (IJXQPDF_EditorBase* const editor = GetEditorByKind(Kind::Text))
      editor->Draw(handle.get(), &page, &painting, scale);
  }
  if (focus && focus->IsValid()) {
    if (!CanEditHandle(focus.get())) {
      // The focus is dropped even if it lies on another page than the one being drawn.
      DropFocus(focus->page, /*keep_hover=*/false);
    } else if (focus->page == &page) {
      if (IJXQPDF_EditorBase* const editor = GetEditorOf(focus.get()))
        editor->Draw(focus.get(), &page, &painting, scale);
    }
  }
  // Each editor is also called once without a handle, after the handles are drawn. ShowFrames
  // makes the same call with a null painting, as it has no device.
  for (const auto& editor : editors_) {
    if (editor) editor->Draw(nullptr, &page, &painting, scale);
  }
  RefreshPageFrames(&page);
}

void CJXQPDF_EditManager::RefreshPageFrames(CPDFSDK_ViewPage* page) {
  if (!page || !page->PageViewGetPDFPage()) return;
  // Inside a scope the page is only noted. Since stale_frames_ is a set, three requests during one
  // event lead to a single ShowFrames.
  if (scopes_ > 0) {
    stale_frames_.insert(page);
  } else {
    ShowFrames(*page);
  }
}

void CJXQPDF_EditManager::ShowFrames(CPDFSDK_ViewPage& page) {
  if (!GetEnvironment().GetSystemHandler().IsRepaintEnabled()) return;
  // In this mode not even the focus gets a frame. The empty list is still posted, so the receiver
  // learns that there are none.
  if (frame_mode_ == editors::FrameMode::None) {
    PostEmptyFrameList(page);
    return;
  }
  const float scale = GetViewScale();
  for (const auto& editor : editors_) {
    if (editor) editor->Draw(nullptr, &page, nullptr, scale);
  }
  const auto post_focus_gone = [&] {
    PostNotice(EditNotice::HideSelection);
    PostNotice(EditNotice::FocusOverlayGone);
  };
  if (IJXQPDF_EditorBase* const editor = GetEditorByKind(Kind::Mixed);
      editor && multi_selection_->IsValid() && multi_selection_->page == &page) {
    post_focus_gone();
    editor->DrawHandle(&page, multi_selection_.get());
  }

  const auto focus = focus_.lock(), hover = hover_.lock();
  // True for the handle itself as well as for the direct owner of the other one.
  const auto is_owner_of = [](const Handle& handle, const std::shared_ptr<Handle>& other) {
    return other && (other.get() == &handle || other->GetOwner() == &handle);
  };
  const bool are_paths_picked = editors::IsPathTool(page);
  std::vector<pdf::EditFrameRecord> frames;
  for (const auto& handle : registry_.GetPageHandles(&page)) {
    const bool is_lit = handle == hover || handle->Has(handle_flag::kActive);
    // A page may have thousands of objects; only few have frames.
    if (handle != focus && !is_lit && !handle->IsTextHandle() && !handle->IsTableHandle()) continue;
    IJXQPDF_EditorBase* const editor = GetEditorOf(handle.get());
    if (!editor || handle->IsRemoved() || !editor->CanEdit(handle.get())) continue;
    if (handle == focus) {
      if (handle->IsPathHandle()) post_focus_gone();
      // The two sides differ on purpose of kind: a focused path loses its frame in control point
      // mode, any other focused object loses it while a path tool is chosen.
      if (handle->IsPathHandle() ? editor->IsControlPointMode() : are_paths_picked) continue;
      if (clip_editing_) {
        post_focus_gone();
        continue;
      }
      editor->DrawHandle(&page, handle.get());
      editor->AddSelectionFrames(*handle, frames);
      Handle* const owner = handle->GetOwner();
      // When the focus lies in a table, the table is drawn along with it.
      if (owner && owner->IsTableHandle()) {
        if (IJXQPDF_EditorBase* const table_editor = GetEditorOf(owner))
          table_editor->DrawHandle(&page, owner);
      }
      continue;
    }
    if (are_paths_picked) continue;
    // Only text gets a rotation; for other kinds the matrix keeps its initial value.
    CJXQ_Matrix turn;
    if (handle->IsTextHandle()) {
      if (handle->IsEmpty() || !editor->ShowsFrame(handle.get())) continue;
      turn = MakeRectCenterRotationMatrix(page.PageViewGetPDFPage()->GetBBox(), handle->GetRotation());
    }
    const CJXQ_FloatRect rect = handle->GetObjectRect();
    if (rect.IsEmpty()) continue;
    const bool is_scanned = handle->kind == Kind::ScannedText;
    const auto add = [&](uint32_t color, float width, float dash = 0) {
      frames.push_back(editors::MakeFrameRecord(page, rect, turn, color, width, dash));
    };
    // A table that neither is nor contains the focus or hover gets a dashed frame, in HoveredOnly
    // mode too. If a text in it is hovered, the table falls through to the last case: a solid
    // frame in mode All and none in HoveredOnly. Lit objects use the select colours, with width 2
    // for scanned text and 1 for the rest.
    if (handle->IsTableHandle() && !is_lit && !is_owner_of(*handle, focus) && !is_owner_of(*handle, hover)) {
      add(editors::color::kFrame, 1, 4);
    } else if (is_lit) {
      add(is_scanned ? editors::color::kScannedTextSelect : editors::color::kSelect,
          is_scanned ? 2.0f : 1.0f);
    } else if (frame_mode_ != editors::FrameMode::HoveredOnly) {
      add(is_scanned ? editors::color::kScannedText : editors::color::kFrame, 1);
    }
  }

  if (IJXQPDF_EditorBase* const tables = GetEditorByKind(Kind::Table); tables && !are_paths_picked && hover) {
    // The owner may be something other than a table. That does no harm, as it is only compared
    // with hovered_table, which has been checked to be one.
    Handle* const focused_table = focus && focus->IsTableHandle() ? focus.get()
                                  : focus                         ? focus->GetOwner()
                                                                  : nullptr;
    Handle* const hovered_table = hover->IsTableHandle() ? hover.get() : hover->GetOwner();
    if (hovered_table && hovered_table->IsTableHandle()) {
      // For a focused table that still exists, the old hover is withdrawn first and then shown
      // anew below. For a removed table both overlays go and nothing is shown.
      if (hovered_table == focused_table || hovered_table->IsRemoved())
        PostNotice(EditNotice::TableHoverGone);
      if (hovered_table->IsRemoved()) {
        PostNotice(EditNotice::FocusOverlayGone);
      } else {
        tables->ShowTableHover(hovered_table);
      }
    }
  }
  PostFrameList(page, std::move(frames));
}
