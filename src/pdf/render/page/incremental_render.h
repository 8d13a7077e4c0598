#pragma once

// Renders the layers of a context in steps. A page that is still being parsed is parsed on as it is drawn.
//
//   render.Start(&context, &device, &options);
//   while (render.state() == IncrementalRenderState::Running) render.Continue(&pause);

#include <cstdint>
#include <functional>
#include <memory>

#include "base/geometry.h"
#include "graphics/device/fwd.h"
#include "pdf/render/page/fwd.h"

class IJXQ_Pause;

enum class IncrementalRenderState : std::uint8_t { Ready = 0, Running = 1, Done = 2, Failed = 3 };

class CJXQPDF_IncrementalRender {
 public:
  CJXQPDF_IncrementalRender();
  ~CJXQPDF_IncrementalRender();

  // All three are borrowed, and the device is not to be used otherwise, until the work is done or this
  // object gone. Fails without context or device, and when called again.
  void Start(CJXQPDF_RenderContext* context, CJXQ_RenderDevice* device,
             const CJXQPDF_RenderOptions* options = nullptr);
  void Continue(IJXQ_Pause* pause = nullptr);
  IncrementalRenderState state() const { return state_; }

  // Whoever shows the page sets these: to wait for an editor before each step, and to draw form fields after
  // the last layer. Either may be empty.
  std::function<void()> before_step;
  std::function<void(CJXQ_RenderDevice&)> on_finished;

 private:
  // These return false when they stop for the pause.
  bool ContinueLayer(const CJXQPDF_RenderLayer& layer, IJXQ_Pause* pause);
  bool DrawPendingObjects(const CJXQPDF_RenderLayer& layer, IJXQ_Pause* pause);

  IncrementalRenderState state_ = IncrementalRenderState::Ready;
  CJXQPDF_RenderContext* context_ = nullptr;
  CJXQ_RenderDevice* device_ = nullptr;
  const CJXQPDF_RenderOptions* options_ = nullptr;
  size_t layer_index_ = 0;
  size_t object_index_ = 0;
  std::unique_ptr<pdf::RenderRun> run_;
  std::unique_ptr<pdf::LayerCanvas> canvas_;  // of the layer in progress
  CJXQ_FloatRect view_;
};
