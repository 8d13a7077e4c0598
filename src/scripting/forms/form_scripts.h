#pragma once

#include <functional>
#include <memory>
#include <string_view>

#include "pdf/interaction/script_host.h"

namespace pdf {
class FormEnvironment;
}

namespace scripting {

struct FormScriptListener {
  std::function<void(std::u16string_view message)> on_error = {};
  // See RuntimeOptions.
  std::function<void(std::u16string_view message)> on_switched_off = {};
  std::function<void()> on_stuck = {};
  std::function<bool()> before_scripts = {};
};

// Is meant for FormHost::MakeScriptRuntime. Returns null if this computer has no script engine; forms are
// then filled without scripts.
std::unique_ptr<pdf::ScriptRuntime> MakeFormScripts(pdf::FormEnvironment& environment,
                                                    FormScriptListener listener = {});

}  // namespace scripting
