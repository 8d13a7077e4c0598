/*
 * Builds small forms from XML strings and checks when the form view runs their calculations,
 * validations and events, and in which order. A script here is a plain word: ScriptsByName looks
 * it up in a map and calls the function stored there with the node the script runs on.
 * CalculatingForm holds the map, the form and the view together. The tests then change values or
 * fire events and compare raw values, result codes or a log of node names.
 */
#include "xfa/fields/form_view.h"

#include <gtest/gtest.h>

#include <functional>
#include <map>

#include "testing/test_form.h"
#include "xfa/fields/property_views.h"
#include "xfa/formcalc/runtime.h"
#include "xfa/locale/locale_manager.h"

namespace {

// Each script is a word that stands for a function.
struct ScriptsByName : IXFA_ScriptContext {
  using Function = std::function<xfa::Value(CXFA_Node& field, IXFA_ScriptContext&)>;
  explicit ScriptsByName(const std::map<CJXQ_WideString, Function>& functions) : functions(functions) {}

  // The script type plays no part in the lookup, and the object must be a node because it is
  // dereferenced unchecked.
  xfa::ScriptOutcome RunScript(xfa::ScriptType, CJXQ_WideView script, CXFA_Object* object) override {
    const auto function = functions.find(CJXQ_WideString(script));
    // A word without a function gives a default outcome, which a field reports as kScriptFailed.
    if (function == functions.end()) return {};
    return {.ran = true, .value = function->second(*object->AsNode(), *this)};
  }
  void SetRunScriptNodeList(std::vector<CXFA_Node*>* list) override { nodes = list; }
  // Nodes are recorded only while a list is set. The test functions never call this themselves, so
  // the reads must be reported from within the node calls they make.
  void AddRunScriptNode(CXFA_Node& node) override {
    if (nodes) nodes->push_back(&node);
  }

  // Held by reference, so the map has to outlive the context.
  const std::map<CJXQ_WideString, Function>& functions;
  std::vector<CXFA_Node*>* nodes = nullptr;
};

const std::string kText = "<value><text/></value>";

// `more` goes in front of the calculation, and tests use it to give the field a value element.
std::string CalculatedField(const std::string& name, const std::string& script,
                            const std::string& more = "") {
  return "<field name='" + name + "'>" + more + "<calculate><script contentType='application/x-javascript'>" +
         script + "</script></calculate></field>";
}

struct CalculatingForm {
  // The parameter has been moved from by the time the form is built, so the lambda has to name the
  // member through `this`.
  CalculatingForm(const std::string& fields, std::map<CJXQ_WideString, ScriptsByName::Function> functions)
      : functions(std::move(functions)),
        form("<subform name='f'>" + fields + "</subform>", {},
             {.scripts = [this](XfaDocument&) { return std::make_unique<ScriptsByName>(this->functions); },
              .locales = MakeLocaleMgr}),
        subform(*form.CopyTemplate().FindChildByName(u"f")),
        view(form.document) {}

  CXFA_FieldController& Field(CJXQ_WideView name) {
    return view.GetController(*subform.FindChildByName(name));
  }
  // Setting the value does not queue the calculations that read the field; telling the view does,
  // so both steps are needed.
  void Type(CJXQ_WideView name, CJXQ_WideView value) {
    Field(name).SetValue(value, xfa::ValueKind::kRaw);
    view.OnValueChanged(Field(name).GetNode());
  }

  // Must stay ahead of `form`: script contexts refer to this map, and members are built in this
  // order and destroyed in reverse. `subform` and `view` in turn need a finished `form`.
  std::map<CJXQ_WideString, ScriptsByName::Function> functions;
  test::TestForm form;
  CXFA_Node& subform;
  CXFA_FormDocView view;
};

// Reads a sibling of the field, which must exist. A sibling without content counts as an empty
// string.
double NumberIn(CXFA_Node& field, CJXQ_WideView name) {
  return field.GetParent()->FindChildByName(name)->ReadContent(true).value_or(u"").GetFloat();
}

// The field "tax" stands before "sum" yet reads it, so form order alone would leave it with an old
// sum.
TEST(FormView, CalculationsFollowWhatTheyRead) {
  CalculatingForm form(
      "<field name='a'>" + kText + "</field><field name='b'>" + kText + "</field>" +
          CalculatedField("tax", "tax", kText) + CalculatedField("sum", "sum", kText),
      {{u"sum", [](CXFA_Node& field, auto&) { return NumberIn(field, u"a") + NumberIn(field, u"b"); }},
       {u"tax", [](CXFA_Node& field, auto&) { return NumberIn(field, u"sum") / 2; }}});
  form.view.OpenForm();
  form.Type(u"a", u"3");
  form.Type(u"b", u"5");
  EXPECT_EQ(form.Field(u"sum").GetRawValue(), u"8");
  EXPECT_EQ(form.Field(u"tax").GetRawValue(), u"4");
  form.Field(u"b").SetValue(u"7", xfa::ValueKind::kRaw);  // of which nobody tells the view
  // Queues the readers of "b" by hand: sum becomes 3 + 7 = 10 and tax 10 / 2 = 5.
  form.Field(u"b").RecalculateAndValidate();
  EXPECT_EQ(form.Field(u"tax").GetRawValue(), u"5");
  // An overridden field keeps its value, so sum stays 10 although 4 + 7 would give 11.
  form.Field(u"sum").SetOverridden(true);
  form.Type(u"a", u"4");
  EXPECT_EQ(form.Field(u"sum").GetRawValue(), u"10");
}

// Each field is the other plus one, so the values never settle and something other than a stable
// result has to end the run. The bounds leave room for the exact limit; the count includes the
// runs made while opening.
TEST(FormView, CalculationsThatFeedEachOtherEnd) {
  int runs = 0;
  const auto add_one = [&](CJXQ_WideView other) {
    // `other` is captured by value because the parameter is gone when the function runs, while
    // `runs` is shared by both fields.
    return [&runs, other](CXFA_Node& field, auto&) { return ++runs, NumberIn(field, other) + 1; };
  };
  CalculatingForm form(CalculatedField("a", "a", kText) + CalculatedField("b", "b", kText),
                       {{u"a", add_one(u"b")}, {u"b", add_one(u"a")}});
  form.view.OpenForm();
  form.Type(u"a", u"7");
  EXPECT_GT(runs, 10);
  EXPECT_LT(runs, 60);
}

TEST(FormView, AFieldRunsScriptsThatAreNotItsOwn) {
  CalculatingForm form("<field name='a'>" + kText + "</field>",
                       {{u"seven", [](CXFA_Node&, auto&) { return 7.0; }}});
  CXFA_FieldController& field = form.Field(u"a");
  struct Case {
    CJXQ_WideView script;
    xfa::ScriptType kind;
    int result;
    CJXQ_WideString value;
  };
  using enum xfa::ScriptType;
  // The cases are a script that returns 7, one that fails, an empty one, and one of a kind that
  // cannot run. The last still counts as done, but its empty result shows that "seven" was not
  // called.
  for (const Case& c : {Case{u"seven", kJavaScript, xfa::kScriptDone, u"7"},
                        {u"unknown", kFormCalc, xfa::kScriptFailed, u""},
                        {u"", kJavaScript, xfa::kNothingToRun, u""},
                        {u"seven", kNone, xfa::kScriptDone, u""}}) {
    xfa::Event event;
    event.type = xfa::EventType::kCalculate;
    EXPECT_EQ(field.RunScriptText(c.script, c.kind, event), c.result);
    EXPECT_EQ(event.result, c.value);
  }
}

// The template has no border, so validation itself must add the border and edge that are looked up
// below. Their colour is opaque red.
TEST(FormView, RequiredFieldsAreMarked) {
  CalculatingForm form("<field name='a'><ui><textEdit/></ui><validate nullTest='error'/></field>", {});
  CXFA_FieldController& field = form.Field(u"a");
  // Without gathering, an empty required field is marked and the result is still kScriptDone.
  EXPECT_EQ(field.RunValidate(), xfa::kScriptDone);
  const CXFA_Node* const edge =
      field.GetUiNode()->FindChildByElement(XfaElement::kBorder)->FindChildByElement(XfaElement::kEdge);
  EXPECT_EQ(CXFA_StrokeData(const_cast<CXFA_Node*>(edge)).GetStrokeColor(), 0xFFFF0000);
}

TEST(FormView, MessagesOfEmptyRequiredFieldsCanBeGathered) {
  const auto field = [](const std::string& name, const std::string& test) {
    return "<field name='" + name + "'>" + kText + "<validate nullTest='" + test +
           "'><message><text name='nullTest'>" + name + " is missing</text></message></validate></field>";
  };
  CalculatingForm form(field("a", "error") + field("b", "warning") + field("c", "disabled"), {});
  form.view.OpenForm();
  const auto gather = [&](CJXQ_WideView name) {
    return form.Field(name).RunValidate(CXFA_FieldController::Missing::kGather);
  };
  // With gathering, both "error" and "warning" fail on an empty field, while "disabled" does not.
  for (const CJXQ_WideView name : {u"a", u"b"}) EXPECT_EQ(gather(name), xfa::kScriptFailed);
  EXPECT_EQ(gather(u"c"), xfa::kScriptDone);
  form.Type(u"a", u"x");
  EXPECT_EQ(gather(u"a"), xfa::kScriptDone);
  // Messages stay after "a" has been filled in, since a passing validation does not remove them.
  EXPECT_EQ(form.view.null_test_messages, (std::vector<CJXQ_WideString>{u"a is missing", u"b is missing"}));
}

// Field "b" has no rule and comes after "a", so the failure of "a" must survive the fields visited
// later.
TEST(FormView, ValidationsTellOfAnObjection) {
  const std::string rule =
      "<validate><script contentType='application/x-javascript'>is seven</script></validate>";
  CalculatingForm form(
      "<field name='a'>" + kText + rule + "</field><field name='b'>" + kText + "</field>",
      {{u"is seven", [](CXFA_Node& field, auto&) { return field.GetContentText() == u"7"; }}});
  for (const bool is_valid : {true, false}) {
    form.Type(u"a", is_valid ? u"7" : u"8");
    EXPECT_EQ(form.view.RunEvent(form.subform, xfa::EventType::kValidate, true) != xfa::kScriptFailed,
              is_valid);
  }
}

TEST(FormView, EventsRunFromTheInnermostOut) {
  std::string order;
  const auto event = [](const std::string& activity, const std::string& listens_to = "refOnly") {
    return "<event activity='" + activity + "' listen='" + listens_to +
           "'><script contentType='application/x-javascript'>log</script></event>";
  };
  CalculatingForm form("<subform name='s'>" + event("initialize") + event("exit", "refAndDescendents") +
                           event("enter") + "<field name='a'>" + event("initialize") + event("click") +
                           "</field></subform><field name='b'>" + event("initialize") + "</field>",
                       {{u"log", [&](CXFA_Node& node, auto&) {
                           order += node.GetName().UTF8Encode();
                           return xfa::Value();
                         }}});
  form.view.OpenForm();
  // The field "a" lies in "s" and so runs before it; "b" follows as the next child of the form.
  EXPECT_EQ(order, "asb");
  form.view.RunEvent(*form.subform.FindChildByName(u"s"), xfa::EventType::kClick, true);
  EXPECT_EQ(order, "asba");
  CXFA_Node& inner = *form.subform.FindChildByName(u"s")->FindChildByName(u"a");
  // Entering "a" adds nothing, because the enter event of "s" listens with refOnly. Its exit event
  // listens with refAndDescendents, so leaving "a" logs one more "s".
  form.view.RunEvent(inner, xfa::EventType::kEnter, false);
  form.view.RunEvent(inner, xfa::EventType::kExit, false);
  EXPECT_EQ(order, "asbas");
}

// A click on the member runs the member's script and then the group's, giving "ag". The mouseUp
// stays with the member and adds "a", and a click on the group itself adds "g".
TEST(FormView, GroupsAreClickedWithTheirMembers) {
  std::string order;
  const std::string events =
      "<event activity='click'><script contentType='application/x-javascript'>log</script></event>"
      "<event activity='mouseUp'><script contentType='application/x-javascript'>log</script></event>";
  CalculatingForm form("<exclGroup name='g'>" + events + "<field name='a'>" + events + "</field></exclGroup>",
                       {{u"log", [&](CXFA_Node& node, auto&) {
                           order += node.GetName().UTF8Encode();
                           return xfa::Value();
                         }}});
  CXFA_Node& group = *form.subform.FindChildByName(u"g");
  form.view.RunEvent(*group.FindChildByName(u"a"), xfa::EventType::kClick, false);
  form.view.RunEvent(*group.FindChildByName(u"a"), xfa::EventType::kMouseUp, false);
  form.view.RunEvent(group, xfa::EventType::kClick, false);
  EXPECT_EQ(order, "agag");
}

}  // namespace
