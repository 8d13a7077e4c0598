#pragma once

// What pictures ask of a language and its country.

#include <optional>

#include "base/wide_string.h"
#include "xfa/fwd.h"

namespace xfa {

enum class NumberSymbol { kDecimal, kGrouping, kPercent, kMinus, kZero, kCurrency, kCurrencyName };
enum class DateTimeStyle { kDefault, kShort, kMedium, kFull, kLong };  // default is medium
enum class NumberStyle { kPercent, kCurrency, kDecimal, kInteger };

// East of Greenwich; both have the sign.
struct ZoneOffset {
  int hours = 0, minutes = 0;

  bool operator==(const ZoneOffset&) const = default;
  int InMinutes() const { return hours * 60 + minutes; }
};

}  // namespace xfa

// Nothing, or an empty text, where the locale does not say.
class IJXQ_Locale {
 public:
  virtual ~IJXQ_Locale() = default;

  virtual CJXQ_WideString GetName() const = 0;
  virtual std::optional<CJXQ_WideString> GetNumberSymbol(xfa::NumberSymbol symbol) const = 0;
  // The letters that pictures of this locale use, such as "GyMdkHmsSEDFwWahKzZ".
  virtual std::optional<CJXQ_WideString> GetDateTimeSymbols() const = 0;
  virtual CJXQ_WideString GetMonthName(int index, bool abbreviated) const = 0;  // January is 0
  virtual CJXQ_WideString GetDayName(int index, bool abbreviated) const = 0;    // Sunday is 0
  virtual CJXQ_WideString GetMeridiemName(bool am) const = 0;
  virtual CJXQ_WideString GetEraName(bool ad) const = 0;
  virtual std::optional<CJXQ_WideString> GetDatePattern(xfa::DateTimeStyle style) const = 0;
  virtual std::optional<CJXQ_WideString> GetTimePattern(xfa::DateTimeStyle style) const = 0;
  virtual CJXQ_WideString GetNumberPattern(xfa::NumberStyle style) const = 0;
  xfa::ZoneOffset GetTimeZone() const;  // the system's, for every locale
};

// Owns its locales.
class IJXQ_LocaleMgr {
 public:
  virtual ~IJXQ_LocaleMgr() = default;

  virtual uint16_t DefaultLanguageId() const = 0;
  virtual IJXQ_Locale* DefaultLocale() = 0;
  virtual IJXQ_Locale* LocaleForLanguage(uint16_t language_id) = 0;
  virtual IJXQ_Locale* FindLocale(CJXQ_WideView name) = 0;  // null if there is none
  // Returns what the form's own configuration says; empty without a word there.
  virtual CJXQ_WideString ConfiguredLocaleName(CXFA_Node* /*config*/) { return {}; }
};
