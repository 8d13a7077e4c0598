#pragma once

// Tells the application which frames, grips and guides to paint over the page. Nothing here paints.

#include <optional>
#include <span>
#include <vector>

#include "base/geometry.h"
#include "editors/fwd.h"
#include "editors/manager/grips.h"
#include "pdf/interaction/edit_overlay.h"
#include "pdf/sdk/fwd.h"

namespace editors {

// What a drag shows of an object: a rectangle, and where it is turned to.
struct Outline {
  CJXQ_FloatRect rect;
  CJXQ_Matrix matrix;
};

namespace colour {
inline constexpr uint32_t kFrame = 0x780D0D0D;  // tables and the selection band too
inline constexpr uint32_t kSelect = 0xFF1E5FC7;
inline constexpr uint32_t kOutline = 0xFF1E5FC7;
inline constexpr uint32_t kHoverFill = 0x331F69E0;
inline constexpr uint32_t kHoverFillAlternative = 0x4AFFFFFF;
inline constexpr uint32_t kSelectedCell = 0x96C8C8C8;
inline constexpr uint32_t kScannedText = 0xFF0A6CFF;
inline constexpr uint32_t kScannedTextSelect = 0xFF3B89FF;
inline constexpr uint32_t kScannedTextLine = 0xFF0063F4;
}  // namespace colour

pdf::EditFrameRecord MakeFrameRecord(const CPDFSDK_ViewPage& page, const CJXQ_FloatRect& rect,
                                     const CJXQ_Matrix& matrix, uint32_t colour, float line_width = 1,
                                     float dash = 0);

}  // namespace editors

class CJXQPDF_EditDrawDevice {
 public:
  explicit CJXQPDF_EditDrawDevice(CPDFDoc_Environment& environment) : environment_(environment) {}
  virtual ~CJXQPDF_EditDrawDevice() = default;

  CPDFDoc_Environment& GetEnvironment() const { return environment_; }
  float ViewScale() const { return view_scale_; }
  void StoreViewScale(float scale) { view_scale_ = scale; }
  float GetViewScale() const;  // device pixels per unit of the page, as the application says now

  // A frame with grips.
  virtual void DrawSelectionFrame(CPDFSDK_ViewPage* page, float scale, const CJXQ_FloatRect& rect,
                                  float rotation);

  void PostNotice(pdf::EditNotice notice) const;
  void PostFrameList(const CPDFSDK_ViewPage& page, std::vector<pdf::EditFrameRecord> frames) const;
  void PostEmptyFrameList(const CPDFSDK_ViewPage& page) const { PostFrameList(page, {}); }
  void PostHoverFrame(const CPDFSDK_ViewPage& page, const CJXQ_FloatRect& rect,
                      uint32_t colour = editors::colour::kHoverFill) const;
  void PostOutlines(const CPDFSDK_ViewPage& page, std::span<const editors::Outline> outlines,
                    uint32_t colour) const;
  void PostEvent1(std::vector<pdf::EditGuideLine> guides) const;
  void PostEvent5(const pdf::RotationAngleRecord& angle) const;
  // Sets its colours. A table that is being edited, or else the one under the pointer.
  void PostTable(pdf::TableOverlayRecord record, bool is_edited) const;
  int QueryHostDrawMode() const;
  void SetCursor(int cursor) const;

  // Asks for a repaint of the rectangle, which is turned by `angle` degrees about the page's centre, and of
  // the controls around it. An empty one stands for the page.
  void InvalidateArea(const CPDFSDK_ViewPage* page, const CJXQ_FloatRect& rect, float angle = 0);

  void BeginNoRefresh() const;
  void EndNoRefresh() const;

 protected:
  void Notify(const pdf::EditNotifyEvent& event) const;
  // What DrawSelectionFrame posts. Nothing without a page, or at scale 0.
  std::optional<pdf::SelectionFrameRecord> MakeSelectionFrame(const CPDFSDK_ViewPage* page, float scale,
                                                              const CJXQ_FloatRect& rect,
                                                              float rotation) const;

 private:
  CPDFDoc_Environment& environment_;
  float view_scale_ = 1;
};

namespace editors {

// Nothing is repainted as long as it lives.
class [[nodiscard]] NoRefresh {
 public:
  explicit NoRefresh(const CJXQPDF_EditDrawDevice& device) : device_(device) { device_.BeginNoRefresh(); }
  NoRefresh(const NoRefresh&) = delete;
  NoRefresh& operator=(const NoRefresh&) = delete;
  ~NoRefresh() { device_.EndNoRefresh(); }

 private:
  const CJXQPDF_EditDrawDevice& device_;
};

}  // namespace editors
