/*
 * Runs scripts against a small form built in memory and checks what they read, change, send and
 * survive. FormWithScripts builds the PDF; ScriptedForm opens it with the runtime from
 * MakeFormScripts and records page changes, mail and repainted areas. Run executes a script for
 * its effects, while Evaluate passes a result through the field "out", so the tests of reading
 * need writing to work as well.
 */
#include <gmock/gmock.h>

#include "pdf/form/model/form_control.h"
#include "scripting/forms/form_scripts.h"
#include "testing/form_session.h"
#include "testing/pdf_builder.h"

namespace {

using testing::ElementsAre;

// Two pages. `scripts` are entries of the field "a".
std::string FormWithScripts(const std::string& entries_of_a = "") {
  test::PdfBuilder pdf;
  const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
  const std::string ticks = "/AP<</N<</Yes<<>>/Off<<>>>>>>/AS/Yes";
  std::string all, annotations;
  int top = 700;
  const auto add = [&](const std::string& entries) {
    // Fields are stacked downwards, 15 high with gaps of 5. The first, "a", lies at 10 to 110
    // across and 680 to 695 up, and other tests click and measure by these numbers.
    top -= 20;
    const std::string field =
        pdf.Add("<</Subtype/Widget/DA(/F 9 Tf 1 0 0 rg)/Rect[10 " + std::to_string(top) + " 110 " +
                std::to_string(top + 15) + "]" + entries + ">>");
    all += field + " ";
    annotations += field + " ";
  };
  // The answers expected of "a" come from here: S/I reads as inset, W as line width 2, Q 1 as
  // center, and 1,5 as the number 1.5.
  add("/FT/Tx/T(a)/V(1,5)/TU(the first)/Q 1/MaxLen 20/BS<</S/I/W 2>>" + entries_of_a);
  add("/FT/Tx/T(phone)/V(5551234567)");
  add("/FT/Tx/T(date)/V(12.05.2020)");
  // Evaluate writes its answers here. The field starts empty, which the submission tests need too.
  add("/FT/Tx/T(out)");
  add("/FT/Btn/T(agree)/V/Yes" + ticks);
  // Ff tells apart the kinds of one field type: 65536 makes this a push button, and below 2097152
  // lets the list take several choices and 131072 makes a combo box.
  add("/FT/Btn/Ff 65536/T(button)/MK<</CA(Go)/IF<</A[1 0.5]/S/A>>>>");
  add("/FT/Ch/Ff 2097152/T(list)/Opt[[(r)(red)][(g)(green)][(b)(blue)]]/V[(r)(b)]");
  add("/FT/Ch/Ff 131072/T(combo)/Opt[(x)(y)]/V(y)");
  // These references are taken before their objects exist, so the parent and then its two kids
  // must be added next, with nothing in between.
  const std::string price = pdf.NextReference(), prices = pdf.NextReference(1) + " " + pdf.NextReference(2);
  pdf.Add("<</T(price)/Kids[" + prices + "]>>");
  for (const char* const name : {"net", "tax"}) {
    pdf.Add("<</Subtype/Widget/FT/Tx/DA(/F 9 Tf)/Rect[20 10 70 30]/T(" + std::string(name) +
            ")/V(7)/Parent " + price + ">>");
  }
  // The text comes in two pieces but has three words, so the word count has to run on across them.
  pdf.AddPage("BT /F 12 Tf (one two) Tj ( three) Tj ET",
              "/MediaBox[0 0 600 800]/Resources<</Font<</F " + font + ">>>>/Annots[" + annotations + "]");
  // Only the price fields are on the second page, which no test opens.
  pdf.AddPage("", "/Annots[" + prices + "]");
  pdf.AddToCatalog("/AcroForm<</Fields[" + all + price + "]/DR<</Font<</F " + font + ">>>>>>");
  pdf.AddToTrailer("/Info " + pdf.Add("<</Author(Ada)/Pages 1.5>>"));
  return pdf.Build();
}

class ScriptedForm : public test::FormSession {
 public:
  using FormSession::FormSession;

  std::unique_ptr<pdf::ScriptRuntime> MakeScriptRuntime(pdf::FormEnvironment& environment) override {
    return scripting::MakeFormScripts(environment);
  }

  // An empty text means that the script ran.
  std::u16string Run(const std::u16string& script) {
    const pdf::ScriptResult result = environment->GetJSRuntime()->Run(script, {});
    return result.ran ? u"" : result.message;
  }
  // A value as text, or the text that was thrown.
  std::u16string Evaluate(const std::u16string& expression) {
    // String takes one argument, so an expression with a comma at its top level needs parentheses
    // of its own. What the expression throws becomes the answer; a script that does not even parse
    // gives Run's message instead.
    const std::u16string failure =
        Run(u"var answer; try { answer = String(" + expression +
            u") } catch (e) { answer = 'throws ' + e } getField('out').value = answer");
    return failure.empty() ? Value(u"out") : failure;
  }

  int GetCurrentPageIndex() override { return 0; }
  void GoToPage(int index) override { calls.push_back("page " + std::to_string(index)); }
  // Areas add up until a test resets them.
  void RepaintRect(IJXQ_Page&, const CJXQ_FloatRect& area) override { repainted.Union(area); }
  void SendMail(const pdf::MailRequest& mail) override {
    calls.push_back("mail " + CJXQ_WideString(mail.to + u"|" + mail.cc + u"|" + mail.subject).UTF8Encode());
  }

  CJXQ_FloatRect repainted;
};

TEST(FormScripts, ReadTheForm) {
  ScriptedForm form(FormWithScripts());
  form.Open(0);
  // All cases share one form and run in order, so each must leave the form fit for the next. 14 is
  // 10 fields, with price.net and price.tax but not price itself, plus 2 pages twice. In
  // "beveled36truepm", 3 is display.noView and 6 the length of RE_PHONE_ENTRY. "Go10" is the
  // caption and the alignments 1 and 0.5, the latter read as 0.
  const std::pair<const char16_t*, const char16_t*> kCases[] = {
      {u"getField('a').value + 1", u"2.5"},
      {u"getField('phone').value", u"5551234567"},
      {u"typeof getField('date').value + getField('date').value", u"string12.05.2020"},
      {u"getField('a').type + getField('agree').type + getField('button').type", u"textcheckboxbutton"},
      {u"getField('list').value", u"r,b"},
      {u"getField('list').currentValueIndices", u"0,2"},
      {u"getField('list').getItemAt(1) + getField('list').getItemAt(1, false)", u"ggreen"},
      {u"getField('combo').numItems", u"2"},
      {u"getField('agree').value + getField('agree').isBoxChecked(0)", u"Yes1"},
      {u"getField('price').getArray().map(function(f) { return f.name })", u"price.net,price.tax"},
      {u"getField('price..net').name + getField('price.net.0').value", u"price.net7"},
      {u"getField('missing')", u"undefined"},
      {u"getField('price.net.1')", u"undefined"},  // it has one widget only
      {u"getField('a').borderStyle + getField('a').lineWidth + getField('a').alignment", u"inset2center"},
      {u"getField('a').textColor", u"RGB,1,0,0"},
      {u"getField('a').userName + getField('a').charLimit + getField('a').readonly", u"the first20false"},
      {u"getField('a').page + '/' + getField('price.net').page", u"0/1"},
      {u"getField('button').buttonGetCaption() + getField('button').buttonAlignX + "
       u"getField('button').buttonAlignY",
       u"Go10"},
      {u"getField('button').value", u"throws Field.value: "},
      {u"getField('a').numItems", u"throws Field.numItems: "},
      {u"getField('a').name = 'b'", u"throws Field.name: "},
      {u"getField('a').doc === this", u"true"},
      {u"numFields + numPages + this.numPages", u"14"},
      {u"getNthFieldName(1) + getNthFieldName(-1)", u"throws Document.getNthFieldName: "},
      {u"author + info.Author + info.Pages", u"AdaAda1.5"},
      {u"documentFileName + path", u"form.pdf/home/somebody/letters/form.pdf"},
      {u"getPageNumWords(0) + getPageNthWord(0, 1) + getPageNthWord(0, 2) + getPageNthWord(0, 9)",
       u"3twothree"},
      {u"border.b + display.noView + RE_PHONE_ENTRY.length + (RE_ZIP_ENTRY === RE_ZIP_ENTRY) + IDS_PM",
       u"beveled36truepm"},
      {u"(IDS_AM = 'x', IDS_AM)", u"am"},
      {u"console.println('x')", u"undefined"},
      {u"icons", u"undefined"},
  };
  for (const auto& [expression, answer] : kCases)
    EXPECT_EQ(form.Evaluate(expression), answer) << "for " << testing::PrintToString(expression);
}

TEST(FormScripts, ChangeFieldsAlsoOnPagesThatAreNotOpen) {
  ScriptedForm form(FormWithScripts());
  form.Open(0);
  // Hiding "price" reaches both kids although their page is not open, while its value reaches
  // neither.
  EXPECT_EQ(form.Run(u"getField('price').hidden = true; getField('price').value = 3;"
                     u"getField('price.tax').value = 'new'; getField('a').display = display.noPrint;"
                     u"getField('list').value = ['g']; getField('agree').checkThisBox(0, false)"),
            u"");
  const auto flags = [&](const char16_t* name) {
    return form.Field(name)->GetControls()[0]->GetWidget().GetIntegerFor("F");
  };
  // Hidden 2 plus Print 4, which ApplyHidden sets together.
  EXPECT_EQ(flags(u"price.net"), 6);
  // noPrint only clears bits, and "a" had none, so 0 remains.
  EXPECT_EQ(flags(u"a"), 0);
  EXPECT_EQ(form.Value(u"price.net"), u"7");  // a value is for the field of that very name
  EXPECT_EQ(form.Value(u"price.tax"), u"new");
  EXPECT_EQ(form.Value(u"list"), u"g");
  EXPECT_EQ(form.Value(u"agree"), u"Off");

  // Changes wait for the end of the delay.
  form.Run(u"var f = getField('price.tax'); f.delay = true; f.value = 'later'; f.hidden = false");
  EXPECT_EQ(form.Value(u"price.tax"), u"new");
  form.Run(u"f.delay = false");
  EXPECT_EQ(form.Value(u"price.tax"), u"later");
  // The second waiting change came through as well: hiding had left 6, and without Hidden 2 that
  // is Print 4.
  EXPECT_EQ(flags(u"price.tax"), 4);
  form.Run(u"f.delay = true; f.borderStyle = 'underline'; f.delay = false");
  EXPECT_EQ(form.Evaluate(u"f.borderStyle"), u"underline");
  // The bare delay is the document's own. With that on, switching off the field's delay does not
  // bring the value in.
  form.Run(u"f.delay = true; f.value = 'never'; delay = true; f.delay = false");
  EXPECT_EQ(form.Value(u"price.tax"), u"later");
}

TEST(FormScripts, MovedFieldsLeaveNoPictureBehind) {
  ScriptedForm form(FormWithScripts());
  form.Open(0);
  // Opening the page may have painted already; only what the move paints is to count.
  form.repainted = {};
  EXPECT_EQ(form.Run(u"getField('a').rect = [300, 115, 400, 100]"), u"");
  // The old place, 10 to 110 by 680 to 695, and the new one, 300 to 400 by 100 to 115, together
  // span 10 to 400 by 100 to 695.
  EXPECT_TRUE(form.repainted.ContainsRect(CJXQ_FloatRect{10, 400, 100, 695}));
}

TEST(FormScripts, AskBeforeAnythingLeavesTheDocument) {
  ScriptedForm form(FormWithScripts());
  form.permits = false;
  // Mail, submission and printing ask first and, when refused, leave just the question in calls.
  // Changing the page asks nothing, and 99 is brought down to the last page, index 1.
  form.Run(u"mailDoc(true, 'a@b.c'); submitForm('http://x.y'); print(); pageNum = 99");
  EXPECT_THAT(form.calls, ElementsAre("permits a@b.c", "permits http://x.y",
                                      "permits /home/somebody/letters/form.pdf", "page 1"));
  form.permits = true;
  form.calls.clear();
  // Takes its arguments by name from one object; once permitted, the question is followed by the
  // mail itself.
  form.Run(u"mailDoc({cTo: 'a@b.c', cSubject: 's', cCc: 'c'})");
  EXPECT_THAT(form.calls, ElementsAre("permits a@b.c", "mail a@b.c|c|s"));
  // Names known from browsers, Node and script shells must not exist here. typeof gives
  // "undefined" for a missing name where plain use would throw.
  for (const char16_t* const name :
       {u"require", u"process", u"fetch", u"XMLHttpRequest", u"WebAssembly", u"load", u"read"})
    EXPECT_EQ(form.Evaluate(u"typeof " + std::u16string(name)), u"undefined");
}

TEST(FormScripts, SubmitAllFieldsUnlessTheyNameSome) {
  struct Case {
    const char* what;
    std::u16string arguments;
    std::vector<std::string> sent, left_out;
  };
  // FDF with full names such as price.net is the default; false as the second argument sends
  // name=value pairs instead. Empty fields such as "out" are left out unless bEmpty is true.
  const Case cases[] = {
      {"only an address", u"'http://x.y'", {"%FDF", "(phone)", "(price.net)"}, {"(out)"}},
      {"an object with the address", u"{cURL: 'http://x.y'}", {"%FDF", "(phone)", "(price.net)"}, {"(out)"}},
      {"with those that are empty", u"{cURL: 'http://x.y', bEmpty: true}", {"(phone)", "(out)"}, {}},
      {"as web pages do", u"'http://x.y', false", {"phone=5551234567&"}, {"%FDF", "out="}},
      {"one field", u"{cURL: 'http://x.y', aFields: ['phone']}", {"(phone)"}, {"(date)"}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    // Each case gets a new form, so that nothing submitted earlier can match.
    ScriptedForm form(FormWithScripts());
    form.Run(u"submitForm(" + c.arguments + u")");
    for (const std::string& text : c.sent) EXPECT_THAT(form.submitted, testing::HasSubstr(text));
    for (const std::string& text : c.left_out) EXPECT_THAT(form.submitted, Not(testing::HasSubstr(text)));
  }
  // Ff 2 marks "a" as required. The script then empties it, and nothing is sent.
  ScriptedForm form(FormWithScripts("/Ff 2"));
  form.Run(u"getField('a').value = ''; submitForm('http://x.y')");
  EXPECT_EQ(form.submitted, "");  // a required field is empty
}

// Run it under ASan.
TEST(FormScripts, MayTurnOnTheirOwnField) {
  // These scripts disturb the very field whose event runs them. Math.random makes the value a new
  // one each time, so ApplyValue does not skip it as unchanged and can set off further events.
  const std::string kScripts[] = {
      "removeField('a')",
      "resetForm()",
      "getField('a').value = 'x' + Math.random()",
      "var f = getField('a'); removeField('a'); f.value = 3; f.hidden = true; f.setFocus()",
  };
  for (const std::string& script : kScripts) {
    // The keys of the field's keystroke, validate and format actions.
    for (const char* const trigger : {"K", "V", "F"}) {
      SCOPED_TRACE(script + " in " + trigger);
      ScriptedForm form(
          FormWithScripts(std::string("/AA<</") + trigger + "<</S/JavaScript/JS(" + script + ")>>>>"));
      CPDFSDK_ViewPage& view = form.Open(0);
      // The point lies within "a". Typing 7 and Enter takes the path of a user's input, while the
      // call after it sets a value without typing.
      view.OnLButtonDown({20, 685}, 0);
      view.OnLButtonUp({20, 685}, 0);
      for (const char32_t c : std::u32string(U"7\r")) view.OnChar(c, 0);
      form.Field(u"a")->FormFieldSetValue(u"8", pdf::Notify::Yes);
      // Checks that the runtime still answers after all this; wrong use of memory on the way is
      // for ASan to report.
      EXPECT_EQ(form.Evaluate(u"1 + 1"), u"2");
    }
  }
}

}  // namespace
