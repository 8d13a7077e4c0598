/*
 * Turns the laid-out text of a handle into flat lists of characters and lines, and passes commands
 * to the editor that fits the focus. EditFormatRebuild fills both lists in one walk, and each line
 * refers to its characters by index. EditManagerRunCommand checks the page, the lock and the
 * permission first, then the kind, and only then picks an editor.
 */
#include "editors/manager/format_state.h"

#include "editors/manager/edit_manager.h"
#include "editors/section/section_edit.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/form_host.h"
#include "pdf/sdk/page_view.h"

using editors::Kind;

void CJXQPDF_EditFormatState::EditFormatCount(int index, int amount) {
  if (index >= 0 && index < std::ssize(counts_)) counts_[static_cast<size_t>(index)] += amount;
}

// Both lists are emptied first, so a handle without readable text leaves them empty instead of
// keeping the previous text.
void CJXQPDF_EditFormatState::EditFormatRebuild(const CJXQPDF_EditHandle* handle) {
  characters_.clear();
  lines_.clear();
  if (!handle || !handle->IsValid() || !handle->IsTextHandle()) return;
  const auto& section = static_cast<const CJXQPDF_TextEditHandle&>(*handle).section;
  if (!section) return;
  CJXQ_Edit& edit = section->GetEdit();
  CJXQ_Edit_Iterator iterator = edit.GetIterator();
  CJXQPVT_WordPlace line_place;
  while (iterator.NextWord()) {
    const std::optional<CJXQPVT_Word> word = iterator.GetWord();
    const std::optional<CJXQPVT_Line> line = iterator.GetLine();
    if (!word || !line || word->code_point == 0) continue;  // 0 is the second half of a surrogate pair
    // The test for an empty list makes the first character open a line even if its place equals
    // the default one. Lines of 3 and 2 characters give first 0, count 3 and first 3, count 2.
    if (lines_.empty() || line->line_place != line_place) {
      line_place = line->line_place;
      lines_.push_back({.first = characters_.size(),
                        .count = 0,
                        .font_index = word->font_index,
                        .ascent = line->ascent,
                        .descent = line->descent,
                        .width = line->width});
    }
    ++lines_.back().count;
    characters_.push_back({word->code_point,
                           {word->x, word->x + word->width, word->y + word->descent, word->y + word->ascent},
                           word->props});
  }
}

// Null and single objects pass for any kind. A mixed selection without a common kind fits none.
bool CJXQPDF_EditFormatState::EditHandleFitsKind(const CJXQPDF_EditHandle* handle, Kind kind) {
  if (!handle || !handle->IsMixedHandle()) return true;
  const std::optional<Kind> common = static_cast<const CJXQPDF_MixedEditHandle&>(*handle).GetCommonKind();
  return common == kind || (kind == Kind::Text && common == Kind::ScannedText) ||
         (kind == Kind::Image && common == Kind::ScannedImage);
}

bool CJXQPDF_EditFormatState::EditManagerRunCommand(const editors::EditCommand& command,
                                                    CPDFSDK_ViewPage* page, Kind kind) {
  if (!page || !page->PageViewGetPDFPage()) return false;
  const editors::EditScope scope(manager_);
  // Reports success although the command is not run.
  if (manager_.GetEnvironment().GetHost().IsEditLocked()) return true;
  if (!manager_.MayModify()) return false;
  manager_.OpenPage(*page);
  // Shares ownership, so the handle outlives a change of focus during the command.
  const auto keep = manager_.GetFocusHandle() ? manager_.GetFocusHandle()->shared_from_this() : nullptr;
  CJXQPDF_EditHandle* focus = keep.get();
  if (!EditHandleFitsKind(focus, kind)) return false;
  // Must follow the check above, which needs the kind that was asked for.
  if (focus && focus->IsMixedHandle()) kind = Kind::Mixed;
  // A command for text ends the editing of anything else.
  if (kind == Kind::Text && focus && !focus->IsTextHandle()) {
    manager_.SetFocusHandle(nullptr);
    focus = nullptr;
  }
  // Commands for tables apply to the whole table even while the text of a cell has the focus.
  if (kind == Kind::Table && focus && focus->GetOwner() && focus->GetOwner()->IsTableHandle())
    focus = focus->GetOwner();
  IJXQPDF_EditorBase* const editor = manager_.GetEditorByKind(kind);
  return editor && editor->ExecuteCommand(focus, command, page);
}
