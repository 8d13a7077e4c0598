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
constexpr float kReleaseSlack = 0.01f;

constexpr bool IsVerticalLine(int index) { return index < 3; }

// These convert a movement to the axes of an object that is turned by a number of quarter turns, and back.
CJXQ_PointF ToObjectAxes(int quarters, CJXQ_PointF by) {
  switch (quarters) {
    case 1:
      return {-by.y, by.x};
    case 2:
      return {-by.x, -by.y};
    case 3:
      return {by.y, -by.x};
    default:
      return by;
  }
}
CJXQ_PointF FromObjectAxes(int quarters, CJXQ_PointF by) { return ToObjectAxes((4 - quarters) % 4, by); }

int QuartersOf(float degrees) {
  if (degrees > 45 && degrees <= 135) return 1;
  if (degrees > 135 && degrees <= 225) return 2;
  return degrees > 225 && degrees <= 315 ? 3 : 0;
}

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

std::vector<pdf::EditGuideLine> RectGuideLines(const CJXQ_FloatRect& rect) {
  if (rect.IsEmpty()) return {};
  const CJXQ_PointF middle = rect.Center();
  std::vector<pdf::EditGuideLine> lines;
  for (const float x : {rect.left, rect.right, middle.x})
    lines.push_back({.from = {x, rect.top}, .to = {x, rect.bottom}});
  for (const float y : {rect.top, rect.bottom, middle.y})
    lines.push_back({.from = {rect.left, y}, .to = {rect.right, y}});
  return lines;
}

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
  PostEvent1(std::move(met));
}

void CJXQPDF_EditAlignment::SnapMove(const CPDFSDK_ViewPage* page, const CJXQPDF_EditHandle& handle,
                                     float scale, float dx, float dy, CJXQ_FloatRect& rect) {
  if (editors::IsNearZero(scale) || !page || !page->PageViewGetPDFPage()) return;
  if (!ShowsGuides(page)) {
    rect.Translate(dx, dy);
    snaps_ = {};
    return;
  }
  const int quarters = QuartersOf(handle.GetRotation());
  const auto move = [&](CJXQ_PointF by_axes) {
    const CJXQ_PointF by = FromObjectAxes(quarters, by_axes);
    rect.Translate(by.x, by.y);
  };
  const CJXQ_PointF step = ToObjectAxes(quarters, {dx, dy});
  const auto along = [](int axis, float by) { return axis == 0 ? CJXQ_PointF{by, 0} : CJXQ_PointF{0, by}; };

  // An object that has snapped stays there until the pointer has moved far enough. Then it returns to the
  // pointer.
  for (const int axis : {0, 1}) {
    Snap& snap = snaps_[static_cast<size_t>(axis)];
    const float by = axis == 0 ? step.x : step.y;
    if (!snap.stuck) {
      move(along(axis, by));
      continue;
    }
    snap.accumulated += by;
    if (std::abs(snap.accumulated) - kSnapReach / scale - std::abs(snap.offset) <= kReleaseSlack) continue;
    move(along(axis, snap.accumulated + snap.offset));
    snap = {};
  }

  const std::vector<pdf::EditGuideLine> lines = RectGuideLines(rect);
  std::array<std::optional<float>, 2> best;  // for the page's x and y
  for (int i = 0; i < std::ssize(lines); ++i) {
    std::optional<float>& of_axis = best[IsVerticalLine(i) ? 0 : 1];
    const std::optional<float> distance = NearestSnap(page, handle, scale, lines[static_cast<size_t>(i)], i);
    if (distance && (!of_axis || std::abs(*distance) < std::abs(*of_axis))) of_axis = distance;
  }
  const CJXQ_PointF to_nearest = ToObjectAxes(quarters, {-best[0].value_or(0), -best[1].value_or(0)});
  for (const int axis : {0, 1}) {
    Snap& snap = snaps_[static_cast<size_t>(axis)];
    const bool runs_along_page_axis = quarters % 2 == 0;
    if (snap.stuck || !best[static_cast<size_t>(runs_along_page_axis ? axis : 1 - axis)]) continue;
    const float by = axis == 0 ? to_nearest.x : to_nearest.y;
    move(along(axis, by));
    snap = {.stuck = true, .accumulated = 0, .offset = -by};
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
