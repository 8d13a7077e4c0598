/*
 * Checks that a field's widget and the element of its value are each derived from the other, and
 * that a value created from the field has the type of its element.
 */
#include "xfa/fields/field_ui.h"

#include <gtest/gtest.h>

#include "testing/test_form.h"
#include "xfa/locale/locale_manager.h"

namespace {

TEST(FieldUi, FollowsFromTheValueAndTheOtherWayRound) {
  using enum XfaElement;
  struct Case {
    const char* what;
    std::string field;
    XfaElement ui, content;
  };
  // The first three cases give at most a value, so the widget is derived; the last three give the
  // widget, so the value's element is. The check box takes the integer of its item.
  const Case cases[] = {
      {"nothing said", "", kTextEdit, kText},
      {"a number", "<value><decimal>1.5</decimal></value>", kNumericEdit, kDecimal},
      {"a date", "<value><date/></value>", kDateTimeEdit, kDate},
      {"only the look", "<ui><numericEdit/></ui>", kNumericEdit, kFloat},
      {"a list of several", "<ui><choiceList open='multiSelect'/></ui>", kChoiceList, kExData},
      {"a check box", "<ui><checkButton/></ui><items><integer>1</integer></items>", kCheckButton, kInteger},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    test::TestForm form("<subform name='a'><field name='b'>" + c.field + "</field></subform>");
    CXFA_Node& field = *form.CopyTemplate().FindChildByName(u"a")->FindChildByName(u"b");
    const xfa::FieldUi ui = ResolveFieldUi(field);
    ASSERT_TRUE(ui.node);
    EXPECT_EQ(ui.node->GetElementId(), c.ui);
    EXPECT_EQ(ui.content_type, c.ui);
    CXFA_Node* const value = field.FindChildByElement(kValue);
    // The content must really have been added to the field, not only reported.
    ASSERT_TRUE(value && value->GetFirstChild());
    EXPECT_EQ(value->GetFirstChild()->GetElementId(), c.content);
    // A second call has to find the child that the first one made instead of adding another.
    EXPECT_EQ(ResolveFieldUi(field).node, ui.node);
  }
}

TEST(FieldUi, GivesTheValueItsType) {
  test::TestForm form(
      "<subform name='a'><field name='b'><value><decimal>1.5</decimal></value></field></subform>");
  CXFA_Node& field = *form.CopyTemplate().FindChildByName(u"a")->FindChildByName(u"b");
  CXFA_LocaleMgr locales;
  // The text "1.5" counts as a number because its element is a decimal.
  EXPECT_EQ(CreateFieldValue(field, locales).ToNumber(), 1.5);
}

}  // namespace
