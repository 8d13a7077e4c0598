#pragma once

// Making elements and moving them about.
//
//   // Before:  [heading] [table | notes]      After:  [heading] [table] [notes]
//   ChildEdit rows(section);
//   rows.Replace(column_set, TakeChildren(column_set));
//   Retire(column_set);

#include <algorithm>
#include <exception>
#include <span>

#include "layout/elements/tree/structure_element.h"

namespace layout {

// ---- New elements, as yet without an owner

CJXQDFLR_StructureElement& NewStructure(CJXQDFLR_RecognizeContext& context, StructureType type);
CJXQDFLR_StructureElement& NewLeaf(CJXQDFLR_RecognizeContext& context, StructureType type,
                                   ElementList content, ContentsKind kind = ContentsKind::kContent,
                                   BlockOrientation orientation = {});
CJXQDFLR_StructureElement& NewGroup(CJXQDFLR_RecognizeContext& context, StructureType type,
                                    StructureList children, ContentsKind kind = ContentsKind::kBlocks,
                                    BlockOrientation orientation = {});

// ---- Taking children out, and storing them under the kind and orientation that the element has

StructureList TakeChildren(CJXQDFLR_StructureElement& element);  // the leading ones too
ElementList TakeContentElements(CJXQDFLR_StructureElement& leaf);
// Both replace the main items. An element that held the other sort becomes kBlocks, or kContent.
void StoreChildren(CJXQDFLR_StructureElement& element, StructureList children);
void StoreChildren(CJXQDFLR_StructureElement& leaf, ElementList content);

// Takes all content from below an element, that of its decorations too. The structure elements stay, empty.
ElementList DetachContentElementsDeep(CJXQDFLR_StructureElement& element);

// Moves content, which has left its old place, to what has been set aside from the page. False, and nothing
// changes, when there is no page yet or it is not divided.
bool ReinsertHeldBackElements(CJXQDFLR_RecognizeContext& context, const ElementList& elements);

void ApplyBlockOrientation(CJXQDFLR_StructureElement& element, BlockOrientation orientation);

// Marks an element, and all that is still below it, as gone for good. Taking it out of its owner's list is
// the caller's business; children that have found another owner meanwhile are spared.
void Retire(IJXQDFLR_Element& element);

// The main items of an element as a list to be changed at will, which is stored back when the scope ends.
// Until then the element keeps its old list, so it can be measured and its children gone through.
template <class Item>
class ListEdit {
 public:
  using List = std::vector<Item*>;

  explicit ListEdit(CJXQDFLR_StructureElement& parent) : parent_(parent) {
    const std::span<Item* const> current = ItemsOfParent();
    items.assign(current.begin(), current.end());
  }
  ListEdit(const ListEdit&) = delete;
  ListEdit& operator=(const ListEdit&) = delete;
  // Storing allocates. Under an exception, which ends the job, the old list stays.
  ~ListEdit() noexcept(false) {
    const bool unwinding = std::uncaught_exceptions() > exceptions_;
    if (unwinding || (items.empty() && ItemsOfParent().empty())) return;
    StoreChildren(parent_, std::move(items));
  }

  // All four return false, and change nothing, when the item named first is not in the list.
  bool Replace(const Item& old, const List& with) { return Splice(old, 0, 1, with); }
  bool Remove(const Item& old) { return Splice(old, 0, 1, {}); }
  bool InsertBefore(const Item& place, Item& item) { return Splice(place, 0, 0, {&item}); }
  bool InsertAfter(const Item& place, Item& item) { return Splice(place, 1, 0, {&item}); }
  void Append(Item& item) { items.push_back(&item); }

  List items;

 private:
  std::span<Item* const> ItemsOfParent() const {
    if constexpr (std::is_same_v<Item, CJXQDFLR_StructureElement>) {
      return MainChildren(parent_);
    } else {
      return Content(parent_);
    }
  }

  bool Splice(const Item& place, int offset, int removed, const List& inserted) {
    const auto found = std::ranges::find(items, &place);
    if (found == items.end()) return false;
    items.insert(items.erase(found + offset, found + offset + removed), inserted.begin(), inserted.end());
    return true;
  }

  CJXQDFLR_StructureElement& parent_;
  const int exceptions_ = std::uncaught_exceptions();
};

using ChildEdit = ListEdit<CJXQDFLR_StructureElement>;
using ContentEdit = ListEdit<CJXQDFLR_ContentElement>;

// ---- Single changes. All return false, and change nothing, when the element to be found is not there.

// Puts the piece beside another one of the same page object, on the side where its characters are.
bool InsertContentElementByCharOrder(CJXQDFLR_StructureElement& leaf, const CJXQDFLR_ContentElement& place,
                                     CJXQDFLR_ContentElement& element);

// These move the child between the main children of an element and the leading ones, always to the end of the
// list. What leads no more is no decoration either.
bool MoveChildToHead(CJXQDFLR_StructureElement& parent, CJXQDFLR_StructureElement& child);
bool MoveHeadChildToMain(CJXQDFLR_StructureElement& parent, CJXQDFLR_StructureElement& child);
bool RemoveHeadStructureElement(CJXQDFLR_StructureElement& parent, CJXQDFLR_StructureElement& child);

// Makes a figure or decoration that stands for a detected region into the content element of that kind, which
// takes over its content and its owner. The caller puts it in the place of `element`, which is retired. Null,
// and nothing changes, when it stands for no such region or has no owner.
CJXQDFLR_AIContentElement* ConvertToAIContentElement(CJXQDFLR_StructureElement& element);

}  // namespace layout
