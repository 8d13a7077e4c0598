#pragma once

// Makes a dragged object stick where its edges or centre meet those of others, and shows the guides.

#include <array>
#include <vector>

#include "editors/fwd.h"
#include "editors/manager/overlay.h"

// Left, right and vertical centre line; top, bottom and horizontal centre line. None for an empty rectangle.
std::vector<pdf::EditGuideLine> RectGuideLines(const CJXQ_FloatRect& rect);

class CJXQPDF_EditAlignment final : public CJXQPDF_EditDrawDevice {
 public:
  CJXQPDF_EditAlignment(CPDFDoc_Environment& environment, const EditHandleRegistry& registry)
      : CJXQPDF_EditDrawDevice(environment), registry_(registry) {}

  bool disabled = false;  // nothing sticks, no guides

  // For a new drag.
  void Reset();

  // Moves the rectangle, and makes it stick.
  void SnapMove(const CPDFSDK_ViewPage* page, const CJXQPDF_EditHandle& handle, float scale, float dx,
                float dy, CJXQ_FloatRect& rect);
  // Only moves it, and shows the guides.
  void PostGuides(const CJXQPDF_EditHandle& handle, float scale, float dx, float dy, CJXQ_FloatRect& rect);
  // Moves the edges that belong to the grip.
  void TrackResizeRect(const CJXQPDF_EditHandle& handle, float scale, int grip, float dx, float dy,
                       CJXQ_FloatRect& rect);
  // `rect` is turned by `angle` degrees about the page's centre.
  void PostGuidesRotated(const CJXQPDF_EditHandle& handle, float scale, const CJXQ_FloatRect& rect,
                         float angle);

  // The smallest difference between the guide and an edge or centre of another object. Both ask for a line of
  // RectGuideLines by its index.
  std::optional<float> NearestSnap(const CPDFSDK_ViewPage* page, const CJXQPDF_EditHandle& handle,
                                   float scale, const pdf::EditGuideLine& guide, int index);
  bool HasGuideAt(const CPDFSDK_ViewPage* page, const CJXQPDF_EditHandle& handle, float scale,
                  const pdf::EditGuideLine& guide, int index);

 private:
  // Edges and centres of the other objects, sorted. Collected once a drag: a page may have thousands.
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
  // By axis of the object: how far the pointer has come since it stuck, and how far it was shifted then.
  struct Snap {
    bool stuck = false;
    float accumulated = 0, offset = 0;
  };
  std::array<Snap, 2> snaps_;
};
