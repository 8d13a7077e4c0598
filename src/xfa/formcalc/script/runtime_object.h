#pragma once

// The object "varko_xfa_formcalc_runtime", through which translated FormCalc reaches its runtime:
//
//   classes.push_back(&xfa::GetFormCalcClass());
//   CJS_Runtime scripts(environment, {.classes = classes});
//   xfa::ConnectFormCalc(scripts, formcalc_runtime, script_objects);

#include "scripting/engine/native_classes.h"
#include "xfa/formcalc/runtime.h"

namespace xfa {

// How scripts see the objects of a form.
class ScriptObjects {
 public:
  virtual ~ScriptObjects() = default;
  virtual CJS_ScriptValue GetScriptValue(CXFA_Object& object) = 0;    // always the same for the same object
  virtual CXFA_Object* FindObject(const CJS_ScriptValue& value) = 0;  // null for anything else
};

const scripting::NativeClass& GetFormCalcClass();

// Both must outlive the scripts. Until then the runtime's members throw.
void ConnectFormCalc(CJS_Runtime& scripts, FormCalcRuntime& runtime, ScriptObjects& objects);
// Connects scripts that run with another global object, inside their scope. Both pointers may be null again.
void ConnectFormCalc(const CJS_ScriptValue& global_object, FormCalcRuntime* runtime, ScriptObjects* objects);

// Lists are arrays to scripts: a mark, the name of a property or null, and the objects.
Value FromScriptValue(const CJS_ScriptValue& value, ScriptObjects& objects);
CJS_ScriptValue ToScriptValue(const Value& value, ScriptObjects& objects);

}  // namespace xfa
