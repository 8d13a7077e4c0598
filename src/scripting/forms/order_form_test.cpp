// What the scripts of real forms do: they format, check and add up what is typed, talk to the user, and keep
// time.

#include <gmock/gmock.h>

#include "scripting/forms/form_scripts.h"
#include "testing/form_session.h"
#include "testing/pdf_builder.h"

namespace {

// Builds small PDF forms whose fields carry JavaScript, fills them in, and compares the values,
// shown texts, messages and timers that result. BuildOrderForm turns a list of OrderField into a
// document; OrderForm opens it with the real script runtime and plays the application, writing
// down what the scripts ask of it. Filling one field may run the scripts of others, so the checks
// often look at a field that was never filled. Evaluate passes its answer through a field named
// `out`, which the form must have. Time passes only in Tick, which Alert calls too.
struct OrderField {
  std::string name, format = {}, keystroke = {}, validate = {}, calculate = {};
};

// Each field and its widget are one object, so the same references serve as the page's annotations
// and as the form's fields. Scripts go into PDF strings in parentheses as they are: their own
// parentheses must be balanced, and a backslash would be read as an escape.
std::string BuildOrderForm(const std::vector<OrderField>& fields) {
  test::PdfBuilder pdf;
  std::string all, calculated;
  for (const OrderField& field : fields) {
    std::string actions;
    const auto add = [&](const char* trigger, const std::string& script) {
      // An empty script adds no entry, so the field has no such action at all.
      if (!script.empty()) actions += std::string("/") + trigger + "<</S/JavaScript/JS(" + script + ")>>";
    };
    add("F", field.format);
    add("K", field.keystroke);
    add("V", field.validate);
    add("C", field.calculate);
    const std::string reference = pdf.Add("<</Subtype/Widget/FT/Tx/DA(/Helv 9 Tf 0 g)/Rect[10 10 110 30]/T(" +
                                          field.name + ")/AA<<" + actions + ">>>>");
    all += reference + " ";
    // Fields are calculated in the order of the list. One that reads another's result must stand
    // after it.
    if (!field.calculate.empty()) calculated += reference + " ";
  }
  pdf.AddPage("", "/Annots[" + all + "]");
  pdf.AddToCatalog("/AcroForm<</Fields[" + all + "]/CO[" + calculated + "]>>");
  return pdf.Build();
}

class OrderForm : public test::FormSession {
 public:
  // Open runs in the constructor's body, when the members below exist and virtual calls reach the
  // overrides of this class. From the constructor of FormSession they would not.
  explicit OrderForm(const std::vector<OrderField>& fields) : FormSession(BuildOrderForm(fields)) { Open(0); }

  std::unique_ptr<pdf::ScriptRuntime> MakeScriptRuntime(pdf::FormEnvironment& form_environment) override {
    return scripting::MakeFormScripts(form_environment);
  }
  // With Notify::Yes the field's scripts have their say. False means that they refused the value,
  // and the old one stays.
  bool Fill(std::u16string_view name, std::u16string_view value) {
    return Field(name)->FormFieldSetValue(value, pdf::Notify::Yes);
  }
  // The text that the format script makes. The stored value is another matter: after 1234.5, `a`
  // shows $1,234.50.
  std::u16string Shown(std::u16string_view name) { return form().RunFormatScript(*Field(name)).text; }
  void Run(std::u16string_view script) { environment->GetJSRuntime()->Run(script, {}); }
  // A value as text, or the text that was thrown.
  std::u16string Evaluate(const std::u16string& expression) {
    // The expression becomes the argument of String(), so one with commas at its top level needs
    // parentheses of its own; otherwise only its first part would be the answer.
    Run(u"var answer; try { answer = String(" + expression +
        u") } catch (e) { answer = 'throws ' + e } getField('out').value = answer");
    return Value(u"out");
  }
  // Runs each timer once, in the order of their numbers. It walks over a copy, since a callback
  // may add or remove timers. New ones thus wait for the next round, and one that was ended during
  // this round is still called.
  void Tick() {
    for (const auto& [id, on_tick] : std::map(timers)) on_tick();
  }

  // The interval is ignored: 5 or 10 milliseconds are both one Tick. Numbers start at 1 and are
  // not used again.
  std::optional<int> SetTimer(int, std::function<void()> on_tick) override {
    timers[++last_timer] = std::move(on_tick);
    return last_timer;
  }
  void KillTimer(int id) override { timers.erase(id); }
  int Alert(std::u16string_view message, std::u16string_view title, pdf::MessageButtons buttons,
            pdf::MessageIcon icon) override {
    // Written as title, colon, message, then one digit each for buttons and icon: "T:m21" is
    // message m under title T with buttons 2 and icon 1.
    messages.push_back(CJXQ_WideString(title).append(u":").append(message));
    messages.back() += static_cast<char16_t>(u'0' + static_cast<int>(buttons));
    messages.back() += static_cast<char16_t>(u'0' + static_cast<int>(icon));
    // Lets time pass while the message is open. Timers that the runtime fails to hold back would
    // run here.
    Tick();
    // A fixed answer that scripts can recognize: three alerts add up to 12.
    return 4;
  }
  // Shows in one text what was asked: question q, title t and default answer d give "q|td".
  std::u16string Ask(const pdf::Question& question) override {
    return std::u16string(question.text).append(u"|").append(question.title).append(question.default_answer);
  }
  // Written as a digit for the kind, the date format, then the limits around a hyphen: "40-100" is
  // kind 4 with limits 0 and 100. Parts that don't apply stay empty, as in "2-".
  void OnValueRefused(const pdf::RefusedValue& why) override {
    refused.push_back(std::u16string(1, static_cast<char16_t>(u'0' + static_cast<int>(why.kind))) +
                      why.date_format + why.least + u"-" + why.most);
  }

  std::map<int, std::function<void()>> timers;
  int last_timer = 0;
  std::vector<std::u16string> messages, refused;
};

TEST(OrderForms, FormatAndAddUp) {
  // Ends with the closing parenthesis, so that the format and the keystroke script of `a` can
  // share it after their names.
  const std::string number = "2, 0, 3, 0, \"$\", true)";
  OrderForm form({
      {.name = "a", .format = "AFNumber_Format(" + number, .keystroke = "AFNumber_Keystroke(" + number},
      {.name = "b", .validate = "AFRange_Validate(true, 0, true, 100)"},
      {.name = "date",
       .format = "AFDate_FormatEx('mmm d, yyyy')",
       .keystroke = "AFDate_KeystrokeEx('mmm d, yyyy')"},
      {.name = "time", .format = "AFTime_Format(1)", .keystroke = "AFTime_Keystroke(1)"},
      {.name = "zip", .format = "AFSpecial_Format(1)", .keystroke = "AFSpecial_Keystroke(1)"},
      {.name = "sum", .format = "AFPercent_Format(1, 2)", .calculate = "AFSimple_Calculate('SUM', 'a, b')"},
      {.name = "product", .calculate = "event.value = getField('a').value * getField('b').value"},
      {.name = "double", .calculate = "event.value = getField('sum').value * 2"},  // after the sum
  });
  EXPECT_TRUE(form.Fill(u"a", u"1234.5"));
  EXPECT_TRUE(form.Fill(u"b", u"10"));
  EXPECT_EQ(form.Shown(u"a"), u"$1,234.50");
  // 1234.5 + 10. As a percentage that is 124450, which separator style 2 writes with a point for
  // thousands and a comma before the decimal. The product is 1234.5 * 10, and `double` is twice
  // the new sum, not the old one.
  EXPECT_EQ(form.Value(u"sum"), u"1244.5");
  EXPECT_EQ(form.Shown(u"sum"), u"124.450,0%");
  EXPECT_EQ(form.Value(u"product"), u"12345");
  EXPECT_EQ(form.Value(u"double"), u"2489");

  form.Fill(u"a", u"-0.1");
  EXPECT_EQ(form.Shown(u"a"), u"($0.10)");
  EXPECT_EQ(form.Value(u"sum"), u"9.9");
  EXPECT_FALSE(form.Fill(u"a", u"abc"));
  EXPECT_FALSE(form.Fill(u"b", u"101"));
  // Two texts side by side, not a sum: "-0.1" and "10", the values from before the two refusals.
  EXPECT_EQ(form.Value(u"a") + form.Value(u"b"), u"-0.110");

  // A date may be typed in another order than the format shows it. The month 13 below is refused.
  EXPECT_TRUE(form.Fill(u"date", u"11/23/2021"));
  EXPECT_EQ(form.Shown(u"date"), u"Nov 23, 2021");
  EXPECT_FALSE(form.Fill(u"date", u"13/45/2020"));
  EXPECT_TRUE(form.Fill(u"time", u"5:30 pm"));
  EXPECT_EQ(form.Shown(u"time"), u"5:30 pm");
  EXPECT_TRUE(form.Fill(u"zip", u"205001234"));
  EXPECT_EQ(form.Shown(u"zip"), u"20500-1234");
  EXPECT_FALSE(form.Fill(u"zip", u"20500"));
  // In the order of the calls: abc, 101 with its range, the wrong date with its format. The short
  // zip code is left for the message.
  EXPECT_EQ(form.refused, (std::vector<std::u16string>{u"2-", u"40-100", u"1mmm d, yyyy-"}));
  EXPECT_EQ(form.messages, (std::vector<std::u16string>{u":The input value is invalid.03"}));

  // With message boxes off, values are still refused, but nobody is told: the count stays at 3
  // refusals and 1 message.
  form.environment->GetJSRuntime()->EnableMessageBox(false);
  EXPECT_FALSE(form.Fill(u"b", u"101"));
  EXPECT_FALSE(form.Fill(u"zip", u"20500"));
  EXPECT_EQ(form.refused.size() + form.messages.size(), 4U);
}

// `sum` counts whatever number can be made of a text. `more` adds 1 in plain JavaScript, so it
// shows whether the script got a number or a text: 1,200 gives 1201, but $1,200 gives "$1,2001".
TEST(OrderForms, CountWhatPeopleWriteAsNumbers) {
  OrderForm form({
      {.name = "plain"},
      {.name = "weight", .format = "AFNumber_Format(3, 2, 0, 0, '', true)"},
      {.name = "sum", .calculate = "AFSimple_Calculate('SUM', 'plain, weight')"},
      {.name = "more", .calculate = "event.value = getField('plain').value + 1"},
      {.name = "price",
       .format = "AFNumber_Format(2, 0, 0, 0, '$', true)",
       .validate = "AFRange_Validate(true, 0, true, 20000)"},
      {.name = "higher", .calculate = "event.value = getField('price').value + 1"},
  });
  // The format of `weight` has a decimal comma, so its 1,125 is 1.125, while 1,200 in `plain` is
  // 1200. In 12.05.2024 the second point swallows the digit after it, which leaves 12.05024. Two
  // points without a comma, a plus before more than 6 digits, or more than 15 whole digits keep
  // the value a text for scripts.
  const struct {
    const char16_t *plain, *weight, *sum, *more;
  } kCases[] = {
      {u"1,200", u"1,125", u"1201.125", u"1201"},
      {u"1,234,567", u"", u"1234567", u"1234568"},
      {u"1,234.56", u"", u"1234.56", u"1235.56"},
      {u"1.234,5", u"", u"1234.5", u"1235.5"},
      {u"1,5", u"", u"1.5", u"2.5"},
      {u"0,125", u"", u"0.125", u"1.125"},
      {u"1.200", u"", u"1.2", u"2.2"},
      {u"$1,200", u"", u"1200", u"$1,2001"},
      {u"12.05.2024", u"", u"12.05024", u"12.05.20241"},
      {u"1.234.567", u"", u"1234567", u"1.234.5671"},
      {u"+2", u"", u"2", u"3"},
      {u"+4915112345678", u"", u"4915112345678", u"+49151123456781"},
      {u"16.602300000000003", u"", u"16.6023", u"17.602300000000003"},
      {u"6039201147750283319", u"", u"6039201147750283000", u"60392011477502833191"},
  };
  for (const auto& c : kCases) {
    // An empty weight clears the one from the case before, so that it doesn't get into this sum.
    form.Fill(u"weight", c.weight);
    form.Fill(u"plain", c.plain);
    EXPECT_EQ(form.Value(u"sum"), c.sum) << testing::PrintToString(c.plain);
    EXPECT_EQ(form.Value(u"more"), c.more) << testing::PrintToString(c.plain);
  }
  for (const auto& [price, higher] :
       {std::pair(u"12,000", u"12001"), {u"1,234.50", u"1235.5"}, {u"1,5", u"2.5"}}) {
    EXPECT_TRUE(form.Fill(u"price", price));
    EXPECT_EQ(form.Value(u"higher"), higher);
  }
  // Read as 30 it would pass the limit of 20000. The refusal shows that validation, too, takes the
  // comma for a thousands mark.
  EXPECT_FALSE(form.Fill(u"price", u"30,000"));
}

TEST(OrderForms, TakeWhatIsPastedAsOthersShowIt) {
  OrderForm form({{.name = "a"}});
  const struct {
    const char16_t *keystroke, *pasted, *taken;
  } kCases[] = {
      {u"AFNumber_Keystroke(2, 0, 0, 0, 'USD ', true)", u"USD 1,234.56", u"1234.56"},
      {u"AFSpecial_Keystroke(2)", u"(505) 555-0142", u"5055550142"},
      {u"AFSpecial_Keystroke(2)", u"555-0142", u"5550142"},
      {u"AFSpecial_Keystroke(3)", u"123-45-6789", u"123456789"},
  };
  for (const auto& c : kCases) {
    // Only the pasted text is set, as for a paste into an empty field. The keystroke script
    // changes it in place, and `result` tells whether it is accepted.
    CPDFSDK_FieldActionData data;
    data.change = c.pasted;
    form.environment->GetJSRuntime()->Run(c.keystroke,
                                          {.type = pdf::ScriptEventType::FieldKeystroke, .data = &data});
    EXPECT_TRUE(data.result);
    EXPECT_EQ(data.change, c.taken);
  }
  // A wrong key only does nothing.
  for (const auto& [change, refusals] : {std::pair(u",", 0U), {u"12,50", 1U}}) {
    CPDFSDK_FieldActionData data;
    data.change = change;
    form.environment->GetJSRuntime()->Run(u"AFNumber_Keystroke(2, 0, 0, 0, '', true)",
                                          {.type = pdf::ScriptEventType::FieldKeystroke, .data = &data});
    EXPECT_FALSE(data.result);
    // The count runs on over the whole form. The pastes above and the lone comma add nothing;
    // 12,50, whose comma can't stand for thousands, adds the first.
    EXPECT_EQ(form.refused.size(), refusals);
  }
}

// The keystroke script copies its event into `out` before it sets event.rc, so the rc seen there
// is the one it started with. Its own rc then decides what Fill returns.
TEST(OrderForms, ScriptsSeeTheirEvent) {
  OrderForm form({{.name = "out"},
                  {.name = "k",
                   .keystroke = "getField('out').value = [event.name, event.type, event.target.name, "
                                "event.willCommit, event.rc, event.value, event.selStart].join(); "
                                "event.rc = event.value != 'no'"},
                  {.name = "f", .format = "event.value = '<' + event.value + event.commitKey + '>'"}});
  EXPECT_TRUE(form.Fill(u"k", u"yes"));
  EXPECT_EQ(form.Value(u"out"), u"Keystroke,Field,k,1,1,yes,0");
  EXPECT_FALSE(form.Fill(u"k", u"no"));
  form.Fill(u"f", u"x");
  EXPECT_EQ(form.Shown(u"f"), u"<x0>");
  // Evaluate runs outside any field event, so event.value and the AF functions that need one
  // throw. The number of arguments is checked before that: with a single one, the error is about
  // the parameters.
  const std::pair<const char16_t*, const char16_t*> kCases[] = {
      {u"event.value", u"throws event.value: "},
      {u"event.name = 'x'", u"throws event.name: "},
      {u"event.target === this", u"true"},
      {u"AFNumber_Format(2, 0, 0, 0, '', true)", u"throws AFNumber_Format: "},
      {u"AFNumber_Format(2)", u"throws AFNumber_Format: Incorrect number of parameters passed to function."},
  };
  for (const auto& [expression, answer] : kCases) EXPECT_EQ(form.Evaluate(expression), answer);
}

TEST(OrderForms, OffersItsObjects) {
  OrderForm form({{.name = "out"}});
  // All rows run in one form, in this order, and `global` lasts between them: one row makes the
  // list, the next needs it, the one after deletes it. Some answers are several results in a row:
  // "0,5,1272.5" is 0,5,12 from '.5b12', then 7, then the average 2.5. byteToChar(321) is A
  // because 321 - 256 is 65.
  const std::pair<const char16_t*, const char16_t*> kCases[] = {
      {u"util.printd('yyyy/mm/dd HH:MM', new Date(2024, 0, 5, 13, 4))", u"2024/01/05 13:04"},
      {u"util.printd(1, new Date(2024, 6, 5, 13, 4, 9))", u"2024.07.05 13:04:09"},
      {u"util.printd(3, new Date())", u"throws util.printd: "},
      {u"util.printd(0, 5)", u"throws util.printd: The second parameter can't be converted to a Date."},
      {u"util.printd('m/d/yyyy', util.scand('mm/dd/yyyy', '12/31/2021'))", u"12/31/2021"},
      {u"util.scand('mm/dd/yyyy', 'abc')", u"null"},
      {u"util.scand('mm/dd/yyyy', null) instanceof Date", u"true"},
      {u"util.printf('%d of %5.2f, %S', 3.9, 3.14159, 'é')", u"3 of  3.14, é"},
      {u"util.printf('%x %d', 255)", u"ff %d"},
      {u"util.printf('100% %s%n%*d', 1, 'a', 2, 3)", u"100% a%n%*d"},
      {u"util.printx('(999) 999-9999', '5551234567') + util.byteToChar(321)", u"(555) 123-4567A"},
      {u"AFExtractNums('.5b12') + AFMakeNumber('$7') + AFSimple('avg', 2, 3)", u"0,5,1272.5"},
      {u"color.convert(['RGB', 1, 0, 0], 'CMYK')", u"CMYK,0,1,1,0"},
      {u"color.equal(['G', 0.5], ['RGB', 0.5, 0.5, 0.50009]) + color.equal(color.red, color.blue)", u"1"},
      {u"(color.gray = ['g', 1], color.gray)", u"G,0.5"},
      {u"color.red = 5", u"throws color.red: "},
      {u"(global.list = [1], global.list.push(2), global.list.length + typeof global.other)", u"2undefined"},
      {u"global.setPersistent('list', true)", u"undefined"},
      {u"(delete global.list, global.setPersistent('list', true))", u"throws global.setPersistent: "},
      {u"global.day = new Date()", u"throws global.PutProperty: "},
      {u"app.viewerVersion + app.language + app.platform + app.formsVersion", u"8ENUWIN7"},
      {u"app.fullscreen", u"throws app.fullscreen: "},
      {u"app.response('q', 't', 'd')", u"q|td"},
      {u"app.response({cQuestion: 'q'})", u"q|Varko"},
      {u"app.alert('m', 1, 2, 'T') + app.alert({cMsg: 'x', nIcon: 2}) + app.alert(['a', 'b'])", u"12"},
      {u"app.alert()", u"throws app.alert: "},
      {u"app.activeDocs[0] === this", u"true"},
  };
  for (const auto& [expression, answer] : kCases)
    EXPECT_EQ(form.Evaluate(expression), answer) << "for " << testing::PrintToString(expression);
  // Scripts give the icon before the buttons, but Alert writes the buttons first, hence 21 for the
  // arguments 1, 2. The call without arguments throws and leaves no message.
  EXPECT_EQ(form.messages, (std::vector<std::u16string>{u"T:m21", u"Alert:x02", u"Alert:a,  b00"}));
}

// Run it under ASan.
TEST(OrderForms, TimersMayEndThemselves) {
  OrderForm form({{.name = "out"}});
  // Round 1 makes ticks 1, then 101, and starts the inner timer. Round 2 makes it 102, then 1102.
  // In round 3 the interval reaches 1103, whose last digit is 3, and ends itself while its own
  // script runs. The timeout of 0 must never run, as NaN would stay NaN whatever is added.
  form.Run(
      u"var ticks = 0, timer = app.setInterval('if (++ticks % 10 == 3) app.clearInterval(timer)', 10);"
      u"app.setTimeOut('ticks += 100; app.setTimeOut(\"ticks += 1000\", 5)', 5);"
      u"app.setTimeOut('ticks = NaN', 0)");
  // More rounds than the three needed, so a timer that lived on would change the result.
  for (int i = 0; i < 9; ++i) form.Tick();
  EXPECT_EQ(form.Evaluate(u"ticks"), u"1103");
  EXPECT_TRUE(form.timers.empty());

  // While a message is open they stand still.
  form.Run(u"var other = app.setInterval('ticks = 0', 10); app.alert('x'); app.clearTimeOut(5)");
  // The alert ticked while it was open, and `ticks = 0` did not run. clearTimeOut(5) got no timer
  // and ended none, so one is left.
  EXPECT_EQ(form.Evaluate(u"ticks"), u"1103");
  EXPECT_EQ(form.timers.size(), 1u);  // it ends with the document
}

TEST(OrderForms, NeitherTimersNorMessagesGrowWithoutEnd) {
  OrderForm form({{.name = "out"}});
  // Each run of the script starts two more intervals that do the same, so every round triples
  // them: 2, 6, 18, 54, and then the limit of 100. Without it, nine rounds would make 39366.
  form.Run(u"var script = 'app.setInterval(script, 1); app.setInterval(script, 1)'; eval(script)");
  for (int i = 0; i < 9; ++i) form.Tick();
  EXPECT_EQ(form.timers.size(), 100u);
  // Takes the timers from the application's side, so that the many alerts below have none to tick.
  form.timers.clear();
  // The loop has no end of its own; the test gets past this line only because the runtime stops
  // the script. Each message has 100000 characters and must arrive shortened.
  form.Run(u"for (;;) app.alert('x'.repeat(1e5))");
  EXPECT_EQ(form.messages.size(), 1000u);
  EXPECT_LT(form.messages[0].size(), 70'000u);
  form.Run(u"app.alert('still there')");  // another event
  // The limit of 1000 holds for one event, so the next script may speak again.
  EXPECT_EQ(form.messages.size(), 1001u);
}

}  // namespace
