#pragma once

// What the scripts of a form find. form_scripts.cpp lists it.

#include "scripting/engine/native_classes.h"

namespace scripting {

extern const NativeClass kConsoleClass;

}  // namespace scripting
