// Builds nested lists and contents from the elements that the records of a forest give.

#include <set>

#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/paragraph/organizers/list_contents_organizer.h"
#include "layout/paragraph/types/line_elements.h"

namespace layout {
namespace {

using Block = CJXQDFLR_TextBlockProcessorState;

// ---- From the forest

class NestedElementsBuilder {
 public:
  explicit NestedElementsBuilder(const std::vector<CJXQDFLR_IndentLevelNode>& nodes) : nodes_(nodes) {}

  // One element for the nodes of this depth from `next` on, and for all that they contain.
  CJXQDFLR_StructureElement* BuildFrom(int& next, int end) {
    StructureList elements;
    const int depth = nodes_[next].depth;
    while (next < end && nodes_[next].depth == depth) {
      if (CJXQDFLR_StructureElement* element = BuildNodeElements(next, end)) elements.push_back(element);
    }
    return UniteElements(elements);
  }

 private:
  // What it contains follows its own items.
  CJXQDFLR_StructureElement* BuildNodeElements(int& next, int end) {
    CJXQDFLR_TBPRecord& record = *nodes_[next].record;
    const int depth = nodes_[next].depth;
    record.is_nested = true;
    StructureList elements;
    record.creator.BuildElements(record, elements);
    CJXQDFLR_StructureElement* element = UniteElements(elements);
    ++next;
    if (next == end || nodes_[next].depth <= depth) return element;
    CJXQDFLR_StructureElement* inner = BuildFrom(next, end);
    if (!element || !inner) return element ? element : inner;
    ChildEdit(*element).Append(*inner);
    return element;
  }

  const std::vector<CJXQDFLR_IndentLevelNode>& nodes_;
};

// ---- Levels of elements. 0 stands for none.

bool IsBelow(const CJXQDFLR_StructureElement& element, const CJXQDFLR_StructureElement& ancestor) {
  const CJXQDFLR_StructureElement* above = &element;
  while (above && above != &ancestor) above = above->GetOwner();
  return above;
}

CJXQDFLR_IntRange LinesOfElement(const Block& block, CJXQDFLR_IntRange lines,
                                 const CJXQDFLR_StructureElement& element) {
  CJXQDFLR_IntRange found;
  for (int i = lines.begin; i < lines.end; ++i) {
    if (IsBelow(*block.lines[i]->element, element)) found.AddIndex(i);
  }
  return found;
}

int MinIndentLevelOfLines(const Block& block, CJXQDFLR_IntRange lines) {
  if (!lines.HasLength()) return 0;
  int level = kNoIndex;
  for (int i = lines.begin; i < lines.end; ++i) level = std::min(level, block.lines[i]->indent_level);
  return std::max(level, 0);
}

// Of the lines that are children of the element, not of its items.
int MinLineIndentLevel(const Block& block, const CJXQDFLR_StructureElement& element) {
  int level = 0;
  for (const auto& line : block.lines) {
    const bool is_child = line->element->GetOwner() == &element && line->indent_level > 0;
    if (is_child && (level == 0 || line->indent_level < level)) level = line->indent_level;
  }
  return level;
}

// ---- Several roots as one element

bool AreAlike(const Block& block, const StructureList& elements) {
  const CJXQDFLR_StructureElement& first = *elements.front();
  return std::ranges::all_of(elements, [&](const CJXQDFLR_StructureElement* element) {
    return element->GetOwner() == first.GetOwner() && element->GetType() == first.GetType() &&
           element->GetOrientation() == block.frame.orientation() && !Children(*element).empty();
  });
}

bool AreClose(const Block& block, CJXQDFLR_IntRange lines, const StructureList& elements) {
  const float height = block.MeanLineHeight(lines);
  int level_above = MinLineIndentLevel(block, *elements.front());
  for (size_t i = 1; i < elements.size(); ++i) {
    const float gap = block.frame.GapAcross(BoxOf(*elements[i - 1]), BoxOf(*elements[i]));
    const int level = MinLineIndentLevel(block, *elements[i]);
    const bool may_be_far = level_above > 0 && level > 0 && level != level_above;
    if (gap < (may_be_far ? -5 : -0.5f) * height || gap > (may_be_far ? 13 : 1.3f) * height) return false;
    if (level_above == 0) level_above = level;
  }
  return true;
}

// Null, and nothing changes, when they do not belong together. An element with a single item, or one that
// steps out to the outermost level, gives its items to the new one; the others become a part of it.
CJXQDFLR_StructureElement* MergeRootElements(const Block& block, CJXQDFLR_IntRange lines,
                                             const StructureList& elements) {
  if (elements.size() < 2 || !AreAlike(block, elements) || !AreClose(block, lines, elements)) return nullptr;
  const int outermost = std::max(MinIndentLevelOfLines(block, lines), 0);
  StructureList children, emptied;
  CJXQDFLR_IntRange lines_above;
  for (CJXQDFLR_StructureElement* element : elements) {
    const CJXQDFLR_IntRange own_lines = LinesOfElement(block, lines, *element);
    const int level = MinIndentLevelOfLines(block, own_lines);
    const int level_above = MinIndentLevelOfLines(block, lines_above);
    const bool steps_out = level > 0 && level < level_above && level == outermost;
    const bool is_single = Children(*element).size() == 1;
    const bool is_alike =
        element == elements.front() || lines_above.Equals(own_lines) || (level > 0 && level == level_above);
    if (steps_out || (is_single && is_alike)) {
      children.insert(children.end(), Children(*element).begin(), Children(*element).end());
      emptied.push_back(element);
    } else {
      children.push_back(element);
    }
    lines_above = own_lines;
  }
  CJXQDFLR_StructureElement* const owner = elements.front()->GetOwner();
  const StructureType type = elements.front()->GetType();
  for (CJXQDFLR_StructureElement* element : emptied) {
    TakeChildren(*element);
    Retire(*element);
  }
  CJXQDFLR_StructureElement& merged =
      NewGroup(*block.context, type, std::move(children), ContentsKind::kFlow, block.frame.orientation());
  merged.SetOwner(owner);
  merged.SetAttr(attr::kLineAlignment, LineAlignment::kStart);
  return &merged;
}

// ---- Contents whose entries stand at several indents, but not as deep in the tree

// The first line of each entry, outside lists.
void CollectContentsLines(CJXQDFLR_StructureElement& element, StructureList& lines) {
  if (element.Is(StructureType::kList)) return;
  if (element.Is(StructureType::kLine)) {
    lines.push_back(&element);
    return;
  }
  const StructureSpan children = Children(element);
  if (element.Is(StructureType::kContentsItem) && !children.empty() &&
      children.front()->Is(StructureType::kLine)) {
    lines.push_back(children.front());
    return;
  }
  for (CJXQDFLR_StructureElement* child : children) CollectContentsLines(*child, lines);
}

// The nearest element of that type around a line that no list parts from it; null when there is none.
CJXQDFLR_StructureElement* FindAroundLine(const CJXQDFLR_StructureElement& line, StructureType type) {
  CJXQDFLR_StructureElement* found = FindAncestorIf(line, [type](const CJXQDFLR_StructureElement& element) {
    return element.Is(type) || element.Is(StructureType::kList) || element.Is(StructureType::kListItem);
  });
  return found && found->Is(type) ? found : nullptr;
}

// Puts all that an element contains into a new table of contents inside it.
void WrapChildren(CJXQDFLR_StructureElement& element, int times) {
  for (CJXQDFLR_StructureElement* outer = &element; times > 0; --times) {
    CJXQDFLR_StructureElement& inner =
        NewGroup(outer->GetRecognizeContext(), StructureType::kContents, TakeChildren(*outer),
                 outer->GetContentsKind(), outer->GetOrientation());
    StoreChildren(*outer, {&inner});
    outer = &inner;
  }
}

void RenestContentsLines(const Block& block, CJXQDFLR_StructureElement& contents) {
  constexpr int kMaxLevels = 7;
  if (!contents.Is(StructureType::kContents)) return;
  struct Entry {
    CJXQDFLR_StructureElement *line, *around;
    int level;
  };
  StructureList lines;
  CollectContentsLines(contents, lines);
  std::vector<Entry> entries;
  std::set<int> levels;
  std::set<const CJXQDFLR_StructureElement*> seen;
  for (CJXQDFLR_StructureElement* line : lines) {
    CJXQDFLR_StructureElement* around = FindAroundLine(*line, StructureType::kContents);
    if (!around || (around != &contents && !seen.insert(around).second)) continue;
    const auto found = std::ranges::find(block.lines, line, [](const auto& item) { return item->element; });
    const int level = found == block.lines.end() ? 0 : (*found)->indent_level;
    if (level <= 0) continue;
    entries.push_back({line, around, level});
    levels.insert(level);
  }

  for (const Entry& entry : entries) {
    const int rank = 1 + static_cast<int>(std::distance(levels.begin(), levels.find(entry.level)));
    int depth = 0;
    bool is_in_list = false;
    for (const auto* above = entry.line->GetOwner(); above; above = above->GetOwner()) {
      depth += above->Is(StructureType::kContents);
      is_in_list |= above->Is(StructureType::kList);
    }
    const int missing = rank - depth;
    if (is_in_list || depth == 0 || missing < 1 || missing > kMaxLevels) continue;
    if (entry.around != &contents) {
      WrapChildren(*entry.around, missing);
      continue;
    }
    CJXQDFLR_StructureElement* item = FindAroundLine(*entry.line, StructureType::kContentsItem);
    if (!item || item->GetOwner() != &contents) continue;
    CJXQDFLR_StructureElement& inner = NewStructure(*block.context, StructureType::kContents);
    ChildEdit(contents).Replace(*item, {&inner});
    inner.GetContents().SetStructureChildren({item}, ContentsKind::kFlow, contents.GetOrientation());
    WrapChildren(inner, missing - 1);
  }
}

}  // namespace

void CJXQDFLR_TBPListTOCOrganizer::BuildElements(const CJXQDFLR_TBPRecord& record, StructureList& elements) {
  const CJXQDFLR_IndentLevelForest& forest =
      static_cast<const CJXQDFLR_TBPListTOCOrganizerRecord&>(record).forest;
  NestedElementsBuilder builder(forest.nodes());
  StructureList built;
  for (size_t i = 0; i < forest.roots().size(); ++i) {
    int next = forest.roots()[i];
    const int end =
        i + 1 < forest.roots().size() ? forest.roots()[i + 1] : static_cast<int>(forest.nodes().size());
    if (CJXQDFLR_StructureElement* element = builder.BuildFrom(next, end)) built.push_back(element);
  }
  if (CJXQDFLR_StructureElement* merged = MergeRootElements(block_, record.lines, built)) {
    RenestContentsLines(block_, *merged);
    built = {merged};
  }
  elements.insert(elements.end(), built.begin(), built.end());
}

}  // namespace layout
