#pragma once

// How the objects of a form look to its scripts. See form_scripts.h for how to make one.

#include <map>
#include <memory>
#include <unordered_map>

#include "scripting/engine/xfa_context.h"
#include "xfa/formcalc/script/document_host.h"
#include "xfa/formcalc/script/runtime_object.h"
#include "xfa/script/members/member.h"
#include "xfa/script/script_context.h"

namespace xfa {

// The native half of everything that stands for an object of the form.
class FormObject : public CJS_NamedPropertiesObj {
 public:
  using CJS_NamedPropertiesObj::CJS_NamedPropertiesObj;
  std::optional<CJS_ScriptValue> GetNamed(std::u16string_view name) override;
  bool SetNamed(std::u16string_view name, const CJS_ScriptValue& value) override;
  bool DeleteNamed(std::u16string_view) override { return false; }
  CJS_ScriptValue CallMethod(const Member& member, const scripting::Arguments& arguments);

  CXFA_ScriptContext* scripts = nullptr;  // null once the form has gone
  CXFA_Object* object = nullptr;
};

// The global object: the root of the form or, for scripts of variables, the container that they belong to.
class FormGlobal final : public FormObject {
 public:
  using FormObject::FormObject;
  std::optional<CJS_ScriptValue> GetNamed(std::u16string_view name) override;
  bool SetNamed(std::u16string_view name, const CJS_ScriptValue& value) override;

  CXFA_Node* variables_script = nullptr;
  bool is_declaring = false;  // its script runs for the first time, and may name things as it likes
};

// What FormCalc takes an object for.
class FormValues final : public DocumentFormCalcHost {
 public:
  using DocumentFormCalcHost::DocumentFormCalcHost;
  Value ReadDefaultValue(CXFA_Object& object) override;
  bool WriteDefaultValue(CXFA_Object& object, const Value& value) override;
  Value ReadProperty(CXFA_Object& object, CJXQ_WideView name) override;
  void WriteProperty(CXFA_Object& object, CJXQ_WideView name, const Value& value) override;
  CXFA_Object* ReadObjectAttribute(CXFA_Object& object, const xfa::Member& attribute) override;
};

}  // namespace xfa

class CXFA_ScriptContext final : public IXFA_ScriptContext,
                                 public xfa::SomScripts,
                                 public xfa::ScriptObjects {
 public:
  CXFA_ScriptContext(XfaDocument& document, std::shared_ptr<XFAJSContext> context);
  ~CXFA_ScriptContext() override;

  xfa::ScriptOutcome RunScript(xfa::ScriptType type, CJXQ_WideView script, CXFA_Object* this_object) override;
  SomResult ResolveSomExpression(CXFA_Object* reference, CJXQ_WideView expression, unsigned style,
                                 CXFA_Node* bind_item = nullptr) override;
  void SetCurrentEvent(xfa::Event* event) override { event_ = event; }
  xfa::Event* GetCurrentEvent() const override { return event_; }
  CXFA_Object* GetCurrentThis() const override { return this_object_; }
  xfa::ScriptType GetScriptType() const override { return script_type_; }
  void SetRunAt(XfaEnum run_at) override { run_at_ = run_at; }
  bool IsRunAtClient() const override { return run_at_ != XfaEnum::kServer; }
  void SetRunScriptNodeList(std::vector<CXFA_Node*>* nodes) override { run_nodes_ = nodes; }
  void AddRunScriptNode(CXFA_Node& node) override;
  void CopyRunScriptNodes(const std::vector<CXFA_Node*>& nodes) override;

  // These serve names in SOM expressions.
  const xfa::Member* FindScriptAttribute(CXFA_Object& object, CJXQ_WideView name) override;
  CXFA_Object* ReadObjectAttribute(CXFA_Object& object, const xfa::Member& attribute) override;
  bool MeetsCondition(CXFA_Object& object, CJXQ_WideView script, bool is_formcalc) override;
  CXFA_Object* GetCurrentThis() override { return this_object_; }

  // These may be called only inside a script's scope.
  CJS_ScriptValue GetScriptValue(CXFA_Object& object) override;
  CXFA_Object* FindObject(const CJS_ScriptValue& value) override;

 private:
  friend class xfa::FormObject;
  friend class xfa::FormGlobal;
  struct ThisScope;

  std::optional<CJS_ScriptValue> ReadMember(CXFA_Object& object, CJXQ_WideView name);
  void WriteMember(CXFA_Object& object, CJXQ_WideView name, const CJS_ScriptValue& value);
  std::optional<CJS_ScriptValue> ReadGlobal(xfa::FormGlobal& global, CJXQ_WideView name);
  bool WriteGlobal(xfa::FormGlobal& global, CJXQ_WideView name, const CJS_ScriptValue& value);
  CXFA_Node* ReferenceOf(const xfa::FormGlobal& global) const;

  std::optional<CJS_ScriptValue> ResolveName(CXFA_Node* reference, CJXQ_WideView name, unsigned style);
  xfa::Value ValueFrom(const CJS_ScriptValue& value);
  CJS_ScriptValue ReadHostGlobal(CJXQ_WideView name);
  bool WriteHostGlobal(CJXQ_WideView name, const CJS_ScriptValue& value);

  void StartOnce();
  void SetUpGlobal(XFAJSContext& context, CXFA_Object* object, CXFA_Node* variables_script);
  // Returns null unless the node is a script of variables. It runs once, when it is first asked for.
  XFAJSContext* EnsureVariablesScriptRun(CXFA_Node& script);
  std::optional<CJS_ScriptValue> ReadVariable(CXFA_Object& script, CJXQ_WideView name);

  XfaDocument& document_;
  const std::shared_ptr<XFAJSContext> context_;
  SomResolver resolver_;
  xfa::FormValues values_;
  FormCalcRuntime formcalc_;
  std::unordered_map<const CXFA_Object*, xfa::FormObject*> script_objects_;
  std::unordered_map<const CXFA_Node*, std::shared_ptr<XFAJSContext>> variables_;

  // What names have meant since the form last changed.
  struct NameKey {
    const CXFA_Node* reference;
    unsigned style;
    CJXQ_WideString name;
    auto operator<=>(const NameKey&) const = default;
  };
  std::map<NameKey, SomResult> known_names_;
  uint64_t known_at_edit_ = 0;

  bool has_started_ = false;
  xfa::ScriptType script_type_ = xfa::ScriptType::kNone;
  CXFA_Object* this_object_ = nullptr;
  xfa::Event* event_ = nullptr;
  std::vector<CXFA_Node*>* run_nodes_ = nullptr;
  XfaEnum run_at_ = XfaEnum::kClient;
};
