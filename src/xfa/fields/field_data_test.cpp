/*
 * Checks how a field's typed text becomes a stored value and how that value is shown again, using
 * small forms built from markup. FieldForm wraps one field "a" in a subform with a locale. The
 * table tests write a text through SetValue as edited input, then compare the raw value with what
 * GetValue gives for display or editing. Later tests cover choice lists, radio button groups, and
 * the views that read colors, scripts and occurrence limits. Each case builds its own form, so
 * nothing carries over from one to the next.
 */
#include "xfa/fields/field_data.h"

#include <gtest/gtest.h>

#include "testing/test_form.h"
#include "xfa/fields/field_numbers.h"
#include "xfa/fields/property_views.h"
#include "xfa/locale/locale_manager.h"

namespace {

using xfa::ValueKind;

// The base class builds the template before CopyTemplate is called on it, and "node" is declared
// before "data" because members are initialized in that order and "data" is built on the node.
// Swapping the two would hand the field data a reference that is not yet bound.
struct FieldForm : test::TestForm {
  explicit FieldForm(const std::string& field, const std::string& locale = "en_US")
      : test::TestForm(
            "<subform name='f' locale='" + locale + "'><field name='a'>" + field + "</field></subform>", {},
            {.locales = MakeLocaleMgr}),
        node(*CopyTemplate().FindChildByName(u"f")->FindChildByName(u"a")),
        data(node) {}
  CXFA_Node& node;
  CXFA_FieldData data;
};

// Seven digits before the point and two after it: 1234567.891 is rounded to 1234567.89, while the
// nine digits of 123456789 are refused instead of being cut.
const std::string kNumber = "<ui><numericEdit/></ui><value><decimal leadDigits='7' fracDigits='2'/></value>";
// The two item lists are paired by position: the second shows "Green" and stores "g".
const std::string kList =
    "<ui><choiceList "
    "open='multiSelect'/></ui><items><text>Red</text><text>Green</text><text>Blue</text></items>"
    "<items save='1'><text>r</text><text>g</text><text>b</text></items>";

// A refused text leaves different things behind: a number is not stored, so the raw value stays
// empty, but a date or time that cannot be read is kept just as it was typed and is shown that way
// too.
TEST(FieldData, ShowsAndReadsValuesThroughPictures) {
  struct Case {
    const char* what;
    std::string field;
    CJXQ_WideString typed, raw, shown;
    bool fits = true;
  };
  // The picture for editing reads the text and the one under "format" shows it, so 29/2/2024 read
  // as D/M/YYYY is stored as 2024-02-29 and shown as "February 29, 2024". The amount -1.234 is
  // refused because its picture has room for two digits after the point, not three.
  const Case cases[] = {
      {"plain text", "", u"abc", u"abc", u"abc"},
      {"a number", kNumber, u"1234567.891", u"1234567.89", u"1,234,567.89"},
      {"a number too long", kNumber, u"123456789", u"", u"", false},
      {"a picture for both",
       "<ui><numericEdit/><picture>num{zzz,zz9.99}</picture></ui><value><float/></value>"
       "<format><picture>num{$zzz,zz9.99}</picture></format>",
       u"1,234.50", u"1234.50", u"$1,234.50"},
      {"an amount without its picture's money sign and brackets",
       "<ui><numericEdit/><picture>num{($z,zz9.99)}</picture></ui><value><float/></value>", u"-1,234.5",
       u"-1234.5", u"-1,234.5"},
      {"an amount with more digits than its picture",
       "<ui><numericEdit/><picture>num{($z,zz9.99)}</picture></ui><value><float/></value>", u"-1.234", u"",
       u"", false},
      {"a date",
       "<ui><dateTimeEdit/><picture>date{D/M/YYYY}</picture></ui><value><date/></value>"
       "<format><picture>date{MMMM D, YYYY}</picture></format>",
       u"29/2/2024", u"2024-02-29", u"February 29, 2024"},
      {"a date as the country writes it", "<ui><dateTimeEdit/></ui><value><date/></value>", u"2/29/24",
       u"2024-02-29", u"Feb 29, 2024"},
      {"with the whole year", "<ui><dateTimeEdit/></ui><value><date/></value>", u"2/29/2024", u"2024-02-29",
       u"Feb 29, 2024"},
      {"a time without its seconds",
       "<ui><dateTimeEdit/><picture>time{h:MM:SS A}</picture></ui><value><time/></value>", u"2:30 PM",
       u"14:30:00", u"2:30:00 PM"},
      {"no time", "<ui><dateTimeEdit/><picture>time{h:MM:SS A}</picture></ui><value><time/></value>",
       u"2:30:75 PM", u"2:30:75 PM", u"2:30:75 PM", false},
      {"no date", "<ui><dateTimeEdit/><picture>date{D/M/YYYY}</picture></ui><value><date/></value>", u"soon",
       u"soon", u"soon", false},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    FieldForm form(c.field);
    EXPECT_EQ(form.data.SetValue(c.typed, ValueKind::kEdit), c.fits);
    EXPECT_EQ(form.data.GetRawValue(), c.raw);
    EXPECT_EQ(form.data.GetValue(ValueKind::kDisplay), c.shown);
  }
}

// The locale is German here, so without a picture "3.4.2025" is the third of April.
TEST(FieldData, ReadsDatesAndTimesAsPeopleShortenThem) {
  struct Case {
    std::string picture, type;
    CJXQ_WideString typed, raw;
  };
  // A year may have two or four digits whatever the picture says, and a time without seconds gets
  // ":00". Where the order stays unclear or the year is absent, the text has to come back
  // untouched.
  const Case cases[] = {
      {"", "date", u"3.4.2025", u"2025-04-03"},
      {"", "date", u"03.04.25", u"2025-04-03"},
      {"", "date", u"3.4.25", u"2025-04-03"},
      {"date{DD.MM.YYYY}", "date", u"3.4.25", u"2025-04-03"},
      {"date{DD/MM/YY}", "date", u"03/04/2025", u"2025-04-03"},
      {"date{YYYY/M/D}", "date", u"03/04/25", u"03/04/25"},  // which of them is the year?
      {"", "date", u"3.4.", u"3.4."},                        // of which year?
      {"", "date", u"1.1.1900", u"1900-01-01"},
      {"", "time", u"7:30", u"07:30:00"},
      {"time{HH:MM}", "time", u"7:30", u"07:30:00"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.picture + " " + std::string(c.typed.UTF8Encode()));
    const std::string picture = c.picture.empty() ? "" : "<picture>" + c.picture + "</picture>";
    FieldForm form("<ui><dateTimeEdit/>" + picture + "</ui><value><" + c.type + "/></value>", "de_DE");
    // A text that cannot be read is stored unchanged, so in this table SetValue fails exactly
    // where the raw value equals what was typed.
    EXPECT_EQ(form.data.SetValue(c.typed, ValueKind::kEdit), c.typed != c.raw);
    EXPECT_EQ(form.data.GetRawValue(), c.raw);
  }
}

// The same characters mean different numbers by country: "1.234" is 1234 in German, and "1,234" is
// 1234 in American English.
TEST(FieldData, ReadsNumbersAsTheirCountryWritesThem) {
  struct Case {
    std::string locale;
    CJXQ_WideString typed, raw, edited;
  };
  // A separator counts as one of thousands only with one to three digits before the first and
  // exactly three after each. "1,23" therefore fails, and so does "1234.567,8", which has four
  // digits before its first separator. "1e3" is accepted too, but comes back with six decimals.
  const Case cases[] = {
      {"de_DE", u"1.234,5", u"1234.5", u"1234,5"},
      {"de_DE", u"99,90", u"99.90", u"99,90"},
      {"de_DE", u"1.234", u"1234", u"1234"},
      {"de_DE", u"12.5", u"12.5", u"12,5"},     // cannot be thousands
      {"de_DE", u"0.125", u"0.125", u"0,125"},  // nor can this
      {"de_DE", u"1234.567,8", u"", u""},
      {"fr_FR", u"-1 234 567,5", u"-1234567.5", u"-1234567,5"},
      {"en_US", u"1,234", u"1234", u"1234"},
      {"en_US", u"0,125", u"0.125", u"0.125"},
      {"en_US", u"1,23", u"", u""},
      {"en_US", u"-$5.50", u"-5.50", u"-5.50"},
      {"de_DE", u"1 234,56 €\n", u"1234.56", u"1234,56"},
      {"de_DE", u"1'234,5", u"1234.5", u"1234,5"},
      {"de_DE", u"100.-", u"100", u"100"},
      {"en_US", u"1e3", u"1000.000000", u"1000.000000"},
      {"en_US", u"100-", u"", u""},  // would count as 100
      {"de_DE", u"1 234.56", u"", u""},
      {"en_US", u"12 34", u"", u""},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.locale + " " + std::string(c.typed.UTF8Encode()));
    FieldForm form("<ui><numericEdit/></ui><value><float/></value>", c.locale);
    // A number that is refused is not stored, so an empty raw value is expected exactly where
    // SetValue returns false.
    EXPECT_EQ(form.data.SetValue(c.typed, ValueKind::kEdit), !c.raw.empty());
    EXPECT_EQ(form.data.GetRawValue(), c.raw);
    EXPECT_EQ(form.data.GetValue(ValueKind::kEdit), c.edited);
    // Whoever only looks into the field changes nothing.
    form.data.SetValue(form.data.GetValue(ValueKind::kEdit), ValueKind::kEdit);
    // Writing the edit text back has to be neutral. German "12.5" is edited as "12,5", which reads
    // as 12.5 again; if the edit text kept the point of a value such as 1.234, a second reading
    // would make it 1234.
    EXPECT_EQ(form.data.GetRawValue(), c.raw);
  }
  FieldForm form("<ui><numericEdit/></ui><value><float/></value>", "de_DE");
  // Raw values pass by the reading of local numbers: typed by a person, the same text would be
  // stored as 1234.
  form.data.SetValue(u"1.234", ValueKind::kRaw);  // of a calculation
  EXPECT_EQ(form.data.GetRawValue(), u"1.234");
}

TEST(FieldData, PeopleTypePercentagesAsTheySeeThem) {
  struct Case {
    std::string locale, ui_picture, shown_picture;
    CJXQ_WideString typed, raw, edited;
  };
  // Without a percent sign, 8 counts as 8% and is stored as 0.08, while 0.08 is below 1 and taken
  // as the fraction itself. With the sign, 0.5% is 0.005. A percent sign in quotes is mere text in
  // the picture, so there 8 stays 8.
  const Case cases[] = {
      {"en_US", "", "num{zz9.99%}", u"8", u"0.08", u"0.08"},
      {"en_US", "", "num{zz9.99%}", u"0.08", u"0.08", u"0.08"},
      {"en_US", "", "num{zz9.99%}", u"0.5%", u"0.005", u"0.005"},
      {"de_DE", "", "num.percent{}", u"7,5 %", u"0.075", u"0,075"},
      {"en_US", "", "num{zz9.99'%'}", u"8", u"8", u"8"},  // which shows 8 as "8.00%"
      {"en_US", "num{9.99}", "num{zz9.99%}", u"0.08", u"0.08", u"0.08"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.shown_picture + " " + std::string(c.typed.UTF8Encode()));
    FieldForm form("<ui><numericEdit/><picture>" + c.ui_picture +
                       "</picture></ui><value><decimal/></value><format><picture>" + c.shown_picture +
                       "</picture></format>",
                   c.locale);
    EXPECT_TRUE(form.data.SetValue(c.typed, ValueKind::kEdit));
    EXPECT_EQ(form.data.GetRawValue(), c.raw);
    EXPECT_EQ(form.data.GetValue(ValueKind::kEdit), c.edited);
  }
}

TEST(FieldData, ListsOfSeveralChoicesKeepALineForEach) {
  FieldForm form(kList);
  form.data.SelectIndices({0, 2}, {});
  // Each selected value ends with a line break, the last one too.
  EXPECT_EQ(form.data.GetRawValue(), u"r\nb\n");
  form.data.SelectItem(1, true, {});
  // Selected items come in the order they were chosen, not in list order: item 1 was added last,
  // so it stands behind 2.
  EXPECT_EQ(form.data.GetSelectedIndices(), (std::vector{0, 2, 1}));
  form.data.SelectItem(0, false, {});
  EXPECT_EQ(form.data.GetSelectedIndices(), (std::vector{2, 1}));
  // Item 2 is "Blue", which is selected, so deleting it must also take its stored "b" out of the
  // value. Only "g" is left, now without a line break.
  form.data.DeleteListItem(2, {});
  EXPECT_EQ(form.data.GetRawValue(), u"g");
  EXPECT_EQ(form.data.CountListItems(true), 2);
}

// With one list, an item is stored as it is shown. A new item whose label and value differ needs a
// second list, into which "Red" is copied so that the positions in both still match.
TEST(FieldData, AnInsertedItemSplitsTheOnlyList) {
  FieldForm form("<ui><choiceList/></ui><items><text>Red</text></items>");
  form.data.InsertListItem(u"Green", u"g", 0, false);
  EXPECT_EQ(form.data.GetListItems(false), (std::vector<CJXQ_WideString>{u"Green", u"Red"}));
  EXPECT_EQ(form.data.GetListItems(true), (std::vector<CJXQ_WideString>{u"g", u"Red"}));
  // The stored "g" has to lead back to its label.
  form.data.SetValue(u"g", ValueKind::kRaw);
  EXPECT_EQ(form.data.GetValue(ValueKind::kDisplay), u"Green");
}

// Field "a" has a second item, "0", which is its value when off; "b" has only the value for on.
TEST(FieldData, OneRadioButtonSwitchesTheOthersOff) {
  test::TestForm form(
      "<subform name='f'><exclGroup name='g'>"
      "<field name='a'><ui><checkButton/></ui><items><text>1</text><text>0</text></items></field>"
      "<field name='b'><ui><checkButton/></ui><items><text>2</text></items></field></exclGroup></subform>");
  CXFA_Node& group = *form.CopyTemplate().FindChildByName(u"f")->FindChildByName(u"g");
  CXFA_FieldData a(*group.FindChildByName(u"a")), b(*group.FindChildByName(u"b"));
  a.SetCheckIndex(xfa::CheckState::kOn, false);
  b.SetCheckIndex(xfa::CheckState::kOn, false);
  // Switching "b" on wrote to "a" through the node they share a group in, and the object made
  // earlier for "a" sees it.
  EXPECT_EQ(a.GetRawValue(), u"0");
  EXPECT_EQ(a.GetCheckIndex(), xfa::CheckState::kOff);
  // The group answers with the value of the member that is on.
  EXPECT_EQ(CXFA_FieldData(group).GetRawValue(), u"2");
  CXFA_FieldData(group).SelectMemberByValue(u"1", {});
  EXPECT_EQ(a.GetCheckIndex(), xfa::CheckState::kOn);
}

TEST(PropertyViews, ReadColorsAsWritten) {
  struct Case {
    CJXQ_WideString text;
    xfa::Color color;
  };
  // Colors are opaque, and absent or blank text is black. Of each part the low eight bits count:
  // 300 is 256 + 44, which gives 2C. Blanks around the parts do not matter.
  const Case cases[] = {{u"255,0,0", 0xFFFF0000}, {u"", 0xFF000000},        {u"  ", 0xFF000000},
                        {u"1, 2, 3", 0xFF010203}, {u"300,0,0", 0xFF2C0000}, {u" 10, 20 ,30", 0xFF0A1400}};
  for (const Case& c : cases) EXPECT_EQ(xfa::ParseColor(c.text), c.color) << c.text.UTF8Encode();
}

TEST(PropertyViews, ScriptsChangeTheirLanguage) {
  test::TestForm form("<subform name='f'><calculate><script>1</script></calculate></subform>");
  CXFA_Node* const calculate = form.Template({u"f"})->FindChildByElement(XfaElement::kCalculate);
  CXFA_ScriptData script(calculate->FindChildByElement(XfaElement::kScript));
  // A script that names no content type is FormCalc.
  EXPECT_EQ(script.GetScriptKind(), xfa::ScriptType::kFormCalc);
  script.SetContentType(u"application/x-javascript");
  EXPECT_EQ(script.GetContentType(), u"application/x-javascript");
  EXPECT_EQ(script.GetScriptKind(), xfa::ScriptType::kJavaScript);
}

TEST(PropertyViews, TellHowManySubformsThereMayBe) {
  struct Case {
    std::string occur;
    int min, max, initial;
  };
  // An absent minimum is 1, and a negative one counts as absent. An absent maximum is 1 or the
  // minimum, whichever is greater, so min='3' gives 3 and min='0' gives 1. The initial count falls
  // back to the minimum and is not below it: initial='0' with a minimum of 1 gives 1.
  const Case cases[] = {{"", 1, 1, 1},        {"min='3'", 3, 3, 3},
                        {"min='0'", 0, 1, 0}, {"min='2' max='-1' initial='4'", 2, -1, 4},
                        {"max='5'", 1, 5, 1}, {"min='-2' initial='0'", 1, 1, 1}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.occur);
    test::TestForm form("<subform name='f'><occur " + c.occur + "/></subform>");
    const CXFA_OccurData occurs(form.Template({u"f"})->FindChildByElement(XfaElement::kOccur));
    const xfa::OccurLimits limits = occurs.GetOccurLimits();
    EXPECT_EQ((std::array{limits.min, limits.max, limits.initial}), (std::array{c.min, c.max, c.initial}));
    // The single getters have to agree with the limits that are read together.
    EXPECT_EQ(occurs.GetOccurMin(), c.min);
    EXPECT_EQ(occurs.GetOccurMax(), c.max);
  }
}

}  // namespace
