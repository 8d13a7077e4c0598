#pragma once

#include <vector>

#include "graphics/device/fwd.h"
#include "pdf/page/state/clip_path.h"
#include "pdf/render/page/fwd.h"

namespace pdf {

// Keeps a device's clip in step with the objects being drawn. Neighbours mostly differ in their last clip
// path only, so the paths get saved states of their own and those in common are not scanned again.
class AppliedClip {
 public:
  explicit AppliedClip(CJXQ_RenderDevice& device) : device_(device) {}
  AppliedClip(const AppliedClip&) = delete;
  AppliedClip& operator=(const AppliedClip&) = delete;
  ~AppliedClip();

  void ApplyObjectClip(const CJXQPDF_ClipPath& clip, const CJXQ_Matrix& matrix,
                       const CJXQPDF_RenderOptions& options);

 private:
  size_t CountFreeStates() const;
  // Tells before the next clip is applied, with `left` to go, whether the device's state is saved for it.
  bool IsWorthAState(size_t left) const;
  void SaveState();
  // Leaves at most so many clips in force.
  void GoBackTo(size_t count);

  CJXQ_RenderDevice& device_;
  CJXQPDF_ClipPath clip_;
  CJXQ_Matrix matrix_;
  size_t applied_ = 0;         // clips in force
  std::vector<size_t> saved_;  // how many were in force at each saved state; the first is none
};

}  // namespace pdf
