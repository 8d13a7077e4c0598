#pragma once

// Keeps the layers of a page's handles and the order of its objects in step: what is brought to the front is
// also painted last.

#include <memory>
#include <optional>
#include <vector>

#include "editors/fwd.h"
#include "editors/handles/handle_registry.h"

class EditHandleLayerOrder {
 public:
  explicit EditHandleLayerOrder(EditHandleRegistry& registry) : registry_(registry) {}

  // 0 without handles. Removed ones don't count.
  int LowestLayer(const CPDFSDK_ViewPage* page) const;
  int HighestLayer(const CPDFSDK_ViewPage* page) const;
  // The place among the page's objects that stands for the handle; the content of a cell stands where its
  // table does.
  int ObjectIndexOf(const CJXQPDF_EditHandle& handle, bool lowest) const;

  // Paints the handle's object right after, or right before, another's. Not for text.
  bool PlaceAbove(CJXQPDF_EditHandle& handle, const CJXQPDF_EditHandle& other);
  bool PlaceBelow(CJXQPDF_EditHandle& handle, const CJXQPDF_EditHandle& other);

  // Puts an object that is in no list on its page, and its handle into the registry: at the top, or where its
  // layer says. Deleted handles always come back to their layer.
  bool InsertAtLayer(const std::shared_ptr<CJXQPDF_EditHandle>& handle, bool keep_layer);
  bool AddAndSort(const std::shared_ptr<CJXQPDF_EditHandle>& handle);
  bool NormalizeLayers(const CPDFSDK_ViewPage* page);
  // For the objects of a text block, which are written anew. Takes them; they stay in their order. The list
  // is the page's unless another is given. None goes below the place `lowest`.
  bool InsertObjectsForLayer(CJXQPDF_EditHandle& handle,
                             std::vector<std::unique_ptr<CJXQPDF_PageObject>> objects,
                             CJXQPDF_PageObjects* list = nullptr, std::optional<size_t> lowest = {});

  // These answer whether anything has changed.
  bool SetHandleLayer(CJXQPDF_EditHandle& handle, int layer);
  // Back to where it stood before, objects without handles included. False if things there have changed.
  bool ReturnTo(CJXQPDF_EditHandle& handle, const editors::ListPlace& place);
  bool BringToFront(CJXQPDF_EditHandle& handle);
  bool SendToBack(CJXQPDF_EditHandle& handle);
  // One step at a time: past the next object that overlaps this one.
  bool SendBackward(CJXQPDF_EditHandle& handle);
  bool BringForward(CJXQPDF_EditHandle& handle);

 private:
  bool Place(CJXQPDF_EditHandle& handle, const CJXQPDF_EditHandle& other, bool above);
  bool Step(CJXQPDF_EditHandle& handle, bool upwards);

  EditHandleRegistry& registry_;
};
