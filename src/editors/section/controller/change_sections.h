#pragma once

// How all changes of whole sections go, and their undoing: off the page, changed, back, shown.
//
//   const auto apply = [&controller, ids](const Rects& rects) {
//     return !editors::ChangeSections(controller, ids, [&](Section& section) { ... }).empty();
//   };
//   RecordSectionUndo(environment, std::make_unique<pdf::Change<Rects>>(before, after, apply));

#include <span>
#include <vector>

#include "base/function_ref.h"
#include "editors/section/section_edit.h"

namespace editors {

// Sections that have been closed meanwhile are passed over. Where the page had drawn a section, it does so
// again afterwards. Returns those that were changed, in the given order.
std::vector<CJXQPDF_PageSectionEdit*> ChangeSections(
    CJXQPDF_PageSectionEditCtrl& controller, std::span<const SectionId> sections,
    base::FunctionRef<void(CJXQPDF_PageSectionEdit&)> change);

// Makes the section's page the current one, repaints it, brings the section into view, and tells the host
// that the page has changed.
void ShowChangedSection(CJXQPDF_PageSectionEditCtrl& controller, CJXQPDF_PageSectionEdit& section);

std::vector<SectionId> IdsOf(std::span<CJXQPDF_PageSectionEdit* const> sections);

}  // namespace editors
