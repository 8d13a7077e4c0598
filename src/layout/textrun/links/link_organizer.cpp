/*
 * Runs the link steps over one line in a fixed order: annotations over text first, then printed
 * addresses, then the annotations still left, which may take in earlier links. Colours are filled
 * before the decoration marks, which read them.
 */
#include "layout/textrun/links/link_organizer.h"

#include "layout/textrun/links/link_steps.h"

namespace layout {

void CJXQDFLR_TextRun_LinkOrganizer::Process(LineEdit& line) {
  if (line.children.empty()) return;
  const bool has_annotations = line.OldTraits() & kLinksOrMarkup;
  if (has_annotations) LinkAnnotationsToText(line);
  if (LinkPrintedAddresses(line)) {
    if (has_annotations) AttachDecorationsToLinks(line);
    ExtendUrlLinks(line);
  }
  if (has_annotations) LinkRemainingAnnotations(line);
  ContinueLinkFromPreviousLine(line);
  if (has_annotations) {
    for (CJXQDFLR_StructureElement* child : line.children) FillAnnotColors(*child);
    for (CJXQDFLR_StructureElement* mark : line.decorations) FillAnnotColors(*mark);
    MarkLinkDecorations(line);
  }
  IsolateDotLeaders(line);
}

}  // namespace layout
