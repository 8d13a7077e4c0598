#pragma once

// Owns the handles of all open pages in drawing order, and finds those at a point, in a rectangle or next to
// another.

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

  // Adds a handle at the top of its page. Callers that change its layer must sort the page. Returns false for
  // an invalid handle; one that is there already is not added again.
  bool AddHandle(std::shared_ptr<CJXQPDF_EditHandle> handle, bool allow_duplicate = false);
  // The same for a valid handle whose layer is set. The page stays sorted.
  void AddByLayer(const std::shared_ptr<CJXQPDF_EditHandle>& handle);
  // Adds new, valid handles of one page, whose layers are set.
  void AddHandles(const CPDFSDK_ViewPage* page, Handles new_handles);
  // Returns the handles from the lowest to the topmost. Copy the list before you call anything that may add
  // or remove handles.
  const Handles& GetPageHandles(const CPDFSDK_ViewPage* page) const;
  bool HasPage(const CPDFSDK_ViewPage* page) const { return pages_.contains(page); }
  // The handle itself exists until its last owner releases it.
  bool RemoveHandle(const CJXQPDF_EditHandle* handle);
  // Without a kind all handles go, and the page counts as not opened.
  void RemoveHandlesOfKind(const CPDFSDK_ViewPage* page, std::optional<editors::Kind> kind);

  // Both return null if there is no such handle.
  CJXQPDF_EditHandle* FindHandle(const CPDFSDK_ViewPage* page, const CJXQPDF_PageObject* object,
                                 editors::Kind kind) const;
  CJXQPDF_EditHandle* FindHandle(const CPDFSDK_ViewPage* page, const IJXQPDF_PageSectionEdit* section) const;
  // Returns whether the page shows the image elsewhere too.
  bool IsImageShared(const CJXQPDF_EditHandle& handle) const;

  // Returns the text whose line is at the point, or else the topmost object whose frame is there, or else the
  // smallest one around it. Null if there is none.
  CJXQPDF_EditHandle* HitTest(CPDFSDK_ViewPage* page, CJXQ_PointF point) const;
  CJXQPDF_EditHandle* HitTestTables(CPDFSDK_ViewPage* page, CJXQ_PointF point) const;
  CJXQPDF_EditHandle* FindTableContaining(const CPDFSDK_ViewPage* page,
                                          const CJXQPDF_EditHandle& handle) const;
  // Returns all handles whose objects overlap the rectangle.
  Handles CollectInRect(const CPDFSDK_ViewPage* page, const CJXQ_FloatRect& rect) const;

  enum class Neighbour { Next = 1, Previous = 2, First = 3, Last = 4 };
  // Returns the neighbour in reading order as the page is shown.
  CJXQPDF_EditHandle* GetTabNeighbour(const CPDFSDK_ViewPage* page, const CJXQPDF_EditHandle* handle,
                                      Neighbour which) const;

  // Marks texts as deleted into which nothing was typed since a click made them.
  void DiscardNewTextHandles(const CPDFSDK_ViewPage* page);
  void SortPageByLayer(const CPDFSDK_ViewPage* page);
  // Sets all layers by the order in which the page paints its objects.
  void NormalizeLayers(const CPDFSDK_ViewPage* page);

  // Must be called after every event that may have moved something: the registry remembers all bounding
  // boxes.
  void ForgetBoxes() { boxes_.clear(); }
  // Must be called at the end of such an event, so that handles know where their forms lie.
  void FollowForms();

 private:
  CJXQPDF_EditHandle* HitLine(CPDFSDK_ViewPage* page, CJXQ_PointF point) const;
  bool IsOnOtherTable(CPDFSDK_ViewPage* page, const CJXQPDF_EditHandle& table, CJXQ_PointF point) const;
  // The bounding rectangles of a page's handles.
  const std::vector<CJXQ_FloatRect>& BoxesOf(const CPDFSDK_ViewPage* page) const;
  // Returns the tables from the lowest to the topmost. Every object that moves asks for them, and there may
  // be 100,000 objects.
  const std::vector<CJXQPDF_EditHandle*>& TablesOf(const CPDFSDK_ViewPage* page) const;
  void OnListChanged() {
    boxes_.clear();
    tables_.reset();
  }

  CJXQPDF_EditManager& owner_;
  std::map<const CPDFSDK_ViewPage*, Handles> pages_;
  bool has_forms_ = false;  // whether any handle has ever lain in one
  mutable const CPDFSDK_ViewPage* boxes_page_ = nullptr;
  mutable std::vector<CJXQ_FloatRect> boxes_;
  mutable const CPDFSDK_ViewPage* tables_page_ = nullptr;
  mutable std::optional<std::vector<CJXQPDF_EditHandle*>> tables_;
};
