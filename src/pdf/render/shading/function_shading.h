#pragma once

#include <array>

#include "pdf/core/functions/function.h"
#include "pdf/render/shading/shading_painter.h"

namespace pdf {

// What asking a shading for one colour costs, in units of the budget.
inline constexpr int kFunctionWork = 64;

// `domain` is that of x and of y; `matrix` leads from there to the shading's space.
void DrawFunctionShading(const ShadingCanvas& canvas, const CJXQPDF_ShadingPattern& shading,
                         const std::array<Interval, 2>& domain, const CJXQ_Matrix& matrix);

}  // namespace pdf
