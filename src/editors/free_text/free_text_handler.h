/*
 * Forwards the calls of the annotation handler interface to one controller that serves all pages
 * of the document. Calls that concern a page hand over its view, and the rest act on whatever note
 * the controller has in focus. An annotation enters through OnCreate or OnLoad and leaves through
 * OnRelease; in between, events reach the notes by way of the controller. Most functions are a
 * single call, and those that need a condition or an out-parameter are in the source file.
 */
#pragma once

// Lets annotations with text be typed, moved and made on the page views of a document.
//
//   environment.GetAnnotHandlerMgr().RegisterHandler(std::make_unique<CJXQPDF_FreeTextAnnotHandler>(environment));

#include "editors/free_text/free_text_controller.h"
#include "pdf/form/handlers/markup_handlers.h"

// The controller is a member, so focus and open editors are shared by all that go through the same
// handler. A second handler for the same document would have a focus of its own.
class CJXQPDF_FreeTextAnnotHandler final : public CPDFSDK_AnnotBaseHandler {
 public:
  using View = CPDFSDK_ViewPage;
  using Annot = CPDFSDK_Annot;
  using Flags = pdf::EventFlags;

  // "FreeText" is also the type that IsOnNote() compares with, so the two have to stay the same.
  explicit CJXQPDF_FreeTextAnnotHandler(CPDFDoc_Environment& environment)
      : CPDFSDK_AnnotBaseHandler("FreeText", "FreeTextHandler"), controller_(environment) {}

  // The reference is good only while the handler lives.
  CJXQPDF_FreetextEditCtrl& GetController() { return controller_; }

  // Nothing is turned away here. Hidden, read-only and locked notes are refused later, when
  // IsOnNote() checks their flags.
  bool CanAnswer(Annot&) override { return true; }
  // A new annotation gets the same fill-in marker as one that was loaded.
  void OnCreate(Annot& annot) override { OnLoad(annot); }
  void OnLoad(Annot& annot) override;
  // Editors keep a plain pointer to their annotation, so the controller has to hear of it before
  // the annotation is gone.
  void OnRelease(Annot& annot) override { controller_.ForgetAnnot(annot); }

  CJXQ_FloatRect GetViewBBox(View& view, Annot& annot) override;
  bool HitTest(View& view, Annot& annot, CJXQ_PointF point) override;
  void OnDraw(View& view, Annot* annot, CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix,
              const CJXQPDF_RenderOptions* options) override;

  bool OnPointer(View& view, Annot* annot, const pdf::PointerEvent& event) override;

  // ---- The keyboard ----
  bool OnChar(View& view, Annot*, char32_t character, Flags flags) override {
    // The annotation is ignored for all keyboard input: the controller learns only the view and
    // finds the note by itself.
    return controller_.OnChar(&view, character, flags);
  }
  bool OnKeyDown(View& view, Annot*, int key, Flags flags) override {
    return controller_.OnKeyDown(&view, key, flags, {});
  }
  bool OnInsertText(View& view, Annot*, std::u16string_view text, int caret) override {
    // Text that comes this way is marked as still being composed, unlike the single characters of
    // OnChar.
    return controller_.OnTextInput(&view, text, /*composing=*/true, caret);
  }

  // ---- Focus ----
  bool OnSetFocus(Annot&, Flags) override { return true; }
  bool OnKillFocus(Annot& annot, Flags flags) override;

  // ---- The text that is being edited ----
  bool IsEditing(View& view, Annot*) override { return controller_.HasModifiedSections(&view); }
  bool GetCaretRect(View& view, Annot&, CJXQ_FloatRect& rect) override;
  bool GetSelectionRect(View& view, Annot*, std::vector<CJXQ_PointF>& points) override;
  void SetSelection(Annot& annot, int start, int end) override {
    // No view is passed in, so it is taken from the annotation's page.
    controller_.SetSelection(&annot.GetPageView(), start, end);
  }

  void EndPageEditing(View& view, bool flag) override;
  // Commits the modified notes one by one instead of the page as a whole, and returns true
  // whatever the single commits say.
  bool RefreshPageEditors(View& view) override;
  bool KillEditorFocus(View&) override { return controller_.KillFocus(); }
  bool RebuildPageEditors(View& view) override { return controller_.ReleasePage(&view); }
  bool CreateAnnotAtPoint(View& view, CJXQ_PointF point) override {
    return controller_.CreateAndFocusSectionAt(&view, point);
  }
  void ReleaseAnnotEditor(Annot& annot) override;
  bool GetEditorRect(View& view, Annot& annot, CJXQ_FloatRect& rect) override;
  bool GetRichText(View& view, Annot& annot, std::u16string& html) override;
  // The same commit as in EndPageEditing, except that the caller gets its result.
  bool FinishEditing(View& view, Annot*) override { return controller_.CommitPage(&view, {}); }
  int GetCharIndexAtPoint(View& view, Annot&, const CJXQ_FloatRect& area) override {
    // Only the centre counts: an area from 10 to 20 across and 30 to 40 upwards asks for the
    // character at (15, 35).
    return controller_.GetCharIndexAtPoint(&view, area.Center());
  }
  std::u16string GetTextInRange(View& view, Annot&, int start, int end) override {
    // The ends may come in either order; 7 and 3 ask for the same text as 3 and 7.
    return controller_.GetRangeText(&view, std::min(start, end), std::max(start, end));
  }
  CJXQ_FloatRect GetCharRect(View& view, Annot&, int index) override {
    return controller_.GetCharRect(&view, index);
  }
  bool RefreshAnnotEditor(View&, Annot& annot) override { return controller_.ShowEntries(annot); }
  int GetEditState(View&) override { return controller_.GetEditState(); }
  bool GetCaretPos(View& view, Annot&, int& index) override;
  bool SetCaretPos(View&, Annot&, int index) override { return controller_.SetCaretIndex(index); }
  bool GetTextLength(View&, Annot&, int& length) override {
    // The length is that of the note in focus, even if another annotation is passed.
    length = controller_.GetFocusWordCount();
    return true;
  }
  std::vector<CJXQ_FloatRect> GetRangeRects(Annot&, int) override { return controller_.GetSelectionRects(); }
  std::vector<CJXQ_FloatRect> GetSelectionRects(Annot&) override { return controller_.GetTextRects(); }
  void CommitAllEditors() override { controller_.PurgeEmptySections(); }
  // The format is a command here and is only read; FreeTextQueryB fills one in as its answer.
  bool FreeTextQueryA(View&, Annot* annot, const CJXQPDF_SectionTextFormat& format) override {
    return controller_.ApplyTextCommand(format, annot);
  }
  bool FreeTextQueryB(View&, Annot*, CJXQPDF_SectionTextFormat& format) override {
    return controller_.GetTextFormat(format);
  }
  bool FreeTextAnnotOpA(View& view, Annot& annot) override {
    return controller_.FocusAnnotSection(&view, &annot);
  }
  // Both numbers are results: they receive the selection that the controller has.
  bool SetTextSelection(Annot& annot, int& start, int& end) override;
  bool InvalidateEditors(View&, Annot*, const CJXQ_FloatRect& box) override {
    return controller_.SetFocusRect(box);
  }
  bool DeleteSelectedAnnots(View& view, std::vector<Annot*>& annots) override {
    return controller_.DeleteNotes(view, annots);
  }

 private:
  CJXQPDF_FreetextEditCtrl controller_;
};
