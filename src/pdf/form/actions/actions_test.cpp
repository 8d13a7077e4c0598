/*
 * Runs field scripts, actions, form submission and icon import from end to end. Apart from one
 * test that converts FDF text directly, each builds a small PDF in memory and opens it in a
 * FormSession, which takes the place of the application. The session's scripts map holds C++
 * functions under the text of a JavaScript action, so that running that text calls the function.
 * What the code asks of the host is recorded in calls and submitted, which the tests compare with
 * the expected text.
 */
#include <gmock/gmock.h>

#include "pdf/annot/appearance_queries.h"
#include "pdf/form/actions/action_handler.h"
#include "testing/files.h"
#include "testing/form_session.h"
#include "testing/pdf_builder.h"
#include "testing/picture_files.h"
#include "testing/test_rendering.h"

namespace {

using pdf::ScriptEvent;
using testing::ElementsAre;
using testing::HasSubstr;

// The name goes unescaped into a PDF literal string, so it must not contain an unbalanced
// parenthesis or a backslash.
std::string Script(const std::string& name, const std::string& more = "") {
  return "<</S/JavaScript/JS(" + name + ")" + more + ">>";
}

// Three text fields in a row, the last one calculated, and more entries for the first.
std::string SumForm(const std::string& first_entries = "", const std::string& sum_actions = "") {
  test::PdfBuilder pdf;
  const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
  const auto field = [&](const std::string& entries, int left) {
    return pdf.Add("<</FT/Tx/Subtype/Widget/DA(/F 9 Tf)/Rect[" + std::to_string(left) + " 10 " +
                   std::to_string(left + 30) + " 30]" + entries + ">>");
  };
  // What first_entries holds lands in the field's own dictionary and has to bring its /AA along,
  // whereas sum_actions lands inside the /AA that the sum already has.
  const std::string a = field("/T(a)/V(1)" + first_entries, 10), b = field("/T(b)/V(2)", 50);
  const std::string sum = field("/T(sum)/AA<</C" + Script("add") + sum_actions + ">>", 90);
  pdf.AddPage("", "/Annots[" + a + " " + b + " " + sum + "]");
  // The order names the sum twice, so one calculation runs its script two times; the count of runs
  // below depends on this.
  pdf.AddToCatalog("/AcroForm<</Fields[" + a + " " + b + " " + sum + "]/CO[" + sum + " " + sum +
                   "]/DR<</Font<</F " + font + ">>>>>>");
  return pdf.Build();
}

// Reads the text of the appearance, not /V, so that the formatted 42,00 can be told from the
// stored 42.
std::u16string ShownText(const CPDFSDK_Widget& widget) {
  const auto shown = AnnotGetAppearanceText(*widget.GetPDFAnnot(), *widget.SDKAnnotGetPDFPage());
  return shown ? shown->text : CJXQ_WideString();
}

TEST(FieldScripts, CalculateFormatAndRefuse) {
  test::FormSession session(
      SumForm("/AA<</K" + Script("digits only") + "/V" + Script("below 100") + ">>", "/F" + Script("money")));
  session.Open(0);
  int runs = 0;
  session.scripts[u"add"] = [&](const ScriptEvent& event) {
    ++runs;
    EXPECT_EQ(event.target, session.Field(u"sum"));
    event.data->value = CJXQ_WideString::FromUTF8(
        std::to_string(std::stoi(CJXQ_WideString(session.Value(u"a")).UTF8Encode()) +
                       std::stoi(CJXQ_WideString(session.Value(u"b")).UTF8Encode())));
  };
  session.scripts[u"money"] = [](const ScriptEvent& event) { event.data->value += u",00"; };
  std::vector<std::string> asked;
  session.scripts[u"digits only"] = [&](const ScriptEvent& event) {
    asked.push_back("keystroke");
    event.data->result = event.data->value != u"x";
  };
  session.scripts[u"below 100"] = [&](const ScriptEvent& event) {
    asked.push_back("validate");
    event.data->result = event.data->value.size() < 3;
  };

  // With 40 accepted, the first run of the script makes 40 + 2 = 42 and stores it. The second run
  // gets 42 again, equal to the old value, so nothing is set. The format script changes only the
  // shown text.
  EXPECT_TRUE(session.Field(u"a")->FormFieldSetValue(u"40", pdf::Notify::Yes));
  EXPECT_EQ(session.Value(u"sum"), u"42");
  EXPECT_EQ(ShownText(*session.Widget(u"sum")), u"42,00");
  EXPECT_EQ(runs, 2);  // the order names the field twice; its own change starts no further run
  // The keystroke script refuses x, so the validate script is not asked; 100 passes the first and
  // fails the second for having three characters. Both leave 40 in place.
  EXPECT_FALSE(session.Field(u"a")->FormFieldSetValue(u"x", pdf::Notify::Yes));
  EXPECT_FALSE(session.Field(u"a")->FormFieldSetValue(u"100", pdf::Notify::Yes));
  EXPECT_EQ(session.Value(u"a"), u"40");
  EXPECT_THAT(asked, ElementsAre("keystroke", "validate", "keystroke", "keystroke", "validate"));
}

// Run it under ASan: every pointer that the change still holds would be dangling.
TEST(FieldScripts, MayRemoveTheirOwnFieldOrPage) {
  for (const char* const trigger : {"K", "V", "C", "F"}) {
    for (const bool closes_page : {false, true}) {
      SCOPED_TRACE(std::string(trigger) + (closes_page ? " closes the page" : " removes the field"));
      const std::string actions = std::string("/AA<</") + trigger + Script("remove") + ">>";
      test::FormSession session(SumForm(actions));
      CPDFSDK_ViewPage& view = session.Open(0);
      IJXQ_Page* const page = view.page;
      const auto remove = [&](const ScriptEvent&) {
        if (closes_page) session.sdk().RemovePageView(page);
        // In the C case the script runs twice, and the second time the field is already gone.
        if (!closes_page && session.Field(u"a")) session.RemoveField(u"a");
      };
      session.scripts[u"remove"] = remove;
      // The first field is not in the calculation order, so its own C script would not run; for
      // that trigger the sum's script does the removal instead. In the other cases the entry is
      // erased, since an empty std::function throws when called.
      session.scripts[u"add"] = trigger[0] == 'C' ? remove : std::function<void(const ScriptEvent&)>();
      if (!session.scripts[u"add"]) session.scripts.erase(u"add");
      session.Field(u"a")->FormFieldSetValue(u"7", pdf::Notify::Yes);
      EXPECT_EQ(session.sdk().GetPageViewIfAny(page) == nullptr, closes_page);
      EXPECT_EQ(session.Field(u"a") == nullptr, !closes_page);
    }
  }
}

TEST(Actions, ChainsRunDepthFirstAndOnce) {
  test::PdfBuilder pdf;
  pdf.AddPage("");
  test::FormSession session(pdf.Build());
  std::string order;
  for (const char16_t name : std::u16string(u"abcd"))
    session.scripts[std::u16string(1, name)] = [&order, name](const ScriptEvent&) {
      order += static_cast<char>(name);
    };
  CPDFSDK_ActionHandler& actions = session.environment->EnvGetActionHandler();

  // The first action leads to b and d, and b leads to c. Going deep first gives abcd; going level
  // by level would give abdc.
  const auto chain =
      test::ParseDictionary(Script("a", "/Next[" + Script("b", "/Next" + Script("c")) + Script("d") + "]"));
  EXPECT_TRUE(actions.DoActionLink(chain.get()));
  EXPECT_EQ(order, "abcd");

  order.clear();
  // Only an indirect object can be referred to, so the action joins the document before its /Next
  // is pointed back at itself.
  CJXQPDF_Object* const loop = session.document().AddIndirectObject(test::ParseDictionary(Script("a")));
  loop->GetDict()->SetReferenceFor("Next", &session.document(), loop->GetObjNum());
  EXPECT_FALSE(actions.DoActionLink(loop->GetDict()));
  EXPECT_EQ(order, "a");
}

TEST(Actions, NothingLeavesTheDocumentUnasked) {
  test::PdfBuilder pdf;
  const std::string page = pdf.AddPage("");
  test::FormSession session(pdf.Build());
  CPDFSDK_ActionHandler& actions = session.environment->EnvGetActionHandler();
  // The action is parsed against the session's document so that a page reference in a destination
  // can be resolved.
  const auto run = [&](const std::string& action) {
    session.calls.clear();
    actions.DoActionLink(test::ParseDictionary(action, &session.document()).get());
    return session.calls;
  };
  EXPECT_THAT(run("<</S/GoTo/D[" + page + "/XYZ 10 20 0]>>"), ElementsAre("go to 0 mode 1 10 20 0"));
  EXPECT_THAT(run("<</S/GoTo/D[" + page + "/Fit]>>"), ElementsAre("go to 0 mode 2"));
  // The null left edge and the missing zoom both come out as "same", while the explicit 0 further
  // up is passed on as a number.
  EXPECT_THAT(run("<</S/GoTo/D[" + page + "/XYZ null 20]>>"), ElementsAre("go to 0 mode 1 same 20 same"));
  EXPECT_THAT(run("<</S/URI/URI(http://a.b)>>"), ElementsAre("permits http://a.b", "open http://a.b"));
  EXPECT_THAT(run("<</S/Named/N/Print>>"), ElementsAre("permits /home/somebody/letters/form.pdf", "print"));
  session.permits = false;
  EXPECT_THAT(run("<</S/URI/URI(http://a.b)>>"), ElementsAre("permits http://a.b"));
}

TEST(FormActions, HideResetAndSubmit) {
  test::FormSession session(SumForm("/DV(0)"));
  session.Open(0);
  CPDFSDK_ActionHandler& actions = session.environment->EnvGetActionHandler();
  const auto run = [&](const char* action) { actions.DoActionLink(test::ParseDictionary(action).get()); };

  run("<</S/Hide/T(a)>>");
  EXPECT_FALSE(session.Widget(u"a")->SDKAnnotIsVisible());
  EXPECT_TRUE(session.Widget(u"b")->SDKAnnotIsVisible());
  run("<</S/Hide/T[(a)(b)]/H false>>");
  EXPECT_TRUE(session.Widget(u"a")->SDKAnnotIsVisible());

  // Without flags the data go out as FDF, which names the document by its file name alone, so its
  // folder must not turn up.
  run("<</S/SubmitForm/F(http://a.b)/Fields[(b)]>>");
  EXPECT_THAT(session.submitted, HasSubstr("(b)"));
  EXPECT_THAT(session.submitted, HasSubstr("/F(form.pdf)"));
  EXPECT_THAT(session.submitted, HasSubstr("/Type/Filespec"));
  EXPECT_THAT(session.submitted, testing::Not(HasSubstr("somebody")));
  EXPECT_THAT(session.submitted, testing::Not(HasSubstr("(a)")));
  run("<</S/SubmitForm/F(http://a.b)/Fields[(b)]/Flags 4>>");  // as web pages do
  EXPECT_EQ(session.submitted, "b=2");

  // Flag value 1 turns the list round: all fields except b are reset, so a falls back to its /DV
  // of 0 and b keeps 2.
  run("<</S/ResetForm/Fields[(b)]/Flags 1>>");
  EXPECT_EQ(session.Value(u"a"), u"0");
  EXPECT_EQ(session.Value(u"b"), u"2");
}

// A name and an address (object 5), whose town stands on a page that nobody has opened.
TEST(FormActions, MeanAllFieldsOfAGroup) {
  // The second text lists the fields that still have a /V after the action, the third those whose
  // /F is 2. No field has a /DV, so a reset takes the value away altogether.
  const struct {
    const char *action, *filled, *hidden;
  } cases[] = {
      {"<</S/ResetForm/Fields[(home)]>>", "name", ""},
      {"<</S/ResetForm/Fields[5 0 R]>>", "name", ""},
      {"<</S/ResetForm/Fields[(home)]/Flags 1>>", "home.town home.zip", ""},
      {"<</S/ResetForm/Fields[(home.zip)()]>>", "home.town name", ""},
      {"<</S/Hide/T(home)>>", "home.town home.zip name", "home.town home.zip"},
  };
  for (const auto& [action, filled, hidden] : cases) {
    SCOPED_TRACE(action);
    test::PdfBuilder pdf;
    // The kids name their parent before it is written, so exactly two objects must be added
    // between here and the group. One more would also shift the group away from the number 5 that
    // a case refers to.
    const std::string home = pdf.NextReference(2), kind = "/FT/Tx/V(x)/Subtype/Widget/Parent " + home;
    const std::string town = pdf.Add("<</T(town)" + kind + ">>"), zip = pdf.Add("<</T(zip)" + kind + ">>");
    pdf.Add("<</T(home)/Kids[" + town + " " + zip + "]>>");
    const std::string name = pdf.Add("<</T(name)/FT/Tx/V(x)/Subtype/Widget>>");
    pdf.AddPage("", "/Annots[" + zip + " " + name + "]");
    pdf.AddPage("", "/Annots[" + town + "]");
    pdf.AddToCatalog("/AcroForm<</Fields[" + home + " " + name + "]>>");
    test::FormSession session(pdf.Build());
    session.Open(0);
    session.environment->EnvGetActionHandler().DoActionLink(
        test::ParseDictionary(action, &session.document()).get());
    std::string left, unseen;
    for (const std::string field : {"home.town", "home.zip", "name"}) {
      const CJXQPDF_Dictionary& entries = session.Field(CJXQ_WideString::FromUTF8(field))->GetDict();
      if (entries.KeyExist("V")) left += (left.empty() ? "" : " ") + field;
      if (entries.GetIntegerFor("F") == 2) unseen += (unseen.empty() ? "" : " ") + field;
    }
    EXPECT_EQ(left, filled);
    EXPECT_EQ(unseen, hidden);
  }
}

TEST(FormSubmission, SendsWhatTheFormAsksFor) {
  test::PdfBuilder pdf;
  const std::string lone = pdf.Add("<</T(a)/FT/Tx/V(1 < 2)>>");
  const std::string town = pdf.Add("<</T(home.town)/FT/Tx/V<FEFF0141>>>"),
                    empty = pdf.Add("<</T(home.zip)/FT/Tx>>");
  const std::string list = pdf.Add("<</T(home.list)/FT/Ch/Ff 2097152/Opt[(x)(y)(z)]/V[(x)(z)]>>");
  pdf.AddPage("");
  pdf.AddToCatalog("/AcroForm<</Fields[" + town + " " + list + " " + empty + " " + lone + "]>>");
  test::FormSession session(pdf.Build());
  // URL-encoded data keep the order of /Fields, while XFDF sorts by name, so that a comes before
  // home and the three parts of home share one element.
  const struct {
    int flags;
    const char* data;
  } cases[] = {
      {1 << 2, "home.town=%C5%81&home.list=x&home.list=z&home.zip=&a=1+%3C+2"},
      {1 << 5,
       "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<xfdf xmlns=\"http://ns.adobe.com/xfdf/\" "
       "xml:space=\"preserve\"><fields><field name=\"a\"><value>1 &lt; 2</value></field><field name=\"home\">"
       "<field name=\"list\"><value>x</value><value>z</value></field><field name=\"town\"><value>Ł</value>"
       "</field><field name=\"zip\"></field></field></fields><f href=\"form.pdf\"/></xfdf>\n"},
      {1 << 8, ""},  // only the application can write the whole file
  };
  for (const auto& [flags, data] : cases) {
    session.submitted.clear();
    session.environment->EnvGetActionHandler().DoActionLink(
        test::ParseDictionary("<</S/SubmitForm/F(http://a.b)/Flags " + std::to_string(flags) + ">>").get());
    EXPECT_EQ(session.submitted, data);
  }
}

TEST(FormSubmission, ValuesCannotAddFields) {
  // The & and = inside the first value must come out as %26 and %3D, or the receiver would read a
  // second field. The other value ends in half a UTF-16 unit, F3, which is dropped.
  const std::string fdf =
      "%FDF-1.2\n1 0 obj\n<</FDF<</Fields[<</T(name)/V(Ann & Bo=1)>><</T(town)/V<FEFF0141F3>>>]>>>>\nendobj\n"
      "trailer\n<</Root 1 0 R>>\n%%EOF\n";
  EXPECT_EQ(CPDFSDK_InterForm::FDFToURLEncodedData(fdf), "name=Ann+%26+Bo%3D1&town=%C5%81");
  EXPECT_EQ(CPDFSDK_InterForm::FDFToURLEncodedData("no form"), "no form");
}

TEST(ButtonIcons, PhotosStandUprightAndStayWhole) {
  const test::ScratchFolder folder;
  const test::CornerPhoto photo = test::kPhotosOfAllTurns[5];
  test::WriteFile(folder.Path("photo.jpg"), photo.Build());
  test::PdfBuilder pdf;
  pdf.AddPage("1 0 0 1 50 50 cm /Icon Do", "/MediaBox[0 0 100 100]/Resources<</XObject<<>>>>");
  test::FormSession session(pdf.Build());
  const CJXQPDF_Stream* const icon = session.form().CreateIconFromImageFile(folder.Path("photo.jpg"));
  ASSERT_TRUE(icon);
  session.document()
      .GetPage(0)
      ->GetDictFor("Resources")
      ->GetDictFor("XObject")
      ->SetReferenceFor("Icon", &session.document(), icon->GetObjNum());
  CJXQPDF_Page& page = *session.Open(0).PageViewGetPDFPage();
  page.ParseContent();
  const CJXQ_DIBitmap picture = test::Render(page);
  // The box is 16 wide and 32 high around (50, 50), where the page content puts the origin, so the
  // icon has to be centred on its own origin.
  EXPECT_EQ(test::CornerPhoto::CornersOf(picture, {42, 34, 58, 66}), photo.corners);
  const CJXQPDF_Dictionary& images = *icon->GetDict()->GetDictFor("Resources")->GetDictFor("XObject");
  EXPECT_EQ(images.GetStreamFor("Img")->GetRawSize(), photo.Build().size());
}

}  // namespace
