// The editors and forms of a document that an application has open.

#include "editors/documents/office_helpers.h"

#include <gmock/gmock.h>

#include "editors/form_fields/field_attributes.h"
#include "editors/manager/edit_manager.h"
#include "host/session/undo_stack.h"
#include "pdf/annot/annotation_display.h"
#include "pdf/api/annotation_handle.h"
#include "pdf/api/page_wrapper.h"
#include "pdf/core/objects/document.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/model/interactive_form.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/page/form.h"
#include "pdf/page/text_object.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"
#include "pdf/sdk/xfa_application.h"
#include "pdf/text/link_extraction.h"
#include "pdf/text/text_search.h"
#include "testing/fake_xfa.h"
#include "testing/pdf_builder.h"
#include "testing/test_document.h"
#include "testing/wrapped_document.h"

namespace {

// Both pages show the same line, starting at (20, 150), and share one font object. The tests
// search it, click on it and read the link in it.
std::string TwoPages() {
  test::PdfBuilder pdf;
  const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
  for (int i = 0; i < 2; ++i) {
    pdf.AddPage("BT /F 12 Tf 20 150 Td (see www.example.org for more) Tj ET",
                "/Resources<</Font<</F " + font + ">>>>");
  }
  return pdf.Build();
}

TEST(OfficeHelpers, OpenPagesShowAndFindNewWatermarks) {
  editors::OfficeHelpers helpers;
  test::WrappedDocument document(TwoPages(), helpers);
  host::UndoStack undo;
  editors::FormOf(document).SetUndoRecorder(&undo);
  // One entry for each event, holding the indices of its pages.
  std::vector<std::vector<int>> told;
  document.SetHostCallbacks(
      {.on_object_event = [&](const pdf::ObjectEvent& event) { told.push_back(event.page_indices); }});
  const pdf::PageLoad page(document.GetPage(0));
  // Asks the page for its finder on every call, so that each search works on the text as it is at
  // that moment.
  const auto finds = [&](const char16_t* word) {
    CJXQPDF_TextPageFind& find = *page->GetTextFind(true)->GetFinder();
    return find.StartSearch(word) && find.SearchForward();
  };
  EXPECT_TRUE(finds(u"more"));
  EXPECT_FALSE(finds(u"DRAFT"));
  EXPECT_EQ(page->GetTextPage(true)->GetLinks()->GetLinkUrl(0), u"http://www.example.org");

  // The page stays loaded throughout, so the word can only be found if the change itself brought
  // the page's text up to date.
  ASSERT_TRUE(editors::WatermarksOf(document).AddPageElements({.text = u"DRAFT"}));
  EXPECT_TRUE(finds(u"DRAFT"));
  undo.Undo();
  EXPECT_FALSE(finds(u"DRAFT"));
  // The watermark goes on both pages. Adding it and undoing it are told once each, with both
  // indices in one event.
  EXPECT_THAT(told, testing::ElementsAre(testing::ElementsAre(0, 1), testing::ElementsAre(0, 1)));
}

TEST(OfficeHelpers, NewWidgetsGetTheirFullNames) {
  editors::OfficeHelpers helpers;
  test::WrappedDocument document(TwoPages(), helpers);
  const pdf::PageLoad page(document.GetPage(0));
  // Insert gives a negative number on failure; an empty handle then stands for it, which
  // HasDictionary tells apart.
  const auto insert = [&](const std::string& entries) {
    CVQZ_PDFAnnotHandle widget = CVQZ_PDFAnnotHandle::Create(
        document,
        test::ParseDictionary("<</Subtype/Widget/F 4/DA(/Helv 9 Tf)/Rect[10 10 90 30]" + entries + ">>"));
    return widget.Insert(document.GetPage(0)) >= 0 ? widget : CVQZ_PDFAnnotHandle();
  };
  // The widget brings a short name, x, and the full one that it is to have.
  const CVQZ_PDFAnnotHandle first = insert("/FT/Tx/T(x)/FullNameT(order.date)");
  ASSERT_TRUE(first.HasDictionary());
  EXPECT_EQ(editors::MakeFieldAttribute(first)->GetFieldName(), u"order.date");
  // The entry only carries the name into Insert and must not stay in the file.
  EXPECT_FALSE(first.GetDict()->KeyExist("FullNameT"));
  // Fields of different types cannot share a full name, so the button is refused although its own
  // entries are in order.
  EXPECT_FALSE(insert("/FT/Btn/T(y)/FullNameT(order.date)").HasDictionary()) << "a text field has the name";
}

TEST(OfficeHelpers, NewNotesAndChangedOnesGetTheirAppearance) {
  editors::OfficeHelpers helpers;
  test::WrappedDocument document(TwoPages(), helpers);
  const pdf::PageLoad page(document.GetPage(0));
  // Once as a plain note and once with the typewriter intent, as both need an appearance.
  for (const char* const intent : {"", "/IT/FreeTextTypewriter"}) {
    CVQZ_PDFAnnotHandle note = CVQZ_PDFAnnotHandle::Create(
        document, test::ParseDictionary("<</Subtype/FreeText/F 4/DA(/Helv 9 Tf 0 g)/Rect[10 10 90 30]"
                                        "/Contents(Zebu)" +
                                        std::string(intent) + ">>"));
    ASSERT_GE(note.Insert(document.GetPage(0)), 0);
    // Generates the appearance anew and counts the characters of its text objects, so the result
    // shows what is drawn and not what the dictionary says.
    const auto letters = [&] {
      EXPECT_TRUE(note.GenerateAppearance());
      EXPECT_TRUE(note.HasNormalAppearance());
      size_t count = 0;
      for (const auto& object :
           AnnotGetAppearanceForm(*note.GetAnnot(), *page->GetEnginePage())->GetObjects())
        count += object->IsText() ? object->AsText()->CountChars() : 0;
      return count;
    };
    EXPECT_EQ(letters(), 4);
    // Changing the dictionary alone draws nothing. The fifth letter shows that a second call
    // replaces an appearance that exists already.
    note.GetDict()->SetUnicodeTextFor("Contents", u"Zebus");
    EXPECT_EQ(letters(), 5);
  }
}

TEST(OfficeHelpers, FieldsCalculateAndUseTheClipboardCursorAndMenus) {
  test::PdfBuilder pdf;
  const std::string field = "<</Subtype/Widget/FT/Tx/F 4/DA(/Helv 9 Tf 0 g)";
  const std::string price = pdf.Add(field + "/Rect[10 10 110 30]/T(price)>>");
  // Holds no value of its own: its script works it out from the price whenever the form
  // calculates. It is therefore the one field in CO below.
  const std::string twice = pdf.Add(field +
                                    "/Rect[10 50 110 70]/T(twice)/AA<</C<</S/JavaScript/JS(event.value = 2 * "
                                    "getField('price').value)>>>>>>");
  // The movie is there for on_media alone.
  pdf.AddPage("", "/Annots[" + price + " " + twice + "<</Subtype/Movie/Rect[0 90 9 99]>>]");
  pdf.AddToCatalog("/AcroForm<</Fields[" + price + " " + twice + "]/CO[" + twice + "]>>");

  editors::OfficeHelpers helpers;
  test::WrappedDocument document(pdf.Build(), helpers);
  std::u16string clipboard = u"15";
  std::string told;
  // Cursor, menu and media callbacks append to the same string, so one pattern can check their
  // order too.
  document.SetHostCallbacks(
      {.set_cursor = [&](int) { told += "cursor "; },
       .get_clipboard_text = [&] { return clipboard; },
       .set_clipboard_text = [&](std::u16string_view text) { return clipboard = text, true; },
       .show_menu =
           [&](const std::vector<pdf::MenuItem>& items, int page, CJXQ_PointF) {
             told += items.empty() ? "empty" : "menu " + std::to_string(page);
             return 0;
           },
       .on_media = [&](int, int, std::string_view subtype) { told += std::string(subtype) + " "; }});
  FormFillEnvironment& form = editors::FormOf(document);
  const pdf::PageLoad page(document.GetPage(0));
  // Creates the view, which the lookup two lines below relies on: with create false it is
  // dereferenced without a check.
  ASSERT_TRUE(form.EnsurePageView(*document.GetPage(0), /*create=*/true));
  auto& sdk = dynamic_cast<CPDFDoc_Environment&>(*form.ShareEnvironment()).EnvGetSDKDocument();
  CPDFSDK_ViewPage& view = *sdk.FormFillEnvGetPageView(page->GetSdkKey(), /*create=*/false);

  const CJXQ_PointF at = {20, 20};
  view.OnMouseMove(at, 0);
  view.OnLButtonDown(at, 0);
  view.OnLButtonUp(at, 0);
  // Sends what a keyboard does for Ctrl and a letter: the key, then its control character. 'V' -
  // 'A' + 1 is 22, 'A' gives 1 and 'C' gives 3.
  const auto press_with_ctrl = [&](char key) {
    view.OnKeyDown(key, pdf::kCtrlKey);
    view.OnChar(static_cast<char32_t>(key - 'A' + 1), pdf::kCtrlKey);
  };
  // Pasting gives 15 and the typed 0 makes it 150. Selecting all and copying then puts 150 on the
  // clipboard in place of the 15.
  press_with_ctrl('V');
  view.OnChar(U'0', 0);
  press_with_ctrl('A');
  press_with_ctrl('C');
  EXPECT_EQ(clipboard, u"150");
  // The right click has to come while the field still has the focus, before KillFocusAnnot.
  view.OnRButtonDown(at, 0);
  view.OnRButtonUp(at, 0);
  // Leaving the field commits 150, which starts the calculation: 2 * 150 is 300.
  sdk.KillFocusAnnot();
  EXPECT_EQ(sdk.FormFillGetOrCreateInterForm().GetInterForm().GetFieldByName(u"twice")->FormFieldGetValue(),
            u"300");
  // The movie is told before the mouse first moves, then come the cursors, and the menu opens on
  // page 0 with items in it, as "empty" would not match.
  EXPECT_THAT(told, testing::MatchesRegex("Movie (cursor )+menu 0.*"));
}

TEST(OfficeHelpers, NotesAreTypedInto) {
  test::PdfBuilder pdf;
  pdf.AddPage("", "/Annots[<</Subtype/FreeText/Rect[10 10 110 40]/DA(/Helv 9 Tf 0 g)/Contents(Tea)>>]");
  editors::OfficeHelpers helpers;
  test::WrappedDocument document(pdf.Build(), helpers);
  FormFillEnvironment& form = editors::FormOf(document);
  const pdf::PageLoad page(document.GetPage(0));
  ASSERT_TRUE(form.EnsurePageView(*document.GetPage(0), /*create=*/true));
  auto& sdk = dynamic_cast<CPDFDoc_Environment&>(*form.ShareEnvironment()).EnvGetSDKDocument();
  CPDFSDK_ViewPage& view = *sdk.FormFillEnvGetPageView(page->GetSdkKey(), /*create=*/false);
  // The point is in the note's first line, right of its short text, so the caret lands behind the
  // last letter and the s is appended.
  view.OnLButtonDown({50, 35}, 0);
  view.OnLButtonUp({50, 35}, 0);
  view.OnChar(U's', 0);
  // The text is written to the note's dictionary when it loses the focus.
  sdk.KillFocusAnnot();
  EXPECT_EQ(page->GetAnnot(0).GetDict()->GetUnicodeTextFor("Contents"), u"Teas");
}

TEST(FormFillEnvironment, AnswersFromTheDocumentAndTheCallbacks) {
  editors::OfficeHelpers helpers;
  test::WrappedDocument document(TwoPages(), helpers);
  FormFillEnvironment& form = editors::FormOf(document);
  // Held to the end of the test, since host is reached through it.
  const std::shared_ptr<pdf::FormEnvironment> environment = form.ShareEnvironment();
  pdf::FormHost& host = environment->GetHost();
  // With no start_timer callback the result is an empty optional and not an id.
  EXPECT_FALSE(host.SetTimer(10, [] {})) << "nobody keeps time";
  EXPECT_EQ(host.GetShownPage(1), nullptr) << "not loaded";
  EXPECT_GT(host.GetLocalTime().year, 2000);

  // From here on page 1 is loaded, so the same question that gave null above now has an answer.
  const pdf::PageLoad page(document.GetPage(1));
  IJXQ_Page* const shown = host.GetShownPage(1);
  ASSERT_NE(shown, nullptr);
  EXPECT_TRUE(form.EnsurePageView(*document.GetPage(1), /*create=*/true));
  int repainted = -1, ticks = 0;
  document.SetHostCallbacks({.on_area_changed = [&](int index, const CJXQ_FloatRect&) { repainted = index; },
                             .start_timer =
                                 [&](int, const std::function<void()>& on_tick) {
                                   // Frees the callbacks while one of them is running. It must
                                   // still be able to finish: its tick is counted below and its 7
                                   // reaches the caller.
                                   document.FreeHostCallbacks();  // as an application that is closing
                                   on_tick();
                                   return std::optional(7);
                                 }});
  host.RepaintRect(*shown, {0, 1, 0, 1});
  EXPECT_EQ(repainted, 1);
  EXPECT_EQ(host.SetTimer(10, [&] { ++ticks; }), 7);
  EXPECT_EQ(ticks, 1);
  // The callbacks have been freed by now, and access that nobody grants is refused.
  EXPECT_FALSE(host.Permits(pdf::OutsideAccess::Upload, u"http://example.org"));

  EXPECT_EQ(host.GetViewZoom(), 1) << "nobody tells";
  std::string calls;
  document.SetHostCallbacks(
      {.on_content_changed = [&](int index) { calls += "changed " + std::to_string(index) + ";"; },
       .go_to_destination = [&](int index, pdf::ZoomMode,
                                std::span<const float>) { calls += "go to " + std::to_string(index) + ";"; },
       .get_zoom = [] { return 2.0f; }});
  // Each call reaches its own callback with the page's index, and the string shows that they came
  // in this order.
  host.GoToPage(1);
  host.HostPageModified(0);
  EXPECT_EQ(calls, "go to 1;changed 0;");
  EXPECT_EQ(host.GetViewZoom(), 2);
}

TEST(FormFillEnvironment, TimersEndWithTheDocument) {
  editors::OfficeHelpers helpers;
  test::WrappedDocument document(TwoPages(), helpers);
  std::set<int> running;
  // The interval serves as the timer's id, so the set holds 100 and 200 while both run.
  document.SetHostCallbacks({.start_timer =
                                 [&](int milliseconds, const std::function<void()>&) {
                                   return running.insert(milliseconds), std::optional(milliseconds);
                                 },
                             .stop_timer = [&](int id) { running.erase(id); }});
  pdf::FormHost& host = editors::FormOf(document).ShareEnvironment()->GetHost();
  for (const int milliseconds : {100, 200}) host.SetTimer(milliseconds, [] {});
  EXPECT_EQ(running.size(), 2u);
  // The test never stops a timer itself, so only closing can empty the set.
  document.Close();
  EXPECT_TRUE(running.empty());
}

// Their undo items would end with them.
TEST(FormFillEnvironment, PagesStayLoadedWhileTheirChangesCanBeUndone) {
  editors::OfficeHelpers helpers;
  test::WrappedDocument document(TwoPages(), helpers);
  host::UndoStack undo;
  FormFillEnvironment& form = editors::FormOf(document);
  form.SetUndoRecorder(&undo);
  auto& environment = dynamic_cast<CPDFDoc_Environment&>(*form.ShareEnvironment());
  CPDFSDK_FormFillDoc& sdk = environment.EnvGetSDKDocument();
  {
    // The block ends this load before the undo, so that from then on nothing in the test keeps the
    // page loaded.
    const pdf::PageLoad page(document.GetPage(0));
    sdk.SetEditMode(pdf::EditMode::Content);
    FormFillEnvGetEditManager(environment);
    CPDFSDK_ViewPage& view = *sdk.FormFillEnvGetPageView(page->GetSdkKey(), /*create=*/true);
    // The text starts at (20, 150), so the click puts the caret into it.
    view.OnLButtonDown({30, 153}, 0);
    view.OnLButtonUp({30, 153}, 0);
    view.OnChar(U'Z', 0);
    // Ends the typing while the page is still loaded by this block.
    sdk.EndEditing();
  }
  // Undo has something to do only if the page outlived the block, kept by the change itself.
  EXPECT_TRUE(undo.Undo());
}

TEST(FormFillEnvironment, SharesMoreThanTextWithOtherPrograms) {
  editors::OfficeHelpers helpers;
  test::WrappedDocument document(TwoPages(), helpers);
  const std::shared_ptr<pdf::FormEnvironment> environment = editors::FormOf(document).ShareEnvironment();
  pdf::FormHost& host = environment->GetHost();
  const std::map<std::string, std::string> copied = {{"HTML Format", "<b>Tea</b>"}, {"PNG", "pixels"}};
  std::u16string text;
  std::map<std::string, std::string> formats;
  // An application that takes plain text alone still gets it; the other formats are dropped and
  // the call succeeds.
  document.SetHostCallbacks(
      {.set_clipboard_text = [&](std::u16string_view given) { return text = given, true; }});
  EXPECT_TRUE(host.SetClipboardData(u"Tea", copied));
  EXPECT_EQ(text, u"Tea");

  // With set_clipboard_data the formats arrive as a whole and can be asked for by name.
  document.SetHostCallbacks(
      {.get_clipboard_format = [&](std::string_view name) { return formats[std::string(name)]; },
       .set_clipboard_data =
           [&](std::u16string_view, const std::map<std::string, std::string>& given) {
             return formats = given, true;
           }});
  EXPECT_TRUE(host.SetClipboardData(u"Tea", copied));
  EXPECT_EQ(host.GetClipboardFormat("PNG"), "pixels");
}

TEST(FormFillEnvironment, RepaintsAndTurnsThePagesThatAFormLaysOut) {
  // Gives the document an XFA application of its own, in which the test can put a fake engine.
  struct Helpers : editors::OfficeHelpers {
    CPDFXFA_App& GetXfaApp() override { return app; }
    CPDFXFA_App app;
  } helpers;
  auto made = std::make_unique<test::FakeXfaEngine>();
  // Taken before the move: the unique_ptr changes hands, but the engine stays where it is.
  const test::FakeXfaEngine& engine = *made;
  helpers.app.SetXFAEngine(std::move(made));
  test::PdfBuilder pdf;
  // The file itself has one page. The count of 3 below comes from the form, which lays out its own
  // pages when NeedsRendering is set.
  pdf.AddPage("");
  pdf.AddToCatalog("/AcroForm<</XFA[]>>/NeedsRendering true");
  test::WrappedDocument document(pdf.Build(), helpers);
  ASSERT_EQ(document.GetPageCount(), 3);

  std::vector<int> repainted;
  document.SetHostCallbacks(
      {.on_area_changed = [&](int index, const CJXQ_FloatRect&) { repainted.push_back(index); }});
  test::FakeXfaForm& form = *engine.last_form;
  // The form knows its pages as objects, the application by index; the third one has to arrive as
  // 2.
  form.provider.RepaintViewRect(*form.pages[2], {10, 20, 30, 40});
  EXPECT_THAT(repainted, testing::ElementsAre(2));

  int shown = 1;
  document.SetHostCallbacks(
      {.set_current_page = [&](int index) { shown = index; }, .get_current_page = [&] { return shown; }});
  // The form reads the current page, 1, through one callback and sends 1 + 1 through the other.
  form.provider.GoToPage(form.provider.GetCurrentPageIndex() + 1);
  EXPECT_EQ(shown, 2);
}

}  // namespace
