#pragma once

#include <optional>

#include "xfa/formcalc/value.h"
#include "xfa/fwd.h"
#include "xfa/som/som_resolver.h"

namespace xfa {

struct Member;

// What running FormCalc asks of the form and its application. A function that finds nothing behaves as its
// own documentation says; nothing here needs a script engine.
class FormCalcHost {
 public:
  virtual ~FormCalcHost() = default;

  // ---- Objects ----
  // What an object stands for in a calculation: the value of a field. Null for what is no node.
  virtual Value ReadDefaultValue(CXFA_Object&) { return nullptr; }
  virtual bool WriteDefaultValue(CXFA_Object&, const Value&) { return false; }  // false for what is no node
  virtual Value ReadProperty(CXFA_Object&, CJXQ_WideView /*name*/) { return {}; }
  virtual void WriteProperty(CXFA_Object&, CJXQ_WideView /*name*/, const Value&) {}

  virtual CXFA_Object* GetCurrentThis() { return nullptr; }
  virtual SomResult ResolveSom(CXFA_Object* /*reference*/, CJXQ_WideView /*expression*/, unsigned /*style*/) {
    return {};
  }
  // The object that a resolved attribute holds; null when it holds plain data.
  virtual CXFA_Object* ReadObjectAttribute(CXFA_Object&, const xfa::Member&) { return nullptr; }
  // "#subform" or "Name": how a SOM expression calls the object among its siblings.
  virtual CJXQ_WideString GetSomName(CXFA_Object&) { return {}; }

  // ---- Languages ----
  virtual IJXQ_LocaleMgr* GetLocaleMgr() { return nullptr; }
  virtual IJXQ_Locale* GetCurrentLocale() { return nullptr; }  // of the field that the script belongs to

  // A message's text, in which "%ls" stands for an argument: IXFA_AppProvider::LoadString.
  virtual std::string_view LoadMessage(int /*id*/) { return {}; }

  virtual Value RunFormCalc(CJXQ_WideView /*script*/) { return {}; }

  // ---- The web. The application asks its user each time. ----
  virtual std::optional<CJXQ_ByteString> Download(CJXQ_WideView /*url*/) { return std::nullopt; }
  struct Upload {
    CJXQ_WideString url, data, content_type = {}, encoding = {}, header = {};
  };
  virtual std::optional<CJXQ_WideString> Post(const Upload&) { return std::nullopt; }
  virtual bool Put(const Upload&) { return false; }
};

}  // namespace xfa
