/*
 * Builds a locale set node by node in the document of a form, then checks through the manager that
 * names and symbols come from these nodes and that number pictures use them for formatting and
 * parsing.
 */
#include <gtest/gtest.h>

#include "testing/test_form.h"
#include "xfa/locale/locale_manager.h"
#include "xfa/locale/picture.h"

namespace {

TEST(NodeLocale, IsReadFromTheForm) {
  test::TestForm form("<subform name='a'/>");
  XfaDocument& document = form.document;
  const auto add = [&](CXFA_Node& parent, XfaElement element, CJXQ_WideView text = {}) -> CXFA_Node& {
    CXFA_Node& node = *document.CreateNode(xfa::kLocaleSetPacket, element);
    parent.AppendChild(node);
    if (!text.empty()) node.WriteContent(text);
    return node;
  };
  CXFA_Node& set = add(*document.GetRoot(), XfaElement::kLocaleSet);
  CXFA_Node& locale = add(set, XfaElement::kLocale);
  locale.WriteTextValue(XfaAttribute::kName, u"de_CH");
  CXFA_Node& calendar = add(locale, XfaElement::kCalendarSymbols);
  CXFA_Node& short_names = add(calendar, XfaElement::kMonthNames);
  short_names.WriteBooleanValue(XfaAttribute::kAbbr, true);
  add(short_names, XfaElement::kMonth, u"Jän");
  // The full names stand behind the abbreviated ones, so the lookup has to go past a list that
  // does not fit.
  add(add(calendar, XfaElement::kMonthNames), XfaElement::kMonth, u"Jänner");
  add(add(locale, XfaElement::kNumberSymbols), XfaElement::kNumberSymbol, u"'")
      .SetAttributeFromText(XfaAttribute::kName, u"grouping");

  const std::unique_ptr<IJXQ_LocaleMgr> locales = MakeLocaleMgr(&set, u"de_CH");
  IJXQ_Locale* const found = locales->DefaultLocale();
  EXPECT_EQ(found->GetName(), u"de_CH");
  EXPECT_EQ(found->GetMonthName(0, true), u"Jän");
  EXPECT_EQ(found->GetMonthName(0, false), u"Jänner");
  // Each list has a single month, so index 1 finds nothing.
  EXPECT_EQ(found->GetMonthName(1, false), u"");
  // The locale defines only the grouping symbol. The decimal symbol is the fallback ".", and "99"
  // fills up the second place.
  EXPECT_EQ(CJXQ_FormatString(*locales).FormatNumber(u"1234.5", u"z,zz9.99"), u"1'234.50");
  EXPECT_EQ(CJXQ_FormatString(*locales).ParseNumberToText(u"1'234.50", u"z,zz9.99"), u"1234.50");
}

}  // namespace
