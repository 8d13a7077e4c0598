// Creates the editors of all kinds of objects. Objects of a kind without an editor can't be selected.

#include "editors/images/image_editor.h"
#include "editors/manager/edit_manager.h"
#include "editors/paths/clip_path_editor.h"
#include "editors/paths/path_editor.h"
#include "editors/paths/shading_editor.h"
#include "editors/selection/selection_editor.h"
#include "editors/table/table_editor.h"
#include "editors/text/scanned_text.h"

// Each editor gets this manager as a plain pointer and is then handed over under its kind, the key
// by which GetEditorByKind finds it again.
void CJXQPDF_EditManager::CreateEditors() {
  using editors::Kind;
  CPDFDoc_Environment& environment = GetEnvironment();
  SetEditor(Kind::Text, std::make_unique<CJXQPDF_TextEditor>(environment, this));
  SetEditor(Kind::Mixed, std::make_unique<CJXQPDF_MixedEditor>(environment, this));
  SetEditor(Kind::ScannedText, std::make_unique<CJXQPDF_ScannedTextEditor>(environment, this));
  SetEditor(Kind::Image, std::make_unique<CJXQPDF_ImageEditor>(environment, this));
  SetEditor(Kind::Path, std::make_unique<CJXQPDF_PathEditor>(environment, this));
  SetEditor(Kind::Shading, std::make_unique<CJXQPDF_ShadingEditor>(environment, this));
  SetEditor(Kind::ScannedImage, std::make_unique<CJXQPDF_ScannedImageEditor>(environment, this));
  SetEditor(Kind::Table, std::make_unique<CJXQPDF_TableEditor>(environment, this));
  SetEditor(Kind::ClipPath, std::make_unique<CJXQPDF_ClipPathEditor>(environment, this));
}

// Discards the changes of the clip path that is being edited.
void CJXQPDF_EditManager::EndClipEditing() {
  // The null handle and false tell the clip path editor to stop without a particular object. The
  // test covers a manager that has no editor for this kind.
  if (IJXQPDF_EditorBase* const editor = GetEditorByKind(editors::Kind::ClipPath))
    editor->SetEditing(nullptr, false);
  // Cleared even when no editor was found, so that PageViewRunEditCommand returns false the next
  // time.
  clip_editing_ = false;
}

// Ends the editing of a clip path only if the object with the focus lies on this page. With no
// focus, or with the focus on another page, the editing goes on and the result is false.
bool CJXQPDF_EditManager::PageViewRunEditCommand(const CPDFSDK_ViewPage& page) {
  const EditScope scope(*this);
  const Handle* const focus = GetFocusHandle();
  if (!clip_editing_ || !focus || focus->page != &page) return false;
  EndClipEditing();
  return true;
}
