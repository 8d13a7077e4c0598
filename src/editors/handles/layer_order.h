#pragma once

// Keeps the layers of handles consistent with the order in which their page paints its objects.

#include <memory>
#include <optional>
#include <vector>

#include "editors/fwd.h"
#include "editors/handles/handle_registry.h"

class EditHandleLayerOrder {
 public:
  explicit EditHandleLayerOrder(EditHandleRegistry& registry) : registry_(registry) {}

  // Both return 0 for a page without handles. Removed ones don't count.
  int LowestLayer(const CPDFSDK_ViewPage* page) const;
  int HighestLayer(const CPDFSDK_ViewPage* page) const;
  // Returns the index of the handle among the objects of its page. The content of a table cell has that of
  // its table.
  int ObjectIndexOf(const CJXQPDF_EditHandle& handle, bool lowest) const;

  // Moves the object directly above or below another one in the painting order. Does not work for text.
  bool PlaceAbove(CJXQPDF_EditHandle& handle, const CJXQPDF_EditHandle& other);
  bool PlaceBelow(CJXQPDF_EditHandle& handle, const CJXQPDF_EditHandle& other);

  // Adds a new or removed object to its page and its handle to the registry: at the top, or with `keep_layer`
  // at its layer. Deleted objects always return to their layer.
  bool InsertAtLayer(const std::shared_ptr<CJXQPDF_EditHandle>& handle, bool keep_layer);
  bool AddAndSort(const std::shared_ptr<CJXQPDF_EditHandle>& handle);
  bool NormalizeLayers(const CPDFSDK_ViewPage* page);
  // Adds the objects that were made for a text block to the page, or to another list, at the layer of the
  // handle. They keep their order, and get no index below `lowest`.
  bool InsertObjectsForLayer(CJXQPDF_EditHandle& handle,
                             std::vector<std::unique_ptr<CJXQPDF_PageObject>> objects,
                             CJXQPDF_PageObjects* list = nullptr, std::optional<size_t> lowest = {});

  // The following return whether anything has changed.
  // Goes to the layer of another handle, or with `may_be_free` also back to one that nobody has: texts of
  // several objects leave gaps.
  bool SetHandleLayer(CJXQPDF_EditHandle& handle, int layer, bool may_be_free = false);
  // Returns the object to its former place beside a neighbour that is still there. False if both have gone.
  bool ReturnTo(CJXQPDF_EditHandle& handle, const editors::ListPlace& place);
  bool BringToFront(CJXQPDF_EditHandle& handle);
  bool SendToBack(CJXQPDF_EditHandle& handle);
  // Both move the object past the next one that overlaps it.
  bool SendBackward(CJXQPDF_EditHandle& handle);
  bool BringForward(CJXQPDF_EditHandle& handle);

 private:
  bool Place(CJXQPDF_EditHandle& handle, const CJXQPDF_EditHandle& other, bool above);
  bool Step(CJXQPDF_EditHandle& handle, bool upwards);

  EditHandleRegistry& registry_;
};
