// What an application keeps of a document in queues of its own: undo items and the ticks of timers. Some are
// called after the document has closed, which may happen while a message is shown.

#include <gtest/gtest.h>

#include <optional>

#include "editors/documents/office_helpers.h"
#include "editors/free_text/free_text_handler.h"
#include "editors/manager/edit_manager.h"
#include "editors/page_objects/page_object_editor.h"
#include "editors/section/controller/controller_holder.h"
#include "pdf/api/page_wrapper.h"
#include "pdf/form/handlers/handler_registry.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"
#include "scripting/forms/form_scripts.h"
#include "testing/pdf_builder.h"
#include "testing/wrapped_document.h"

namespace {

using pdf::EditMode;

// Plays both the form's host and its undo recorder, and keeps what it is given in vectors that are
// never cleared. As it lives outside the document, the tests can call items and ticks whose
// document is gone.
class Application final : public pdf::FormHost, public pdf::UndoRecorder {
 public:
  // Runs the item once before storing it, so that CallAll finds it in the done state and tries
  // Undo first.
  bool Record(std::unique_ptr<IJXQPDF_EditUndoRedo> item) override {
    item->Redo();
    items.push_back(std::move(item));
    return true;
  }
  pdf::UndoRecorder* GetUndoRecorder() override { return this; }
  // The id is the count after the push, so the first timer gets 1 and the second 2.
  std::optional<int> SetTimer(int, std::function<void()> on_tick) override {
    ticks.push_back(std::move(on_tick));
    return static_cast<int>(ticks.size());
  }
  int Alert(std::u16string_view, std::u16string_view, pdf::MessageButtons, pdf::MessageIcon) override {
    // The exchange empties on_alert before the call, so a second alert, even one shown while the
    // first still closes the document, does nothing.
    if (const auto act = std::exchange(on_alert, {})) act();
    return 0;
  }
  IJXQ_Page* GetCurrentPage() override { return current_page; }
  std::unique_ptr<pdf::ScriptRuntime> MakeScriptRuntime(pdf::FormEnvironment& environment) override {
    return scripting::MakeFormScripts(environment);
  }

  // Returns how many items had something left to do.
  int CallAll() {
    // Goes through a copy, because a tick that starts a timer pushes onto ticks and would
    // invalidate the loop's iterators.
    for (const std::function<void()>& on_tick : std::vector(ticks)) on_tick();
    int done = 0;
    std::set<int> pages;
    // An index with the size read anew each time holds up even if a call records another item and
    // the vector moves its storage.
    for (size_t i = 0; i < items.size(); ++i) {
      items[i]->CollectPageIndices(pages);
      // Redo is tried only when Undo returned false, so an item adds at most 1 to the count.
      done += items[i]->Undo() || items[i]->Redo();
    }
    return done;
  }

  std::vector<std::unique_ptr<IJXQPDF_EditUndoRedo>> items;
  std::vector<std::function<void()>> ticks;
  std::function<void()> on_alert;
  IJXQ_Page* current_page = nullptr;
};

// Makes the application itself the form's host, in place of the host callbacks of the document.
// The document only refers to these helpers, so they are declared before it and outlive it.
struct Helpers : editors::OfficeHelpers {
  std::unique_ptr<pdf::FormFillHolder> MakeFormFillHolder(CVQZ_PDFDocument& document) override {
    return std::make_unique<pdf::FormFilling>(document, application);
  }
  Application application;
};

// With a field that has this action.
std::string Letter(const std::string& action) {
  test::PdfBuilder pdf;
  const std::string font =
      pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>");
  // The action's key goes straight in front of the script's dictionary: "K" gives
  // /AA<</K<</S/JavaScript … The script shows an alert first, and that is where the test closes
  // the document; the assignment to event.target then runs without one.
  const std::string field =
      pdf.Add("<</Subtype/Widget/FT/Tx/F 4/DA(/Helv 9 Tf 0 g)/Rect[10 10 110 30]/T(name)/AA<</" + action +
              "<</S/JavaScript/JS(app.alert\\('?'\\); event.target.value = 'x')>>>>>>");
  pdf.AddPage("BT /F 12 Tf 20 150 Td (Harbour) Tj ET",
              "/Resources<</Font<</F " + font + ">>>>/Annots[" + field + "]");
  // CO is the form's calculation order. A "C" action is run for fields listed there, so the field
  // has to be in it.
  pdf.AddToCatalog("/AcroForm<</Fields[" + field + "]/CO[" + field + "]>>");
  return pdf.Build();
}

void ClickAndType(CPDFSDK_ViewPage& view, CJXQ_PointF at) {
  view.OnMouseMove(at, 0);
  view.OnLButtonDown(at, 0);
  view.OnLButtonUp(at, 0);
  view.OnChar(U'a', 0);
}

// Makes a change with each editor in turn, so that undo items and ticks of different kinds wait in
// the application when the document closes.
void UseAllEditors(CPDFDoc_Environment& environment, CPDFSDK_ViewPage& view) {
  CPDFSDK_FormFillDoc& sdk = environment.EnvGetSDKDocument();
  // The word starts at (20, 150), so (40, 153) lies on its letters. (40, 90) is below the word and
  // above the field, whose top is at 30.
  constexpr CJXQ_PointF kOnText{40, 153}, kOnPaper{40, 90};
  environment.GetAnnotHandlerMgr().RegisterHandler(
      std::make_unique<CJXQPDF_FreeTextAnnotHandler>(environment));
  sdk.SetEditTool(1);
  ClickAndType(view, kOnPaper);
  sdk.SetEditTool(0);

  // Moving the unique_ptr hands over the holder without moving the object, so the reference to its
  // control taken before can be used after.
  auto holder = std::make_unique<SectionEditCtrlHolder>(environment);
  CJXQPDF_PageSectionEditCtrl& texts = holder->GetOrCreateCtrl();
  environment.SetPageEditor(pdf::PageEditorKind::Sections, std::move(holder));
  sdk.SetEditMode(EditMode::Sections);
  texts.CreateAndFocusSectionAt(&view, kOnPaper);
  texts.OnChar(&view, U'a', 0);

  sdk.SetEditMode(EditMode::PageObjects);
  pdf::PageObjectEditor::Of(environment).GetObjects(view);
  ClickAndType(view, kOnText);

  sdk.SetEditMode(EditMode::Content);
  FormFillEnvGetEditManager(environment).OpenPage(view);
  ClickAndType(view, kOnText);
  // Back to the mode in which the test's next clicks are meant for the form field.
  sdk.SetEditMode(EditMode::Annotations);
}

TEST(Closing, EndsWhatTheApplicationKeeps) {
  // When the field gets the focus, while it is typed into, and when it is left. "None" is no such action: the
  // document closes at the end.
  for (const char* const action : {"Fo", "K", "V", "C", "F", "Bl", "None"}) {
    SCOPED_TRACE(action);
    Helpers helpers;
    Application& application = helpers.application;
    // An optional, so that the alert can destroy the document in the middle of a step.
    std::optional<test::WrappedDocument> document(std::in_place, Letter(action), helpers);
    document->PinPage(document->GetPage(0));
    // The shared pointer is a temporary, so this reference keeps nothing alive. Holding on to the
    // pointer would prolong the environment's life and spoil the test.
    auto& environment = dynamic_cast<CPDFDoc_Environment&>(*document->ShareFormFillEnvironment());
    application.current_page = document->GetPage(0)->GetSdkKey();
    CPDFSDK_ViewPage& view = *environment.EnvGetSDKDocument().GetPageViewIfAny(application.current_page);
    UseAllEditors(environment, view);
    // Without items and ticks to call, the check at the end would pass for nothing.
    EXPECT_GE(application.items.size(), 5u);
    EXPECT_GE(application.ticks.size(), 1u);

    // Clears the page pointer first, as it leads into the document. The items and ticks are then
    // called at once, while the calls that led to the alert are still on the stack.
    const auto close = [&] {
      application.current_page = nullptr;
      document.reset();
      application.CallAll();
    };
    application.on_alert = close;
    constexpr CJXQ_PointF kOnField{20, 20};
    // Press and release put the focus into the field, the letter goes through its keystroke
    // action, and leaving it commits the value, which sets off the remaining actions.
    const std::function<void()> steps[] = {
        [&] { view.OnLButtonDown(kOnField, 0); }, [&] { view.OnLButtonUp(kOnField, 0); },
        [&] { view.OnChar(U'a', 0); }, [&] { environment.EnvGetSDKDocument().KillFocusAnnot(); }};
    for (const auto& step : steps) {
      // Once a step has closed the document, view and environment refer to destroyed objects, so
      // the remaining steps must be left out.
      if (document) step();
    }
    // Also proves that each action did run: had its script shown no alert, the document would
    // still be there.
    EXPECT_EQ(document.has_value(), std::string_view(action) == "None");
    if (document) close();
    // Every tick and item is called once more, now with no document call on the stack. Zero means
    // that no item claims to have undone or redone something.
    EXPECT_EQ(application.CallAll(), 0);
  }
}

TEST(Closing, MayHappenInACallbackOfAField) {
  editors::OfficeHelpers helpers;
  std::optional<test::WrappedDocument> document(std::in_place, Letter("Bl"), helpers);
  document->SetHostCallbacks({.on_field_value_changed = [&](int, int) { document.reset(); }});
  document->PinPage(document->GetPage(0));
  auto& environment = dynamic_cast<CPDFDoc_Environment&>(*document->ShareFormFillEnvironment());
  CPDFSDK_FormFillDoc& sdk = environment.EnvGetSDKDocument();
  ClickAndType(*sdk.GetPageViewIfAny(document->GetPage(0)->GetSdkKey()), {20, 20});
  // Leaving the field commits the typed letter and reports the new value, so the document is
  // destroyed inside this call. Nothing may use sdk afterwards.
  sdk.KillFocusAnnot();
  EXPECT_FALSE(document);
}

TEST(Closing, MayHappenInEachCallbackWhileAFieldIsFilledIn) {
  // A text field with a date format, a combo box (131072 is 1 << 17, the flag that tells it from a
  // list box) and a list box.
  for (const std::string kind : {"/FT/Tx/AA<</F<</S/JavaScript/JS(AFDate_FormatEx\\(\"yyyy\"\\))>>>>",
                                 "/FT/Ch/Ff 131072/Opt[(ash)(elm)]", "/FT/Ch/Opt[(ash)(elm)]"}) {
    SCOPED_TRACE(kind);
    test::PdfBuilder pdf;
    const std::string field =
        pdf.Add("<</Subtype/Widget/F 4/DA(/Helv 9 Tf)/T(name)/Rect[10 300 110 320]" + kind + ">>");
    pdf.AddPage("", "/MediaBox[0 0 400 400]/Annots[" + field + "]");
    pdf.AddToCatalog("/AcroForm<</Fields[" + field + "]>>");
    const std::string file = pdf.Build();
    int most_calls = 0;
    // The run with 0 only counts, as calls starts at 1 when compared. If it counts 25, the runs 1
    // to 25 follow, each closing the document one callback later than the one before.
    for (int last = 0; last <= most_calls; ++last) {  // the call in which the document closes; at first none
      int calls = 0;
      editors::OfficeHelpers helpers;
      test::WrappedDocument document(file, helpers);
      // The copies of this lambda refer to the same counter, so the four callbacks are numbered in
      // the order in which they come. Counting goes on after closing, but equality with last
      // happens once.
      const auto call = [&](auto&&...) {
        if (++calls == last) document.Close();
      };
      document.SetHostCallbacks({.on_area_changed = call,
                                 .on_field_value_changed = call,
                                 .set_cursor = call,
                                 .on_caret_moved = call});
      document.PinPage(document.GetPage(0));
      auto& environment = dynamic_cast<CPDFDoc_Environment&>(*document.ShareFormFillEnvironment());
      CPDFSDK_FormFillDoc& sdk = environment.EnvGetSDKDocument();
      CPDFSDK_ViewPage& view = *sdk.GetPageViewIfAny(document.GetPage(0)->GetSdkKey());
      // The field reaches from x = 10 to 110, so 106 is close to its right edge.
      constexpr CJXQ_PointF kOnField{20, 310}, kOnButton{106, 310};  // that opens a list or a calendar
      const std::function<void()> steps[] = {
          [&] { view.OnMouseMove(kOnField, 0); },    [&] { view.OnLButtonDown(kOnField, 0); },
          [&] { view.OnLButtonUp(kOnField, 0); },    [&] { view.OnChar(U'e', 0); },
          [&] { view.OnLButtonDown(kOnButton, 0); }, [&] { view.OnLButtonUp(kOnButton, 0); },
          [&] { view.OnLButtonDown(kOnButton, 0); }, [&] { sdk.KillFocusAnnot(); }};
      for (const auto& step : steps) {
        if (document.IsOpen()) step();
      }
      // A run may take another path and make more calls than the first; the limit then grows with
      // it.
      most_calls = std::max(most_calls, calls);
    }
    // Guards against a loop that ends early because the callbacks are hardly called.
    EXPECT_GT(most_calls, 20);
  }
}

// An application takes its undo stack back when it ends, whoever has closed the document.
TEST(Closing, LeavesAFormWithoutDocument) {
  editors::OfficeHelpers helpers;
  test::WrappedDocument document(Letter("None"), helpers);
  editors::FormOf(document).SetUndoRecorder(nullptr);
  document.Close();
  // The form object outlives the environment, so this second call finds none to pass the recorder
  // to and must simply return.
  editors::FormOf(document).SetUndoRecorder(nullptr);
  EXPECT_FALSE(document.ShareFormFillEnvironment());
}

}  // namespace
