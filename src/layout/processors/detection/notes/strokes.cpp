/*
 * Tells strokes from other content in two steps: MayBeStroke looks at the joint box of each page
 * object, and FindFlatStrokes paints what it is given, so that dots and dashes whose cells connect
 * become one component with one box.
 */
#include "layout/processors/detection/notes/strokes.h"

#include <algorithm>
#include <map>

#include "layout/elements/text_element.h"
#include "layout/framework/characters/leader_chars.h"

namespace layout {
namespace {

// Not the asterisk of a note, which is as small as a dot and may stand just below a rule.
bool IsLeaderText(const CJXQDFLR_ContentElement& text) {
  const CJXQ_WideString characters = text.GetText();
  return characters.empty() || IsLeaderChar(characters.front());
}

}  // namespace

std::vector<ObjectPieces> GroupByPageObject(ElementSpan elements) {
  // The ordered map puts the groups in order of object index.
  std::map<int, ObjectPieces> objects;
  for (CJXQDFLR_ContentElement* element : elements) {
    ObjectPieces& pieces = objects[element->GetPageObjectIndex()];
    pieces.elements.push_back(element);
    pieces.box.Union(GetElementBox(*element));
  }
  std::vector<ObjectPieces> groups;
  for (auto& [_, pieces] : objects) groups.push_back(std::move(pieces));
  return groups;
}

bool MayBeStroke(const ObjectPieces& pieces) {
  constexpr float kSteepest = 2, kSteepestText = 1.2f, kHighestText = 2.5f;
  const CJXQDFLR_Rect& box = pieces.box;
  if (!box.IsRuleLike() && !box.IsDotLike()) return false;
  // The small addend keeps a box without width from dividing by zero; such a box comes out far too
  // steep unless its height is next to nothing too.
  const float slope = box.Height() / (box.Width() + 0.0001f);
  return slope <= kSteepest &&
         (!pieces.elements.front()->IsText() ||
          (slope <= kSteepestText && box.Height() <= kHighestText && IsLeaderText(*pieces.elements.front())));
}

std::vector<CJXQDFLR_Rect> FindFlatStrokes(ElementSpan elements, const CJXQDFLR_Rect& page,
                                           CJXQDFLR_BaseAnalyzer& raster) {
  constexpr float kLargest = 0.9f, kHighest = 5.25f, kShortest = 15.75f;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_Rect box = GetElementBox(*element);
    // A box of nearly the page's size would join the strokes on it into one component.
    if (box.IsInvalid() || box.Area() > kLargest * page.Area()) continue;
    raster.MarkCells(raster.CellsUnder(box));
  }
  std::vector<CJXQDFLR_BaseAnalyzer::Component> strokes = raster.FindConnectedComponents(raster.marks);
  // With cells of 2 units, 2 cells of height pass and 3, being 6 units, do not; 8 cells of width
  // pass and 7, being 14, do not.
  std::erase_if(strokes, [&](const CJXQDFLR_BaseAnalyzer::Component& component) {
    const PixelRect stroke = raster.CellsOf(component);
    return static_cast<float>(stroke.height) * raster.scale() >= kHighest ||
           static_cast<float>(stroke.width) * raster.scale() < kShortest;
  });
  return raster.GetComponentBoxes(strokes);
}

}  // namespace layout
