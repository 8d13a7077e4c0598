#pragma once

#include <memory>
#include <string>
#include <vector>

#include "xfa/fwd.h"
#include "xfa/locale/locale.h"

// The locales of a form, and fifteen of our own. Names that are not built in get the nearest one: "de_AT" is
// "de_DE", and what nobody knows is "en_US".
class CXFA_LocaleMgr final : public IJXQ_LocaleMgr {
 public:
  // The default locale is that of the application's language. Without a language it is the form's first one.
  explicit CXFA_LocaleMgr(std::vector<std::unique_ptr<IJXQ_Locale>> form_locales = {},
                          CJXQ_WideView language = {});

  uint16_t DefaultLanguageId() const override { return default_language_; }
  IJXQ_Locale* DefaultLocale() override;
  IJXQ_Locale* LocaleForLanguage(uint16_t language_id) override;
  IJXQ_Locale* FindLocale(CJXQ_WideView name) override;
  CJXQ_WideString ConfiguredLocaleName(CXFA_Node* config) override;
  // From now on the default is `locale`, which stays the caller's; null goes back to the first choice.
  void UseDefaultLocale(IJXQ_Locale* locale) { default_locale_ = locale; }

 private:
  struct BuiltIn {
    uint16_t language;
    std::unique_ptr<IJXQ_Locale> locale;
  };

  std::vector<std::unique_ptr<IJXQ_Locale>> form_locales_;
  std::vector<BuiltIn> built_in_;  // those that were asked for
  IJXQ_Locale* default_locale_ = nullptr;
  uint16_t default_language_;
};

uint16_t GetLanguageId(CJXQ_WideView name);

// XfaDocument's parts take this: xfa::DocumentParts{.locales = MakeLocaleMgr}. The locale set may be null.
std::unique_ptr<IJXQ_LocaleMgr> MakeLocaleMgr(CXFA_Node* locale_set, CJXQ_WideView language);
