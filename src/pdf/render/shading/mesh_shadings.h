#pragma once

// The shadings that are made of triangles, and of curved patches, which are cut into triangles.

#include <span>

#include "pdf/page/color/mesh_reader.h"
#include "pdf/render/shading/shading_painter.h"

namespace pdf {

void DrawFreeFormMesh(const ShadingCanvas& canvas, const CJXQPDF_ShadingPattern& shading);
void DrawLatticeMesh(const ShadingCanvas& canvas, const CJXQPDF_ShadingPattern& shading,
                     int vertices_per_row);
void DrawPatchMesh(const ShadingCanvas& canvas, const CJXQPDF_ShadingPattern& shading);

inline Rgb Mix(const Rgb& from, const Rgb& to, float share) {
  return {from.red + (to.red - from.red) * share, from.green + (to.green - from.green) * share,
          from.blue + (to.blue - from.blue) * share};
}

// The triangles between two rows of equal length. Positions are in pixels.
void DrawTriangleStrip(const ShadingCanvas& canvas, std::span<const MeshVertex> upper,
                       std::span<const MeshVertex> lower);

}  // namespace pdf
