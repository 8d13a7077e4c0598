/*
 * Rebuilds a line in which some children are already tagged as formulas. The children are sorted
 * into formulas, annotations and others. Then either everything but the annotations becomes one
 * formula, or the formulas are consolidated with their surroundings and split into runs of formula
 * and text. Both ways end in MakeElement, which turns loose content into new leaves. The line is
 * replaced only at the end, after its new children have been sorted along it.
 */
#include "layout/textrun/formulas/formula_preprocessing_organizer.h"

#include "layout/elements/tree/tree_edit.h"
#include "layout/textrun/formulas/formula_candidates.h"
#include "layout/textrun/formulas/formula_runs.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// Oblique lines and vertical writing are left out.
bool IsHorizontallyWritten(BlockOrientation orientation) {
  return orientation.GetRotation() != BlockRotation::kOblique &&
         (orientation.GetWritingDirection() == WritingDirection::kLeftToRight ||
          orientation.GetWritingDirection() == WritingDirection::kRightToLeft);
}

// Takes the content out of all of them.
ElementList TakeContentOf(const StructureList& elements) {
  ElementList content;
  for (Element* element : elements) {
    const ElementList own = DetachContentElementsDeep(*element);
    content.insert(content.end(), own.begin(), own.end());
    // An element is retired only after its content has been detached, since that content lives on
    // in a new leaf.
    Retire(*element);
  }
  return content;
}

// Text is put into the order of the line before its pieces are joined. A formula keeps the order
// of painting and is marked as detected.
Element& MakeElement(const LineEdit& line, const FormulaCandidates& candidates, FormulaRun run) {
  const BlockOrientation orientation = candidates.frame.orientation();
  if (!run.is_formula) {
    SortElementsByOrientation(run.elements, candidates.frame, kLineStart);
    JoinPieces(run.elements);
    return NewLeaf(line.context(), StructureType::kSpan, std::move(run.elements), ContentsKind::kTextRun,
                   orientation);
  }
  SortInPaintingOrder(run.elements);
  JoinPieces(run.elements);
  Element& formula = NewLeaf(line.context(), StructureType::kFormula, std::move(run.elements),
                             ContentsKind::kContent, orientation);
  MarkDetected(formula);
  return formula;
}

}  // namespace

void CJXQDFLR_TextRun_PreprocessingFormulaOrganizer::Process(LineEdit& line) {
  const BlockOrientation orientation = line.element.GetOrientation();
  if (!IsHorizontallyWritten(orientation)) return;
  // The rotation stays, but the line is read from left to right even if it was written the other
  // way, as formulas are.
  const BlockOrientation left_to_right(orientation.GetRotation(), WritingDirection::kLeftToRight);
  FormulaCandidates candidates{.frame = ReadingFrame(left_to_right)};
  StructureList children;
  for (Element* child : line.children) {
    // A link over a formula stays a link.
    (child->Is(StructureType::kFormula)      ? candidates.formulas
     : child->Is(StructureType::kAnnotation) ? children
                                             : candidates.others)
        .push_back(child);
  }
  if (candidates.formulas.empty()) return;

  // The content of the formulas is put before that of the others. This does no harm, as
  // MakeElement sorts it again.
  if (IsOneFormula(candidates)) {
    ElementList content = TakeContentOf(candidates.formulas);
    const ElementList others = TakeContentOf(candidates.others);
    content.insert(content.end(), others.begin(), others.end());
    children.push_back(&MakeElement(line, candidates, {std::move(content), /*is_formula=*/true}));
  } else {
    ConsolidateFormulas(candidates);
    children.insert(children.end(), candidates.others.begin(), candidates.others.end());
    const CJXQDFLR_RecognizeOptions& options = line.context().options;
    for (Element* formula : candidates.formulas) {
      ElementList content = TakeContentOf({formula});
      // Consolidation may leave a formula with no content, and then no element is made for it.
      if (content.empty()) continue;
      // With either option the formula stays whole, and no text is split off.
      if (options.reduced_analysis || options.restore_charts) {
        children.push_back(&MakeElement(line, candidates, {std::move(content), /*is_formula=*/true}));
        continue;
      }
      for (FormulaRun& run : BuildCandidateRuns(std::move(content), candidates.frame))
        children.push_back(&MakeElement(line, candidates, std::move(run)));
    }
  }
  // So far the children are grouped by kind, with annotations first, so their order in the line
  // has to be restored.
  candidates.Sort(children);
  line.children = std::move(children);
  ApplyBlockOrientation(line.element, left_to_right);
}

}  // namespace layout
