#pragma once

#include <vector>

#include "pdf/page/path_object.h"

namespace pdf {

// Pieces of an outline that run along an axis. They are flat: without width, or without height.
using PathEdges = std::vector<CJXQ_FloatRect>;

// Returns those of the path in the space that `from_user` leads to.
PathEdges EdgesOf(const CJXQPDF_PathObject& path, const CJXQ_Matrix& from_user);

}  // namespace pdf
