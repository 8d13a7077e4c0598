/*
 * A table of passes is run over the result tree, one after the other, in steps that can be
 * interrupted. The cursor holds the pass under way and the walk its place in the tree, so each
 * call goes on where the last one stopped. What passes find out is kept in the shared work: marks
 * last until the end, the rest for one pass only.
 */
#include "layout/processors/columns/column_processor.h"

#include "layout/columnsplit/context/column_context.h"
#include "layout/elements/tree/check_tree.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {
namespace {

struct ColumnPass {
  std::string_view name;
  Visit (*visit)(CJXQDFLR_StructureElement&, ColumnWork&);
  Editions editions = kBothEditions;
};

// The order counts. Clearing comes last because the two passes before it still ask for the noted
// directions.
constexpr ColumnPass kColumnPasses[] = {
    {"build column sets", StepBuildColumnSets},
    {"merge nested column sets", StepMergeNestedColumnSets},
    {"flatten row stacks", StepFlattenRowStacks},
    {"join continued sections", StepJoinContinuedSections},
    {"verify column sets", StepVerifyColumnSets},
    {"mark separator columns", StepMarkSeparatorColumns},
    {"find column tables", StepFindColumnTables, kFullOnly},
    {"read labels with their texts", StepReadLabelsWithTheirTexts},
    {"combine neighbour tables", StepCombineNeighbourTables, kFullOnly},
    {"absorb table strips", StepAbsorbTableStrips, kFullOnly},
    {"rebuild column tables", StepRebuildColumnTables, kFullOnly},
    {"demote nested column sets", StepDemoteNestedColumnSets, kFullOnly},
    {"order columns", StepOrderColumns},
    {"turn over upside-down groups", StepTurnOverUpsideDownGroups},
    {"clear work attributes", StepClearWorkAttributes},
};

}  // namespace

Visit StepDemoteNestedColumnSets(CJXQDFLR_StructureElement& element, ColumnWork& work) {
  const CJXQDFLR_RecognizeOptions& options = element.GetRecognizeContext().options;
  if (!options.reduced_analysis && !options.cut_single_lines) return Visit::kSkip;
  const auto bounds_columns = [](const CJXQDFLR_StructureElement& above) {
    return above.Is(StructureType::kColumnSet) || above.Is(StructureType::kTable) ||
           above.Is(StructureType::kFrame);
  };
  // Sets are only collected here. VisitNext changes their types after the walk, so each is judged
  // while those above it are still sets.
  if (element.Is(StructureType::kColumnSet) && FindAncestorIf(element, bounds_columns))
    work.false_sets.push_back(&element);
  return Visit::kDescend;
}

Visit StepClearWorkAttributes(CJXQDFLR_StructureElement& element, ColumnWork&) {
  // The writing mode tells whether there is a column context to remove, so it is asked for before
  // it is forgotten.
  if (element.HasAttr(attr::kColumnWritingMode)) ColumnSplit::RemoveColumnContext(element);
  ForgetColumnWritingMode(element);
  element.RemoveAttr(attr::kColumnBlockType);
  if (element.Is(StructureType::kTable) && HasCode(element, attr::kDecoration, Decoration::kColumnTable))
    element.RemoveAttr(attr::kDecoration);
  return Visit::kDescend;
}

Status CJXQDFLR_ColumnProcessor::Run(IJXQDFLR_CallBack* callback) {
  if (!context().result_root) return kFinished;
  return RunStages(state_->cursor, {[&] { return VisitNext(); }}, callback);
}

// The cursor's item is the pass under way.
StageResult CJXQDFLR_ColumnProcessor::VisitNext() {
  // A reference, so that counting up is kept for the next call. In the lite edition, 7 follows 5,
  // and 12 follows 7.
  size_t& pass = state_->cursor.item;
  while (pass < std::size(kColumnPasses) && !kColumnPasses[pass].editions[context().edition()]) ++pass;
  if (pass == std::size(kColumnPasses)) return kDone;

  ColumnWork& work = state_->work;
  const auto visit = [&](CJXQDFLR_StructureElement& element) {
    // Passes can count on at least one child.
    return Children(element).empty() ? Visit::kSkip : kColumnPasses[pass].visit(element, work);
  };
  // The pass number is unchanged here, so the next call continues the same walk.
  if (work.walk.Next(*context().result_root, visit) == kMore) return kMore;

  for (CJXQDFLR_StructureElement* set : work.false_sets) set->SetType(StructureType::kGroup);
  work.false_sets.clear();
  work.main_parts.clear();
  work.ratings = {};
  AssertSoundTree(context().result_root, kColumnPasses[pass].name);
  ++pass;
  // This holds after the last pass too; the next call then finds the end of the table.
  return kMore;
}

}  // namespace layout
