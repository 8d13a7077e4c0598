#pragma once

#include "graphics/device/fwd.h"
#include "pdf/page/state/clip_path.h"
#include "pdf/render/page/fwd.h"

namespace pdf {

// Keeps a device's clip in step with the objects being drawn. Neighbours mostly differ in their last clip
// path only, so every path gets a saved state of its own and those in common are not scanned again.
class AppliedClip {
 public:
  explicit AppliedClip(CJXQ_RenderDevice& device) : device_(device) {}
  AppliedClip(const AppliedClip&) = delete;
  AppliedClip& operator=(const AppliedClip&) = delete;
  ~AppliedClip() { KeepStates(0); }

  void ApplyObjectClip(const CJXQPDF_ClipPath& clip, const CJXQ_Matrix& matrix,
                       const CJXQPDF_RenderOptions& options);

 private:
  size_t CountPathsInCommon(const CJXQPDF_ClipPath& clip) const;
  void KeepStates(size_t count);
  void PushState();

  CJXQ_RenderDevice& device_;
  CJXQPDF_ClipPath clip_;
  CJXQ_Matrix matrix_;
  size_t saved_states_ = 0;
};

}  // namespace pdf
