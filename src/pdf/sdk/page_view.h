#pragma once

// A page in use: the annotations on it as forms and editors see them. It lasts until its page is closed.

#include <memory>
#include <unordered_map>
#include <vector>

#include "pdf/annot/annotation_list.h"
#include "pdf/interaction/event_scope.h"
#include "pdf/interaction/pointer_event.h"
#include "pdf/interaction/system_handler.h"
#include "pdf/page/page.h"
#include "pdf/sdk/fwd.h"
#include "pdf/sdk/sdk_annotation.h"

class CJXQ_RenderDevice;
struct CJXQPDF_RenderOptions;

class CPDFSDK_ViewPage : public pdf::ShownPage, public pdf::Removable {
 public:
  // Without a list, the view makes its own. Neither the page nor the list is owned.
  CPDFSDK_ViewPage(CPDFSDK_FormFillDoc& document, IJXQ_Page& page, CJXQPDF_AnnotList* annotations);
  CPDFSDK_ViewPage(const CPDFSDK_ViewPage&) = delete;
  CPDFSDK_ViewPage& operator=(const CPDFSDK_ViewPage&) = delete;
  ~CPDFSDK_ViewPage();

  CPDFSDK_FormFillDoc& GetSDKDocument() const { return document_; }
  CPDFDoc_Environment& GetEnvironment() const;
  CJXQPDF_AnnotList* GetAnnotList() const { return list_; }
  bool IsLoading() const { return loading_ > 0; }

  CJXQPDF_Page* PageViewGetPDFPage() const { return page->GetPDFPage(); }
  int PageViewGetPageIndex() const;          // -1 if the document has no such page
  float PageViewGetRotationDegrees() const;  // 0, 90, 180 or 270

  // What the application has found out about the page's fonts; null if nothing.
  const std::shared_ptr<const pdf::FontSurvey>& PageViewGetFontSurvey() const { return font_survey_; }
  void PageViewSetFontSurvey(std::shared_ptr<const pdf::FontSurvey> survey) {
    font_survey_ = std::move(survey);
  }

  // ---- Annotations ----
  // With the fields of XFA forms, which the next two leave out.
  const std::vector<std::unique_ptr<CPDFSDK_Annot>>& GetAnnots() const { return annots_; }
  int PageViewGetAnnotCount() const;
  CPDFSDK_Annot* PageViewGetAnnotByIndex(int index) const;
  CPDFSDK_Annot* PageViewFindAnnotByDict(const CJXQPDF_Dictionary* dictionary) const;
  CPDFSDK_Annot* FindRemovedAnnotByDict(const CJXQPDF_Dictionary* dictionary) const;
  CPDFSDK_Annot* FindAnnotByAnnot(const CJXQPDF_Annot* annot) const;
  int PageViewGetAnnotIndex(const CPDFSDK_Annot* annot) const;  // -1 for null
  CPDFSDK_Annot* FindXFAWidgetAnnot(const IXFA_Widget* widget) const;
  bool AnnotListContains(const CPDFSDK_Annot* annot) const;
  bool PageViewHasAnnot(const CJXQPDF_Annot* annot) const;
  CPDFSDK_Annot* GetFocusAnnotIfOnPage() const;

  // Makes one for an annotation that the page's list already has. A negative index appends.
  CPDFSDK_Annot* PageViewCreateAnnotWrapper(const pdf::AnnotPtr& annot, bool tell_handler = true,
                                            int index = -1);
  // Takes the annotation off the page. It can be restored, to its old place.
  bool PageViewDeleteAnnot(CJXQPDF_Annot& annot) { return TakeOff(annot, /*keep=*/true); }
  bool PageViewRemoveAnnotWrapper(CJXQPDF_Annot& annot) { return TakeOff(annot, /*keep=*/false); }
  bool PageViewRestoreAnnot(const pdf::AnnotPtr& annot);

  // Forgets an annotation that somebody else takes off the page.
  void ForgetAnnot(const CJXQPDF_Annot& annot);

  CPDFSDK_Annot* AddXFAWidgetAnnot(IXFA_Widget& widget);
  bool DeleteXFAWidgetAnnot(CPDFSDK_Annot& annot);

  // ---- Showing ----
  // An application may show a page without its notes. Links and fields stay. A null annotation is the note
  // that is just being made.
  void HideNotes(bool hidden) { hides_notes_ = hidden; }
  bool IsAnnotHiddenForDraw(const CPDFSDK_Annot* annot) const;
  // Whether a click anywhere in the box of a path selects it, as for fingers.
  void SetPageCoarseHitFlag(bool coarse) { has_coarse_hits_ = coarse; }
  bool PageCoarseHitFlag() const { return has_coarse_hits_; }
  // Without the notes of type "Text" if they are to be hidden: an application may list them beside the page.
  void PageViewDraw(CJXQ_RenderDevice& device, const CJXQ_Matrix& page_to_device,
                    const CJXQPDF_RenderOptions& options, bool hides_text_notes = false);
  void Repaint(const CJXQ_FloatRect& area) const;
  void RepaintPageObject(const CPDFSDK_Annot& annot) const;

  // ---- Events of the mouse and the keyboard, in page coordinates; see page_input.cpp ----
  // They find the annotation that is meant. All return whether anybody has used the event.
  CPDFSDK_Annot* GetHoveredAnnot() const { return hovered_; }  // the mouse is over it
  CPDFSDK_Annot* GetAnnotAtPoint(CJXQ_PointF point) const;
  bool OnPointer(const pdf::PointerEvent& event);
  bool OnMouseMove(CJXQ_PointF point, pdf::EventFlags keys) {
    return OnPointer({pdf::PointerKind::Move, point, keys});
  }
  bool OnMouseWheel(CJXQ_PointF point, int delta, pdf::EventFlags keys) {
    return OnPointer({pdf::PointerKind::Wheel, point, keys, delta});
  }
  bool OnLButtonDown(CJXQ_PointF point, pdf::EventFlags keys) {
    return OnPointer({pdf::PointerKind::LeftDown, point, keys});
  }
  bool OnLButtonUp(CJXQ_PointF point, pdf::EventFlags keys) {
    return OnPointer({pdf::PointerKind::LeftUp, point, keys});
  }
  bool OnLButtonDblClk(CJXQ_PointF point, pdf::EventFlags keys) {
    return OnPointer({pdf::PointerKind::LeftDoubleClick, point, keys});
  }
  bool OnRButtonDown(CJXQ_PointF point, pdf::EventFlags keys) {
    return OnPointer({pdf::PointerKind::RightDown, point, keys});
  }
  bool OnRButtonUp(CJXQ_PointF point, pdf::EventFlags keys) {
    return OnPointer({pdf::PointerKind::RightUp, point, keys});
  }
  bool OnKeyDown(int key, pdf::EventFlags flags);
  bool OnChar(char32_t character, pdf::EventFlags flags);

 private:
  friend class CPDFSDK_FormFillDoc;

  void LoadPageAnnots();
  void Close();
  bool TakeOff(CJXQPDF_Annot& annot, bool keep);
  void ForgetInput(const CPDFSDK_Annot& annot);
  bool IsAnnotShown(const CPDFSDK_Annot& annot, const CJXQPDF_RenderOptions& options) const;
  CPDFSDK_Annot* FindInputTarget(CJXQ_PointF point) const;
  bool IsNoteTool() const;
  template <class Operation, class... Arguments>
  bool PassToNotes(Operation operation, Arguments... arguments);
  void Hover(CPDFSDK_Annot* annot, pdf::EventFlags flags);

  struct RemovedAnnot {
    pdf::AnnotPtr annot;
    std::unique_ptr<CPDFSDK_Annot> sdk_annot;  // null if it had none
    int list_index = 0;
    size_t entry_index = 0;  // in "Annots"
  };

  CPDFSDK_Annot* Adopt(std::unique_ptr<CPDFSDK_Annot> annot, int index = -1);
  std::unique_ptr<CPDFSDK_Annot> Disown(const CPDFSDK_Annot* annot);

  CPDFSDK_FormFillDoc& document_;
  std::unique_ptr<CJXQPDF_AnnotList> own_list_;
  CJXQPDF_AnnotList* list_;
  std::vector<std::unique_ptr<CPDFSDK_Annot>> annots_;
  std::unordered_map<const CJXQPDF_Dictionary*, CPDFSDK_Annot*> by_dictionary_;
  std::vector<RemovedAnnot> removed_;
  std::shared_ptr<const pdf::FontSurvey> font_survey_;
  bool is_closing_ = false;
  CPDFSDK_Annot* captured_ = nullptr;  // has the mouse while its button is down
  CPDFSDK_Annot* hovered_ = nullptr;
  int loading_ = 0;
  bool hides_notes_ = false;
  bool has_coarse_hits_ = false;
};
