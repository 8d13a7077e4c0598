/*
 * Declares the tables through which the engine learns of each native object: its name, its members
 * and, where it has state, how to create it. Each definition stands in a .cpp file that includes
 * this header, and form_scripts.cpp picks them up from here.
 */
#pragma once

// What the scripts of a form find. form_scripts.cpp lists it.

#include "scripting/engine/native_classes.h"

namespace scripting {

extern const NativeClass kConsoleClass;
extern const NativeClass kDocumentClass;
extern const NativeClass kFieldClass;
extern const NativeClass kIconClass;
extern const NativeClass kPrintParamsClass;

extern const NativeClass kAppClass;
extern const NativeClass kTimerClass;
extern const NativeClass kEventClass;
extern const NativeClass kColorClass;
extern const NativeClass kGlobalClass;
extern const NativeClass kUtilClass;
extern const NativeClass kFormatFunctions;

// Defined in constants.cpp; their members are fixed values, so none of them has an instance.
extern const NativeClass kBorderClass;
extern const NativeClass kDisplayClass;
extern const NativeClass kFontClass;
extern const NativeClass kHighlightClass;
extern const NativeClass kPositionClass;
extern const NativeClass kScaleHowClass;
extern const NativeClass kScaleWhenClass;
extern const NativeClass kStyleClass;
extern const NativeClass kZoomTypeClass;
extern const NativeClass kTextConstants;

}  // namespace scripting
