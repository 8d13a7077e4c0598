// A form whose scripts remove, move and focus its fields while somebody clicks, types, turns pages and saves.
// The bytes choose the scripts, where they stand, and what the user does.

#include <filesystem>
#include <string>

#include "host/own_host.h"
#include "host/session/scripted_host.h"
#include "pdf/form/controls/keys.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"
#include "pdf/sdk/xfa_application.h"
#include "scripting/forms/form_scripts.h"
#include "testing/pdf_builder.h"
#include "testing/test_document.h"
#include "xfa/application/engine.h"
#include "xfa/script/form_scripts.h"

namespace {

// Uses up the fuzzer's bytes from the front, one for each choice. The order of calls therefore
// decides what a byte means, and one more draw anywhere shifts the meaning of all bytes behind it.
class Choices {
 public:
  explicit Choices(std::string_view bytes) : bytes_(bytes) {}
  bool IsOver() const { return bytes_.empty(); }
  // The limit must not be 0, as it divides the byte: 200 with a limit of 16 gives 8. Without bytes
  // the answer is 0, so a form that is half made when the input ends is still completed with first
  // choices.
  size_t Below(size_t limit) {
    if (bytes_.empty()) return 0;
    const auto byte = static_cast<unsigned char>(bytes_.front());
    bytes_.remove_prefix(1);
    return byte % limit;
  }
  template <size_t n>
  std::string Of(const char* const (&list)[n]) {
    return list[Below(n)];
  }

 private:
  std::string_view bytes_;
};

// These must match the /T names in MakeForm. "group.c" is a child named through its parent, and
// "group" is a field without a widget of its own.
constexpr const char* kFields[] = {"a", "b", "tick", "list", "menu", "go", "twice", "group.c", "group"};

// "$" stands for a field, "#" for a number.
constexpr const char* kStatements[] = {
    "getField('$').setFocus()",
    "removeField('$')",
    "getField('$').value = '#'",
    "getField('$').value += getField('$').value",
    "pageNum = #",
    "resetForm()",
    "resetForm(['$'])",
    "f = getField('$'); f.delay = true; f.borderStyle = 'underline'; f.value = '#'; f.rect = [9, 9, #, 40]",
    "f.delay = false",
    "delay = #",
    "getField('$').display = #",
    "getField('$').rect = [#, 9, 90, #]",
    "getField('$').lineWidth = #",
    "getField('$').textColor = color.red",
    "getField('$').textFont = 'Times'",
    "getField('$').exportValues = ['x', 'y']",
    "getField('$').currentValueIndices = [#, #]",
    "getField('$').checkThisBox(#)",
    "getField('$').buttonImportIcon()",
    "getField('$').browseForFileToSubmit()",
    "calculateNow()",
    "calculate = #",
    "app.alert('#')",
    "app.response('#')",
    "t = app.setInterval(\"getField('$').setFocus()\", #)",
    "t = app.setTimeOut(\"removeField('$')\", #)",
    "u = 'app.setInterval(u, 1); app.setInterval(u, 1)'; app.setInterval(u, 1)",
    "app.clearTimeOut(t)",
    "event.value = '#'",
    "event.change = 'xyz'",
    "event.selStart = #",
    "event.rc = false",
    "event.target.setFocus()",
    "mailForm()",
    "submitForm('http://x.y')",
    "getPageNthWord(#, 0)",
    "getNthFieldName(#)",
    "addIcon('i', getField('$').buttonGetIcon(#))",
    "Atomics.wait(new Int32Array(new SharedArrayBuffer(16)), 0, 0)",
    "throw '#'",
};

// These match the names in MakeXfaForm. Row begins with two instances, counted from 0, so
// "Row[1].c" is in the second.
constexpr const char* kXfaNames[] = {"a", "b", "Row", "Row.c", "Row[1].c", "menu", "f", "xfa.form"};
// "$" and "#" are replaced as above. "kept" holds on to a node, so that a later statement can use
// it after another has removed it.
constexpr const char* kXfaStatements[] = {
    "xfa.host.setFocus($)",
    "xfa.host.setFocus(null)",
    "$.rawValue = #",
    "_Row.addInstance(#)",
    "_Row.removeInstance(#)",
    "_Row.setInstances(#)",
    "_Row.moveInstance(#, 0)",
    "f.nodes.remove($)",
    "$.presence = 'hidden'",
    "$.presence = 'visible'",
    "$.h = '#pt'",
    "$.execEvent('click')",
    "$.execCalculate()",
    "$.execInitialize()",
    "xfa.form.remerge()",
    "xfa.layout.relayout()",
    "xfa.host.resetData()",
    "xfa.host.messageBox('#')",
    "xfa.host.pageDown()",
    "xfa.host.currentPage = #",
    "xfa.event.change = 'xyz'",
    "xfa.event.cancelAction = true",
    "$.loadXML('<x><y/></x>', true, true)",
    "menu.addItem('#')",
    "menu.clearItems()",
    "kept = $; kept.name",
    "kept.rawValue = #",
    "xfa.form.recalculate(true)",
};

// Draws a statement first, then its placeholders from left to right, each with a byte of its own.
// Two "$" in one statement can thus name different fields.
template <size_t s, size_t f>
std::string MakeScript(Choices& choices, const char* const (&statements)[s], const char* const (&names)[f]) {
  std::string script;
  // One to three statements, and just one when the bytes are used up.
  for (size_t left = 1 + choices.Below(3); left > 0; --left) {
    for (const char c : choices.Of(statements)) {
      if (c == '$') {
        script += choices.Of(names);
      } else if (c == '#') {
        // Gives 0 to 31: a byte of 200 becomes 25, and those below 8 become 0.
        script += std::to_string(choices.Below(256) / 8);
      } else {
        script += c;
      }
    }
    script += ";\n";
  }
  return script;
}

// Makes an additional-actions dictionary with up to two scripts, each on one of the given
// triggers. The same trigger may be drawn twice.
std::string MakeActions(Choices& choices, std::initializer_list<const char*> triggers) {
  std::string actions = "/AA<<";
  for (size_t left = choices.Below(3); left > 0; --left) {
    const char* const trigger = std::data(triggers)[choices.Below(triggers.size())];
    std::string hex;
    // As a hexadecimal string the script needs no escapes for its parentheses and quotes: "("
    // becomes 28.
    for (const unsigned char c : MakeScript(choices, kStatements, kFields)) {
      hex += "0123456789ABCDEF"[c / 16];
      hex += "0123456789ABCDEF"[c % 16];
    }
    // Of the three closing brackets, the first ends the hexadecimal string and the other two end
    // the action's dictionary.
    actions += std::string("/") + trigger + "<</S/JavaScript/JS<" + hex + ">>>";
  }
  return actions + ">>";
}

// Makes two pages of widgets. Widgets are added before the pages and the catalog, which need their
// references.
std::string MakeForm(Choices& choices) {
  test::PdfBuilder pdf;
  std::string fields, on_pages[2];
  // Each widget goes 20 lower than the one before, on whichever page: the first spans 170 to 185,
  // the ninth 10 to 25. ActAsUser aims at these heights, so both must change together.
  int top = 190;
  // Widgets with a parent are not listed, because the field tree reaches them through that parent.
  const auto add = [&](int page, const std::string& entries, bool is_listed = true) {
    top -= 20;
    const std::string field = pdf.Add(
        "<</Subtype/Widget/F 4/DA(/F 9 Tf)/Rect[10 " + std::to_string(top) + " 90 " +
        std::to_string(top + 15) + "]" + entries +
        MakeActions(choices, {"E", "X", "D", "U", "Fo", "Bl", "PO", "PC", "PV", "PI", "K", "V", "C", "F"}) +
        ">>");
    on_pages[page] += field + " ";
    if (is_listed) fields += field + " ";
    return field;
  };
  add(0, "/T(a)/FT/Tx/V(x)");
  add(0, "/T(b)/FT/Tx/Ff 4096");
  add(0, "/T(tick)/FT/Btn/AP<</N<</Yes 1 0 R/Off 1 0 R>>>>");
  add(0, "/T(list)/FT/Ch/Opt[(x)(y)]/DA(/F 1e10 Tf)");
  add(1, "/T(menu)/FT/Ch/Ff 393216/Opt[(x)(y)]");
  add(1, "/T(go)/FT/Btn/Ff 65536/MK<</CA(Go)>>");
  // References to parents that don't exist yet, since parent and child name each other. Two
  // widgets come before "twice"; these, "twice" itself and the member come before "group", which
  // makes four. An object added in between would make the references point elsewhere.
  const std::string twice = pdf.NextReference(2), group = pdf.NextReference(4);
  const std::string first = add(0, "/Parent " + twice, false), second = add(1, "/Parent " + twice, false);
  pdf.Add("<</T(twice)/FT/Tx/Kids[" + first + " " + second + "]>>");
  const std::string member = add(1, "/T(c)/FT/Tx/Parent " + group, false);
  pdf.Add("<</T(group)/Kids[" + member + "]>>");
  for (const std::string& widgets : on_pages)
    pdf.AddPage("", "/Annots[" + widgets + "]" + MakeActions(choices, {"O", "C"}));
  // The calculation order has only the listed fields, while Fields also gets the two parents.
  pdf.AddToCatalog("/AcroForm<</Fields[" + fields + twice + " " + group + "]/CO[" + fields + "]>>" +
                   MakeActions(choices, {"WC", "WS", "DS", "WP", "DP"}));
  return pdf.Build();
}

// Makes a PDF file with one empty page and a template from which the form lays out its own pages.
std::string MakeXfaForm(Choices& choices) {
  const auto field = [&](const std::string& name, const std::string& content) {
    std::string text = "<field name='" + name + "' w='80pt' h='15pt'>" + content;
    for (size_t left = choices.Below(3); left > 0; --left) {
      constexpr const char* kEvents[] = {"click",   "enter",   "exit",       "change", "mouseDown",
                                         "mouseUp", "preOpen", "initialize", "preSave"};
      // Places 0 and 1 are the calculation and the validation, and the rest are events moved by
      // two: 5 is kEvents[3], "change".
      const size_t place = choices.Below(std::size(kEvents) + 2);
      // In a CDATA section the markup inside loadXML's argument needs no escapes.
      const std::string script = "<script contentType='application/x-javascript'><![CDATA[" +
                                 MakeScript(choices, kXfaStatements, kXfaNames) + "]]></script>";
      text += place == 0 ? "<calculate>" + script + "</calculate>"
              : place == 1
                  ? "<validate>" + script + "</validate>"
                  : "<event activity='" + std::string(kEvents[place - 2]) + "'>" + script + "</event>";
    }
    return text + "</field>";
  };
  // The five fields at the start take 75 of the 100 points of height. With nine rows there are
  // twelve fields, which need 180, so scripts can change the number of pages.
  const std::string packets =
      "<xdp:xdp xmlns:xdp='http://ns.adobe.com/xdp/'><template "
      "xmlns='http://www.xfa.org/schema/xfa-template/3.3/'><subform name='f' layout='tb'><pageSet><pageArea>"
      "<contentArea w='100pt' h='100pt'/><medium short='100pt' long='100pt'/></pageArea></pageSet>" +
      field("a", "<ui><textEdit/></ui>") + field("b", "<ui><textEdit/></ui>") +
      "<subform name='Row' layout='tb'><occur min='0' max='9' initial='2'/>" +
      field("c", "<ui><textEdit/></ui>") + "</subform>" +
      field("menu", "<ui><choiceList/></ui><items><text>x</text><text>y</text></items>") +
      "</subform></template></xdp:xdp>";
  test::PdfBuilder pdf;
  pdf.AddPage("");
  pdf.AddToCatalog("/NeedsRendering true/AcroForm<</Fields[]/XFA " + pdf.AddStream("", packets) + ">>");
  return pdf.Build();
}

// Does one thing that a user can do. It takes two bytes for the event and the page, then one for
// the position, and one more for a key or a waiting time.
void ActAsUser(host::ScriptedHost& host, Choices& choices) {
  constexpr int kKeys[] = {pdf::key::kTab,       pdf::key::kEnter,  pdf::key::kEscape, pdf::key::kSpace,
                           pdf::key::kBackSpace, pdf::key::kDelete, pdf::key::kDown,   pdf::key::kEnd};
  // The process number keeps fuzzers that run side by side from writing to the same file. Within
  // one process each save replaces the last.
  static const std::string file =
      std::filesystem::temp_directory_path() / ("scripted_form_" + std::to_string(getpid()) + ".pdf");
  const size_t event = choices.Below(16);
  const int page = static_cast<int>(choices.Below(2));
  // Asked anew for each event, as scripts can take pages away or an XFA form may have only one.
  if (page >= host.CountPages()) return;
  // Heights 17, 37 and so on to 197 fall inside MakeForm's widgets, whose lower edges are at 10,
  // 30 and so on to 170. The last, 197, is above them all and hits none.
  const CJXQ_PointF at = {50.0f, static_cast<float>(17 + 20 * choices.Below(10))};
  switch (event) {
    case 0:
      return host.ClosePage(page);
    case 1:
      return host.Commit();
    case 2:
      return host.Type(u"x");
    case 3:
      return host.Press(kKeys[choices.Below(std::size(kKeys))]);
    case 4:
      return host.Wait(static_cast<int>(choices.Below(20)));
    case 5:
      return static_cast<void>(host.Undo());
    case 6:
      return static_cast<void>(host.Redo());
    case 7:
      return static_cast<void>(host.Save(file));
    case 8:
      return host.Print();
    case 9:
      return host.Drag(page, at, {at.x, 10});
    case 10:
      return static_cast<void>(host.Draw(page, 0.5f));
    case 11:
      return host.Click(page, at, 0, 2);
    // Events 12 to 15 end here too, which makes a plain click the most frequent action.
    default:
      return host.Click(page, at);
  }
}

}  // namespace

// The first byte chooses the kind of form and the second how the window treats pages. Then the
// form takes what it needs, and the user acts on what is left.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  constexpr size_t kMaxEvents = 40;
  host::InstallOwnHost();
  Choices choices({reinterpret_cast<const char*>(data), size});
  const bool is_xfa = choices.Below(4) == 0;
  const bool shows_one_page = choices.Below(2) == 0;
  // Declared before the host, so that it is destroyed after it.
  const test::TestDocument document(is_xfa ? MakeXfaForm(choices) : MakeForm(choices));
  GetXFAApp().SetXFAEngine(std::make_unique<xfa::Engine>(CreateScriptContext));

  // Null while the host is being made and again before it is destroyed, so that the callback
  // doesn't reach for a host that isn't whole.
  host::ScriptedHost* window = nullptr;
  host::ScriptedHost host(*document, [&](const host::HostCall& call) {
    if (!window || !shows_one_page || call.what != "page") return;
    // Some applications close a page when they show another, also when a script asks for that.
    CPDFSDK_FormFillDoc& sdk = window->GetEnvironment().EnvGetSDKDocument();
    // The form has pages 0 and 1 in mind: showing one closes the other, unless that is still
    // loading.
    const CPDFSDK_ViewPage* const other = sdk.GetPageViewByIndex(call.page == 0 ? 1 : 0);
    if (other && !other->IsLoading()) sdk.RemovePageView(other->page);
  });
  host.make_scripts = [](pdf::FormEnvironment& environment) {
    return scripting::MakeFormScripts(environment);
  };
  window = &host;
  host.OpenDocument();
  // Ends with the input, or after 40 events, which bounds the time that a long input takes.
  for (size_t i = 0; i < kMaxEvents && !choices.IsOver(); ++i) ActAsUser(host, choices);
  window = nullptr;
  return 0;
}
