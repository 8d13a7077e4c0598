// Boxes with text that lines or arrows join, as in flow charts and organisation charts: a generator of
// drawn_kinds.h.

#include <map>

#include "layout/basics/box_grid.h"
#include "layout/elements/path_element.h"
#include "layout/generators/diagrams/drawn_kinds.h"
#include "layout/generators/layer_plan.h"
#include "pdf/page/path_object.h"

namespace layout {
namespace {

using Boxes = std::vector<CJXQDFLR_Rect>;

constexpr float kEdge = 1;        // what is drawn at an edge lies this close to it
constexpr float kNearly = 0.85f;  // of a text that is too long for its box

bool EnclosesArea(const CJXQDFLR_PathElement& path) {
  if (path.IsFilledPath()) return true;
  const auto points = path.GetPathObject().path.GetPoints();
  return std::ranges::any_of(points, &CJXQ_PathPoint::close) ||
         (points.size() > 3 && points.front().x == points.back().x && points.front().y == points.back().y);
}

// Outlines and grounds with text in them.
Boxes FindBoxesOfText(ElementSpan elements) {
  std::map<int, CJXQDFLR_Rect> outlines;  // by page object: an outline may have been taken apart
  Boxes texts;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_PathElement* const path = AsPathElement(element);
    if (path && EnclosesArea(*path)) outlines[path->GetPageObjectIndex()].Union(BoxOf(*path));
    if (element->IsText()) texts.push_back(BoxOf(*element));
  }
  Boxes boxes;
  const BoxGrid grid(texts);
  for (const auto& [object, outline] : outlines) {
    const auto holds = [&](int text) { return outline.NearlyContains(texts[text], kNearly); };
    if (std::ranges::any_of(grid.Meeting(outline), holds)) boxes.push_back(outline);
  }
  return boxes;
}

// The boxes that are in no other. One that is drawn twice, as with a shadow, counts once. Nothing when others
// are not `distance` apart, as the cells of a table.
Boxes OutermostBoxes(const Boxes& boxes, float distance) {
  constexpr float kSame = 0.65f;
  Boxes outermost;
  const BoxGrid grid(boxes);
  for (int i = 0; i < grid.Count(); ++i) {
    CJXQDFLR_Rect box = boxes[i];
    bool counts = true;
    for (const int other : grid.Meeting(boxes[i].Inflated(distance, distance))) {
      const CJXQDFLR_Rect common = boxes[i].Intersection(boxes[other]);
      if (other == i) continue;
      if (common.HasArea() && common.Area() > kSame * std::max(boxes[i].Area(), boxes[other].Area())) {
        box.Union(boxes[other]);
        counts &= i < other;
      } else if (boxes[other].Contains(boxes[i])) {
        counts = false;
      } else if (!boxes[i].Contains(boxes[other])) {
        return {};
      }
    }
    if (counts) outermost.push_back(box);
  }
  return outermost;
}

// The strokes and arrow heads between the boxes.
Boxes PiecesOf(ElementSpan lines) {
  Boxes pieces;
  for (const CJXQDFLR_ContentElement* element : lines) {
    const CJXQDFLR_PathElement* const path = AsPathElement(element);
    if (!path || path->IsFilledPath()) {
      if (path) pieces.push_back(BoxOf(*path));
      continue;
    }
    const CJXQDFLR_IntRange segments = path->GetSegmentRange();
    for (int i = segments.begin; i < segments.end; ++i) pieces.push_back(path->GetSegmentRect(i));
  }
  return pieces;
}

// A line of a diagram ends at a box. The rules of a table run along the edges of boxes, or through them.
bool EndsAt(const CJXQDFLR_Rect& piece, const CJXQDFLR_Rect& box, float reach) {
  constexpr float kMost = 0.5f;
  const CJXQDFLR_Rect common = box.Inflated(reach, reach).Intersection(piece);
  return common.Width() < kMost * box.Width() && common.Height() < kMost * box.Height() &&
         !box.Inflated(-reach, -reach).Meets(piece);
}

// One gets from each box to all others along the pieces, and no piece lies apart.
bool AreJoined(const Boxes& boxes, const Boxes& pieces, float reach) {
  Boxes all = boxes;
  all.insert(all.end(), pieces.begin(), pieces.end());
  const BoxGrid grid(all);
  std::vector<bool> is_reached(all.size());
  std::vector<size_t> open{0};
  is_reached[0] = true;
  while (!open.empty()) {
    const size_t from = open.back();
    open.pop_back();
    for (const int to : grid.Meeting(all[from].Inflated(reach, reach))) {
      const bool is_box = from < boxes.size(), leads_to_box = static_cast<size_t>(to) < boxes.size();
      if (is_box != leads_to_box && !EndsAt(all[is_box ? to : from], all[is_box ? from : to], reach))
        return false;
      if (is_reached[to]) continue;
      is_reached[to] = true;
      open.push_back(to);
    }
  }
  return std::ranges::count(is_reached, false) == 0;
}

// Between the boxes there may be short labels, such as "yes" and "no".
bool AreLabels(ElementSpan between, const CJXQDFLR_Rect& drawing, size_t boxes) {
  size_t texts = 0;
  for (const CJXQDFLR_ContentElement* element : between) {
    if (element->IsPath()) continue;
    if (!element->IsText() || !drawing.Contains(BoxOf(*element))) return false;
    ++texts;
  }
  return texts <= 2 * boxes;
}

}  // namespace

bool CJXQDFLR_JoinedBoxesGenerator::Run(Attempt& attempt) {
  constexpr float kApart = 0.5f, kReach = 0.2f;  // in type sizes
  const float type_size = attempt.recipe.canvas->grid.cell;
  const Boxes boxes = OutermostBoxes(FindBoxesOfText(attempt.elements()), kApart * type_size);
  if (boxes.size() < 2) return false;

  std::vector<ElementList> contents(boxes.size());
  ElementList between;
  for (CJXQDFLR_ContentElement* element : attempt.elements()) {
    const auto holds = [&](const CJXQDFLR_Rect& box) {
      return element->IsText() ? box.NearlyContains(BoxOf(*element), kNearly)
                               : box.Inflated(kEdge, kEdge).Contains(BoxOf(*element));
    };
    const auto box = std::ranges::find_if(boxes, holds);
    (box == boxes.end() ? between : contents[box - boxes.begin()]).push_back(element);
  }
  const Boxes pieces = PiecesOf(between);
  CJXQDFLR_Rect drawing;
  for (const Boxes* part : {&boxes, &pieces}) {
    for (const CJXQDFLR_Rect& box : *part) drawing.Union(box);
  }
  if (!AreLabels(between, drawing, boxes.size()) || !AreJoined(boxes, pieces, kReach * type_size))
    return false;

  LayerPlan plan(attempt);
  for (const ElementList& content : contents) plan.Add(content);
  plan.Add(between);
  if (!plan.Apply(LayerOrder::kAsAdded)) return false;
  attempt.recipe.type = StructureType::kFlowDiagram;
  return true;
}

}  // namespace layout
