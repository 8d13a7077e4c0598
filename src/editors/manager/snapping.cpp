#include "editors/manager/snapping.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

#include "editors/handles/handle_registry.h"
#include "pdf/page/page.h"
#include "pdf/sdk/page_view.h"

namespace {

constexpr size_t kMaxObjects = 9999;  // there are no guides on pages with more objects
constexpr float kSnapReach = 6.5f;    // pixels
constexpr float kGuideReach = 0.8f;

constexpr bool IsVerticalLine(int index) { return index < 3; }

float PlaceOf(const pdf::EditGuideLine& guide, int index) {
  return IsVerticalLine(index) ? guide.from.x : guide.from.y;
}

// Returns the nearest of sorted positions.
std::optional<float> DistanceToNearest(const std::vector<float>& places, float place) {
  if (places.empty()) return {};
  const auto next = std::ranges::lower_bound(places, place);
  std::optional<float> distance;
  if (next != places.end()) distance = place - *next;
  if (next != places.begin() && (!distance || place - *(next - 1) < std::abs(*distance)))
    distance = place - *(next - 1);
  return distance;
}

}  // namespace

void CJXQPDF_EditAlignment::Reset() {
  snaps_ = {};
  targets_ = {};
}

const std::vector<float>& CJXQPDF_EditAlignment::TargetsOf(const CPDFSDK_ViewPage* page,
                                                           const CJXQPDF_EditHandle& handle, int index) {
  if (targets_.page != page || targets_.handle != &handle) {
    targets_ = {.page = page, .handle = &handle, .places = {}};
    std::unordered_set<const CJXQPDF_EditHandle*> moving{&handle};
    if (const auto* const selection = dynamic_cast<const CJXQPDF_MixedEditHandle*>(&handle)) {
      for (const auto& member : selection->GetMembers()) moving.insert(member.get());
    }
    for (const auto& other : registry_.GetPageHandles(page)) {
      if (other->IsRemoved() || moving.contains(other.get())) continue;
      const CJXQ_FloatRect rect = other->GetBoundingRect(/*with_owner=*/false);
      const CJXQ_PointF middle = rect.Center();
      targets_.places[0].insert(targets_.places[0].end(), {rect.left, rect.right, middle.x});
      targets_.places[1].insert(targets_.places[1].end(), {rect.top, rect.bottom, middle.y});
    }
    for (std::vector<float>& places : targets_.places) {
      std::erase_if(places, [](float place) { return !std::isfinite(place); });
      std::ranges::sort(places);
    }
  }
  return targets_.places[IsVerticalLine(index) ? 0 : 1];
}

std::optional<float> CJXQPDF_EditAlignment::NearestSnap(const CPDFSDK_ViewPage* page,
                                                        const CJXQPDF_EditHandle& handle, float scale,
                                                        const pdf::EditGuideLine& guide, int index) {
  const std::optional<float> distance =
      DistanceToNearest(TargetsOf(page, handle, index), PlaceOf(guide, index));
  return distance && std::abs(*distance) < kSnapReach / scale ? distance : std::nullopt;
}

bool CJXQPDF_EditAlignment::HasGuideAt(const CPDFSDK_ViewPage* page, const CJXQPDF_EditHandle& handle,
                                       float scale, const pdf::EditGuideLine& guide, int index) {
  const std::optional<float> distance =
      DistanceToNearest(TargetsOf(page, handle, index), PlaceOf(guide, index));
  return distance && std::abs(*distance) <= kGuideReach / (editors::IsNearZero(scale) ? 1 : scale);
}

bool CJXQPDF_EditAlignment::ShowsGuides(const CPDFSDK_ViewPage* page) const {
  const CJXQPDF_Page* const pdf_page = page ? page->PageViewGetPDFPage() : nullptr;
  return !disabled && pdf_page && pdf_page->CountObjects() <= kMaxObjects;
}

void CJXQPDF_EditAlignment::PostMetGuides(const CPDFSDK_ViewPage* page, const CJXQPDF_EditHandle& handle,
                                          float scale, const CJXQ_FloatRect& rect) {
  const std::vector<pdf::EditGuideLine> lines = RectGuideLines(rect);
  std::vector<pdf::EditGuideLine> met;
  for (int i = 0; i < std::ssize(lines); ++i) {
    if (!HasGuideAt(page, handle, scale, lines[static_cast<size_t>(i)], i)) continue;
    met.push_back(lines[static_cast<size_t>(i)]);
    met.back().page_index = page->PageViewGetPageIndex();
  }
  PostGuideLines(std::move(met));
}

void CJXQPDF_EditAlignment::SnapMove(const CPDFSDK_ViewPage* page, const CJXQPDF_EditHandle& handle,
                                     float scale, float dx, float dy, CJXQ_FloatRect& rect) {
  if (editors::IsNearZero(scale) || !page || !page->PageViewGetPDFPage()) return;
  if (!ShowsGuides(page)) {
    rect.Translate(dx, dy);
    snaps_ = {};
    return;
  }
  const float angle = handle.GetRotation();
  const auto move = [&](CJXQ_PointF on_page) {
    const CJXQ_PointF by = editors::FromPageAxes(angle, on_page);
    rect.Translate(by.x, by.y);
  };
  const CJXQ_PointF step = editors::ToPageAxes(angle, {dx, dy});
  const auto along = [](int axis, float by) { return axis == 0 ? CJXQ_PointF{by, 0} : CJXQ_PointF{0, by}; };

  // An object that has snapped stays there until the pointer has moved far enough. Then it returns to the
  // pointer.
  for (const int axis : {0, 1}) {
    bool came_loose = false;
    const float by = axis == 0 ? step.x : step.y;
    move(along(axis, snaps_[static_cast<size_t>(axis)].Follow(by, kSnapReach / scale, came_loose)));
  }

  const std::vector<pdf::EditGuideLine> lines = RectGuideLines(rect);
  std::array<std::optional<float>, 2> best;  // for the page's x and y
  for (int i = 0; i < std::ssize(lines); ++i) {
    std::optional<float>& of_axis = best[IsVerticalLine(i) ? 0 : 1];
    const std::optional<float> distance = NearestSnap(page, handle, scale, lines[static_cast<size_t>(i)], i);
    if (distance && (!of_axis || std::abs(*distance) < std::abs(*of_axis))) of_axis = distance;
  }
  const CJXQ_PointF distance = editors::ToPageAxes(angle, {best[0].value_or(0), best[1].value_or(0)});
  const bool lies_on_its_side = editors::QuarterTurns(angle) % 2 == 1;
  for (const int axis : {0, 1}) {
    editors::SnapAxis& snap = snaps_[static_cast<size_t>(axis)];
    if (snap.held || !best[static_cast<size_t>(lies_on_its_side ? 1 - axis : axis)]) continue;
    move(along(axis, snap.Hold(axis == 0 ? distance.x : distance.y)));
  }
  PostMetGuides(page, handle, scale, rect);
}

void CJXQPDF_EditAlignment::PostGuides(const CJXQPDF_EditHandle& handle, float scale, float dx, float dy,
                                       CJXQ_FloatRect& rect) {
  rect.Translate(dx, dy);
  if (ShowsGuides(handle.page)) PostMetGuides(handle.page, handle, scale, rect);
}

void CJXQPDF_EditAlignment::TrackResizeRect(const CJXQPDF_EditHandle& handle, float scale, int grip, float dx,
                                            float dy, CJXQ_FloatRect& rect) {
  const CJXQPDF_Page* const pdf_page = handle.GetPDFPage();
  if (!handle.IsValid() || !pdf_page || editors::IsNearZero(scale) || grip < 0 || grip > 7) return;
  if (grip == 0 || grip >= 6) rect.left += dx;
  if (grip >= 2 && grip <= 4) rect.right += dx;
  if (grip <= 2) rect.bottom += dy;
  if (grip >= 4 && grip <= 6) rect.top += dy;
  PostGuidesRotated(handle, scale, rect, handle.GetRotation());
}

void CJXQPDF_EditAlignment::PostGuidesRotated(const CJXQPDF_EditHandle& handle, float scale,
                                              const CJXQ_FloatRect& rect, float angle) {
  if (!ShowsGuides(handle.page)) return;
  const CJXQ_Matrix turn = MakeRectCenterRotationMatrix(handle.GetPDFPage()->GetBBox(), angle);
  PostMetGuides(handle.page, handle, scale, editors::IsNearZero(angle) ? rect : turn.TransformRect(rect));
}
