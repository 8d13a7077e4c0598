#pragma once

// The boxes of a form that has been laid out. Lengths are points, y grows downwards.

#include <optional>

#include "base/geometry.h"
#include "pdf/sdk/xfa_engine.h"
#include "xfa/fwd.h"
#include "xfa/model/host.h"
#include "xfa/xml/tree_links.h"

namespace xfa {

using Box = pdf::XfaRect;

}  // namespace xfa

// One page. It lasts until the next layout.
class IXFA_LayoutPage {
 public:
  virtual ~IXFA_LayoutPage() = default;
  virtual int IndexOfPage() const = 0;  // from 0
  virtual CJXQ_PointF GetPageDimensions() const = 0;
  virtual CXFA_Node& GetPageAreaNode() const = 0;
};

class CXFA_LayoutItem : public xfa::TreeLinks<CXFA_LayoutItem> {
 public:
  explicit CXFA_LayoutItem(CXFA_Node& node) : node_(&node) {}
  CXFA_LayoutItem(const CXFA_LayoutItem&) = delete;
  CXFA_LayoutItem& operator=(const CXFA_LayoutItem&) = delete;
  virtual ~CXFA_LayoutItem() = default;

  virtual CXFA_ContentLayoutItem* AsContent() { return nullptr; }
  virtual CXFA_ContainerLayoutItem* AsContainer() { return nullptr; }

  CXFA_Node& GetFormNode() const { return *node_; }
  void SetFormNode(CXFA_Node& node) { node_ = &node; }

  // Each takes the child from where it was.
  void AppendChild(CXFA_LayoutItem& child);
  void PrependChild(CXFA_LayoutItem& child);
  void InsertAfter(CXFA_LayoutItem& before, CXFA_LayoutItem& child);
  void DetachChild(CXFA_LayoutItem& child);

  IXFA_LayoutPage* GetPageOfItem();  // null before the item is on a page

 private:
  void LinkBefore(CXFA_LayoutItem& child, CXFA_LayoutItem* before);

  CXFA_Node* node_;
};

// A page set, page area or content area; its form node is the template's.
class CXFA_ContainerLayoutItem : public CXFA_LayoutItem, public IXFA_LayoutPage {
 public:
  using CXFA_LayoutItem::CXFA_LayoutItem;
  CXFA_ContainerLayoutItem* AsContainer() override { return this; }

  int IndexOfPage() const override;
  CJXQ_PointF GetPageDimensions() const override;
  CXFA_Node& GetPageAreaNode() const override { return GetFormNode(); }

  int likely_index = 0;  // of a page: where it was made
};

// The box of a field, draw or subform, or the piece of it that fits on one page.
class CXFA_ContentLayoutItem : public CXFA_LayoutItem {
 public:
  using CXFA_LayoutItem::CXFA_LayoutItem;
  ~CXFA_ContentLayoutItem() override;
  CXFA_ContentLayoutItem* AsContent() override { return this; }

  xfa::Box box;         // in the parent
  unsigned status = 0;  // bits of xfa::LayoutStatus, once it is on a page
  // Once the layout has ended: of all pieces together, and of those before this one.
  float whole_height = 0, height_above = 0;

  // Returns whether the item is seen on the screen, or in print.
  bool IsShown(xfa::LayoutStatus where) const { return (status & xfa::kVisible) && (status & where); }

  CXFA_ContentLayoutItem* GetPreviousPiece() const { return previous_piece_; }
  CXFA_ContentLayoutItem* GetNextPiece() const { return next_piece_; }
  CXFA_ContentLayoutItem* GetFirstPiece();
  CXFA_ContentLayoutItem* GetLastPiece();
  void LinkAfter(CXFA_ContentLayoutItem& other);  // `other` becomes the next piece
  void UnlinkPiece();
  // While a layout runs.
  float GetHeightOfEarlierPieces() const;

  // The rectangle is relative to the parent, or to the page.
  xfa::Box GetItemRect(bool relative) const;

 private:
  CXFA_ContentLayoutItem* previous_piece_ = nullptr;
  CXFA_ContentLayoutItem* next_piece_ = nullptr;
  // Known once all of them stand on their pages, where their heights stay.
  mutable std::optional<float> height_of_earlier_;
};
