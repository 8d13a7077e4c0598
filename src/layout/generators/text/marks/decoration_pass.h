#pragma once

#include "layout/generators/text/section_content.h"
#include "layout/generators/text/text_line.h"

namespace layout {

using MarkLists = std::map<MarkKind, std::vector<Mark>>;

// The text of an annotation takes the boxes that were drawn around it with nothing in between.
void AttachAnnotationGroups(std::vector<AnnotationText>& texts, MarkLists& marks);

// Gives signs and marks to the lines that they belong to, of all sections. Signs that no line takes get lines
// of their own, or go to the content's other elements if they are very many; marks that no line takes stay in
// the list.
void RunDecorationPass(std::vector<CJXQDFLR_TextSection>& sections, SectionContent& content,
                       MarkLists& marks);

}  // namespace layout
