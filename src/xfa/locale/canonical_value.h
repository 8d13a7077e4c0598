#pragma once

// Values as data hold them, without any locale: "1234.5", "2024-03-01", "13:05:00", "2024-03-01T13:05:00".

#include <optional>

#include "base/wide_string.h"
#include "xfa/locale/picture.h"

enum class XfaValueType {
  kNull = 0,
  kBoolean = 1,
  kInteger = 2,
  kDecimal = 4,
  kFloat = 8,
  kText = 16,
  kDate = 32,
  kTime = 64,
  kDateTime = 128
};

// Nothing for other types and for values that are not valid.
class CXFA_CanonicalValue {
 public:
  explicit CXFA_CanonicalValue(IJXQ_LocaleMgr& locales) : locales_(&locales) {}
  CXFA_CanonicalValue(XfaValueType type, CJXQ_WideView text, IJXQ_LocaleMgr& locales);
  // Reads what a user has typed with the first alternative of the clause that it fits. When it fits none, the
  // value is not valid and holds the text as it was typed. `locale` holds for pictures that name none; null
  // is the manager's default.
  CXFA_CanonicalValue(XfaValueType type, CJXQ_WideView input, CJXQ_WideView clause, IJXQ_Locale* locale,
                      IJXQ_LocaleMgr& locales);

  const CJXQ_WideString& GetValue() const { return value_; }
  XfaValueType GetType() const { return type_; }
  bool IsValid() const { return is_valid_; }

  std::optional<double> ToNumber() const;  // that with which the text begins
  std::optional<CJXQ_CalendarTime> ToDate() const;
  std::optional<CJXQ_CalendarTime> ToTime() const;

  // Returns nothing when no alternative can show the value: it is then shown as it is, but for a number that
  // is only too long, for which see FormatForDisplay.
  std::optional<CJXQ_WideString> FormatByClause(CJXQ_WideView clause, IJXQ_Locale* locale = nullptr) const;
  CJXQ_WideString FormatForDisplay(CJXQ_WideView clause, IJXQ_Locale* locale = nullptr) const;

  // The first alternative that accepts the text, either typed or canonical.
  std::optional<CJXQ_WideString> MatchesClause(CJXQ_WideView input, CJXQ_WideView clause,
                                               IJXQ_Locale* locale = nullptr) const;

 private:
  bool ParseByPicture(CJXQ_WideView input, CJXQ_WideView picture, const CJXQ_FormatString& format);
  xfa::PictureCategory CategoryOf(CJXQ_WideView picture) const;

  IJXQ_LocaleMgr* locales_;
  CJXQ_WideString value_;
  XfaValueType type_ = XfaValueType::kNull;
  bool is_valid_ = true;
};

bool IsValidCanonicalText(CJXQ_WideView text, XfaValueType type);
bool IsCanonicalDate(CJXQ_WideView text);
bool IsCanonicalTime(CJXQ_WideView text);

// Returns 0 for text that is no number; white space around it does not count. Never depends on a locale.
double NumberTextToDouble(CJXQ_WideView text);
