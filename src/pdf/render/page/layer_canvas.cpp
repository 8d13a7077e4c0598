/*
 * Draws the objects of one layer either straight onto the device or, for an isolated layer that
 * needs its background's alpha, into a transparent buffer. The constructor picks the target, the
 * caller draws through the status with matrix(), and Finish() puts the buffer onto the device.
 */
#include "pdf/render/page/layer_canvas.h"

#include "pdf/page/page_objects.h"

namespace pdf {

LayerCanvas::LayerCanvas(RenderRun& run, CJXQ_RenderDevice& device, const CJXQPDF_PageObjects& objects,
                         const CJXQ_Matrix& matrix, const CJXQPDF_RenderOptions* options,
                         const CJXQPDF_PageObject* stop_object)
    : device_(device), matrix_(matrix) {
  RenderSetup setup;
  if (device.render_options()) options = device.render_options();
  if (options) setup.options = *options;
  setup.stop_object = stop_object;

  if (objects.GetTransparency().isolated && objects.IsBackgroundAlphaNeeded()) {
    if (group_.emplace(run).Setup(device.GetClipBox())) {
      matrix_.Concat(group_->matrix());
    } else {
      // With an empty clip box or no room for the buffer, the layer is drawn directly onto the
      // device.
      group_.reset();
    }
  }
  status_.emplace(run, group_ ? group_->device() : device, setup);
}

void LayerCanvas::Finish() {
  // The status draws into the buffer, so it ends before the buffer is put down.
  status_.reset();
  if (group_) group_->PutToDevice(device_);
}

void DrawLayer(RenderRun& run, CJXQ_RenderDevice& device, const CJXQPDF_PageObjects& objects,
               const CJXQ_Matrix& matrix, const CJXQPDF_RenderOptions* options,
               const CJXQPDF_PageObject* stop_object) {
  LayerCanvas canvas(run, device, objects, matrix, options, stop_object);
  canvas.status().DrawObjectList(objects, canvas.matrix());
  canvas.Finish();
}

}  // namespace pdf
