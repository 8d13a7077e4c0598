/*
 * Runs scripts in JavaScript and FormCalc against small forms and compares what they return, what
 * they change and what the application gets to hear. The fixture merges one template with data,
 * and its Run turns any outcome into text, so that most tests are tables of scripts and results.
 * The cases of a table share one form and run in order, so later ones build on what earlier ones
 * left. Two tests make their own form, for the layout of pages and for the order in which engine
 * and form end. The host writes down questions and counts accesses instead of carrying them out.
 */
#include <gmock/gmock.h>

#include "base/utf8.h"
#include "pdf/sdk/form_environment.h"
#include "pdf/sdk/xfa_application.h"
#include "pdf/sdk/xfa_document.h"
#include "scripting/engine/engine_loader.h"
#include "scripting/engine/runtime.h"
#include "testing/test_document.h"
#include "testing/test_form.h"
#include "xfa/data/merge.h"
#include "xfa/locale/locale_manager.h"
#include "xfa/pages/layout_processor.h"
#include "xfa/script/form_scripts.h"
#include "xfa/script/property_table.h"

namespace {

using testing::ElementsAre;
using xfa::ScriptType;

// Stands in for the user and the system: it answers message boxes, refuses what it is asked to
// permit and keeps lists for the tests to look at.
struct Host : pdf::FormHost {
  int Alert(std::u16string_view message, std::u16string_view, pdf::MessageButtons,
            pdf::MessageIcon) override {
    shown.push_back(Utf16ToUtf8String(message));
    // Lets a test act while a script is still waiting for its message box.
    if (on_alert) on_alert();
    // The answer that scripts get back from messageBox, which the tables expect as "4".
    return 4;
  }
  // Whatever would reach a file or an address.
  void OpenUrl(std::u16string_view, bool) override { ++accesses; }
  // The comma counts the access first and then returns that there is no file.
  std::optional<HostFileHandler> OpenFile(std::u16string_view) override { return ++accesses, std::nullopt; }
  std::optional<HostFileHandler> Download(std::u16string_view) override { return ++accesses, std::nullopt; }
  std::u16string Post(const pdf::WebRequest&) override { return ++accesses, u""; }
  // The count is at least 1 after the increment, so this returns true.
  bool Put(const pdf::WebRequest&) override { return ++accesses; }
  // Notes what was asked for and says no, so a test can tell a question that was refused from an
  // access that took place.
  bool Permits(pdf::OutsideAccess, std::u16string_view target) override {
    asked.push_back(Utf16ToUtf8String(target));
    return false;
  }
  // An empty choice is a user who has closed the dialog, so an export ends before anything is
  // written.
  std::vector<std::u16string> ChooseFiles(const pdf::FileDialog& dialog) override {
    asked.push_back(dialog.opens ? "file to open" : "file to save");
    return {};
  }

  std::vector<std::string> shown, asked;
  std::function<void()> on_alert;
  int accesses = 0;
};

// A form with fields, rows and a script of variables.
class FormScripts : public testing::Test {
 protected:
  // Once for all tests, and before the first fixture is made, since its runtime_ member needs the
  // engine.
  static void SetUpTestSuite() { ASSERT_TRUE(scripting::InitJSEngine()); }

  FormScripts() {
    application_.AddEnvironment(environment_);
    form_.host.application = &application_;
    form_.document.GetMerge()->MergeFormData();
    // Drops what the merge has reported, so that tests see the effects of their own scripts.
    form_.host.Take();
  }

  // Follows the names down from the form packet, not from the template or the data.
  CXFA_Node* Node(std::vector<CJXQ_WideString> names) { return form_.Find(u"form", std::move(names)); }

  std::string Run(ScriptType type, CJXQ_WideView script, CXFA_Object* object) {
    // A null object is allowed and makes the script run without a field of its own.
    const xfa::ScriptOutcome outcome = form_.document.GetScriptContext()->RunScript(type, script, object);
    if (!outcome.ran) {
      const std::string message = Utf16ToUtf8String(outcome.error);
      // Messages can begin with a position that ends in "] : ". The four characters and all before
      // them are cut off, so the tables hold the plain message; a text without the mark stays
      // whole.
      const size_t start = message.find("] : ");
      return start == message.npos ? message : message.substr(start + 4);
    }
    if (outcome.value.IsUndefined()) return "undefined";
    if (outcome.value.IsNull()) return "null";
    // Objects appear as their element in angle brackets, so they can't be taken for a text.
    if (CXFA_Object* const found = outcome.value.AsObject())
      return "<" + CJXQ_WideString(found->GetElementName()).UTF8Encode() + ">";
    return Utf16ToUtf8String(xfa::FromValue<CJXQ_WideString>(outcome.value));
  }

  struct Case {
    const char16_t* script;
    const char* result;
  };
  void ExpectResults(ScriptType type, std::span<const Case> cases) {
    // All scripts run at the field Total, so "this", "$" and a bare rawValue mean that field. The
    // script is printed on failure, as the loop has one line for all cases.
    for (const Case& c : cases)
      EXPECT_EQ(Run(type, c.script, Node({u"form1", u"Total"})), c.result) << Utf16ToUtf8String(c.script);
  }

  // The order of these members matters: the environment refers to the host, the runtime to the
  // environment, and the form makes its scripts with the runtime. They are destroyed the other way
  // round, the form first.
  Host host_;
  std::shared_ptr<pdf::FormEnvironment> environment_ = std::make_shared<pdf::FormEnvironment>(host_);
  CPDFXFA_App application_;
  // One second for a run, so that the tests with endless loops come to an end.
  CJS_Runtime runtime_{*environment_, {.seconds = {.of_run = 1}}};
  // Names clash on purpose: Tools has its own Total, index and validate. Row may occur three times
  // and the data bring two. Both Day fields share one value through their global binding, but only
  // the one in Copy has a picture for it.
  test::TestForm form_{
      R"(
      <subform name='form1'>
        <variables>
          <script name='Tools' contentType='application/x-javascript'>
            var used = 0;
            function twice(x) { ++used; return 2 * x }
            function price() { return Price.rawValue }
            function validate() { return 'valid' }
            function index() { return 7 }
            var Total = 6;
          </script>
          <text name='Currency'>EUR</text>
        </variables>
        <field name='Price'><value><decimal>2.5</decimal></value></field>
        <field name='Total'><value><float/></value></field>
        <field name='Colour'><border><fill><color value='1,2,3'/></fill></border>
          <ui><choiceList/></ui>
          <items><text>red</text><text>blue</text></items><items save='1'><text>r</text><text>b</text></items>
        </field>
        <exclGroup name='Pay'><validate nullTest='error'/>
          <field name='Cash'><ui><checkButton/></ui><items><text>c</text><text>0</text></items></field>
          <field name='Card'><ui><checkButton/></ui><items><text>k</text><text>0</text></items></field>
        </exclGroup>
        <subform name='Row'><occur max='3'/><field name='Amount'><value><integer/></value></field></subform>
        <draw name='Note'><value><text>hello</text></value></draw>
        <field name='Any'><ui><numericEdit/></ui><value><decimal fracDigits='-1'>20.25</decimal></value></field>
        <field name='Yen'><value><integer>3000000000</integer></value></field>
        <field name='Account'><value><integer>6039201147750283319</integer></value></field>
        <field name='Day'><bind match='global'/><value><date/></value></field>
        <subform name='Copy'><field name='Day'><bind match='global'><picture>date{DD.MM.YYYY}</picture></bind>
          <value><date/></value></field></subform>
      </subform>)",
      "<form1><Price>2.5</Price><Day>01.02.2024</Day><Row><Amount>3</Amount></Row><Row><Amount>4</Amount></"
      "Row></form1>",
      {.scripts = [this](XfaDocument& form) { return CreateScriptContext(form, runtime_); },
       .merge = MakeDataMerge,
       .locales = MakeLocaleMgr}};
};

// The order counts: "nobody" is undefined until a later case assigns it, and Price keeps the 9 and
// the null that it is given. Account has 19 digits, more than a JavaScript number holds exactly,
// so its exact result shows that it did not pass through one. The case with two predicates adds
// index 1 of the row with Amount 4 to the 2 rows below 9, which makes 3.
TEST_F(FormScripts, ReachFieldsByNameInJavaScript) {
  const Case cases[] = {
      {u"this.name + Price.rawValue", "Total2.5"},
      {u"this.rawValue = Price.rawValue * 2; rawValue", "5"},
      {u"rawValue = 7; Total.rawValue", "7"},
      {u"Total.rawValue = 0 / 0; Total.rawValue", "null"},
      {u"xfa.form.form1.Row.Amount.rawValue", "3"},
      {u"xfa.resolveNode('form.form1.Row[1].Amount').rawValue", "4"},
      {u"var sum = 0; var all = xfa.resolveNodes('form1.Row[*].Amount');"
       u"for (var i = 0; i < all.length; ++i) sum += all.item(i).rawValue; sum",
       "7"},
      {u"Any.rawValue + Any.rawValue", "40.5"},
      {u"Yen.rawValue + 1", "3000000001"},
      {u"Account.rawValue", "6039201147750283319"},
      {u"resolveNodes('Row[*]').item(2)", "Error: Index value is out of bounds"},
      {u"Row.all.length + ' ' + Row.index + ' ' + resolveNode('Row[1]').classIndex", "2 0 1"},
      {u"resolveNodes('Row.[Amount == 4]').item(0).index + resolveNodes('Row.(Amount.rawValue < 9)').length",
       "3"},
      {u"Row.somExpression", "xfa[0].form[0].form1[0].Row[0]"},
      {u"form1.nodes.namedItem('Note').rawValue", "hello"},
      {u"Price.parent === form1 && Price === form1.Price", "true"},
      {u"resolveNode('Nobody')", "null"},
      {u"Price.nobody", "undefined"},
      {u"nobody", "undefined"},
      {u"nobody = 3; nobody + 1", "4"},
      {u"Price = 9; Price.rawValue", "2.5"},  // a field can't be replaced
      {u"form1.Price = 9; Price.rawValue", "9"},
      {u"Price.rawValue = null; Price.rawValue", "null"},
      {u"Price.presence = 'hidden'; Price.presence + Price.getAttribute('presence')", "hiddenhidden"},
      {u"Price.isContainer = 1", "Error: Invalid property set operation;"},
      {u"Price.nodes = 1", "Error: Unable to set "},
      {u"Price.clone()", "Error: Incorrect number of parameters calling method 'clone'"},
      {u"new Date(0).getTime() + Number('4')", "4"},
      {u"Currency.value + Note.rawValue", "EURhello"},
      {u"xfa.this = 5; xfa.this === Total", "true"},
      {u"1 +", "SyntaxError: Unexpected end of input"},
  };
  ExpectResults(ScriptType::kJavaScript, cases);
}

// Removing a border that a script has changed brings back the colour of the template, "1,2,3", and
// removing it again changes nothing. The validation of Pay is no look: once removed, mandatory
// falls to "disabled" instead of going back to "error".
TEST_F(FormScripts, TakeBackTheLookThatTheyGaveAField) {
  const Case cases[] = {
      {u"Colour.fillColor = '9,9,9'; Colour.border.fill.color.value", "9,9,9"},
      {u"Colour.nodes.remove(Colour.border); Colour.border.fill.color.value", "1,2,3"},
      {u"Colour.nodes.remove(Colour.border); Colour.border.fill.color.value", "1,2,3"},  // none was left
      {u"Price.border.presence = 'hidden'; Price.nodes.remove(Price.border); Price.border.presence",
       "visible"},
      {u"var before = Pay.mandatory; Pay.nodes.remove(Pay.validate); before + ' ' + Pay.mandatory",
       "error disabled"},  // only looks come back
  };
  ExpectResults(ScriptType::kJavaScript, cases);
}

// Row[1].Amount becomes 10 early on, so the sum is 3 + 10 = 13, and together with the 2.5 of Price
// in the data it is 12.5 later.
TEST_F(FormScripts, ReachFieldsByNameInFormCalc) {
  const Case cases[] = {
      {u"Total = Price * 2 Total", "5"},
      {u"$ = 8 $.rawValue", "8"},
      {u"Sum(Row[*].Amount)", "7"},
      {u"Row[1].Amount = 10 Sum(form1.Row[*].Amount)", "13"},
      {u"Price.presence", "visible"},
      {u"Price.presence = \"hidden\" Price.presence", "hidden"},
      {u"$form.form1.Row[1].Amount + $data.form1.Price", "12.5"},
      {u"Exists(Nobody)", "0"},
      {u"x = 4 x + 1", "5"},
      {u"Tools.twice(Price)", "5"},
      {u"form1.resolveNode(\"Row[1]\").Amount", "10"},
      {u"host.messageBox(12)", "4"},
  };
  ExpectResults(ScriptType::kFormCalc, cases);
  // A script that does not compile counts as not run, also without an object.
  EXPECT_FALSE(form_.document.GetScriptContext()->RunScript(ScriptType::kFormCalc, u"if (", nullptr).ran);
  // FormCalc turned the number into text for the box; the 4 in the table is the host's answer.
  EXPECT_THAT(host_.shown, ElementsAre("12"));
}

// The counter shows that Tools is loaded once: twice(4) makes used 1, twice(1) makes it 2 and
// returns 2, together 4. After used = 9 one more call gives 10. The last case joins "valid", 7 and
// the script's own Total, 6, not the field's.
TEST_F(FormScripts, ShareTheFunctionsOfVariables) {
  const Case cases[] = {
      {u"Tools.twice(4)", "8"},
      {u"Tools.twice(1) + Tools.used", "4"},  // it ran once, and keeps its variables
      {u"var f = Tools.price; f()", "2.5"},
      {u"Tools.used = 9; Tools.twice(0); Tools.used", "10"},
      {u"typeof twice", "undefined"},
      {u"Tools.validate() + Tools.index() + Tools.Total", "valid76"},  // names that the form knows, too
  };
  ExpectResults(ScriptType::kJavaScript, cases);
}

// Follows the amounts of the rows. 3, 4 gets a 5 at its end, and moving index 2 to 0 gives 5, 3,
// 4. Then Row[1] goes to the front: 3, 5, 4. Removing the first twice leaves 4, and the last row
// can't go because one must remain. At the end the count of 3 and the maximum of 3 add up to 6.
TEST_F(FormScripts, AddMoveAndRemoveRows) {
  const Case cases[] = {
      {u"Row.instanceManager === _Row && _Row.count", "2"},
      {u"_Row.addInstance(true).Amount.rawValue = 5; _Row.count", "3"},
      {u"_Row.addInstance()", "Error: The element [max] has violated its allowable number of occurrences"},
      {u"_Row.moveInstance(2, 0); Row.Amount.rawValue", "5"},
      {u"_Row.moveInstance(1)", "undefined"},
      {u"resolveNode('Row[1]').instanceIndex = 0; Row.Amount.rawValue", "3"},
      {u"_Row.removeInstance(3)", "Error: Index value is out of bounds"},
      {u"_Row.removeInstance(0); _Row.removeInstance(0); Row.Amount.rawValue", "4"},
      {u"_Row.removeInstance(0)",
       "Error: The element [min] has violated its allowable number of occurrences"},
      {u"_Row.setInstances(2); _Row.count = 3; _Row.count + _Row.max", "6"},
  };
  ExpectResults(ScriptType::kJavaScript, cases);
}

// Shown texts and saved values are kept apart: choosing index 1 gives "b", not "blue". An unknown
// text adds nothing to the "g" of the third case. In the group, the value "k" selects Card, and
// selecting Cash sets the value "c".
TEST_F(FormScripts, ChooseFromListsAndGroups) {
  const Case cases[] = {
      {u"Colour.length + Colour.getDisplayItem(1) + Colour.getSaveItem(1)", "2blueb"},
      {u"Colour.selectedIndex = 1; Colour.rawValue", "b"},
      {u"Colour.addItem('green', 'g'); Colour.boundItem('green') + Colour.boundItem('grey')", "g"},
      {u"Colour.deleteItem(0); Colour.getDisplayItem(0)", "blue"},
      {u"Colour.clearItems(); Colour.length", "0"},
      {u"Pay.rawValue = 'k'; Pay.selectedMember().name", "Card"},
      {u"Pay.selectedMember('Cash'); Pay.rawValue", "c"},
      {u"Price.fillColor = '255,0,0'; Price.fillColor", "255,0,0"},
      {u"Price.mandatory = 'error'; Price.mandatoryMessage = 'please'; Price.mandatory + "
       u"Price.mandatoryMessage",
       "errorplease"},
  };
  ExpectResults(ScriptType::kJavaScript, cases);
}

// Calculations run again when one of these changes.
TEST_F(FormScripts, TellWhatTheyRead) {
  for (const char16_t* const script :
       {u"Price.rawValue", u"Price.formattedValue", u"Price.editValue", u"Price.isNull",
        u"Colour.selectedIndex", u"Colour.getItemState(0)", u"Pay.rawValue", u"Pay.selectedMember()"}) {
    std::vector<CXFA_Node*> read;
    // The context keeps this pointer, so each round gives it the new list before the script runs.
    form_.document.GetScriptContext()->SetRunScriptNodeList(&read);
    Run(ScriptType::kJavaScript, script, Node({u"form1", u"Total"}));
    EXPECT_FALSE(read.empty()) << Utf16ToUtf8String(script);
  }
  // The last list is gone by now, so the context must not keep pointing to it.
  form_.document.GetScriptContext()->SetRunScriptNodeList(nullptr);
}

TEST_F(FormScripts, WriteDatesAsTheDataHaveThem) {
  const Case cases[] = {
      {u"Day.rawValue = '2024-03-15'; /15.03.2024/.test(xfa.data.form1.Day.saveXML())", "true"},
      {u"Copy.Day.rawValue", "2024-03-15"},
  };
  ExpectResults(ScriptType::kJavaScript, cases);
}

TEST_F(FormScripts, ShowTheColoursThatTheyGive) {
  for (const CJXQ_WideView script : {u"Colour.fillColor = '255,0,0'", u"Colour.fontColor = '255,0,0'",
                                     u"Colour.border.fill.color.value = '0,0,255'"}) {
    Run(ScriptType::kJavaScript, script, Node({u"form1"}));
    // Take also empties the list, so every script has to cause its own report.
    EXPECT_THAT(form_.host.Take(), testing::Contains("changed color")) << Utf16ToUtf8String(script);
  }
}

TEST_F(FormScripts, ShowTheBordersThatTheyWiden) {
  // Reads the border first, and the Take below drops whatever that has reported. The "changed
  // edge" at the end can then only come from setting the width.
  Run(ScriptType::kJavaScript, u"Colour.border.edge.thickness", Node({u"form1"}));
  form_.host.Take();
  Run(ScriptType::kJavaScript, u"Colour.borderWidth = '2pt'", Node({u"form1"}));
  EXPECT_THAT(form_.host.Take(), testing::Contains("changed edge"));
}

TEST_F(FormScripts, ShowThatNothingIsChosenAnyMore) {
  // In this order, since -1 can only take a choice away after 0 has made one.
  for (const CJXQ_WideView script : {u"Colour.selectedIndex = 0", u"Colour.selectedIndex = -1"}) {
    form_.host.Take();
    Run(ScriptType::kJavaScript, script, Node({u"form1"}));
    EXPECT_THAT(form_.host.Take(), testing::Contains("changed Colour")) << Utf16ToUtf8String(script);
  }
}

TEST_F(FormScripts, ReadAndWriteTheirEvent) {
  IXFA_ScriptContext& scripts = *form_.document.GetScriptContext();
  CXFA_Node* const field = Node({u"form1", u"Price"});
  // Without a current event its properties are undefined and no error.
  EXPECT_EQ(Run(ScriptType::kJavaScript, u"xfa.event.newText", field), "undefined");
  xfa::Event event;
  event.type = xfa::EventType::kChange;
  event.change = u"a";
  // The context gets a pointer to the local event, so scripts write straight into it and the test
  // can read the fields afterwards.
  scripts.SetCurrentEvent(&event);
  Run(ScriptType::kJavaScript, u"xfa.event.change = xfa.event.change + 1; xfa.event.selStart = 3.9", field);
  EXPECT_EQ(event.change, u"a1");
  // A position is a whole number; 3.9 loses its fraction.
  EXPECT_EQ(event.selection_start, 3);
  Run(ScriptType::kFormCalc, u"event.reset()", field);
  // A reset empties the texts but leaves the type, which still says what is being handled.
  EXPECT_TRUE(event.change.empty() && event.type == xfa::EventType::kChange);
  event.target = field;
  event.name = u"change";
  EXPECT_EQ(Run(ScriptType::kJavaScript,
                u"xfa.event.cancelAction = 1; xfa.event.name + ' ' + xfa.event.target.name", nullptr),
            "change Price");
  EXPECT_TRUE(event.is_cancelled);
  // Ends the event while it still exists; the context would otherwise point to it after the test.
  scripts.SetCurrentEvent(nullptr);

  form_.host.Take();
  // The result is that of execValidate, the last expression. The click shows in the reports below,
  // which also tell that validation covers all that is below form1.
  EXPECT_EQ(Run(ScriptType::kJavaScript, u"Price.execEvent('click'); form1.execValidate()", field), "true");
  EXPECT_THAT(form_.host.Take(), ElementsAre("run Price", "run below form1"));
}

// The variable row lasts from case to case. loadXML first adds the two children of x to Amount, 3
// nodes in all. With 0 and 1 it keeps x itself and replaces what was there, so the value 7 and the
// length 1 join to "71". Broken XML leaves that one node alone. The last case loads into a value
// of the form, and the data follow.
TEST_F(FormScripts, LoadAndSaveXml) {
  const Case cases[] = {
      {u"row = xfa.data.form1.Row; row.saveXML().replace(/\\n/g, '')",
       "<?xml version=\"1.0\" encoding=\"UTF-8\"?><Row><Amount>3</Amount></Row>"},
      {u"row.loadXML('<x><a>1</a><b>2</b></x>'); row.nodes.length", "3"},
      {u"row.loadXML('<x>7</x>', 0, 1); row.x.value + row.nodes.length", "71"},
      {u"Price.saveXML().indexOf('<field') > 0", "true"},
      {u"row.saveXML('ugly')", "Error: Argument mismatch in property or function argument"},
      {u"row.loadXML('<a'); row.nodes.length", "1"},
      {u"Price.rawValue = 9; xfa.data.form1.Price.value", "9"},
      {u"Price.value.decimal.loadXML('<x>7</x>', 1, 1); xfa.data.form1.Price.value", "7"},
  };
  ExpectResults(ScriptType::kJavaScript, cases);
}

// What a form's scripts may create is limited in total, not per call. After the XML with 900000
// elements has failed, even one small element or a clone is refused, and the length of 1 shows
// that nothing of the failed XML was kept.
TEST_F(FormScripts, GetNoMoreNodesOnceTheyHaveAskedForTooMany) {
  const Case cases[] = {
      {u"row = xfa.data.form1.Row; row.clone(1).nodes.length", "1"},
      {u"row.loadXML('<x>' + '<a/>'.repeat(900000) + '</x>')", "Error: Out of memory"},
      {u"row.loadXML('<x><a/></x>')", "Error: Out of memory"},
      {u"row.clone(1)", "Error: Out of memory"},
      {u"row.nodes.length", "1"},
  };
  ExpectResults(ScriptType::kJavaScript, cases);
}

TEST_F(FormScripts, AskTheApplication) {
  CXFA_Node* const field = Node({u"form1", u"Price"});
  const Case cases[] = {
      {u"xfa.host.messageBox('hi', 'title', 9, -1)", "4"},
      {u"xfa.host.messageBox(12)", "Error: Argument mismatch in property or function argument"},
      {u"xfa.host.version + xfa.host.variation", "11Full"},
      {u"xfa.host.numPages = 3", "Error: Unable to set numPages value!"},
      {u"xfa.host.setFocus('Price'); xfa.host.getFocus().name", "Price"},
      {u"xfa.host.resetData(' Price , Nobody')", "undefined"},
      {u"xfa.layout.page(Price) + ' ' + xfa.layout.pageContent(0).length", "-1 0"},
      {u"xfa.signature.verify()", "Error: Incorrect number of parameters calling method 'verify'"},
      {u"xfa.log.message('x')", "undefined"},
  };
  ExpectResults(ScriptType::kJavaScript, cases);
  // The last report is the reset of Price: the blanks around the name were cut off and Nobody was
  // passed over.
  EXPECT_EQ(form_.host.Take().back(), "reset Price");
  form_.document.GetScriptContext()->SetRunAt(XfaEnum::kServer);
  // With no argument this would be an error for the client; for the server the call ends before
  // the arguments are counted.
  EXPECT_EQ(Run(ScriptType::kJavaScript, u"xfa.host.messageBox()", field), "undefined");
  // Neither the mismatched number nor the server's call has reached the user.
  EXPECT_THAT(host_.shown, ElementsAre("hi"));
}

TEST_F(FormScripts, ReachNoFileOrAddressWithoutTheUser) {
  test::TestDocument pdf;
  // With a document provider in place exportData and gotoURL get as far as they can; without one
  // they would end early and prove nothing.
  CPDFXFA_Document provider(*pdf, application_);
  provider.AttachSDKDocument(environment_);
  form_.host.provider = &provider;
  const Case javascript[] = {
      {u"xfa.host.gotoURL('file:///etc/passwd')", "undefined"},
      {u"xfa.host.exportData('/tmp/x.xdp')", "undefined"},
      {u"xfa.host.importData('/etc/passwd')", "Error: 'importData' has no file that it may use"},
  };
  ExpectResults(ScriptType::kJavaScript, javascript);
  for (const CJXQ_WideView script :
       {u"Get(\"file:///etc/passwd\")", u"Post(\"http://c.d/\", \"x\")", u"Put(\"http://e.f/\", \"x\")"})
    Run(ScriptType::kFormCalc, script, nullptr);
  EXPECT_EQ(host_.accesses, 0);
  // The export asked for a file to save, not for the path that the script gave. Get with a file
  // address is dropped before anyone is asked, while Post and Put each ask once and are refused.
  EXPECT_THAT(host_.asked, ElementsAre("file to save", "http://c.d/", "http://e.f/"));
}

TEST(FormScriptsAndPages, TellWhereThingsStand) {
  ASSERT_TRUE(scripting::InitJSEngine());
  pdf::FormHost host;
  pdf::FormEnvironment environment(host);
  CJS_Runtime runtime(environment, {});
  // A row is 60 points high and a content area 100, so two rows, 120 points, don't fit on a page:
  // the three rows take three pages.
  test::TestForm form(
      R"(
      <subform name='f' layout='tb'>
        <pageSet><pageArea name='P'><contentArea w='100pt' h='100pt'/><medium short='100pt' long='100pt'/>
        </pageArea></pageSet>
        <subform name='Row' layout='tb' w='90pt'><occur max='-1' initial='3'/><keep intact='contentArea'/><field name='A' w='1in' h='60pt'/></subform>
      </subform>)",
      "<f/>",
      {.scripts = [&](XfaDocument& document) { return CreateScriptContext(document, runtime); },
       .layout = MakeLayoutProcessor,
       .merge = MakeDataMerge,
       .locales = MakeLocaleMgr});
  form.document.GetMerge()->MergeFormData();
  IXFA_DocLayout& layout = *form.document.EnsureLayoutProcessor();
  const auto lay_out = [&] {
    // Works step by step until the layout reports 100, an error below 0, or 0 for nothing to do.
    layout.BeginLayout(false);
    while (const int percent = layout.ContinueLayout(nullptr)) {
      if (percent < 0 || percent == 100) return;
    }
  };
  const auto run = [&](CJXQ_WideView script) {
    const xfa::ScriptOutcome outcome = form.document.GetScriptContext()->RunScript(
        ScriptType::kJavaScript, script, form.Find(u"form", {u"f"}));
    return outcome.ran ? xfa::FromValue<CJXQ_WideString>(outcome.value).UTF8Encode()
                       : CJXQ_WideString(outcome.error).UTF8Encode();
  };
  lay_out();
  // The last row is on page 3 counted from 1 and on 2 counted from 0; the whole form spans all
  // three.
  EXPECT_EQ(
      run(u"var l = xfa.layout, last = resolveNode('Row[2]').A;"
          u"[l.ready, l.pageCount(), l.absPageCount(), l.page(last), l.absPage(last), l.pageSpan(f)].join()"),
      "true,3,3,3,2,3");
  // The field is 1 inch wide, which is 72 points. It has one piece, so piece 1 has height 0. The
  // slice drops the first entry, which is there just to set l.
  EXPECT_EQ(run(u"var a = Row.A; [l = xfa.layout, l.w(a), l.w(a, 'in'), l.h(a, 'pt', 1)].slice(1).join()"),
            "72,1,0");
  // The field on the second page belongs to the row with index 1. No field stands on the page area
  // itself, and a page that does not exist gives an empty list.
  EXPECT_EQ(run(u"var l = xfa.layout; [l.pageContent(1, 'field').item(0).parent.index,"
                u"l.pageContent(0, 'pageArea').length, l.pageContent(0, 'field', 1).length,"
                u"l.pageContent(9).length].join()"),
            "1,1,0,0");
  // A row that a script adds gets its place with the next layout.
  EXPECT_EQ(run(u"_Row.addInstance(); xfa.layout.ready"), "false");
  lay_out();
  // The page of the fourth row is known only after the second layout.
  EXPECT_EQ(run(u"xfa.layout.page(resolveNode('Row[3]').A)"), "4");
}

// The document's own scripts may keep an object of the form, and either may end first.
TEST(FormScriptsEnd, WithTheFormOrWithTheEngine) {
  ASSERT_TRUE(scripting::InitJSEngine());
  pdf::FormHost host;
  pdf::FormEnvironment environment(host);
  for (const bool engine_first : {true, false}) {
    auto runtime = std::make_unique<CJS_Runtime>(environment, scripting::RuntimeOptions());
    // Both sides share this runtime, which is why the document's script below can see the global
    // names that the form's script has set.
    const auto make = [&](XfaDocument& document) { return CreateScriptContext(document, *runtime); };
    auto form = std::make_unique<test::TestForm>("<subform name='a'><field name='b'/></subform>", "",
                                                 xfa::DocumentParts{.scripts = make});
    CXFA_Node& field = *form->CopyTemplate().GetFirstChild()->FindChildByName(u"b");
    const auto run = [&](CJXQ_WideView script) {
      return form->document.GetScriptContext()->RunScript(ScriptType::kJavaScript, script, &field).ran;
    };
    EXPECT_TRUE(run(u"kept = this; call = function () { return xfa.form.a.b.name + kept.name }"));
    // "b" from kept.name and "bb" from call() make "bbb": the object and the function work outside
    // of the form's scripts while the form lives.
    EXPECT_TRUE(runtime->Run(u"if (kept.name + call() != 'bbb') throw kept.name", {}).ran);
    if (engine_first) {
      runtime.reset();
      // The form outlives its engine; a script then does not run, and nothing else happens.
      EXPECT_FALSE(run(u"1"));
    } else {
      form.reset();
      // The kept object is still there without its form, but its properties are undefined. call()
      // fails, because the path through xfa.form no longer leads to a node.
      EXPECT_TRUE(runtime->Run(u"if (kept.name !== undefined) throw kept.name", {}).ran);
      EXPECT_FALSE(runtime->Run(u"call()", {}).ran);
    }
  }
}

// The script itself ends at once and returns an object; its endless toString runs when the value
// is made into a text. The time limit has to cover that step too, and afterwards even "1" does not
// run.
TEST_F(FormScripts, EndWhenTheyTakeTooLong) {
  // Also when the script is over, and only its value is looked at.
  const CJXQ_WideView script = u"({toString: function () { for (;;); }})";
  EXPECT_FALSE(form_.document.GetScriptContext()->RunScript(ScriptType::kJavaScript, script, nullptr).ran);
  EXPECT_FALSE(form_.document.GetScriptContext()->RunScript(ScriptType::kJavaScript, u"1", nullptr).ran);
}

TEST_F(FormScripts, EndWithTheOneThatTheyWaitFor) {
  // Runs inside the message box, so the outer script is still waiting when the endless one is
  // ended by the time limit.
  host_.on_alert = [&] {
    Run(ScriptType::kJavaScript, u"for (;;);", Node({u"form1", u"Price"}));
    // Its object was not made before, and the engine makes none while it ends a script.
    EXPECT_EQ(Run(ScriptType::kJavaScript, u"1", Node({u"form1", u"Colour"})),
              "The scripts of the document are switched off.");
  };
  Run(ScriptType::kJavaScript, u"xfa.host.messageBox('x'); xfa.form.form1.Pay", Node({u"form1", u"Total"}));
  // The box was shown once; the scripts started from within it have shown none.
  EXPECT_EQ(host_.shown.size(), 1u);
}

}  // namespace
