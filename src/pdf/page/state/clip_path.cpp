/*
 * Keeps a clip as a stack of paths and a stack of text groups, and answers for the box they leave
 * visible. Each path entry carries the running intersection of all from the outermost to itself,
 * so GetClipBox and GetWindow read only the top one. Entries are therefore pushed through
 * PushPath, and changing one rebuilds the stack through ChangePaths. Text groups carry no running
 * box; CutByTexts applies them when a box is asked for.
 */
#include "pdf/page/state/clip_path.h"

#include <utility>

#include "base/limits.h"
#include "pdf/page/text_object.h"

namespace {

CJXQ_FloatRect BoxOfGroup(const CJXQPDF_ClipPathData::TextGroup& group) {
  if (group.empty()) return {};
  CJXQ_IntRect box = group.front()->GetBBoxRect();
  for (const auto& text : group) box.Union(text->GetBBoxRect());
  return CJXQ_FloatRect::FromIntRect(box);
}

std::optional<CJXQ_FloatRect> Intersect(const std::optional<CJXQ_FloatRect>& a,
                                        const std::optional<CJXQ_FloatRect>& b) {
  // Nothing means no limit so far, so a lone box passes through as it is.
  return a && b ? a->Intersected(*b) : a ? a : b;
}

CJXQ_FloatRect CutByTexts(std::optional<CJXQ_FloatRect> box, const CJXQPDF_ClipPathData& clip) {
  for (const auto* group : clip.text_groups.FromBottom()) box = Intersect(box, BoxOfGroup(*group));
  return box.value_or(CJXQ_FloatRect{});
}

void PushPath(CJXQPDF_ClipPathData& clip, CJXQPDF_Path path, pdf::FillRule rule) {
  // A rectangle from 0 to 10 around a triangle from 2 to 8 gives a box of 2 to 8, but the window
  // stays 0 to 10, since the triangle is no rectangle.
  std::optional<CJXQ_FloatRect> box = path->GetBoundingBox(), window = path.AsRect();
  if (!clip.paths.empty()) {
    box = Intersect(clip.paths.Top().box, box);
    window = Intersect(clip.paths.Top().window, window);
  }
  clip.paths.Push({std::move(path), rule, *box, window});
}

}  // namespace

void CJXQPDF_ClipPath::AppendPath(CJXQPDF_Path path, pdf::FillRule rule, bool merge) {
  if (path.IsNull()) path.Emplace();
  CJXQPDF_ClipPathData& clip = GetModify();
  if (merge && !clip.paths.empty()) {
    const std::optional<CJXQ_FloatRect> last = clip.paths.Top().path.AsRect();
    // Only the top entry is looked at. It goes before the new path is pushed, so that the running
    // box builds on the entry beneath.
    if (last && last->ContainsRect(path->GetBoundingBox())) clip.paths.Pop();
  }
  PushPath(clip, std::move(path), rule);
}

// `change` gets each path and its place, and returns what stands there from now on; nothing removes the path.
template <class Change>
void CJXQPDF_ClipPath::ChangePaths(Change change) {
  if (IsNull()) return;
  // Keeps the old entries alive while the stack is emptied and filled again.
  const base::SharedStack<CJXQPDF_ClipPathData::Entry> old = Get()->paths;
  CJXQPDF_ClipPathData& clip = GetModify();
  clip.paths = {};
  size_t index = 0;
  for (const CJXQPDF_ClipPathData::Entry* entry : old.FromBottom()) {
    // A null result drops the path, while `index` goes on counting by the old places. Pushing
    // again renews the running boxes above a change.
    if (CJXQPDF_Path path = change(entry->path, index++)) PushPath(clip, std::move(path), entry->rule);
  }
}

void CJXQPDF_ClipPath::AppendTexts(CJXQPDF_ClipPathData::TextGroup texts) {
  auto& groups = GetModify().text_groups;
  size_t count = texts.size();
  // The extra 1 makes empty groups count too: groups of 3 and 2 texts with 4 new ones make 11.
  for (const auto& group : groups) count += group.size() + 1;
  if (count <= base::limits::kMaxClipTexts) groups.Push(std::move(texts));
}

void CJXQPDF_ClipPath::DeletePath(size_t index) {
  ChangePaths([&](const CJXQPDF_Path& path, size_t i) { return i == index ? CJXQPDF_Path() : path; });
}

// A null `path` removes the entry, as in DeletePath.
void CJXQPDF_ClipPath::ReplacePath(size_t index, const CJXQPDF_Path& path) {
  ChangePaths([&](const CJXQPDF_Path& old, size_t i) { return i == index ? path : old; });
}

void CJXQPDF_ClipPath::Transform(const CJXQ_Matrix& matrix) {
  if (IsNull()) return;
  ChangePaths([&](CJXQPDF_Path path, size_t) {
    path.GetModify().Transform(matrix);
    return path;
  });
  auto& groups = GetModify().text_groups;
  const auto old_groups = std::exchange(groups, {});
  for (const auto* group : old_groups.FromBottom()) {
    CJXQPDF_ClipPathData::TextGroup moved_group;
    for (const auto& text : *group) {
      auto moved = std::make_shared<CJXQPDF_TextObject>();  // other clips share the text
      moved->CopyObject(*text);
      moved->Transform(matrix);
      moved_group.push_back(std::move(moved));
    }
    groups.Push(std::move(moved_group));
  }
}

void CJXQPDF_ClipPath::UniteRectClips(const CJXQ_FloatRect& rect) {
  // Only for the object that has grown: others that share the clip must not come out from under it.
  ChangePaths([&](const CJXQPDF_Path& path, size_t) {
    std::optional<CJXQ_FloatRect> box = path.AsRect();
    if (!box) return path;
    box->Union(rect);
    return CJXQPDF_Path::FromRect(*box);
  });
}

CJXQ_FloatRect CJXQPDF_ClipPath::GetClipBox() const {
  if (IsNull()) return {};
  std::optional<CJXQ_FloatRect> box;
  if (!Get()->paths.empty()) box = Get()->paths.Top().box;
  return CutByTexts(box, *Get());
}

CJXQ_FloatRect CJXQPDF_ClipPath::GetStrokeClipBox(float line_width, float miter_limit) const {
  if (IsNull()) return {};
  const CJXQPDF_Path::Pen pen{line_width, miter_limit, /*miter_joins=*/true, /*grow=*/true};
  std::optional<CJXQ_FloatRect> box;
  // The stored boxes are those of bare outlines, so each path is measured again with the pen.
  for (const auto* entry : Get()->paths.FromBottom())
    box = Intersect(box, entry->path.CalcStrokeBox(nullptr, pen));
  return CutByTexts(box, *Get());
}

std::optional<CJXQ_FloatRect> CJXQPDF_ClipPath::GetWindow() const {
  return IsNull() || Get()->paths.empty() ? std::nullopt : Get()->paths.Top().window;
}
