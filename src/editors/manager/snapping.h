#pragma once

// Aligns a dragged object with others: it snaps where its edges or its centre meet theirs, and the
// application shows guide lines there.

#include <array>
#include <vector>

#include "editors/fwd.h"
#include "editors/manager/overlay.h"
#include "editors/section/controller/drag_geometry.h"

class CJXQPDF_EditAlignment final : public CJXQPDF_EditDrawDevice {
 public:
  CJXQPDF_EditAlignment(CPDFDoc_Environment& environment, const EditHandleRegistry& registry)
      : CJXQPDF_EditDrawDevice(environment), registry_(registry) {}

  bool disabled = false;  // objects do not snap, and there are no guides

  // Forgets the last drag.
  void Reset();

  // Moves the rectangle by (dx, dy), and further if it snaps to something.
  void SnapMove(const CPDFSDK_ViewPage* page, const CJXQPDF_EditHandle& handle, float scale, float dx,
                float dy, CJXQ_FloatRect& rect);
  // Moves the rectangle without snapping, and shows the guides.
  void PostGuides(const CJXQPDF_EditHandle& handle, float scale, float dx, float dy, CJXQ_FloatRect& rect);
  // Moves the edges that belong to the grip, and shows the guides.
  void TrackResizeRect(const CJXQPDF_EditHandle& handle, float scale, int grip, float dx, float dy,
                       CJXQ_FloatRect& rect);
  // Shows the guides of a rectangle that is turned by `angle` degrees about the centre of the page.
  void PostGuidesRotated(const CJXQPDF_EditHandle& handle, float scale, const CJXQ_FloatRect& rect,
                         float angle);

  // Returns the smallest distance from the guide to an edge or centre of another object, if one is near.
  // `index` is that of the guide in RectGuideLines.
  std::optional<float> NearestSnap(const CPDFSDK_ViewPage* page, const CJXQPDF_EditHandle& handle,
                                   float scale, const pdf::EditGuideLine& guide, int index);
  bool HasGuideAt(const CPDFSDK_ViewPage* page, const CJXQPDF_EditHandle& handle, float scale,
                  const pdf::EditGuideLine& guide, int index);

 private:
  // The sorted edges and centres of the other objects. They are collected once for each drag, since a page
  // may have thousands.
  struct Targets {
    const CPDFSDK_ViewPage* page = nullptr;
    const CJXQPDF_EditHandle* handle = nullptr;
    std::array<std::vector<float>, 2> places;  // x, y
  };
  const std::vector<float>& TargetsOf(const CPDFSDK_ViewPage* page, const CJXQPDF_EditHandle& handle,
                                      int index);
  void PostMetGuides(const CPDFSDK_ViewPage* page, const CJXQPDF_EditHandle& handle, float scale,
                     const CJXQ_FloatRect& rect);
  bool ShowsGuides(const CPDFSDK_ViewPage* page) const;

  const EditHandleRegistry& registry_;
  Targets targets_;
  std::array<editors::SnapAxis, 2> snaps_;  // x, y
};
