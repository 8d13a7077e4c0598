// A table that was found as columns may go on: in a table above or below it, in columns that were too few to
// be one, and in the rules around it.

#include <algorithm>

#include "layout/basics/range_checks.h"
#include "layout/framework/verdicts.h"
#include "layout/processors/column_tables/column_table_rebuild.h"
#include "layout/processors/column_tables/stacked_blocks.h"

namespace layout {
namespace {

using enum StructureType;

enum class Where : bool { kBelow, kAbove };

// Null at either end of the siblings. An element that is not among them gets a place equal to
// their number, which the first test turns away.
CJXQDFLR_StructureElement* GetAdjacentSibling(const CJXQDFLR_StructureElement& element, Where where) {
  const CJXQDFLR_StructureElement* const parent = element.GetOwner();
  if (!parent) return nullptr;
  const StructureSpan siblings = Children(*parent);
  const auto place = std::ranges::find(siblings, &element) - siblings.begin();
  const auto wanted = where == Where::kAbove ? place - 1 : place + 1;
  return place < std::ssize(siblings) && wanted >= 0 && wanted < std::ssize(siblings) ? siblings[wanted]
                                                                                      : nullptr;
}

// The table that a child is, or holds and nothing else.
CJXQDFLR_StructureElement* TableElementOf(CJXQDFLR_StructureElement& child) {
  CJXQDFLR_StructureElement* const only = GetCellSoleBlock(child);
  // A sole block inside wins over the child itself, and for a child that is no table the result
  // may be null.
  return only || !child.Is(kTable) ? only : &child;
}

// Columns that run left to right must be free of row spans and apart along the line. For the other
// directions the same is asked with the two axes exchanged.
bool IsTableLikeSet(CJXQDFLR_StructureElement& element) {
  const WritingDirection direction = GetColumnWritingMode(element);
  if (direction == WritingDirection::kLeftToRight)
    return ChildrenAllLackRowSpan(element) && !ChildrenOverlapAlongInline(element, direction);
  return ChildrenAllLackColumnSpan(element) && !ChildrenOverlapAlongBlock(element, direction);
}

// ---- What a block stands for

enum class Strips : bool { kRefused, kPassed };  // what lies between the table and the block

// Goes down from a sibling to the table or table-like set inside it. The outer element stays a
// sibling, by which the run is later put together, while inner becomes the element found and
// region the box that surrounds it.
class BlockFinder {
 public:
  explicit BlockFinder(Where where) : where_(where) {}

  std::optional<TextBlock> Find(CJXQDFLR_StructureElement& outer, CJXQDFLR_StructureElement& element,
                                Strips strips) const {
    TextBlock block{&outer, &element};
    // A failed descent may have filled part of the block, so the block is dropped as a whole.
    return Descend(block, element, strips) ? std::optional(block) : std::nullopt;
  }

 private:
  // Each wrapper that is passed offers its box as the region before the search goes deeper. The
  // search ends with success only at a table or a table-like set, and anything it does not know is
  // refused.
  bool Descend(TextBlock& block, CJXQDFLR_StructureElement& element, Strips strips) const {
    if (element.Is(kDecoration)) return PassStrip(block, element, strips);
    if (Children(element).empty()) return false;
    if (CJXQDFLR_StructureElement* const only = GetCellSoleBlock(element)) {
      TakeRegion(block, element);
      return Descend(block, *only, strips);
    }
    const bool is_group = element.Is(kGroup) || element.Is(kColumnSet);
    if (element.Is(kTable) || (is_group && IsTableLikeSet(element))) {
      TakeRegion(block, element);
      block.inner = &element;
      // The region may come from a wrapper further out, so it is checked that the element really
      // lies within it.
      return block.region.HasArea() && block.region.Contains(BoxOf(element));
    }
    const StructureSpan children = Children(element);
    // A frame around one block and its rulings counts as a wrapper. Inside it no strip may be
    // passed.
    if (element.Is(kFrame) && HasSingleNonRuleChild(element)) {
      TakeRegion(block, element);
      return Descend(block,
                     **std::ranges::find_if(children, [](const auto* child) { return !child->Is(kRulings); }),
                     Strips::kRefused);
    }
    // A half-ruled table of two parts: the one that is next to ours.
    if (element.Is(kGroup) && HasCode(element, attr::kLRMode, LRMode::kHalfTable) && children.size() == 2 &&
        !ChildrenOverlapAlongBlock(element, GetColumnWritingMode(element))) {
      return Descend(block, *children[where_ == Where::kAbove ? 1 : 0], Strips::kPassed);
    }
    return false;
  }

  // An empty strip is stepped over towards its next sibling, and what follows may not be a strip
  // again. A strip with children must be a header, and the search goes on within it.
  bool PassStrip(TextBlock& block, CJXQDFLR_StructureElement& strip, Strips strips) const {
    if (strips == Strips::kRefused) return false;
    const StructureSpan children = Children(strip);
    if (children.empty()) {
      const CJXQDFLR_StructureElement* const parent = strip.GetOwner();
      if (!parent || !HasCode(*parent, attr::kLRMode, LRMode::kColumn)) return false;
      CJXQDFLR_StructureElement* const next = GetAdjacentSibling(strip, where_);
      if (!next) return false;
      // Outer moves on with the search, so that it names the sibling that holds the block. The
      // strip left behind then lies between the two blocks, and BuildNeighbourRun adds it to the
      // run.
      if (block.outer == &strip) block.outer = next;
      return Descend(block, *next, Strips::kRefused);
    }
    if (!HasCode(strip, attr::kDecoration, Decoration::kHeader)) return false;
    if (children.size() == 1) return Descend(block, *children[0], Strips::kRefused);
    return children.size() == 2 && children[1]->Is(kDecoration) &&
           IsSeparatorBlock(*children[1], WritingDirection::kLeftToRight) &&
           Descend(block, *children[1], Strips::kPassed);
  }

  // The first one around the table counts.
  static void TakeRegion(TextBlock& block, const CJXQDFLR_StructureElement& element) {
    if (!block.region.HasArea()) block.region = BoxOf(element);
  }

  Where where_;
};

// From the upper block to the lower one, with all that stands between them.
TextBlocks BuildNeighbourRun(CJXQDFLR_StructureElement& child, const StructureList& siblings, Where where) {
  CJXQDFLR_StructureElement* const next = GetAdjacentSibling(child, where);
  if (!next) return {};
  std::optional<TextBlock> other = BlockFinder(where).Find(*next, *next, Strips::kPassed);
  std::optional<TextBlock> own = BlockFinder(Where::kBelow).Find(child, child, Strips::kRefused);
  if (!other || !own) return {};
  const TextBlock &upper = where == Where::kAbove ? *other : *own,
                  &lower = where == Where::kAbove ? *own : *other;
  const auto first = std::ranges::find(siblings, upper.outer),
             last = std::ranges::find(siblings, lower.outer);
  // Both outer elements must be among the siblings, and the upper one first. Otherwise the loop
  // below would never meet its end.
  if (first == siblings.end() || last == siblings.end() || first >= last) return {};
  TextBlocks run{upper};
  // What lies between stands for itself and has no region. A table, a rule and another table thus
  // make a run of three blocks.
  for (auto between = first + 1; between != last; ++between) run.push_back({*between, *between});
  run.push_back(lower);
  return run;
}

// A half-ruled table and columns right beside it.
bool AreCloseParts(const TextBlocks& run) {
  // Both blocks then come from BlockFinder, which has set the regions that are measured below.
  if (run.size() != 2) return false;
  const auto tables = std::ranges::count_if(run, [](const auto& block) { return block.inner->Is(kTable); });
  const auto columns = std::ranges::count_if(
      run, [](const auto& block) { return block.inner->GetAttr(attr::kColumnBlockType) == kHeaderBlock; });
  const CJXQDFLR_Rect &upper = run[0].region, &lower = run[1].region;
  // The smaller of the two distances between facing edges counts, so it does not matter which
  // block is the upper one.
  const float distance = std::min(std::fabs(upper.bottom - lower.top), std::fabs(lower.bottom - upper.top));
  return tables == 1 && columns == 1 &&
         distance < std::max(2 * AverageLineThickness(*run[0].inner), 1.5f * kDefaultFontSize);
}

bool CombineNeighbourTables(CJXQDFLR_StructureElement& parent, ColumnWork& work) {
  // Copied, because combining blocks changes the children of the parent. For the same reason the
  // search stops at the first success.
  const StructureList siblings(Children(parent).begin(), Children(parent).end());
  for (CJXQDFLR_StructureElement* child : siblings) {
    CJXQDFLR_StructureElement* const table = TableElementOf(*child);
    if (!table || !(work.HasMark(*table, kTableOfColumns) ||
                    (table->Is(kTable) && HasCode(*table, attr::kLRMode, LRMode::kHalfTable)))) {
      continue;
    }
    for (const Where where : {Where::kAbove, Where::kBelow}) {
      const TextBlocks run = BuildNeighbourRun(*child, siblings, where);
      // A half-ruled table may start a run without having been found as columns. Some block of the
      // run must then carry the mark, or the two must be close parts. An empty run fails both
      // tests.
      const bool has_found_table = std::ranges::any_of(run, [&](const TextBlock& block) {
        const CJXQDFLR_StructureElement* const inner = TableElementOf(*block.inner);
        return inner && work.HasMark(*inner, kTableOfColumns);
      });
      if ((has_found_table || AreCloseParts(run)) && CombineStackedBlocks(run, work)) return true;
    }
  }
  return false;
}

// ---- Rules

// As long as the table, and close to it.
bool IsStripBesideTable(const CJXQDFLR_StructureElement& element, const CJXQDFLR_StructureElement& table) {
  const bool is_graphic = element.Is(kFigure) || element.Is(kDecoration) ||
                          (element.Is(kGroup) && HasCode(element, attr::kLRMode, LRMode::kBackground));
  const std::optional<Axis> axis = is_graphic ? ClassifySeparatorShape(element) : std::nullopt;
  if (!axis) return false;
  const CJXQDFLR_Rect box = BoxOf(element), table_box = BoxOf(table);
  const CJXQDFLR_FloatRange along = Across(box, *axis), across = Along(box, *axis);
  const float length = along.Length();
  // A strip may be as thick as a twentieth of its length, within 2 and 6.5. At a length of 60 that
  // is 3, at 20 it is raised to 2, and at 200 it is held at 6.5.
  if (across.Length() > std::clamp(0.05f * length, 2.0f, 6.5f)) return false;
  // The table may reach past each end of the strip by this much: 5 for a length of 60, 10 for 200,
  // and 10.5 at the most.
  const float margin = std::clamp(0.05f * length, 5.0f, 10.5f);
  const CJXQDFLR_FloatRange table_across = Along(table_box, *axis);
  // The strip may be longer than the table. The gap between them may be a tenth of the table's
  // extent in that direction, or 6.5 if that is more, so a table of 300 allows 30.
  return along.Inflated(margin, margin).Contains(Across(table_box, *axis)) &&
         FloatRangeGapBetween(across, table_across).Length() <= std::max(0.1f * table_across.Length(), 6.5f);
}

bool AbsorbTableStrips(CJXQDFLR_StructureElement& parent, ColumnWork& work) {
  const StructureList siblings(Children(parent).begin(), Children(parent).end());
  for (auto child = siblings.begin(); child != siblings.end(); ++child) {
    CJXQDFLR_StructureElement* const table = TableElementOf(**child);
    if (!table || !work.HasMark(*table, kTableOfColumns)) continue;
    if (GetColumnWritingMode(parent) != WritingDirection::kLeftToRight) return false;
    const auto is_strip = [&](const auto* sibling) { return IsStripBesideTable(*sibling, **child); };
    // The reverse search starts just before the table, and base() turns its end back into the
    // first strip. For text, rule, table, rule it yields the first rule, and the run takes in the
    // last three.
    const auto first = std::find_if_not(std::reverse_iterator(child), siblings.rend(), is_strip).base();
    const auto last = std::find_if_not(child + 1, siblings.end(), is_strip);
    if (last - first < 2) return false;
    TextBlocks run;
    // The table's block names the table itself as inner, even where the sibling only wraps it.
    for (auto block = first; block != last; ++block) run.push_back({*block, block == child ? table : *block});
    if (CombineStackedBlocks(run, work)) return true;
  }
  return false;
}

}  // namespace

// Joins one run per visit and asks for another, since the joined table may have a further
// neighbour.
Visit StepCombineNeighbourTables(CJXQDFLR_StructureElement& element, ColumnWork& work) {
  if (!CombineNeighbourTables(element, work)) return Visit::kDescend;
  NoteDecision(element.GetRecognizeContext(), "a table goes on in its neighbour");
  return Visit::kAgain;
}

// A change asks for another visit here too, because the siblings are no longer those that were
// searched.
Visit StepAbsorbTableStrips(CJXQDFLR_StructureElement& element, ColumnWork& work) {
  if (!AbsorbTableStrips(element, work)) return Visit::kDescend;
  NoteDecision(element.GetRecognizeContext(), "rules belong to a table");
  return Visit::kAgain;
}

}  // namespace layout
