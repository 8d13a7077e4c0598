#pragma once

#include <set>

#include "pdf/form/handlers/annotation_handler.h"

// Fields: passes events on to the form filler. Signatures are only shown.
class CPDFSDK_BFAnnotHandler : public IPDFSDK_AnnotHandler {
 public:
  // Without a form filler, fields can only be looked at.
  CPDFSDK_BFAnnotHandler(CPDFDoc_Environment& environment, CFFL_IFormFiller* filler)
      : environment_(environment), filler_(filler) {}

  std::string_view GetType() const override { return "Widget"; }
  std::string_view GetName() const override { return "WidgetHandler"; }
  bool CanAnswer(CPDFSDK_Annot& annot) override;

  std::unique_ptr<CPDFSDK_Annot> NewAnnot(const pdf::AnnotPtr& annot, CPDFSDK_ViewPage& view) override;
  void OnLoad(CPDFSDK_Annot& annot) override;
  void OnRelease(CPDFSDK_Annot& annot) override;

  CJXQ_FloatRect GetViewBBox(CPDFSDK_ViewPage& view, CPDFSDK_Annot& annot) override;
  bool HitTest(CPDFSDK_ViewPage& view, CPDFSDK_Annot& annot, CJXQ_PointF point) override;
  void OnDraw(CPDFSDK_ViewPage& view, CPDFSDK_Annot* annot, CJXQ_RenderDevice& device,
              const CJXQ_Matrix& matrix, const CJXQPDF_RenderOptions* options) override;

  bool OnPointer(CPDFSDK_ViewPage& view, CPDFSDK_Annot* annot, const pdf::PointerEvent& event) override;
  bool OnChar(CPDFSDK_ViewPage&, CPDFSDK_Annot*, char32_t, pdf::EventFlags) override;
  bool OnKeyDown(CPDFSDK_ViewPage&, CPDFSDK_Annot*, int, pdf::EventFlags) override;
  bool OnInsertText(CPDFSDK_ViewPage&, CPDFSDK_Annot*, std::u16string_view, int) override;
  bool OnSetFocus(CPDFSDK_Annot& annot, pdf::EventFlags flags) override;
  bool OnKillFocus(CPDFSDK_Annot& annot, pdf::EventFlags flags) override;
  void EndPageEditing(CPDFSDK_ViewPage& view, bool flag) override;

  bool IsEditing(CPDFSDK_ViewPage& view, CPDFSDK_Annot* annot) override;
  bool GetCaretRect(CPDFSDK_ViewPage&, CPDFSDK_Annot&, CJXQ_FloatRect&) override;
  bool GetSelectionRect(CPDFSDK_ViewPage&, CPDFSDK_Annot*, std::vector<CJXQ_PointF>&) override;
  bool SetFocusTextSize(CPDFSDK_ViewPage&, CPDFSDK_Annot&, int, float) override;
  bool HasSelection(CPDFSDK_Annot& annot) override;
  void SetSelection(CPDFSDK_Annot& annot, int start, int end) override;
  void ApplyToFocusEdit(CPDFSDK_Annot& annot, std::u16string_view text) override;
  bool ComboBoxQuery(CPDFSDK_ViewPage& view, CPDFSDK_Annot& annot) override;
  bool TextFieldQuery(CPDFSDK_ViewPage& view, CPDFSDK_Annot& annot) override;
  bool ListBoxQuery(CPDFSDK_ViewPage& view, CPDFSDK_Annot& annot) override;
  bool RefreshWidgetState(CPDFSDK_ViewPage& view, CPDFSDK_Annot& annot) override;

 protected:
  CPDFDoc_Environment& environment_;

 private:
  // The widget if the form filler may have it; null for signatures.
  CPDFSDK_Widget* Fillable(CPDFSDK_Annot* annot) const;

  CFFL_IFormFiller* const filler_;
};

// Annotations that are signatures, not widgets of signature fields.
class CPDFSDK_SignatureAnnotHandler final : public CPDFSDK_BFAnnotHandler {
 public:
  explicit CPDFSDK_SignatureAnnotHandler(CPDFDoc_Environment& environment)
      : CPDFSDK_BFAnnotHandler(environment, nullptr) {}

  std::string_view GetType() const override { return "Signature"; }
  std::string_view GetName() const override { return "SignatureHandler"; }
  bool CanAnswer(CPDFSDK_Annot&) override { return true; }

  CJXQ_FloatRect GetViewBBox(CPDFSDK_ViewPage& view, CPDFSDK_Annot& annot) override;
  void OnRelease(CPDFSDK_Annot& annot) override { hovered_.erase(&annot); }
  bool OnPointer(CPDFSDK_ViewPage& view, CPDFSDK_Annot* annot, const pdf::PointerEvent& event) override;

  // Repaints the annotation and what lies beside it, such as a tag; null for nothing.
  void RepaintAnnot(const CPDFSDK_Annot& annot, const CJXQ_FloatRect* beside);

 private:
  CJXQ_FloatRect TagRect(const CPDFSDK_Annot& annot) const;

  std::set<const CPDFSDK_Annot*> hovered_;
};
