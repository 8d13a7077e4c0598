// Groups the graphics of a line that come from one page object.

#include <map>

#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/textrun/marks/mark_runs.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

Element& NewMark(const LineEdit& line, ElementList pieces, StructureType type) {
  return NewLeaf(line.context(), type, std::move(pieces), ContentsKind::kContent,
                 line.element.GetOrientation());
}

}  // namespace

void SplitSharedObjectGroup(const LineEdit& line, const ElementList& pieces, const CJXQDFLR_RangeList& text,
                            StructureList& marks) {
  // Nothing can part the pieces here, so they become one mark, a decoration even if they are all
  // pictures.
  if (text.IsEmpty()) {
    marks.push_back(&NewMark(line, pieces, StructureType::kDecoration));
    return;
  }
  CJXQDFLR_RangeList covered;
  for (const CJXQDFLR_ContentElement* piece : pieces)
    covered.InsertRange(TurnedBox(line, *piece).Horizontal());
  // A gap between pieces stays open only where text reaches into it. Pieces at 10 to 20, 30 to 40
  // and 70 to 80 with text at 45 to 65 give the stretches 10 to 40 and 70 to 80.
  for (int gap = 0; gap < covered.GapCount();) {
    const bool is_occupied = std::ranges::any_of(
        text, [&](const CJXQDFLR_FloatRange& range) { return range.Intersects(covered.GapAt(gap)); });
    is_occupied ? void(++gap) : covered.MergeWithNext(gap);
  }
  // The extra place keeps index 0 valid when no piece has an extent and nothing is covered.
  std::vector<ElementList> stretches(covered.Count() + 1);
  for (CJXQDFLR_ContentElement* piece : pieces) {
    const int stretch = covered.FindContainingRange(TurnedBox(line, *piece).Horizontal());
    // What has no extent goes with the last.
    stretches[stretch < 0 ? std::max(covered.Count() - 1, 0) : stretch].push_back(piece);
  }
  for (ElementList& stretch : stretches) {
    if (stretch.empty()) continue;
    // A single path among the pieces is enough to make the stretch a decoration.
    const bool is_drawn = std::ranges::any_of(stretch, &CJXQDFLR_ContentElement::IsPath);
    marks.push_back(
        &NewMark(line, std::move(stretch), is_drawn ? StructureType::kDecoration : StructureType::kFigure));
  }
}

void RegroupSharedPageObjects(LineEdit& line) {
  std::map<int, ElementList> by_object;
  CJXQDFLR_RangeList text;
  bool has_marks = false;
  for (const Element* child : line.children) {
    const bool is_mark = IsMark(*child);
    has_marks |= is_mark;
    ForEachContentElement(*child, [&](CJXQDFLR_ContentElement& element) {
      if (is_mark) {
        by_object[element.GetPageObjectIndex()].push_back(&element);
      } else {
        text.InsertRange(TurnedBox(line, element).Horizontal());
      }
    });
  }
  if (!has_marks) return;
  // What remains are the objects to regroup: those with a valid index and at least two pieces. The
  // pieces may lie in the same mark, which is then built anew as well.
  std::erase_if(by_object, [](const auto& entry) { return entry.first < 0 || entry.second.size() < 2; });

  StructureList children;
  for (Element* child : line.children) {
    if (IsMark(*child)) {
      ElementList rest;
      for (CJXQDFLR_ContentElement* element : Content(*child)) {
        if (!by_object.contains(element->GetPageObjectIndex())) rest.push_back(element);
      }
      // All pieces of this mark go to new ones, so it is emptied before it is retired. A mark that
      // had no content goes too.
      if (rest.empty()) {
        TakeContentElements(*child);
        Retire(*child);
        continue;
      }
      // Pieces of other objects stay in the old mark, which loses only those that move.
      if (rest.size() < Content(*child).size()) StoreChildren(*child, std::move(rest));
    }
    children.push_back(child);
  }
  // New marks are added in the order of their object index, not of their place, so the line must
  // be sorted afterwards.
  for (const auto& [index, pieces] : by_object) SplitSharedObjectGroup(line, pieces, text, children);
  line.children = std::move(children);
  line.Sort();
}

}  // namespace layout
