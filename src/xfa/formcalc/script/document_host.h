#pragma once

#include "xfa/formcalc/host.h"
#include "xfa/model/document.h"

namespace xfa {

// FormCalc's host over a document: names, languages, messages and the web. What values and properties an
// object has is known to the members of scripts; who has those derives from this.
class DocumentFormCalcHost : public FormCalcHost {
 public:
  explicit DocumentFormCalcHost(XfaDocument& document) : document_(document) {}

  CXFA_Object* GetCurrentThis() override;
  SomResult ResolveSom(CXFA_Object* reference, CJXQ_WideView expression, unsigned style) override;
  CJXQ_WideString GetSomName(CXFA_Object& object) override;
  IJXQ_LocaleMgr* GetLocaleMgr() override;
  IJXQ_Locale* GetCurrentLocale() override;
  Value RunFormCalc(CJXQ_WideView script) override;
  std::string_view LoadMessage(int id) override;
  std::optional<CJXQ_ByteString> Download(CJXQ_WideView url) override;
  std::optional<CJXQ_WideString> Post(const Upload& upload) override;
  bool Put(const Upload& upload) override;

 private:
  XfaDocument& document_;
};

}  // namespace xfa
