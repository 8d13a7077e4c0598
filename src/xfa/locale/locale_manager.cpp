/*
 * Finds the locale for a name or a language number. Locales that come with the form go first;
 * failing those, the name is turned into a language number, and the built-in locale for it is
 * parsed from XML on first use and kept. English stands in where the tables have no match.
 */
#include "xfa/locale/locale_manager.h"

#include <algorithm>
#include <iterator>

#include "base/ascii.h"
#include "xfa/locale/locale_symbols.h"

namespace {

struct BuiltInLocale {
  uint16_t language;
  std::string_view xml;
};

constexpr BuiltInLocale kBuiltInLocales[] = {
#include "xfa/locale/built_in_locales.inc"
};

constexpr uint16_t kEnglish = 1033;

struct LanguageId {
  std::u16string_view language, country;  // any country if empty
  uint16_t id;
};

// The first matching row wins, so a row for any country must follow those that name one: "es_ES"
// gives 3082, "es_MX" gives 2058.
constexpr LanguageId kLanguageIds[] = {
    {u"de", u"", 1031}, {u"en", u"gb", 2057}, {u"es", u"es", 3082}, {u"es", u"", 2058},  {u"fr", u"", 1036},
    {u"it", u"", 1040}, {u"ja", u"", 1041},   {u"ko", u"", 1042},   {u"nl", u"", 1043},  {u"pt", u"", 1046},
    {u"ru", u"", 1049}, {u"zh", u"cn", 2052}, {u"zh", u"tw", 1028}, {u"zh", u"hk", 3076}};

}  // namespace

uint16_t GetLanguageId(CJXQ_WideView name) {
  std::u16string lower(name);
  std::ranges::transform(lower, lower.begin(), base::ToAsciiLower<char16_t>);
  // Without the padding, substr(3) would throw for a name as short as "de".
  lower.resize(std::max<size_t>(lower.size(), 5));
  for (const LanguageId& row : kLanguageIds) {
    if (lower.starts_with(row.language) && lower.substr(3).starts_with(row.country)) return row.id;
  }
  return kEnglish;
}

// FindLocale runs while the members are still being set up and may add to built_in_, so
// form_locales_ and built_in_ must be declared before default_locale_.
CXFA_LocaleMgr::CXFA_LocaleMgr(std::vector<std::unique_ptr<IJXQ_Locale>> form_locales, CJXQ_WideView language)
    : form_locales_(std::move(form_locales)),
      default_locale_(FindLocale(language)),
      default_language_(GetLanguageId(language)) {}

IJXQ_Locale* CXFA_LocaleMgr::DefaultLocale() {
  if (!default_locale_)
    default_locale_ =
        form_locales_.empty() ? LocaleForLanguage(default_language_) : form_locales_.front().get();
  return default_locale_;
}

IJXQ_Locale* CXFA_LocaleMgr::LocaleForLanguage(uint16_t language_id) {
  const auto* row = std::ranges::find(kBuiltInLocales, language_id, &BuiltInLocale::language);
  if (row == std::end(kBuiltInLocales))
    row = std::ranges::find(kBuiltInLocales, kEnglish, &BuiltInLocale::language);
  // Searches by the row's language, not by language_id, so that all languages without an entry
  // share one English locale.
  const auto made = std::ranges::find(built_in_, row->language, &BuiltIn::language);
  if (made != built_in_.end()) return made->locale.get();
  built_in_.push_back({row->language, std::make_unique<CXFA_XMLLocale>(CJXQ_XMLElement::Parse(row->xml))});
  return built_in_.back().locale.get();
}

IJXQ_Locale* CXFA_LocaleMgr::FindLocale(CJXQ_WideView name) {
  const auto found =
      std::ranges::find_if(form_locales_, [&](const auto& locale) { return locale->GetName() == name; });
  if (found != form_locales_.end()) return found->get();
  return name.size() < 2 ? nullptr : LocaleForLanguage(GetLanguageId(name));
}
