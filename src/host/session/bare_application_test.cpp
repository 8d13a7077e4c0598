/*
 * Drives the form and content editors of a PDF page through a host that offers nothing, to show
 * that they work without its help. The fixture builds a small document with two fields, a note,
 * two lines of text and a shape, opens its page in a view and sends mouse and key events straight
 * to that view. What was edited reaches the document in steps: focus or editing has to end first,
 * and for page content WriteEditedPages has to run before the page is read again.
 */
#include <gtest/gtest.h>

#include "editors/free_text/free_text_handler.h"
#include "editors/manager/edit_manager.h"
#include "editors/page_objects/page_object_editor.h"
#include "graphics/device/render_device.h"
#include "host/session/text_tool.h"
#include "pdf/form/controls/keys.h"
#include "pdf/form/handlers/handler_registry.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/model/interactive_form.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/form_fill.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"
#include "testing/growing_text.h"
#include "testing/pdf_builder.h"
#include "testing/test_document.h"

namespace {

// It has no clipboard, menus, timers or list of changes, and does not tell which page it shows.
class BareApplication : public testing::Test {
 protected:
  static std::string Form() {
    test::PdfBuilder pdf;
    const std::string font =
        pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>");
    const std::string name =
        pdf.Add("<</Subtype/Widget/T(name)/FT/Tx/V(Ada)/F 4/DA(/F 12 Tf)/Rect[20 560 180 580]>>");
    // The flags 393216 are 131072 + 262144, which the PDF standard uses for a combo box that also
    // takes typed text.
    const std::string tree = pdf.Add(
        "<</Subtype/Widget/T(tree)/FT/Ch/Ff 393216/Opt[(ash)(beech)]/F 4/DA(/F 12 Tf)/Rect[20 530 180 "
        "550]>>");
    pdf.AddPage(std::string(test::kTwoLines) + " 1 0 0 rg 50 300 80 60 re f",
                "/MediaBox[0 0 400 600]/Resources<</Font<</F " + font + ">>>>/Annots[" + name + " " + tree +
                    "<</Subtype/FreeText/Rect[50 400 150 440]/DA(/F 10 Tf 0 g)/Contents(Note)>>]");
    pdf.AddToCatalog("/AcroForm<</Fields[" + name + " " + tree + "]/DR<</Font<</F " + font + ">>>>>>");
    return pdf.Build();
  }

  BareApplication() {
    environment_->GetAnnotHandlerMgr().RegisterHandler(
        std::make_unique<CJXQPDF_FreeTextAnnotHandler>(*environment_));
    pdf::PageObjectEditor::Of(*environment_);
    FormFillEnvGetEditManager(*environment_);
    page_.Load(&*document_, document_->GetPage(0));
    page_.ParseContent();
    view_ = editing_.FormFillEnvGetPageView(&page_, /*create=*/true);
  }
  ~BareApplication() override { FormFillExit(environment_); }

  void Click(CJXQ_PointF at) {
    view_->OnMouseMove(at, 0);
    view_->OnLButtonDown(at, 0);
    view_->OnLButtonUp(at, 0);
  }
  void PressWithCtrl(char key) {
    view_->OnKeyDown(key, pdf::kCtrlKey);
    // Ctrl with a letter gives its place in the alphabet as the character: A gives 1 and X gives
    // 24.
    view_->OnChar(static_cast<char32_t>(key - 'A' + 1), pdf::kCtrlKey);
  }
  std::u16string Name() {
    return editing_.FormFillGetOrCreateInterForm()
        .GetInterForm()
        .GetFieldByName(u"name")
        ->FormFieldGetValue();
  }

  // The environment is built from the document and the host, so both are declared before it and
  // are destroyed after it.
  const test::TestDocument document_{Form()};
  CJXQPDF_Page page_;
  pdf::FormHost nobody_;
  const std::shared_ptr<CPDFDoc_Environment> environment_ =
      std::make_shared<CPDFDoc_Environment>(*document_, nullptr, nobody_);
  CPDFSDK_FormFillDoc& editing_ = environment_->EnvGetSDKDocument();
  CPDFSDK_ViewPage* view_ = nullptr;
};

TEST_F(BareApplication, KeepsWhatIsTypedAndWhatCannotBeCut) {
  Click({60, 570});
  PressWithCtrl('A');
  PressWithCtrl('X');
  // Nothing was cut, as there is no clipboard to take it. End drops the selection, so that the m
  // is added to "Ada" instead of replacing it.
  view_->OnKeyDown(pdf::key::kEnd, 0);
  view_->OnChar('m', 0);
  editing_.KillFocusAnnot();
  EXPECT_EQ(Name(), u"Adam");

  editing_.SetEditMode(pdf::EditMode::Content);
  Click({51, 503});
  view_->OnChar('Z', 0);
  editing_.EndEditing();
  EXPECT_TRUE(FormFillEnvGetEditManager(*environment_).WriteEditedPages());
  EXPECT_TRUE(test::ReopenedPage(*document_).Text().starts_with(u"ZOver"));
}

TEST_F(BareApplication, SurvivesWhateverItsUserTries) {
  host::TextTool text_tool(*environment_);
  using enum pdf::EditMode;
  // Seven modes at six places give 42 rounds on one page, where a round meets what the ones before
  // it left. The places are the two fields, the text, the note, the red shape and an empty spot.
  // Nothing is expected of the single rounds, but the pages must still be writable at the end.
  for (const pdf::EditMode mode :
       {Annotations, Sections, PageObjects, Boxes, PathObjects, ShadingObjects, Content}) {
    SCOPED_TRACE(static_cast<int>(mode));
    for (const CJXQ_PointF at :
         {CJXQ_PointF{60, 570}, {175, 540}, {60, 503}, {70, 432}, {90, 330}, {300, 100}}) {
      editing_.SetEditMode(mode);
      if (mode == Sections) text_tool.Click(*view_, at, 0, 2);
      Click(at);
      view_->OnLButtonDblClk(at, 0);
      view_->OnLButtonUp(at, 0);
      view_->OnRButtonDown(at, 0);
      view_->OnRButtonUp(at, 0);
      view_->OnMouseWheel(at, 1, 0);
      view_->OnChar('a', 0);
      for (const char key : {'A', 'C', 'V', 'X', 'Z', 'Y'}) PressWithCtrl(key);
      for (const int key : {pdf::key::kDown, pdf::key::kBackSpace, pdf::key::kDelete, pdf::key::kEscape})
        view_->OnKeyDown(key, 0);
      CJXQ_DIBitmap window;
      window.Create(400, 600, DIB_Rgb32);
      CJXQ_GeDevice device;
      device.Attach(&window);
      // Draws before the edit is ended. The matrix turns the page over, since its heights count
      // from below: a point at 570 goes to row 30.
      FormFillDraw(environment_, device, &page_, nullptr, {0, 0, 400, 600}, {1, 0, 0, -1, 0, 600});
      editing_.KillFocusAnnot();
      editing_.EndEditing();
    }
  }
  EXPECT_TRUE(FormFillEnvGetEditManager(*environment_).WriteEditedPages());
}

}  // namespace
