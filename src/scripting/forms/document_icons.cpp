// The icons that scripts have given a name.

#include <algorithm>

#include "scripting/engine/runtime.h"
#include "scripting/forms/classes.h"
#include "scripting/forms/document.h"
#include "scripting/forms/icon.h"

using scripting::Arguments;
using scripting::ScriptError;

namespace {

CJS_ScriptValue NewIcon(CJS_Runtime& runtime, const CJXQ_WideString& name, unsigned stream) {
  auto& icon = runtime.NewObjectOfClass<CJS_Icon>(scripting::kIconClass);
  icon.SetName(name);
  icon.AttachStream(stream);
  return icon.GetScriptObject();
}

constexpr scripting::ClassMember kIconMembers[] = {scripting::ReadOnly<&CJS_Icon::GetName>("name")};

}  // namespace

const scripting::NativeClass scripting::kIconClass = {.name = "Icon",
                                                      .kind = ObjectKind::Dynamic,
                                                      .members = kIconMembers,
                                                      .create = scripting::Create<CJS_Icon>};

void CJS_Document::AddIcon(const Arguments& arguments) {
  const CJS_Icon* const icon = arguments.size() == 2 ? arguments[1].ToNativeObject<CJS_Icon>() : nullptr;
  if (!icon) throw ScriptError();
  icons_.push_back({arguments[0].ToWideString(), icon->GetStream()});
  has_had_icons_ = true;
}

CJS_ScriptValue CJS_Document::GetIcon(const Arguments& arguments) {
  if (arguments.size() != 1) throw ScriptError();
  const auto icon = std::ranges::find(icons_, arguments[0].ToWideString(), &NamedIcon::name);
  if (icon == icons_.end()) throw ScriptError();
  return NewIcon(GetRuntime(), icon->name, icon->stream);
}

void CJS_Document::RemoveIcon(const Arguments& arguments) {
  if (arguments.size() != 1 || !has_had_icons_) throw ScriptError();
  std::erase_if(icons_,
                [name = arguments[0].ToWideString()](const NamedIcon& icon) { return icon.name == name; });
}

CJS_ScriptValue CJS_Document::GetIcons() {
  if (!has_had_icons_) return {};
  std::vector<CJS_ScriptValue> icons;
  for (const NamedIcon& icon : icons_) icons.push_back(NewIcon(GetRuntime(), icon.name, icon.stream));
  return icons;
}
