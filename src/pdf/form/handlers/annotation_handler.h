#pragma once

// What each kind of annotation does when it is shown, pointed at and typed into. This class itself serves an
// annotation that does nothing.

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/geometry.h"
#include "pdf/annot/annotation_list.h"
#include "pdf/interaction/pointer_event.h"
#include "pdf/sdk/sdk_annotation.h"

class CJXQ_RenderDevice;
struct CJXQPDF_RenderOptions;
struct CJXQPDF_SectionTextFormat;

// Points and rectangles are in page space. Event handlers return whether they have used the event.
class IPDFSDK_AnnotHandler {
 public:
  virtual ~IPDFSDK_AnnotHandler() = default;

  virtual std::string_view GetType() const = 0;  // the subtype that it serves
  virtual std::string_view GetName() const = 0;
  virtual bool CanAnswer(CPDFSDK_Annot&) { return false; }  // else it cannot be pointed at

  // ---- Life. Null: the annotation does not take part. ----
  virtual std::unique_ptr<CPDFSDK_Annot> NewXFAAnnot(IXFA_Widget&, CPDFSDK_ViewPage&) { return nullptr; }
  virtual std::unique_ptr<CPDFSDK_Annot> NewAnnot(const pdf::AnnotPtr& annot, CPDFSDK_ViewPage& view) = 0;
  virtual void OnCreate(CPDFSDK_Annot&) {}   // by the user, just now
  virtual void OnLoad(CPDFSDK_Annot&) {}     // with its page
  virtual void OnRelease(CPDFSDK_Annot&) {}  // forgets what points to it

  // ---- Looks ----
  virtual CJXQ_FloatRect GetViewBBox(CPDFSDK_ViewPage&, CPDFSDK_Annot&) { return {}; }
  virtual bool HitTest(CPDFSDK_ViewPage&, CPDFSDK_Annot&, CJXQ_PointF) { return false; }
  // Free text is also asked to draw without an annotation, for a box that is just being made.
  virtual void OnDraw(CPDFSDK_ViewPage&, CPDFSDK_Annot*, CJXQ_RenderDevice&, const CJXQ_Matrix&,
                      const CJXQPDF_RenderOptions*) {}

  // The handler is told what the mouse does. Free text is also told without an annotation.
  virtual bool OnPointer(CPDFSDK_ViewPage&, CPDFSDK_Annot*, const pdf::PointerEvent&) { return false; }

  // ---- The keyboard ----
  virtual bool OnChar(CPDFSDK_ViewPage&, CPDFSDK_Annot*, char32_t, pdf::EventFlags) { return false; }
  virtual bool OnKeyDown(CPDFSDK_ViewPage&, CPDFSDK_Annot*, int /*key*/, pdf::EventFlags) { return false; }
  virtual bool OnKeyUp(CPDFSDK_ViewPage&, CPDFSDK_Annot*, int /*key*/, pdf::EventFlags) { return false; }
  // Shows what an input method writes until it is done. The caret stands so far from the text's start.
  virtual bool OnInsertText(CPDFSDK_ViewPage&, CPDFSDK_Annot*, std::u16string_view /*text*/, int /*caret*/) {
    return false;
  }

  // ---- Focus. False refuses. ----
  virtual bool OnSetFocus(CPDFSDK_Annot&, pdf::EventFlags) { return false; }
  virtual bool OnKillFocus(CPDFSDK_Annot&, pdf::EventFlags) { return false; }
  virtual bool OnXFAFocusChange(CPDFSDK_Annot* /*old_annot*/, CPDFSDK_Annot* /*new_annot*/) { return true; }

  // ---- The text that is being edited ----
  virtual bool IsEditing(CPDFSDK_ViewPage&, CPDFSDK_Annot*) { return false; }
  virtual bool GetCaretRect(CPDFSDK_ViewPage&, CPDFSDK_Annot&, CJXQ_FloatRect&) { return false; }
  virtual bool GetSelectionRect(CPDFSDK_ViewPage&, CPDFSDK_Annot*, std::vector<CJXQ_PointF>&) {
    return false;
  }
  virtual bool SetFocusTextSize(CPDFSDK_ViewPage&, CPDFSDK_Annot&, int /*font_index*/, float /*size*/) {
    return false;
  }
  virtual bool HasSelection(CPDFSDK_Annot&) { return false; }
  virtual void SetSelection(CPDFSDK_Annot&, int /*start*/, int /*end*/) {}
  virtual void ApplyToFocusEdit(CPDFSDK_Annot&, std::u16string_view) {}

  // ---- Fields only ----
  virtual bool ComboBoxQuery(CPDFSDK_ViewPage&, CPDFSDK_Annot&) { return false; }   // is its list open?
  virtual bool TextFieldQuery(CPDFSDK_ViewPage&, CPDFSDK_Annot&) { return false; }  // does it scroll?
  virtual bool ListBoxQuery(CPDFSDK_ViewPage&, CPDFSDK_Annot&) { return false; }
  virtual bool RefreshWidgetState(CPDFSDK_ViewPage&, CPDFSDK_Annot&) { return false; }  // back to its default

  // ---- Free text only ----
  virtual void EndPageEditing(CPDFSDK_ViewPage&, bool /*flag*/) {}
  virtual bool RefreshPageEditors(CPDFSDK_ViewPage&) { return false; }
  virtual bool KillEditorFocus(CPDFSDK_ViewPage&) { return false; }
  virtual bool RebuildPageEditors(CPDFSDK_ViewPage&) { return false; }
  virtual bool CreateAnnotAtPoint(CPDFSDK_ViewPage&, CJXQ_PointF) { return false; }
  virtual void ReleaseAnnotEditor(CPDFSDK_Annot&) {}
  virtual bool GetEditorRect(CPDFSDK_ViewPage&, CPDFSDK_Annot&, CJXQ_FloatRect&) { return false; }
  virtual bool GetRichText(CPDFSDK_ViewPage&, CPDFSDK_Annot&, std::u16string& /*html*/) { return false; }
  virtual bool FinishEditing(CPDFSDK_ViewPage&, CPDFSDK_Annot*) { return false; }
  virtual int GetCharIndexAtPoint(CPDFSDK_ViewPage&, CPDFSDK_Annot&, const CJXQ_FloatRect&) { return -1; }
  virtual std::u16string GetTextInRange(CPDFSDK_ViewPage&, CPDFSDK_Annot&, int, int) { return {}; }
  virtual CJXQ_FloatRect GetCharRect(CPDFSDK_ViewPage&, CPDFSDK_Annot&, int) { return {}; }
  virtual bool RefreshAnnotEditor(CPDFSDK_ViewPage&, CPDFSDK_Annot&) { return false; }
  virtual int GetEditState(CPDFSDK_ViewPage&) { return 0; }  // 1: editing, 2: a new editor
  virtual bool GetCaretPos(CPDFSDK_ViewPage&, CPDFSDK_Annot&, int&) { return false; }
  virtual bool SetCaretPos(CPDFSDK_ViewPage&, CPDFSDK_Annot&, int) { return false; }
  virtual bool GetTextLength(CPDFSDK_ViewPage&, CPDFSDK_Annot&, int&) { return false; }
  virtual std::vector<CJXQ_FloatRect> GetRangeRects(CPDFSDK_Annot&, int) { return {}; }
  virtual std::vector<CJXQ_FloatRect> GetSelectionRects(CPDFSDK_Annot&) { return {}; }
  virtual void CommitAllEditors() {}
  // Formats the text of a note, or what is selected in the one that is typed into.
  virtual bool FreeTextQueryA(CPDFSDK_ViewPage&, CPDFSDK_Annot*, const CJXQPDF_SectionTextFormat&) {
    return false;
  }
  // Fills in how the text looks that is typed into.
  virtual bool FreeTextQueryB(CPDFSDK_ViewPage&, CPDFSDK_Annot*, CJXQPDF_SectionTextFormat&) { return false; }
  // Opens a note for typing, with the caret behind its text.
  virtual bool FreeTextAnnotOpA(CPDFSDK_ViewPage&, CPDFSDK_Annot&) { return false; }
  // Despite its name, it reads what is selected in the note that is typed into.
  virtual bool SetTextSelection(CPDFSDK_Annot&, int& /*start*/, int& /*end*/) { return false; }
  // Gives that note a new box.
  virtual bool InvalidateEditors(CPDFSDK_ViewPage&, CPDFSDK_Annot*, const CJXQ_FloatRect&) { return false; }
  virtual bool DeleteSelectedAnnots(CPDFSDK_ViewPage&, std::vector<CPDFSDK_Annot*>&) { return false; }
};
