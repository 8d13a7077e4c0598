#pragma once

// Tells the application which frames, grips and guides it shall paint over the page.

#include <optional>
#include <span>
#include <vector>

#include "base/geometry.h"
#include "editors/fwd.h"
#include "editors/manager/grips.h"
#include "pdf/interaction/edit_overlay.h"
#include "pdf/sdk/fwd.h"

namespace editors {

// While an object is dragged, the application shows this rectangle, transformed by the matrix.
struct Outline {
  CJXQ_FloatRect rect;
  CJXQ_Matrix matrix;
};

namespace color {
inline constexpr uint32_t kFrame = 0x780D0D0D;  // also of tables and of the selection rectangle
inline constexpr uint32_t kSelect = 0xFF1E5FC7;
inline constexpr uint32_t kOutline = 0xFF1E5FC7;
inline constexpr uint32_t kHoverFill = 0x331F69E0;
inline constexpr uint32_t kHoverFillAlternative = 0x4AFFFFFF;
inline constexpr uint32_t kSelectedCell = 0x96C8C8C8;
inline constexpr uint32_t kScannedText = 0xFF0A6CFF;
inline constexpr uint32_t kScannedTextSelect = 0xFF3B89FF;
inline constexpr uint32_t kScannedTextLine = 0xFF0063F4;
}  // namespace color

pdf::EditFrameRecord MakeFrameRecord(const CPDFSDK_ViewPage& page, const CJXQ_FloatRect& rect,
                                     const CJXQ_Matrix& matrix, uint32_t color, float line_width = 1,
                                     float dash = 0);

}  // namespace editors

class CJXQPDF_EditDrawDevice {
 public:
  explicit CJXQPDF_EditDrawDevice(CPDFDoc_Environment& environment) : environment_(environment) {}
  virtual ~CJXQPDF_EditDrawDevice() = default;

  CPDFDoc_Environment& GetEnvironment() const { return environment_; }
  float DrawnScale() const { return drawn_scale_; }  // as it was when this was last painted
  void StoreDrawnScale(float scale) { drawn_scale_ = scale; }
  float GetViewScale() const;  // device pixels per unit of the page, as the application says now

  // Shows the frame around a selected object, with its grips.
  virtual void DrawSelectionFrame(CPDFSDK_ViewPage* page, float scale, const CJXQ_FloatRect& rect,
                                  float rotation);

  void PostNotice(pdf::EditNotice notice) const;
  void PostFrameList(const CPDFSDK_ViewPage& page, std::vector<pdf::EditFrameRecord> frames) const;
  void PostEmptyFrameList(const CPDFSDK_ViewPage& page) const { PostFrameList(page, {}); }
  void PostHoverFrame(const CPDFSDK_ViewPage& page, const CJXQ_FloatRect& rect,
                      uint32_t color = editors::color::kHoverFill) const;
  void PostOutlines(const CPDFSDK_ViewPage& page, std::span<const editors::Outline> outlines,
                    uint32_t color) const;
  void PostGuideLines(std::vector<pdf::EditGuideLine> guides) const;
  void PostRotationAngle(const pdf::RotationAngleRecord& angle) const;
  // Shows the frame and the controls of the table that is being edited, or of the one under the pointer. Sets
  // the colours of the record.
  void PostTable(pdf::TableOverlayRecord record, bool is_edited) const;
  int QueryHostDrawMode() const;
  void SetCursor(int cursor) const;

  // Asks the application to repaint a rectangle and the controls around it. The rectangle is turned by
  // `angle` degrees about the centre of the page; an empty one means the whole page.
  void InvalidateArea(const CPDFSDK_ViewPage* page, const CJXQ_FloatRect& rect, float angle = 0);

  void BeginNoRefresh() const;
  void EndNoRefresh() const;

 protected:
  void Notify(const pdf::EditNotifyEvent& event) const;
  // Returns what DrawSelectionFrame posts; nothing without a page, or at scale 0.
  std::optional<pdf::SelectionFrameRecord> MakeSelectionFrame(const CPDFSDK_ViewPage* page, float scale,
                                                              const CJXQ_FloatRect& rect,
                                                              float rotation) const;

 private:
  CPDFDoc_Environment& environment_;
  float drawn_scale_ = 1;
};

namespace editors {

// Suspends repainting during its lifetime.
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
