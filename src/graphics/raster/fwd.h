/*
 * Lets headers refer to raster types without including their definitions; FillRule is complete
 * here.
 */
#pragma once

#include <cstdint>

class CJXQ_PathData;
class CJXQ_ScanConverter;
class CJXQ_VertexStore;
struct CJXQ_PathPoint;
struct CJXQ_Scanline;
struct CJXQ_StrokeStyleData;

namespace pdf {

enum class FillRule : uint8_t { None = 0, EvenOdd = 1, Winding = 2 };

}  // namespace pdf
