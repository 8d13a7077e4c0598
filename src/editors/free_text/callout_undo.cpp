/*
 * Writes a stored geometry back into a callout, the earlier one for undo and the later one for
 * redo. Both kinds of item hold the controller's lock meanwhile, and return false if the note can
 * no longer be changed.
 */
#include "editors/free_text/callout_undo.h"

#include "editors/free_text/free_text_controller.h"
#include "editors/section/controller/change_sections.h"

bool CJXQPDF_FreeTextCallOutMovePointUndoAction::Apply(const CalloutGeometry& geometry) const {
  const std::lock_guard lock(controller_.GetLock());
  const auto changed =
      editors::ChangeSections(controller_, {&note_, 1}, [&](CJXQPDF_PageSectionEdit& section) {
        auto& note = static_cast<CJXQPDF_FreetextEdit&>(section);
        // Starts from the present line, so that an item for the knee leaves tip and attach point
        // alone.
        CalloutGeometry line = note.GetCalloutGeometry();
        line.knee = geometry.knee;
        if (point_ == editors::CalloutPoint::Tip) {
          line.arrow = geometry.arrow;
          line.attach = geometry.attach;
        }
        note.RememberOpening();
        note.NotifyChanged();
        note.SetCalloutGeometry(line);
        note.ForgetUndoneChanges();
      });
  if (changed.empty()) return false;
  editors::ShowChangedSection(controller_, *changed.front());
  return true;
}

// The line first: it is laid out anew only for a box that it does not fit.
bool CJXQPDF_FreeTextCallOutMoveAllUndoAction::Apply(const CalloutGeometry& geometry,
                                                     bool (IJXQPDF_EditUndoRedo::*move)()) const {
  const std::lock_guard lock(controller_.GetLock());
  auto* const note = static_cast<CJXQPDF_FreetextEdit*>(controller_.FindSection(note_));
  if (!note || !note->GetPDFPage()) return false;
  note->RememberOpening();
  note->SetCalloutGeometry(geometry);
  // The box follows by the section's own item, in the same direction as this one.
  return (section_move_.get()->*move)();
}
