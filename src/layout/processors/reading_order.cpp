/*
 * Rearranges children in the finished tree so that walking it gives the reading order. Run makes
 * three passes over the descendants of the root: rows of tables read from the right, groups placed
 * as unordered, and lines that have children. Each pass changes the order of siblings or moves a
 * mark within its line, and leaves text and column numbers alone.
 */
#include "layout/processors/reading_order.h"

#include <algorithm>

#include "layout/elements/page_facts.h"
#include "layout/elements/tree/structure_checks.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/textrun/line_edit.h"

namespace layout {
namespace {

void OrderFromRight(CJXQDFLR_StructureElement& row) {
  const auto is_cell = [](const CJXQDFLR_StructureElement* child) { return IsTableCell(*child); };
  // A row with anything but cells in it keeps its order, as the sort reads a column from each
  // child.
  if (Children(row).size() < 2 || !std::ranges::all_of(Children(row), is_cell)) return;
  ChildEdit cells(row);
  // Sorts by first column, highest first: columns 0, 1, 2 become 2, 1, 0.
  std::ranges::stable_sort(cells.items, std::greater(), [](const CJXQDFLR_StructureElement* cell) {
    return cell->GetAttr(attr::kRowColSpan).columns.begin;
  });
}

// What was found around a table or a text follows it in the tree, but the title above it is read first.
void PutWhatStandsAboveFirst(CJXQDFLR_StructureElement& wrapper) {
  if (Children(wrapper).size() < 2) return;
  // The first child is the table or text itself, and y grows upwards. With its top at 700, a title
  // with its bottom at 702 stands above it.
  const float top = BoxOf(*Children(wrapper).front()).top;
  const auto stands_above = [&](const CJXQDFLR_StructureElement* child) {
    return BoxOf(*child).bottom >= top;
  };
  if (std::ranges::none_of(Children(wrapper), stands_above)) return;
  ChildEdit edit(wrapper);
  // What does not stand above keeps its order behind the rest. What does is then sorted from the
  // top down, so the higher of two titles is read first.
  const auto rest = std::ranges::stable_partition(edit.items, stands_above);
  std::ranges::stable_sort(edit.items.begin(), rest.begin(), std::greater(),
                           [](const CJXQDFLR_StructureElement* child) { return BoxOf(*child).top; });
}

bool IsTypedBlank(const CJXQDFLR_StructureElement& mark) {
  // An underline made of text, such as typed underscores, as opposed to a drawn one.
  return mark.Is(StructureType::kDecoration) && HasCode(mark, attr::kDecoration, Decoration::kUnderline) &&
         mark.IsLeaf() && !Content(mark).empty() &&
         std::ranges::all_of(Content(mark), &CJXQDFLR_ContentElement::IsText);
}

// Underlines lead their line, but those without words above them are read where they stand.
void PutTypedBlanksInPlace(CJXQDFLR_StructureElement& line) {
  if (std::ranges::none_of(LeadingChildren(line), [](const auto* mark) { return IsTypedBlank(*mark); }))
    return;
  constexpr float kMostCovered = 0.5f;
  LineEdit edit(line);
  std::erase_if(edit.decorations, [&](CJXQDFLR_StructureElement* mark) {
    const CJXQDFLR_FloatRange place = edit.Along(*mark);
    const auto stands_above = [&](const CJXQDFLR_StructureElement* child) {
      // For a blank 100 long, a word that shares 60 of it leaves it an underline, while one that
      // shares 40 does not.
      const CJXQDFLR_FloatRange common = edit.Along(*child).Intersection(place);
      return common.IsValid() && common.Length() > kMostCovered * place.Length();
    };
    if (!IsTypedBlank(*mark) || std::ranges::any_of(edit.children, stands_above)) return false;
    // Without a child after the mark this is the end of the list, and the blank closes the line.
    const auto next = std::ranges::find_if(
        edit.children, [&](const CJXQDFLR_StructureElement* child) { return edit.IsAfter(*child, *mark); });
    edit.children.insert(next, mark);
    // Drops the mark from the decorations, as it now stands among the children.
    return true;
  });
}

}  // namespace

Status ReadingOrderProcessor::Run(IJXQDFLR_CallBack*) {
  // A page without a tree has nothing to order and counts as finished, not as failed.
  if (!context().result_root) return kFinished;
  for (const CJXQDFLR_StructureElement* table :
       CollectDescendants(*context().result_root, StructureType::kTable, Nested::kToo)) {
    if (!ReadsFromRight(*table, 1)) continue;  // papers in Persian have English tables too
    for (CJXQDFLR_StructureElement* row : Children(*table)) {
      if (row->Is(StructureType::kTableRow)) OrderFromRight(*row);
    }
  }
  for (CJXQDFLR_StructureElement* group :
       CollectDescendants(*context().result_root, StructureType::kGroup, Nested::kToo)) {
    if (HasCode(*group, attr::kPlacement, Placement::kUnordered)) PutWhatStandsAboveFirst(*group);
  }
  for (CJXQDFLR_StructureElement* line :
       CollectDescendants(*context().result_root, StructureType::kLine, Nested::kToo)) {
    if (!line->IsLeaf()) PutTypedBlanksInPlace(*line);
  }
  return kFinished;
}

}  // namespace layout
