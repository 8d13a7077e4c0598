#pragma once

// The orientation model that is built into the module: the two files in data/.

#include "base/bytes.h"

base::ByteSpan RotateModelParam();
base::ByteSpan RotateModelWeights();
