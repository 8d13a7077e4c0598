/*
 * Collects layers and draws them in the order they were added, onto a device or into a bitmap.
 * Render holds the context's lock throughout and shares one run between the layers; for each it
 * takes the layer's guard, draws the objects and then calls back.
 */
#include "pdf/render/page/render_context.h"

#include "pdf/page/page.h"
#include "pdf/render/page/layer_canvas.h"

// Without a guard the returned lock owns nothing, so the caller need not tell the cases apart.
std::unique_lock<std::recursive_mutex> CJXQPDF_RenderLayer::LockGuard() const {
  return guard ? std::unique_lock(*guard) : std::unique_lock<std::recursive_mutex>();
}

void CJXQPDF_RenderLayer::ReportDrawn(CJXQ_RenderDevice& device) const {
  if (!on_drawn) return;
  // Keeps a clip or other state that the callback sets from reaching the next layer.
  device.SaveState();
  on_drawn();
  device.RestoreState();
}

void CJXQPDF_RenderContext::Init(CJXQPDF_Page& page) {
  InitForDocument(page.GetDocument(), page.GetResources(), page.GetRenderCache());
}

void CJXQPDF_RenderContext::InitForDocument(CJXQPDF_Document* document, CJXQPDF_Dictionary* page_resources,
                                            CJXQPDF_PageImageCache* image_cache) {
  document_ = document;
  page_resources_ = page_resources;
  image_cache_ = image_cache;
}

void CJXQPDF_RenderContext::AddLayer(CJXQPDF_PageObjects& objects, const CJXQ_Matrix& matrix,
                                     std::function<void()> on_drawn, std::recursive_mutex* guard) {
  const std::scoped_lock lock(mutex_);
  layers_.push_back({&objects, matrix, std::move(on_drawn), guard});
}

void CJXQPDF_RenderContext::AddCallbackLayer(std::function<void()> on_drawn) {
  const std::scoped_lock lock(mutex_);
  // Without objects Render draws nothing, but still calls back at this layer's place in the order.
  layers_.push_back({nullptr, {}, std::move(on_drawn)});
}

void CJXQPDF_RenderContext::Render(CJXQ_RenderDevice& device, const CJXQPDF_PageObject* stop_object,
                                   const CJXQPDF_RenderOptions* options, const CJXQ_Matrix* extra_matrix) {
  const std::scoped_lock lock(mutex_);
  pdf::RenderRun run(*this, device, PageToDevice() * (extra_matrix ? *extra_matrix : CJXQ_Matrix{}));
  // Layers added meanwhile are first drawn by the next call.
  for (const CJXQPDF_RenderLayer& layer : std::vector(layers_)) {  // a copy, since callbacks may add layers
    const auto guard = layer.LockGuard();
    if (layer.objects) {
      const CJXQ_Matrix matrix = extra_matrix ? layer.matrix * *extra_matrix : layer.matrix;
      pdf::DrawLayer(run, device, *layer.objects, matrix, options, stop_object);
    }
    // Noted before the run can end below, so a stopped rendering still reports what it lost.
    has_lost_content_ |= run.HasLostContent();
    layer.ReportDrawn(device);
    if (run.stopped) return;
  }
}

void CJXQPDF_RenderContext::AppendLayerAndRender(CJXQ_RenderDevice& device, CJXQPDF_PageObjects& objects,
                                                 const CJXQ_Matrix& matrix,
                                                 const CJXQPDF_RenderOptions* options) {
  // The layer stays in the list, so a second call draws the earlier one again as well.
  AddLayer(objects, matrix);
  Render(device, nullptr, options);
}

void CJXQPDF_RenderContext::RenderIntoBitmap(CJXQ_DIBitmap& bitmap, const CJXQPDF_PageObject* stop_object,
                                             const CJXQPDF_RenderOptions* options,
                                             const CJXQ_Matrix* extra_matrix) {
  CJXQ_GeDevice device;
  if (!bitmap.HasBuffer() || !device.Attach(&bitmap)) return;
  // Earlier content of the bitmap is lost, and the layers are drawn on opaque white even if the
  // format has alpha.
  bitmap.Clear(pdf::kOpaqueWhite);
  Render(device, stop_object, options, extra_matrix);
}
