/*
 * Pushes down what stands below a text when it grows, and lets it come back when the text shrinks.
 * MakeRoomBelow gathers the neighbours, turns them into the text's upright frame and takes earlier
 * pushes off; PushDown then works out the whole distance for each, and Push moves it by the
 * difference. pushed_ keeps the growth and these distances for each text, by keys that have to
 * stay the same between calls. Each move is also noted in the text's own list, from which
 * RepeatPushes can play it back or forth.
 */
#include "editors/section/controller/room_below.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "editors/section/controller/page_items.h"
#include "editors/section/controller/section_controller.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_object.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"

using Controller = CJXQPDF_PageSectionEditCtrl;

namespace editors {
namespace {

// Pushes the neighbours, which are sorted from top to bottom. Wider gaps than `least_gap` shrink to that.
std::vector<float> PushSorted(const CJXQ_FloatRect& text, float growth,
                              std::span<const CJXQ_FloatRect> neighbours, std::span<const size_t> order,
                              float least_gap) {
  constexpr float kSharedWidth = 1;  // neighbouring columns may touch
  std::vector<float> distances(neighbours.size());
  // What is left of the growth is handed downwards, and gaps above least_gap use it up. With
  // growth 30, bottom 100, a neighbour's top at 80 and least gap 12, the gap of 20 gives 8, and
  // the neighbour moves by 22.
  float push = growth, left = text.left, right = text.right, bottom = text.bottom;
  for (const size_t i : order) {
    const CJXQ_FloatRect& next = neighbours[i];
    // A narrow neighbour needs to share only half its width: one 0.4 wide counts from 0.2. A line
    // without width inside the strip shares 0, which is not less than 0, so it moves too.
    if (std::min(next.right, right) - std::max(next.left, left) < std::min(kSharedWidth, next.Width() / 2))
      continue;
    push -= std::max(bottom - next.top - least_gap, 0.0f);
    // Once the gaps have taken up the growth, everything further down stays at 0. This relies on
    // the order from top to bottom. A growth of zero or less ends here at the first neighbour that
    // counts.
    if (push <= 0) break;
    distances[i] = push;
    // What follows a wide table or picture has to make room for all of that.
    left = std::min(left, next.left);
    right = std::max(right, next.right);
    bottom = std::min(bottom, next.bottom);
  }
  return distances;
}

}  // namespace

// A neighbour counts as below if its middle is under the text's bottom and its top is not above
// `highest`. For a text from 100 to 140 that is 106; for a low one from 100 to 108 it is the
// middle, 104.
PushedDown PushDown(const CJXQ_FloatRect& text, float growth, std::span<const CJXQ_FloatRect> neighbours,
                    float floor) {
  constexpr float kOverlap = 6;  // of lines that are set tightly
  std::vector<size_t> below;
  for (size_t i = 0; i < neighbours.size(); ++i) {
    const CJXQ_FloatRect& next = neighbours[i];
    const float highest = std::min(text.bottom + kOverlap, text.Center().y);
    if (next.top <= highest && next.Center().y < text.bottom) below.push_back(i);
  }
  std::ranges::sort(below, std::greater(), [&](size_t i) { return neighbours[i].top; });

  PushedDown pushed{.distances = std::vector<float>(neighbours.size())};
  // Tries wide gaps first and squeezes them only if something would sink below the floor. Unmoved
  // neighbours do not count as sinking, even if they already stand lower.
  for (const float least_gap : {12.0f, 6.0f, 2.0f}) {
    pushed.distances = PushSorted(text, growth, neighbours, below, least_gap);
    float missing = 0;
    for (const size_t i : below) {
      if (pushed.distances[i] > 0)
        missing = std::max(missing, floor - (neighbours[i].bottom - pushed.distances[i]));
    }
    pushed.has_room = missing <= 0;
    if (pushed.has_room) return pushed;
    // With floor 36, a neighbour whose bottom goes from 40 to 30 misses 6, so all distances shrink
    // by 6 and its 10 becomes 4. Only the cut of the last round is returned, with has_room false.
    for (float& distance : pushed.distances) distance = std::max(distance - missing, 0.0f);
  }
  return pushed;
}

// A clip that holds the object both before and after the move, such as one for the whole page,
// stays in place. One that cuts the object, or would after the move, goes along, or other parts of
// it would show. The painted box has to be read before the object is transformed.
void MoveObject(CJXQPDF_PageObject& object, CJXQ_PointF by) {
  const CJXQ_Matrix move{1, 0, 0, 1, by.x, by.y};
  if (!object.IsShading() && !object.clip_path.IsNull()) {
    const CJXQ_FloatRect clip = object.clip_path.GetClipBox(), old_box = object.GetPaintedBox();
    const bool cuts = !object.clip_path->text_groups.empty() || !clip.ContainsRect(old_box) ||
                      !clip.ContainsRect(move.TransformRect(old_box));
    if (cuts) object.clip_path.Transform(move);
  }
  object.Transform(move);
}

// The result is ordered by address, not by reading order, and holds each object once. Push relies
// on that, as a shared decoration would otherwise move twice.
std::vector<CJXQPDF_PageObject*> ObjectsOf(const TextBoxBlock& block) {
  std::vector<CJXQPDF_PageObject*> objects;
  for (const TextBoxLine& line : block.lines) {
    for (const auto& text : line.objects) {
      if (text->object) objects.push_back(text->object);
    }
    for (const MergePathRect& decoration : line.decorations) {
      if (decoration.path) objects.push_back(decoration.path);
    }
  }
  std::ranges::sort(objects);  // lines may share a decoration
  objects.erase(std::ranges::unique(objects).begin(), objects.end());
  return objects;
}

// `by` is a way on the page, but the record is kept upright, so the way is turned first. Only the
// turning part of the matrix is used, since a way has no position. Each text uses its own angle,
// the box and its lines that of the first text.
void MoveRecord(TextBoxBlock& block, const CJXQPDF_PageObjects& page, CJXQ_PointF by) {
  const auto upright = [&](float degrees) {
    const CJXQ_Matrix turn = MakeRectCenterRotationMatrix(page.GetBBox(), degrees, /*reverse=*/true);
    return CJXQ_PointF{turn.a * by.x + turn.c * by.y, turn.b * by.x + turn.d * by.y};
  };
  const auto move = [](CJXQ_FloatRect& rect, CJXQ_PointF way) { rect.Translate(way.x, way.y); };
  const CJXQ_PointF along = upright(AngleOfBox(block));
  move(block.rect, along);
  for (TextBoxLine& line : block.lines) {
    move(line.rect, along);
    move(line.ink_rect, along);
    for (MergePathRect& decoration : line.decorations) move(decoration.rect, along);
    for (const auto& text : line.objects) {
      const CJXQ_PointF way = upright(text->angle);
      move(text->box, way);
      move(text->ink_box, way);
      text->upright_matrix.e += way.x;
      text->upright_matrix.f += way.y;
      for (CJXQ_PointF& origin : text->char_origins) origin = origin + way;
    }
  }
}

}  // namespace editors

// All that can move on a text's page: other texts, and objects that belong to none.
struct Controller::Neighbour {
  const void* key;  // see PushedBy
  Rect on_page;
  TextBoxBlock* box = nullptr;
  Section* section = nullptr;
  CJXQPDF_PageObject* object = nullptr;

  bool IsText() const { return !object; }
};

// The text must be on a page. Sections come first, then recognised boxes, then objects that belong
// to no text.
std::vector<Controller::Neighbour> Controller::NeighboursOf(const Section& text) {
  const CJXQPDF_Page& page = *text.GetPDFPage();
  std::set<const CJXQPDF_PageObject*> on_page, in_texts;
  for (const auto& object : page.GetObjects()) on_page.insert(object.get());
  const auto key_of = [](const TextBoxBlock& box) -> const void* {
    return box.lines.empty() || box.lines[0].objects.empty() ? nullptr : box.lines[0].objects[0]->object;
  };
  std::vector<Neighbour> neighbours;
  for (Section* const section : GetSections(text.GetPageView())) {
    // Noted before sections are skipped, so that the objects of this text or of a deleted section
    // do not turn up below as loose ones.
    for (const CJXQPDF_PageObject* const object : section->GetLoan().GetAll()) in_texts.insert(object);
    if (section == &text || section->IsDeleted() || section->GetAnnot()) continue;
    const void* const key = key_of(section->GetOpenedFrom());
    neighbours.push_back(
        {.key = key ? key : section, .on_page = section->GetTurnedBox().OnPage(), .section = section});
  }
  if (std::vector<TextBoxBlock>* const boxes = GetTextBoxes(text.GetPageView())) {
    for (TextBoxBlock& box : *boxes) {
      const std::vector<CJXQPDF_PageObject*> objects = editors::ObjectsOf(box);
      in_texts.insert(objects.begin(), objects.end());
      // A box with an object that is not directly in the page's list is left out, because it
      // cannot be moved on its own.
      const bool is_in_form = !std::ranges::all_of(
          objects, [&](const CJXQPDF_PageObject* object) { return on_page.contains(object); });
      if (is_in_form || !key_of(box)) continue;
      const editors::TurnedBox turned(box.rect, editors::AngleOfBox(box), page);
      neighbours.push_back({.key = key_of(box), .on_page = turned.OnPage(), .box = &box});
    }
  }
  for (const auto& object : page.GetObjects()) {
    if (in_texts.contains(object.get())) continue;
    // Only what the clip lets through counts, so a large picture that is mostly cut off does not
    // push or block with its hidden part.
    Rect shown = object->GetPaintedBox();
    if (!object->clip_path.IsNull()) shown.Intersect(object->clip_path.GetClipBox());
    neighbours.push_back({.key = object.get(), .on_page = shown, .object = object.get()});
  }
  return neighbours;
}

// Moves down along the text's own upright axis: (c, d) is its upward direction on the page.
// Without a turn that is (0, 1), so a distance of 8 gives (0, -8), and a negative distance moves
// back up.
void Controller::Push(const Neighbour& neighbour, const Section& text, float distance) {
  const CJXQ_Matrix turn = text.GetTurnedBox().ToPage();
  const Point by = Point{turn.c, turn.d} * -distance;
  if (neighbour.section) {
    neighbour.section->MoveBy(by);
  } else if (neighbour.object) {
    editors::MoveObject(*neighbour.object, by);
  } else {
    for (CJXQPDF_PageObject* const object : editors::ObjectsOf(*neighbour.box))
      editors::MoveObject(*object, by);
    editors::MoveRecord(*neighbour.box, *text.GetPDFPage(), by);
  }
}

void Controller::MakeRoomBelow(Section& text) {
  const CJXQPDF_Page* const page = text.GetPDFPage();
  if (!page || text.GetAnnot() || text.IsComposing() || !text.GetPushes()) return;
  const float growth = text.GetOutgrowth();
  PushedBy& pushed = pushed_[text.GetId()];
  const float old_growth = std::exchange(pushed.growth, growth);
  if (growth == old_growth) return;

  const CJXQ_Matrix from_page = text.GetTurnedBox().FromPage();
  const Rect paper = from_page.TransformRect(page->GetBBox());
  const Rect content = text.GetContentRect(), plate = text.GetEdit().GetPlateRect();
  const std::vector<Neighbour> neighbours = NeighboursOf(text);
  std::vector<Rect> rects;  // where they would be without this text
  float lowest_text = plate.bottom;
  for (const Neighbour& neighbour : neighbours) {
    Rect rect = from_page.TransformRect(neighbour.on_page);
    // Takes the earlier push off, so that each call starts from the original layout and pushes do
    // not add up. A neighbour seen for the first time has 0.
    rect.Translate(0, pushed.distances[neighbour.key]);
    rects.push_back(rect);
    if (neighbour.IsText() && rect.bottom > paper.bottom) lowest_text = std::min(lowest_text, rect.bottom);
  }
  constexpr float kLeastMargin = 36;
  // The floor lies 36 above the paper's edge, or lower if a text already stands lower: with the
  // edge at 0, a lowest text at 50 gives 36, one at 20 gives 20.
  const editors::PushedDown down =
      editors::PushDown({content.left, content.right, plate.bottom, plate.top}, growth, rects,
                        std::min(lowest_text, paper.bottom + kLeastMargin));

  bool has_moved = false;
  for (size_t i = 0; i < neighbours.size(); ++i) {
    constexpr float kSteps = 64;  // of a unit: such sums are exact, and all comes back to where it was
    const float distance = std::round(down.distances[i] * kSteps) / kSteps;
    // The stored distance is the whole push, the way only the change: from 12 to 20 the neighbour
    // moves by 8, and from 20 to 5 by -15.
    const float way = distance - std::exchange(pushed.distances[neighbours[i].key], distance);
    if (way == 0) continue;
    has_moved = true;
    Push(neighbours[i], text, way);
    text.GetPushes()->push_back({neighbours[i].key, way});
  }
  if (has_moved) RepaintPageArea(text.GetPageView(), {}, 0);
  if (growth > old_growth && (!down.has_room || content.bottom < paper.bottom))
    environment_.GetHost().HostTextLacksRoom(text.GetPageView()->PageViewGetPageIndex());
}

// Replays noted moves without noting them again. The growth is taken over even when there are
// none, so that the next MakeRoomBelow sees no change and does not push a second time. Neighbours
// that are no longer found are passed over.
void Controller::RepeatPushes(Section& text, const editors::Pushes& pushes, bool back) {
  PushedBy& pushed = pushed_[text.GetId()];
  pushed.growth = text.GetOutgrowth();
  if (pushes.empty()) return;
  const std::vector<Neighbour> neighbours = NeighboursOf(text);
  for (const editors::Push& push : pushes) {
    const auto neighbour = std::ranges::find(neighbours, push.key, &Neighbour::key);
    if (neighbour == neighbours.end()) continue;
    const float way = back ? -push.distance : push.distance;
    Push(*neighbour, text, way);
    pushed.distances[push.key] += way;
  }
}
