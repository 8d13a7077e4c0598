/*
 * Looks up the "Artifact" mark of a page object and returns its properties, treating null like
 * unmarked content.
 */
#include "layout/elements/artifact_marks.h"

#include "pdf/page/page_object.h"

namespace layout {

const CJXQPDF_Dictionary* GetArtifactProperties(const CJXQPDF_PageObject* object) {
  const CJXQPDF_MarkedContentItem* mark = object ? object->content_marks.LookupMark("Artifact") : nullptr;
  return mark ? mark->GetProperties() : nullptr;
}

}  // namespace layout
