#pragma once

#include "pdf/form/handlers/annotation_handler.h"

// The fields of an XFA form, which have no annotations. Everything goes to the XFA engine.
class CPDFSDK_XFAAnnotHandler final : public IPDFSDK_AnnotHandler {
 public:
  explicit CPDFSDK_XFAAnnotHandler(CPDFDoc_Environment& environment) : environment_(environment) {}

  std::string_view GetType() const override { return "XFAWidget"; }
  std::string_view GetName() const override { return "XFAWidgetHandler"; }
  bool CanAnswer(CPDFSDK_Annot& annot) override;

  std::unique_ptr<CPDFSDK_Annot> NewXFAAnnot(IXFA_Widget& widget, CPDFSDK_ViewPage& view) override;
  std::unique_ptr<CPDFSDK_Annot> NewAnnot(const pdf::AnnotPtr&, CPDFSDK_ViewPage&) override {
    return nullptr;
  }

  CJXQ_FloatRect GetViewBBox(CPDFSDK_ViewPage& view, CPDFSDK_Annot& annot) override;
  bool HitTest(CPDFSDK_ViewPage& view, CPDFSDK_Annot& annot, CJXQ_PointF point) override;
  void OnDraw(CPDFSDK_ViewPage& view, CPDFSDK_Annot* annot, CJXQ_RenderDevice& device,
              const CJXQ_Matrix& matrix, const CJXQPDF_RenderOptions* options) override;

  bool OnPointer(CPDFSDK_ViewPage& view, CPDFSDK_Annot* annot, const pdf::PointerEvent& event) override;
  bool OnChar(CPDFSDK_ViewPage&, CPDFSDK_Annot*, char32_t, pdf::EventFlags) override;
  bool OnKeyDown(CPDFSDK_ViewPage&, CPDFSDK_Annot*, int, pdf::EventFlags) override;
  bool OnKeyUp(CPDFSDK_ViewPage&, CPDFSDK_Annot*, int, pdf::EventFlags) override;

  bool OnSetFocus(CPDFSDK_Annot&, pdf::EventFlags) override { return true; }
  bool OnKillFocus(CPDFSDK_Annot& annot, pdf::EventFlags flags) override;
  bool OnXFAFocusChange(CPDFSDK_Annot* old_annot, CPDFSDK_Annot* new_annot) override;
  bool IsEditing(CPDFSDK_ViewPage& view, CPDFSDK_Annot* annot) override;

 private:
  // Calls `use` with the engine's handler and the widget; false without either.
  template <class Use>
  bool WithWidget(const CPDFSDK_Annot* annot, Use use) const;

  CPDFDoc_Environment& environment_;
};
