/*
 * Collects pointers to a page's objects in the page's own order, chosen by type or, for texts, by
 * whether they show anything.
 */
#include "editors/page_objects/page_object_lists.h"

#include "pdf/page/page.h"
#include "pdf/page/text_object.h"

namespace {

template <class Test>
void CollectObjects(IJXQ_Page& page, std::vector<CJXQPDF_PageObject*>& objects, Test wanted) {
  // Adds to the vector without emptying it. Without a page or its dictionary nothing is added.
  const CJXQPDF_Page* const pdf_page = page.GetPDFPage();
  if (!pdf_page || !pdf_page->GetDict()) return;
  for (const auto& object : pdf_page->GetObjects()) {
    if (object && wanted(*object)) objects.push_back(object.get());
  }
}

}  // namespace

void CJXQPDF_GeomObjectList::Load(IJXQ_Page& page, pdf::PageObjectType type) {
  CollectObjects(page, objects_, [&](const CJXQPDF_PageObject& object) { return object.GetType() == type; });
}

void CJXQPDF_PageObjectList::Load(IJXQ_Page& page) {
  if (!page.GetPDFPage() || !page.GetPDFPage()->GetDocument()) return;
  CollectObjects(page, objects_, [](const CJXQPDF_PageObject& object) {
    return object.IsText() && object.AsText()->HasVisibleText();
  });
}
