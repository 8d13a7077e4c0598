#include "editors/table/model/stretched_paths.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

#include "pdf/page/page.h"
#include "pdf/page/path_object.h"

namespace {

// Returns how far a place goes with the edges of the rows or columns. What lies within one keeps its distance
// from the first edge, and what comes close to the second goes with that. `sign` is -1 for falling edges.
float ShiftAt(const std::vector<float>& old, const std::vector<float>& now, float place, float sign) {
  constexpr float kReach = 2.5f;
  size_t edge = 0;
  for (size_t i = 1; i < old.size(); ++i) {
    const float reach = std::min(kReach, (old[i] - old[i - 1]) * sign / 4);
    if ((old[i] - place) * sign > reach) break;
    edge = i;
  }
  const float shift = now[edge] - old[edge];
  const bool leaves = edge + 1 < now.size() && (place + shift - now[edge + 1]) * sign > 0;
  return leaves ? now[edge + 1] - place : shift;
}

bool HasOnlyUprightLines(const CJXQPDF_Path& path, const CJXQ_Matrix& matrix) {
  constexpr float kStraight = 0.1f;
  CJXQ_PointF last;
  return std::ranges::all_of(path.GetPoints(), [&](const CJXQ_PathPoint& point) {
    const CJXQ_PointF from = std::exchange(last, matrix.Transform(point.position()));
    return point.kind == pdf::PointKind::Move ||
           (point.kind == pdf::PointKind::Line &&
            std::min(std::abs(last.x - from.x), std::abs(last.y - from.y)) < kStraight);
  });
}

}  // namespace

void StretchedPaths::Set(const std::vector<CJXQPDF_PageObject*>& paths, const TableBorderGrid& grid) {
  entries_.clear();
  xs_ = grid.xs;
  ys_ = grid.ys;
  for (CJXQPDF_PageObject* const object : paths) {
    if (CJXQPDF_PathObject* const path = object->AsPath())
      entries_.push_back({path, {path->path, path->clip_path}, path->matrix, path->GetPaintedBox()});
  }
}

void StretchedPaths::Place(const CJXQPDF_Page& page, const TableBorderGrid& grid) {
  if (entries_.empty() || grid.xs.size() != xs_.size() || grid.ys.size() != ys_.size()) return;
  const auto way_at = [&](CJXQ_PointF place) {
    return CJXQ_PointF{ShiftAt(xs_, grid.xs, place.x, 1), ShiftAt(ys_, grid.ys, place.y, -1)};
  };
  // Returns whether the shape has changed.
  const auto stretch = [&](CJXQPDF_Path& path, const CJXQ_Matrix& matrix, const CJXQ_PointF* whole) {
    const std::optional<CJXQ_Matrix> back = matrix.Inverse();
    if (!back || path.GetPoints().empty()) return false;
    const CJXQ_PointF first = whole ? *whole : way_at(matrix.Transform(path.GetPoints()[0].position()));
    bool is_stretched = false;
    for (CJXQ_PathPoint& point : path.GetModify().mutable_points()) {
      const CJXQ_PointF way = whole ? *whole : way_at(matrix.Transform(point.position()));
      is_stretched = is_stretched || way != first;
      point.x += back->a * way.x + back->c * way.y;
      point.y += back->b * way.x + back->d * way.y;
    }
    return is_stretched;
  };

  std::unordered_set<const CJXQPDF_PageObject*> on_page;
  for (const auto& object : page.GetObjects()) on_page.insert(object.get());
  for (Entry& entry : entries_) {
    constexpr float kSamePlace = 0.1f;
    if (!on_page.contains(entry.path)) continue;
    CJXQPDF_PathObject& path = *entry.path;
    const CJXQ_FloatRect now = path.GetPaintedBox();
    if (std::abs(now.left - entry.placed.left) > kSamePlace ||
        std::abs(now.right - entry.placed.right) > kSamePlace ||
        std::abs(now.bottom - entry.placed.bottom) > kSamePlace ||
        std::abs(now.top - entry.placed.top) > kSamePlace)
      continue;
    path.path = entry.shape.path;
    path.clip_path = entry.shape.clip;
    path.matrix = entry.matrix;
    path.CalcBoundingBox();
    // Drawings move, but keep their shape.
    const CJXQ_PointF way = way_at(path.GetPaintedBox().Center());
    const CJXQ_PointF* const whole = HasOnlyUprightLines(path.path, path.matrix) ? nullptr : &way;
    const bool is_stretched = stretch(path.path, path.matrix, whole);
    path.CalcBoundingBox();
    entry.placed = path.GetPaintedBox();
    if (path.clip_path.IsNull() || path.clip_path.GetClipBox().ContainsRect(entry.placed)) continue;
    std::vector<CJXQPDF_Path> clips;
    for (const auto* const clip : path.clip_path->paths.FromBottom()) clips.push_back(clip->path);
    for (size_t i = 0; i < clips.size(); ++i) {
      stretch(clips[i], {}, whole);
      // It may leave out the lines of a text, which don't stay where they were.
      const bool has_parts =
          std::ranges::count(clips[i].GetPoints(), pdf::PointKind::Move, &CJXQ_PathPoint::kind) > 1;
      path.clip_path.ReplacePath(
          i, is_stretched && has_parts ? CJXQPDF_Path::FromRect(clips[i]->GetBoundingBox()) : clips[i]);
    }
  }
}

void StretchedPaths::MarkMoved(CJXQ_PointF by) {
  for (Entry& entry : entries_) entry.placed.Translate(by.x, by.y);
}

void StretchedPaths::Forget(const std::vector<CJXQPDF_PageObject*>& paths) {
  std::erase_if(entries_, [&](const Entry& entry) { return std::ranges::count(paths, entry.path) > 0; });
}
