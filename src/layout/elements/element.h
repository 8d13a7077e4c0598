#pragma once

#include <cstdint>

#include "layout/basics/edition.h"
#include "layout/basics/turns.h"
#include "layout/elements/fwd.h"
#include "layout/framework/fwd.h"

namespace layout {

// A node of the result tree: a content element, which is a leaf, or a structure element.
class IJXQDFLR_Element {
 public:
  IJXQDFLR_Element(const IJXQDFLR_Element&) = delete;
  IJXQDFLR_Element& operator=(const IJXQDFLR_Element&) = delete;
  virtual ~IJXQDFLR_Element() = default;

  // Returns null for the other sort.
  virtual CJXQDFLR_ContentElement* AsContentElement() { return nullptr; }
  virtual const CJXQDFLR_ContentElement* AsContentElement() const { return nullptr; }
  virtual CJXQDFLR_StructureElement* AsStructureElement() { return nullptr; }
  virtual const CJXQDFLR_StructureElement* AsStructureElement() const { return nullptr; }

  CJXQDFLR_RecognizeContext& GetRecognizeContext() const { return context_; }
  Edition GetVersion() const;

  // The element that last took this one among its children. Taking it out again does not change that.
  CJXQDFLR_StructureElement* GetOwner() const { return owner_; }
  void SetOwner(CJXQDFLR_StructureElement* owner) { owner_ = owner; }
  // Returns whether it has left the tree for good. It can still be read, but queues skip it and references to
  // it find nothing.
  bool IsRetired() const { return retired_; }
  // The index counts within the job. Order by this where nothing else decides, never by address.
  uint32_t GetCreationIndex() const { return creation_index_; }

  // The null box when there is nothing to measure. Boxes in page space are cached. Rules mostly want BoxOf.
  virtual CJXQDFLR_Rect GetBox(Measure measure, Space space) const = 0;
  virtual CJXQDFLR_Rect GetTurnedBox(Measure measure, const ElementRectRotation& rotation) const = 0;
  CJXQDFLR_Rect GetBBox(Space space = Space::kPage) const { return GetBox(Measure::kGlyphs, space); }
  CJXQDFLR_Rect GetFontClippedBBox(Space space = Space::kPage) const {
    return GetBox(Measure::kFontClipped, space);
  }

 protected:
  IJXQDFLR_Element(CJXQDFLR_RecognizeContext& context, CJXQDFLR_StructureElement* owner);

  // Makes stale whatever has been worked out about the tree.
  void NoteEdit();

 private:
  friend class CJXQDFLR_StructureContents;
  friend void Retire(IJXQDFLR_Element& element);

  CJXQDFLR_RecognizeContext& context_;
  CJXQDFLR_StructureElement* owner_;
  const uint32_t creation_index_;
  bool retired_ = false;
};

}  // namespace layout
