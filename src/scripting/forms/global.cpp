// `global`: what scripts keep for each other, as long as the document is open. Nothing is written to a file.

#include "scripting/forms/classes.h"

using scripting::JSValueKind;

namespace {

class CJS_Global final : public CJS_NamedPropertiesObj {
 public:
  using CJS_NamedPropertiesObj::CJS_NamedPropertiesObj;

  // The script engine keeps the values; only some are refused.
  std::optional<CJS_ScriptValue> GetNamed(std::u16string_view) override { return {}; }
  bool SetNamed(std::u16string_view, const CJS_ScriptValue& value) override {
    const JSValueKind kind = value.GetType();
    if (kind == JSValueKind::Date || kind == JSValueKind::None) throw scripting::ScriptError();
    return false;
  }
  bool DeleteNamed(std::u16string_view) override { return false; }

  void SetPersistent(const scripting::Arguments& arguments) {
    if (arguments.size() != 2 || GetScriptObject().GetProperty(arguments[0].ToWideString()).IsUndefined())
      throw scripting::ScriptError();
  }
};

constexpr scripting::ClassMember kGlobalMembers[] = {
    scripting::Method<&CJS_Global::SetPersistent>("setPersistent"),
};

}  // namespace

const scripting::NativeClass scripting::kGlobalClass = {.name = "global",
                                                        .members = kGlobalMembers,
                                                        .create = scripting::Create<CJS_Global>,
                                                        .has_named_properties = true};
