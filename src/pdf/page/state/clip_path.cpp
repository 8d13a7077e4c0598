#include "pdf/page/state/clip_path.h"

#include <optional>

#include "base/limits.h"
#include "pdf/page/text_object.h"

namespace {

CJXQ_FloatRect BoxOfGroup(const CJXQPDF_ClipPathData::TextGroup& group) {
  if (group.empty()) return {};
  CJXQ_IntRect box = group.front()->GetBBoxRect();
  for (const auto& text : group) box.Union(text->GetBBoxRect());
  return CJXQ_FloatRect::FromIntRect(box);
}

template <class MeasurePath>
CJXQ_FloatRect IntersectBoxes(const CJXQPDF_ClipPathData* clip, MeasurePath measure_path) {
  if (!clip) return {};
  std::optional<CJXQ_FloatRect> common;
  const auto narrow = [&](const CJXQ_FloatRect& box) { common = common ? common->Intersected(box) : box; };
  for (const auto& entry : clip->paths) narrow(measure_path(entry.path));
  for (const auto& group : clip->text_groups) narrow(BoxOfGroup(group));
  return common.value_or(CJXQ_FloatRect{});
}

}  // namespace

void CJXQPDF_ClipPath::AppendPath(CJXQPDF_Path path, pdf::FillRule rule, bool merge) {
  if (path.IsNull()) path.Emplace();
  auto& paths = GetModify().paths;
  if (merge && !paths.empty()) {
    const std::optional<CJXQ_FloatRect> last = paths.back().path.AsRect();
    if (last && last->ContainsRect(path->GetBoundingBox())) paths.pop_back();
  }
  paths.push_back({std::move(path), rule});
}

void CJXQPDF_ClipPath::AppendTexts(CJXQPDF_ClipPathData::TextGroup texts) {
  auto& groups = GetModify().text_groups;
  size_t count = texts.size();
  for (const auto& group : groups) count += group.size() + 1;
  if (count <= base::limits::kMaxClipTexts) groups.push_back(std::move(texts));
}

void CJXQPDF_ClipPath::DeletePath(size_t index) {
  if (IsNull() || index >= Get()->paths.size()) return;
  auto& paths = GetModify().paths;
  paths.erase(paths.begin() + static_cast<std::ptrdiff_t>(index));
}

void CJXQPDF_ClipPath::Transform(const CJXQ_Matrix& matrix) {
  if (IsNull()) return;
  CJXQPDF_ClipPathData& clip = GetModify();
  for (auto& entry : clip.paths) entry.path.GetModify().Transform(matrix);
  for (auto& group : clip.text_groups) {
    for (auto& text : group) {
      auto moved = std::make_shared<CJXQPDF_TextObject>();  // other clips share the text
      moved->CopyObject(*text);
      moved->Transform(matrix);
      text = std::move(moved);
    }
  }
}

void CJXQPDF_ClipPath::UniteRectClips(const CJXQ_FloatRect& rect) {
  if (IsNull()) return;
  // Only for the object that has grown: others that share the clip must not come out from under it.
  for (auto& entry : GetModify().paths) {
    std::optional<CJXQ_FloatRect> box = entry.path.AsRect();
    if (!box) continue;
    box->Union(rect);
    entry.path = CJXQPDF_Path::FromRect(*box);
  }
}

CJXQ_FloatRect CJXQPDF_ClipPath::GetClipBox() const {
  return IntersectBoxes(Get(), [](const CJXQPDF_Path& path) { return path->GetBoundingBox(); });
}

CJXQ_FloatRect CJXQPDF_ClipPath::GetStrokeClipBox(float line_width, float miter_limit) const {
  const CJXQPDF_Path::Pen pen{line_width, miter_limit, /*miter_joins=*/true, /*grow=*/true};
  return IntersectBoxes(Get(), [&](const CJXQPDF_Path& path) { return path.CalcStrokeBox(nullptr, pen); });
}
