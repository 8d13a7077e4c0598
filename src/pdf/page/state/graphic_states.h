#pragma once

#include "base/shared_record.h"
#include "graphics/raster/stroke_style.h"
#include "pdf/page/state/clip_path.h"
#include "pdf/page/state/color_state.h"
#include "pdf/page/state/general_state.h"
#include "pdf/page/state/text_state.h"

using CJXQPDF_StrokeStyle = base::SharedRecord<CJXQ_StrokeStyleData>;

// The five records that say how a page object is painted. Objects share them until one is changed
// through GetModify. Any of them may be null: a path has no text state, a photograph no colours.
struct CJXQPDF_GraphicStates {
  void CopyStates(const CJXQPDF_GraphicStates& other) { *this = other; }

  CJXQPDF_ClipPath clip_path;
  CJXQPDF_StrokeStyle stroke_style;
  CJXQPDF_ColorState color_state;
  CJXQPDF_TextState text_state;
  CJXQPDF_GeneralState general_state;
};
