#pragma once

// Tables that are drawn by shading, or not at all.

#include "layout/generators/cascade.h"

namespace layout {

// Each cell, or most of them, has a ground of its own.
namespace CJXQDFLR_BackgroundTableGenerator {
bool Run(Attempt& attempt);
}  // namespace CJXQDFLR_BackgroundTableGenerator

// Every other row or column is shaded from end to end, or its head alone.
namespace CJXQDFLR_BackgroundHalfTableGenerator {
bool Run(Attempt& attempt);
}  // namespace CJXQDFLR_BackgroundHalfTableGenerator

// A detection step has found the table; at most a few rows are ruled.
namespace CJXQDFLR_BorderlessTableGenerator {
bool Run(Attempt& attempt);
}  // namespace CJXQDFLR_BorderlessTableGenerator

}  // namespace layout
