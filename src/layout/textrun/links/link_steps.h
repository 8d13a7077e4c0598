#pragma once

// The steps of the link organizer, over one line.

#include "layout/textrun/line_edit.h"

namespace layout {

// ---- What annotations cover. Each annotation that finds its text leaves the line's marks.

// Finds the text by blue words, alone or several, else by underlined words, and then by whatever lies below.
void LinkAnnotationsToText(LineEdit& line);
void MergeAdjacentLinks(LineEdit& line);
// Annotations within links that have been made otherwise.
void AttachDecorationsToLinks(LineEdit& line);
// Links pictures, and annotations over nothing at all. Then links take what stands within them.
void LinkRemainingAnnotations(LineEdit& line);

// ---- Printed addresses

// Returns true when there was one.
bool LinkPrintedAddresses(LineEdit& line);
// An address goes on behind a gap: "example.org" "/help/".
void ExtendUrlLinks(LineEdit& line);
// An address that ends the line before goes on at the start of this one.
void ContinueLinkFromPreviousLine(LineEdit& line);

// ---- Finishing

void FillAnnotColors(CJXQDFLR_StructureElement& element);
// Annotations in links count as decorations again.
void MarkLinkDecorations(const LineEdit& line);
void IsolateDotLeaders(LineEdit& line);

}  // namespace layout
