#pragma once

#include "layout/generators/text/marks/mark_finders.h"
#include "layout/generators/text/section_content.h"

namespace layout {

// The text of an annotation takes the boxes that were drawn around it with nothing in between.
void AttachAnnotationGroups(std::vector<AnnotationText>& texts, MarkLists& marks);

// Gives signs, marks, graphics and annotations to the lines that they belong to, or lines of their own
// between those. What finds no line stays with the content; of the marks only those stay for which that says
// something about the section: kApart, kUnified, kBoxed and kAnnotationText.
void RunDecorationPass(std::vector<CJXQDFLR_TextSection>& sections, SectionContent& content, MarkLists& marks,
                       MarkView view);

}  // namespace layout
