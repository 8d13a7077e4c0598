/*
 * Exercises page views and the form-fill calls on small documents that PdfBuilder makes in memory.
 * Each test opens page 0 through a FormSession and then checks return values, the page's
 * dictionary, or what was recorded on the way, such as scripts run, pages repainted or usage
 * reported. A script is known by the text of its JavaScript action: the function stored in
 * session.scripts under that text runs in its place, so it has to be stored before the step that
 * sets it off.
 */
#include "pdf/sdk/page_view.h"

#include <gmock/gmock.h>

#include "pdf/annot/annotation_entries.h"
#include "pdf/sdk/form_fill.h"
#include "pdf/sdk/usage_sink.h"
#include "testing/form_session.h"
#include "testing/pdf_builder.h"

namespace {

// The number 7 is no annotation, so the two ways of counting differ: b has index 1 among the
// view's annotations but index 2 in "Annots". A restore that mixed them up would put b in the
// wrong place.
std::string ThreeNotes() {
  test::PdfBuilder pdf;
  pdf.AddPage("",
              "/Annots[<</Subtype/Square/NM(a)/Rect[0 0 9 9]>> 7 <</Subtype/Square/NM(b)/Rect[0 0 9 9]>>"
              "<</Subtype/Square/NM(c)/Rect[0 0 9 9]>>]");
  return pdf.Build();
}

// Reads the page's dictionary and not the view, to show what would be saved. An entry that is no
// dictionary becomes "-", so the untouched page gives "a-bc".
std::string NamesInFile(const CPDFSDK_ViewPage& view) {
  std::string names;
  for (const pdf::ObjectPtr& entry : *view.PageViewGetPDFPage()->GetDict()->GetArrayFor("Annots"))
    names += entry->GetDict() ? std::string(entry->GetDict()->GetConstStringFor("NM")) : "-";
  return names;
}

TEST(PageView, ARestoredAnnotationComesBackToItsPlace) {
  test::FormSession session(ThreeNotes());
  CPDFSDK_ViewPage& view = session.Open(0);
  CPDFSDK_Annot* const b = view.PageViewGetAnnotByIndex(1);
  const pdf::AnnotPtr annot = b->ShareAnnot();
  ASSERT_TRUE(view.PageViewDeleteAnnot(*annot));
  EXPECT_EQ(NamesInFile(view), "a-c");
  EXPECT_FALSE(view.AnnotListContains(b));
  ASSERT_TRUE(view.PageViewRestoreAnnot(annot));
  EXPECT_EQ(NamesInFile(view), "a-bc");
  EXPECT_EQ(view.PageViewGetAnnotByIndex(1), b);  // the same object: others may know it
  EXPECT_FALSE(view.PageViewRestoreAnnot(annot));
}

TEST(PageView, LookingAtAPageChangesNothing) {
  test::FormSession session(ThreeNotes());
  const CPDFSDK_ViewPage& view = session.Open(0);
  // The first entry must still be the dictionary itself, not a reference that opening the page put
  // in its place.
  EXPECT_TRUE((*view.PageViewGetPDFPage()->GetDict()->GetArrayFor("Annots")->begin())->IsDictionary());
  EXPECT_FALSE(session.sdk().IsDocumentChanged());
}

TEST(PageView, NothingOnAClosingPageTakesTheFocus) {
  test::PdfBuilder pdf;
  const std::string a =
      pdf.Add("<</Subtype/Widget/FT/Tx/T(a)/Rect[0 0 9 9]/DA(/F 9 Tf)/AA<</Bl<</S/JavaScript/JS(to b)>>>>>>");
  const std::string b = pdf.Add("<</Subtype/Widget/FT/Tx/T(b)/Rect[0 9 9 18]/DA(/F 9 Tf)>>");
  pdf.AddPage("", "/Annots[" + a + " " + b + "]");
  pdf.AddToCatalog("/AcroForm<</Fields[" + a + " " + b + "]>>");
  test::FormSession session(pdf.Build());
  CPDFSDK_ViewPage& view = session.Open(0);
  const auto focus = [&](const char16_t* name) {
    return session.sdk().FormFillEnvSetFocusAnnot(session.Widget(name));
  };
  int blurs = 0;
  // Adds 1 if b takes the focus and 10 if it is refused, so the sum tells both how often the
  // script ran and how each run ended.
  session.scripts[u"to b"] = [&](const pdf::ScriptEvent&) { blurs += focus(u"b") ? 1 : 10; };
  ASSERT_TRUE(focus(u"a"));
  session.sdk().KillFocusAnnot();
  EXPECT_EQ(session.sdk().GetFocusAnnot(), session.Widget(u"b"));
  // Moving the focus from b back to a adds nothing, because b has no blur action.
  ASSERT_TRUE(focus(u"a"));
  session.sdk().RemovePageView(view.page);
  // 1 from KillFocusAnnot() and 10 from the closing page: the blur script still runs there, but it
  // can't give the focus to b.
  EXPECT_EQ(blurs, 11);
  EXPECT_EQ(session.sdk().GetFocusAnnot(), nullptr);
}

TEST(PageView, AnAnnotationIsRepaintedOnTheOtherPages) {
  struct Host : test::FormSession {
    using FormSession::FormSession;
    void RepaintRect(IJXQ_Page& page, const CJXQ_FloatRect&) override { repainted.push_back(&page); }
    std::vector<IJXQ_Page*> repainted;
  } session(ThreeNotes());
  const CPDFSDK_ViewPage& own = session.Open(0);
  const CPDFSDK_ViewPage& other = session.Open(0);
  // Drops whatever was recorded while the two views were opened, so that just the next call
  // counts.
  session.repainted.clear();
  session.sdk().RepaintOnOtherPages(own.page, *own.PageViewGetAnnotByIndex(0));
  EXPECT_THAT(session.repainted, testing::ElementsAre(other.page));
}

TEST(FormFill, DocumentsAndPagesRunTheirActionsWhenOpened) {
  const auto script = [](const std::string& name) { return "<</S/JavaScript/JS(" + name + ")>>"; };
  test::PdfBuilder pdf;
  pdf.AddPage("", "/AA<</O" + script("page") + "/C" + script("close") + ">>");
  // The scripts are spread over two kids of the name tree, and (c) has a number where an action
  // belongs. The tree's scripts must run in order, before "open", with (c) passed over.
  pdf.AddToCatalog("/OpenAction" + script("open") + "/Names<</JavaScript<</Kids[<</Names[(a)" +
                   script("first") + "]>><</Names[(b)" + script("second") + "(c)7]>>]>>>>");
  test::FormSession session(pdf.Build());
  std::vector<std::u16string> ran;
  for (const char16_t* const name : {u"page", u"close", u"open", u"first", u"second"})
    session.scripts[name] = [&ran, name](const pdf::ScriptEvent&) { ran.emplace_back(name); };
  FormFillOpenDocument(session.environment);
  FormFillRunPageAction(session.environment, session.Open(0).page, pdf::Trigger::OpenPage);
  EXPECT_THAT(ran, testing::ElementsAre(u"first", u"second", u"open", u"page"));
}

TEST(PageView, TellsWhatAnnotationsAreUsed) {
  struct Sink : pdf::UsageSink {
    void OnUsage(pdf::UsageEvent usage) override { usages.push_back(static_cast<int>(usage)); }
    std::vector<int> usages;
  };
  const auto sink = std::make_shared<Sink>();
  host::Module().private_data[pdf::kUsageSinkKey] = sink;
  test::PdfBuilder pdf;
  pdf.AddPage("",
              "/Annots[<</Subtype/Movie>><</Subtype/Screen>><</Subtype/Screen/IT/Img>><</Subtype/Square>>"
              "<</Subtype/Widget/FT/Sig/T(s)>>]");
  test::FormSession session(pdf.Build());
  session.Open(0);
  // The module's data outlives this test, so the sink is taken out again. The local pointer keeps
  // it alive for the check below.
  host::Module().private_data.clear();
  EXPECT_THAT(sink->usages, testing::ElementsAre(12, 14, 17));
}

TEST(FormFill, NothingHappensAfterTheEnvironmentHasGone) {
  test::FormSession session(ThreeNotes());
  IJXQ_Page* const page = session.Open(0).page;
  // A weak pointer doesn't keep the environment alive, so the reset below ends it and the last two
  // calls get an expired one.
  const pdf::WeakEnvironment environment = session.environment;
  EXPECT_TRUE(FormFillLoadPage(environment, page, nullptr));
  FormFillClosePage(environment, page);
  EXPECT_EQ(session.sdk().GetPageViewIfAny(page), nullptr);
  session.environment.reset();
  EXPECT_FALSE(FormFillLoadPage(environment, page, nullptr));
  FormFillReleaseDocumentState(environment);
}

}  // namespace
