#pragma once

#include <memory>

#include "base/function_ref.h"
#include "base/geometry.h"
#include "graphics/bitmap/bitmap.h"
#include "pdf/page/images/image_loader.h"
#include "pdf/render/page/render_setup.h"

class CJXQPDF_ScaledRenderBuffer;

// Draws one image object: decodes it, then scales it onto the device. Both may pause.
class CJXQPDF_ImageRenderer {
 public:
  // Status and object must outlive the renderer.
  CJXQPDF_ImageRenderer(CJXQPDF_RenderStatus& status, const CJXQPDF_ImageObject& object,
                        const CJXQ_Matrix& matrix);

  void Start();
  // Returns true while there is more to do.
  bool Continue(IJXQ_Pause* pause);

  // Draws a star and a dashed frame, if the object's graphics state marks it as important.
  void DrawEmphasisMark() const;

 private:
  enum class State { Done, Loading, Drawing };

  void Load(base::FunctionRef<bool()> load);
  void PrepareSource();
  pdf::ScaleOptions ChooseScaling() const;
  bool Overprints() const;
  void StartDrawingSource();
  void DrawMaskedImage();
  void DrawPatternMask();
  void DrawInto(CJXQPDF_ScaledRenderBuffer& buffer, const CJXQ_DIBSource& source) const;

  CJXQPDF_RenderStatus& status_;
  const CJXQPDF_ImageObject& object_;
  const CJXQ_Matrix object_to_device_;
  const CJXQ_Matrix image_to_device_;  // from the unit square
  const pdf::Paint paint_;
  State state_ = State::Done;
  bool was_decoded_ = false;  // before this drawing
  CJXQ_IntRect rect_;         // what shows of the image
  CJXQPDF_ImageLoader loader_;
  std::shared_ptr<const CJXQ_DIBSource> source_;
  std::shared_ptr<CJXQ_DIBDrawJob> job_;  // reads source_
};

namespace pdf {

// Returns whether the image is in CMYK or in spot colours, which is when overprinting shows.
bool IsMadeOfInks(const CJXQPDF_ImageObject& object, const CJXQPDF_RenderContext& context);

}  // namespace pdf
