/*
 * Runs the built-in functions by name, as a script would, and compares what they return, mostly as
 * text that shows the type too. FakeForm stands in for the host and keeps its fields in a plain
 * vector, so a test can read and change them without a document. The fixture looks a function up,
 * calls it through CallFormCalc and turns script errors into text, which lets one table hold both
 * results and errors. Sums of money are compared with a tolerance instead, and the tests of times
 * set the time zone of the process themselves.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <ctime>

#include "base/utf8.h"
#include "xfa/formcalc/operators.h"
#include "xfa/formcalc/runtime.h"
#include "xfa/locale/locale_manager.h"
#include "xfa/model/node.h"

namespace {

using xfa::ObjectList;
using xfa::Value;

// Fields without a form: an object is its place in a list of values.
class FakeForm : public xfa::FormCalcHost {
 public:
  // Field 0 holds a number, 1 is null, 2 another number and 3 text. The tables below rely on these
  // values and on their order.
  std::vector<Value> values = {1, nullptr, 4, u"text"};

  // The address is made up and must never be dereferenced. Adding 1 keeps field 0 from being a
  // null pointer; IndexOf undoes it, so field 2 is 192 and 192 / 64 - 1 is 2 again.
  CXFA_Object* Field(size_t index) { return reinterpret_cast<CXFA_Object*>(64 * (index + 1)); }
  ObjectList Fields(std::initializer_list<size_t> indices, CJXQ_WideString property = {}) {
    ObjectList list{.property = std::move(property)};
    for (const size_t index : indices) list.objects.push_back(Field(index));
    return list;
  }

  Value ReadDefaultValue(CXFA_Object& object) override { return values[IndexOf(object)]; }
  bool WriteDefaultValue(CXFA_Object& object, const Value& value) override {
    values[IndexOf(object)] = value;
    return true;
  }
  Value ReadProperty(CXFA_Object& object, CJXQ_WideView name) override {
    // Works for fields that hold a number, as AsNumber() is dereferenced without a test. Any other
    // property is undefined.
    return name == u"twice" ? Value(2 * values[IndexOf(object)].AsNumber()[0]) : Value();
  }
  IJXQ_LocaleMgr* GetLocaleMgr() override { return &locales_; }
  // Answers with the address itself, so a test can see which address arrived.
  std::optional<CJXQ_ByteString> Download(CJXQ_WideView url) override {
    return CJXQ_WideString(url).UTF8Encode();
  }

 private:
  static size_t IndexOf(CXFA_Object& object) { return reinterpret_cast<size_t>(&object) / 64 - 1; }

  // The default locale of the tests that name none, such as the one that reads "Mar 15, 1996".
  CXFA_LocaleMgr locales_{{}, u"en_US"};
};

class FormCalc : public testing::Test {
 protected:
  // Uses EXPECT, as the ASSERT macros cannot be used in a function that returns a value. After an
  // unknown name the test goes on with an undefined value.
  Value Run(std::u16string_view name, std::vector<Value> arguments) {
    const xfa::FormCalcFunction* const function = xfa::FindFormCalcFunction(name);
    EXPECT_TRUE(function) << Utf16ToUtf8String(name);
    return function ? xfa::CallFormCalc(runtime_, *function, arguments) : Value();
  }
  // As text that tells its type: "12", "'12'", "null", "error 66".
  std::string Show(std::u16string_view name, std::vector<Value> arguments) {
    try {
      const Value value = Run(name, std::move(arguments));
      if (value.IsNull()) return "null";
      if (value.IsUndefined()) return "undefined";
      const std::string text = Utf16ToUtf8String(runtime_.ToText(value));
      return value.IsText() ? "'" + text + "'" : text;
    } catch (const xfa::ScriptError& error) {
      return "error " + std::to_string(error.message);
    }
  }

  struct Case {
    const char16_t* name;
    std::vector<Value> arguments;
    const char* result;
  };
  // Builds the call as text because the failure would otherwise point at this loop and not tell
  // which row is wrong.
  void Check(const std::vector<Case>& cases) {
    for (const Case& c : cases) {
      std::string call = Utf16ToUtf8String(c.name) + "(";
      for (const Value& argument : c.arguments) call += Utf16ToUtf8String(runtime_.ToText(argument)) + ", ";
      EXPECT_EQ(Show(c.name, c.arguments), c.result) << call << ")";
    }
  }

  FakeForm form_;
  // Declared after form_, which it is constructed from, as members are initialised in the order of
  // their declaration.
  FormCalcRuntime runtime_{form_};
};

const Value kNull = nullptr;

TEST_F(FormCalc, Calculates) {
  // These hold 1, null and 4. The null is skipped, so the sum is 5, the count 2 and the average
  // 2.5. Through the property "twice" fields 0 and 2 give 2 + 8 = 10.
  const ObjectList fields = form_.Fields({0, 1, 2});
  Check({
      {u"Sum", {fields}, "5"},
      {u"Avg", {fields}, "2.5"},
      {u"Count", {fields}, "2"},
      {u"Max", {fields}, "4"},
      {u"Min", {fields, 7}, "1"},
      {u"Sum", {form_.Fields({0, 2}, u"twice")}, "10"},
      {u"Sum", {1, u"2", kNull}, "3"},
      {u"Sum", {}, "null"},
      {u"Sum", {ObjectList{}}, "error 66"},
      {u"Avg", {ObjectList{}}, "null"},
      {u"Max", {kNull, kNull}, "null"},
      {u"Abs", {u"-3"}, "3"},
      {u"Abs", {}, "error 65"},
      {u"Abs", {form_.Field(1)}, "null"},
      {u"Ceil", {1.1 * 100}, "110"},
      {u"Ceil", {16777217}, "16777217"},
      {u"Floor", {-2.5}, "-3"},
      {u"Mod", {-7, 3}, "-1"},
      {u"Mod", {1e15, 7}, "6"},
      {u"Mod", {10, 0}, "error 44"},
      {u"Mod", {kNull, 3}, "null"},
      {u"Round", {1.005, 2}, "'1.01'"},
      {u"Round", {-2.5}, "'-3'"},
      {u"Round", {1, 2}, "'1.00'"},
      {u"Round", {-0.001, 2}, "'0.00'"},
      {u"Round", {5, -3}, "'5'"},
      {u"Round", {12345678.905, 2}, "'12345678.91'"},
  });
}

// Null counts as 0 beside a number, but two nulls add up to null. In binary 0.1 + 0.2 is slightly
// more than 0.3, yet the two must compare as equal and neither as less.
TEST_F(FormCalc, AppliesOperators) {
  // Marked as Ref marks its results, so it stands for the object and not for its value.
  const ObjectList reference = {.objects = {form_.Field(0)}, .is_reference = true};
  Check({
      {u"plus_operator", {200000.01, 0}, "200000.01"},
      {u"equality_operator", {Run(u"plus_operator", {0.1, 0.2}), 0.3}, "1"},
      {u"less_operator", {Run(u"plus_operator", {0.1, 0.2}), 0.3}, "0"},
      {u"plus_operator", {kNull, kNull}, "null"},
      {u"plus_operator", {kNull, 5}, "5"},
      {u"plus_operator", {form_.Field(0), form_.Field(2)}, "5"},
      {u"multiple_operator", {kNull, 3}, "0"},
      {u"divide_operator", {5, 0}, "error 44"},
      {u"divide_operator", {kNull, kNull}, "null"},
      {u"equality_operator", {u"a", u"A"}, "0"},
      {u"equality_operator", {u"1e1", 10}, "1"},
      {u"equality_operator", {kNull, 0}, "0"},
      {u"equality_operator", {reference, reference}, "1"},
      {u"notequality_operator", {kNull, kNull}, "0"},
      {u"less_operator", {u"ab", u"abc"}, "1"},
      {u"less_operator", {u"2", 10}, "1"},
      {u"lessequal_operator", {kNull, kNull}, "1"},
      {u"greater_operator", {kNull, 1}, "0"},
      {u"greaterequal_operator", {std::nan(""), 1}, "0"},
      {u"logical_or_operator", {1, kNull}, "1"},
      {u"logical_and_operator", {kNull, 1}, "0"},
      {u"logical_not_operator", {kNull}, "null"},
      {u"logical_not_operator", {u"no number"}, "1"},
      {u"plus_operator", {1}, "error 35"},
  });
  // Comes after the table, which still needs field 0 to be 1. Assigning to a list must change all
  // of its objects.
  Run(u"assign_value_operator", {form_.Fields({0, 1}), 9});
  EXPECT_EQ(form_.values[0], Value(9));
  EXPECT_EQ(form_.values[1], Value(9));
  // A reference comes back whole, whereas the plain list in the next line is replaced by the value
  // of its first object.
  EXPECT_EQ(Run(u"fm_var_filter", {reference}), Value(reference));
  EXPECT_EQ(Run(u"fm_var_filter", {form_.Fields({0, 1})}), Value(9));
}

// Lists take up as many places as they have objects: with fields 0 and 2, the second choice is 4
// and the third "c". Units convert through the inch of 72 points, so 10 points are 10 / 72 =
// 0.1389 inches. Get refuses the file address but takes HTTPS in capitals, which the fake host
// sends back.
TEST_F(FormCalc, ChoosesAndTells) {
  Check({
      {u"Choose", {2, u"a", u"b"}, "'b'"},
      {u"Choose", {1.9, 20}, "'20'"},
      {u"Choose", {3, form_.Fields({0, 2}), u"c"}, "'c'"},
      {u"Choose", {2, form_.Fields({0, 2}), u"c"}, "'4'"},
      {u"Choose", {0, u"a"}, "''"},
      {u"Choose", {9, u"a"}, "''"},
      {u"Choose", {kNull, u"a"}, "null"},
      {u"Exists", {form_.Field(0)}, "1"},
      {u"Exists", {0}, "0"},
      {u"HasValue", {u"   "}, "0"},
      {u"HasValue", {0}, "1"},
      {u"HasValue", {form_.Field(1)}, "0"},
      {u"Oneof", {kNull, 1, kNull}, "1"},
      {u"Oneof", {1, u"1"}, "1"},
      {u"Oneof", {4, form_.Fields({0, 1, 2})}, "1"},
      {u"Oneof", {5, form_.Fields({0, 1, 2})}, "0"},
      {u"Within", {kNull, 1, 2}, "undefined"},
      {u"Within", {u"b", u"a", u"c"}, "1"},
      {u"Within", {3, 1, 2}, "0"},
      {u"If", {0, u"yes", u"no"}, "'no'"},
      {u"If", {form_.Field(0), u"yes", u"no"}, "'yes'"},
      {u"UnitType", {u"2 cm"}, "'cm'"},
      {u"UnitType", {u"2c"}, "'in'"},
      {u"UnitType", {u"3 millipoints"}, "'mp'"},
      {u"UnitType", {u"3 mm"}, "'mm'"},
      {u"UnitType", {u"2 5in"}, "'in'"},
      {u"UnitValue", {u"1in", u"pt"}, "72"},
      {u"UnitValue", {u"72pt"}, "72"},
      {u"UnitValue", {u"-2cm", u"3mm"}, "-20"},
      {u"UnitValue", {u"5"}, "0"},
      {u"UnitValue", {u"72pt", kNull}, "1"},
      {u"UnitValue", {u"10 points", u"in"}, "0.138888888888889"},
      {u"Ref", {Value()}, "error 66"},
      {u"Translate", {u"1 +"}, "error 35"},
      {u"Get", {u"file:///etc/passwd"}, "undefined"},
      {u"Get", {u"HTTPS://a/"}, "'HTTPS://a/'"},
      {u"Post", {u"http://a/", u"data"}, "error 73"},
  });
}

// Positions and lengths count code points, so 😀 is one character although it takes two UTF-16
// units. Str fills with stars when the number does not fit its width. The large amount of 5e15 +
// 100 is still below 2 to the power of 53, so a double holds it exactly.
TEST_F(FormCalc, CutsAndJoinsText) {
  Check({
      {u"At", {u"äbcabc", u"c"}, "3"},
      {u"At", {u"abc", u""}, "1"},
      {u"At", {u"abc", u"x"}, "0"},
      {u"Concat", {kNull, u"a", 1.5, 0.1 + 0.2}, "'a1.50.3'"},
      {u"Concat", {kNull}, "null"},
      {u"Len", {u"a😀é"}, "3"},
      {u"Left", {u"😀bc", 1}, "'😀'"},
      {u"Right", {u"ab😀", 2}, "'b😀'"},
      {u"Right", {u"ab", 9}, "'ab'"},
      {u"Lower", {u"ÀBC×"}, "'àbc×'"},
      {u"Upper", {u"àbc÷", u"de"}, "'ÀBC÷'"},
      {u"Lower", {u"ABC", kNull}, "'abc'"},
      {u"Lower", {kNull, u"de"}, "null"},
      {u"Ltrim", {u" \ta "}, "'a '"},
      {u"Rtrim", {u"  "}, "''"},
      {u"Replace", {u"aaaa", u"aa", u"b"}, "'bb'"},
      {u"Replace", {u"abc", u"b"}, "'ac'"},
      {u"Replace", {kNull, u"a"}, "''"},
      {u"Space", {3}, "'   '"},
      {u"Space", {2e9}, "error 66"},
      {u"Str", {2.7}, "'         2'"},
      {u"Str", {123, 3}, "'***'"},
      {u"Str", {123, 4}, "' 123'"},
      {u"Str", {1.5, 6, 2}, "'  1.50'"},
      {u"Str", {12345, 6, 2}, "'******'"},
      {u"Str", {1, 2e9, 2e9}, "error 66"},
      {u"Str", {5, 3, kNull}, "'  5'"},
      {u"Str", {HUGE_VAL, 12, 1}, "'    Infinity'"},
      {u"Stuff", {u"abcde", 2, 3, u"X"}, "'aXe'"},
      {u"Stuff", {u"abc", 10, 0, u"X"}, "'abXc'"},
      {u"Stuff", {kNull, 1, 0, u"X"}, "'X'"},
      {u"Substr", {u"abcdef", 3, 2}, "'cd'"},
      {u"Substr", {u"abc", 9, 1}, "'c'"},
      {u"WordNum", {123.45, 2}, "'One Hundred Twenty-three Dollars And Forty-five Cents'"},
      {u"WordNum", {0}, "'Zero'"},
      {u"WordNum", {1000020}, "'One Million Twenty'"},
      {u"WordNum", {5e15 + 100}, "'Five Thousand Trillion One Hundred'"},
      {u"WordNum", {-1}, "'*'"},
      {u"WordNum", {5, 3}, "''"},
  });
  // The value itself cannot be foretold, so just the length is checked: 32 digits and 4 hyphens.
  EXPECT_EQ(runtime_.ToText(Run(u"Uuid", {1})).size(), 36u);
}

// The rows with %C3%A9 and %E9 give the same character, once from UTF-8 and once from Latin-1.
// Malformed escapes give empty text, not an error.
TEST_F(FormCalc, EscapesAndReadsEscapes) {
  Check({
      {u"Encode", {u"a b/中"}, "'a%20b%2f%e4%b8%ad'"},
      {u"Encode", {u"$-+!*'(),._"}, "'$-+!*'(),._'"},
      {u"Encode", {u"<é>😀", u"HTML"}, "'&lt;&eacute;&gt;&#x1f600;'"},
      {u"Encode", {u"é'\x1", u"xml"}, "'&#xe9;&apos;&#x01;'"},
      {u"Decode", {u"%C3%A9%20"}, "'é '"},
      {u"Decode", {u"%E9"}, "'é'"},
      {u"Decode", {u"%4"}, "''"},
      {u"Decode", {u"&#x41;&#66;&pound;&pund; & AT&T", u"html"}, "'AB££ & AT&T'"},
      {u"Decode", {u"&#x4g;", u"html"}, "''"},
      {u"Decode", {u"&#x41", u"xml"}, "''"},
      {u"Decode", {u"&lt;😀", u"xml"}, "'<😀'"},
  });
  // What was encoded has to decode to the same text in all three kinds. The sample mixes reserved
  // characters, quotes, letters beyond ASCII, a surrogate pair, a backslash and a line break.
  for (const char16_t* kind : {u"url", u"html", u"xml"}) {
    const CJXQ_WideString text = u"100 % & \"größer\" <中😀> \\u0041 a=b;c\n";
    EXPECT_EQ(Run(u"Decode", {Run(u"Encode", {text, kind}), kind}), Value(text));
  }
}

TEST_F(FormCalc, KnowsMoney) {
  // Holds a number instead of text, as these results have too many digits to be written out in
  // full.
  struct Row {
    const char16_t* name;
    std::vector<Value> arguments;
    double result;
  };
  // A rate of 0 has rows of its own because the usual annuity formula divides by the rate. For the
  // loan of 30000 at 0.085, a month's interest is 212.50, so a payment of 100 never repays
  // anything. With 295.50 the interest and the principal of three months add up to 624.88 + 261.62
  // = 886.50, which is three payments.
  const Row rows[] = {
      {u"FV", {100, 0, 10}, 1000},
      {u"FV", {400, 0.1 / 12, 30 * 12}, 904195.16983},
      {u"PV", {1000, 0.08 / 12, 5 * 12}, 49318.43334},
      {u"PV", {100, 0, 10}, 1000},
      {u"Pmt", {30000, 0.085 / 12, 12 * 12}, 333.01375},
      {u"Pmt", {1000, 0.01, 2.5}, 340.02211},  // three payments
      {u"Cterm", {0.02, 200, 100}, 35.00279},
      {u"Rate", {200, 100, 10}, 0.0717735},
      {u"Term", {475, 0.05, 1500}, 3.00478},
      {u"NPV", {0.08, 5000, 5000, 5000}, 12885.48494},
      {u"Apr", {35000, 269.50, 360}, 0.0851533},
      {u"Ipmt", {30000, 0.085, 295.5, 7, 3}, 624.88},
      {u"PPmt", {30000, 0.085, 295.5, 7, 3}, 261.62},
      {u"Ipmt", {30000, 0.085, 100, 7, 3}, 0},
      {u"Ipmt", {30000, 0.085, 295.5, 1e300, 3}, 0},
  };
  for (const Row& row : rows) {
    const Value value = Run(row.name, row.arguments);
    // Ends the test if the result is no number, since the next statement dereferences it.
    ASSERT_TRUE(value.AsNumber()) << Utf16ToUtf8String(row.name);
    // The tolerance is relative, about 0.1 for a result of 1000. The small constant leaves some
    // room where 0 is expected.
    EXPECT_NEAR(*value.AsNumber(), row.result, std::abs(row.result) * 1e-4 + 1e-9)
        << Utf16ToUtf8String(row.name);
  }
  // A null payment wins over a rate out of range, which fixes the order of the two checks in
  // Invoke. NPV needs a second payment, so a single one is an error of count and not of value.
  Check({
      {u"PPmt", {30000, 0.085, 100, 7, 3}, "error 66"},
      {u"FV", {100, -1, 10}, "error 66"},
      {u"FV", {kNull, -1, 10}, "null"},
      {u"NPV", {0.1, 5}, "error 65"},
      {u"Pmt", {100, 0.1, 1e30}, "NaN"},  // but at once
  });
}

TEST_F(FormCalc, CountsDaysAndTimes) {
  // Times are converted with the zone of the process, so the numbers below hold for UTC. tzset
  // makes the C library read the variable again.
  setenv("TZ", "UTC", 1);
  tzset();
  // 12:00 at +01:00 is 11:00 GMT, that is 39,600,000 milliseconds and 1 for the start of the
  // count. Text that is no date gives 0, while the number 0 is written as null, so the two
  // directions show failure differently.
  Check({
      {u"IsoDate2Num", {u"1900-01-01"}, "1"},
      {u"IsoDate2Num", {u"19000301"}, "60"},
      {u"IsoDate2Num", {u"2000-03-01T10:20:30.500"}, "36585"},
      {u"IsoDate2Num", {u"2000-03-01 10:20:30"}, "0"},
      {u"IsoDate2Num", {u"1899-12-31"}, "0"},
      {u"IsoDate2Num", {u"2020-02-30"}, "0"},
      {u"Date2Num", {u"Mar 15, 1996"}, "35138"},
      {u"Date2Num", {u"15.03.1996", u"DD.MM.YYYY"}, "35138"},
      {u"Date2Num", {u"15. März 1996", u"D. MMMM YYYY", u"de_DE"}, "35138"},
      {u"Date2Num", {u"never"}, "0"},
      {u"Num2Date", {1, u"DD/MM/YYYY"}, "'01/01/1900'"},
      {u"Num2Date", {60, u"date{D. MMMM YYYY}", u"de_DE"}, "'1. März 1900'"},
      {u"Num2Date", {0}, "null"},
      {u"Num2Date", {2e9}, "''"},
      {u"DateFmt", {1}, "'M/D/YY'"},
      {u"DateFmt", {7, u"de_DE"}, "'DD.MM.YYYY'"},
      {u"DateFmt", {kNull}, "null"},
      {u"DateFmt", {1, 2, 3}, "error 65"},
      {u"LocalDateFmt", {4, u"de_DE"}, "'EEEE, t. MMMM jjjj'"},
      {u"TimeFmt", {1, u"pt_BR"}, "'HH:MM'"},
      {u"LocalTimeFmt", {4, u"de_DE"}, "'h:mm Uhr z'"},
      {u"IsoTime2Num", {u"00:00:00"}, "1"},
      {u"IsoTime2Num", {u"2001-01-01T12:00:00+01:00"}, "39600001"},
      {u"IsoTime2Num", {u"noon"}, "0"},
      {u"Num2GMTime", {3600000, u"HH:MM:SS"}, "'01:00:00'"},
      {u"Num2GMTime", {0.5}, "null"},
      {u"Num2Time", {0.9}, "null"},
  });
  // What is written is read again as the same instant, in zones with odd minutes too.
  for (const char* zone : {"UTC", "Asia/Kolkata", "America/St_Johns", "Europe/Berlin"}) {
    setenv("TZ", zone, 1);
    tzset();
    // All end in 1, as Num2Time drops what is below a second and Time2Num adds 1 again. The last
    // one is 23:59:59 GMT, which is already the next day in Kolkata, and the first falls on the
    // day before in St John's.
    for (const int time : {1, 43'200'001, 71'999'001, 86'399'001}) {
      const Value text = Run(u"Num2Time", {time, u"HH:MM:SS"});
      EXPECT_EQ(Run(u"Time2Num", {text, u"HH:MM:SS"}), Value(time)) << zone;
    }
  }
  // The variable belongs to the whole process, so later tests would otherwise run in the last zone
  // of the loop.
  setenv("TZ", "UTC", 1);
  tzset();
}

// The kind of picture decides how the value is read, whether or not it is spelt out as in
// num{...}. For Parse it also decides the type: the bare picture zzz9 gives the number 123, but
// num{zzz9} gives the text "123".
TEST_F(FormCalc, FormatsWithPicturesOfAnyKind) {
  Check({
      {u"Format", {u"zzz9.99", 12.5}, "'12.50'"},
      {u"Format", {u"num{$z,zz9.99}", 1234.5}, "'$1,234.50'"},
      {u"Format", {u"MMM D, YYYY", u"20020901"}, "'Sep 1, 2002'"},
      {u"Format", {u"YYYY-MM-DDTHH:MM", u"2002-09-01T13:05:00"}, "'2002-09-01 13:05'"},
      {u"Format", {u"HH:MM", u"13:05:00"}, "'13:05'"},
      {u"Format", {u"999-9999", u"5551234"}, "'555-1234'"},
      {u"Format", {u"XXX", u"toolong"}, "''"},
      {u"Parse", {u"zzz9", u"123"}, "123"},
      {u"Parse", {u"num{zzz9}", u"123"}, "'123'"},
      {u"Parse", {u"MMM D, YYYY", u"Sep 1, 2002"}, "'2002-09-01'"},
      {u"Parse", {u"999-9999", u"555-1234"}, "5551234"},
      {u"Parse", {u"zzz9", kNull}, "null"},
      {u"Parse", {u"zzz9", u"abc"}, "''"},
  });
}

// A name used twice would hide the later entry, because FindFormCalcFunction stops at the first
// match.
TEST_F(FormCalc, HasAllFunctionsOnce) {
  std::vector<std::u16string_view> names;
  for (const xfa::FormCalcFunction* function : xfa::GetFormCalcFunctions()) names.push_back(function->name);
  // Needed for adjacent_find, which compares neighbours and would miss equal names further apart.
  std::ranges::sort(names);
  EXPECT_EQ(std::ranges::adjacent_find(names), names.end());
  // Changes with each function added or removed, so a group that drops out of the table is
  // noticed.
  EXPECT_EQ(names.size(), 90u);  // and concat_fm_object, which makes an array of the script
}

}  // namespace
