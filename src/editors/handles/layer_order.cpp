/*
 * A page's stacking order exists twice, as the layer numbers of the handles in the registry and as
 * the sequence of the page's objects, and this code brings the two into line. A move searches the
 * sorted handles for a live neighbour with objects on the page, renumbers the layers in between,
 * sets the object beside that neighbour and sorts the handles again. The searches stop at the
 * first match, so they need that sorting. PlaceAbove, PlaceBelow and ReturnTo change the page
 * alone, so their callers must see to the layers. For texts a move changes just the layers.
 */
#include "editors/handles/layer_order.h"

#include <algorithm>

#include "editors/manager/edit_manager.h"
#include "editors/section/section_edit.h"
#include "pdf/page/form_object.h"
#include "pdf/page/page.h"

namespace {

using Handles = EditHandleRegistry::Handles;

bool IsLive(const std::shared_ptr<CJXQPDF_EditHandle>& handle) { return !handle->IsRemoved(); }

// Returns the object of the page that contains the edited object: itself, or the form around it.
CJXQPDF_PageObject* ShownObject(const CJXQPDF_EditHandle& handle) {
  return handle.GetParentFormObject() ? handle.GetParentFormObject() : handle.GetPageObject();
}

// A text block that is being edited has none of its objects on the page, and one without words has none at
// all.
bool IsOnPage(const CJXQPDF_EditHandle& handle) {
  if (!handle.IsTextHandle()) return true;
  const auto& text = static_cast<const CJXQPDF_TextEditHandle&>(handle);
  // If a text with a negative index were taken as a neighbour, the object placed beside it would
  // land at the bottom of the page.
  return !text.GetTextBoxRecord().lines.empty() && text.GetObjectIndex(/*lowest=*/true) >= 0;
}

// Objects can't be moved below the background of a page.
size_t BottomOf(const CJXQPDF_PageObjects& list) {
  const CJXQPDF_PageObject* const first = list.GetObjectAtIndex(0);
  return first && first->IsForm() && first->IsBackgroundArtifact() ? 1 : 0;
}

// Turns a computed index into one for InsertObject. Zero and negative values go to the bottom,
// which is 0 on a plain page and 1 on one with a background.
size_t AtLeast(const CJXQPDF_PageObjects& list, int index) {
  return index > 0 ? static_cast<size_t>(index) : BottomOf(list);
}

// Takes the object from the page, or from the handle if it was removed.
std::unique_ptr<CJXQPDF_PageObject> TakeShown(CJXQPDF_EditHandle& handle, CJXQPDF_Page& page) {
  auto* const owner = dynamic_cast<CJXQPDF_ObjectEditHandle*>(&handle);
  // An object in the handle's keeping is not on the page, so the search below would miss it. A
  // form waits in `form_off_page` and is taken at the end if the page doesn't have it.
  if (owner && !owner->form && owner->off_page) return std::move(owner->off_page);
  if (const std::optional<size_t> index = page.GetObjectIndex(ShownObject(handle))) {
    // The place must be noted while the object still has its neighbours around it. ReturnTo takes
    // such a place.
    if (owner) owner->last_place = editors::ListPlace::Of(page, *index);
    return page.RemoveObject(*index);
  }
  if (!owner) return nullptr;
  return std::move(owner->form ? owner->form_off_page : owner->off_page);
}

}  // namespace

// The list runs from the lowest to the topmost, so the first live handle has the answer. 0 may
// also be a real layer, so it doesn't prove that the page is empty.
int EditHandleLayerOrder::LowestLayer(const CPDFSDK_ViewPage* page) const {
  const Handles& handles = registry_.GetPageHandles(page);
  const auto lowest = std::ranges::find_if(handles, IsLive);
  return lowest == handles.end() ? 0 : (*lowest)->layer;
}

int EditHandleLayerOrder::HighestLayer(const CPDFSDK_ViewPage* page) const {
  const Handles& handles = registry_.GetPageHandles(page);
  const auto highest = std::find_if(handles.rbegin(), handles.rend(), IsLive);
  return highest == handles.rend() ? 0 : (*highest)->layer;
}

int EditHandleLayerOrder::ObjectIndexOf(const CJXQPDF_EditHandle& handle, bool lowest) const {
  if (!handle.IsValid()) return 0;
  const CJXQPDF_EditHandle* const table = handle.GetOwner();
  // What is placed beside the content of a cell goes beside the whole table, or it would come
  // between the table's parts.
  const CJXQPDF_EditHandle& whole = table && table->IsTableHandle() ? *table : handle;
  return lowest ? whole.GetObjectIndex(/*lowest=*/true) : whole.GetHighestObjectIndex();
}

bool EditHandleLayerOrder::PlaceAbove(CJXQPDF_EditHandle& handle, const CJXQPDF_EditHandle& other) {
  return Place(handle, other, /*above=*/true);
}
bool EditHandleLayerOrder::PlaceBelow(CJXQPDF_EditHandle& handle, const CJXQPDF_EditHandle& other) {
  return Place(handle, other, /*above=*/false);
}

bool EditHandleLayerOrder::Place(CJXQPDF_EditHandle& handle, const CJXQPDF_EditHandle& other, bool above) {
  CJXQPDF_Page* const page = handle.GetPDFPage();
  if (!handle.IsValid() || handle.IsTextHandle() || !other.IsValid() || !page) return false;
  if (ShownObject(handle) == ShownObject(other)) return true;  // both are in the same form
  std::unique_ptr<CJXQPDF_PageObject> object = TakeShown(handle, *page);
  if (!object) return false;
  // The index is read after the removal, because taking out a lower object moves the others down.
  // To put A above C in A B C: without A, C is at 1, so A is inserted at 2 and the page has B C A.
  // Above goes by the other handle's highest object and below by its lowest, so that a handle with
  // several objects isn't split.
  const int index = ObjectIndexOf(other, /*lowest=*/!above);
  page->InsertObject(AtLeast(*page, above ? index + 1 : index), std::move(object));
  return true;
}

bool EditHandleLayerOrder::InsertAtLayer(const std::shared_ptr<CJXQPDF_EditHandle>& handle, bool keep_layer) {
  CJXQPDF_Page* const page = handle ? handle->GetPDFPage() : nullptr;
  if (!page || !handle->IsValid() || !ShownObject(*handle)) return false;
  const int layer = handle->layer;
  if (layer < 0) handle->SetLayer(0);

  auto* const object_handle = dynamic_cast<CJXQPDF_ObjectEditHandle*>(handle.get());
  const Handles& handles = registry_.GetPageHandles(handle->page);
  const auto is_other = [&](const auto& each) { return each != handle && IsLive(each); };
  if (handle->IsRemoved() && object_handle && object_handle->off_page && object_handle->kept_place &&
      editors::ObjectLoan::PutBack(*page, object_handle->off_page)) {
    // Nothing else decides its place.
  } else if (const auto lowest = std::ranges::find_if(handles, is_other); lowest == handles.end()) {
    if (auto object = TakeShown(*handle, *page)) page->InsertObject(page->CountObjects(), std::move(object));
  } else if (handle->IsRemoved() || keep_layer) {
    // The nearest handle below decides. With others at 0, 2 and 5 and this one at 3, the object
    // goes directly above the one at 2. If this one is at 0, nothing is below it, and it goes
    // under the lowest.
    const auto below = std::find_if(handles.rbegin(), handles.rend(), [&](const auto& other) {
      return other->layer < layer && is_other(other) && IsOnPage(*other);
    });
    if (below != handles.rend()) {
      PlaceAbove(*handle, **below);
    } else {
      PlaceBelow(*handle, **lowest);
    }
  } else {
    // The highest layer may belong to a text that has no objects on the page, so the layer and the
    // neighbour are looked up separately.
    handle->SetLayer(HighestLayer(handle->page) + 1);
    const auto top = std::find_if(handles.rbegin(), handles.rend(),
                                  [&](const auto& other) { return is_other(other) && IsOnPage(*other); });
    PlaceAbove(*handle, top == handles.rend() ? **lowest : **top);
  }
  // A new handle must enter the list, while a removed one is still in it and needs sorting only if
  // its layer has just gone from negative to 0.
  if (!handle->IsRemoved()) {
    registry_.AddByLayer(handle);
  } else if (layer < 0) {
    registry_.SortPageByLayer(handle->page);
  } else {
    registry_.ForgetBoxes();  // it still has its place among the others
  }
  return true;
}

bool EditHandleLayerOrder::AddAndSort(const std::shared_ptr<CJXQPDF_EditHandle>& handle) {
  if (!handle || !handle->IsValid()) return false;
  registry_.AddByLayer(handle);
  return true;
}

bool EditHandleLayerOrder::NormalizeLayers(const CPDFSDK_ViewPage* page) {
  registry_.NormalizeLayers(page);
  return true;
}

bool EditHandleLayerOrder::InsertObjectsForLayer(CJXQPDF_EditHandle& handle,
                                                 std::vector<std::unique_ptr<CJXQPDF_PageObject>> objects,
                                                 CJXQPDF_PageObjects* list, std::optional<size_t> lowest) {
  CJXQPDF_Page* const page = handle.GetPDFPage();
  if (!page || !handle.IsValid()) return false;
  if (!list) list = page;
  const int layer = std::max(handle.layer, 0);
  const Handles& handles = registry_.GetPageHandles(handle.page);
  const auto above = std::ranges::find_if(handles, [&](const auto& other) {
    if (!IsLive(other) || other->layer <= layer) return false;
    if (other->IsImageHandle() || other->IsPathHandle() || other->IsShadingHandle()) return true;
    return other->IsTextHandle() && IsOnPage(*other) && !other->IsEmpty();
  });
  size_t index = list->CountObjects();
  if (above != handles.end()) {
    // Moves below all objects of the next handle, which must stay together.
    const int next = (*above)->GetObjectIndex(/*lowest=*/true);
    if (next >= 0) index = std::min(index, AtLeast(*list, next));
    // With five objects and the next handle at 3, a `lowest` of 3 gives index 4. A `lowest` of 1
    // leaves it at 3, and one of 7 gives 5, the end of the list.
    if (lowest && index <= *lowest) index = std::min(*lowest + 1, list->CountObjects());
  }
  for (auto& object : objects) list->InsertObject(index++, std::move(object));
  return true;
}

// ---- Moves ----

bool EditHandleLayerOrder::SetHandleLayer(CJXQPDF_EditHandle& handle, int layer, bool may_be_free) {
  const CJXQPDF_FormObject* const form = handle.GetParentFormObject();
  const CJXQPDF_EditHandle* const owner = handle.GetOwner();
  if (!handle.IsValid() || (owner && owner->IsTableHandle()) || handle.layer == layer) return false;
  // A move takes the whole form, so other objects in it would be carried along.
  if (form && (!form->form || form->form->CountObjects() != 1)) return false;

  // All between the old layer and the new one make room. The object goes past the last of them that is on the
  // page; if none is, it stops before the next one beyond.
  const bool upwards = layer > handle.layer;
  const auto is_before = [&](int a, int b) { return upwards ? a < b : a > b; };
  Handles walk = registry_.GetPageHandles(handle.page);
  if (!upwards) std::ranges::reverse(walk);
  std::vector<CJXQPDF_EditHandle*> passed;
  CJXQPDF_EditHandle* neighbour = nullptr;
  bool has_reached_layer = false, stops_before = false;
  for (const auto& other : walk) {
    if (other.get() == &handle || !is_before(handle.layer, other->layer)) continue;
    const bool is_beyond = is_before(layer, other->layer);
    if (is_beyond && (neighbour || !has_reached_layer)) break;
    if (IsLive(other) && IsOnPage(*other)) neighbour = other.get();
    // Everything passed so far is off the page, so the object stops short of the first one beyond
    // that is on it. From 0 to 1, with a removed handle at 1 and a live one at 2, the removed one
    // gets 0 and the object goes below the one at 2.
    if (is_beyond && neighbour) {
      stops_before = true;
      break;
    }
    has_reached_layer = has_reached_layer || other->layer == layer;
    passed.push_back(other.get());
  }
  // Nothing has been changed up to here, so a refusal leaves the page and the layers as they were.
  if ((!has_reached_layer && !may_be_free) || !neighbour) return false;

  // The shift fills the layer that the handle leaves, so distinct layers stay distinct. If A moves
  // to 3 from A 0, B 2, C 3, the result is B 1, C 2, A 3. Nobody has 0 then, so the way back needs
  // `may_be_free`; it restores B 2 and C 3.
  for (CJXQPDF_EditHandle* const other : passed) other->SetLayer(other->layer + (upwards ? -1 : 1));
  handle.SetLayer(layer);
  const bool placed = handle.IsTextHandle() || Place(handle, *neighbour, /*above=*/upwards != stops_before);
  registry_.SortPageByLayer(handle.page);
  return placed;
}

bool EditHandleLayerOrder::ReturnTo(CJXQPDF_EditHandle& handle, const editors::ListPlace& place) {
  CJXQPDF_Page* const page = handle.GetPDFPage();
  const std::optional<size_t> present = page ? page->GetObjectIndex(ShownObject(handle)) : std::nullopt;
  if (!present) return false;
  std::unique_ptr<CJXQPDF_PageObject> object = page->RemoveObject(*present);
  // A neighbour may have been drawn anew since then, so one is enough.
  std::optional<size_t> index = place.index;
  if (!place.IsAsItWas(*page)) {
    // Say B was at 1 between A and C, the page is now A C B D, and C has been replaced by E.
    // Without B the page is A E D, and A is at 0, so B goes to 1. If A had gone instead, B would
    // take the index of C.
    index = page->GetObjectIndex(place.below);
    index = index ? *index + 1 : page->GetObjectIndex(place.above);
  }
  // If both neighbours have gone, the object goes back to where it was just taken from.
  page->InsertObject(index.value_or(*present), std::move(object));
  return index.has_value();
}

bool EditHandleLayerOrder::BringToFront(CJXQPDF_EditHandle& handle) {
  return SetHandleLayer(handle, HighestLayer(handle.page));
}
bool EditHandleLayerOrder::SendToBack(CJXQPDF_EditHandle& handle) {
  return SetHandleLayer(handle, LowestLayer(handle.page));
}
bool EditHandleLayerOrder::SendBackward(CJXQPDF_EditHandle& handle) {
  return Step(handle, /*upwards=*/false);
}
bool EditHandleLayerOrder::BringForward(CJXQPDF_EditHandle& handle) { return Step(handle, /*upwards=*/true); }

bool EditHandleLayerOrder::Step(CJXQPDF_EditHandle& handle, bool upwards) {
  const int outermost = upwards ? HighestLayer(handle.page) : LowestLayer(handle.page);
  if (!handle.IsValid() || handle.layer == outermost) return false;
  const auto is_beyond = [&](int layer) { return upwards ? layer > handle.layer : layer < handle.layer; };
  const CJXQ_FloatRect rect = handle.GetBoundingRect(/*with_owner=*/false);
  Handles walk = registry_.GetPageHandles(handle.page);
  if (!upwards) std::ranges::reverse(walk);
  std::optional<int> nearest;
  for (const auto& other : walk) {
    if (!is_beyond(other->layer)) continue;
    // If nothing overlaps, the object goes to this nearest layer instead.
    if (!nearest) nearest = other->layer;
    if (!IsLive(other) || !other->GetBoundingRect(/*with_owner=*/false).Overlaps(rect)) continue;
    const CJXQPDF_EditHandle* const table = other->GetOwner();
    // The content of a cell stands for its table. The table may lie on the other side of this
    // handle, and then the search goes on.
    const int layer = table && table->IsTableHandle() ? table->layer : other->layer;
    if (is_beyond(layer)) return SetHandleLayer(handle, layer);
  }
  return SetHandleLayer(handle, nearest.value_or(outermost));
}
