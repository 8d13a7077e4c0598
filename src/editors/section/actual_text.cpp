/*
 * Walks the object's content marks in order and keeps the property dictionaries that have an
 * ActualText entry, whatever its value; marks without properties are passed over.
 */
#include "editors/section/actual_text.h"

#include "pdf/core/objects/object.h"
#include "pdf/page/page_object.h"

std::vector<const CJXQPDF_Dictionary*> editors::ActualTextsOf(const CJXQPDF_PageObject& object) {
  std::vector<const CJXQPDF_Dictionary*> texts;
  for (const CJXQPDF_MarkedContentItem& mark : object.content_marks.GetItems()) {
    const CJXQPDF_Dictionary* const properties = mark.GetProperties();
    if (properties && properties->KeyExist("ActualText")) texts.push_back(properties);
  }
  return texts;
}
