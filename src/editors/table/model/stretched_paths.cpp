/*
 * Makes the paths and pictures of a drawn table follow its grid. Set records the shape, matrix and
 * box of each object together with the edges of that moment, and JoinPieces finds the pieces of
 * one rule. Place compares those edges with the present grid, and Stretch rebuilds each object
 * from its record rather than from the last result, so repeated calls don't add up. The entries
 * hold bare pointers, which Place looks up on the page before it follows them. An object whose box
 * differs from `placed` is left alone, hence MarkMoved after a move of the whole table.
 */
#include "editors/table/model/stretched_paths.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <tuple>
#include <unordered_set>
#include <utility>

#include "base/function_ref.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/page.h"
#include "pdf/page/path_object.h"

namespace {

// How the points of a path go with rows or columns. A path that covers none moves as a whole: it is a drawing
// in a cell, or a rule. Of others, and of grounds within their padding, the ends go with their rows. So does
// every point between them, unless that would bend a round corner.
class PathStretch {
 public:
  // Keeps a reference to `lines`, which must live as long as this does. If ends_ stays empty,
  // ShiftOf asks for each point by itself.
  PathStretch(const DrawnLines& lines, float low, float high, bool covers_any, bool is_ground,
              bool keeps_corners)
      : lines_(lines), middle_((low + high) / 2) {
    if (!covers_any && is_ground) ends_ = lines.ShiftsOfPadded(low, high);
    if (ends_) return;
    if (!covers_any) {
      const float shift = lines.ShiftAt(middle_);
      const float at_end = lines.ShiftAt(lines.Fall() ? low : high, /*ends=*/true);
      // In a row or column that has become smaller, it still ends with that.
      const float kept = lines.Fall() ? std::max(shift, at_end) : std::min(shift, at_end);
      ends_ = {kept, kept};
    } else if (keeps_corners) {
      // Each half moves as one block, so the curves at both ends keep their form and only what
      // joins them grows.
      ends_ = {ShiftOf(low), ShiftOf(high)};
    }
  }
  float ShiftOf(float place) const {
    if (ends_) return place < middle_ ? ends_->first : ends_->second;
    // The far half of a path belongs to the line that ends there, not to one inserted behind it.
    // For columns that is the higher half, for rows the lower one.
    return lines_.ShiftAt(place, /*ends=*/lines_.Fall() == (place < middle_));
  }

 private:
  const DrawnLines& lines_;
  const float middle_;
  std::optional<std::pair<float, float>> ends_;
};

bool HasOnlyUprightLines(const CJXQPDF_Path& path, const CJXQ_Matrix& matrix) {
  constexpr float kStraight = 0.1f;
  CJXQ_PointF last;
  return std::ranges::all_of(path.GetPoints(), [&](const CJXQ_PathPoint& point) {
    // `last` becomes this point and `from` the one before it, both on the page. A line from (0, 0)
    // to (50, 0.05) passes, one to (50, 3) doesn't, and neither does a curve.
    const CJXQ_PointF from = std::exchange(last, matrix.Transform(point.position()));
    return point.kind == pdf::PointKind::Move ||
           (point.kind == pdf::PointKind::Line &&
            std::min(std::abs(last.x - from.x), std::abs(last.y - from.y)) < kStraight);
  });
}

bool IsGround(const CJXQPDF_PathObject& path, const CJXQ_FloatRect& box) {
  constexpr size_t kRectangle = 5;  // points, at most
  // The smaller side must exceed the thickest rule, or else a rule drawn as a filled rectangle
  // would be taken for a ground.
  return path.IsFilled() && !path.stroke && path.path.GetPoints().size() <= kRectangle &&
         std::min(box.Width(), box.Height()) > editors::kThickestRule;
}

// Moves each point by its way on the page. Returns whether the shape has changed.
bool MovePoints(CJXQPDF_Path& path, const CJXQ_Matrix& matrix,
                base::FunctionRef<CJXQ_PointF(CJXQ_PointF)> way_of) {
  const std::optional<CJXQ_Matrix> back = matrix.Inverse();
  // Without an inverse, a way on the page can't be expressed in the path's own units, so the path
  // stays as it is.
  if (!back || path.GetPoints().empty()) return false;
  const CJXQ_PointF first = way_of(matrix.Transform(path.GetPoints()[0].position()));
  bool is_stretched = false;
  for (CJXQ_PathPoint& point : path.GetModify().mutable_points()) {
    const CJXQ_PointF way = way_of(matrix.Transform(point.position()));
    // If all points go the same way as the first, the path has only moved.
    is_stretched = is_stretched || way != first;
    // A way is a distance, so only the four factors of the inverse apply, not its offset. Under a
    // matrix that doubles sizes, a way of 10 adds 5 to the point.
    point.x += back->a * way.x + back->c * way.y;
    point.y += back->b * way.x + back->d * way.y;
  }
  return is_stretched;
}

// Lays a picture so that its edges are moved by their ways on the page.
void StretchPicture(CJXQPDF_ImageObject& picture, const CJXQ_FloatRect& box,
                    base::FunctionRef<CJXQ_PointF(CJXQ_PointF)> way_of) {
  const CJXQ_PointF low = way_of({box.left, box.bottom}), high = way_of({box.right, box.top});
  // A box without width or height keeps its scale, as there is nothing to divide by.
  const auto scale = [](float size, float by) { return size > 0 ? (size + by) / size : 1; };
  const float across = scale(box.Width(), high.x - low.x), up = scale(box.Height(), high.y - low.y);
  // With left 100, width 50 and ways of 10 and 35, the scale is 75 / 50 = 1.5 and the offset -50 +
  // 10 = -40. The edges 100 and 150 land on 110 and 185.
  picture.matrix.Concat({across, 0, 0, up, box.left * (1 - across) + low.x, box.bottom * (1 - up) + low.y});
  picture.CalcBoundingBox();
}

bool IsSamePlace(const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) {
  constexpr float kSamePlace = 0.1f;
  return std::abs(a.left - b.left) <= kSamePlace && std::abs(a.right - b.right) <= kSamePlace &&
         std::abs(a.bottom - b.bottom) <= kSamePlace && std::abs(a.top - b.top) <= kSamePlace;
}

}  // namespace

void StretchedPaths::Set(const std::vector<CJXQPDF_PageObject*>& objects, const TableBorderGrid& grid) {
  entries_.clear();
  xs_ = grid.xs;
  ys_ = grid.ys;
  for (CJXQPDF_PageObject* const object : objects) {
    const CJXQPDF_PathObject* const path = object->AsPath();
    if (!path && !object->IsImage()) continue;
    const CJXQ_FloatRect box = object->GetPaintedBox();
    // `whole` starts as the object's own box, and JoinPieces widens it where the object is part of
    // a longer rule.
    entries_.push_back({.object = object,
                        .is_picture = !path,
                        .shape = {path ? path->path : CJXQPDF_Path(), object->clip_path},
                        .matrix = *object->GetMatrix(),
                        .original = box,
                        .whole = box,
                        .placed = box});
  }
  using Rect = CJXQ_FloatRect;
  // The first call joins upright rules and the second level ones. Both read only `original`, so
  // the first has no effect on what the second finds.
  JoinPieces(&Rect::bottom, &Rect::top, &Rect::left, &Rect::right);
  JoinPieces(&Rect::left, &Rect::right, &Rect::bottom, &Rect::top);
}

// Word processors draw one rule in pieces that touch each other, even within a row. Each alone would move as
// a whole and leave a gap.
void StretchedPaths::JoinPieces(Side low, Side high, Side near, Side far) {
  constexpr float kSamePlace = 0.1f;
  std::vector<Entry*> pieces;
  for (Entry& entry : entries_) {
    const CJXQ_FloatRect& box = entry.original;
    // The thickness may exceed neither the limit nor the length, so a small square counts in both
    // directions.
    if (box.*far - box.*near <= std::min(editors::kThickestRule, box.*high - box.*low))
      pieces.push_back(&entry);
  }
  const auto place_of = [&](const Entry* piece) {
    const CJXQ_FloatRect& box = piece->original;
    // Rounding to steps of 0.1 brings pieces of one rule together despite tiny differences, and
    // the last key orders them along the rule.
    return std::tuple(std::lround(box.*near / kSamePlace), std::lround(box.*far / kSamePlace), box.*low);
  };
  std::ranges::sort(pieces, {}, place_of);
  for (size_t begin = 0, end = 0; begin < pieces.size(); begin = end) {
    CJXQ_FloatRect whole = pieces[begin]->original;
    for (end = begin + 1; end < pieces.size(); ++end) {
      const CJXQ_FloatRect& next = pieces[end]->original;
      const bool is_in_line =
          std::abs(next.*near - whole.*near) <= kSamePlace && std::abs(next.*far - whole.*far) <= kSamePlace;
      // Pieces 0 to 10, 10.05 to 20 and 25 to 30 make two runs: the gap of 0.05 is bridged, the
      // one of 5 is not.
      if (!is_in_line || next.*low > whole.*high + kSamePlace) break;
      whole.*high = std::max(whole.*high, next.*high);
    }
    for (size_t i = begin; i < end; ++i) {
      const CJXQ_FloatRect& box = pieces[i]->original;
      // A small square may link two pieces, but keeps its own box, so it isn't stretched as if it
      // covered the rows of the rule.
      const bool is_corner = box.*high - box.*low <= editors::kThickestRule;
      if (!is_corner) pieces[i]->whole = whole;
    }
  }
}

void StretchedPaths::Place(const CJXQPDF_Page& page, const TableBorderGrid& grid) {
  // DrawnLines reads the first row and the first edges, so an empty grid must not get there.
  if (entries_.empty() || grid.rows.empty()) return;
  const DrawnLines columns(base::Axis::X, xs_, grid), rows(base::Axis::Y, ys_, grid);
  // Something else may stand at the address of an object that was destroyed.
  std::unordered_set<const CJXQPDF_PageObject*> paths, pictures;
  for (const auto& object : page.GetObjects()) {
    if (object->IsPath()) paths.insert(object.get());
    if (object->IsImage()) pictures.insert(object.get());
  }
  for (Entry& entry : entries_) {
    // The lookup must come first, since the pointer may be followed only if the page still lists
    // it. Separate sets for paths and pictures make sure that Stretch finds the kind of object
    // that was recorded.
    if ((entry.is_picture ? pictures : paths).contains(entry.object) &&
        IsSamePlace(entry.object->GetPaintedBox(), entry.placed))
      Stretch(entry, columns, rows);
  }
}

void StretchedPaths::Stretch(Entry& entry, const DrawnLines& columns, const DrawnLines& rows) {
  CJXQPDF_PathObject* const path = entry.object->AsPath();
  const bool keeps_corners = path && !HasOnlyUprightLines(entry.shape.path, entry.matrix);
  const CJXQ_FloatRect &box = entry.original, &whole = entry.whole;
  const bool is_ground = path && !keeps_corners && IsGround(*path, box);
  // `whole` decides whether the object covers a line, but the ends are those of its own box. A
  // piece that covers no row alone thus still stretches with its rule, and no gap opens.
  const PathStretch across(columns, box.left, box.right, columns.CoversAny(whole.left, whole.right),
                           is_ground, keeps_corners);
  const PathStretch down(rows, box.bottom, box.top, rows.CoversAny(whole.bottom, whole.top), is_ground,
                         keeps_corners);
  const auto way_of = [&](CJXQ_PointF point) {
    return CJXQ_PointF{across.ShiftOf(point.x), down.ShiftOf(point.y)};
  };
  CJXQPDF_ClipPath& clip_path = entry.object->clip_path;
  // Clip, shape and matrix go back to the record first; the ways below are measured from there.
  clip_path = entry.shape.clip;
  bool is_stretched = false;
  if (path) {
    path->path = entry.shape.path;
    path->matrix = entry.matrix;
    is_stretched = MovePoints(path->path, path->matrix, way_of);
    path->CalcBoundingBox();
  } else {
    CJXQPDF_ImageObject& picture = *entry.object->AsImage();
    picture.matrix = entry.matrix;
    StretchPicture(picture, box, way_of);
  }
  // The next Place compares with this box to notice a move by somebody else.
  entry.placed = entry.object->GetPaintedBox();
  // An object that has only moved and still lies within its clip needs no new one. Pictures don't
  // set is_stretched, so for them the box alone decides.
  if (clip_path.IsNull() || (!is_stretched && clip_path.GetClipBox().ContainsRect(entry.placed))) return;
  std::vector<CJXQPDF_Path> clips;
  // Copies all paths before the loop replaces them in the same clip.
  for (const auto* const clip : clip_path->paths.FromBottom()) clips.push_back(clip->path);
  for (size_t i = 0; i < clips.size(); ++i) {
    MovePoints(clips[i], {}, way_of);
    // It may leave out the lines of a text, which don't stay where they were.
    const bool has_parts =
        std::ranges::count(clips[i].GetPoints(), pdf::PointKind::Move, &CJXQ_PathPoint::kind) > 1;
    // A clip of several parts becomes one rectangle around them when the path was stretched, so
    // that no old gap between the parts cuts into the new shape.
    clip_path.ReplacePath(
        i, is_stretched && has_parts ? CJXQPDF_Path::FromRect(clips[i]->GetBoundingBox()) : clips[i]);
  }
}

std::unordered_set<const CJXQPDF_PageObject*> StretchedPaths::FindInRemovedLines(
    const TableBorderGrid& grid) const {
  std::unordered_set<const CJXQPDF_PageObject*> found;
  if (entries_.empty() || grid.rows.empty()) return found;
  const DrawnLines columns(base::Axis::X, xs_, grid), rows(base::Axis::Y, ys_, grid);
  for (const Entry& entry : entries_) {
    const CJXQ_FloatRect& box = entry.original;
    // The original box fits the recorded edges, whatever has moved since. Being gone in one
    // direction is enough. The pointer is handed on without being followed.
    if (columns.IsGone(box.left, box.right) || rows.IsGone(box.bottom, box.top)) found.insert(entry.object);
  }
  return found;
}

void StretchedPaths::MarkMoved(CJXQ_PointF by) {
  // Only the present box changes. `original` must go on matching the recorded edges, from which
  // the next Place measures the whole way.
  for (Entry& entry : entries_) entry.placed.Translate(by.x, by.y);
}

void StretchedPaths::Forget(const std::vector<CJXQPDF_PageObject*>& paths) {
  const std::unordered_set<const CJXQPDF_PageObject*> gone(paths.begin(), paths.end());
  // Compares addresses only, so the objects may already be destroyed.
  std::erase_if(entries_, [&](const Entry& entry) { return gone.contains(entry.object); });
}
