#include "pdf/render/page/render_setup.h"

#include <algorithm>
#include <cmath>

#include "base/limits.h"
#include "graphics/device/render_device.h"
#include "pdf/page/form.h"
#include "services/engine_context.h"

namespace pdf {
namespace {

double BudgetFactor(const CJXQ_RenderDevice& device, const CJXQ_Matrix& m) {
  const double usual_pages =
      static_cast<double>(device.width()) * device.height() / base::limits::kPixelsOfUsualPage;
  const double pixels_per_square_unit = std::abs(double{m.a} * m.d - double{m.b} * m.c);
  return std::max(1.0, std::min(usual_pages, pixels_per_square_unit));
}

}  // namespace

RenderRun::RenderRun(CJXQPDF_RenderContext& context, const CJXQ_RenderDevice& device,
                     const CJXQ_Matrix& page_to_device)
    : RenderRun(context, BudgetFactor(device, page_to_device)) {}

RenderRun::RenderRun(CJXQPDF_RenderContext& context, double budget_factor)
    : context(context),
      budget(std::llround(base::limits::kRenderWork * budget_factor)),
      top_level_budget(budget),
      free_buffer_bytes(std::llround(base::limits::kRenderBufferBytes * budget_factor)) {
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
