#pragma once

// The handles of all open pages, in drawing order, and the questions about a page as a whole: what lies here,
// what comes next?

#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "base/geometry.h"
#include "editors/fwd.h"
#include "editors/handles/edit_handle.h"

class EditHandleRegistry {
 public:
  using Handles = std::vector<std::shared_ptr<CJXQPDF_EditHandle>>;

  explicit EditHandleRegistry(CJXQPDF_EditManager& owner) : owner_(owner) {}
  EditHandleRegistry(const EditHandleRegistry&) = delete;
  EditHandleRegistry& operator=(const EditHandleRegistry&) = delete;
  ~EditHandleRegistry();

  // At the top of its page; whoever gives it another layer sorts. Adding it again changes nothing. False for
  // an invalid handle.
  bool AddHandle(std::shared_ptr<CJXQPDF_EditHandle> handle, bool allow_duplicate = false);
  // Many valid new ones of one page, with their layers.
  void AddHandles(const CPDFSDK_ViewPage* page, Handles new_handles);
  // From the lowest to the topmost. Copy the list before you do anything that may add or remove handles.
  const Handles& GetPageHandles(const CPDFSDK_ViewPage* page) const;
  bool HasPage(const CPDFSDK_ViewPage* page) const { return pages_.contains(page); }
  // The handle goes on as long as somebody else holds it.
  bool RemoveHandle(const CJXQPDF_EditHandle* handle);
  // Nothing stands for all kinds; the page is then forgotten.
  void RemoveHandlesOfKind(const CPDFSDK_ViewPage* page, std::optional<editors::Kind> kind);

  // The handle of a page object.
  CJXQPDF_EditHandle* FindHandle(const CPDFSDK_ViewPage* page, const CJXQPDF_PageObject* object,
                                 editors::Kind kind) const;
  CJXQPDF_EditHandle* FindHandle(const CPDFSDK_ViewPage* page, const IJXQPDF_PageSectionEdit* section) const;

  // The topmost frame or text at the point; else the smallest object around it. Null if there is none.
  CJXQPDF_EditHandle* HitTest(CPDFSDK_ViewPage* page, CJXQ_PointF point) const;
  CJXQPDF_EditHandle* HitTestTables(CPDFSDK_ViewPage* page, CJXQ_PointF point) const;
  CJXQPDF_EditHandle* FindTableContaining(const CPDFSDK_ViewPage* page,
                                          const CJXQPDF_EditHandle& handle) const;
  // All that overlap the rectangle.
  Handles CollectInRect(const CPDFSDK_ViewPage* page, const CJXQ_FloatRect& rect) const;

  enum class Neighbour { Next = 1, Previous = 2, First = 3, Last = 4 };
  // In reading order, as the page is shown.
  CJXQPDF_EditHandle* GetTabNeighbour(const CPDFSDK_ViewPage* page, const CJXQPDF_EditHandle* handle,
                                      Neighbour which) const;

  // Text blocks that were made by a click and never filled count as deleted.
  void DiscardNewTextHandles(const CPDFSDK_ViewPage* page);
  void SortPageByLayer(const CPDFSDK_ViewPage* page);
  // Numbers the layers anew, by the order in which the page paints its objects.
  void NormalizeLayers(const CPDFSDK_ViewPage* page);

  // Where things lie is remembered between events that change nothing, as long as nobody calls this.
  void ForgetBoxes() { boxes_.clear(); }

 private:
  // The bounding rectangles of a page's handles.
  const std::vector<CJXQ_FloatRect>& BoxesOf(const CPDFSDK_ViewPage* page) const;

  CJXQPDF_EditManager& owner_;
  std::map<const CPDFSDK_ViewPage*, Handles> pages_;
  mutable const CPDFSDK_ViewPage* boxes_page_ = nullptr;
  mutable std::vector<CJXQ_FloatRect> boxes_;
};
