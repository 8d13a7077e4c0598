// Puts columns into reading order, also right to left and upside down.

#include <algorithm>

#include "layout/basics/turns.h"
#include "layout/elements/page_facts.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/columns/column_facts.h"
#include "layout/processors/columns/column_passes.h"

namespace layout {
namespace {

// Framed boxes and tables beside each other are no columns, and have no numbers.
bool HoldsRowOfBoxes(const CJXQDFLR_StructureElement& element) {
  // A single child with a row or column number is enough to say no: then the element was already
  // cut into rows or columns.
  const auto is_box = [](const CJXQDFLR_StructureElement* child) {
    return (child->Is(StructureType::kFrame) || child->Is(StructureType::kTable) ||
            child->Is(StructureType::kGroup)) &&
           !child->HasAttr(attr::kRowColSpan);
  };
  // Finds a pair that breaks the row. Boxes from 0 to 10 and 10 to 20 are beside each other if
  // their heights meet; from 0 to 11 and 10 to 20 they are not.
  const auto is_not_beside = [](const CJXQDFLR_StructureElement* box, const CJXQDFLR_StructureElement* next) {
    return BoxOf(*box).right > BoxOf(*next).left ||
           !BoxOf(*box).Vertical().Intersects(BoxOf(*next).Vertical());
  };
  const StructureSpan boxes = Children(element);
  return boxes.size() > 1 && std::ranges::all_of(boxes, is_box) &&
         std::ranges::adjacent_find(boxes, is_not_beside) == boxes.end();
}

// One piece of text turned by less than 175 or more than 185 degrees is enough to say no, and so
// is a lack of any text. Other content has no say.
bool StandOnTheirHeads(const StructureList& parts) {
  constexpr int kMaxAskew = 5;  // degrees
  bool has_text = false;
  for (const CJXQDFLR_StructureElement* part : parts) {
    for (const CJXQDFLR_ContentElement* content : CollectChildContentElementsFrom(*part)) {
      if (!content->IsText()) continue;
      if (std::abs(MatrixQuarterTurnAngle(content->GetMatrix()) - 180) > kMaxAskew) return false;
      has_text = true;
    }
  }
  return has_text;
}

}  // namespace

Visit StepOrderColumns(CJXQDFLR_StructureElement& element, ColumnWork&) {
  const bool has_columns = element.Is(StructureType::kColumnSet) ||
                           (element.Is(StructureType::kGroup) && ChildrenAllLackRowSpan(element));
  const bool from_right =
      has_columns ? ReadsFromRight(element, 2)
                  // A box may hold nothing but links or program text, so all are read as
                  // most of the page is.
                  : HoldsRowOfBoxes(element) && FactsOf(element.GetRecognizeContext()).ReadsFromRight();
  // Columns of vertical text lie one below the other, so there is nothing to turn round.
  if (!from_right || GetColumnWritingMode(element) != WritingDirection::kLeftToRight) return Visit::kDescend;

  StructureList columns = TakeChildren(element);
  std::ranges::reverse(columns);
  // All children are stored before the list is thinned out for numbering, or those without a
  // number would be lost. Columns a, b, c with the numbers 0, 1, 2 become c, b, a, numbered 0, 1,
  // 2 again; framed boxes change places but stay without numbers.
  StoreChildren(element, columns);
  std::erase_if(columns, [](const auto* column) { return !column->HasAttr(attr::kRowColSpan); });
  NumberColumns(columns);
  return Visit::kDescend;
}

Visit StepTurnOverUpsideDownGroups(CJXQDFLR_StructureElement& element, ColumnWork&) {
  if (element.Is(StructureType::kSection)) return Visit::kSkip;  // its lines are in order
  const bool is_group = element.Is(StructureType::kRoot) || element.Is(StructureType::kGroup) ||
                        element.Is(StructureType::kColumnSet);
  const auto is_part = [](const auto* child) { return !child->Is(StructureType::kArtifacts); };
  StructureList parts;
  if (is_group) std::ranges::copy_if(Children(element), std::back_inserter(parts), is_part);
  // For an element that is no group the list is empty, so it ends here too.
  if (parts.size() < 2 || !StandOnTheirHeads(parts)) return Visit::kDescend;

  // Asked while the old numbers still stand, as it decides which kind the parts get below.
  const bool is_side_by_side = ChildrenAllLackRowSpan(element);
  std::ranges::reverse(parts);
  {
    ChildEdit children(element);
    auto next = parts.begin();
    for (CJXQDFLR_StructureElement*& child : children.items) {
      // Artifacts keep their places and the others fill the rest in reverse: [a, artifact, b, c]
      // becomes [c, artifact, b, a]. The same test chose the parts, so `next` cannot run past
      // their end.
      if (is_part(child)) child = *next++;
    }
  }
  std::erase_if(parts, [](const auto* part) { return !part->HasAttr(attr::kRowColSpan); });
  is_side_by_side ? NumberColumns(parts) : NumberRows(parts);
  return Visit::kDescend;
}

}  // namespace layout
