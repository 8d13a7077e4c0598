/*
 * Passes each question and event of the page views on to the controller and turns its answers into
 * the results and out-parameters of the handler interface. The note in focus is drawn by the
 * controller and others by the base handler, with a note that is just being made on top. What
 * concerns one annotation's text or box goes through OpenAnnotEditor first and fails where that
 * gives no editor. Caret and selection are read from the controller's current state, whichever
 * annotation was passed.
 */
#include "editors/free_text/free_text_handler.h"

#include "editors/clipboard/words_html.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/core/objects/object.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_annotation.h"

using Handler = CJXQPDF_FreeTextAnnotHandler;

namespace {

// Notes that were typed into the blanks of a printed form: their text stands in the middle of its box.
bool IsFillIn(const CJXQPDF_Dictionary& annotation) {
  // Either dictionary may be absent, which counts as no. Only the exact string "1" counts as yes.
  const CJXQPDF_Dictionary* const appearances = annotation.GetDictFor("AP");
  const CJXQPDF_Dictionary* const origin = appearances ? appearances->GetDictFor("MetaData") : nullptr;
  return origin && origin->GetConstStringFor("JXFormIn") == "1";
}

}  // namespace

void Handler::OnLoad(Annot& annot) {
  // The answer is kept on the annotation under a key that other code can get from
  // GetFillInMarkerKey(), without reading the dictionary again.
  if (annot.GetAnnotDict() && IsFillIn(*annot.GetAnnotDict()))
    annot.GetPDFAnnot()->SetPrivateData(GetFillInMarkerKey(), std::make_shared<bool>(true));
}

CJXQ_FloatRect Handler::GetViewBBox(View&, Annot& annot) {
  constexpr float kAround = 2;
  CJXQ_FloatRect box = annot.GetPDFAnnot() ? AnnotGetRectFromDict(*annot.GetPDFAnnot()) : annot.GetRect();
  // The box grows by 2 and then outwards to whole numbers: from 10.4 to 50.2 becomes 8.4 to 52.2,
  // and then 8 to 53.
  box.Inflate(kAround, kAround);
  return CJXQ_FloatRect::FromIntRect(box.GetOuterRect());
}

bool Handler::HitTest(View&, Annot& annot, CJXQ_PointF point) { return controller_.IsOnNote(annot, point); }

void Handler::OnDraw(View& view, Annot* annot, CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix,
                     const CJXQPDF_RenderOptions* options) {
  CJXQPDF_FreetextEdit* const note = controller_.GetFocusNote();
  // The base handler is left out here, or the stored appearance would show beneath the text that
  // is being edited.
  if (note && annot && note->GetAnnot() == annot) {
    controller_.DrawNote(*note, device, matrix);
  } else {
    CPDFSDK_AnnotBaseHandler::OnDraw(view, annot, device, matrix, options);
    if (annot) controller_.DrawFrame(*annot, device, matrix);
  }
  // This stands outside the branches because a note in the making has no annotation yet; annot may
  // be null here.
  controller_.DrawNewNote(view, device, matrix);
}

bool Handler::OnPointer(View& view, Annot* annot, const pdf::PointerEvent& event) {
  const bool is_used = controller_.OnPointer(&view, event);
  // The frame is repainted even if the controller had no use for the event, and the result stays
  // the controller's own.
  if (annot && (event.kind == pdf::PointerKind::Enter || event.kind == pdf::PointerKind::Leave))
    controller_.RepaintFrame(*annot);
  return is_used;
}

bool Handler::OnKillFocus(Annot& annot, Flags) {
  const CJXQPDF_FreetextEdit* const note = controller_.GetFocusNote();
  // KillFocus() is reached only if the focus note belongs to this annotation. In the other cases
  // there is nothing to give up, and the answer is true.
  return !note || note->GetAnnot() != &annot || controller_.KillFocus();
}

bool Handler::GetCaretRect(View& view, Annot&, CJXQ_FloatRect& rect) {
  const std::optional<CJXQ_FloatRect> caret = controller_.GetCaretRect(&view);
  if (caret) rect = *caret;
  return caret.has_value();
}

bool Handler::GetSelectionRect(View& view, Annot*, std::vector<CJXQ_PointF>& points) {
  points = controller_.GetFocusCaretPoints(&view);
  return !points.empty();
}

void Handler::EndPageEditing(View& view, bool) { controller_.CommitPage(&view, {}); }

bool Handler::RefreshPageEditors(View& view) {
  for (CJXQPDF_PageSectionEdit* const note : controller_.GetSections(&view)) {
    // Notes that were not modified are passed over, so their annotations are not written anew.
    if (!note->HasFlag(editors::section_flag::kDeleted | editors::section_flag::kEmpty) && note->IsModified())
      note->CommitToAnnot(view, /*quiet=*/false);
  }
  return true;
}

void Handler::ReleaseAnnotEditor(Annot& annot) {
  // An editor is opened if need be, just so that there is something to carry the deletion.
  if (CJXQPDF_FreetextEdit* const note = controller_.OpenAnnotEditor(annot)) note->MarkDeleted();
}

bool Handler::GetEditorRect(View&, Annot& annot, CJXQ_FloatRect& rect) {
  const CJXQPDF_FreetextEdit* const note = controller_.OpenAnnotEditor(annot);
  if (note) rect = note->GetRect();
  return note != nullptr;
}

bool Handler::GetRichText(View&, Annot& annot, std::u16string& html) {
  CJXQPDF_FreetextEdit* const note = controller_.OpenAnnotEditor(annot);
  if (note) html = editors::GetWordsHtml(note->GetWords(/*selected_only=*/false), controller_.GetFontMap());
  return note != nullptr;
}

bool Handler::SetTextSelection(Annot& annot, int& start, int& end) {
  // The annotation only tells the page. Both ends are results, and they keep their old values if
  // nothing is selected.
  const auto selection = controller_.GetSelection(&annot.GetPageView());
  if (!selection) return false;
  start = selection->first;
  end = selection->last;
  return true;
}

bool Handler::GetCaretPos(View&, Annot&, int& index) {
  const std::optional<int> caret = controller_.GetCaretIndex();
  if (caret) index = *caret;
  return caret.has_value();
}
