/*
 * Makes the script runtime for a form, or gives null if there can be none. The listener's
 * callbacks move into the runtime's options, along with the list of native classes for its
 * scripts.
 */
#include "scripting/forms/form_scripts.h"

#include "pdf/sdk/environment.h"
#include "scripting/engine/engine_loader.h"
#include "scripting/engine/runtime.h"
#include "scripting/forms/classes.h"

namespace scripting {
namespace {

// A native class has to be listed here for the runtime made below to get it.
constexpr const NativeClass* kFormClasses[] = {
    &kDocumentClass, &kFieldClass,    &kIconClass,      &kPrintParamsClass, &kConsoleClass,  &kBorderClass,
    &kDisplayClass,  &kFontClass,     &kHighlightClass, &kPositionClass,    &kScaleHowClass, &kScaleWhenClass,
    &kStyleClass,    &kZoomTypeClass, &kTextConstants,  &kAppClass,         &kTimerClass,    &kEventClass,
    &kColorClass,    &kGlobalClass,   &kUtilClass,      &kFormatFunctions,
};

}  // namespace

std::unique_ptr<pdf::ScriptRuntime> MakeFormScripts(pdf::FormEnvironment& environment,
                                                    FormScriptListener listener) {
  // The type is checked first, so the engine is not started for an environment that cannot be
  // used. EnvironmentOf relies on this check, as it casts without one.
  if (!dynamic_cast<CPDFDoc_Environment*>(&environment) || !InitJSEngine()) return nullptr;
  return std::make_unique<CJS_Runtime>(environment,
                                       RuntimeOptions{.classes = kFormClasses,
                                                      .on_error = std::move(listener.on_error),
                                                      .on_switched_off = std::move(listener.on_switched_off),
                                                      .on_stuck = std::move(listener.on_stuck),
                                                      .before_scripts = std::move(listener.before_scripts)});
}

}  // namespace scripting
