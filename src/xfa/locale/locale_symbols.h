#pragma once

// Locales as XFA writes them: groups of entries that have names. Those that are built in are XML, those of a
// form are nodes below its "localeSet".

#include <memory>

#include "base/xml_reader.h"
#include "xfa/fwd.h"
#include "xfa/locale/locale.h"

class CXFA_GroupedLocale : public IJXQ_Locale {
 public:
  std::optional<CJXQ_WideString> GetNumberSymbol(xfa::NumberSymbol symbol) const final;
  CJXQ_WideString GetMonthName(int index, bool abbreviated) const final;
  CJXQ_WideString GetDayName(int index, bool abbreviated) const final;
  CJXQ_WideString GetMeridiemName(bool am) const final;
  CJXQ_WideString GetEraName(bool ad) const final;
  std::optional<CJXQ_WideString> GetDatePattern(xfa::DateTimeStyle style) const final;
  std::optional<CJXQ_WideString> GetTimePattern(xfa::DateTimeStyle style) const final;
  CJXQ_WideString GetNumberPattern(xfa::NumberStyle style) const final;

 private:
  // An element like "datePattern", which stands in the group "datePatterns".
  virtual std::optional<CJXQ_WideString> FindEntry(std::string_view element, CJXQ_WideView name) const = 0;
  // Returns a name of "monthNames" and the like, which stand there in full and abbreviated, in either order.
  virtual CJXQ_WideString FindCalendarName(std::string_view group, int index, bool abbreviated) const = 0;
};

class CXFA_XMLLocale final : public CXFA_GroupedLocale {
 public:
  explicit CXFA_XMLLocale(std::unique_ptr<CJXQ_XMLElement> root) : root_(std::move(root)) {}

  CJXQ_WideString GetName() const override;
  std::optional<CJXQ_WideString> GetDateTimeSymbols() const override;

 private:
  std::optional<CJXQ_WideString> FindEntry(std::string_view element, CJXQ_WideView name) const override;
  CJXQ_WideString FindCalendarName(std::string_view group, int index, bool abbreviated) const override;

  std::unique_ptr<CJXQ_XMLElement> root_;
};

// Reads the node at each question, so changes of the form show at once.
class CXFA_NodeLocale final : public CXFA_GroupedLocale {
 public:
  explicit CXFA_NodeLocale(CXFA_Node& node) : node_(node) {}

  CJXQ_WideString GetName() const override;
  std::optional<CJXQ_WideString> GetDateTimeSymbols() const override;

 private:
  std::optional<CJXQ_WideString> FindEntry(std::string_view element, CJXQ_WideView name) const override;
  CJXQ_WideString FindCalendarName(std::string_view group, int index, bool abbreviated) const override;

  CXFA_Node& node_;
};
