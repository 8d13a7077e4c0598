/*
 * Runs whole form sessions over small PDFs built in memory and checks what is left in fields,
 * appearance streams, pictures and reports to the host. FormOf writes the usual three-field page,
 * a FormSession opens it, and Click and UseFields send mouse and key events through the page view.
 * The lambdas in session.scripts are the document's scripts, found by the text of the JavaScript
 * action, so "K" answers the action written as JS(K). Typed text normally reaches the field when
 * the focus leaves, which is why many tests call KillFocusAnnot before they read a value. Where a
 * test needs to hear what the host is told, a local Host overrides the session's callbacks.
 */
#include "pdf/form/filler/form_filler.h"

#include <gmock/gmock.h>

#include "graphics/device/render_device.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/form/filler/field_filler.h"
#include "testing/form_session.h"
#include "testing/pdf_builder.h"
#include "testing/test_rendering.h"

namespace {

using pdf::ScriptEvent;

// Fields of all kinds in a column, each 20 high and 100 wide. The first has all actions.
std::string FormOf(std::string_view first_field, std::string_view more = "") {
  // The fields are named after their lower edges: f150 at the top, then f100 and f50. Only f150
  // takes its kind from the caller. The other two are text fields, and f50 has the calculation
  // script "count".
  test::PdfBuilder pdf;
  const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
  std::string actions, fields;
  // Each action's script is just the name of its trigger, so a test picks the event it wants by
  // that key in session.scripts.
  for (const std::string trigger : {"E", "X", "D", "U", "Fo", "Bl", "K", "V", "C", "F"})
    actions += "/" + trigger + "<</S/JavaScript/JS(" + trigger + ")>>";
  const std::string kinds[] = {std::string(first_field) + "/AA<<" + actions + ">>", "/FT/Tx",
                               "/FT/Tx/AA<</C<</S/JavaScript/JS(count)>>>>"};
  int bottom = 150;
  for (const std::string& kind : kinds) {
    fields += pdf.Add("<</Subtype/Widget/DA(/F 9 Tf)/T(f" + std::to_string(bottom) + ")/Rect[10 " +
                      std::to_string(bottom) + " 110 " + std::to_string(bottom + 20) + "]" + kind +
                      std::string(more) + ">>") +
              " ";
    bottom -= 50;
  }
  // The same list serves as annotations, as fields and as calculation order, so a change in one
  // field can start the calculation scripts of all three.
  pdf.AddPage("", "/Annots[" + fields + "]");
  pdf.AddToCatalog("/AcroForm<</Fields[" + fields + "]/CO[" + fields + "]/DR<</Font<</F " + font + ">>>>>>");
  return pdf.Build();
}

// Points inside f150 (10 to 110 across, 150 to 170 up) and f100 (100 to 120 up).
constexpr CJXQ_PointF kFirst{20, 160}, kSecond{20, 110};

// The view is looked up anew before each event, because a script started by the event before may
// have closed the page. A reference kept from the start would then dangle.
void Click(test::FormSession& session, IJXQ_Page* page, CJXQ_PointF at) {
  const auto view = [&] { return session.sdk().GetPageViewIfAny(page); };
  if (view()) view()->OnMouseMove(at, 0);
  if (view()) view()->OnLButtonDown(at, 0);
  if (view()) view()->OnLButtonUp(at, 0);
}

// One round that gives every trigger of f150 its chance: the pointer enters, presses and releases,
// the focus comes, keys arrive, and the click on f100 takes pointer and focus away again. The last
// steps do the same for f100, so that its value is stored too.
void UseFields(test::FormSession& session, IJXQ_Page* page) {
  const auto view = [&] { return session.sdk().GetPageViewIfAny(page); };
  Click(session, page, kFirst);
  for (const char32_t character : {U'a', U'b', U' '}) {
    if (view()) view()->OnChar(character, 0);
  }
  if (view()) view()->OnKeyDown(0x28, 0);  // down
  Click(session, page, kSecond);
  if (view()) view()->OnChar(U'c', 0);
  // This point lies outside all three fields, so the pointer has left them before the focus goes.
  if (view()) view()->OnMouseMove({190, 10}, 0);
  session.sdk().KillFocusAnnot();
}

// Whatever a script does to the widget that has started it, nothing touches the widget afterwards. What this
// finds are crashes, and under ASan or valgrind also what does not crash.
TEST(FormFiller, ScriptsMayPullTheGroundAway) {
  // A text field, a button, a closed list, a list that also takes other text, and an open list.
  // The filler has a different control to lose in each.
  constexpr const char* kFields[] = {"/FT/Tx/V(old)", "/FT/Btn", "/FT/Ch/Ff 131072/Opt[(a)(b)]",
                                     "/FT/Ch/Ff 393216/Opt[(a)(b)]", "/FT/Ch/Opt[(a)(b)]"};
  using Deed = std::function<void(test::FormSession&, IJXQ_Page*)>;
  // Each deed can destroy or replace something that the running event still has on its stack: the
  // widget, the page view, the focus or the value.
  const std::pair<const char*, Deed> deeds[] = {
      {"removes the field",
       [](test::FormSession& session, IJXQ_Page*) {
         if (session.Field(u"f150")) session.RemoveField(u"f150");
       }},
      {"closes the page",
       [](test::FormSession& session, IJXQ_Page* page) { session.sdk().RemovePageView(page); }},
      {"moves the focus",
       [](test::FormSession& session, IJXQ_Page*) {
         session.sdk().FormFillEnvSetFocusAnnot(session.Widget(u"f100"));
       }},
      {"resets the form",
       [](test::FormSession& session, IJXQ_Page*) {
         session.form().GetInterForm().InterFormResetFields({}, pdf::Notify::Yes);
       }},
  };
  for (const char* const field : kFields) {
    const std::string form = FormOf(field);
    for (const auto& [what, deed] : deeds) {
      for (const char16_t* const trigger : {u"E", u"X", u"D", u"U", u"Fo", u"Bl", u"K", u"V", u"C", u"F"}) {
        SCOPED_TRACE(std::string(field) + " " + what + " in " + static_cast<char>(trigger[0]));
        // A fresh session for each field, deed and trigger, since the deed of one round would
        // spoil the next.
        test::FormSession session(form);
        IJXQ_Page* const page = session.Open(0).page;
        bool has_run = false;
        // The deed runs once only. It can raise events itself, as when a reset calculates the form
        // again, and would otherwise call itself without end.
        session.scripts[trigger] = [&, deed = deed](const ScriptEvent&) {
          if (!std::exchange(has_run, true)) deed(session, page);
        };
        UseFields(session, page);
        // The button and the open list don't get as far as a calculation in this round, so for
        // them "C" must not have run. Searching the whole file for their kinds works because the
        // other two fields are text fields.
        const bool is_calculated = form.find("/FT/Btn") == form.npos && form.find("/FT/Ch/Opt") == form.npos;
        EXPECT_EQ(has_run, trigger[0] != u'C' || is_calculated);
        if (session.sdk().GetPageViewIfAny(page)) {
          // The other field works on, maybe also with what was meant for the first.
          EXPECT_NE(session.Value(u"f100").find(u'c'), std::u16string::npos);
        }
      }
    }
  }
}

// Traces one typed value through its scripts. The order of the events matters as much as their
// number: key strokes, then the commit, then validation, then calculation.
TEST(FormFiller, ATypedValueIsAskedForOnceAndCalculatedOnce) {
  test::FormSession session(FormOf("/FT/Tx"));
  IJXQ_Page* const page = session.Open(0).page;
  std::vector<std::string> events;
  // An entry reads label, value, plus sign, change, and "!" if the value is about to be committed.
  // It is written down before the script interferes, so it shows what the script was given.
  const auto note = [&](const char* what) {
    return [&events, what](const ScriptEvent& event) {
      events.push_back(std::string(what) + " " + std::string(event.data->value.UTF8Encode()) + "+" +
                       std::string(event.data->change.UTF8Encode()) + (event.data->will_commit ? "!" : ""));
      // Refusing "b" and turning "a" into "A" shows that both answers are heeded: the next key
      // stroke already finds "A" as the value.
      if (event.data->change == u"b") event.data->result = false;
      if (event.data->change == u"a") event.data->change = u"A";
    };
  };
  session.scripts[u"K"] = note("K");
  session.scripts[u"V"] = note("V");
  session.scripts[u"count"] = note("C");
  UseFields(session, page);
  EXPECT_EQ(session.Value(u"f150"), u"A ");
  // Leaving f150 asks once more with an empty change and "!", then validates "A ". The count
  // script runs twice because two fields are committed, f150 and later f100 with its "c". Its own
  // field f50 stays empty, hence nothing before the plus sign.
  EXPECT_THAT(events, testing::ElementsAre("K +a", "K A+b", "K A+ ", "K A +!", "V A +", "C +", "C +"));
}

// Character counts and selection positions must agree on what a line break is worth, or a script
// that computes one from the other would be off by one for each line.
TEST(FormFiller, CountsTheTextAsSelectionsDo) {
  test::FormSession session(FormOf("/FT/Tx/Ff 4096/V(ab\\rcd)"));
  CPDFSDK_ViewPage& view = session.Open(0);
  Click(session, view.page, kFirst);
  CFFL_FormFiller* const filler =
      session.environment->FormFillGetOrCreateFormFiller().FindFiller(*view.GetAnnots()[0]->AsWidget());
  ASSERT_TRUE(filler);
  // Two letters, one break and two letters. A break counted as CR and LF would give 6.
  EXPECT_EQ(filler->GetEditCharCount(view), 5);
  int start = 0, end = 0;
  ASSERT_TRUE(filler->GetEditSelection(view, start, end));
  // A mere caret is reported as -1 for both ends, not as an empty range at its position.
  EXPECT_EQ(std::pair(start, end), std::pair(-1, -1));
  // From 3 to 5 is "cd", the whole second line, as the break takes position 2.
  filler->SetEditSelection(3, 5);
  ASSERT_TRUE(filler->GetEditSelection(view, start, end));
  EXPECT_EQ(std::pair(start, end), std::pair(3, 5));
}

// Types at both ends of a styled text. Each new letter must take the style of the text it touches,
// and value, rich text and appearance must all tell the same story.
TEST(FormFiller, RichTextKeepsItsLooksWhileItIsTypedInto) {
  test::FormSession session(FormOf(
      "/FT/Tx/Ff 33554432/V(red plain bold)/RV(<body style='font-size:8pt'><p style='text-align:center'>"
      "<span style='color:#f00'>red</span> plain <b>bold</b></p></body>)"));
  IJXQ_Page* const page = session.Open(0).page;
  Click(session, page, kFirst);
  CPDFSDK_ViewPage& view = *session.sdk().GetPageViewIfAny(page);
  constexpr int kEnd = 0x23, kHome = 0x24;
  // After Home the x joins the red "red", after End the bold "bold".
  for (const int key : {kHome, kEnd}) {
    view.OnKeyDown(key, 0);
    view.OnChar(U'x', 0);
  }
  session.sdk().KillFocusAnnot();

  const CJXQPDF_Dictionary& field = session.Field(u"f150")->GetDict();
  EXPECT_EQ(field.GetUnicodeTextFor("V"), u"xred plain boldx");
  const std::u16string rich = field.GetUnicodeTextFor("RV");
  // The comparison begins at the first style, past the other attributes of the body. Without
  // std::min a missing style would make substr throw instead of failing with a readable
  // difference. The b element comes back as a span, since the styles are written out anew.
  EXPECT_EQ(
      rich.substr(std::min(rich.find(u" style="), rich.size())),
      u" style=\"font-size:8pt;\"><p style=\"text-align:center\"><span style=\"color:#f00;\">xred</span>"
      u" plain <span style=\"font-weight:bold;\">boldx</span></p></body>");
  const CJXQPDF_StreamReader shown(field.GetDictFor("AP")->GetStreamFor("N"));
  const std::string content(shown.GetText());
  // Checks order as well as presence: red and 8 points before "xred", then black and the bold font
  // before "boldx".
  EXPECT_THAT(content,
              testing::ContainsRegex(
                  "1 0 0 rg.*/F 8 Tf.*\\(xred\\) Tj.*0 0 0 rg.*/Helvetica-Bold.* 8 Tf.*\\(boldx\\) Tj"))
      << content;
}

// Lists with this flag store each choice while they keep the focus. The first part checks that the
// next key goes on from the choice just stored, for an open list and for a combo box.
TEST(FormFiller, ListsThatCommitAtOnceGoOn) {
  constexpr int kCommitAtOnce = 0x4000000, kCombo = 0x20000, kDown = 0x28;
  for (const int flags : {kCommitAtOnce, kCommitAtOnce | kCombo}) {
    test::FormSession session(FormOf("/FT/Ch/Opt[(a)(b)(c)(d)(e)]/V(a)/Ff " + std::to_string(flags)));
    CPDFSDK_ViewPage& view = session.Open(0);
    session.sdk().FormFillEnvSetFocusAnnot(session.Widget(u"f150"));
    for (const char16_t* const value : {u"b", u"c", u"d"}) {
      view.OnKeyDown(kDown, 0);
      EXPECT_EQ(session.Value(u"f150"), value) << flags;
    }
    // What a script makes of a choice is where the user goes on, and no leaving brings the choice back.
    session.scripts[u"V"] = [&](const ScriptEvent&) {
      // Down has moved on from "d" to "e". The calculation that follows validation then puts the
      // choice back to "a" without notifying anyone. Each script removes itself when done, so
      // neither runs a second time.
      session.scripts[u"count"] = [&](const ScriptEvent&) {
        session.Field(u"f150")->FormFieldSetOptionSelected(0, true, pdf::Notify::No);
        session.scripts.erase(u"count");
      };
      session.scripts.erase(u"V");  // this script itself, so it comes last
    };
    view.OnKeyDown(kDown, 0);
    // The control must not still hold "e" as something to be stored, or leaving would overwrite
    // what the script chose.
    session.sdk().KillFocusAnnot();
    EXPECT_EQ(session.Value(u"f150"), u"a") << flags;
  }
}

// A list finds an entry by the letters typed so far. Here each key stroke makes a script draw the
// widget anew, and the letters gathered before must outlive that.
TEST(FormFiller, ANameIsTypedOnWhereAScriptDrawsTheListAnew) {
  for (const char* const flags : {"0", "131072"}) {
    test::FormSession session(FormOf("/FT/Ch/Opt[( )(to go)(to stay)]/Ff " + std::string(flags)));
    CPDFSDK_ViewPage& view = session.Open(0);
    session.scripts[u"K"] = [&](const ScriptEvent&) { session.Widget(u"f150")->RegenerateAppearance(); };
    session.sdk().FormFillEnvSetFocusAnnot(session.Widget(u"f150"));
    // Only "to s" tells "to stay" from "to go". Had the letters been forgotten on the way, the
    // space alone would pick the first entry and the s would match none.
    for (const char32_t letter : {U't', U'o', U' ', U's'}) view.OnChar(letter, 0);
    session.sdk().KillFocusAnnot();
    EXPECT_EQ(session.Value(u"f150"), u"to stay") << flags;
  }
}

// Coming by Tab selects a single line whole, so typing replaces it. A click, or Tab into several
// lines, only sets the caret. Each case runs both ways with the same "7".
TEST(FormFiller, WhatIsTypedAfterTabReplacesALineOrGoesOnWithWhatAScriptHasBegun) {
  constexpr int kTab = 9;
  const struct {
    const char *what, *field;
    const char16_t *by_tab, *by_click;
  } kCases[] = {
      {"a line", "/FT/Tx/V(45)", u"7", u"745"},
      {"lines", "/FT/Tx/Ff 4096/V(45)", u"745", u"745"},
      {"a list that takes other text", "/FT/Ch/Ff 393216/Opt[(45)(46)]/V(45)", u"7", u"745"},
      {"a line that a script begins", "/FT/Tx", u"No. 7", u"No. 7"},
      {"lines that a script begins", "/FT/Tx/Ff 4096", u"No. 7", u"No. 7"},
  };
  for (const auto& c : kCases) {
    for (const bool by_tab : {true, false}) {
      SCOPED_TRACE(c.what);
      test::FormSession session(FormOf(c.field));
      // Acts only in the last two cases, whose fields start empty. The caret must then stand
      // behind "No. ", whichever way the focus came.
      session.scripts[u"Fo"] = [&](const ScriptEvent&) {
        if (session.Value(u"f150").empty())
          session.Field(u"f150")->FormFieldSetValue(u"No. ", pdf::Notify::Yes);
      };
      CPDFSDK_ViewPage& view = session.Open(0);
      // At 11 the click is just inside the left edge, which puts the caret before "45" and makes
      // "745". For the other way the focus starts in f100, and Shift+Tab steps back from there.
      Click(session, view.page, by_tab ? kSecond : CJXQ_PointF{11, 160});
      if (by_tab) view.OnKeyDown(kTab, pdf::kShiftKey);
      view.OnChar(U'7', 0);
      session.sdk().KillFocusAnnot();
      EXPECT_EQ(session.Value(u"f150"), by_tab ? c.by_tab : c.by_click);
    }
  }
}

// With NeedAppearances set, a check box whose checked look draws nothing is given a tick, while a
// look that draws something is left as it is. The box is off, so the look is made ahead of its
// use.
TEST(FormFiller, DrawsTheTicksThatAFormLeavesToItsReaders) {
  for (const char* const mark : {"", "0 0 9 9 re f"}) {
    test::PdfBuilder pdf;
    const std::string none = pdf.AddStream("/Subtype/Form/BBox[0 0 20 20]", ""),
                      stored = pdf.AddStream("/Subtype/Form/BBox[0 0 20 20]", mark);
    const std::string box = pdf.Add("<</Subtype/Widget/T(f)/FT/Btn/F 4/AS/Off/Rect[0 0 20 20]/AP<</N<</Yes " +
                                    stored + "/Off " + none + ">>>>>>");
    pdf.AddPage("", "/Annots[" + box + "]");
    pdf.AddToCatalog("/AcroForm<</NeedAppearances true/Fields[" + box + "]>>");
    test::FormSession session(pdf.Build());
    session.Open(0);
    const CJXQPDF_StreamReader shown(
        session.Field(u"f")->GetDict().GetDictFor("AP")->GetDictFor("N")->GetStreamFor("Yes"));
    const std::string content(shown.GetText());
    if (*mark) {
      EXPECT_EQ(content, mark);
    } else {
      // The curve operator is enough to recognise a drawn tick. The exact shape isn't tested.
      EXPECT_THAT(content, testing::HasSubstr(" c\n"));
    }
  }
}

// Nobody has chosen, and other programs don't look at the default.
TEST(FormFiller, AListThatShowsItsDefaultDoesSoInTheFile) {
  // With a default the field gets an appearance as soon as the page is opened. Without one there
  // is nothing to show, and the file stays as it was.
  for (const auto& [value, is_stored] : {std::pair("/DV(ash)", true), std::pair("", false)}) {
    test::FormSession session(FormOf("/FT/Ch/Ff 131072/Opt[(ash)(oak)]" + std::string(value)));
    session.Open(0);
    EXPECT_EQ(session.Field(u"f150")->GetDict().KeyExist("AP"), is_stored);
  }
}

// Both buttons refer to one and the same appearance dictionary, and in it N and D share one
// stream. Removing the look of one button must therefore happen in a copy.
TEST(Widget, LosesALookThatAnotherOneShares) {
  test::PdfBuilder pdf;
  const std::string look = pdf.AddStream("/Subtype/Form/BBox[0 0 20 20]", "0 0 9 9 re f");
  const std::string looks = pdf.Add("<</N " + look + "/D " + look + ">>");
  std::string buttons;
  for (const char* const name : {"a", "b"}) {
    buttons += pdf.Add("<</Subtype/Widget/FT/Btn/Ff 65536/Rect[0 0 20 20]/T(" + std::string(name) + ")/AP " +
                       looks + ">>") +
               " ";
  }
  pdf.AddPage("", "/Annots[" + buttons + "]");
  pdf.AddToCatalog("/AcroForm<</Fields[" + buttons + "]>>");
  test::FormSession session(pdf.Build());
  CPDFSDK_Widget& widget = *session.Open(0).GetAnnots()[0]->AsWidget();
  // The second call finds the entry already gone and must leave everything else in place.
  for (int i = 0; i < 2; ++i) widget.RemoveAppearance("D");
  const auto has = [&](const char16_t* field, const char* key) {
    return session.Field(field)->GetDict().GetDictFor("AP")->KeyExist(key);
  };
  EXPECT_FALSE(has(u"a", "D"));
  EXPECT_TRUE(has(u"a", "N"));
  EXPECT_TRUE(has(u"b", "D"));
}

// The look fills the left half of the field in black and leaves the right half bare, so one
// picture shows the highlight on text and on paper.
TEST(FormFiller, AHighlightLeavesTheTextAsDarkAsItIs) {
  test::PdfBuilder pdf;
  const std::string look = pdf.AddStream("/Subtype/Form/BBox[0 0 100 20]", "0 0 50 20 re f");
  const std::string field =
      pdf.Add("<</Subtype/Widget/T(f)/FT/Tx/F 4/Rect[0 0 100 20]/AP<</N " + look + ">>>>");
  pdf.AddPage("", "/Annots[" + field + "]");
  pdf.AddToCatalog("/AcroForm<</Fields[" + field + "]>>");
  test::FormSession session(pdf.Build());
  CPDFSDK_ViewPage& view = session.Open(0);
  session.form().EnableAllHighlights();
  session.form().SetFieldHighlightColor(0x0000FF, pdf::FieldType::Unknown);
  session.form().SetHighlightAlpha(0x80);
  const CJXQPDF_Page& page = *view.PageViewGetPDFPage();
  CJXQ_DIBitmap picture = test::WhitePicture(page);
  CJXQ_GeDevice device;
  device.Attach(&picture);
  session.environment->FormFillGetOrCreateFormFiller().OnDraw(view, *session.Widget(u"f"), device,
                                                              test::PageToPicture(page));
  // A plain overlay of half-transparent blue would turn the black into about 0x000080. The colour
  // must be combined so that black stays black.
  EXPECT_TRUE(test::Shows(picture, {25, 10, 0x000000}));
  // On white, alpha 0x80 leaves 255 - 128 = 127 of red and green, which is 0x7F, while blue stays
  // full.
  EXPECT_TRUE(test::Shows(picture, {75, 10, 0x7F7FFF}));
}

// A host that asks for the rectangles gets the place of the selection and marks it itself, so the
// filler must not paint its own mark as well.
TEST(FormFiller, AHostMayMarkTheSelectedTextItself) {
  struct Host : test::FormSession {
    using FormSession::FormSession;
    bool WantsControlRects() const override { return true; }
    void ReportControlRect(IJXQ_Page&, const CJXQ_FloatRect& area) override { marked = area; }
    CJXQ_FloatRect marked;
  } session(FormOf("/FT/Tx/V(Selected)"));
  CPDFSDK_ViewPage& view = session.Open(0);
  Click(session, view.page, kFirst);
  view.OnKeyDown('A', pdf::kCtrlKey);
  const CJXQPDF_Page& page = *view.PageViewGetPDFPage();
  CJXQ_DIBitmap picture = test::WhitePicture(page);
  CJXQ_GeDevice device;
  device.Attach(&picture);
  session.environment->FormFillGetOrCreateFormFiller().OnDraw(view, *session.Widget(u"f150"), device,
                                                              test::PageToPicture(page));
  // More than 20 wide means that a real stretch of text was reported, not just a caret. The
  // rectangle is given as left, right, bottom, top and must lie within f150.
  EXPECT_GT(session.marked.Width(), 20);
  EXPECT_TRUE((CJXQ_FloatRect{10, 110, 150, 170}.ContainsRect(session.marked)));
  EXPECT_TRUE(test::Shows(picture, {13, 153, 0xFFFFFF}));
}

// The click on the link also takes the focus from the text field. The field has to be validated
// and stored before the link's script runs, or the script would read the former value.
TEST(FormFiller, ALinkSeesWhatWasTypedJustBefore) {
  for (const bool removes_link : {false, true}) {
    test::PdfBuilder pdf;
    const std::string field = pdf.Add(
        "<</Subtype/Widget/FT/Tx/T(f)/DA(/F 9 Tf)/Rect[10 150 110 170]/AA<</V<</S/JavaScript/JS(V)>>>>>>");
    const std::string link = pdf.Add("<</Subtype/Link/Rect[10 100 110 120]/A<</S/JavaScript/JS(send)>>>>");
    pdf.AddPage("", "/Annots[" + field + " " + link + "]");
    pdf.AddToCatalog("/AcroForm<</Fields[" + field + "]>>");
    test::FormSession session(pdf.Build());
    CPDFSDK_ViewPage& view = session.Open(0);
    std::u16string sent = u"nothing";
    session.scripts[u"send"] = [&](const ScriptEvent&) { sent = session.Value(u"f"); };
    session.scripts[u"V"] = [&](const ScriptEvent&) {
      // The link is the second annotation, hence index 1. It vanishes while its own click is under
      // way, between the press and its action.
      if (removes_link) view.PageViewRemoveAnnotWrapper(*view.PageViewGetAnnotByIndex(1)->GetPDFAnnot());
    };
    Click(session, view.page, kFirst);
    view.OnChar(U'a', 0);
    Click(session, view.page, kSecond);
    // A removed link must not act any more, so its script never sets the text.
    EXPECT_EQ(sent, removes_link ? u"nothing" : u"a");
  }
}

// The host is asked to bring a place into view while somebody types and when Tab goes to another
// field.
TEST(FormFiller, TheWindowFollowsTheCaretAndTab) {
  struct Host : test::FormSession {
    using FormSession::FormSession;
    void HostShowRect(int, const CJXQ_FloatRect& area) override { shown.push_back(area); }
    std::vector<CJXQ_FloatRect> shown;
  } session(FormOf("/FT/Tx"));
  CPDFSDK_ViewPage& view = session.Open(0);
  // Takes all reports since the last call and leaves the list empty. Each must lie within the
  // field around the given point, which is 20 high, so 10 either way. Whether there were any is
  // noted before the list is emptied.
  const auto shows = [&](CJXQ_PointF in_field) {
    const CJXQ_FloatRect field{10, 110, in_field.y - 10, in_field.y + 10};
    const bool is_told = !session.shown.empty();
    for (const CJXQ_FloatRect& area : std::exchange(session.shown, {})) EXPECT_TRUE(field.ContainsRect(area));
    return is_told;
  };
  Click(session, view.page, kFirst);
  session.shown.clear();
  view.OnChar(U'a', 0);
  EXPECT_TRUE(shows(kFirst));
  view.OnKeyDown('A', pdf::kCtrlKey);
  // What selecting the text has reported still concerns f150 and would fail the check against
  // f100.
  session.shown.clear();
  view.OnKeyDown(9, 0);
  EXPECT_TRUE(shows(kSecond));
}

// Cutting removes text that then exists nowhere but on the clipboard. If the host can't store it
// there, the field must keep it.
TEST(FormFiller, CutTextGoesOnlyIfTheClipboardHasIt) {
  struct Host : test::FormSession {
    using FormSession::FormSession;
    bool SetClipboardText(std::u16string_view) override { return has_clipboard; }
    bool has_clipboard = false;
  } session(FormOf("/FT/Tx/V(kept)"));
  CPDFSDK_ViewPage& view = session.Open(0);
  // The failing clipboard comes first, as both rounds share one session and the second one empties
  // the field.
  for (const bool has_clipboard : {false, true}) {
    session.has_clipboard = has_clipboard;
    Click(session, view.page, kFirst);
    view.OnKeyDown('A', pdf::kCtrlKey);
    view.OnKeyDown('X', pdf::kCtrlKey);
    session.sdk().KillFocusAnnot();
    EXPECT_EQ(session.Value(u"f150"), has_clipboard ? u"" : u"kept");
  }
}

// Four lines don't fit into a field 20 high. Merely clicking into it and leaving again must not
// count as a change, although the file breaks lines with CR alone and the control does not.
TEST(FormFiller, ATextThatLeavesItsFieldIsStoredAgainOnlyIfSomebodyTyped) {
  struct Host : test::FormSession {
    using FormSession::FormSession;
    void OnFormDataStored() override { ++stored; }
    int stored = 0;
  } session(FormOf("/FT/Tx/Ff 4096/V(one\\rtwo\\rthree\\rfour)"));
  CPDFSDK_ViewPage& view = session.Open(0);
  for (const bool types : {false, true}) {
    Click(session, view.page, kFirst);
    if (types) {
      // A letter typed and deleted leaves the same text, so comparing texts finds nothing to
      // store. The field is stored nevertheless, because somebody has typed.
      view.OnChar(U'a', 0);
      view.OnChar(U'\b', 0);
    }
    session.sdk().KillFocusAnnot();
    // The counter is never reset: it is 0 after the first round and 1 after the second.
    EXPECT_EQ(session.stored, types);
  }
}

// Places the popup of a combo box on a page 400 high. The field is 20 high, so one at 50 has 50
// below it and 400 - 70 = 330 above.
TEST(FormFiller, PopupsOpenWhereThereIsRoom) {
  struct Case {
    const char* what;
    int bottom, rotation;
    float minimum, maximum, width;
    bool upward;
    float height;
  };
  // At 50, the popup of 140 doesn't fit below and goes up. A minimum of 150 raises the height to
  // 150, which still fits into the 180 below. A minimum of 400 fits nowhere and is cut to the 330
  // above. Turned by 180 degrees, the widget's downward direction has those 330, so it opens
  // downward.
  const Case cases[] = {
      {"below", 300, 0, 0, 100, 0, false, 100},
      {"no higher than usual", 180, 0, 150, 200, 0, false, 150},
      {"more room above", 50, 0, 0, 300, 0, true, 140},
      {"nowhere enough", 50, 0, 400, 500, 0, true, 330},
      {"on its head", 50, 180, 0, 100, 0, false, 100},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    test::PdfBuilder pdf;
    const std::string field =
        pdf.Add("<</Subtype/Widget/T(f)/FT/Ch/Ff 131072/Rect[10 " + std::to_string(c.bottom) + " 110 " +
                std::to_string(c.bottom + 20) + "]/MK<</R " + std::to_string(c.rotation) + ">>>>");
    pdf.AddPage("", "/MediaBox[0 0 200 400]/Annots[" + field + "]");
    pdf.AddToCatalog("/AcroForm<</Fields[" + field + "]>>");
    test::FormSession session(pdf.Build());
    session.Open(0);
    const pdf::AttachedWidget attached{.widget = session.Widget(u"f")};
    const pdf::PopupPlace place = session.environment->FormFillGetOrCreateFormFiller().PlacePopup(
        attached, c.minimum, c.maximum, c.width);
    EXPECT_EQ(place.opens_upward, c.upward);
    EXPECT_EQ(place.height, c.height);
  }
}

}  // namespace
