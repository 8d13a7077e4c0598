/*
 * Checks what a field's keystroke script can do to typing and choosing: change the text, refuse
 * it, remove the field, or learn that the field is full. Each test builds a one-page document in
 * memory whose field is called a, registers a lambda under the word that is the document's whole
 * JavaScript source, then drives the page view with clicks and keys. The value is read only after
 * KillFocusAnnot, because losing the focus commits the edit.
 */
#include <gmock/gmock.h>

#include "pdf/form/controls/edit.h"
#include "pdf/form/filler/field_filler.h"
#include "pdf/form/filler/form_filler.h"
#include "testing/form_session.h"
#include "testing/pdf_builder.h"

namespace {

// Field and widget are one object, so the same reference goes into the page's Annots and the
// form's Fields. The rectangle spans 0 to 90 by 0 to 20, which is why clicks at (9, 9) and (9, 15)
// hit it.
std::string TextFieldWithScript(const std::string& entries = "", const std::string& type = "/FT/Tx") {
  test::PdfBuilder pdf;
  const std::string field = pdf.Add("<</T(a)" + type +
                                    "/Subtype/Widget/F 4/Rect[0 0 90 20]/DA(/Helv 9 "
                                    "Tf)/AA<</K<</S/JavaScript/JS(script)>>>>" +
                                    entries + ">>");
  pdf.AddPage("", "/MediaBox[0 0 100 100]/Annots[" + field + "]");
  pdf.AddToCatalog("/AcroForm<</Fields[" + field + "]>>");
  return pdf.Build();
}

TEST(KeystrokeScripts, ChangeRefuseAndRemoveWhatIsTyped) {
  const struct {
    const char* what;
    std::function<void(test::FormSession&, CPDFSDK_FieldActionData&)> script;
    const char16_t* value;  // null: the field is gone
  } cases[] = {
      {"to other letters",
       [](auto&, auto& data) {
         if (data.change == u"b") data.change = u"BB";
       },
       u"aBBc"},
      {"no b", [](auto&, auto& data) { data.result = data.change != u"b"; }, u"ac"},
      {"removes its own field",
       [](auto& session, auto& data) {
         // The field goes while its own keystroke is still being handled. After that c is typed
         // and the focus killed, and neither may rely on the widget.
         if (data.change == u"b") session.RemoveField(u"a");
       },
       nullptr},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    test::FormSession session(TextFieldWithScript());
    session.scripts[u"script"] = [&](const pdf::ScriptEvent& event) { c.script(session, *event.data); };
    CPDFSDK_ViewPage& view = session.Open(0);
    view.OnLButtonDown({9, 9}, 0);
    view.OnLButtonUp({9, 9}, 0);
    for (const char32_t character : {'a', 'b', 'c'}) view.OnChar(character, 0);
    session.sdk().KillFocusAnnot();
    if (c.value) {
      EXPECT_EQ(session.Value(u"a"), c.value);
    } else {
      EXPECT_EQ(session.Field(u"a"), nullptr);
    }
  }
}

TEST(KeystrokeScripts, HearOfAChoiceByKeys) {
  constexpr int kEnter = 13, kDown = 40;
  test::FormSession session(TextFieldWithScript("", "/FT/Ch/Ff 131072/Opt[(x)(y)]/V(x)"));
  std::vector<std::u16string> choices;
  session.scripts[u"script"] = [&](const pdf::ScriptEvent& event) {
    // Commit events are left out, so the list holds choices alone: Down and Enter together must
    // yield a single y.
    if (!event.data->will_commit) choices.push_back(event.data->change);
  };
  CPDFSDK_ViewPage& view = session.Open(0);
  view.OnLButtonDown({9, 9}, 0);
  view.OnLButtonUp({9, 9}, 0);
  view.OnKeyDown(kDown, 0);
  view.OnKeyDown(kEnter, 0);
  session.sdk().KillFocusAnnot();
  EXPECT_EQ(choices, std::vector<std::u16string>{u"y"});
  EXPECT_EQ(session.Value(u"a"), u"y");
}

TEST(KeystrokeScripts, RefuseAChoice) {
  constexpr int kEnter = 13, kDown = 40;
  const struct {
    const char *what, *entries;
    std::function<void(CPDFSDK_ViewPage&)> choose;
  } cases[] = {
      {"in a combo box, with the arrows", "/FT/Ch/Ff 131072/Opt[(x)(y)(z)]/V(x)",
       [](CPDFSDK_ViewPage& view) {
         view.OnKeyDown(kDown, 0);
         view.OnKeyDown(kEnter, 0);
       }},
      {"in a combo box, by its letter", "/FT/Ch/Ff 131072/Opt[(x)(y)(z)]/V(x)",
       [](CPDFSDK_ViewPage& view) { view.OnChar('y', 0); }},
      {"in a list box", "/FT/Ch/Opt[(x)(y)(z)]/V(x)",
       [](CPDFSDK_ViewPage& view) { view.OnKeyDown(kDown, 0); }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // The accepting run proves that the same input does reach y; without it, a control that
    // ignored the keys would pass the refusing run.
    for (const bool refuses : {true, false}) {
      test::FormSession session(TextFieldWithScript("", c.entries));
      session.scripts[u"script"] = [&](const pdf::ScriptEvent& event) {
        // Commits are accepted in both runs, so a value that stays x can only come from the
        // refused choice.
        event.data->result = event.data->will_commit || !refuses;
      };
      CPDFSDK_ViewPage& view = session.Open(0);
      view.OnLButtonDown({9, 15}, 0);
      view.OnLButtonUp({9, 15}, 0);
      c.choose(view);
      session.sdk().KillFocusAnnot();
      EXPECT_EQ(session.Value(u"a"), refuses ? u"x" : u"y");
    }
  }
}

// Forms go on to the next field by it. What deletes or replaces text always finds room.
TEST(KeystrokeScripts, LearnWhetherTheFieldIsFull) {
  for (const char* const entries : {"/MaxLen 2", "/MaxLen 2/Ff 16777216"}) {
    SCOPED_TRACE(entries);
    test::FormSession session(TextFieldWithScript(entries));
    std::string events;
    session.scripts[u"script"] = [&](const pdf::ScriptEvent& event) {
      events += event.data->will_commit ? '!' : event.data->field_full ? 'f' : '.';
      events += event.data->field_full && event.data->will_commit ? "f" : "";
    };
    CPDFSDK_ViewPage& view = session.Open(0);
    view.OnLButtonDown({9, 9}, 0);
    view.OnLButtonUp({9, 9}, 0);
    for (const char32_t character : {'a', 'b', 'c', '\b', 'd'}) view.OnChar(character, 0);
    view.OnKeyDown('A', pdf::kCtrlKey);
    for (const char32_t character : {'x', 'y', 'z'}) view.OnChar(character, 0);
    session.sdk().KillFocusAnnot();
    // The events in order: a and b fit, c meets a full field, backspace and d do not, x replaces
    // the whole selection, y fits, z meets a full field again. The commit gives a bare ! although
    // xy fills both places, so field_full is not set there.
    EXPECT_EQ(events, "..f....f!");
    EXPECT_EQ(session.Value(u"a"), u"xy");
  }
}

}  // namespace
