/*
 * Turns a matrix into content stream text, after multiplying it by a turn read from the engine
 * context of the current thread.
 */
#include "pdf/annot/icon_placement.h"

#include "base/number_text.h"
#include "services/engine_context.h"

namespace {

CJXQ_Matrix HostTurnAbout(float x, float y) {
  const CJXQ_EngineContext* context = GetThreadEngineContext();
  if (!context) return {};
  const auto [a, b, c, d] = context->Options().appearance_transform;
  // The last two terms keep (x, y) in place: a quarter turn {0, 1, -1, 0} about (10, 5) moves by
  // 15 and -5, and so maps (10, 5) to itself.
  return {a, b, c, d, (1 - a) * x - c * y, (1 - d) * y - b * x};
}

}  // namespace

CJXQ_ByteString BuildIconMatrixPrefix(const CJXQ_FloatRect& icon_box, const CJXQ_Matrix& matrix) {
  const CJXQ_Matrix placed = matrix * HostTurnAbout(icon_box.Width() / 2, icon_box.Height() / 2);
  CJXQ_ByteString text = "q ";
  for (const float number : {placed.a, placed.b, placed.c, placed.d, placed.e, placed.f}) {
    text.append(FloatToChars(number)).append(" ");
  }
  text += "cm\n";
  return text;
}
