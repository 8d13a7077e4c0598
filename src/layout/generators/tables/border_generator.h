#pragma once

#include "layout/generators/cascade.h"

namespace layout {

// Makes tables of sections that rulings divide into cells, and frames of those that they merely enclose.
namespace CJXQDFLR_BorderGenerator {

bool Run(Attempt& attempt);

}  // namespace CJXQDFLR_BorderGenerator

}  // namespace layout
