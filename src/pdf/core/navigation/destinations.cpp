/*
 * Turns the forms in which a destination may be written into its array and reads the parts of that
 * array. A string or name is looked up in the document, while an array is used directly. The Dest
 * functions then take the resolved array and accept null, so the result of a failed lookup can be
 * passed straight on.
 */
#include "pdf/core/navigation/destinations.h"

#include <algorithm>

#include "pdf/core/navigation/name_tree.h"
#include "pdf/core/objects/document.h"

CJXQPDF_Array* pdf::ResolveDestination(const CJXQPDF_Document& document, const CJXQPDF_Object* value) {
  if (value) value = value->GetDirect();
  if (value && (value->IsString() || value->IsName()))
    return DocLookupNamedDest(document, value->GetConstString());
  return ToArray(value);
}

CJXQPDF_Array* DocLookupNamedDest(const CJXQPDF_Document& document, std::string_view name) {
  const CJXQPDF_Object* found = NameTreeSearchNode(NameTreeOpen(document, "Dests"), name).value;
  if (!found && document.GetRoot()) {
    if (const CJXQPDF_Dictionary* old_style = document.GetRoot()->GetDictFor("Dests")) {
      found = old_style->GetDirectObjectFor(name);
    }
  }
  // A named destination may be wrapped in a dictionary that holds the array under "D".
  if (const auto* wrapper = pdf::As<CJXQPDF_Dictionary>(found)) return wrapper->GetArrayFor("D");
  return ToArray(found);
}

int DestGetPageIndex(const CJXQPDF_Array* destination, CJXQPDF_Document& document) {
  if (!destination) return 0;
  const CJXQPDF_Object* page = destination->GetDirectObjectAt(0);
  // A number is the page index itself; a page dictionary has to be found by its object number.
  if (page && page->IsNumber()) return page->GetInteger();
  return page && page->IsDictionary() ? document.GetPageIndex(page->GetObjNum()) : -1;
}

pdf::ZoomMode DestGetZoomMode(const CJXQPDF_Array* destination) {
  static constexpr std::string_view kNames[] = {"",     "XYZ",  "Fit",   "FitH", "FitV",
                                                "FitR", "FitB", "FitBH", "FitBV"};
  const auto* name = std::ranges::find(kNames, destination ? destination->GetConstStringAt(1) : "");
  return name == std::end(kNames) ? pdf::ZoomMode::Unknown : static_cast<pdf::ZoomMode>(name - kNames);
}

float DestGetParam(const CJXQPDF_Array* destination, size_t index) {
  // Skips the page and the zoom mode: parameter 0 is element 2 of the array.
  return destination ? destination->GetNumberAt(index + 2) : 0;
}
