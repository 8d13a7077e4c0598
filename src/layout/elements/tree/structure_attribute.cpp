/*
 * Keeps attributes in a vector sorted by key, with at most one for each key, and owns them through
 * pointers.
 */
#include "layout/elements/tree/structure_attribute.h"

#include "layout/elements/tree/structure_element.h"

namespace layout {

// The flag is read from the target, so a retired element has to stay allocated while references to
// it are in use.
CJXQDFLR_StructureElement* ElementRef::Get() const {
  return target_ && !target_->IsRetired() ? target_ : nullptr;
}

CJXQDFLR_StructureAttr* AttributeMap::FindAttr(Code key) const {
  for (const std::unique_ptr<CJXQDFLR_StructureAttr>& attribute : attributes_) {
    if (attribute->key == key) return attribute.get();
  }
  return nullptr;
}

void AttributeMap::CopyAttrsFrom(const AttributeMap& other) {
  // Store changes the vector that the loop would be walking through.
  if (&other == this) return;
  for (const std::unique_ptr<CJXQDFLR_StructureAttr>& attribute : other.attributes_)
    Store(attribute->Clone());
}

void AttributeMap::Store(std::unique_ptr<CJXQDFLR_StructureAttr> attribute) {
  constexpr size_t kUsualCount = 4;  // of a run of text
  if (attributes_.empty()) attributes_.reserve(kUsualCount);
  // The old attribute has to go before the place is sought, since erasing shifts the ones behind
  // it.
  Remove(attribute->key);
  const auto place = std::ranges::lower_bound(attributes_, attribute->key, {}, &CJXQDFLR_StructureAttr::key);
  attributes_.insert(place, std::move(attribute));
}

void AttributeMap::Remove(Code key) {
  std::erase_if(attributes_, [key](const auto& attribute) { return attribute->key == key; });
}

}  // namespace layout
