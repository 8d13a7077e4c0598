#include "editors/section/room_below/neighbours.h"

#include <algorithm>

#include "pdf/page/path_object.h"

namespace editors {

CJXQ_FloatRect Neighbour::BoxIn(const CJXQ_Matrix& from_page) const {
  const CJXQ_FloatRect box = from_page.TransformRect(on_page);
  if (!IsSlanted(from_page)) return box;
  if (slanted) return (slanted->ToPage() * from_page).TransformRect(slanted->Rect());
  if (!path || path->path.GetPoints().empty()) return box;
  const CJXQ_Matrix matrix = path->matrix * forms.ToPage() * from_page;
  std::vector<float> xs, ys;
  for (const CJXQ_PathPoint& point : path->path.GetPoints()) {
    const CJXQ_PointF here = matrix.Transform(point.position());
    xs.push_back(here.x);
    ys.push_back(here.y);
  }
  CJXQ_FloatRect drawn = {std::ranges::min(xs), std::ranges::max(xs), std::ranges::min(ys),
                          std::ranges::max(ys)};
  drawn.Intersect(box);
  return drawn;
}

bool Neighbour::IsWhiteGround() const {
  constexpr uint32_t kWhite = 0xFFFFFF;
  if (!path || !path->IsFilled() || path->stroke || path->color_state.IsNull()) return false;
  const std::optional<pdf::Rgb8> color = path->color_state->fill_color.GetRGB();
  return color && color->AsRgbWord() == kWhite;
}

}  // namespace editors
