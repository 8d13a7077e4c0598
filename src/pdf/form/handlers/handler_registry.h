#pragma once

// Finds the handler of an annotation, and passes on what happens to it.

#include <functional>
#include <memory>
#include <string_view>
#include <vector>

#include "pdf/form/handlers/annotation_handler.h"

class CPDFSDK_AnnotHandlerMgr {
 public:
  explicit CPDFSDK_AnnotHandlerMgr(CPDFDoc_Environment& environment);
  CPDFSDK_AnnotHandlerMgr(const CPDFSDK_AnnotHandlerMgr&) = delete;
  CPDFSDK_AnnotHandlerMgr& operator=(const CPDFSDK_AnnotHandlerMgr&) = delete;
  ~CPDFSDK_AnnotHandlerMgr();

  // A later handler of the same type takes the place of an earlier one.
  void RegisterHandler(std::unique_ptr<IPDFSDK_AnnotHandler> handler);
  // Unknown subtypes have a handler, too; only that for XFA may be missing.
  IPDFSDK_AnnotHandler* GetHandlerByType(std::string_view type) const;
  IPDFSDK_AnnotHandler* GetHandlerByAnnot(const CPDFSDK_Annot* annot) const;

  std::unique_ptr<CPDFSDK_Annot> NewXFAAnnot(IXFA_Widget& widget, CPDFSDK_ViewPage& view);
  // Returns null for a widget that belongs to no field.
  std::unique_ptr<CPDFSDK_Annot> NewAnnot(const pdf::AnnotPtr& annot, CPDFSDK_ViewPage& view);
  void OnCreate(CPDFSDK_Annot& annot);  // also dates it
  void OnLoad(CPDFSDK_Annot& annot);
  // The annotation is destroyed when the present event has ended.
  void ReleaseAnnot(std::unique_ptr<CPDFSDK_Annot> annot);

  CJXQ_FloatRect GetViewBBox(CPDFSDK_ViewPage& view, CPDFSDK_Annot& annot);
  bool HitTest(CPDFSDK_ViewPage& view, CPDFSDK_Annot& annot, CJXQ_PointF point);
  bool OnSetFocus(CPDFSDK_Annot& annot, pdf::EventFlags flags);
  bool OnKillFocus(CPDFSDK_Annot& annot, pdf::EventFlags flags);
  bool OnXFAFocusChange(CPDFSDK_Annot* new_annot, CPDFSDK_Annot* old_annot);
  // Tab moves the focus; all other keys go to the annotation.
  bool OnKeyDown(CPDFSDK_ViewPage& view, CPDFSDK_Annot* annot, int key, pdf::EventFlags flags);
  CPDFSDK_Annot* GetNextTabAnnot(CPDFSDK_Annot& annot, bool forward);
  void EndPageEditing(CPDFSDK_ViewPage& view, bool flag);

  // All other operations of a handler, on that of the annotation:
  //
  //   handlers.Forward(&IPDFSDK_AnnotHandler::OnChar, view, annot, character, flags);
  //
  // Operations that take a pointer go to the free-text handler when it is null. Without a handler, the result
  // is the neutral one.
  template <class Result, class... Parameters, class... Arguments>
  Result Forward(Result (IPDFSDK_AnnotHandler::*operation)(CPDFSDK_ViewPage&, CPDFSDK_Annot*, Parameters...),
                 CPDFSDK_ViewPage& view, CPDFSDK_Annot* annot, Arguments&&... arguments) {
    IPDFSDK_AnnotHandler* const handler = annot ? GetHandlerByAnnot(annot) : GetHandlerByType("FreeText");
    if (!handler) return Result();
    return (handler->*operation)(view, annot, std::forward<Arguments>(arguments)...);
  }
  template <class Result, class... Parameters, class... Arguments>
  Result Forward(Result (IPDFSDK_AnnotHandler::*operation)(CPDFSDK_ViewPage&, CPDFSDK_Annot&, Parameters...),
                 CPDFSDK_ViewPage& view, CPDFSDK_Annot& annot, Arguments&&... arguments) {
    IPDFSDK_AnnotHandler* const handler = GetHandlerByAnnot(&annot);
    if (!handler) return Result();
    return (handler->*operation)(view, annot, std::forward<Arguments>(arguments)...);
  }
  template <class Result, class... Parameters, class... Arguments>
  Result Forward(Result (IPDFSDK_AnnotHandler::*operation)(CPDFSDK_Annot&, Parameters...),
                 CPDFSDK_Annot& annot, Arguments&&... arguments) {
    IPDFSDK_AnnotHandler* const handler = GetHandlerByAnnot(&annot);
    if (!handler) return Result();
    return (handler->*operation)(annot, std::forward<Arguments>(arguments)...);
  }

 private:
  std::vector<std::unique_ptr<IPDFSDK_AnnotHandler>> handlers_;
};
