#pragma once

// Draws annotations from their stored appearances, or as a plain border where they have none.
//
//   context.AddLayer(page, page_to_device);
//   AnnotListDisplay(list, context, {.user_matrix = page_to_device, .options = &options});
//   context.Render(device, nullptr, &options);

#include <functional>
#include <memory>
#include <optional>
#include <string_view>

#include "base/geometry.h"
#include "graphics/device/fwd.h"
#include "pdf/annot/annotation.h"
#include "pdf/render/page/fwd.h"

namespace pdf {

struct AnnotDisplay {
  CJXQ_Matrix user_matrix = {};  // from the page to the device
  bool printing = false;
  const CJXQPDF_RenderOptions* options = nullptr;
  // This is called after an annotation's appearance has been drawn, with its list's display context.
  std::function<void(int display_context, CJXQPDF_Annot&, const CJXQ_Matrix& user_matrix)> on_drawn = {};

  // These three count for whole lists only.
  bool ordinary = true;
  bool widgets = true;
  std::optional<CJXQ_IntRect> clip = {};  // on the device
};

// A host's own way to draw pen strokes. The XML comes from the document: it may be hostile.
class InkMarkupRenderer {
 public:
  virtual ~InkMarkupRenderer() = default;
  virtual void Render(std::string_view xml, const CJXQ_FloatRect& rect) = 0;
};

struct PlacedAppearance {
  std::shared_ptr<CJXQPDF_Form> form;  // null if there is none
  CJXQ_Matrix matrix;                  // from the form's objects to the device
};

// Whether the annotation's flag may keep it from growing with the page.
enum class NoZoom : bool { Ignore, Obey };

}  // namespace pdf

// All that the flags and the optional content let show: widgets last, otherwise in the order of the list.
void AnnotListForEachShown(CJXQPDF_AnnotList& list, const pdf::AnnotDisplay& display,
                           const std::function<void(CJXQPDF_Annot&)>& draw);

// Draws those.
// A context gets layers, and the annotations must last until it has rendered them.
void AnnotListDisplay(CJXQPDF_AnnotList& list, CJXQPDF_RenderContext& context,
                      const pdf::AnnotDisplay& display);
void AnnotListDisplay(CJXQPDF_AnnotList& list, CJXQ_RenderDevice& device, const pdf::AnnotDisplay& display);

pdf::PlacedAppearance AnnotGetAppearanceFormAndMatrix(const CJXQPDF_Page& page, CJXQPDF_Annot& annot,
                                                      pdf::AppearanceMode mode,
                                                      const CJXQ_Matrix& user_matrix, pdf::NoZoom no_zoom);

// Draws one annotation, whatever its flags say. False if it has no appearance.
bool AnnotRenderAppearance(CJXQPDF_Annot& annot, CJXQPDF_Page& page, CJXQ_RenderDevice& device,
                           pdf::AppearanceMode mode, const pdf::AnnotDisplay& display);
// Draws the appearance without its texts, images and shadings, for an editor that draws the text itself.
bool AnnotRenderShapesOnly(CJXQPDF_Annot& annot, CJXQPDF_Page& page, CJXQ_RenderDevice& device,
                           pdf::AppearanceMode mode, const pdf::AnnotDisplay& display);
// Adds the appearance as a layer, or else the border. False if there is neither.
bool AnnotDrawToRenderContext(CJXQPDF_Annot& annot, const CJXQPDF_Page& page, CJXQPDF_RenderContext& context,
                              pdf::AppearanceMode mode, const pdf::AnnotDisplay& display);
