#pragma once

// Undo items of whole sections. The host calls Redo once when it gets an item: sections are deleted, moved
// and turned only then. Items remember sections by their number; for one that was closed they do nothing.

#include <memory>
#include <vector>

#include "editors/section/section_edit.h"
#include "pdf/interaction/change.h"

namespace editors {

using SectionIds = std::vector<SectionId>;

// The box into which a section's text is set.
struct SectionPlate {
  SectionId section;
  CJXQ_FloatRect plate;
};

}  // namespace editors

// A change of whole sections that is either done or not.
class SectionChangeUndoAction : public IJXQPDF_EditUndoRedo {
 public:
  bool Undo() final { return Apply(/*done=*/false); }
  bool Redo() final { return Apply(/*done=*/true); }

 protected:
  SectionChangeUndoAction(CJXQPDF_PageSectionEditCtrl& controller, editors::SectionIds sections)
      : controller_(controller), sections_(std::move(sections)) {}
  virtual bool Apply(bool done) const = 0;
  // Notes leave last to first and come back first to last, so that each finds its old place among the others.
  editors::SectionIds GetInOrder(bool to_delete) const;

  CJXQPDF_PageSectionEditCtrl& controller_;
  const editors::SectionIds sections_;
};

// Deleted sections stay in memory, out of sight.
class CSectionDeleteUndoAction final : public SectionChangeUndoAction {
 public:
  // `as_group`: they were marked together, and are again when they come back.
  CSectionDeleteUndoAction(CJXQPDF_PageSectionEditCtrl& controller, editors::SectionIds sections,
                           bool as_group)
      : SectionChangeUndoAction(controller, std::move(sections)), as_group_(as_group) {}

 private:
  bool Apply(bool deleted) const override;

  const bool as_group_;
};

class CSectionPasteUndoAction final : public SectionChangeUndoAction {
 public:
  CSectionPasteUndoAction(CJXQPDF_PageSectionEditCtrl& controller, editors::SectionIds sections)
      : SectionChangeUndoAction(controller, std::move(sections)) {}

 private:
  bool Apply(bool pasted) const override;
};

// One step of a section's edit engine, which has done it already.
class CSectionEditUndoAction final : public IJXQPDF_EditUndoRedo {
 public:
  explicit CSectionEditUndoAction(CJXQPDF_PageSectionEdit& section);
  bool Undo() override;
  bool Redo() override;

 private:
  bool Apply(bool (CJXQ_Edit::*can)() const, bool (CJXQ_Edit::*step)());

  CJXQPDF_PageSectionEditCtrl* const controller_;  // null: nothing can be undone
  const editors::SectionId section_;
  const std::shared_ptr<const editors::Pushes> pushes_;
  bool was_undone_ = false;
  // A note that loses its last character disappears.
  CSectionDeleteUndoAction deletion_;
  bool is_deleted_ = false;
};

// Moved or resized.
class CSectionMoveUndoAction final : public IJXQPDF_EditUndoRedo {
 public:
  using Plates = std::vector<editors::SectionPlate>;

  CSectionMoveUndoAction(CJXQPDF_PageSectionEditCtrl& controller, Plates before, Plates after, bool as_group)
      : controller_(controller), before_(std::move(before)), after_(std::move(after)), as_group_(as_group) {}
  bool Undo() override { return Apply(before_); }
  bool Redo() override { return Apply(after_); }

 private:
  bool Apply(const Plates& plates) const;

  CJXQPDF_PageSectionEditCtrl& controller_;
  const Plates before_, after_;
  const bool as_group_;
};

class CSectionRotateUndoAction final : public IJXQPDF_EditUndoRedo {
 public:
  // The section is turned counter-clockwise, about a point of the page.
  CSectionRotateUndoAction(CJXQPDF_PageSectionEditCtrl& controller, editors::SectionIds sections,
                           float degrees, CJXQ_PointF centre, bool as_group)
      : controller_(controller),
        sections_(std::move(sections)),
        degrees_(degrees),
        centre_(centre),
        as_group_(as_group) {}
  bool Undo() override;
  bool Redo() override;

 private:
  struct Place {
    CJXQ_FloatRect plate;
    float angle;
  };

  CJXQPDF_PageSectionEditCtrl& controller_;
  const editors::SectionIds sections_;
  const float degrees_;
  const CJXQ_PointF centre_;
  const bool as_group_;
  std::vector<Place> before_;  // by section, as it is found when it is turned
};

// A note was added with a tool that the document leaves afterwards, and takes up again when that is undone.
class CSectionAddUndoAction final : public SectionChangeUndoAction {
 public:
  // `has_tool_back`, which belongs to the controller, is told which of both it is.
  CSectionAddUndoAction(CJXQPDF_PageSectionEditCtrl& controller, const CJXQPDF_PageSectionEdit& section,
                        int tool, bool& has_tool_back)
      : SectionChangeUndoAction(controller, {section.GetId()}), tool_(tool), has_tool_back_(has_tool_back) {}

 private:
  bool Apply(bool added) const override;

  const int tool_;
  bool& has_tool_back_;
};

// Several notes, without marking them.
class CFreeTextBatchDeleteUndoAction final : public SectionChangeUndoAction {
 public:
  CFreeTextBatchDeleteUndoAction(CJXQPDF_PageSectionEditCtrl& controller, editors::SectionIds sections)
      : SectionChangeUndoAction(controller, std::move(sections)) {}

 private:
  bool Apply(bool deleted) const override;
};
