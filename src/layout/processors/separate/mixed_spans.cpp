/*
 * Cuts the children of a row into pieces that hold either text or one graphic, and later settles
 * what single graphics in finished lines stand for. Cutting works on a child before it has a line;
 * the two later steps walk the leaves of the lines and change pieces in place.
 */
#include "layout/processors/separate/mixed_spans.h"

#include "layout/elements/element_factory.h"
#include "layout/elements/region_elements.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/framework/verdicts.h"

namespace layout {
namespace {

StructureType TypeOfGraphic(const CJXQDFLR_ContentElement& element) {
  switch (element.GetKind()) {
    case ElementKind::kImage:
      return StructureType::kFigure;
    case ElementKind::kFormula:
    case ElementKind::kChemFormula:
      return StructureType::kFormula;
    case ElementKind::kAnnotation:
      return StructureType::kAnnotation;
    default:
      return StructureType::kDecoration;
  }
}

// The first element is enough to go by: a piece with more than one element holds only text.
StructureType TypeOfPiece(const ElementList& piece) {
  return piece.front()->IsText() ? StructureType::kSpan : TypeOfGraphic(*piece.front());
}

template <class Visit>
void ForEachPiece(const StructureList& lines, Visit visit) {
  for (const CJXQDFLR_StructureElement* line : lines) {
    for (CJXQDFLR_StructureElement* piece : MainChildren(*line)) {
      if (piece->IsLeaf()) visit(*piece);
    }
  }
}

}  // namespace

StructureList SplitMixedChild(CJXQDFLR_StructureElement& child) {
  if (!child.IsLeaf() || Content(child).empty()) return {&child};
  // Two neighbours stay together only if both are text, so text, text, image, image, text gives
  // four pieces.
  const auto parts_them = [](const auto* a, const auto* b) { return !a->IsText() || !b->IsText(); };
  const std::vector<ElementList> groups = SplitWhere(Content(child), parts_them);
  if (groups.size() == 1) {
    // An uncut graphic takes the type of its kind on the spot; uncut text keeps the type that the
    // child came with.
    if (!groups[0][0]->IsText()) child.SetType(TypeOfPiece(groups[0]));
    return {&child};
  }

  StructureList pieces;
  for (const ElementList& group : groups) {
    CJXQDFLR_StructureElement& piece = NewLeaf(child.GetRecognizeContext(), TypeOfPiece(group), group,
                                               ContentsKind::kTextRun, child.GetOrientation());
    piece.SetAttr(attr::kRowColSpan, child.GetAttr(attr::kRowColSpan));
    pieces.push_back(&piece);
  }
  Retire(child);
  return pieces;
}

void MarkGraphicSpans(const StructureList& lines) {
  ForEachPiece(lines, [](CJXQDFLR_StructureElement& piece) {
    const ElementSpan content = Content(piece);
    if (content.size() != 1 || !HasPathOrImageParts(*content[0])) return;
    piece.SetType(StructureType::kActualText);
    piece.GetPartList() = *content[0]->FindPartList();
  });
}

void UnwrapFormulas(const StructureList& lines) {
  ForEachPiece(lines, [](CJXQDFLR_StructureElement& piece) {
    const ElementSpan content = Content(piece);
    if (!piece.Is(StructureType::kFormula) || content.size() != 1) return;
    CJXQDFLR_AIContentElement* const formula = AsAIContentElement(content[0]);
    if (!formula) return;
    // The children are moved out before the formula is retired, and the piece holds them from then
    // on.
    piece.GetContents().SetChildren(formula->TakeChildren(), ContentsKind::kContent, piece.GetOrientation());
    Retire(*formula);
  });
}

}  // namespace layout
