/*
 * Reads where link dictionaries lead and gathers the results in a store, page by page.
 * ReadLinkDestination resolves the target, derives a key and lets ReadDestInfo copy page, zoom
 * mode and parameters. CollectAnnotDestinations picks one page per call, and CollectPage files its
 * links under their keys. GetLinkDestination derives its key in the same way, so an element's link
 * can be found again in the store.
 */
#include "layout/elements/link_destinations.h"

#include "layout/elements/content_element.h"
#include "pdf/core/navigation/actions.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/page.h"

namespace layout {
namespace {

// Bounds the loop in ReadDestInfo. The largest count, 4, is also the size of the parameter array,
// so a mode with more would need a larger array.
size_t ParameterCount(pdf::ZoomMode mode) {
  using enum pdf::ZoomMode;
  if (mode == FitR) return 4;
  if (mode == XYZ) return 3;
  return mode == FitH || mode == FitV || mode == FitBH || mode == FitBV ? 1 : 0;
}

const CJXQPDF_Object* TargetOfAction(const CJXQPDF_Dictionary* action) {
  const pdf::ActionType type = ActionGetType(action);
  const bool goes_somewhere = type == pdf::ActionType::GoTo || type == pdf::ActionType::GoToR;
  // Other actions give null even when they have a D entry, and the caller then turns to the link's
  // own Dest.
  return goes_somewhere ? action->GetDirectObjectFor("D") : nullptr;
}

void CollectPage(CJXQPDF_Document& document, CJXQDFLR_DestStore& store, int page_index) {
  // The page is marked before it is read, so one without annotations counts as collected too and
  // HasAllPagesOf can become true.
  if (!store.collected_pages.insert(page_index).second) return;
  const CJXQPDF_Dictionary* page = document.GetPage(page_index);
  const CJXQPDF_Array* annotations = page ? page->GetArrayFor("Annots") : nullptr;
  for (size_t i = 0; annotations && i < annotations->size(); ++i) {
    const CJXQPDF_Dictionary* annotation = annotations->GetDictObjectAt(i);
    if (auto found = annotation ? ReadLinkDestination(document, *annotation) : std::nullopt) {
      store.destinations.insert_or_assign(std::move(found->key), found->info);
    }
  }
}

}  // namespace

bool DestKeyLess::operator()(const CJXQDFLR_DestKey& a, const CJXQDFLR_DestKey& b) const {
  // Sorts 3, 5, then "a", "b". Names are ignored between numbered keys, which agrees with equality
  // because ReadLinkDestination sets a name only while the number is 0.
  if (a.object_number == 0) return b.object_number == 0 && a.name < b.name;
  return b.object_number == 0 || a.object_number < b.object_number;
}

bool CJXQDFLR_DestStore::HasAllPagesOf(const CJXQPDF_Document& document) const {
  return std::ssize(collected_pages) == document.GetPageCount();
}

CJXQDFLR_DestInfo ReadDestInfo(CJXQPDF_Document& document, const CJXQPDF_Array& destination) {
  CJXQDFLR_DestInfo info{DestGetPageIndex(&destination, document), DestGetZoomMode(&destination)};
  for (size_t i = 0; i < ParameterCount(info.zoom_mode); ++i)
    info.parameters[i] = DestGetParam(&destination, i);
  return info;
}

std::optional<LinkDestination> ReadLinkDestination(CJXQPDF_Document& document,
                                                   const CJXQPDF_Dictionary& link) {
  const CJXQPDF_Dictionary* action = link.GetDictFor("A");
  const CJXQPDF_Object* target = TargetOfAction(action);
  if (!target) target = link.GetDirectObjectFor("Dest");
  const CJXQPDF_Array* destination = pdf::ResolveDestination(document, target);
  if (!destination) return std::nullopt;

  CJXQDFLR_DestKey key{destination->GetObjNum()};
  // A target that is itself the array has no name to offer.
  if (key.object_number == 0 && target != destination) key.name = target->GetConstString();
  if (key == CJXQDFLR_DestKey{} && action) key.object_number = action->GetObjNum();
  if (key == CJXQDFLR_DestKey{}) key.object_number = link.GetObjNum();
  // A direct array in a direct link has neither number nor name, so the link is dropped although
  // its destination was found.
  if (key == CJXQDFLR_DestKey{}) return std::nullopt;
  return LinkDestination{std::move(key), ReadDestInfo(document, *destination)};
}

CJXQDFLR_DestKey GetLinkDestination(const CJXQDFLR_ContentElement& element) {
  if (!element.GetAnnot()) return {};
  CJXQPDF_Document* document = element.GetPage().GetDocument();
  const CJXQPDF_Dictionary* annotation = element.link()->GetDictionary();
  const auto found = document && annotation ? ReadLinkDestination(*document, *annotation) : std::nullopt;
  return found ? found->key : CJXQDFLR_DestKey{};
}

bool CollectAnnotDestinations(CJXQPDF_Document& document, CJXQDFLR_DestStore& store, int& page_cursor) {
  const int page_count = document.GetPageCount();
  if (store.only_page >= 0 && store.only_page < page_count) {
    CollectPage(document, store, store.only_page);
    return false;
  }
  if (store.HasAllPagesOf(document)) return false;
  while (store.collected_pages.contains(page_cursor)) ++page_cursor;
  // The cursor only moves forward, so a new pass must start from 0. With pages 0 and 1 of three
  // collected, it moves from 0 to 2, page 2 is read, and the result is false.
  if (page_cursor < page_count) CollectPage(document, store, page_cursor++);
  return page_cursor < page_count;
}

}  // namespace layout
