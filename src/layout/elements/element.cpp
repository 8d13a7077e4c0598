/*
 * Gives each element the next number from a counter in its context, and counts tree edits in that
 * same context.
 */
#include "layout/elements/element.h"

#include "layout/framework/recognize_context.h"

namespace layout {

IJXQDFLR_Element::IJXQDFLR_Element(CJXQDFLR_RecognizeContext& context, CJXQDFLR_StructureElement* owner)
    : context_(context), owner_(owner), creation_index_(context.elements_made_++) {}

Edition IJXQDFLR_Element::GetVersion() const { return context_.edition(); }

void IJXQDFLR_Element::NoteEdit() { ++context_.edit_count_; }

}  // namespace layout
