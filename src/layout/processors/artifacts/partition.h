#pragma once

// A rule that sets content aside only says which elements belong together. The tree is changed here, at one
// place and all at once, so no rule can lose an element, and one that is interrupted has changed nothing.

#include <vector>

#include "layout/elements/tree/structure_element.h"

namespace layout {

enum class GroupKind : uint8_t {
  kContent,
  kGraphic,
  kSetAside,  // what cannot be seen; all of the page becomes one element
  kHeader,    // likewise one for the page, as the next
  kFooter,
  kWatermark,
};

struct ContentGroup {
  GroupKind kind;
  ElementList elements;
};

// The blocks of a page are its root while that holds all content, and then the root's groups of content.
StructureList ContentBlocks(CJXQDFLR_StructureElement& root);

class Partition {
 public:
  // Without elements nothing is added.
  void Add(GroupKind kind, ElementList elements);
  void Add(std::vector<ContentGroup> groups);
  // Each element of the block is in one of the groups or in `rest`, which stays in the block. So are the
  // pieces into which a rule has broken an element.
  void Divide(CJXQDFLR_StructureElement& block, ElementList rest = {});

  const std::vector<ContentGroup>& groups() const { return groups_; }
  void Clear() { *this = {}; }

  // Makes an element of each group. They come first among the root's children, followed by what is left of
  // its content; a single group of content dissolves into the root. With `mark_colors` the new elements say
  // which one colour they have, if they have one.
  void Apply(CJXQDFLR_StructureElement& root, bool mark_colors = false);

 private:
  struct DividedBlock {
    CJXQDFLR_StructureElement* element;
    ElementList rest;
  };

  void AssertComplete() const;

  std::vector<ContentGroup> groups_;
  std::vector<DividedBlock> blocks_;
};

// Makes `groups` the first children of `parent`, before what it holds already. Empty children go.
void CollectGroupsIntoElement(CJXQDFLR_StructureElement& parent, StructureList groups);

}  // namespace layout
