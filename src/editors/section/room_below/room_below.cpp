/*
 * Applies the distances found for a growing text to the objects on the page, and remembers them by
 * key. GetSurroundings first undoes the earlier moves in its copies of the boxes, so distances are
 * counted from the first layout and not from the last one. Move then carries out only the
 * difference to what has been done already, and records it as pushes. Repeat plays such pushes
 * forwards or backwards and keeps the remembered distances in step.
 */
#include "editors/section/room_below/room_below.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "editors/section/room_below/neighbours.h"
#include "editors/section/room_below/push_down.h"
#include "editors/section/room_below/surroundings.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/path_object.h"

namespace editors {
namespace {

// Moves the lower end of an upright picture, whose box is that in the axes of a text.
void StretchPicture(CJXQPDF_ImageObject& image, const CJXQ_Matrix& to_text, const CJXQ_FloatRect& box,
                    float by) {
  // Scales about the upper edge, which stays. A box from 660 to 710 that grows by 14 gets a share
  // of 64 / 50 = 1.28, and its lower edge goes to 660 * 1.28 - 710 * 0.28 = 646. The box must have
  // a height, since that is the divisor.
  const float share = (box.Height() + by) / box.Height();
  const CJXQ_Matrix change =
      to_text * CJXQ_Matrix{1, 0, 0, share, 0, box.top * (1 - share)} * to_text.InverseOrIdentity();
  if (!image.clip_path.IsNull()) image.clip_path.Transform(change);
  image.matrix = image.matrix * change;
  image.CalcBoundingBox();
}

// Returns what has changed, or null.
std::shared_ptr<const Push::Stretch> StretchSide(const Neighbour& side, const CJXQ_Matrix& from_page,
                                                 float by) {
  const CJXQ_Matrix to_text = side.forms.ToPage() * from_page;
  const CJXQ_FloatRect box = side.BoxIn(from_page);
  Push::Stretch stretch = {.before = {}, .after = {}, .is_side = true};
  if (side.image) {
    stretch.before.clip = side.image->clip_path;
    stretch.picture_before = side.image->matrix;
    StretchPicture(*side.image, to_text, box, by);
    stretch.after.clip = side.image->clip_path;
    stretch.picture_after = side.image->matrix;
  } else {
    stretch.before = {side.path->path, side.path->clip_path};
    if (!StretchDown(*side.path, to_text, box.Center().y, by)) return nullptr;
    stretch.after = {side.path->path, side.path->clip_path};
  }
  side.forms.ForgetBoxes();
  return std::make_shared<const Push::Stretch>(std::move(stretch));
}

}  // namespace

// Sides and stretched paths have an entry in `distances_` too, so they have to be told apart
// before the last case, which would shift their upper ends as well.
void RoomBelow::PutBack(const Neighbour& neighbour, const CJXQ_FloatRect& text, CJXQ_FloatRect& rect,
                        pdf::PathEdges& edges) const {
  if (sides_.contains(neighbour.key)) {
    const float distance = DistanceOf(neighbour);
    rect.bottom += distance;
    for (CJXQ_FloatRect& edge : edges) edge.bottom += distance;
  } else if (stretched_.contains(neighbour.key)) {
    // Halfway between where the cut was and where it is now, which tells what has moved from what
    // has not. With a cut at 660 and a row grown by 14, the limit is 653: a rule now at 646 goes
    // back to 660, and one at 700 stays.
    const float cut = text.bottom - cut_ - row_ / 2;
    const auto restore = [&](CJXQ_FloatRect& box) {
      box.bottom += box.bottom < cut ? row_ : 0;
      box.top += box.top < cut ? row_ : 0;
    };
    restore(rect);
    std::ranges::for_each(edges, restore);
  } else if (const auto moved = distances_.find(neighbour.key); moved != distances_.end()) {
    rect.Translate(0, moved->second);
    for (CJXQ_FloatRect& edge : edges) edge.Translate(0, moved->second);
  }
}

float RoomBelow::DistanceOf(const Neighbour& neighbour) const {
  const auto moved = distances_.find(neighbour.key);
  return moved == distances_.end() ? 0 : moved->second;
}

Surroundings RoomBelow::GetSurroundings(std::span<const Neighbour> neighbours, const CJXQ_FloatRect& text,
                                        const CJXQ_Matrix& from_page, const CJXQ_FloatRect& page) const {
  return FindSurroundings(neighbours, text, from_page, page,
                          [&](const Neighbour& neighbour, CJXQ_FloatRect& rect, pdf::PathEdges& edges) {
                            PutBack(neighbour, text, rect, edges);
                          });
}

bool RoomBelow::Move(std::span<const Neighbour> neighbours, const PushedDown& down, const DrawnTable* table,
                     const CJXQ_FloatRect& text, const CJXQ_Matrix& to_page, Pushes& pushes) {
  why = down.why;
  const CJXQ_Matrix from_page = to_page.InverseOrIdentity();
  // `row_` changes at the first path that is stretched, but the others still have their cut where
  // the row ended before this call.
  const float old_row = row_, cut = table ? table->GetCut() : 0;
  const size_t old_count = pushes.size();
  for (size_t i = 0; i < neighbours.size(); ++i) {
    const Neighbour& neighbour = neighbours[i];
    float distance = 0;
    if (neighbour.follows) {
      // This reads the new distance only if the one it follows comes earlier in the list;
      // otherwise it would get that of the last move.
      distance = distances_[neighbour.follows];
    } else {
      constexpr float kSteps = 64;  // of a unit: such sums are exact, and all comes back to where it was
      distance = std::round(down.distances[i] * kSteps) / kSteps;
    }
    // Texts take their grounds along.
    const bool is_stretched = table && std::ranges::count(table->paths, i) > 0;
    if (neighbour.ground_of && (!is_stretched || distances_[neighbour.ground_of] != 0)) continue;
    const float more = distance - distances_[neighbour.key];
    if (more == 0) continue;
    Push push = {neighbour.key, more, CJXQ_PointF{to_page.c, to_page.d} * -more};
    const bool has_moved = distances_[neighbour.key] != 0;
    // Once a side, it stays one. Something that has already moved as a whole is not turned into a
    // side, because PutBack undoes its whole distance in a single way.
    if (sides_.contains(neighbour.key) || (!has_moved && std::ranges::count(down.sides, i) > 0)) {
      push.stretch = StretchSide(neighbour, from_page, more);
      if (!push.stretch) continue;
      sides_.insert(neighbour.key);
    } else if (is_stretched) {
      ClippedPath before = {neighbour.path->path, neighbour.path->clip_path};
      if (!StretchDown(*neighbour.path, neighbour.forms.ToPage() * from_page, cut - old_row, more)) continue;
      neighbour.forms.ForgetBoxes();
      row_ = distance;
      cut_ = text.bottom - cut;
      stretched_.insert(neighbour.key);
      push.stretch = std::make_shared<Push::Stretch>(
          std::move(before), ClippedPath{neighbour.path->path, neighbour.path->clip_path});
    } else {
      neighbour.move(push.way);
    }
    distances_[neighbour.key] = distance;
    pushes.push_back(std::move(push));
  }
  return pushes.size() > old_count;
}

// Going back needs the pushes from last to first, as the caller has to order them: a stretch
// restores the whole shape from before its own push, not a difference. Pushes whose neighbour is
// no longer in the list are skipped, and their distances stay as they are.
void RoomBelow::Repeat(std::span<const Neighbour> neighbours, const Pushes& pushes, bool back) {
  for (const Push& push : pushes) {
    const auto neighbour = std::ranges::find(neighbours, push.key, &Neighbour::key);
    if (neighbour == neighbours.end()) continue;
    const float sign = back ? -1.0f : 1.0f;
    distances_[push.key] += push.distance * sign;
    if (push.stretch && neighbour->image) {
      neighbour->image->matrix = back ? push.stretch->picture_before : push.stretch->picture_after;
      neighbour->image->clip_path = (back ? push.stretch->before : push.stretch->after).clip;
      neighbour->image->CalcBoundingBox();
      neighbour->forms.ForgetBoxes();
      sides_.insert(push.key);
    } else if (push.stretch && neighbour->path) {
      const ClippedPath& shape = back ? push.stretch->before : push.stretch->after;
      neighbour->path->path = shape.path;
      neighbour->path->clip_path = shape.clip;
      neighbour->path->CalcBoundingBox();
      neighbour->forms.ForgetBoxes();
      if (push.stretch->is_side) {
        sides_.insert(push.key);
      } else {
        // The distance has been updated above, so after going back over a row that grew from 14 to
        // 28 this is 14 again.
        row_ = distances_[push.key];
      }
    } else {
      neighbour->move(push.way * sign);
    }
  }
}

}  // namespace editors
