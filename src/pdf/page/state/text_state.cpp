#include "pdf/page/state/text_state.h"

#include <cmath>

void CJXQPDF_TextState::SetFont(std::shared_ptr<CJXQPDF_Font> font) { GetModify().font = std::move(font); }

float CJXQPDF_TextState::GetScaledFontSize() const {
  if (IsNull()) return 0;
  const pdf::LinearMap& m = Get()->matrix;
  return std::abs(Get()->font_size * std::sqrt(m.a * m.a + m.b * m.b));
}
