/*
 * Rearranges the direct children of a root element that holds detections. Both entry points sort
 * the children into lists and store them again with the artifacts in front. DissolveSingleDiv
 * replaces groups by what they hold and orders the result by the root's orientation.
 * PlaceBibliography gives up as soon as it meets a group, so groups that are to go have to be
 * dissolved before it runs.
 */
#include "layout/processors/detection/step/tree_clean_up.h"

#include <algorithm>

#include "layout/elements/tree/tree_edit.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// A leaf is turned down first, as all_of would hold for its empty list. Figures and decorations
// must be of the listed kinds, while children of other types do not stand in the way.
bool IsGroupOfDetections(const Element& group) {
  constexpr Decoration kFigures[] = {Decoration::kFlowChart, Decoration::kAxisChart, Decoration::kPieChart,
                                     Decoration::kStamp,     Decoration::kQrCode,    Decoration::kFormula,
                                     Decoration::kBarCode};
  return !group.IsLeaf() && std::ranges::all_of(Children(group), [&](const Element* child) {
    const Decoration kind = child->GetAttr(attr::kDecoration);
    if (child->Is(StructureType::kFigure)) return std::ranges::find(kFigures, kind) != std::end(kFigures);
    if (!child->Is(StructureType::kDecoration)) return true;
    return kind == Decoration::kFootNote || kind == Decoration::kBibliography;
  });
}

void AppendAll(StructureList& list, const StructureList& more) {
  list.insert(list.end(), more.begin(), more.end());
}

// ---- References

// From the lowest row up; those that stand side by side from the left.
StructureList OrderBibliographyElements(const StructureList& elements) {
  constexpr float kInRow = 0.9f, kCornerWeight = 0.6f;
  struct Row {
    StructureList elements;
    CJXQDFLR_RangeList extents;
    CJXQDFLR_Rect box;
  };
  const CJXQDFLR_RangeList bands = ProjectBoxes(elements, Axis::Y);
  std::vector<Row> rows(bands.Count());
  StructureList ordered, without_box;
  for (Element* element : elements) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    const auto band = std::ranges::find_if(bands, [&](const CJXQDFLR_FloatRange& each) {
      return FloatRangesOverlapByRatio(each, box.Vertical(), kInRow);
    });
    // An element that fits no band well enough has no row and goes behind all rows, in the order
    // given.
    if (band == bands.end()) {
      without_box.push_back(element);
      continue;
    }
    Row& row = rows[std::ranges::distance(bands.begin(), band)];
    row.elements.push_back(element);
    row.extents.InsertRange(box.Horizontal());
    row.box.Union(box);
  }
  for (Row& row : rows) {
    // As many separate extents as elements means that no two of them share a stretch of the row's
    // width.
    const bool are_side_by_side = row.extents.Count() == static_cast<int>(row.elements.size());
    std::ranges::stable_sort(row.elements, {}, [&](const Element* element) {
      const CJXQDFLR_Rect box = BoxOf(*element);
      if (are_side_by_side) return box.left;
      // Otherwise the key is a weighted distance from the row's upper left corner. With that
      // corner at (0, 100), a box with its own corner at (30, 60) and its centre at (60, 20) gets
      // 0.6 * 50 + 0.4 * 100 = 70.
      const auto distance = [&](float x, float y) { return std::hypot(x - row.box.left, y - row.box.top); };
      return kCornerWeight * distance(box.left, box.top) +
             (1 - kCornerWeight) * distance(box.Center().x, box.Center().y);
    });
    AppendAll(ordered, row.elements);
  }
  AppendAll(ordered, without_box);
  return ordered;
}

}  // namespace

void DissolveSingleDiv(Element& root) {
  StructureList artifacts, kept;
  for (Element* child : TakeChildren(root)) {
    if (child->Is(StructureType::kArtifacts)) {
      artifacts.push_back(child);
    } else if (child->Is(StructureType::kGroup) && IsGroupOfDetections(*child)) {
      // Taken out before the group is retired, so that it holds no children by then.
      AppendAll(kept, TakeChildren(*child));
      Retire(*child);
    } else {
      kept.push_back(child);
    }
  }
  // Sorted before the artifacts are put in front, so those keep their own order.
  SortElementsByOrientation(kept, ReadingFrame(root.GetOrientation()), kHead);
  AppendAll(artifacts, kept);
  root.GetContents().SetStructureChildren(std::move(artifacts), ContentsKind::kComposed);
}

void PlaceBibliography(Element& root) {
  StructureList artifacts, references, others;
  for (Element* child : Children(root)) {
    // Up to here the children were only read, so the tree stays as it was.
    if (child->Is(StructureType::kGroup)) return;
    const bool is_reference = child->Is(StructureType::kDecoration) &&
                              HasCode(*child, attr::kDecoration, Decoration::kBibliography);
    (child->Is(StructureType::kArtifacts) ? artifacts : is_reference ? references : others).push_back(child);
  }
  const CJXQDFLR_Rect box = BoxOf(references);
  if (box.IsInvalid()) return;

  // Above and below are told apart by the diagonal from the lower left to the upper right corner.
  const float slope = box.Height() / box.Width();
  StructureList below;
  for (Element* element : others) {
    // For references from (0, 100) to (400, 300) the slope is 0.5: at x = 200 the limit is y =
    // 200, and a centre at 250 is above. A centre that is NaN fails the comparison and counts as
    // below.
    const CJXQDFLR_Point centre = BoxOf(*element).Center();
    (centre.y >= box.bottom + (centre.x - box.left) * slope ? artifacts : below).push_back(element);
  }
  // By now artifacts also holds what is above the references.
  AppendAll(artifacts, OrderBibliographyElements(references));
  AppendAll(artifacts, below);
  root.GetContents().SetStructureChildren(std::move(artifacts), ContentsKind::kComposed);
}

}  // namespace layout
