// Tells which decoration a markup annotation stands for.

#include "layout/textrun/decorations/candidate.h"
#include "pdf/annot/annotation_entries.h"

namespace layout {

// An annotation of the item itself goes before one that encloses it. Only the first item is asked,
// so the answer speaks for a block with one source.
CJXQPDF_Annot* FindAnnotationOf(const CJXQDFLR_StructureElement& element) {
  const IJXQDFLR_Element* item = element.GetContents().At(0);
  const CJXQDFLR_ContentElement* content = item ? item->AsContentElement() : nullptr;
  if (!content) return nullptr;
  return content->GetAnnot() ? content->GetAnnot() : content->GetEnclosingAnnot();
}

// A link, another subtype and a missing annotation all give the solid code; only the link sets its
// flag, by which callers keep it from being judged as a drawn stroke.
AnnotDecoration GetAnnotDecorationCode(const CJXQDFLR_StructureElement& element) {
  const CJXQPDF_Annot* annotation = FindAnnotationOf(element);
  if (!annotation) return {};
  const CJXQ_ByteString subtype = AnnotGetSubtype(*annotation);
  if (subtype == "Highlight") return {Decoration::kHighlight};
  if (subtype == "Underline" || subtype == "Squiggly") return {Decoration::kUnderline};
  if (subtype == "StrikeOut") return {Decoration::kLineThrough};
  return {.is_link = subtype == "Link"};
}

}  // namespace layout
