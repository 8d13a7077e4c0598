#pragma once

#include <memory>

#include "xfa/script/script_context.h"

namespace xfa {

// Is meant for forms whose scripts do not run: names are resolved, and no node meets a condition.
// DocumentParts{.scripts = MakeNamesOnlyContext}
std::unique_ptr<IXFA_ScriptContext> MakeNamesOnlyContext(XfaDocument& document);

}  // namespace xfa
