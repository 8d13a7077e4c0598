/*
 * Drives small generated forms through focus, keys and clicks, and checks what is recorded and
 * what undoing it brings back. UndoingSession acts as host and recorder in one and keeps the
 * recorded changes for the tests to undo. A change arrives once the field has lost the focus, so
 * the tests kill the focus before they look at `changes`. Scripts are callbacks, found by the
 * script text that the generated form contains.
 */
#include <gtest/gtest.h>

#include "pdf/form/controls/keys.h"
#include "pdf/interaction/change.h"
#include "testing/form_session.h"
#include "testing/pdf_builder.h"

namespace {

struct UndoingSession : test::FormSession, pdf::UndoRecorder {
  using FormSession::FormSession;
  pdf::UndoRecorder* GetUndoRecorder() override { return this; }
  bool Record(std::unique_ptr<IJXQPDF_EditUndoRedo> item) override {
    // Runs the change on adding it, as some undo stacks do. The values are in place by then, so
    // this must neither run calculations again nor move a caret that the user has just set.
    item->Redo();
    changes.push_back(std::move(item));
    return true;
  }
  std::vector<std::unique_ptr<IJXQPDF_EditUndoRedo>> changes;
};

// "f", and so many others that are calculated.
std::string FormWithTotals(std::string_view field, int totals = 0) {
  test::PdfBuilder pdf;
  const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
  const std::string widget = "<</Subtype/Widget/DA(/F 9 Tf)/Rect[10 10 110 30]";
  // `field` goes into the dictionary as it is, so a test can give the type, flags, options and
  // value in PDF syntax.
  std::string fields = pdf.Add(widget + "/T(f)" + std::string(field) + ">>") + " ";
  for (int i = 0; i < totals; ++i) {
    fields +=
        pdf.Add(widget + "/T(total" + std::to_string(i) + ")/FT/Tx/AA<</C<</S/JavaScript/JS(total)>>>>>>") +
        " ";
  }
  pdf.AddPage("", "/Annots[" + fields + "]");
  // "CO" lists the fields in calculation order. With two totals that is f, total0, total1.
  pdf.AddToCatalog("/AcroForm<</Fields[" + fields + "]/CO[" + fields + "]/DR<</Font<</F " + font + ">>>>>>");
  return pdf.Build();
}

TEST(ValueUndo, RunsEachCalculationOnce) {
  constexpr int kTotals = 20;
  UndoingSession session(FormWithTotals("/FT/Tx", kTotals));
  CPDFSDK_ViewPage& view = session.Open(0);
  int runs = 0;
  session.scripts[u"total"] = [&](const pdf::ScriptEvent& event) {
    // Appends a zero to the value of f, so "2" gives "20" in each total.
    event.data->value = session.Value(u"f") + u"0";
    ++runs;
  };
  for (const char32_t digit : {U'1', U'2'}) {
    runs = 0;
    session.sdk().FormFillEnvSetFocusAnnot(session.Widget(u"f"));
    // Selects the old text, so that the second digit replaces the first. Otherwise the field would
    // hold "12".
    view.OnKeyDown('A', pdf::kCtrlKey);
    view.OnChar(digit, 0);
    session.sdk().KillFocusAnnot();
    EXPECT_EQ(runs, kTotals);
  }
  EXPECT_EQ(session.Value(u"total7"), u"20");
  runs = 0;
  EXPECT_TRUE(session.changes.back()->Undo());
  // The second change is undone, which leaves "1" in f and "10" in both totals: "1" + "10" + "10".
  EXPECT_EQ(session.Value(u"f") + session.Value(u"total0") + session.Value(u"total19"), u"11010");
  // Undoing writes f and all totals, yet each calculation may run just once, as when typing.
  EXPECT_EQ(runs, kTotals);
  runs = 0;
  session.form().GetInterForm().InterFormResetFields({}, pdf::Notify::Yes);
  EXPECT_EQ(runs, kTotals);
}

// Each case changes a field in its own way, loses the focus, undoes the change and compares more
// than the text.
TEST(ValueUndo, LeavesTheFieldAsItWas) {
  const struct {
    const char *what, *field;
    std::function<void(CPDFSDK_ViewPage&)> change;
    const char16_t* changed;
  } cases[] = {
      {"a list that shows its default", "/FT/Ch/Ff 131072/Opt[(ash)(elm)(oak)]/DV(elm)",
       [](CPDFSDK_ViewPage& view) { view.OnKeyDown(pdf::key::kDown, 0); }, u"oak"},
      {"a list with an empty text", "/FT/Ch/Ff 393216/Opt[(ash)(elm)(oak)]/DV(elm)/V()",
       [](CPDFSDK_ViewPage& view) { view.OnChar(U'x', 0); }, u"x"},
      {"words with looks", "/FT/Tx/Ff 33554432/V(ab)/RV(<body><p>a<b>b</b></p></body>)",
       [](CPDFSDK_ViewPage& view) {
         view.OnKeyDown('A', pdf::kCtrlKey);
         view.OnChar(U'x', 0);
       },
       u"x"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    UndoingSession session(FormWithTotals(c.field));
    CPDFSDK_ViewPage& view = session.Open(0);
    const CJXQPDF_FormField& field = *session.Field(u"f");
    // The text alone cannot tell a default from a stored value. The first case has no "V" and must
    // not get one by undoing; the second has an empty "V" that must come back.
    const bool has_value = field.GetDict().KeyExist("V");
    const std::u16string value = field.FormFieldGetValue();
    // The third case would pass on its text "ab" even if the bold part were lost, so the styles
    // are compared too.
    const std::vector<std::string> styles = field.GetRichText().styles;
    session.sdk().FormFillEnvSetFocusAnnot(session.Widget(u"f"));
    c.change(view);
    session.sdk().KillFocusAnnot();
    EXPECT_EQ(field.FormFieldGetValue(), c.changed);
    EXPECT_TRUE(session.changes.back()->Undo());
    EXPECT_EQ(field.FormFieldGetValue(), value);
    EXPECT_EQ(field.GetDict().KeyExist("V"), has_value);
    EXPECT_EQ(field.GetRichText().styles, styles);
  }
}

// The script of the choice writes into total0 before the choice itself is stored. Both must end up
// in one change, or undoing the last one would leave either the option or "leaves" behind.
TEST(ValueUndo, TakesBackWhatAChoiceHasWrittenElsewhere) {
  for (const char* const flags : {"0", "131072"}) {
    SCOPED_TRACE(flags);
    UndoingSession session(FormWithTotals(
        "/FT/Ch/Opt[(ash)(elm)]/AA<</K<</S/JavaScript/JS(key)>>>>/Ff " + std::string(flags), 1));
    CPDFSDK_ViewPage& view = session.Open(0);
    session.scripts[u"key"] = [&](const pdf::ScriptEvent&) {
      session.Field(u"total0")->FormFieldSetValue(u"leaves", pdf::Notify::Yes);
    };
    session.sdk().FormFillEnvSetFocusAnnot(session.Widget(u"f"));
    view.OnKeyDown(pdf::key::kDown, 0);
    session.sdk().KillFocusAnnot();
    EXPECT_EQ(session.Value(u"total0"), u"leaves");
    EXPECT_TRUE(session.changes.back()->Undo());
    // Both values must be empty for the joined text to be empty.
    EXPECT_EQ(session.Value(u"f") + session.Value(u"total0"), u"");
  }
}

TEST(ValueUndo, AClickIntoTheOtherPlaceOfAFieldSetsTheCaretThere) {
  test::PdfBuilder pdf;
  const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Courier>>");
  const std::string widget = "<</Subtype/Widget/Rect[10 ";
  // Two places of one field, one above the other. A click at height 20 meets the first, one at
  // height 60 the second.
  const std::string places = pdf.Add(widget + "10 110 30]>>") + " " + pdf.Add(widget + "50 110 70]>>");
  const std::string field = pdf.Add("<</T(f)/FT/Tx/V(abcd)/DA(/F 10 Tf)/Kids[" + places + "]>>");
  pdf.AddPage("", "/Annots[" + places + "]");
  pdf.AddToCatalog("/AcroForm<</Fields[" + field + "]/DR<</Font<</F " + font + ">>>>>>");
  const std::string file = pdf.Build();
  constexpr struct {
    int key;  // in the first place
    float x;  // of the click into the second
    const char16_t* value;
  } kCases[] = {{pdf::key::kEnd, 11, u"yabcdx"},  {pdf::key::kEnd, 24, u"abycdx"},
                {pdf::key::kEnd, 90, u"abcdxy"},  {pdf::key::kHome, 11, u"yxabcd"},
                {pdf::key::kHome, 24, u"xabycd"}, {pdf::key::kHome, 90, u"xabcdy"}};
  // The x typed in the first place is stored when the click moves the focus, and y shows where the
  // caret went. In the second row End and x give "abcdx"; Courier at size 10 advances 6 a letter,
  // so x = 24 lies near the end of "ab", and y makes it "abycdx".
  for (const auto& c : kCases) {
    UndoingSession session(file);
    CPDFSDK_ViewPage& view = session.Open(0);
    const auto click = [&](CJXQ_PointF at) {
      view.OnMouseMove(at, 0);
      view.OnLButtonDown(at, 0);
      view.OnLButtonUp(at, 0);
    };
    click({50, 20});
    view.OnKeyDown(c.key, 0);
    view.OnChar(U'x', 0);
    click({c.x, 60});
    view.OnChar(U'y', 0);
    session.sdk().KillFocusAnnot();
    EXPECT_EQ(session.Value(u"f"), c.value);
  }
}

}  // namespace
