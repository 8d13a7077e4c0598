// `console` exists so that scripts that write to it run. There is no window to show its lines in.

#include "scripting/forms/classes.h"

namespace {

void PrintLine(CJS_Runtime&, const scripting::Arguments& arguments) {
  if (arguments.size() == 0) throw scripting::ScriptError();
}

constexpr scripting::ClassMember kConsoleMembers[] = {
    scripting::IdleMethod("clear"),
    scripting::IdleMethod("hide"),
    scripting::Method<&PrintLine>("println"),
    scripting::IdleMethod("show"),
};

}  // namespace

const scripting::NativeClass scripting::kConsoleClass = {.name = "console", .members = kConsoleMembers};
