#pragma once

#include "editors/section/text_converter.h"

namespace editors {

// Returns the words of a section, or the selected ones, with their paragraphs and lines, and with the breaks
// between them that setting them again needs.
SectionContent CopyContent(CJXQPDF_PageSectionEdit& section, bool selected_only);

}  // namespace editors
