#pragma once

// Undo items for the line of a callout. Like those of sections, they know the note by its number, and do
// nothing once it has been closed.

#include <memory>

#include "editors/section/controller/section_undo.h"
#include "pdf/annot/free_text/callout.h"

class CJXQPDF_FreetextEditCtrl;

namespace editors {

enum class CalloutPoint { Tip = 0, Knee = 1 };

}  // namespace editors

// One point of the line was dragged.
class CJXQPDF_FreeTextCallOutMovePointUndoAction final : public IJXQPDF_EditUndoRedo {
 public:
  CJXQPDF_FreeTextCallOutMovePointUndoAction(CJXQPDF_FreetextEditCtrl& controller, editors::SectionId note,
                                             editors::CalloutPoint point, const CalloutGeometry& before,
                                             const CalloutGeometry& after)
      : controller_(controller), note_(note), point_(point), before_(before), after_(after) {}
  bool Undo() override { return Apply(before_); }
  bool Redo() override { return Apply(after_); }

 private:
  bool Apply(const CalloutGeometry& geometry) const;

  CJXQPDF_FreetextEditCtrl& controller_;
  const editors::SectionId note_;
  const editors::CalloutPoint point_;
  const CalloutGeometry before_, after_;
};

// The box was moved, alone or with the tip.
class CJXQPDF_FreeTextCallOutMoveAllUndoAction final : public IJXQPDF_EditUndoRedo {
 public:
  CJXQPDF_FreeTextCallOutMoveAllUndoAction(CJXQPDF_FreetextEditCtrl& controller, editors::SectionId note,
                                           std::unique_ptr<IJXQPDF_EditUndoRedo> section_move,
                                           const CalloutGeometry& before, const CalloutGeometry& after)
      : controller_(controller),
        note_(note),
        section_move_(std::move(section_move)),
        before_(before),
        after_(after) {}
  bool Undo() override { return Apply(before_, &IJXQPDF_EditUndoRedo::Undo); }
  bool Redo() override { return Apply(after_, &IJXQPDF_EditUndoRedo::Redo); }

 private:
  bool Apply(const CalloutGeometry& geometry, bool (IJXQPDF_EditUndoRedo::*move)()) const;

  CJXQPDF_FreetextEditCtrl& controller_;
  const editors::SectionId note_;
  const std::unique_ptr<IJXQPDF_EditUndoRedo> section_move_;
  const CalloutGeometry before_, after_;
};
