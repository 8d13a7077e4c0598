#pragma once

// The two sources of a locale: an XML element of the built-in ones, and a node of a form's own "localeSet".
// Both hold the same entries under the same names.

#include <memory>

#include "base/xml_reader.h"
#include "xfa/fwd.h"
#include "xfa/locale/locale.h"

namespace xfa {

// How an entry is called; empty for a number that none has.
CJXQ_WideView NameOfStyle(DateTimeStyle style);  // "med" for the default too
CJXQ_WideView NameOfSymbol(NumberSymbol symbol);
constexpr bool IsCurrencySymbol(NumberSymbol symbol) { return symbol >= NumberSymbol::kCurrency; }

// The same for every locale: none says how wide its numbers may be.
CJXQ_WideView NumberPatternOf(NumberStyle style);

}  // namespace xfa

class CXFA_XMLLocale final : public IJXQ_Locale {
 public:
  explicit CXFA_XMLLocale(std::unique_ptr<CJXQ_XMLElement> root) : root_(std::move(root)) {}

  CJXQ_WideString GetName() const override;
  std::optional<CJXQ_WideString> GetNumberSymbol(xfa::NumberSymbol symbol) const override;
  std::optional<CJXQ_WideString> GetDateTimeSymbols() const override;
  CJXQ_WideString GetMonthName(int index, bool abbreviated) const override;
  CJXQ_WideString GetDayName(int index, bool abbreviated) const override;
  CJXQ_WideString GetMeridiemName(bool am) const override;
  CJXQ_WideString GetEraName(bool ad) const override;
  std::optional<CJXQ_WideString> GetDatePattern(xfa::DateTimeStyle style) const override;
  std::optional<CJXQ_WideString> GetTimePattern(xfa::DateTimeStyle style) const override;
  std::optional<CJXQ_WideString> GetNumberPattern(xfa::NumberStyle style) const override;

 private:
  std::optional<CJXQ_WideString> FindEntry(std::string_view group, std::string_view entry,
                                           CJXQ_WideView name) const;
  CJXQ_WideString CalendarName(std::string_view key, int index, bool abbreviated) const;

  std::unique_ptr<CJXQ_XMLElement> root_;
};

// Reads the node at each question, so changes of the form show at once.
class CXFA_NodeLocale final : public IJXQ_Locale {
 public:
  explicit CXFA_NodeLocale(CXFA_Node& node) : node_(node) {}

  CJXQ_WideString GetName() const override;
  std::optional<CJXQ_WideString> GetNumberSymbol(xfa::NumberSymbol symbol) const override;
  std::optional<CJXQ_WideString> GetDateTimeSymbols() const override;
  CJXQ_WideString GetMonthName(int index, bool abbreviated) const override;
  CJXQ_WideString GetDayName(int index, bool abbreviated) const override;
  CJXQ_WideString GetMeridiemName(bool am) const override;
  CJXQ_WideString GetEraName(bool ad) const override;
  std::optional<CJXQ_WideString> GetDatePattern(xfa::DateTimeStyle style) const override;
  std::optional<CJXQ_WideString> GetTimePattern(xfa::DateTimeStyle style) const override;
  std::optional<CJXQ_WideString> GetNumberPattern(xfa::NumberStyle style) const override;

 private:
  CXFA_Node& node_;
};
