/*
 * Sets the limits of one rendering and derives the setups that nested content starts from. The
 * work budgets grow with resolution, picture size and file size, and both budgets of a run get the
 * same amount. Child setups carry options and state inwards, one level deeper each time.
 */
#include "pdf/render/page/render_setup.h"

#include <algorithm>
#include <cmath>

#include "base/limits.h"
#include "graphics/device/render_device.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/form.h"
#include "pdf/render/page/render_context.h"
#include "services/engine_context.h"

namespace pdf {
namespace {

using namespace base::limits;

int64_t PixelsOf(const CJXQ_RenderDevice& device) { return int64_t{device.width()} * device.height(); }

int64_t WorkFor(const CJXQPDF_Document* document, int64_t pixels, const CJXQ_Matrix& m) {
  const double usual_pages = static_cast<double>(pixels) / kPixelsOfUsualPage;
  const double pixels_per_square_unit = std::abs(double{m.a} * m.d - double{m.b} * m.c);
  // The smaller of the two counts, so neither a large device at low zoom nor high zoom on a small
  // one raises the factor alone. A scale of 2 gives 4 pixels a square unit, but on a device of 3
  // usual pages the factor is 3.
  const double factor = std::max(1.0, std::min(usual_pages, pixels_per_square_unit));
  const int64_t file_size = document ? document->GetFileSize() : 0;
  return std::llround(kRenderWork * factor) + file_size * kWorkPerFileByte +
         std::min(pixels * kRenderWorkPerPixel, kMaxRenderWorkForPixels);
}

}  // namespace

int64_t RenderWorkFor(const CJXQPDF_Document& document, const CJXQ_RenderDevice& device,
                      const CJXQ_Matrix& page_to_device) {
  // Twice, because a run has two budgets of this size.
  return 2 * WorkFor(&document, PixelsOf(device), page_to_device);
}

RenderRun::RenderRun(CJXQPDF_RenderContext& context, const CJXQ_RenderDevice& device,
                     const CJXQ_Matrix& page_to_device)
    : RenderRun(context, PixelsOf(device), page_to_device) {}

RenderRun::RenderRun(CJXQPDF_RenderContext& context) : RenderRun(context, kPixelsOfUsualPage, {}) {}

RenderRun::RenderRun(CJXQPDF_RenderContext& context, int64_t pixels, const CJXQ_Matrix& page_to_device)
    : context(context),
      budget(WorkFor(context.document(), pixels, page_to_device)),
      top_level_budget(WorkFor(context.document(), pixels, page_to_device)),
      free_buffer_bytes(
          std::max(kRenderBufferBytes, pixels * BytesPerPixel(DIB_Argb32) * kMaxDeviceSizedBuffers)) {
  const CJXQ_EngineContext* engine = GetThreadEngineContext();
  small_text_as_paths = engine && engine->HasFeature(host::kThinLinesAndSmallText);
}

// Defined here, where CJXQPDF_Form is complete, as destroying the owned soft mask forms requires.
RenderRun::~RenderRun() = default;

RenderSetup RenderSetup::ChildWithOwnState(const CJXQPDF_Form& form) const {
  // Starts from the defaults, so paints, opacity, stop object and knockout are not handed down; a
  // new field is not either unless it is copied here.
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
  // Pattern origins must follow the content to the other device, or the pattern would slip against
  // it.
  child.fill.pattern_owner_to_device.Concat(shift);
  child.stroke.pattern_owner_to_device.Concat(shift);
  child.knockout = false;
  return child;
}

}  // namespace pdf
