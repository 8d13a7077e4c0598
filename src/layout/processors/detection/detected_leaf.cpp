/*
 * Splits the content of a leaf into loose elements, with text cut into characters, and later
 * writes the filled regions back as children. The public lists of loose elements and regions are
 * the shared state: rules move elements between them after construction, and WriteTree empties
 * both once it has built the children. Without a filled region the tree is left alone.
 */
#include "layout/processors/detection/detected_leaf.h"

#include <algorithm>

#include "layout/elements/text/text_cuts.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// How the regions of a leaf follow each other.
constexpr Decoration kOrder[] = {
    Decoration::kStamp,        Decoration::kQrCode,   Decoration::kBarCode, Decoration::kFootNote,
    Decoration::kBibliography, Decoration::kFormula,  Decoration::kFigure,  Decoration::kFlowChart,
    Decoration::kAxisChart,    Decoration::kPieChart,
};

// A kind that is missing from kOrder gets 10, one past the last index, and so sorts behind the
// listed ones.
int PlaceOf(Decoration kind) {
  if (kind == Decoration::kChemFormula) kind = Decoration::kFormula;  // both as they were found
  return static_cast<int>(std::ranges::find(kOrder, kind) - std::begin(kOrder));
}

ElementList Joined(ElementList elements) {
  // Rules add characters in their own order, so sorting has to bring the pieces of one text
  // together before they are joined.
  SortInPaintingOrder(elements);
  JoinPieces(elements);
  return elements;
}

}  // namespace

DetectedLeaf::DetectedLeaf(Element& leaf) : leaf_(&leaf) {
  for (CJXQDFLR_ContentElement* element : Content(leaf)) {
    if (CJXQDFLR_TextElement* text = AsTextElement(element)) {
      AppendElements(loose, CutIntoCharacters(*text));
    } else {
      loose.push_back(element);
    }
  }
}

Edition DetectedLeaf::edition() const { return leaf_->GetVersion(); }

bool DetectedLeaf::WriteTree() {
  std::erase_if(regions, [](const DetectedRegion& region) { return region.elements.empty(); });
  if (regions.empty()) return false;
  CJXQDFLR_RecognizeContext& context = leaf_->GetRecognizeContext();
  // The sort is stable, so regions of one kind keep the order in which they were added.
  std::ranges::stable_sort(regions, {}, [](const DetectedRegion& region) { return PlaceOf(region.kind); });
  StructureList children;
  for (DetectedRegion& region : regions) {
    const bool is_note = region.kind == Decoration::kFootNote || region.kind == Decoration::kBibliography;
    Element& element = NewLeaf(context, is_note ? StructureType::kDecoration : StructureType::kFigure,
                               Joined(std::move(region.elements)));
    element.SetAttr(attr::kDecoration, region.kind);
    MarkDetected(element);
    children.push_back(&element);
  }
  if (!loose.empty()) children.push_back(&NewLeaf(context, StructureType::kGroup, Joined(std::move(loose))));
  // The leaf gives up its content after the new leaves have been built, and the children then take
  // its place.
  TakeContentElements(*leaf_);
  leaf_->GetContents().SetStructureChildren(std::move(children), ContentsKind::kComposed);
  loose.clear();
  regions.clear();
  return true;
}

}  // namespace layout
