#include "pdf/render/page/render_setup.h"

#include <algorithm>

#include "base/limits.h"
#include "host/engine_context.h"
#include "pdf/core/page/form.h"
#include "pdf/render/device/render_device.h"

namespace pdf {
namespace {

int64_t WorkAllowedOn(const CJXQ_RenderDevice& device) {
  const int64_t pixels = int64_t{device.width()} * device.height();
  return std::max(base::limits::kRenderWork, pixels * base::limits::kRenderWorkPerPixel);
}

}  // namespace

RenderRun::RenderRun(CJXQPDF_RenderContext& context, const CJXQ_RenderDevice& device)
    : context(context), budget(WorkAllowedOn(device)) {
  const CJXQ_EngineContext* engine = GetThreadEngineContext();
  small_text_as_paths = engine && engine->HasFeature(host::kThinLinesAndSmallText);
}

RenderRun::~RenderRun() = default;

RenderSetup RenderSetup::ChildWithOwnState(const CJXQPDF_Form& form) const {
  RenderSetup child;
  child.options = options;
  child.level = level + 1;
  child.form_resources = form.GetResources();
  child.shape_only = shape_only;
  child.group_family = group_family;
  child.in_luminosity_mask = in_luminosity_mask;
  return child;
}

RenderSetup RenderSetup::ChildMovedBy(const CJXQ_Matrix& shift) const {
  RenderSetup child = Child();
  child.fill.pattern_owner_to_device.Concat(shift);
  child.stroke.pattern_owner_to_device.Concat(shift);
  child.knockout = false;
  return child;
}

}  // namespace pdf
