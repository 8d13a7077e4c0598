/*
 * Draws a context's layers one after another and can stop between objects, within one or after a
 * layer. The layer and object indexes, the canvas and the run survive between calls, so Continue
 * resumes where it left off. Start has to come first. Parsing is interleaved with drawing, except
 * for isolated layers, which are parsed to the end beforehand.
 */
#include "pdf/render/page/incremental_render.h"

#include "base/pause.h"
#include "pdf/page/page_objects.h"
#include "pdf/render/page/layer_canvas.h"
#include "pdf/render/page/render_context.h"
#include "services/host_module.h"

namespace {

int ObjectsBetweenPauses() {
  IJXQ_HostModule* module = GetThreadHostModule();
  return (module ? module->render_module.GetRenderSettings() : host::RenderSettings{}).objects_between_pauses;
}

bool IsParsing(const CJXQPDF_PageObjects& objects) {
  return objects.GetParseState() == pdf::ParseState::Parsing;
}

}  // namespace

CJXQPDF_IncrementalRender::CJXQPDF_IncrementalRender() = default;
CJXQPDF_IncrementalRender::~CJXQPDF_IncrementalRender() = default;

void CJXQPDF_IncrementalRender::Start(CJXQPDF_RenderContext* context, CJXQ_RenderDevice* device,
                                      const CJXQPDF_RenderOptions* options) {
  // A second call fails even while rendering is under way, and Continue then does nothing more.
  if (state_ != IncrementalRenderState::Ready || !context || !device) {
    state_ = IncrementalRenderState::Failed;
    return;
  }
  context_ = context;
  device_ = device;
  options_ = options;
  run_ = std::make_unique<pdf::RenderRun>(*context, *device, context->PageToDevice());
  state_ = IncrementalRenderState::Running;
}

void CJXQPDF_IncrementalRender::Continue(IJXQ_Pause* pause) {
  if (state_ != IncrementalRenderState::Running) return;
  if (before_step) before_step();
  while (layer_index_ < context_->layers_.size()) {
    const CJXQPDF_RenderLayer layer = context_->layers_[layer_index_];  // its callback may add layers
    const auto guard = layer.LockGuard();
    if (layer.objects && !ContinueLayer(layer, pause)) return;
    layer.ReportDrawn(*device_);
    // Advanced before the pause is checked, or the next call would draw and report the finished
    // layer again.
    ++layer_index_;
    if (base::ShouldPause(pause)) return;
  }
  // The run ends before the callback gets the device to draw on.
  run_.reset();
  if (on_finished) on_finished(*device_);
  state_ = IncrementalRenderState::Done;
}

bool CJXQPDF_IncrementalRender::ContinueLayer(const CJXQPDF_RenderLayer& layer, IJXQ_Pause* pause) {
  CJXQPDF_PageObjects& objects = *layer.objects;
  // Whether an isolated layer needs a buffer of its own shows only when all of it is known.
  const bool must_know_all = objects.GetTransparency().isolated;
  // Parses on only when the known objects have been drawn or the whole layer is needed first.
  if (IsParsing(objects) && (must_know_all || object_index_ >= objects.CountObjects()))
    objects.ContinueParse(pause);
  if (IsParsing(objects) && must_know_all) return false;

  if (!DrawPendingObjects(layer, pause)) return false;
  // With a pause, control goes back to the caller between portions of the page. Without one,
  // parsing and drawing take turns until the layer is complete.
  if (IsParsing(objects)) return !pause && ContinueLayer(layer, pause);
  canvas_->Finish();
  canvas_.reset();
  context_->has_lost_content_ |= run_->HasLostContent() || objects.HasLostContent();
  // The next layer counts its objects from the start and, with the canvas gone, gets one of its
  // own.
  object_index_ = 0;
  return true;
}

bool CJXQPDF_IncrementalRender::DrawPendingObjects(const CJXQPDF_RenderLayer& layer, IJXQ_Pause* pause) {
  if (!canvas_) {
    canvas_ = std::make_unique<pdf::LayerCanvas>(*run_, *device_, *layer.objects, layer.matrix, options_);
    view_ = canvas_->status().VisibleArea(canvas_->matrix());
  }
  int objects_left = ObjectsBetweenPauses();
  while (CJXQPDF_PageObject* object = layer.objects->GetObjectAtIndex(object_index_)) {
    const bool shows = pdf::IsInView(object->GetPaintedBox(), view_);
    // An object that stopped midway keeps its index, so the next call continues it.
    if (shows && canvas_->status().ContinueObject(*object, canvas_->matrix(), pause)) return false;
    ++object_index_;
    // Forms and shadings lead to a pause check at once, other objects by number: if 100 are
    // allowed, the hundredth one drawn does. Objects out of view do not count.
    if (!shows || (!object->IsForm() && !object->IsShading() && --objects_left > 0)) continue;
    if (base::ShouldPause(pause)) return false;
    objects_left = ObjectsBetweenPauses();
  }
  return true;
}
