#pragma once

// Names by which a mark in the text finds the place that it speaks of, perhaps on another page. Later pages
// look the names up in the document's memory and lead them to their lines.

#include <initializer_list>
#include <string>
#include <string_view>

#include "layout/elements/link_destinations.h"
#include "layout/framework/fwd.h"

namespace layout {

// "Reference_EndNote_3_17_12"
std::string LinkName(std::string_view kind, std::initializer_list<int> numbers);
// The place of a line among those of its page; their number if it is none of them. Good while marks are being
// found, which cuts lines but makes no new ones.
int LineNumberForNames(const CJXQDFLR_StructureElement& line);

// The middle of an element of this page.
CJXQDFLR_DestInfo DestinationAt(const CJXQDFLR_StructureElement& element);
// Returns false when the name is known already, which keeps its first target, or when the caller remembers no
// links.
bool RememberLink(const CJXQDFLR_RecognizeContext& context, const std::string& name,
                  CJXQDFLR_DestInfo target);
// Names the mark, whether or not the target is remembered.
void NameReference(CJXQDFLR_StructureElement& mark, const std::string& name, CJXQDFLR_DestInfo target);

// ---- Texts of what may be a mark or a note

// Returns the text of a span that holds text and nothing else; empty for all other elements.
CJXQ_WideString PlainTextOf(const CJXQDFLR_StructureElement& span);
// The first characters of a line that are of one sort: "12" of "12) text", "**" of "** text". Empty when the
// line begins with anything but text.
CJXQ_WideString LeadingLabelOf(const CJXQDFLR_StructureElement& line);

}  // namespace layout
