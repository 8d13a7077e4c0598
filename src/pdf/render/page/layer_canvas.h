#pragma once

#include <optional>

#include "pdf/render/page/render_buffer.h"
#include "pdf/render/page/render_status.h"

namespace pdf {

// All that lives while the objects of one layer are drawn, at once or in steps.
class LayerCanvas {
 public:
  // Options that the device carries win over `options`, which may be null.
  LayerCanvas(RenderRun& run, CJXQ_RenderDevice& device, const CJXQPDF_PageObjects& objects,
              const CJXQ_Matrix& matrix, const CJXQPDF_RenderOptions* options,
              const CJXQPDF_PageObject* stop_object = nullptr);

  CJXQPDF_RenderStatus& status() { return *status_; }
  const CJXQ_Matrix& matrix() const { return matrix_; }  // for the status

  // Must be called after the last object; the status is gone then.
  void Finish();

 private:
  CJXQ_RenderDevice& device_;
  CJXQ_Matrix matrix_;
  std::optional<CJXQPDF_ScaledRenderBuffer>
      group_;  // for an isolated layer, which must not blend with the paper
  std::optional<CJXQPDF_RenderStatus> status_;
};

// All objects of a layer at once.
void DrawLayer(RenderRun& run, CJXQ_RenderDevice& device, const CJXQPDF_PageObjects& objects,
               const CJXQ_Matrix& matrix, const CJXQPDF_RenderOptions* options,
               const CJXQPDF_PageObject* stop_object = nullptr);

}  // namespace pdf
